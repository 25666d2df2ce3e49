/*
 * Turns what happens to asset bundles into analytics events and logs them. A report made through
 * AnalyticsReporterLocalFileInterceptor first has its address judged by NotLocalFileSpecification,
 * if it tells of a download's start, end or failure; cache failures and null bundles pass without
 * that check. AnalyticsReporter then settles the bundle's id with IdOf, lets EventFactory build
 * the event and hands it to LogEvent. Uri supplies the scheme and host on which the judgement
 * rests.
 */
#include "bundles/AssetBundleAnalytics.h"

#include <algorithm>
#include <limits>

#include "diagnostics/analytics/EventDefinitions.h"

namespace QuellarModules::AssetBundles {

using namespace Analytics::Events;
using QuellarAnalytics::EventAttribute;
using QuellarAnalytics::EventCategoryAttribute;
using QuellarAnalytics::EventDescriptionAttribute;

TYPE(AssetBundleDownloadStartedEvent, EventAttribute("assetBundleDownloadStarted"),
     EventCategoryAttribute{"AssetBundles"}, EventDescriptionAttribute{"Sent when a bundle is asked for"})
TYPE(AssetBundleDownloadCompletedEvent, EventAttribute("assetBundleDownloadCompleted"),
     EventCategoryAttribute{"AssetBundles"}, EventDescriptionAttribute{"Sent when a bundle has come"})
TYPE(AssetBundleDownloadFailedEvent, EventAttribute("assetBundleDownloadFailed"),
     EventCategoryAttribute{"AssetBundles"}, EventDescriptionAttribute{"Sent when a bundle did not come"})
TYPE(AssetBundleLoadFromCacheFailedEvent, EventAttribute("assetBundleLoadFromCacheFailed"),
     EventCategoryAttribute{"AssetBundles"},
     EventDescriptionAttribute{"Sent when a bundle that should be on the device could not be opened"})

// --- events ---------------------------------------------------------------------------------------------

AssetBundleDownloadCompletedEvent EventFactory::CreateAssetBundleDownloadCompletedEvent(
    const std::string& url, const std::string& id, std::uint64_t bytesDownloaded) const {
  // The event holds a signed 32-bit count, so larger sizes stop at its maximum: 3,000,000,000
  // bytes are reported as 2,147,483,647 instead of wrapping to a negative number.
  constexpr std::uint64_t most = std::numeric_limits<std::int32_t>::max();
  // The event takes id before url, the reverse of the parameters here. Both are strings, so a swap
  // would still compile.
  return {{id, url}, static_cast<std::int32_t>(std::min(bytesDownloaded, most))};
}
AssetBundleDownloadStartedEvent EventFactory::CreateAssetBundleDownloadStartedEvent(
    const std::string& url, const std::string& id) const {
  return {{id, url}};
}
AssetBundleDownloadFailedEvent EventFactory::CreateAssetBundleDownloadFailedEvent(
    const std::string& url, const std::string& id, const std::string& error) const {
  return {{id, url}, error};
}
AssetBundleLoadFromCacheFailedEvent EventFactory::CreateAssetBundleLoadFromCacheFailedEvent(
    const std::string& url, const std::string& id, const std::string& message) const {
  return {{id, url}, message};
}
ClientErrorEvent EventFactory::CreateClientErrorEvent(const std::string& eventName, const std::string& url,
                                                      const std::string& assetBundleId) const {
  // The stack is read while the event is built, so it shows the calls that led to the report.
  return {eventName, engine::stackText(), nullptr, url, assetBundleId};
}

// --- reports --------------------------------------------------------------------------------------------

std::string AnalyticsReporter::IdOf(const std::string& url, const std::string& id) const {
  // An id from the caller wins. Otherwise the offered bundles are searched for the same url, which
  // must match exactly, and the first hit decides. An unknown url and a bundle with an empty
  // ExternalId both give "UnavailableId", so the result is never empty.
  if (!id.empty()) return id;
  for (const auto& [name, info] : offered_.Get().AvailableAssetBundles)
    if (info.Url == url) return info.ExternalId.empty() ? "UnavailableId" : info.ExternalId;
  return "UnavailableId";
}

void AnalyticsReporter::ReportAssetBundleDownloadCompleted(const std::string& url, const std::string& id,
                                                           std::uint64_t bytesDownloaded) {
  analytics_.LogEvent(events_.CreateAssetBundleDownloadCompletedEvent(url, IdOf(url, id), bytesDownloaded));
}
void AnalyticsReporter::ReportAssetBundleDownloadStarted(const std::string& url, const std::string& id) {
  analytics_.LogEvent(events_.CreateAssetBundleDownloadStartedEvent(url, IdOf(url, id)));
}
void AnalyticsReporter::ReportAssetBundleDownloadFailed(const std::string& url, const std::string& id,
                                                        const std::string& error) {
  analytics_.LogEvent(events_.CreateAssetBundleDownloadFailedEvent(url, IdOf(url, id), error));
}
void AnalyticsReporter::ReportAssetBundleLoadFromCacheFailed(const std::string& url, const std::string& id,
                                                             const std::string& message) {
  analytics_.LogEvent(events_.CreateAssetBundleLoadFromCacheFailedEvent(url, IdOf(url, id), message));
}
void AnalyticsReporter::ReportNullAssetBundle(const std::string& url, const std::string& id) {
  // Goes out as a general client error under a fixed name, not as an event type of its own.
  analytics_.LogEvent(events_.CreateClientErrorEvent("NullAssetBundleDownloaded", url, IdOf(url, id)));
}

// --- what comes from the device itself ------------------------------------------------------------------

namespace {

// "https" and "example.com" of "https://user@example.com:80/sea".
struct Uri {
  std::string scheme, host;

