/*
 * Keeps a cached user in step with the account that the player has signed in to, and ties requests
 * to that user. The shared state is an IPersistedStateHandler: UserRegistrator and UserState can
 * write to it, UserInfoBuilder gets it as const, and the checker, the context decorator and the
 * authentication provider see the narrower IUserCache. UserRegistrator draws on the info and hash
 * builders and takes its SynchronizationResult back in OnNewData. UserState holds an
 * IUserEventsInvoker, which UserRegistrator implements by raising the events it inherits from
 * IUserEvents. Constructor arguments taken by reference are kept as references, so they must
 * outlive the object.
 */
#pragma once

#include <memory>
#include <optional>
#include <string>

#include "cloud/api/Users.h"
#include "cloud/client/RequestBuilder.h"
#include "cloud/sync/CloudSynchronizer.h"
#include "cloud/sync/CloudUser.h"
#include "cloud/sync/ExternalAccounts.h"

namespace QuellarModules::QuellarCloud::Api {
class IRequestFactory;
}

// The user that the game web service keeps for whoever is signed in: registered, remembered, cleared,
// deleted.
namespace QuellarModules::UserSynchronization {

using CloudSynchronization::ICloudSynchronizer;
using CloudSynchronization::SynchronizationFrequency;
using ExternalAccountsSynchronization::IExternalAccountRepository;
using QuellarCloud::Api::IRequestFactory;
using QuellarCloud::Api::UserInformationDTO;
using QuellarCloud::RequestManagement::AuthenticationMode;

struct LogoutOptions {
  bool LogoutEverywhere = true;  // false: on this device only
  static const LogoutOptions Default;
};
// Defined out here because LogoutOptions is still incomplete inside its own body. `inline` lets
// many sources include this header without a duplicate definition. LogoutEverywhere keeps its
// initial value, so Default means everywhere.
inline const LogoutOptions LogoutOptions::Default{};

struct DeleteUserResult {
  // A result that nobody has filled in reads as a failure.
  bool succeed = false;
  std::string error;
};

class IUserEvents {
 public:
  virtual ~IUserEvents() = default;
  // With the user; null: there is none any more.
  engine::Event<const CloudUser*> UserChanged, UserUpdated, UserExpired;
};
class IUserEventsInvoker {
 public:
  virtual ~IUserEventsInvoker() = default;
  virtual void InvokeUserChanged(const CloudUser* user) = 0;
  virtual void InvokeUserUpdated(const CloudUser* user) = 0;
};
class IUserCache {
 public:
  virtual ~IUserCache() = default;
  virtual bool HasValidUser() const = 0;
  virtual const CloudUser* GetUser() const = 0;  // null for none
};
class IUserState {
 public:
  virtual ~IUserState() = default;
  virtual Step ClearUser(LogoutOptions logoutOptions) = 0;
};
class IUserRegistrator {
 public:
  virtual ~IUserRegistrator() = default;
  virtual Step CreateOrUpdateUser(EnumeratorResult<bool> result) = 0;
};
class IUserDeletion {
 public:
  virtual ~IUserDeletion() = default;
  // The user comes by value, so the step doesn't depend on the cached one, which may be replaced
  // or cleared before it ends.
  virtual Step DeleteUser(CloudUser user, EnumeratorResult<DeleteUserResult> result) = 0;
};

struct PersistedState {
  // The type is written out in full because the member has the same name and hides it within this
  // struct.
  std::optional<QuellarModules::UserSynchronization::CloudUser> CloudUser;
  std::optional<std::string> CloudUserHash, PreviousExternalId;
  // These strings name the parts of the stored record; a changed one would no longer match what a
  // device has already saved.
  void fields(Fields& f) {
    f("cloudUser", CloudUser), f("cloudUserHash", CloudUserHash), f("previousExternalId", PreviousExternalId);
  }
};
// An empty optional makes SetCachedUser and SetUserHash forget their value. SetPreviousExternalId
// takes a plain string, so that id can be replaced through this interface but not removed.
class IPersistedStateHandler : public IUserCache {
 public:
  virtual void SetCachedUser(std::optional<CloudUser> user) = 0;
  virtual const std::optional<CloudUser>& GetCachedUser() const = 0;
  virtual void SetUserHash(std::optional<std::string> hash) = 0;
  virtual const std::optional<std::string>& GetUserHash() const = 0;
  virtual void SetPreviousExternalId(std::string id) = 0;
  virtual const std::optional<std::string>& GetPreviousExternalId() const = 0;
};
class PersistedStateHandler final : public IPersistedStateHandler {
 public:
  explicit PersistedStateHandler(std::shared_ptr<ILocalStorageObject<PersistedState>> storage);
  // Valid means no more than present: neither the user's contents nor the service is consulted.
  bool HasValidUser() const override { return state_.CloudUser.has_value(); }
  // Points into state_. SetCachedUser with another user overwrites the object behind the pointer,
  // and with none destroys it, so copy whatever must last beyond such a call.
  const CloudUser* GetUser() const override { return state_.CloudUser ? &*state_.CloudUser : nullptr; }
  void SetCachedUser(std::optional<CloudUser> user) override { Set(state_.CloudUser, std::move(user)); }
  const std::optional<CloudUser>& GetCachedUser() const override { return state_.CloudUser; }
  void SetUserHash(std::optional<std::string> hash) override { Set(state_.CloudUserHash, std::move(hash)); }
  const std::optional<std::string>& GetUserHash() const override { return state_.CloudUserHash; }
  void SetPreviousExternalId(std::string id) override {
    // Wrapped in an optional because Set deduces T from both arguments; a bare string would
    // conflict with the member's type and not compile.
    Set(state_.PreviousExternalId, std::optional(std::move(id)));
  }
  const std::optional<std::string>& GetPreviousExternalId() const override {
    return state_.PreviousExternalId;
  }

