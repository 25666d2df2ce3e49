/*
 * Turns event objects into flat records and sees to their storing and sending, for production and,
 * for a share of the users, for staging too. An event passes through its decorators, is counted,
 * becomes a table with the common fields and its own parameters, and then goes to a fiber that
 * stores it and starts an upload. The constructor and each resume begin a session and log the
 * default events. What the last session left behind, its id and its last activity, is read from
 * the player's settings before new events overwrite it.
 */
#include "diagnostics/analytics/QuellarAnalytics.h"

#include <fmt/format.h>

#include <algorithm>
#include <cstdlib>

#include "diagnostics/analytics/DefaultEvents.h"
#include "diagnostics/crash/CrashReporter.h"
#include "engine/core/App.h"
#include "engine/core/Errors.h"
#include "engine/storage/Codecs.h"
#include "engine/types/Types.h"
#include "foundation/boot/SetupData.h"
#include "foundation/device/ActivityManager.h"
#include "foundation/device/SystemInfo.h"
#include "foundation/fibers/FiberHelper.h"
#include "foundation/json/MiniJSON.h"
#include "foundation/logging/Logger.h"
#include "foundation/prefs/QuellarPlayerPrefs.h"
#include "foundation/runtime/DateHelper.h"
#include "foundation/text/Texts.h"

