/*
 * Splits one synchronisation of the player's document into parts that can be exchanged: three
 * request runners, a store for the user the document belongs to, a store for the least version it
 * allows, and a synchroniser that is handed them. UserSettingsSynchronizer is the way in from the
 * common cloud run and passes control to UserSettingsCloudSynchronizer, which has to be given its
 * Collaborators first. The runners look at the cached cloud copy to tell which request is due, and
 * report in types derived from Result. A version written to the compatibility store blocks
 * synchronisation until it is cleared. The parts refer to each other by reference, so their owner
 * must keep them alive together.
 */
#pragma once

#include <memory>
#include <optional>
#include <string>

#include "cloud/api/Users.h"
#include "cloud/client/CloudRequest.h"
#include "cloud/sync/CloudSynchronizer.h"
#include "foundation/lifecycle/ApplicationLifeCycle.h"
#include "player/account/Account.h"
#include "player/settings/UserSettingsManager.h"

// Only references to it are used here, so a forward declaration is enough. It stands outside the
// namespaces because the type is global.
class ISystemInfo;
namespace QuellarModules::QuellarCloud::Api {
class IRequestFactory;
}

// Keeps the player's document in step with its copy at the game web service: sends what has changed here, or
// fetches and merges what has changed there.
namespace QuellarModules::UserSettings {

using Foundation::IApplicationLifeCycleEvents;
using QuellarCloud::Api::IRequestFactory;
using QuellarCloud::Api::UserSettingsResult;
using RuntimeTools::IEngineApplication;

// What came of one request.
struct Result {
  // A Result built without a response already reads as a failure, with UnexpectedError and
  // Successful false, so a request that never ran cannot pass for one that worked.
  Result() = default;
  explicit Result(const QuellarCloud::RequestManagement::ICloudResponseGeneric<UserSettingsResult>& response);
  QuellarCloud::RequestManagement::ReturnCode ReturnCode =
      QuellarCloud::RequestManagement::ReturnCode::UnexpectedError;
  std::string ResponseBody;
  bool Successful = false;
  UserSettingsResult UserSettingsContainer;
  std::string ErrorInfo;
};
struct CreateCloudDataResult : Result {
  using Result::Result;
};
enum class CloudDataDownloadState : std::int32_t { Failed = 0, NoDataInCloud = 1, Success = 2 };
struct GetCloudDataResult : Result {
  using Result::Result;
  // The inherited constructor takes a response but knows nothing of this member, which then keeps
  // its default. Whoever builds the result from a good response still has to set the state, or it
  // goes on reading Failed.
  CloudDataDownloadState DownloadState = CloudDataDownloadState::Failed;
};
enum class PatchCloudDataState : std::int32_t { Failed = 0, NotLatestVersion = 1, Success = 2 };
struct PatchCloudDataResult : Result {
  using Result::Result;
  // The type is written out in full because the member bears the same name; the short name would
  // change its meaning inside the struct. As with the download state, the inherited constructor
  // leaves this at Failed.
  QuellarModules::UserSettings::PatchCloudDataState PatchCloudDataState =
      QuellarModules::UserSettings::PatchCloudDataState::Failed;
};

// The player's answer when the cloud's document belongs to somebody else than the device's.
enum class LoginPickResult : std::int32_t { Cancel = 0, Continue = 1 };

// Whatever needs the player is asked through the game.
class IUserSettingsProvider {
 public:
  virtual ~IUserSettingsProvider() = default;
  virtual void ShowIncompatibilityInfo(const std::string& minCompatibleVersion) = 0;
  virtual Step ShowApplicationQuitView() = 0;
  // The answer comes back through result, not as a return value, because a Step is awaited and the
  // player may take a while. Both documents are passed so that the player can compare them.
  virtual Step ChooseUserSettingsForUserSwitch(engine::Value localPrivateSettings,
                                               engine::Value remotePrivateSettings,
                                               EnumeratorResult<LoginPickResult> result) = 0;
};

// --- the least version of the game that the document allows -----------------------------------------------

struct CompatabilityData {
  // Empty means that nothing stands in the way. Any value, whichever version it names, marks the
  // game as incompatible.
  std::optional<std::string> MinCompatibleVersion;
  void fields(Fields& f) { f("minCompatibleVersion", MinCompatibleVersion); }
};
class ICompatabilityStore {
 public:
  virtual ~ICompatabilityStore() = default;
  virtual void SetIncompatible(std::optional<std::string> versionName) = 0;
  virtual void Clear() = 0;
  virtual bool IsCompatible() const = 0;
  virtual const std::optional<std::string>& GetMinCompatibleVersion() const = 0;
};
class CompatabilityStore final : public ICompatabilityStore {
 public:
  // Reads the saved record once; later reads are served from data_. This works only because
  // storage_ is declared before data_ and is therefore initialised first, so the two members must
  // keep their order.
  CompatabilityStore() : data_(storage_->Load()) {}
  void SetIncompatible(std::optional<std::string> versionName) override {
    // Memory and storage change together, so the state outlasts a restart. Passing nullopt lifts
    // the mark, which is all that Clear does.
    data_.MinCompatibleVersion = std::move(versionName);
    storage_->Save(data_);
  }
  void Clear() override { SetIncompatible(std::nullopt); }
  // No versions are compared here. With "2.5.0" stored, a game that has since been updated to
  // 3.0.0 still counts as incompatible until somebody calls Clear.
  bool IsCompatible() const override { return !data_.MinCompatibleVersion; }
  const std::optional<std::string>& GetMinCompatibleVersion() const override {
    return data_.MinCompatibleVersion;
  }

