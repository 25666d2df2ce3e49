/*
 * Keeps a list of data sources, asks them in sorted order for fresh data during a run, and stores
 * what they bring so that it can be handed back to them. Sources are registered by pointer in a
 * registry which the sorter, the synchronizer and the distributor refer to. Fetching and taking
 * the data are two separate calls on a source, Synchronize and OnNewData, with a repository of
 * type-erased values between them. A decorator with the synchronizer's own interface adds
 * analytics to a run, with the help of a saved flag.
 */
#pragma once

#include <any>
#include <functional>
#include <memory>
#include <string>
#include <typeinfo>
#include <vector>

#include "cloud/client/AuthenticationProviders.h"
#include "diagnostics/analytics/Analytics.h"
#include "engine/core/Errors.h"
#include "foundation/fibers/Fiber.h"
#include "foundation/prefs/LocalStorage.h"
#include "foundation/runtime/Platform.h"

// The common frame for everything that is kept in step with the game web service. Who owns such data
// registers a source of it; a run asks the sources in their order.
namespace QuellarModules::CloudSynchronization {

using QuellarCloud::RequestManagement::AuthenticationMode;
using QuellarCloud::RequestManagement::IAuthenticationProviderRepository;

enum class SynchronizationFrequency : std::int32_t {
  NewSession = 0,  // only in runs that begin a session
  Resume = 1       // in every run
};

// The registry keeps a bare pointer and owns nothing, so a source must live as long as the system
// that may call it. Synchronize only reports its data through the result; acting on the data
// belongs in OnNewData.
class ICloudSynchronizable {
 public:
  virtual ~ICloudSynchronizable() = default;
  virtual AuthenticationMode GetAuthenticationMode() const = 0;
  virtual SynchronizationFrequency GetSynchronizationFrequency() const = 0;
  virtual Step Synchronize(EnumeratorResult<std::any> result) = 0;  // fetches; nothing: there was nothing
  virtual void OnNewData(const std::any& data) = 0;                 // takes what it fetched itself
};

// Most sources: with data of one type. A shared_ptr that is null counts as no data.
template <class T>
class CloudSynchronizable : public ICloudSynchronizable {
 public:
  // Override this to return Resume for data that is wanted in every run; left alone, the source
  // takes part only in runs that begin a session.
  SynchronizationFrequency GetSynchronizationFrequency() const override {
    return SynchronizationFrequency::NewSession;
  }
  // A subclass implements this pair with its own T. Its overrides hide the std::any overloads by
  // name, so calls with type-erased data must go through ICloudSynchronizable.
  virtual Step Synchronize(EnumeratorResult<T> result) = 0;
  virtual void OnNewData(const T& data) = 0;