namespace QuellarAnalytics {
namespace {

using namespace QuellarModules::Analytics::Events;
constexpr QuellarLogging::LogCategory category{"QuellarAnalytics"};
// Later starts look up what earlier ones saved under these keys, so changing one loses its saved
// value.
constexpr const char *lastUserIdKey = "QuellarAnalyticsLastUserId",
                     *firstSessionKey = "QuellarAnalyticsIsFirstSession",
                     *lastActiveKey = "QuellarAnalyticsLastActiveTimestamp",
                     *lastSessionKey = "QuellarAnalyticsLastSessionId";

double Now() {
  return DateTimeExtensions::ToUtcEpoch(engine::environment().utc());
}

void RememberActivity() {
  QuellarPlayerPrefs::SetString(lastActiveKey, fmt::format("{}", Now()));
}

double LastActivity() {
  std::string text = QuellarPlayerPrefs::GetString(lastActiveKey, "0");
  std::replace(text.begin(), text.end(), ',', '.');
  return std::strtod(text.c_str(), nullptr);
}

template <class Text>
void Log(Text&& text) {
  QuellarLogging::Log::Info(category, std::forward<Text>(text));
}

}  // namespace

// Adds to the list of the decorator's class or opens a new one at the end, so classes keep the
// order in which they first came. Type infos are compared by value, since one class may have
// several such objects.
void DecoratorRegistry::Register(std::shared_ptr<IEventDecorator<>> decorator) {
  const std::type_info* type = decorator->EventType();
  if (!type) throw engine::Error("Unable to register event decorator.");
  for (auto& [known, list] : decorators_)
    if (*known == *type) return list.push_back(std::move(decorator));
  decorators_.push_back({type, {std::move(decorator)}});
}

// An event runs through each list whose class isKind accepts for its type, not just through the
// first that fits.
void DecoratorRegistry::Decorate(const std::type_info& type, void* eventObject) const {
  for (const auto& [decorated, list] : decorators_) {
    // Set back to the event for every class, because isKind gets its address and may leave another
    // pointer in it.
    void* asDecorated = eventObject;
    if (!engine::types::isKind(type, *decorated, &asDecorated)) continue;
    for (const auto& decorator : list) decorator->DecorateObject(asDecorated);
  }
}

// Reads the owner's user, application and platform while the owner is still being built, so
// Analytics has to declare those members ahead of production_ and staging_.
Analytics::Environment::Environment(const char* name, const Analytics& owner,
                                    const std::vector<std::string>& collectors,
                                    const std::shared_ptr<const ISignatureHeadersGenerator>& signatures)
    : uploader(name, {owner.userId_, collectors, "/collect/v3/" + owner.application_.AppId, signatures}),
      eventCounter(name, {owner.userId_, owner.platform_},
                   {owner.userId_, collectors, "/count/v1/" + owner.application_.AppId, signatures}) {
  Log([&] {
    return fmt::format("QuellarAnalytics/EventStore/ctor - environment={}, appId={}, userId={}", name,
                       owner.application_.AppId, owner.userId_);
  });
}

void Analytics::Environment::ChooseCollectors() {
  uploader.ResetCollectUrl();
  eventCounter.ResetCollector();
}

// The crash reporter and the system info are kept as references and must outlive this object. The
// order of the body matters: old keys are renamed before CopyLegacyEvents looks for the new names,
// and the last user is read before the present one is saved over it.
Analytics::Analytics(ApplicationData applicationData, std::string user,
                     const QuellarAnalyticsConfiguration& config, const ICrashReporter& crashReporter,
                     const ISystemInfo& systemInfo, const AnalyticsSetupData& setup)
    : application_(std::move(applicationData)),
      userId_(std::move(user)),
      crashReporter_(crashReporter),
      systemInfo_(systemInfo),
      sendToStagingModulo_(config.SendToStagingModulo),
      platform_(StringExtensions::ToUpper(systemInfo.GetDeviceType())),
      signatures_(std::make_shared<AndroidSignatureHeadersGenerator>("quellar", setup.signingSecret,
                                                                     systemInfo.GetSignature())),
      production_("production", *this, {setup.collector, setup.collectorEurope}, signatures_),
      staging_("staging", *this, {setup.collectorStaging}, signatures_) {
  Log([&] {
    return fmt::format(
        "QuellarAnalytics/ctor - appId={}, versionName={}, versionCode={}, userId={}, "
        "config.SendToStagingModulo={}",
        application_.AppId, application_.VersionName, application_.VersionCode, userId_,
        sendToStagingModulo_);
  });
  FixPreEventStorePlayerPrefKeys();
  const std::string lastUserId = QuellarPlayerPrefs::GetString(lastUserIdKey);
  // A changed user counts as a new player. The default of true keeps a first start, which has no
  // flag yet, out of this branch.
  if (lastUserId != userId_ && !QuellarPlayerPrefs::GetBool(firstSessionKey, true)) {
    Log([&] {
      return fmt::format(
          "QuellarAnalytics/ctor userId changed, resetting PersistedIsFirstSession - PersistedLastUserId={}, "
          "userId={}",
          lastUserId, userId_);
    });
    QuellarPlayerPrefs::SetBool(firstSessionKey, true);
  }
  QuellarPlayerPrefs::SetString(lastUserIdKey, userId_);
  CopyLegacyEvents("production", production_.uploader);
  CopyLegacyEvents("staging", staging_.uploader);
  Log([&] {
    return fmt::format("QuellarAnalytics/ConfigurationUpdated - config.SendToStagingModulo={}",
                       sendToStagingModulo_);
  });
  // Coming back to the foreground is a new session, though not a cold boot. No last user is
  // passed, so no change of user is logged here.
  resumed_ = ActivityManager::onResumeEvent().add([this] {
    Log([] { return "QuellarAnalytics/ApplicationWillEnterForeground"; });
    production_.ChooseCollectors();
    staging_.ChooseCollectors();
    NewSession();
    LogDefaultEvents(false, {});
  });
  // Saves the moment of the pause, which the next GameEndedEvent takes as the end of this session.
  paused_ = engine::App::current().pausedChanged.add([](bool paused) {
    if (paused) RememberActivity();
  });
  NewSession();
  LogDefaultEvents(true, lastUserId);
}

// Must run before LogDefaultEvents: the events of the new session then bear the new id, while the
// ended one gets the old id from the settings.
void Analytics::NewSession() {
  sessionId_ = engine::codecs::randomGuid();
}

// Records that older versions kept among the player's settings.
void Analytics::FixPreEventStorePlayerPrefKeys() {
  const std::pair<const char*, const char*> renamed[] = {
      {"QuellarAnalyticsEvents", "QuellarAnalyticsEvents_production"},
      {"QuellarAnalyticsUploadingEvents", "QuellarAnalyticsUploadingEvents_production"},
      {"QuellarAnalyticsEventsStaging", "QuellarAnalyticsEvents_staging"},
      {"QuellarAnalyticsUploadingEventsStaging", "QuellarAnalyticsUploadingEvents_staging"}};
  for (const auto& [from, to] : renamed) {
    if (!QuellarPlayerPrefs::HasKey(from)) continue;
    Log([&from = from, &to = to] {
      return fmt::format("QuellarAnalytics/FixPreEventStorePlayerPrefKeys - renaming {} to {}", from, to);
    });
    // Written under the new key before the old one goes, so that the text is under at least one of
    // them at any moment.
    QuellarPlayerPrefs::SetSignedString(to, QuellarPlayerPrefs::GetSignedString(from, ""));
    QuellarPlayerPrefs::DeleteKey(from);
  }
}

// Moves the records saved under the environment's key into its store. StoreEvent works at once, so
// each record has been written or reported lost before the key is deleted.
void Analytics::CopyLegacyEvents(const char* environment, EventsUploader& to) {
  const std::string key = std::string("QuellarAnalyticsEvents_") + environment;
  const std::string stored = QuellarPlayerPrefs::GetSignedString(key, "");
  if (stored.empty()) return;
  try {
    const engine::Value events = QuellarModules::JSON::MiniJsonExtensions::arrayListFromJson(stored);
    if (const engine::List* list = events.asList())
      for (const engine::Value& record : *list) to.StoreEvent(record);
  } catch (const engine::FormatError& error) {
    engine::logError(std::string("Events of an older version can't be read: ") + error.what());
  }
  // Reached after a format error too, so that unreadable text is not parsed again at every start.
  QuellarPlayerPrefs::DeleteKey(key);
}

// Closes the last session and opens the present one. When user A is followed by B, the constructor
// has set the first session flag again, so B gets a NewPlayerEvent and then a UserIdChangedEvent
// with A.
void Analytics::LogDefaultEvents(bool coldBooted, const std::optional<std::string>& lastUserId) {
  // Read before the first LogEvent, since logging an event saves the current time over it.
  const double lastActive = LastActivity();
  const std::string lastSession = QuellarPlayerPrefs::GetString(lastSessionKey);
  if (lastActive > 0) LogEvent(GameEndedEvent(), lastActive, lastSession);
  if (crashReporter_.DidCrashInLastSession()) LogEvent(GameCrashedLastSessionEvent{lastSession});
  const bool isFirstSession = QuellarPlayerPrefs::GetBool(firstSessionKey, true);
  if (isFirstSession) {
    LogEvent(NewPlayerEvent{systemInfo_.GetStore()});
    if (lastUserId && !lastUserId->empty() && *lastUserId != userId_)
      LogEvent(UserIdChangedEvent{*lastUserId});
    QuellarPlayerPrefs::SetBool(firstSessionKey, false);
    QuellarPlayerPrefs::Save();
  }
  LogEvent(GameStartedEvent(isFirstSession, coldBooted));
  LogEvent(ClientDeviceEvent(systemInfo_));
  RememberActivity();
  // Only now may the old id be replaced, as the events above have used it.
  QuellarPlayerPrefs::SetString(lastSessionKey, sessionId_);
  work_.Run(UploadBoth(), true);
}

// A timestamp of -1 stands for now, and without a session id the present one is used. Decorators
// run first, so what they change in the event still gets into its record.
void Analytics::LogEventObject(const std::type_info& type, void* eventObject, double overrideEventTimestamp,
                               const std::optional<std::string>& overrideSessionId) {
  decoratorRegistry_.Decorate(type, eventObject);
  RememberActivity();
  const EventDefinition& definition = eventDefinitions_.GetEventDefinition(type);
  const std::string& name = definition.EventAttribute.EventName;
  const double timestamp = overrideEventTimestamp == -1 ? Now() : overrideEventTimestamp;
  production_.eventCounter.LogEvent(definition.SchemaHash, name, timestamp);
  if (SendToStagingEnvironment()) staging_.eventCounter.LogEvent(definition.SchemaHash, name, timestamp);
  engine::Table record{{"eventName", name},
                       {"eventTimestamp", timestamp},
                       {"userId", userId_},
                       {"sessionId", overrideSessionId.value_or(sessionId_)},
                       {"platform", platform_},
                       {"versionName", application_.VersionName},
                       {"versionCode", std::int64_t{application_.VersionCode}}};
  const std::vector<engine::Value> values = definition.GetValues(type, eventObject);
  for (std::size_t i = 0; i < values.size(); i++) {
    // GetValues and EventParams run in parallel: value i belongs to parameter i.
    const EventParamDefinition& parameter = definition.EventParams[i];
    if (!values[i].isNull())
      record.set(parameter.ParamName, values[i]);
    else if (parameter.Required && type != typeid(RequiredParamMissing))
      LogEvent(RequiredParamMissing{name, parameter.MemberName, definition.className});
  }
  record.set("eventSchemaHash", definition.SchemaHash);
  Log([&] { return fmt::format("QuellarAnalytics/LogEvent - '{0}', json={1}", name, jsonEncode(record)); });
  work_.Run(StoreAndUpload(record), true);
  EventLogged(name, definition, record);
}

// The record is a copy, since the fiber outlives LogEventObject. It is stored before the upload
// starts, and an upload already running makes UploadEvents return at once.
Step Analytics::StoreAndUpload(engine::Value record) {
  co_yield production_.uploader.DoStoreEvent(record);
  if (SendToStagingEnvironment()) co_yield staging_.uploader.DoStoreEvent(record);
  co_yield nullptr;
  co_yield UploadBoth();
}

Step Analytics::UploadBoth() {
  std::vector<Step> both;
  both.push_back(production_.uploader.UploadEvents());
  // Runs for every user, as the staging store may hold copied legacy records even where new events
  // don't go there.
  both.push_back(staging_.uploader.UploadEvents());
  co_yield FiberHelper::RunParallel(std::move(both));
}

// With a modulo of 10 a user whose number is 1230 is in and 1234 is out; 1 takes everybody. The
// test for at least 1 comes first and keeps a zero from being divided by.
bool Analytics::SendToStagingEnvironment() const {
  return sendToStagingModulo_ >= 1 && UserIdNumber(userId_) % std::uint32_t(sendToStagingModulo_) == 0;
}

}  // namespace QuellarAnalytics
