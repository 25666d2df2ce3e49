/*
 * Shows the system's tracking prompt through a native plugin until the player has given a definite
 * answer, and publishes that answer. A consent object decides from the device type, the configured
 * minimum version and a stored flag whether the prompt is due; its Show runs the requester's
 * coroutine. The requester hands a callback to a receiver object, calls the plugin and yields
 * until the receiver is called back. It then reads the status from the system, stores that no more
 * requests are allowed, logs an event and tells its subscribers.
 */
#include "diagnostics/analytics/CommonEvents.h"
#include "diagnostics/device/PlayerConsent.h"
#include "diagnostics/privacy/TrackingStatus.h"
#include "engine/device/Plugins.h"
#include "engine/scene/Object.h"
#include "foundation/composition/Producer.h"
#include "foundation/configuration/Configuration.h"
#include "foundation/device/SystemInfoHelper.h"
#include "foundation/device/VersionName.h"
#include "foundation/logging/Logger.h"
#include "foundation/prefs/LocalStorage.h"

// Asks the player once whether the device may tell other apps who he is. Only some systems want that.
namespace QuellarModules::AppTracking {

using Status = TrackingAuthorizationStatus;

struct AppTrackingConfig {
  std::string EnableFromIOSVersion;  // empty: never
  void fields(Fields& f) { f("EnableFromIOSVersion", EnableFromIOSVersion); }
};
TYPE(AppTrackingConfig, Configuration::ConfigProvider{"AppTracking"})

struct TrackingAuthorizationCompletedEvent : BasicEvent {
  QuellarAnalytics::RequiredParam<std::string> TrackingAuthorizationStatus;
  void fields(Fields& f) {
    BasicEvent::fields(f);
    f("TrackingAuthorizationStatus", TrackingAuthorizationStatus);
  }
};
TYPE(TrackingAuthorizationCompletedEvent, QuellarAnalytics::EventAttribute("trackingAuthorizationCompleted"))

namespace AdvertisementIdAccess {

struct PersistableState {
  // True by default, so the prompt is allowed until a definite answer has been saved.
  bool isRequestAllowed = true;
  void fields(Fields& f) { f("isRequestAllowed", isRequestAllowed); }
};

}  // namespace AdvertisementIdAccess

namespace {

using AdvertisementIdAccess::PersistableState;

// Takes the answer of the system's own prompt, which comes by the names of this object and its method.
class TrackingAuthorizationBinding final : public Component {
 public:
  static constexpr const char* PluginClass = "com.tillowby.dunmere.TrackingPlugin";

  // Only some systems have the prompt; elsewhere nothing ever answers.
  static void RequestAppTrackingAuthorization(std::function<void()> completed) {
    // Made on the first request and reused by later ones, so that one object of this name receives
    // the answers.
    static engine::Ref<Object> receiver;
    if (!receiver) {
      receiver = Object::create("TrackingAuthorizationBinding");
      // The answer can come much later and finds this object by name, so the object has to outlast
      // a change of scene.
      receiver->survivesSceneChanges = true;
      receiver->add<TrackingAuthorizationBinding>();
    }
    // Set before the plugin is called, as the answer may come during that call. A second request
    // replaces the callback of one that is still waiting.
    receiver->get<TrackingAuthorizationBinding>()->completed_ = std::move(completed);
    if (auto plugin = engine::device::findPlugin(PluginClass)) plugin->call("requestAuthorization");
  }
  void TrackingAuthorizationCompleted() {
    // The callback is taken out before it runs: a repeated answer finds nothing to call, and a
    // request made from within the callback is not wiped out afterwards.
    if (auto completed = std::exchange(completed_, nullptr)) completed();
  }

 private:
  std::function<void()> completed_;
};
TYPE(TrackingAuthorizationBinding,
     method("TrackingAuthorizationCompleted", &TrackingAuthorizationBinding::TrackingAuthorizationCompleted))

class AdvertisementIdAccessRequester final : public ITrackingStatus {
 public:
  explicit AdvertisementIdAccessRequester(IAnalytics& analytics) : analytics_(analytics) {}
  Status GetTrackingAuthorizationStatus() const override {
    return SystemInfoHelper::GetTrackingAuthorizationStatus();
  }
  bool IsRequestAllowed() const { return state_.isRequestAllowed; }

