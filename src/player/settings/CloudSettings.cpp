/*
 * Keeps the settings on this device in step with the player's document in the cloud. A
 * synchronization does at most one of three things: send local changes as a patch, download for
 * the first time, or download once for the session. A first download may find no document and
 * create one, or find that of another user, and then the selector asks the player what to do. The
 * work runs in steps on fibers; a step leaves its outcome in an EnumeratorResult, which the caller
 * reads after the co_yield. Responses to patches and first downloads also go to the compatibility
 * handler, which remembers when this version of the app is refused.
 */
#include "player/settings/CloudSettings.h"

#include <fmt/format.h>

#include "cloud/api/RequestFactory.h"
#include "engine/core/Errors.h"
#include "engine/types/Types.h"
#include "foundation/device/SystemInfo.h"
#include "foundation/device/VersionName.h"
#include "foundation/fibers/FiberCtrl.h"
#include "foundation/fibers/FiberHelper.h"
#include "foundation/json/MiniJSON.h"
#include "foundation/logging/Logger.h"

namespace QuellarModules::UserSettings {
namespace {

constexpr QuellarLogging::LogCategory LogCategory{"UserSettings"};

template <class... A>
void info(fmt::format_string<A...> text, A&&... arguments) {
  // Formatted before the logger is called, so the text is built even if the logger doesn't ask for
  // it.
  const std::string line = fmt::format(text, std::forward<A>(arguments)...);
  QuellarLogging::Log::Info(LogCategory, [&] { return line; });
}

}  // namespace

using QuellarAnalytics::EventAttribute;
using QuellarCloud::RequestManagement::RequestPriority;
using QuellarCloud::RequestManagement::ReturnCode;
TYPE(LoginSwitchUserEvent, EventAttribute("loginSwitchUser"))
TYPE(LoginCancelSwitchUserEvent, EventAttribute("loginCancelSwitchUser"))

Result::Result(const QuellarCloud::RequestManagement::ICloudResponseGeneric<UserSettingsResult>& response)
    : ReturnCode(response.GetReturnCode()),
      ResponseBody(response.Body()),
      Successful(response.WasSuccessful()),
      ErrorInfo(response.GetErrorInfo()) {
  // Without a result the container stays as it was made, so callers check UserSettings before they
  // use it.
  if (response.GetResult()) UserSettingsContainer = *response.GetResult();
}

CompatibilityHandler::CompatibilityHandler(IUserSettingsProvider& provider, ICompatabilityStore& store,
                                           const ISystemInfo& systemInfo,
                                           IApplicationLifeCycleEvents& lifeCycle)
    : provider_(provider), store_(store), systemInfo_(systemInfo) {
  // The subscription holds a bare this, so the handler must live as long as the event can be
  // raised.
  lifeCycle.BootCompleted.add([this] { BootCompleted(); });
}

CompatibilityStatus CompatibilityHandler::GetCompatibilityStatus() const {
  return {store_.IsCompatible(), store_.GetMinCompatibleVersion()};
}

void CompatibilityHandler::UpdateState(const Result& response) {
  // Only the first refusal counts: once the store says incompatible, further ones neither
  // overwrite the version nor show the message again.
  if (response.ReturnCode != ReturnCode::Incompatible || !store_.IsCompatible()) return;
  const engine::Value body = JSON::MiniJsonExtensions::hashtableFromJson(response.ResponseBody);
  const std::string* version = body["minCompatibleVersion"].asText();
  store_.SetIncompatible(version ? std::optional(*version) : std::nullopt);
  provider_.ShowIncompatibilityInfo(store_.GetMinCompatibleVersion().value_or(""));
  CompatibilityStatusUpdated(GetCompatibilityStatus());
}

void CompatibilityHandler::BootCompleted() {
  if (store_.IsCompatible()) return;
  const std::string least = *store_.GetMinCompatibleVersion();
  // An app that was updated in the meantime lifts the refusal at its next start: with 2.4
  // required, 2.4 or 2.5 clears the store, while 2.3 shows the message again.
  if (VersionName(systemInfo_.GetVersionName()).IsGreaterThanOrEquals(VersionName(least)))
    Clear();
  else
    provider_.ShowIncompatibilityInfo(least);
}

void CompatibilityHandler::OnLogout() {
  Clear();
}

void CompatibilityHandler::Clear() {
  store_.Clear();
  CompatibilityStatusUpdated(GetCompatibilityStatus());
}

// The document comes by value because this step is suspended while the player decides. The answer
// in result is also read by the caller afterwards.
Step UserSettingsSelector::HandleSwitchingUser(UserSettingsDTO userSettings,
                                               EnumeratorResult<LoginPickResult> result) {
  co_yield provider_.ChooseUserSettingsForUserSwitch(local_.GetPrivateSettings(),
                                                     userSettings.PrivateSettings, result);
  switch (result.value()) {
    case LoginPickResult::Continue:
      // The other user's settings replace the local ones, without a merge. All of it is stored
      // before the quit view appears, because the game ends soon after.
      cloud_.Set(userSettings);
      userStore_.SetAttachedUserId(userSettings.UserId);
      local_.SetPrivateSettings(userSettings.PrivateSettings);
      local_.SetPublicSettings(userSettings.PublicSettings);
      local_.Save();
      co_yield provider_.ShowApplicationQuitView();
      // Runs as a fiber of its own, so this step can return and its callers can finish their work
      // before the game quits. The application is a parameter and not a capture: the lambda is
      // gone after this statement, while a coroutine keeps its parameters in its own frame.
      FiberCtrl::Pool().Run([](IEngineApplication* application) -> Step {
        co_yield FiberHelper::WaitForRealtime(1);
        application->Quit();
      }(&application_));
      break;
    case LoginPickResult::Cancel:
      co_yield account_.DoLogout({}, AccountModule::LogoutOptions{true, false});
      break;
    default:
      throw engine::ArgumentError("There is no such answer to a switch of users");
  }
}

Step UserSettingsSelectorAnalyticsDecorator::HandleSwitchingUser(UserSettingsDTO userSettings,
                                                                 EnumeratorResult<LoginPickResult> result) {
  // The answer exists only after this step. There is still time to report a Continue, since
  // UserSettingsSelector leaves the quitting to a separate fiber that waits first.
  co_yield selector_.HandleSwitchingUser(userSettings, result);
  const std::string newUserId = userSettings.UserId.value_or("");
  if (result.value() == LoginPickResult::Continue)
    reporter_.LogRestartGameAfterUserSwitchEvent(newUserId);
  else
    reporter_.LogLoginCancelledEvent(newUserId);
}

Step PatchRequestRunner::PatchCloudData(EnumeratorResult<PatchCloudDataResult> result) {
  engine::Table set, unset;
  changes_.GetChanges(set, unset);
  const SaveMark mark = cloud_.RememberSent();
  // Addresses only the entry of this device, so the patch says nothing about the marks of others.
  // Device "d1" with number 7 sets the path that ends in ".d1" to 7.
  set.set(fmt::format("privateSettings.{}.{}", SaveMark::KEY, mark.Device), mark.Number);
  info("PATCH SET: {}", JSON::MiniJsonExtensions::toPrettyJson(set));
  info("PATCH UNSET: {}", JSON::MiniJsonExtensions::toPrettyJson(unset));
  // The version of the cached document goes along, so that a patch based on an outdated one can be
  // refused. This needs a document in the cache.
  auto request =
      requests_.CreateUserSettingsPathRequest({cloud_.Get()->Version, set, unset}, RequestPriority::Default);
  co_yield request->Execute();
  PatchCloudDataResult patched(request->GetResponse());
  using State = QuellarModules::UserSettings::PatchCloudDataState;
  // Patch reads the document without a check in the states Success and NotLatestVersion, so a
  // response that lacks it must get neither, whatever its return code.
  const bool complete = patched.UserSettingsContainer.UserSettings.has_value();
  if (patched.Successful && complete) {
    info("Received latest version of cloud settings.");
    patched.PatchCloudDataState = State::Success;
  } else if (patched.ReturnCode == ReturnCode::NotLatestVersion && complete) {
    info("Did not have most recent version of cloud settings");
    patched.PatchCloudDataState = State::NotLatestVersion;
  } else {
    info("Failed patching cloud settings. Return code {0}", NameOf(patched.ReturnCode));
  }
  // Set after a failure too, since the caller passes the return code on to the compatibility
  // handler.
  result.set(patched);
}

Step CreateRequestRunner::CreateCloudData(EnumeratorResult<std::shared_ptr<CreateCloudDataResult>> result) {
  UserSettingsDTO document;
  const SaveMark mark = cloud_.RememberSent();
  document.PrivateSettings = local_.GetPrivateSettings();
  // A new document has no other devices yet, so the table of marks is written whole, with a single
  // entry.
  document.PrivateSettings.asTable()->set(SaveMark::KEY, engine::Table{{mark.Device, mark.Number}});
  document.PublicSettings = local_.GetPublicSettings();
  auto request = requests_.CreateUserSettingsCreateRequest({document}, RequestPriority::Default);
  co_yield request->Execute();
  auto created = std::make_shared<CreateCloudDataResult>(request->GetResponse());
  if (!created->Successful || !created->UserSettingsContainer.UserSettings) {
    info("Failed creating user settings in the cloud. Return code {0}, Error Info: {1}",
         NameOf(created->ReturnCode), created->ErrorInfo);
    // Leaves result unset; DownloadFirstTime takes the null pointer as failure.
    co_return;
  }
  info("Successfully created user settings in the cloud.");
  cloud_.Set(created->UserSettingsContainer.UserSettings);
  result.set(created);
}

GetRequestRunner::GetRequestRunner(IRequestFactory& requests, const ICloudDataCache& cloud,
                                   IApplicationLifeCycleEvents& lifeCycle)
    : requests_(requests), cloud_(cloud) {
  // Each return to the foreground begins a new session, so the note of an earlier download no
  // longer counts.
  lifeCycle.ApplicationWillEnterForeground.add([this] { hasDownloadedUserSettingsThisSession_ = false; });
}

Step GetRequestRunner::GetCloudData(EnumeratorResult<GetCloudDataResult> result) {
  auto request = requests_.CreateUserSettingsGetRequest({}, RequestPriority::Default);
  co_yield request->Execute();
  GetCloudDataResult got(request->GetResponse());
  if (!got.Successful) {
    info("Failed downloading cloud data. Return code {0}, Error info: {1}", NameOf(got.ReturnCode),
         got.ErrorInfo);
  } else if (got.UserSettingsContainer.UserSettings) {
    got.DownloadState = CloudDataDownloadState::Success;
    hasDownloadedUserSettingsThisSession_ = true;
  } else {
    info("No data in cloud, creating...");
    // A successful answer without a document is not an error; it makes DownloadFirstTime create
    // one.
    got.DownloadState = CloudDataDownloadState::NoDataInCloud;
  }
  result.set(got);
}

Step UserSettingsCloudSynchronizer::Synchronize(EnumeratorResult<bool> enumeratorResult) {
  // A call during a running synchronization only waits for its end. It starts none of its own and
  // leaves its result untouched.
  if (syncInProgress_) {
    while (syncInProgress_) co_yield nullptr;
    co_return;
  }
  syncInProgress_ = true;
  // Registered before the work begins: if the flag stayed set, later calls would wait in the loop
  // above without end.
  co_yield Fiber::OnExit{[this] { syncInProgress_ = false; }};
  co_yield SynchronizeInternally(enumeratorResult);
}

Step UserSettingsCloudSynchronizer::SynchronizeInternally(EnumeratorResult<bool> result) {
  // Covers the paths that do nothing, when syncing is blocked or nothing is due.
  result.set(false);
  if (with_->blocker.IsBlocked()) {
    QuellarLogging::Log::Warning(LogCategory, [] { return "Syncing is blocked"; });
    co_return;
  }
  co_yield nullptr;
  // Local changes go first. The answer to a patch brings the latest document with it, so no
  // download is needed in the same run.
  if (with_->patch.ShouldPatch())
    co_yield Patch(result);
  else if (with_->get.ShouldPerformFirstTimeDownload())
    co_yield DownloadFirstTime(result);
  else if (with_->get.ShouldPerformDownloadForThisSession())
    co_yield DownloadForThisSession(result);
  if (result.value()) SettingsSynced();
}

Step UserSettingsCloudSynchronizer::Patch(EnumeratorResult<bool> result) {
  using State = PatchCloudDataState;
  EnumeratorResult<PatchCloudDataResult> patched;
  co_yield with_->patch.PatchCloudData(patched);
  if (patched.value().PatchCloudDataState == State::NotLatestVersion) {
    info("Local data too old. Merging new data and retrying patch.");
    with_->merger.MergeLocalWithData(*patched.value().UserSettingsContainer.UserSettings);
    // Tried again only once. If the cloud has moved on yet again, result stays false and the
    // changes are left to a later synchronization.
    co_yield with_->patch.PatchCloudData(patched);
  }
  // Not an else, because the retry overwrites patched: this handles the success of either attempt.
  if (patched.value().PatchCloudDataState == State::Success) {
    const UserSettingsDTO& document = *patched.value().UserSettingsContainer.UserSettings;
    with_->cloud.Set(document);
    with_->userStore.SetAttachedUserId(document.UserId);
    result.set(true);
  }
  with_->compatibility.UpdateState(patched.value());
}

Step UserSettingsCloudSynchronizer::DownloadFirstTime(EnumeratorResult<bool> result) {
  info("No cached cloud data, downloading first time data...");
  EnumeratorResult<GetCloudDataResult> got;
  co_yield with_->get.GetCloudData(got);
  if (got.value().DownloadState == CloudDataDownloadState::Success) {
    co_yield MergeDownloaded(*got.value().UserSettingsContainer.UserSettings);
    result.set(true);
  } else if (got.value().DownloadState == CloudDataDownloadState::NoDataInCloud) {
    info("Data for this user does not yet exist in the cloud, creating data in cloud");
    EnumeratorResult<std::shared_ptr<CreateCloudDataResult>> created;
    co_yield with_->create.CreateCloudData(created);
    // A pointer that isn't null has a document, as CreateCloudData sets its result only then.
    if (created.value())
      with_->userStore.SetAttachedUserId(created.value()->UserSettingsContainer.UserSettings->UserId);
  }
  with_->compatibility.UpdateState(got.value());
}

Step UserSettingsCloudSynchronizer::MergeDownloaded(UserSettingsDTO document) {
  const std::optional<std::string>& attached = with_->userStore.GetAttachedUserId();
  // Without an attached user, the local settings belong to nobody yet and can be merged. With "a"
  // attached and a document of "b", or one without an id, the player is asked instead, so that two
  // users' progress isn't mixed.
  if (!attached || attached == document.UserId) {
    with_->merger.MergeLocalWithData(document);
    with_->userStore.SetAttachedUserId(document.UserId);
    co_return;
  }
  EnumeratorResult<LoginPickResult> pick;
  co_yield with_->selector.HandleSwitchingUser(document, pick);
  // After a Cancel the former user stays attached.
  if (pick.value() == LoginPickResult::Continue) with_->userStore.SetAttachedUserId(document.UserId);
}

Step UserSettingsCloudSynchronizer::DownloadForThisSession(EnumeratorResult<bool> result) {
  info("Downloading cloud data for this session...");
  EnumeratorResult<GetCloudDataResult> got;
  co_yield with_->get.GetCloudData(got);
  // A missing document ends the step as a failure does; creating one is left to the first
  // download.
  if (got.value().DownloadState != CloudDataDownloadState::Success) co_return;
  const UserSettingsDTO& document = *got.value().UserSettingsContainer.UserSettings;
  with_->merger.MergeLocalWithData(document);
  with_->userStore.SetAttachedUserId(document.UserId);
  result.set(true);
}

}  // namespace QuellarModules::UserSettings
