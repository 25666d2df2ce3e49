#pragma once

#include "cloud/sync/CloudSynchronizer.h"
#include "foundation/lifecycle/ApplicationLifeCycle.h"
#include "player/account/GoogleSignin.h"

// The sign-in of type "google" among the outside accounts: who signed in, and whether that still holds.
namespace QuellarModules::GoogleSynchronization {

using ExternalAccountsSynchronization::ExternalUser;
using ExternalAccountsSynchronization::IExternalAccountRegistry;
using ExternalAccountsSynchronization::LogoutOptions;
using Foundation::IApplicationLifeCycleEvents;
using GoogleSignin::IGoogleSignin;

struct StorageObject {
  std::optional<GoogleUser> CurrentUser;
  bool SessionValidity = false;
  void fields(Fields& f) { f("CurrentUser", CurrentUser), f("SessionValidity", SessionValidity); }
};
class IGoogleSigninStorage {
 public:
  virtual ~IGoogleSigninStorage() = default;
  virtual void SetUser(const GoogleUser& googleUser) = 0;
  virtual void UpdateUser(const GoogleUser* googleUser) = 0;  // what is blank stays as it was
  virtual const GoogleUser* GetUser() const = 0;              // null for none
  virtual void ResetUser() = 0;
  virtual void SetSessionValidity(bool isValid) = 0;
  virtual bool GetSessionValidity() const = 0;
};
class GoogleSigninStorage final : public IGoogleSigninStorage {
 public:
  GoogleSigninStorage();
  void SetUser(const GoogleUser& googleUser) override;
  void UpdateUser(const GoogleUser* googleUser) override;
  const GoogleUser* GetUser() const override { return record_.CurrentUser ? &*record_.CurrentUser : nullptr; }
  void ResetUser() override;
  void SetSessionValidity(bool isValid) override;
  bool GetSessionValidity() const override { return record_.SessionValidity; }

 private:
  std::shared_ptr<ILocalStorageObject<StorageObject>> storage_ =
      SignedStorageObject<StorageObject>("GoogleSynchronization", "GoogleUserPersistence");
  StorageObject record_;
};

// Reads what the token says of its user. For pictures only: the signature isn't checked here.
struct IdToken {
  std::string Value;
  std::optional<std::string> GetImageUrl() const;
};

class IGoogleAccountUpdater {
 public:
  virtual ~IGoogleAccountUpdater() = default;
  virtual Step TryUpdate() = 0;
};
class GoogleExternalAccount final : public ExternalAccountsSynchronization::IExternalAccount,
                                    public IGoogleAccountUpdater {
 public:
  GoogleExternalAccount(IGoogleSignin& signin, IGoogleSigninStorage& storage,
                        IApplicationLifeCycleEvents& lifeCycle);
  ~GoogleExternalAccount() override { Fiber::TerminateIfAble(loginRefreshFiber_); }
  std::string AccountType() const override { return "google"; }
  bool IsAccountSupportedOnPlatform() const override { return true; }
  bool HasValidUser() const override { return storage_.GetUser(); }
  bool IsInitialized() const override { return true; }
  bool IsSessionValid() const override { return storage_.GetUser() && storage_.GetSessionValidity(); }
  std::shared_ptr<const ExternalUser> GetUser() const override;
  std::vector<ExternalUser> GetFriendsUsers() const override { return {}; }
  Step DoLogin(EnumeratorResult<bool> result) override;
  Step DoLogout(LogoutOptions logoutOptions, EnumeratorResult<bool> result) override;
  Step DoSilentLogout(LogoutOptions logoutOptions, EnumeratorResult<bool> result) override {
    return DoLogout(logoutOptions, result);
  }
  Step TryUpdate() override;

 private:
  void RefreshLoginState();
  Step Refresh();
  IGoogleSignin& signin_;
  IGoogleSigninStorage& storage_;
  std::shared_ptr<Fiber> loginRefreshFiber_ = Fiber::Create();
  engine::ScopedToken tokens_[2];
};

class GoogleRefreshCloudSynchronizable final : public CloudSynchronization::CloudSynchronizable<bool> {
 public:
  explicit GoogleRefreshCloudSynchronizable(IGoogleAccountUpdater& updater) : updater_(updater) {}
  CloudSynchronization::AuthenticationMode GetAuthenticationMode() const override {
    return CloudSynchronization::AuthenticationMode::User;
  }
  Step Synchronize(EnumeratorResult<bool>) override { return updater_.TryUpdate(); }
  void OnNewData(const bool&) override {}

 private:
  IGoogleAccountUpdater& updater_;
};

class IGoogleSynchronizationFacade {
 public:
  virtual ~IGoogleSynchronizationFacade() = default;
  virtual const GoogleUser* GetCurrentGoogleUser() const = 0;
};
class GoogleSynchronizationFacade final : public IGoogleSynchronizationFacade {
 public:
  explicit GoogleSynchronizationFacade(const IGoogleSigninStorage& storage) : storage_(storage) {}
  const GoogleUser* GetCurrentGoogleUser() const override { return storage_.GetUser(); }

 private:
  const IGoogleSigninStorage& storage_;
};

struct GoogleSynchronizationSystemBuilder {
  std::shared_ptr<void> parts;  // owns the rest
  IGoogleSynchronizationFacade* googleSynchronizationFacade;
  static GoogleSynchronizationSystemBuilder Build(IExternalAccountRegistry* accounts, IGoogleSignin* signin,
                                                  CloudSynchronization::ICloudSynchronizer* synchronizer,
                                                  IApplicationLifeCycleEvents* lifeCycle);
};

}  // namespace QuellarModules::GoogleSynchronization

// The same sign-in through a published plug-in. No build of the game offers it yet.
namespace QuellarModules::GoogleSignin {

namespace Services {

enum class StatusCode : std::int32_t {
  None,
  InvalidAccount,
  Timeout,
  NetworkError,
  Error,
  DeveloperError,
  InternalError,
  Canceled,
  Interrupted,
  ApiNotConnected,
  Success
};
std::string NameOf(StatusCode code);

struct LoginResult {
  bool Cancelled = false, Faulted = false;
  std::shared_ptr<GoogleUser> Result;
  std::string ErrorStatus, ErrorMessage;
};
struct RefreshResult {
  bool Faulted = false;
  std::shared_ptr<GoogleUser> Result;
  StatusCode ErrorStatus = StatusCode::None;
  std::string ErrorMessage;
};

}  // namespace Services

struct GoogleSigninConfiguration {
  bool RequestEmail = true, RequestIdToken = true, RequestProfile = true;
  std::string WebClientId;
};
class IGoogleSigninService {
 public:
  virtual ~IGoogleSigninService() = default;
  virtual void SetConfiguration(const GoogleSigninConfiguration& configuration) = 0;
  virtual Step Login(EnumeratorResult<Services::LoginResult> result) = 0;
  virtual void Logout() = 0;
  virtual void Disconnect() = 0;
  virtual Step Refresh(EnumeratorResult<Services::RefreshResult> result) = 0;
};
class GoogleSignin final : public IGoogleSignin {
 public:
  GoogleSignin(std::unique_ptr<IGoogleSigninService> service, const GoogleSigninSetupData& setupData);
  Step Login(EnumeratorResult<LoginResult> result) override;
  Step Logout(LogoutOptions options, EnumeratorResult<LogoutResult> result) override;
  Step RefreshLogin(EnumeratorResult<RefreshResult> result) override;

 private:
  std::unique_ptr<IGoogleSigninService> service_;
};

}  // namespace QuellarModules::GoogleSignin