 private:
  // Each call saves the whole record, even when the value is unchanged. Two setters in a row
  // therefore save twice, and a stop between them leaves just the first change in storage.
  template <class T>
  void Set(T& member, T value) {
    // The member changes first, as Save is given all of state_ and would otherwise write the old
    // value.
    member = std::move(value);
    storage_->Save(state_);
  }
  std::shared_ptr<ILocalStorageObject<PersistedState>> storage_;
  // The getters answer from this copy and don't go back to storage.
  PersistedState state_;
};

class IUserInfoBuilder {
 public:
  virtual ~IUserInfoBuilder() = default;
  virtual std::optional<UserInformationDTO> BuildUserInfo() = 0;  // none: nobody is signed in
};
class UserInfoBuilder final : public IUserInfoBuilder {
 public:
  UserInfoBuilder(IExternalAccountRepository& accounts, const IPersistedStateHandler& state)
      : accounts_(accounts), state_(state) {}
  std::optional<UserInformationDTO> BuildUserInfo() override;

 private:
  IExternalAccountRepository& accounts_;
  const IPersistedStateHandler& state_;
};

class IUserInfoHashBuilder {
 public:
  virtual ~IUserInfoHashBuilder() = default;
  // PersistedState keeps a hash across sessions, so equal information has to give the same text in
  // a later run too.
  virtual std::string BuildHash(const UserInformationDTO& userInfo) const = 0;
};
class UserInfoHashBuilder final : public IUserInfoHashBuilder {
 public:
  std::string BuildHash(const UserInformationDTO& userInfo) const override;
};

struct SynchronizationResult {
  enum class State : std::int32_t { Failed = 0, Success = 1, AlreadyUpToDate = 2 };
  // Failed until something says otherwise, so a step that ends early doesn't pass for a success.
  State ResultState = State::Failed;
  QuellarCloud::Api::CreateOrUpdateUserResult UserData;
  std::string UserHash;
  // ResultState isn't listed, so whoever reads the result through its fields doesn't see it.
  void fields(Fields& f) { f("userData", UserData), f("userHash", UserHash); }
};

// Sends what the outside service knows of the player whenever that has changed.
class UserRegistrator final : public CloudSynchronization::CloudSynchronizable<SynchronizationResult>,
                              public IUserRegistrator,
                              public IUserEvents,
                              public IUserEventsInvoker {
 public:
  UserRegistrator(IRequestFactory& requests, IPersistedStateHandler& state, IUserInfoBuilder& infoBuilder,
                  const IUserInfoHashBuilder& hashBuilder)
      : requests_(requests), state_(state), infoBuilder_(infoBuilder), hashBuilder_(hashBuilder) {}
  // Device, because this class also creates the user: the User mode of UserAuthenticationProvider
  // is available only once a user is cached, which a first registration can't wait for.
  AuthenticationMode GetAuthenticationMode() const override { return AuthenticationMode::Device; }
  using CloudSynchronizable::OnNewData, CloudSynchronizable::Synchronize;
  // The using line keeps the base's other overloads of Synchronize and OnNewData visible; the
  // overrides declared here would hide them.
  Step Synchronize(EnumeratorResult<SynchronizationResult> result) override;
  void OnNewData(const SynchronizationResult& data) override;
  Step CreateOrUpdateUser(EnumeratorResult<bool> result) override;
  // Passes the pointer on to the subscribers as it came, null included.
  void InvokeUserChanged(const CloudUser* user) override { UserChanged(user); }
  void InvokeUserUpdated(const CloudUser* user) override { UserUpdated(user); }

 private:
  IRequestFactory& requests_;
  IPersistedStateHandler& state_;
  IUserInfoBuilder& infoBuilder_;
  const IUserInfoHashBuilder& hashBuilder_;
};

class ILogoutRequest {
 public:
  virtual ~ILogoutRequest() = default;
  // Hold the shared pointer until the step has ended: a member coroutine uses its object without
  // owning it.
  virtual Step Execute() = 0;
};
class ILogoutRequestFactory {
 public:
  virtual ~ILogoutRequestFactory() = default;
  virtual std::shared_ptr<ILogoutRequest> CreateLogoutRequest(LogoutOptions logoutOptions) = 0;
};
class LogoutRequestFactory final : public ILogoutRequestFactory {
 public:
  explicit LogoutRequestFactory(IRequestFactory& requests) : requests_(requests) {}
  std::shared_ptr<ILogoutRequest> CreateLogoutRequest(LogoutOptions logoutOptions) override;