  // Yields again and again until OnCompleted sets the flag. The lambda keeps a bare this, so the
  // requester must live until the answer has come.
  Step Request() {
    // Reset before asking; the other way round, an answer given at once would be overwritten and
    // the wait would not end.
    completed_ = false;
    TrackingAuthorizationBinding::RequestAppTrackingAuthorization([this] { OnCompleted(); });
    while (!completed_) co_yield nullptr;
  }

 private:
  void OnCompleted() {
    // Set before the status is looked at, so that the wait ends for an unusable status too.
    completed_ = true;
    const Status status = GetTrackingAuthorizationStatus();
    // A status that is none of these three is only logged. The stored flag stays true, so
    // ShouldShow can offer the prompt again.
    if (status != Status::Restricted && status != Status::Denied && status != Status::Authorized)
      return QuellarLogger::Log::Info(QuellarLogger::Category::AppTracking, [&] {
        return "TrackingAuthorizationStatus=" + NameOf(status) + " is not valid.";
      });
    // Restricted and Denied end the asking just as Authorized does. The flag is saved before the
    // event and the subscribers, so whoever reacts to them already finds requests closed.
    state_.isRequestAllowed = false;
    storage_->Save(state_);
    analytics_.LogEvent(TrackingAuthorizationCompletedEvent{{}, NameOf(status)});
    OnStatusChanged(status);
  }

  IAnalytics& analytics_;
  // Must stand before state_: members are initialised in this order, and state_ is loaded from
  // here.
  const std::shared_ptr<ILocalStorageObject<PersistableState>> storage_ =
      SignedStorageObject<PersistableState>("QuellarModules.AppTracking.AdvertisementIdAccess",
                                            "IsMoreRequestsAllowed");
  PersistableState state_ = storage_->Load();
  bool completed_ = false;
};

class AppTrackingPlayerConsent final : public IPlayerConsent {
 public:
  AppTrackingPlayerConsent(AdvertisementIdAccessRequester& requester,
                           Configuration::IConfigGetter<AppTrackingConfig> config,
                           const ISystemInfo& systemInfo)
      : requester_(requester),
        config_(config),
        systemInfo_(systemInfo),
        systemVersion_(systemInfo.GetOperatingSystemVersion().ToString()) {}
  std::int32_t GetPriority() const override { return 0; }
  bool ShouldShow() override {
    // Read anew at each check, while the system version is taken once at construction. An empty
    // text is ruled out before a VersionName is made of it. With 14.5 configured, a device on 14.4
    // is not asked; one on 14.5 is, as long as no answer is stored.
    const std::string from = config_.Get()->EnableFromIOSVersion;
    return systemInfo_.GetDeviceType() == "iOS" && !from.empty() &&
           systemVersion_.IsGreaterThanOrEquals(VersionName(from)) && requester_.IsRequestAllowed();
  }
  Step Show() override { return requester_.Request(); }

 private:
  AdvertisementIdAccessRequester& requester_;
  const Configuration::IConfigGetter<AppTrackingConfig> config_;
  const ISystemInfo& systemInfo_;
  const VersionName systemVersion_;
};

}  // namespace

struct AppTrackingSystem {
  std::shared_ptr<ITrackingStatus> trackingStatus;
};
struct AppTrackingSystemBuilder {
  static AppTrackingSystem Build(IAnalytics* analytics, ISystemInfo* systemInfo,
                                 IConfigurationManager* configuration, IPlayerConsentRegistry* consents) {
    auto requester = std::make_shared<AdvertisementIdAccessRequester>(*analytics);
    consents->AddConsent(std::make_shared<AppTrackingPlayerConsent>(
        *requester, Configuration::IConfigGetter<AppTrackingConfig>(configuration), *systemInfo));
    // The consent has only a reference to the requester, so the holder of this result must keep it
    // for as long as the consent can be shown.
    return {requester};
  }
};
BUILDER(AppTrackingSystemBuilder)

}  // namespace QuellarModules::AppTracking
