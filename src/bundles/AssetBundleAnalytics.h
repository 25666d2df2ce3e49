/*
 * Carries the outcome of bundle downloads and cache loads to analytics: a reporter method is given
 * the URL and the id, and a factory turns such values into typed events. The events list their
 * parameters by name through fields, and the id and URL are common to all four. AnalyticsReporter
 * and the interceptor for local files share one interface, so the interceptor can stand in front
 * of another reporter without the caller knowing. Both hold plain references, so whatever they are
 * built from has to outlive them.
 */
#pragma once

#include <cstdint>
#include <string>

#include "bundles/AvailableAssetBundles.h"
#include "diagnostics/analytics/CommonEvents.h"

// What analytics hear of downloaded bundles.
namespace QuellarModules::AssetBundles {

namespace Analytics::Events {

using QuellarAnalytics::RequiredParam;

// The derived events hide fields rather than override it, as it isn't virtual. It has to be called
// on the concrete type: through an EventBase reference the extra parameter of a derived event
// would be left out.
struct EventBase {
  RequiredParam<std::string> AssetBundleId, AssetBundleUrl;
  void fields(Fields& f) { f("AssetBundleId", AssetBundleId), f("AssetBundleUrl", AssetBundleUrl); }
};
// Adds no parameter, so the inherited fields already lists everything.
struct AssetBundleDownloadStartedEvent : EventBase {};
struct AssetBundleDownloadCompletedEvent : EventBase {
  RequiredParam<std::int32_t> BytesDownloaded;
  void fields(Fields& f) {
    // Has to be called by hand, since this fields hides the inherited one; without it the id and
    // URL would be missing from the event.
    EventBase::fields(f);
    f("BytesDownloaded", BytesDownloaded);
  }
};
struct AssetBundleDownloadFailedEvent : EventBase {
  RequiredParam<std::string> DownloadError;
  void fields(Fields& f) {
    EventBase::fields(f);
    f("DownloadError", DownloadError);
  }
};
// Uses the same parameter name as a failed download, so the two differ by their type and not by
// their fields.
struct AssetBundleLoadFromCacheFailedEvent : EventBase {
  RequiredParam<std::string> DownloadError;
  void fields(Fields& f) {
    EventBase::fields(f);
    f("DownloadError", DownloadError);
  }
};

}  // namespace Analytics::Events

// The URL comes before the id in every method, the reverse of their order in EventBase. Both are
// strings, so swapped arguments would still compile.
class IAnalyticsReporter {
 public:
  virtual ~IAnalyticsReporter() = default;
  virtual void ReportAssetBundleDownloadCompleted(const std::string& url, const std::string& id,
                                                  std::uint64_t bytesDownloaded) = 0;
  // AssetBundleDownloader::DownloadAssetBundle reports a start just for a URL that isn't cached
  // yet, while DownloadAssetBundleIntoCache reports one on every call.
  virtual void ReportAssetBundleDownloadStarted(const std::string& url, const std::string& id) = 0;
  // Can come without a start before it, because a cached bundle that fails to load in
  // DownloadAssetBundle is reported here too.
  virtual void ReportAssetBundleDownloadFailed(const std::string& url, const std::string& id,
                                               const std::string& error) = 0;
  // Also covers a synchronous load that was refused because the URL wasn't cached, not just one
  // that went wrong.
  virtual void ReportAssetBundleLoadFromCacheFailed(const std::string& url, const std::string& id,
                                                    const std::string& message) = 0;
  // Follows ReportAssetBundleDownloadFailed when a download ends with neither an error nor a
  // bundle, so one such download gives two reports.
  virtual void ReportNullAssetBundle(const std::string& url, const std::string& id) = 0;
};

// Every Create method is const, which it has to be, since AnalyticsReporter holds its factory as a
// const reference.
class IEventFactory {
 public:
  virtual ~IEventFactory() = default;
  virtual Analytics::Events::AssetBundleDownloadCompletedEvent CreateAssetBundleDownloadCompletedEvent(
      const std::string& url, const std::string& id, std::uint64_t bytesDownloaded) const = 0;
  virtual Analytics::Events::AssetBundleDownloadStartedEvent CreateAssetBundleDownloadStartedEvent(
      const std::string& url, const std::string& id) const = 0;
  virtual Analytics::Events::AssetBundleDownloadFailedEvent CreateAssetBundleDownloadFailedEvent(
      const std::string& url, const std::string& id, const std::string& error) const = 0;
  virtual Analytics::Events::AssetBundleLoadFromCacheFailedEvent CreateAssetBundleLoadFromCacheFailedEvent(
      const std::string& url, const std::string& id, const std::string& message) const = 0;
  // Takes the name of the event as an argument, whereas the other methods each have an event type
  // of their own.
  virtual ClientErrorEvent CreateClientErrorEvent(const std::string& eventName, const std::string& url,
                                                  const std::string& assetBundleId) const = 0;
};

class EventFactory final : public IEventFactory {
 public:
  Analytics::Events::AssetBundleDownloadCompletedEvent CreateAssetBundleDownloadCompletedEvent(
      const std::string& url, const std::string& id, std::uint64_t bytesDownloaded) const override;
  Analytics::Events::AssetBundleDownloadStartedEvent CreateAssetBundleDownloadStartedEvent(
      const std::string& url, const std::string& id) const override;
  Analytics::Events::AssetBundleDownloadFailedEvent CreateAssetBundleDownloadFailedEvent(
      const std::string& url, const std::string& id, const std::string& error) const override;
  Analytics::Events::AssetBundleLoadFromCacheFailedEvent CreateAssetBundleLoadFromCacheFailedEvent(
      const std::string& url, const std::string& id, const std::string& message) const override;
  ClientErrorEvent CreateClientErrorEvent(const std::string& eventName, const std::string& url,
                                          const std::string& assetBundleId) const override;
};

// A bundle without an id is looked up in the list of those that the service offers.
class AnalyticsReporter final : public IAnalyticsReporter {
 public:
  AnalyticsReporter(IAnalytics& analytics, IPersistableStateHandler& offered, const IEventFactory& events)
      : analytics_(analytics), offered_(offered), events_(events) {}
  void ReportAssetBundleDownloadCompleted(const std::string& url, const std::string& id,
                                          std::uint64_t bytesDownloaded) override;
  void ReportAssetBundleDownloadStarted(const std::string& url, const std::string& id) override;
  void ReportAssetBundleDownloadFailed(const std::string& url, const std::string& id,
                                       const std::string& error) override;
  void ReportAssetBundleLoadFromCacheFailed(const std::string& url, const std::string& id,
                                            const std::string& message) override;
  void ReportNullAssetBundle(const std::string& url, const std::string& id) override;