  // Adapts the erased interface to the typed one: waits for the subclass's fetch as a nested step,
  // then boxes its value. Being final, it guarantees that the boxed type is T whatever the
  // subclass does, which OnNewData below relies on.
  Step Synchronize(EnumeratorResult<std::any> result) final {
    EnumeratorResult<T> typed;
    co_yield Synchronize(typed);
    // Compiled only where T can be compared with nullptr, such as a shared_ptr; for a plain struct
    // the test vanishes and the value is passed on as it is. On null the result stays unset, so
    // the caller does not get an any that holds a null pointer.
    if constexpr (requires(T t) { t == nullptr; })
      if (typed.value() == nullptr) co_return;
    result.set(typed.value());
  }
  void OnNewData(const std::any& data) final {
    // The pointer form of any_cast gives null instead of throwing, also for an empty any. The
    // match is exact: a shared_ptr to a derived class does not pass for one to its base.
    const T* typed = std::any_cast<T>(&data);
    if (!typed) throw engine::InvalidCastError("Data of another type than the source's own");
    OnNewData(*typed);
  }
};

class ICloudSynchronizer {
 public:
  virtual ~ICloudSynchronizer() = default;
  virtual void RegisterCloudSynchronizable(ICloudSynchronizable* cloudSynchronizable,
                                           std::int32_t priority) = 0;
  // True: the run took place, whatever its sources brought.
  virtual Step Synchronize(EnumeratorResult<bool> enumeratorResult, bool isNewSession) = 0;
};
class ISynchronizationEvents {
 public:
  virtual ~ISynchronizationEvents() = default;
  engine::Event<> SynchronizationStarted, SynchronizationCompleted;
};
class ICloudSynchronizableDataDistributor {
 public:
  virtual ~ICloudSynchronizableDataDistributor() = default;
  virtual void Deliver() = 0;  // what runs have fetched since the last time
};

// Borrows the source. The priority counts only among sources with the same authentication, where
// 10 comes before 5.
struct RegistryKey {
  std::int32_t Priority;
  ICloudSynchronizable* CloudSynchronizable;
};
class ICloudSynchronizableRegistry {
 public:
  virtual ~ICloudSynchronizableRegistry() = default;
  // In order of registration, which decides between equal priorities, so append and do not
  // reorder. Nothing filters duplicates: a source registered twice has two entries.
  std::vector<RegistryKey> Entries;
};
using CloudSynchronizableRegistry = ICloudSynchronizableRegistry;

// By authentication, then the highest priority first, then as registered.
class ICloudSynchronizableSorter {
 public:
  virtual ~ICloudSynchronizableSorter() = default;
  virtual std::vector<ICloudSynchronizable*> GetSortedSynchronizables() = 0;
};
class CloudCloudSynchronizableSorter final : public ICloudSynchronizableSorter {
 public:
  explicit CloudCloudSynchronizableSorter(ICloudSynchronizableRegistry& registry) : registry_(registry) {}
  std::vector<ICloudSynchronizable*> GetSortedSynchronizables() override;

 private:
  // Held by reference, so sources registered after the sorter was built are within its reach too.
  ICloudSynchronizableRegistry& registry_;
};

struct DataContainer {
  struct Data {
    // type_info objects last as long as the program, so plain pointers can be kept. Compare what
    // they point to, not the addresses, since one type may have several such objects across shared
    // libraries.
    const std::type_info *DataType, *SynchronizableType;
    std::any RawData;
  };
  std::vector<Data> StoredData;
};
class ISynchronizedDataRepository {
 public:
  virtual ~ISynchronizedDataRepository() = default;
  virtual void Add(const ICloudSynchronizable& synchronizable, std::any data) = 0;
  virtual const std::vector<DataContainer::Data>& GetData() const = 0;
  // Goes by the class of the source, not by the object, so two registered sources of one class
  // cannot be told apart here.
  virtual void RemoveDataForSynchronizable(const std::type_info& synchronizableType) = 0;
};
class SynchronizedDataRepository final : public ISynchronizedDataRepository {
 public:
  void Add(const ICloudSynchronizable& synchronizable, std::any data) override;
  // Hands out the live vector, not a copy: adding or removing entries during a loop over it can
  // invalidate the loop's iterators, so finish the loop or copy first.
  const std::vector<DataContainer::Data>& GetData() const override { return container_.StoredData; }
  void RemoveDataForSynchronizable(const std::type_info& synchronizableType) override;

 private:
  DataContainer container_;
};

struct Storage {
  bool HasEverSynced = false;
  // The quoted name is the key of the saved flag; under a new name, a flag saved earlier would no
  // longer be found.
  void fields(Fields& f) { f("hasEverSynced", HasEverSynced); }
};
class ISynchronizationState {
 public:
  virtual ~ISynchronizationState() = default;
  virtual bool GetHasEverSynced() const = 0;
  virtual void SetHasEverSynced() = 0;
};
class SynchronizationState final : public ISynchronizationState {
 public:
  explicit SynchronizationState(std::shared_ptr<ILocalStorageObject<Storage>> storage)
      : storage_(std::move(storage)), state_(this->storage_->Load()) {}
  bool GetHasEverSynced() const override { return state_.HasEverSynced; }
  void SetHasEverSynced() override {
    // exchange returns the old value while it sets the new one: the first call sees false and
    // saves, later ones see true and leave the storage alone.
    if (!std::exchange(state_.HasEverSynced, true)) storage_->Save(state_);
  }