 private:
  std::shared_ptr<ILocalStorageObject<CompatabilityData>> storage_ =
      SignedStorageObject<CompatabilityData>("UserSettings", "CompatibilityStore");
  CompatabilityData data_;
};

struct CompatibilityStatus {
  // The defaults describe the untroubled case: synchronisation is on and no other version is asked
  // for.
  bool IsSynchronizationEnabled = true;
  std::optional<std::string> RequiredApplicationVersion;
};
class ICompatibilityStatus {
 public:
  virtual ~ICompatibilityStatus() = default;
  engine::Event<const CompatibilityStatus&> CompatibilityStatusUpdated;
  virtual CompatibilityStatus GetCompatibilityStatus() const = 0;
};
class ICompatibility {
 public:
  virtual ~ICompatibility() = default;
  // Takes the common base, so the outcome of a create, a get or a patch can be passed in alike.
  virtual void UpdateState(const Result& response) = 0;
  virtual void OnLogout() = 0;
};
class CompatibilityHandler final : public ICompatibility, public ICompatibilityStatus {
 public:
  // The provider, the store and the system information are kept as references and must outlive the
  // handler. The life cycle is used by the constructor alone and has no member of its own.
  CompatibilityHandler(IUserSettingsProvider& provider, ICompatabilityStore& store,
                       const ISystemInfo& systemInfo, IApplicationLifeCycleEvents& lifeCycle);
  void UpdateState(const Result& response) override;
  void OnLogout() override;
  CompatibilityStatus GetCompatibilityStatus() const override;

 private:
  void BootCompleted();
  void Clear();
  IUserSettingsProvider& provider_;
  ICompatabilityStore& store_;
  const ISystemInfo& systemInfo_;
};

// The same for other modules.
class IUserSettingsStatus {
 public:
  virtual ~IUserSettingsStatus() = default;
  engine::Event<const CompatibilityStatus&> CompatibilityStatusUpdated;
  virtual CompatibilityStatus GetCompatibilityStatus() const = 0;
};
class UserSettingsStatus final : public IUserSettingsStatus {
 public:
  // Raises its own event whenever the inner one is raised, so other modules need not know
  // ICompatibilityStatus. The handler holds this and is not taken off again here, so the object
  // has to live as long as status can raise the event.
  explicit UserSettingsStatus(ICompatibilityStatus& status) : status_(status) {
    status.CompatibilityStatusUpdated.add(
        [this](const CompatibilityStatus& s) { CompatibilityStatusUpdated(s); });
  }
  CompatibilityStatus GetCompatibilityStatus() const override { return status_.GetCompatibilityStatus(); }