 private:
  IRequestFactory& requests_;
};

class UserState final : public IUserState {
 public:
  UserState(IPersistedStateHandler& state, ILogoutRequestFactory& requests, IUserEventsInvoker& events)
      : state_(state), requests_(requests), events_(events) {}
  Step ClearUser(LogoutOptions logoutOptions) override;

 private:
  IPersistedStateHandler& state_;
  ILogoutRequestFactory& requests_;
  IUserEventsInvoker& events_;
  // A member and not a local, so that overlapping ClearUser steps on one UserState share it.
  bool clearing_ = false;
};

class LumoUserDeletion final : public IUserDeletion {
 public:
  explicit LumoUserDeletion(IRequestFactory& requests) : requests_(requests) {}
  Step DeleteUser(CloudUser user, EnumeratorResult<DeleteUserResult> result) override;

 private:
  IRequestFactory& requests_;
};

struct ExternalUserDeregisteredDueToUnsupportedEvent {
  // Both are required, so an event logged without one of them is reported.
  QuellarAnalytics::RequiredParam<std::string> AccountType, ExternalId;
  void fields(Fields& f) { f("AccountType", AccountType), f("ExternalId", ExternalId); }
};
class IAnalyticsReporter {
 public:
  virtual ~IAnalyticsReporter() = default;
  // The pointer may be the one from IUserCache, so report before the cached user is cleared;
  // afterwards the object behind it is gone.
  virtual void ReportUserDeregisteredDueToUnsupported(const CloudUser* user) = 0;
};
class AnalyticsReporter final : public IAnalyticsReporter {
 public:
  explicit AnalyticsReporter(IAnalytics& analytics) : analytics_(analytics) {}
  void ReportUserDeregisteredDueToUnsupported(const CloudUser* user) override;