 private:
  // Takes the URL as well, because with an empty id it is what remains to find the bundle by.
  std::string IdOf(const std::string& url, const std::string& id) const;

  IAnalytics& analytics_;
  IPersistableStateHandler& offered_;
  const IEventFactory& events_;
};

// Keeps no state and needs no instance: the address alone decides.
class NotLocalFileSpecification final {
 public:
  // What is no whole address can't be told apart, and counts as not local.
  static bool IsFulfilledBy(std::string_view uri);
};

// Drops what is told of downloads from the device itself.
class AnalyticsReporterLocalFileInterceptor final : public IAnalyticsReporter {
 public:
  explicit AnalyticsReporterLocalFileInterceptor(IAnalyticsReporter& reporter) : reporter_(reporter) {}
  void ReportAssetBundleDownloadCompleted(const std::string& url, const std::string& id,
                                          std::uint64_t bytesDownloaded) override;
  void ReportAssetBundleDownloadStarted(const std::string& url, const std::string& id) override;
  void ReportAssetBundleDownloadFailed(const std::string& url, const std::string& id,
                                       const std::string& error) override;
  void ReportAssetBundleLoadFromCacheFailed(const std::string& url, const std::string& id,
                                            const std::string& message) override;
  void ReportNullAssetBundle(const std::string& url, const std::string& id) override;

 private:
  IAnalyticsReporter& reporter_;
};

}  // namespace QuellarModules::AssetBundles
