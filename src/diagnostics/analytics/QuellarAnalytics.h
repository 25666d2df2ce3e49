#pragma once

#include <memory>
#include <utility>
#include <vector>

#include "diagnostics/analytics/EventCounts.h"
#include "diagnostics/analytics/EventDefinitions.h"
#include "diagnostics/analytics/EventsUploader.h"
#include "foundation/runtime/SingleInstance.h"

class ICrashReporter;
struct AnalyticsSetupData;
class ISystemInfo;

namespace QuellarAnalytics {

struct ApplicationData {
  std::string AppId, VersionName;
  std::int32_t VersionCode = 0;
};

struct QuellarAnalyticsConfiguration {
  std::int32_t SendToStagingModulo = 0;  // one user in so many; below 1: none
  void fields(Fields& f) { f("SendToStagingModulo", SendToStagingModulo); }
};

// Decorators by the class that they decorate, in the order in which each class came first.
class DecoratorRegistry final {
 public:
  void Register(std::shared_ptr<IEventDecorator<>> decorator);
  void Decorate(const std::type_info& type, void* eventObject) const;

 private:
  std::vector<std::pair<const std::type_info*, std::vector<std::shared_ptr<IEventDecorator<>>>>> decorators_;
};

// Turns events into flat records, keeps them until they are sent, and tells of every session by itself.
class Analytics final : public IAnalytics, public SingleInstance<Analytics> {
 public:
  Analytics(ApplicationData applicationData, std::string userId, const QuellarAnalyticsConfiguration& config,
            const ICrashReporter& crashReporter, const ISystemInfo& systemInfo,
            const AnalyticsSetupData& setup);
  static Analytics* Instance() { return instance; }

  void RegisterDecorator(std::shared_ptr<IEventDecorator<>> decorator) override {
    decoratorRegistry_.Register(std::move(decorator));
  }
  void LogEventObject(const std::type_info& type, void* eventObject, double overrideEventTimestamp,
                      const std::optional<std::string>& overrideSessionId) override;
  const std::string& GetSessionId() const { return sessionId_; }
  void NewSession();
  EventsUploader& Uploader() { return production_.uploader; }

 private:
  // What one kind of collectors is sent: every event, and how many there were.
  struct Environment {
    Environment(const char* name, const Analytics& owner, const std::vector<std::string>& collectors,
                const std::shared_ptr<const ISignatureHeadersGenerator>& signatures);
    void ChooseCollectors();
    EventsUploader uploader;
    EventCountLogger eventCounter;
  };

  void FixPreEventStorePlayerPrefKeys();
  void CopyLegacyEvents(const char* environment, EventsUploader& to);
  void LogDefaultEvents(bool coldBooted, const std::optional<std::string>& lastUserId);
  bool SendToStagingEnvironment() const;
  Step StoreAndUpload(engine::Value record);
  Step UploadBoth();

  const ApplicationData application_;
  const std::string userId_;
  const ICrashReporter& crashReporter_;
  const ISystemInfo& systemInfo_;
  const std::int32_t sendToStagingModulo_;
  const std::string platform_;
  const std::shared_ptr<const ISignatureHeadersGenerator> signatures_;
  EventDefinitions eventDefinitions_;
  DecoratorRegistry decoratorRegistry_;
  Environment production_, staging_;
  std::string sessionId_;
  engine::ScopedToken resumed_, paused_;
  FiberRunner work_;  // ends with it
};

}  // namespace QuellarAnalytics