 private:
  IAnalytics& analytics_;
};

// Signs out a user whose account type is gone, or whose session has ended at the outside service.
class CloudUserCheckerSynchronizer final : public CloudSynchronization::ICloudSynchronizable {
 public:
  CloudUserCheckerSynchronizer(IExternalAccountRepository& accounts, const IUserCache& users,
                               IUserState& state, IUserNotification& notification,
                               IAnalyticsReporter& reporter)
      : accounts_(accounts), users_(users), state_(state), notification_(notification), reporter_(reporter) {}
  // Works on behalf of the cached user, unlike UserRegistrator: with nobody remembered there is
  // nobody to sign out.
  AuthenticationMode GetAuthenticationMode() const override { return AuthenticationMode::User; }
  SynchronizationFrequency GetSynchronizationFrequency() const override {
    return SynchronizationFrequency::Resume;
  }
  Step Synchronize(EnumeratorResult<std::any> result) override;
  // Takes nothing from the result, whatever Synchronize puts into it.
  void OnNewData(const std::any&) override {}

 private:
  IExternalAccountRepository& accounts_;
  const IUserCache& users_;
  IUserState& state_;
  IUserNotification& notification_;
  IAnalyticsReporter& reporter_;
};

class ContextUserIdDecorator final : public QuellarCloud::RequestManagement::IContextDecorationProvider {
 public:
  explicit ContextUserIdDecorator(const IUserCache& users) : users_(users) {}
  // Key and value hang on the same test, so they appear and vanish together. The cache is asked on
  // each call, so a sign-in or sign-out shows without this object being told.
  std::string GetKey() const override { return users_.HasValidUser() ? "userId" : ""; }
  std::string GetValue() const override { return users_.HasValidUser() ? users_.GetUser()->CloudId : ""; }

 private:
  const IUserCache& users_;
};
class UserAuthenticationProvider final : public QuellarCloud::RequestManagement::IAuthenticationProvider {
 public:
  explicit UserAuthenticationProvider(const IUserCache& users) : users_(users) {}
  AuthenticationMode GetAuthorizationMode() const override { return AuthenticationMode::User; }
  bool IsAvailable() const override { return users_.HasValidUser(); }
  // The test must come before GetUser, which returns null for none. The secret is returned as a
  // string of its own and so survives a later clearing of the user.
  std::string GetSecretPart() const override {
    return users_.HasValidUser() ? users_.GetUser()->AuthSecret.text : std::string();
  }

 private:
  const IUserCache& users_;
};

struct UserSynchronizationSystem {
  // The raw pointers below are good only while a copy of this is held. A shared_ptr<void> still
  // destroys its object properly, since the deleter was fixed when it was made.
  std::shared_ptr<void> parts;  // owns the rest
  IUserEvents* userEvents;
  IUserCache* userCache;
  IUserState* userState;
  IUserRegistrator* userRegistrator;
  IUserDeletion* UserDeletion;
};
struct UserSynchronizationSystemBuilder {
  // The arguments stay the caller's. Classes built here, such as UserRegistrator with its request
  // factory, keep references to them, so they must outlive `parts`.
  static UserSynchronizationSystem Build(
      IRequestFactory* requests, ICloudSynchronizer* synchronizer,
      QuellarCloud::RequestManagement::IAuthenticationProviderRepository* authentication,
      QuellarCloud::RequestManagement::IContextDecorator* context, IExternalAccountRepository* accounts,
      IUserNotification* notification, IAnalytics* analytics);
};

}  // namespace QuellarModules::UserSynchronization