  // Cuts the text from the left, scheme first, then host. Whatever can't be found stays empty, and
  // no input is rejected.
  explicit Uri(std::string_view text) {
    // The min turns "not found" into the length of the text, which the next line checks before it
    // reads a character.
    const std::size_t end = std::min(text.find_first_of(":/?#"), text.size());
    // A colon counts only if none of the other marks comes before it: "sea/pack:1" has no scheme.
    if (end == text.size() || text[end] != ':') return;
    scheme = text.substr(0, end);
    // Schemes are compared in lower case, so "HTTPS" works like "https". The unsigned char
    // matters, as tolower is undefined for negative values.
    std::ranges::transform(scheme, scheme.begin(), [](unsigned char c) { return std::tolower(c); });
    text.remove_prefix(end + 1);
    // Without "//" there is no host, as in "data:text/plain".
    if (!text.starts_with("//")) return;
    // Keeps what lies between "//" and the next "/", "?" or "#". If none follows, npos - 2 is
    // still longer than the text, and substr takes the rest.
    text = text.substr(2, text.find_first_of("/?#", 2) - 2);
    // Drops the user part. Without "@", npos + 1 wraps to 0 and nothing is cut.
    text = text.substr(text.rfind('@') + 1);
    const std::size_t port = text.rfind(':');
    // The last colon starts a port unless a "]" follows it, for then it belongs to an IPv6
    // address: "[::1]:80" gives "[::1]", and "[::1]" stays whole.
    host = port != text.npos && text.find(']', port) == text.npos ? text.substr(0, port) : text;
  }
  // The IPv6 form is written with brackets because the constructor keeps them.
  bool isLoopback() const { return host == "localhost" || host == "[::1]" || host.starts_with("127."); }
};

template <std::size_t N>
bool isOneOf(const std::string_view (&names)[N], std::string_view name) {
  return std::ranges::find(names, name) != std::end(names);
}

}  // namespace

bool NotLocalFileSpecification::IsFulfilledBy(std::string_view uri) {
  constexpr std::string_view remote[] = {"http", "https", "ftp"};
  constexpr std::string_view local[] = {"content", "assets-library", "file", "jar", "data"};
  const Uri parsed(uri);
  if (isOneOf(remote, parsed.scheme)) return true;
  return !isOneOf(local, parsed.scheme) && !parsed.isLoopback();
}

// Drops the report without a trace when the address is local; the start and failure reports below
// do the same, so the three stay in step for one url.
void AnalyticsReporterLocalFileInterceptor::ReportAssetBundleDownloadCompleted(
    const std::string& url, const std::string& id, std::uint64_t bytesDownloaded) {
  if (NotLocalFileSpecification::IsFulfilledBy(url))
    reporter_.ReportAssetBundleDownloadCompleted(url, id, bytesDownloaded);
}
void AnalyticsReporterLocalFileInterceptor::ReportAssetBundleDownloadStarted(const std::string& url,
                                                                             const std::string& id) {
  if (NotLocalFileSpecification::IsFulfilledBy(url)) reporter_.ReportAssetBundleDownloadStarted(url, id);
}
void AnalyticsReporterLocalFileInterceptor::ReportAssetBundleDownloadFailed(const std::string& url,
                                                                            const std::string& id,
                                                                            const std::string& error) {
  if (NotLocalFileSpecification::IsFulfilledBy(url))
    reporter_.ReportAssetBundleDownloadFailed(url, id, error);
}
// Passed on for local addresses too, unlike the download reports above.
void AnalyticsReporterLocalFileInterceptor::ReportAssetBundleLoadFromCacheFailed(const std::string& url,
                                                                                 const std::string& id,
                                                                                 const std::string& message) {
  reporter_.ReportAssetBundleLoadFromCacheFailed(url, id, message);
}
void AnalyticsReporterLocalFileInterceptor::ReportNullAssetBundle(const std::string& url,
                                                                  const std::string& id) {
  reporter_.ReportNullAssetBundle(url, id);
}

}  // namespace QuellarModules::AssetBundles