 private:
  // Must stay declared before state_. Members are initialized in this order, and state_ is loaded
  // through this member because the constructor's parameter has been moved from by then.
  std::shared_ptr<ILocalStorageObject<Storage>> storage_;
  Storage state_;
};

struct CloudSynchronizedEvent {
  QuellarAnalytics::RequiredParam<bool> IsFirstSynchronization;
  void fields(Fields& f) { f("IsFirstSynchronization", IsFirstSynchronization); }
};

// Offers runs through one interface and their start and end events through the other, so listeners
// need not see the means to start a run. All collaborators are held by reference and must outlive
// it.
class CloudSynchronizer final : public ICloudSynchronizer, public ISynchronizationEvents {
 public:
  CloudSynchronizer(ICloudSynchronizableRegistry& registry, ISynchronizedDataRepository& data,
                    const IAuthenticationProviderRepository& authentication,
                    ICloudSynchronizableSorter& sorter, const RuntimeTools::IEngineApplication& application)
      : registry_(registry),
        data_(data),
        authentication_(authentication),
        sorter_(sorter),
        application_(application) {}
  void RegisterCloudSynchronizable(ICloudSynchronizable* one, std::int32_t priority) override {
    registry_.Entries.push_back({priority, one});
  }
  Step Synchronize(EnumeratorResult<bool> enumeratorResult, bool isNewSession) override;

 private:
  Step SynchronizeEntry(ICloudSynchronizable* entry);
  bool CanBeAuthenticated(AuthenticationMode mode) const;

  ICloudSynchronizableRegistry& registry_;
  ISynchronizedDataRepository& data_;
  const IAuthenticationProviderRepository& authentication_;
  ICloudSynchronizableSorter& sorter_;
  const RuntimeTools::IEngineApplication& application_;
  bool synchronizationInProgress_ = false;
};

// Tells of a session's first run, and remembers that there was one.
class CloudSynchronizerAnalyticsDecorator final : public ICloudSynchronizer {
 public:
  CloudSynchronizerAnalyticsDecorator(ICloudSynchronizer& synchronizer, IAnalytics& analytics,
                                      ISynchronizationState& state)
      : synchronizer_(synchronizer), analytics_(analytics), state_(state) {}
  // Passed straight on, so registering a source here or with the wrapped synchronizer has the same
  // effect.
  void RegisterCloudSynchronizable(ICloudSynchronizable* one, std::int32_t priority) override {
    synchronizer_.RegisterCloudSynchronizable(one, priority);
  }
  Step Synchronize(EnumeratorResult<bool> enumeratorResult, bool isNewSession) override;

 private:
  ICloudSynchronizer& synchronizer_;
  IAnalytics& analytics_;
  ISynchronizationState& state_;
};

// Stored data names its source by type and holds no pointer to it; the registry is where the
// objects themselves are found.
class CloudSynchronizableDataDistributor final : public ICloudSynchronizableDataDistributor {
 public:
  CloudSynchronizableDataDistributor(ISynchronizedDataRepository& data,
                                     ICloudSynchronizableRegistry& registry)
      : data_(data), registry_(registry) {}
  void Deliver() override;

 private:
  ISynchronizedDataRepository& data_;
  ICloudSynchronizableRegistry& registry_;
};

struct CloudSynchronizableSystem {
  std::shared_ptr<void> parts;  // owns the rest
  // This pointer and the two below aim into what parts owns. Keep parts, or a copy of this struct,
  // for as long as one of them is used; copying a pointer alone keeps nothing alive.
  ICloudSynchronizer* cloudSynchronizer;
  ICloudSynchronizableDataDistributor* cloudSynchronizableDataDistributor;
  ISynchronizationEvents* synchronizationEvents;
};
struct CloudSynchronizableSystemBuilder {
  static CloudSynchronizableSystem Build(IAuthenticationProviderRepository* authentication,
                                         IAnalytics* analytics,
                                         RuntimeTools::IEngineApplication* application);
};

}  // namespace QuellarModules::CloudSynchronization
