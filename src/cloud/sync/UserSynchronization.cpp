#include "cloud/sync/UserSynchronization.h"

#include "cloud/api/RequestFactory.h"
#include "diagnostics/analytics/CommonEvents.h"
#include "diagnostics/analytics/EventDefinitions.h"
#include "engine/storage/Codecs.h"
#include "engine/types/Types.h"
#include "foundation/composition/Producer.h"
#include "foundation/logging/Logger.h"

namespace QuellarModules::UserSynchronization {
namespace {

constexpr QuellarLogging::LogCategory LogCategory{"UserSynchronization"};

void error(const std::string& text) {
  QuellarLogging::Log::Error(LogCategory, [&] { return text; });
}

}  // namespace

BUILDER(UserSynchronizationSystemBuilder)
TYPE(ExternalUserDeregisteredDueToUnsupportedEvent,
     QuellarAnalytics::EventAttribute("externalUserDeregisteredDueToUnsupported"),
     QuellarAnalytics::EventDescriptionAttribute{"Logged when the user was logged out due to updating the "
                                                 "app to a version where this account type was "
                                                 "no longer supported."})

using QuellarCloud::RequestManagement::RequestPriority;
using QuellarCloud::RequestManagement::ReturnCode;

CloudUser::CloudUser(const QuellarCloud::Api::BasicCloudUserDTO& user)
    : CloudId(user.Id.value_or("")),
      ExternalId(user.ExternalId.value_or("")),
      AccountType(user.AccountType.value_or("")),
      DisplayName(user.DisplayName.value_or("")) {}

CloudUser::CloudUser(const QuellarCloud::Api::CloudUserDTO& user)
    : CloudUser(static_cast<const QuellarCloud::Api::BasicCloudUserDTO&>(user)) {
  AuthSecret = user.AuthSecret.value_or("");
  PushEnabled = user.PushEnabled;
}

std::string CloudUser::GetFirstName(std::size_t maxLength) const {
  std::u16string name = engine::codecs::toUtf16(DisplayName.substr(0, DisplayName.find(' ')));
  if (name.size() > maxLength) {
    if (maxLength && name[maxLength - 1] >= 0xD800 && name[maxLength - 1] < 0xDC00) maxLength--;  // a half
    name.resize(maxLength);
  }
  return engine::codecs::toUtf8(name);
}

PersistedStateHandler::PersistedStateHandler(std::shared_ptr<ILocalStorageObject<PersistedState>> storage)
    : storage(std::move(storage)), state(this->storage->Load()) {
  if (!state.CloudUser || !state.CloudUser->AuthSecret.lost) return;
  error("The user's secret can't be read any more: signed out");
  state.CloudUser.reset(), state.CloudUserHash.reset();
}

std::optional<UserInformationDTO> UserInfoBuilder::BuildUserInfo() {
  if (!accounts.IsSessionValid() || !accounts.HasValidUser()) return std::nullopt;
  const std::shared_ptr<const ExternalAccountsSynchronization::ExternalUser> user = accounts.GetUser();
  UserInformationDTO info;
  info.DisplayName = user->DisplayName, info.ExternalId = user->Id, info.AccessToken = user->AccessToken;
  info.AccountType = user->AccountType, info.PreviousExternalId = state.GetPreviousExternalId();
  info.FriendIds.emplace();
  for (const auto& one : accounts.GetFriendsUsers()) info.FriendIds->push_back(one.Id);
  return info;
}

std::string UserInfoHashBuilder::BuildHash(const UserInformationDTO& userInfo) const {
  std::string all = userInfo.ExternalId.value_or("") + userInfo.AccessToken.value_or("");
  if (userInfo.FriendIds)
    for (const std::string& id : *userInfo.FriendIds) all += id;
  return engine::codecs::toHex(engine::codecs::sha1(all + userInfo.DisplayName.value_or("")));
}

Step UserRegistrator::Synchronize(EnumeratorResult<SynchronizationResult> result) {
  using State = SynchronizationResult::State;
  std::optional<UserInformationDTO> info = infoBuilder.BuildUserInfo();
  result.set({});
  if (!info) co_return;
  const std::string hash = hashBuilder.BuildHash(*info);
  if (state.HasValidUser() && state.GetUserHash() == hash) {
    result.set({State::AlreadyUpToDate, {}, {}});
    co_return;
  }
  auto request = requests.CreateCreateOrUpdateUserRequest({info}, RequestPriority::Default);
  co_yield request->Execute();
  const auto& response = request->GetResponse();
  const auto* answer = response.WasSuccessful() ? response.GetResult() : nullptr;
  if (answer && answer->User && !answer->User->Id.value_or("").empty()) {
    result.set({State::Success, *answer, hash});
    co_return;
  }
  if (response.GetReturnCode() == ReturnCode::InvalidFacebookAccessToken) UserExpired(state.GetUser());
  error(response.WasSuccessful() ? "The answer holds no user" : response.GetErrorInfo());
}

void UserRegistrator::OnNewData(const SynchronizationResult& data) {
  if (data.ResultState != SynchronizationResult::State::Success) return;
  const std::optional<CloudUser> before = state.GetCachedUser();
  const CloudUser user(*data.UserData.User);
  state.SetCachedUser(user);
  state.SetUserHash(data.UserHash);
  state.SetPreviousExternalId(user.ExternalId);
  if (!before || before->CloudId != user.CloudId)
    UserChanged(&user);
  else
    UserUpdated(&user);
}

Step UserRegistrator::CreateOrUpdateUser(EnumeratorResult<bool> result) {
  EnumeratorResult<SynchronizationResult> synchronized;
  co_yield Synchronize(synchronized);
  result.set(synchronized.value().ResultState != SynchronizationResult::State::Failed);
  if (result.value()) OnNewData(synchronized.value());
}

namespace {

// The service knows one way to sign out: everywhere and here go the same.
class LogoutFromDeviceRequest : public ILogoutRequest {
 public:
  explicit LogoutFromDeviceRequest(IRequestFactory& requests) : requests(requests) {}
  Step Execute() override {
    auto request = requests.CreateLogoutFromDeviceUserRequest({}, RequestPriority::Interactive);
    co_yield request->Execute();
  }