 private:
  ICompatibilityStatus& status_;
};

class ISynchronizationBlocker {
 public:
  virtual ~ISynchronizationBlocker() = default;
  virtual bool IsBlocked() const = 0;
};
class SynchronizationBlocker final : public ISynchronizationBlocker {
 public:
  explicit SynchronizationBlocker(const ICompatabilityStore& store) : store_(store) {}
  // Asks the store anew at each call, so a version that is set or cleared there takes effect at
  // the next question without any notice being sent.
  bool IsBlocked() const override { return !store_.IsCompatible(); }

 private:
  const ICompatabilityStore& store_;
};

// --- whose document lies on the device --------------------------------------------------------------------

struct Data {
  std::optional<std::string> AttachedUserId;
  void fields(Fields& f) { f("attachedUserId", AttachedUserId); }
};
class IUserStore {
 public:
  virtual ~IUserStore() = default;
  virtual void SetAttachedUserId(std::optional<std::string> userId) = 0;
  virtual const std::optional<std::string>& GetAttachedUserId() const = 0;
};
class UserStore final : public IUserStore {
 public:
  // Relies on storage_ being declared before data_, as in CompatabilityStore.
  UserStore() : data_(storage_->Load()) {}
  // Saved at once, so that after a restart the device still knows whose document it holds. A
  // nullopt leaves the document attached to nobody.
  void SetAttachedUserId(std::optional<std::string> userId) override {
    data_.AttachedUserId = std::move(userId);
    storage_->Save(data_);
  }
  const std::optional<std::string>& GetAttachedUserId() const override { return data_.AttachedUserId; }

 private:
  std::shared_ptr<ILocalStorageObject<Data>> storage_ = SignedStorageObject<Data>("UserSettings", "Store");
  Data data_;
};

struct UserSwitchedData {
  std::optional<std::string> NewUserId, ExistingUserId;
};
struct UserSwitchedQuery {
  UserSwitchedData data;
  // Both ids must be known and must differ. New "b" over existing "a" is a switch; "a" over "a" is
  // not, nor is "a" over none, so a first login on a fresh device does not count. The checks for
  // presence come first because the comparison dereferences both.
  bool DidUserSwitch() const {
    return data.NewUserId && data.ExistingUserId && *data.NewUserId != *data.ExistingUserId;
  }
};

struct LoginSwitchUserEvent {
  QuellarAnalytics::RequiredParam<std::string> NewUserId;
  void fields(Fields& f) { f("NewUserId", NewUserId); }
};
struct LoginCancelSwitchUserEvent {
  QuellarAnalytics::RequiredParam<std::string> NewUserId;
  void fields(Fields& f) { f("NewUserId", NewUserId); }
};
namespace Analytics {

class IAnalyticsReporter {
 public:
  virtual ~IAnalyticsReporter() = default;
  virtual void LogRestartGameAfterUserSwitchEvent(const std::string& newUserId) = 0;
  virtual void LogLoginCancelledEvent(const std::string& newUserId) = 0;
};
// Both events carry the same single field, so it is the event's type alone that tells a restart
// after a switch from a cancelled login.
class AnalyticsReporter final : public IAnalyticsReporter {
 public:
  explicit AnalyticsReporter(IAnalytics& analytics) : analytics_(analytics) {}
  void LogRestartGameAfterUserSwitchEvent(const std::string& newUserId) override {
    analytics_.LogEvent(LoginSwitchUserEvent{newUserId});
  }
  void LogLoginCancelledEvent(const std::string& newUserId) override {
    analytics_.LogEvent(LoginCancelSwitchUserEvent{newUserId});
  }

