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
    : storage_(std::move(storage)), state_(this->storage_->Load()) {
  if (!state_.CloudUser || !state_.CloudUser->AuthSecret.lost) return;
  error("The user's secret can't be read any more: signed out");
  state_.CloudUser.reset();
  state_.CloudUserHash.reset();
}

std::optional<UserInformationDTO> UserInfoBuilder::BuildUserInfo() {
  if (!accounts_.IsSessionValid() || !accounts_.HasValidUser()) return std::nullopt;
  const std::shared_ptr<const ExternalAccountsSynchronization::ExternalUser> user = accounts_.GetUser();
  UserInformationDTO info;
  info.DisplayName = user->DisplayName;
  info.ExternalId = user->Id;
  info.AccessToken = user->AccessToken;
  info.AccountType = user->AccountType;
  info.PreviousExternalId = state_.GetPreviousExternalId();
  info.FriendIds.emplace();
  for (const auto& one : accounts_.GetFriendsUsers()) info.FriendIds->push_back(one.Id);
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
  std::optional<UserInformationDTO> info = infoBuilder_.BuildUserInfo();
  result.set({});
  if (!info) co_return;
  const std::string hash = hashBuilder_.BuildHash(*info);
  if (state_.HasValidUser() && state_.GetUserHash() == hash) {
    result.set({State::AlreadyUpToDate, {}, {}});
    co_return;
  }
  auto request = requests_.CreateCreateOrUpdateUserRequest({info}, RequestPriority::Default);
  co_yield request->Execute();
  const auto& response = request->GetResponse();
  const auto* answer = response.WasSuccessful() ? response.GetResult() : nullptr;
  if (answer && answer->User && !answer->User->Id.value_or("").empty()) {
    result.set({State::Success, *answer, hash});
    co_return;
  }
  if (response.GetReturnCode() == ReturnCode::InvalidFacebookAccessToken) UserExpired(state_.GetUser());
  error(response.WasSuccessful() ? "The answer holds no user" : response.GetErrorInfo());
}

void UserRegistrator::OnNewData(const SynchronizationResult& data) {
  if (data.ResultState != SynchronizationResult::State::Success) return;
  const std::optional<CloudUser> before = state_.GetCachedUser();
  const CloudUser user(*data.UserData.User);
  state_.SetCachedUser(user);
  state_.SetUserHash(data.UserHash);
  state_.SetPreviousExternalId(user.ExternalId);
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
  explicit LogoutFromDeviceRequest(IRequestFactory& requests) : requests_(requests) {}
  Step Execute() override {
    auto request = requests_.CreateLogoutFromDeviceUserRequest({}, RequestPriority::Interactive);
    co_yield request->Execute();
  }

 private:
  IRequestFactory& requests_;
};
class LogoutEverywhereRequest final : public LogoutFromDeviceRequest {
  using LogoutFromDeviceRequest::LogoutFromDeviceRequest;
};

}  // namespace

std::shared_ptr<ILogoutRequest> LogoutRequestFactory::CreateLogoutRequest(LogoutOptions logoutOptions) {
  if (logoutOptions.LogoutEverywhere) return std::make_shared<LogoutEverywhereRequest>(requests_);
  return std::make_shared<LogoutFromDeviceRequest>(requests_);
}

Step UserState::ClearUser(LogoutOptions logoutOptions) {
  if (std::exchange(clearing_, true)) co_return;
  co_yield Fiber::OnExit{[this] { clearing_ = false; }};
  if (state_.HasValidUser()) {
    std::shared_ptr<ILogoutRequest> request = requests_.CreateLogoutRequest(logoutOptions);
    co_yield request->Execute();
  } else {
    error("Can not run logout command because there is no cached CloudUser!");
  }
  state_.SetCachedUser(std::nullopt);
  state_.SetUserHash(std::nullopt);
  events_.InvokeUserChanged(nullptr);
}

Step LumoUserDeletion::DeleteUser(CloudUser user, EnumeratorResult<DeleteUserResult> result) {
  auto request = requests_.CreateUserDelete2Request({user.CloudId}, RequestPriority::Interactive);
  co_yield request->Execute();
  const auto& response = request->GetResponse();
  const bool done = response.WasSuccessful();
  result.set({done, done ? std::string() : response.GetErrorInfo()});
}

void AnalyticsReporter::ReportUserDeregisteredDueToUnsupported(const CloudUser* user) {
  if (user)
    analytics_.LogEvent(ExternalUserDeregisteredDueToUnsupportedEvent{user->AccountType, user->ExternalId});
  else
    analytics_.LogEvent(Analytics::Events::ClientErrorEvent("ExternalUserLogoutNoUser", engine::stackText()));
}

Step CloudUserCheckerSynchronizer::Synchronize(EnumeratorResult<std::any>) {
  while (!accounts_.AreAllInitialized()) co_yield nullptr;
  const CloudUser* user = users_.GetUser();
  if (!user) co_return;
  if (!accounts_.IsAccountTypeSupported(user->AccountType)) {
    reporter_.ReportUserDeregisteredDueToUnsupported(user);
    co_yield state_.ClearUser({false});
    co_yield notification_.NotifyUserLogoutFromUnsupportedAccountType();
  } else if (!accounts_.IsSessionValid()) {
    co_yield state_.ClearUser({true});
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
