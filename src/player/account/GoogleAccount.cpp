#include "player/account/GoogleAccount.h"

#include <algorithm>

#include "engine/storage/Codecs.h"
#include "foundation/composition/Producer.h"
#include "foundation/json/MiniJSON.h"
#include "foundation/logging/Logger.h"

namespace QuellarModules::GoogleSynchronization {
namespace {

constexpr QuellarLogging::LogCategory LogCategory{"GoogleSynchronization"};

void info(const std::string& text) {
  QuellarLogging::Log::Info(LogCategory, [&] { return text; });
}
void error(const std::string& text) {
  QuellarLogging::Log::Error(LogCategory, [&] { return text; });
}

void addPicture(GoogleUser& user) {
  user.PictureUrl = IdToken{user.AccessToken}.GetImageUrl().value_or("");
}

}  // namespace

BUILDER(GoogleSynchronizationSystemBuilder)

GoogleSigninStorage::GoogleSigninStorage() : record_(storage_->Load()) {
  if (record_.CurrentUser && record_.CurrentUser->AccessToken.lost) record_ = {};  // signed out
}

void GoogleSigninStorage::SetUser(const GoogleUser& googleUser) {
  record_.CurrentUser = googleUser;
  storage_->Save(record_);
}

void GoogleSigninStorage::UpdateUser(const GoogleUser* googleUser) {
  if (googleUser && record_.CurrentUser) {
    GoogleUser& user = *record_.CurrentUser;
    auto take = [](auto& to, const std::string& from) {
      if (from.find_first_not_of(" \t\r\n") != std::string::npos) to = from;
    };
    take(user.Email, googleUser->Email);
    take(user.Id, googleUser->Id);
    take(user.AccessToken, googleUser->AccessToken);
    take(user.DisplayName, googleUser->DisplayName);
    take(user.FirstName, googleUser->FirstName);
    take(user.LastName, googleUser->LastName);
    take(user.PictureUrl, googleUser->PictureUrl);
  }
  storage_->Save(record_);
}

void GoogleSigninStorage::ResetUser() {
  record_ = {};
  storage_->Save(record_);
}

void GoogleSigninStorage::SetSessionValidity(bool isValid) {
  record_.SessionValidity = isValid;
  storage_->Save(record_);
}

std::optional<std::string> IdToken::GetImageUrl() const {
  const std::size_t first = Value.find('.'), second = Value.find('.', first + 1);
  if (first == Value.npos || second == Value.npos || Value.find('.', second + 1) != Value.npos)
    return std::nullopt;
  std::string payload = Value.substr(first + 1, second - first - 1);
  std::replace(payload.begin(), payload.end(), '-', '+');
  std::replace(payload.begin(), payload.end(), '_', '/');
  while (payload.size() % 4 >= 2) payload += '=';
  const std::optional<std::string> json = engine::codecs::fromBase64(payload);
  if (!json) return std::nullopt;
  const engine::Value claims = JSON::MiniJsonExtensions::hashtableFromJson(*json);
  const std::string* picture = claims["picture"].asText();
  return picture ? std::optional(*picture) : std::nullopt;
}

GoogleExternalAccount::GoogleExternalAccount(IGoogleSignin& signin, IGoogleSigninStorage& storage,
                                             IApplicationLifeCycleEvents& lifeCycle)
    : signin_(signin), storage_(storage) {
  tokens_[0] = lifeCycle.BootCompleted.add([this] { RefreshLoginState(); });
  tokens_[1] = lifeCycle.ApplicationWillEnterForeground.add([this] { RefreshLoginState(); });
}

std::shared_ptr<const ExternalUser> GoogleExternalAccount::GetUser() const {
  const GoogleUser* user = storage_.GetUser();
  if (!user) return nullptr;
  return std::make_shared<ExternalUser>(ExternalUser{user->DisplayName, user->FirstName, user->LastName,
                                                     user->Id, user->Email, user->AccessToken,
                                                     AccountType()});
}

void GoogleExternalAccount::RefreshLoginState() {
  if (storage_.GetUser() && loginRefreshFiber_->IsTerminated()) loginRefreshFiber_->Start(Refresh());
}

Step GoogleExternalAccount::TryUpdate() {
  if (storage_.GetUser()) co_yield Refresh();
}

Step GoogleExternalAccount::Refresh() {
  EnumeratorResult<RefreshResult> refreshed;
  co_yield signin_.RefreshLogin(refreshed);
  switch (refreshed.value().RefreshState) {
    case RefreshState::Revoked:
      if (!storage_.GetUser()) co_return;
      co_yield signin_.Logout({}, {});
      storage_.ResetUser();
      info("Login session invalid, logging out...");
      AccountLoggedOut();
      break;
    case RefreshState::Refreshed:
      info("Login session refreshed, updating user");
      if (const auto user = refreshed.value().GoogleUser) {
        addPicture(*user);
        storage_.UpdateUser(user.get());
      }
      storage_.SetSessionValidity(true);
      break;
    case RefreshState::Unknown:
      info("Login session refresh failed, do nothing");
  }
}

Step GoogleExternalAccount::DoLogin(EnumeratorResult<bool> result) {
  result.set(true);
  if (storage_.GetUser()) co_return;
  EnumeratorResult<LoginResult> login;
  co_yield signin_.Login(login);
  const auto user = login.value().GoogleUser;
  result.set(login.value().Success && user);  // without a user there is nobody to sign in
  if (!result.value()) {
    error("Login failed: " + login.value().Error.value_or(""));
    co_return;
  }
  addPicture(*user);
  storage_.SetUser(*user);
  storage_.SetSessionValidity(true);
}

Step GoogleExternalAccount::DoLogout(LogoutOptions logoutOptions, EnumeratorResult<bool> result) {
  result.set(false);
  if (!storage_.GetUser()) co_return;
  EnumeratorResult<LogoutResult> logout;
  co_yield signin_.Logout(logoutOptions, logout);
  result.set(logout.value().Success);
  if (result.value())
    storage_.ResetUser();
  else
    error("Logout failed: " + logout.value().Error.value_or(""));
}

GoogleSynchronizationSystemBuilder GoogleSynchronizationSystemBuilder::Build(
    IExternalAccountRegistry* accounts, IGoogleSignin* signin,
    CloudSynchronization::ICloudSynchronizer* synchronizer, IApplicationLifeCycleEvents* lifeCycle) {
  struct Parts {
    Parts(IGoogleSignin& signin, IApplicationLifeCycleEvents& lifeCycle)
        : account(signin, storage, lifeCycle) {}
    GoogleSigninStorage storage;
    GoogleExternalAccount account;
    GoogleRefreshCloudSynchronizable source{account};
    GoogleSynchronizationFacade facade{storage};
  };
  auto parts = std::make_shared<Parts>(*signin, *lifeCycle);
  synchronizer->RegisterCloudSynchronizable(&parts->source, 0);
  accounts->RegisterExternalAccount(&parts->account);
  return {parts, &parts->facade};
}

}  // namespace QuellarModules::GoogleSynchronization

