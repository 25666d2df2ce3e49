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
  if (response.GetResult()) UserSettingsContainer = *response.GetResult();
}

CompatibilityHandler::CompatibilityHandler(IUserSettingsProvider& provider, ICompatabilityStore& store,
                                           const ISystemInfo& systemInfo,
                                           IApplicationLifeCycleEvents& lifeCycle)
    : provider(provider), store(store), systemInfo(systemInfo) {
  lifeCycle.BootCompleted.add([this] { BootCompleted(); });
}

CompatibilityStatus CompatibilityHandler::GetCompatibilityStatus() const {
  return {store.IsCompatible(), store.GetMinCompatibleVersion()};
}

void CompatibilityHandler::UpdateState(const Result& response) {
  if (response.ReturnCode != ReturnCode::Incompatible || !store.IsCompatible()) return;
  const engine::Value body = JSON::MiniJsonExtensions::hashtableFromJson(response.ResponseBody);
  const std::string* version = body["minCompatibleVersion"].asText();
  store.SetIncompatible(version ? std::optional(*version) : std::nullopt);
  provider.ShowIncompatibilityInfo(store.GetMinCompatibleVersion().value_or(""));
  CompatibilityStatusUpdated(GetCompatibilityStatus());
}

void CompatibilityHandler::BootCompleted() {
  if (store.IsCompatible()) return;
  const std::string least = *store.GetMinCompatibleVersion();
  if (VersionName(systemInfo.GetVersionName()).IsGreaterThanOrEquals(VersionName(least)))
    Clear();
  else
    provider.ShowIncompatibilityInfo(least);
}

void CompatibilityHandler::OnLogout() {
  Clear();
}

void CompatibilityHandler::Clear() {
  store.Clear();
  CompatibilityStatusUpdated(GetCompatibilityStatus());
}

Step UserSettingsSelector::HandleSwitchingUser(UserSettingsDTO userSettings,
                                               EnumeratorResult<LoginPickResult> result) {
  co_yield provider.ChooseUserSettingsForUserSwitch(local.GetPrivateSettings(), userSettings.PrivateSettings,
                                                    result);
  switch (result.value()) {
    case LoginPickResult::Continue:
      cloud.Set(userSettings);
      userStore.SetAttachedUserId(userSettings.UserId);
      local.SetPrivateSettings(userSettings.PrivateSettings);
      local.SetPublicSettings(userSettings.PublicSettings);
      local.Save();
      co_yield provider.ShowApplicationQuitView();
      FiberCtrl::Pool().Run([](IEngineApplication* application) -> Step {
        co_yield FiberHelper::WaitForRealtime(1);
        application->Quit();
      }(&application));
      break;
    case LoginPickResult::Cancel:
      co_yield account.DoLogout({}, AccountModule::LogoutOptions{true, false});
      break;
    default:
      throw engine::ArgumentError("There is no such answer to a switch of users");
  }
}

Step UserSettingsSelectorAnalyticsDecorator::HandleSwitchingUser(UserSettingsDTO userSettings,
                                                                 EnumeratorResult<LoginPickResult> result) {
  co_yield selector.HandleSwitchingUser(userSettings, result);
  const std::string newUserId = userSettings.UserId.value_or("");
  if (result.value() == LoginPickResult::Continue)
    reporter.LogRestartGameAfterUserSwitchEvent(newUserId);
  else
    reporter.LogLoginCancelledEvent(newUserId);
}

Step PatchRequestRunner::PatchCloudData(EnumeratorResult<PatchCloudDataResult> result) {
  engine::Table set, unset;
  changes.GetChanges(set, unset);
  info("PATCH SET: {}", JSON::MiniJsonExtensions::toPrettyJson(set));
  info("PATCH UNSET: {}", JSON::MiniJsonExtensions::toPrettyJson(unset));
  auto request =
      requests.CreateUserSettingsPathRequest({cloud.Get()->Version, set, unset}, RequestPriority::Default);
  cloud.RememberSent();
  co_yield request->Execute();
  PatchCloudDataResult patched(request->GetResponse());
  using State = QuellarModules::UserSettings::PatchCloudDataState;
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
  result.set(patched);
}