 private:
  IRequestFactory& requests;
};
class LogoutEverywhereRequest final : public LogoutFromDeviceRequest {
  using LogoutFromDeviceRequest::LogoutFromDeviceRequest;
};

}  // namespace

std::shared_ptr<ILogoutRequest> LogoutRequestFactory::CreateLogoutRequest(LogoutOptions logoutOptions) {
  if (logoutOptions.LogoutEverywhere) return std::make_shared<LogoutEverywhereRequest>(requests);
  return std::make_shared<LogoutFromDeviceRequest>(requests);
}

Step UserState::ClearUser(LogoutOptions logoutOptions) {
  if (std::exchange(clearing, true)) co_return;
  co_yield Fiber::OnExit{[this] { clearing = false; }};
  if (state.HasValidUser()) {
    std::shared_ptr<ILogoutRequest> request = requests.CreateLogoutRequest(logoutOptions);
    co_yield request->Execute();
  } else {
    error("Can not run logout command because there is no cached CloudUser!");
  }
  state.SetCachedUser(std::nullopt);
  state.SetUserHash(std::nullopt);
  events.InvokeUserChanged(nullptr);
}

Step LumoUserDeletion::DeleteUser(CloudUser user, EnumeratorResult<DeleteUserResult> result) {
  auto request = requests.CreateUserDelete2Request({user.CloudId}, RequestPriority::Interactive);
  co_yield request->Execute();
  const auto& response = request->GetResponse();
  const bool done = response.WasSuccessful();
  result.set({done, done ? std::string() : response.GetErrorInfo()});
}

void AnalyticsReporter::ReportUserDeregisteredDueToUnsupported(const CloudUser* user) {
  if (user)
    analytics.LogEvent(ExternalUserDeregisteredDueToUnsupportedEvent{user->AccountType, user->ExternalId});
  else
    analytics.LogEvent(Analytics::Events::ClientErrorEvent("ExternalUserLogoutNoUser", engine::stackText()));
}

Step CloudUserCheckerSynchronizer::Synchronize(EnumeratorResult<std::any>) {
  while (!accounts.AreAllInitialized()) co_yield nullptr;
  const CloudUser* user = users.GetUser();
  if (!user) co_return;
  if (!accounts.IsAccountTypeSupported(user->AccountType)) {
    reporter.ReportUserDeregisteredDueToUnsupported(user);
    co_yield state.ClearUser({false});
    co_yield notification.NotifyUserLogoutFromUnsupportedAccountType();
  } else if (!accounts.IsSessionValid()) {
    co_yield state.ClearUser({true});
  }
}

UserSynchronizationSystem UserSynchronizationSystemBuilder::Build(
    IRequestFactory* requests, ICloudSynchronizer* synchronizer,
    QuellarCloud::RequestManagement::IAuthenticationProviderRepository* authentication,
    QuellarCloud::RequestManagement::IContextDecorator* context, IExternalAccountRepository* accounts,
    IUserNotification* notification, IAnalytics* analytics) {
  struct Parts {
    Parts(IRequestFactory& requests, IExternalAccountRepository& accounts, IUserNotification& notification,
          IAnalytics& analytics)
        : deletion(requests),
          infoBuilder(accounts, state),
          registrator(requests, state, infoBuilder, hashBuilder),
          logoutRequests(requests),
          reporter(analytics),
          checker(accounts, state, userState, notification, reporter) {}
    PersistedStateHandler state{SignedStorageObject<PersistedState>("UserAccounts", "GeneralPersistedState")};
    LumoUserDeletion deletion;
    UserInfoHashBuilder hashBuilder;
    UserInfoBuilder infoBuilder;
    UserRegistrator registrator;
    ContextUserIdDecorator contextUserId{state};
    UserAuthenticationProvider authentication{state};
    LogoutRequestFactory logoutRequests;
    UserState userState{state, logoutRequests, registrator};
    AnalyticsReporter reporter;
    CloudUserCheckerSynchronizer checker;
  };
  auto parts = std::make_shared<Parts>(*requests, *accounts, *notification, *analytics);
  synchronizer->RegisterCloudSynchronizable(&parts->registrator, 0);
  context->Register(&parts->contextUserId);
  authentication->Register(&parts->authentication);
  synchronizer->RegisterCloudSynchronizable(&parts->checker, 0);
  return {parts,           &parts->registrator, &parts->state, &parts->userState, &parts->registrator,
          &parts->deletion};
}

}  // namespace QuellarModules::UserSynchronization