 private:
  IAnalytics& analytics_;
};

}  // namespace Analytics

class IUserSettingsSelector {
 public:
  virtual ~IUserSettingsSelector() = default;
  virtual Step HandleSwitchingUser(UserSettingsDTO userSettings,
                                   EnumeratorResult<LoginPickResult> result) = 0;
};
class UserSettingsSelector final : public IUserSettingsSelector {
 public:
  UserSettingsSelector(ILocalDataCache& local, IAccount& account, ICloudDataCache& cloud,
                       IUserStore& userStore, IUserSettingsProvider& provider,
                       IEngineApplication& application)
      : local_(local),
        account_(account),
        cloud_(cloud),
        userStore_(userStore),
        provider_(provider),
        application_(application) {}
  Step HandleSwitchingUser(UserSettingsDTO userSettings, EnumeratorResult<LoginPickResult> result) override;

 private:
  ILocalDataCache& local_;
  IAccount& account_;
  ICloudDataCache& cloud_;
  IUserStore& userStore_;
  IUserSettingsProvider& provider_;
  IEngineApplication& application_;
};
// Has the same interface as the selector it wraps, so either can be given as
// Collaborators::selector and the synchroniser need not know whether events are reported. It owns
// neither the wrapped selector nor the reporter.
class UserSettingsSelectorAnalyticsDecorator final : public IUserSettingsSelector {
 public:
  UserSettingsSelectorAnalyticsDecorator(IUserSettingsSelector& selector,
                                         Analytics::IAnalyticsReporter& reporter)
      : selector_(selector), reporter_(reporter) {}
  Step HandleSwitchingUser(UserSettingsDTO userSettings, EnumeratorResult<LoginPickResult> result) override;

 private:
  IUserSettingsSelector& selector_;
  Analytics::IAnalyticsReporter& reporter_;
};

// --- the three requests -----------------------------------------------------------------------------------

class IPatchRequestRunner {
 public:
  virtual ~IPatchRequestRunner() = default;
  virtual Step PatchCloudData(EnumeratorResult<PatchCloudDataResult> result) = 0;
  virtual bool ShouldPatch() = 0;
};
class PatchRequestRunner final : public IPatchRequestRunner {
 public:
  PatchRequestRunner(IRequestFactory& requests, IChangeDetector& changes, ICloudDataCache& cloud)
      : requests_(requests), changes_(changes), cloud_(cloud) {}
  Step PatchCloudData(EnumeratorResult<PatchCloudDataResult> result) override;
  // Without a cached cloud copy there is nothing to patch, however much has changed locally. The
  // cache is asked first, so the change detector is not consulted at all in that case.
  bool ShouldPatch() override { return cloud_.HasCachedData() && changes_.AnyLocalChanges(); }

 private:
  IRequestFactory& requests_;
  IChangeDetector& changes_;
  ICloudDataCache& cloud_;
};

class ICreateRequestRunner {
 public:
  virtual ~ICreateRequestRunner() = default;
  // Hands over a pointer where the other two runners hand over a value, so a reader has to allow
  // for null as well as for a result that is not Successful.
  virtual Step CreateCloudData(EnumeratorResult<std::shared_ptr<CreateCloudDataResult>> result) = 0;
};
class CreateRequestRunner final : public ICreateRequestRunner {
 public:
  CreateRequestRunner(IRequestFactory& requests, ILocalDataCache& local, ICloudDataCache& cloud)
      : requests_(requests), local_(local), cloud_(cloud) {}
  Step CreateCloudData(EnumeratorResult<std::shared_ptr<CreateCloudDataResult>> result) override;