Step CreateRequestRunner::CreateCloudData(EnumeratorResult<std::shared_ptr<CreateCloudDataResult>> result) {
  UserSettingsDTO document;
  document.PrivateSettings = local.GetPrivateSettings(), document.PublicSettings = local.GetPublicSettings();
  auto request = requests.CreateUserSettingsCreateRequest({document}, RequestPriority::Default);
  cloud.RememberSent();
  co_yield request->Execute();
  auto created = std::make_shared<CreateCloudDataResult>(request->GetResponse());
  if (!created->Successful || !created->UserSettingsContainer.UserSettings) {
    info("Failed creating user settings in the cloud. Return code {0}, Error Info: {1}",
         NameOf(created->ReturnCode), created->ErrorInfo);
    co_return;
  }
  info("Successfully created user settings in the cloud.");
  cloud.Set(created->UserSettingsContainer.UserSettings);
  result.set(created);
}

GetRequestRunner::GetRequestRunner(IRequestFactory& requests, const ICloudDataCache& cloud,
                                   IApplicationLifeCycleEvents& lifeCycle)
    : requests(requests), cloud(cloud) {
  lifeCycle.ApplicationWillEnterForeground.add([this] { hasDownloadedUserSettingsThisSession = false; });
}

Step GetRequestRunner::GetCloudData(EnumeratorResult<GetCloudDataResult> result) {
  auto request = requests.CreateUserSettingsGetRequest({}, RequestPriority::Default);
  co_yield request->Execute();
  GetCloudDataResult got(request->GetResponse());
  if (!got.Successful) {
    info("Failed downloading cloud data. Return code {0}, Error info: {1}", NameOf(got.ReturnCode),
         got.ErrorInfo);
  } else if (got.UserSettingsContainer.UserSettings) {
    got.DownloadState = CloudDataDownloadState::Success;
    hasDownloadedUserSettingsThisSession = true;
  } else {
    info("No data in cloud, creating...");
    got.DownloadState = CloudDataDownloadState::NoDataInCloud;
  }
  result.set(got);
}

Step UserSettingsCloudSynchronizer::Synchronize(EnumeratorResult<bool> enumeratorResult) {
  if (syncInProgress) {
    while (syncInProgress) co_yield nullptr;
    co_return;
  }
  syncInProgress = true;
  co_yield Fiber::OnExit{[this] { syncInProgress = false; }};
  co_yield SynchronizeInternally(enumeratorResult);
}

Step UserSettingsCloudSynchronizer::SynchronizeInternally(EnumeratorResult<bool> result) {
  result.set(false);
  if (with_->blocker.IsBlocked()) {
    QuellarLogging::Log::Warning(LogCategory, [] { return "Syncing is blocked"; });
    co_return;
  }
  co_yield nullptr;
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
    co_yield with_->patch.PatchCloudData(patched);
  }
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
    if (created.value())
      with_->userStore.SetAttachedUserId(created.value()->UserSettingsContainer.UserSettings->UserId);
  }
  with_->compatibility.UpdateState(got.value());
}

Step UserSettingsCloudSynchronizer::MergeDownloaded(UserSettingsDTO document) {
  const std::optional<std::string>& attached = with_->userStore.GetAttachedUserId();
  if (!attached || attached == document.UserId) {
    with_->merger.MergeLocalWithData(document);
    with_->userStore.SetAttachedUserId(document.UserId);
    co_return;
  }
  EnumeratorResult<LoginPickResult> pick;
  co_yield with_->selector.HandleSwitchingUser(document, pick);
  if (pick.value() == LoginPickResult::Continue) with_->userStore.SetAttachedUserId(document.UserId);
}

Step UserSettingsCloudSynchronizer::DownloadForThisSession(EnumeratorResult<bool> result) {
  info("Downloading cloud data for this session...");
  EnumeratorResult<GetCloudDataResult> got;
  co_yield with_->get.GetCloudData(got);
  if (got.value().DownloadState != CloudDataDownloadState::Success) co_return;
  const UserSettingsDTO& document = *got.value().UserSettingsContainer.UserSettings;
  with_->merger.MergeLocalWithData(document);
  with_->userStore.SetAttachedUserId(document.UserId);
  result.set(true);
}

}  // namespace QuellarModules::UserSettings