namespace QuellarModules::GoogleSignin {
namespace {

constexpr QuellarLogging::LogCategory SigninCategory{"GoogleSignin"};

void info(const std::string& text) {
  QuellarLogging::Log::Info(SigninCategory, [&] { return text; });
}
std::string statusLine(const std::string& status, const std::string& message) {
  return "Login Error - StatusCode: \"" + status + "\" Message:\"" + message + "\"";
}

}  // namespace

std::string Services::NameOf(StatusCode code) {
  constexpr const char* names[] = {"None",        "InvalidAccount",  "Timeout",       "NetworkError",
                                   "Error",       "DeveloperError",  "InternalError", "Canceled",
                                   "Interrupted", "ApiNotConnected", "Success"};
  return names[std::size_t(code)];
}

GoogleSignin::GoogleSignin(std::unique_ptr<IGoogleSigninService> one, const GoogleSigninSetupData& setupData)
    : service_(std::move(one)) {
  service_->SetConfiguration({true, true, true, setupData.WebClientId});
}

Step GoogleSignin::Login(EnumeratorResult<LoginResult> result) {
  info("Login started...");
  EnumeratorResult<Services::LoginResult> login;
  co_yield service_->Login(login);
  const Services::LoginResult& came = login.value();
  if (came.Cancelled) {
    info("Login Cancelled by user");
    result.set({{false, "cancelled"}, nullptr});
  } else if (came.Faulted) {
    info(came.ErrorStatus == "Unknown" ? "Login Error - Got Unexpected Exception:" + came.ErrorMessage
                                       : statusLine(came.ErrorStatus, came.ErrorMessage));
    result.set({{false, came.ErrorMessage}, nullptr});
  } else {
    info("Login succeeded");
    result.set({{true, std::nullopt}, came.Result});
  }
}

Step GoogleSignin::Logout(LogoutOptions options, EnumeratorResult<LogoutResult> result) {
  if (options.LogoutEverywhere) service_->Disconnect();
  service_->Logout();
  result.set({{true, std::nullopt}});
  co_return;
}

Step GoogleSignin::RefreshLogin(EnumeratorResult<RefreshResult> result) {
  using GoogleSynchronization::RefreshState;
  using Services::StatusCode;
  EnumeratorResult<Services::RefreshResult> refresh;
  co_yield service_->Refresh(refresh);
  const Services::RefreshResult& came = refresh.value();
  if (!came.Faulted) {
    result.set({{{true, std::nullopt}, came.Result}, RefreshState::Refreshed});
    co_return;
  }
  RefreshResult failed;
  const std::string status = NameOf(came.ErrorStatus);
  switch (came.ErrorStatus) {
    case StatusCode::None:
      info("Login Error - Got Unexpected Exception:" + came.ErrorMessage);
      failed.Error = came.ErrorMessage;
      break;
    case StatusCode::InvalidAccount:
      info("Login Error - Invalid Account");
      failed.Error = "invalid_grant";
      failed.RefreshState = RefreshState::Revoked;
      break;
    case StatusCode::Timeout:
    case StatusCode::NetworkError:
      info("Login Error - Network error");
      failed.Error = status + " " + came.ErrorMessage;
      break;
    case StatusCode::Error:
      info(statusLine(status, came.ErrorMessage));
      failed.Error = status + " " + came.ErrorMessage;
      break;
    default:
      break;
  }
  result.set(failed);
}

}  // namespace QuellarModules::GoogleSignin