 private:
  IRequestFactory& requests_;
  ILocalDataCache& local_;
  ICloudDataCache& cloud_;
};

class IGetRequestRunner {
 public:
  virtual ~IGetRequestRunner() = default;
  virtual Step GetCloudData(EnumeratorResult<GetCloudDataResult> result) = 0;
  virtual bool ShouldPerformFirstTimeDownload() const = 0;
  virtual bool ShouldPerformDownloadForThisSession() const = 0;
};
class GetRequestRunner final : public IGetRequestRunner {
 public:
  GetRequestRunner(IRequestFactory& requests, const ICloudDataCache& cloud,
                   IApplicationLifeCycleEvents& lifeCycle);
  Step GetCloudData(EnumeratorResult<GetCloudDataResult> result) override;
  // Excludes the question below: without a cached copy only this one is true, and with one only
  // the other can be. ShouldPatch needs a cached copy too, so it may hold together with the
  // download for this session, and the caller has to settle which goes first.
  bool ShouldPerformFirstTimeDownload() const override { return !cloud_.HasCachedData(); }
  // With a cached copy and no download yet this is true; once the flag is set, both download
  // questions answer false and the cached copy is good enough.
  bool ShouldPerformDownloadForThisSession() const override {
    return cloud_.HasCachedData() && !hasDownloadedUserSettingsThisSession_;
  }

 private:
  IRequestFactory& requests_;
  // Held as const, so this runner can only read the cache. What it fetched travels to the caller
  // in GetCloudDataResult.
  const ICloudDataCache& cloud_;
  // Not saved anywhere, so after a restart a download is due again even though a cached copy
  // exists.
  bool hasDownloadedUserSettingsThisSession_ = false;
};

// --- one synchronisation ----------------------------------------------------------------------------------

class UserSettingsCloudSynchronizer final : public IUserSettingsCloudSynchronizer {
 public:
  // The document needs the synchroniser, and that the document: this comes after both stand.
  struct Collaborators {
    IPatchRequestRunner& patch;
    ICreateRequestRunner& create;
    IGetRequestRunner& get;
    IDataMerger& merger;
    const ISynchronizationBlocker& blocker;
    IUserStore& userStore;
    IUserSettingsSelector& selector;
    ICloudDataCache& cloud;
    ICompatibility& compatibility;
  };
  // Must be called before the first Synchronize, since with_ is empty until then. Only references
  // are stored, so the objects behind them stay with the caller and have to outlive the
  // synchroniser.
  void Inject(Collaborators collaborators) { with_.emplace(collaborators); }
  Step Synchronize(EnumeratorResult<bool> enumeratorResult) override;

 private:
  Step SynchronizeInternally(EnumeratorResult<bool> result);
  Step Patch(EnumeratorResult<bool> result);
  Step DownloadFirstTime(EnumeratorResult<bool> result);
  Step DownloadForThisSession(EnumeratorResult<bool> result);
  Step MergeDownloaded(UserSettingsDTO document);
  // Optional because a struct of references can be neither built empty nor assigned to. It starts
  // without a value, and emplace builds it in place.
  std::optional<Collaborators> with_;
  bool syncInProgress_ = false;
};

// Its place in the common run.
class UserSettingsSynchronizer final : public CloudSynchronization::ICloudSynchronizable {
 public:
  explicit UserSettingsSynchronizer(IUserSettingsCloudSynchronizer& synchronizer)
      : synchronizer_(synchronizer) {}
  CloudSynchronization::AuthenticationMode GetAuthenticationMode() const override {
    return CloudSynchronization::AuthenticationMode::User;
  }
  CloudSynchronization::SynchronizationFrequency GetSynchronizationFrequency() const override {
    return CloudSynchronization::SynchronizationFrequency::Resume;
  }
  // The result of the common run is not filled in, and the inner synchroniser gets an empty one in
  // place of it. How the run went therefore does not reach the caller through this argument.
  Step Synchronize(EnumeratorResult<std::any>) override { return synchronizer_.Synchronize({}); }
  // Empty because no data is handed out above; merging is the business of the synchroniser behind
  // this class.
  void OnNewData(const std::any&) override {}

 private:
  IUserSettingsCloudSynchronizer& synchronizer_;
};

}  // namespace QuellarModules::UserSettings
