/*
 * Decides when the device has to register, and keeps the service's answer for the rest of the
 * game. PersistedStateHandler is the shared state: the registrator writes it, while authentication
 * and targeting read it through the narrower IDeviceCache. Once a device is cached,
 * DeviceAuthenticationProvider becomes available and targeting can add a country. The refresh time
 * is saved in the same record and moves on only after a successful answer.
 */
#pragma once

#include <memory>
#include <optional>
#include <string>

#include "cloud/api/Users.h"
#include "cloud/client/AuthenticationProviders.h"
#include "cloud/client/TargetingParameters.h"
#include "cloud/sync/CloudSynchronizer.h"
#include "foundation/runtime/PushNotifications.h"

class ISystemInfo;
namespace QuellarModules::QuellarCloud::Api {
class IRequestFactory;
}

// Every installation registers with the game web service: first of all, whenever what it tells of itself has
// changed, and once a month.
namespace QuellarModules::DeviceSynchronization {

using QuellarCloud::Api::CreateOrUpdateDeviceResult;
using QuellarCloud::Api::IRequestFactory;
using QuellarCloud::Api::LocalDeviceInfoDTO;
using QuellarCloud::RequestManagement::AuthenticationMode;

struct CloudDevice {
  std::string CloudId;
  bool PushEnabled = false;
  std::string CountryCode;
  // Pairs each member with its key; CloudId goes by "_id".
  void fields(Fields& f) { f("_id", CloudId), f("pushEnabled", PushEnabled), f("countryCode", CountryCode); }
};

namespace DeviceInfo {

class IDeviceCache {
 public:
  virtual ~IDeviceCache() = default;
  virtual bool HasValidDevice() const = 0;
  virtual const CloudDevice* GetDevice() const = 0;  // null for none
};

}  // namespace DeviceInfo

namespace Persistance {

struct PersistedState {
  // The type is qualified because the member takes its name, and the bare name would then change
  // its meaning within the struct.
  std::optional<DeviceSynchronization::CloudDevice> CloudDevice;
  std::optional<std::string> DeviceHash;
  engine::DateTime RefreshedAt;
  void fields(Fields& f) {
    f("cloudDevice", CloudDevice), f("deviceHash", DeviceHash), f("refreshedAt", RefreshedAt);
  }
};

class IDeviceState {
 public:
  virtual ~IDeviceState() = default;
  virtual void ResetDevice() = 0;  // the next registration sends a request
};
class IPersistedStateHandler {
 public:
  virtual ~IPersistedStateHandler() = default;
  virtual void SetCachedDevice(std::optional<CloudDevice> device) = 0;
  virtual const std::optional<CloudDevice>& GetCachedDevice() const = 0;
  virtual void SetDeviceHash(std::optional<std::string> hash) = 0;
  virtual const std::optional<std::string>& GetDeviceHash() const = 0;
  virtual void SetRefreshedAt(engine::DateTime time) = 0;
  virtual engine::DateTime GetRefreshedAt() const = 0;
};
// One object behind three interfaces, so each user sees only what it needs: the registrator reads
// and writes, other modules can reset, and the providers can only look.
class PersistedStateHandler final : public IPersistedStateHandler,
                                    public IDeviceState,
                                    public DeviceInfo::IDeviceCache {
 public:
  static constexpr const char* STORAGE_DOMAIN = "DeviceSynchronization";
  // Depends on storage_ being declared before state_, which is loaded from it.
  PersistedStateHandler() : state_(storage_->Load()) {}
  void SetCachedDevice(std::optional<CloudDevice> device) override {
    Set(state_.CloudDevice, std::move(device));
  }
  const std::optional<CloudDevice>& GetCachedDevice() const override { return state_.CloudDevice; }
  void SetDeviceHash(std::optional<std::string> hash) override { Set(state_.DeviceHash, std::move(hash)); }
  const std::optional<std::string>& GetDeviceHash() const override { return state_.DeviceHash; }
  void SetRefreshedAt(engine::DateTime time) override { Set(state_.RefreshedAt, time); }
  engine::DateTime GetRefreshedAt() const override { return state_.RefreshedAt; }
  // The refresh time is left alone, since a missing device is by itself enough to make the next
  // registration send a request. Push falls back to enabled in that request, as the cached answer
  // is gone.
  void ResetDevice() override {
    SetCachedDevice(std::nullopt);
    SetDeviceHash(std::nullopt);
  }
  // Only presence counts: a device whose CloudId was missing from the answer, and so was stored as
  // "", is valid too.
  bool HasValidDevice() const override { return state_.CloudDevice.has_value(); }
  // Points into state_, so it holds only until the device is next set or reset. Use it at once and
  // do not keep it across an awaited step.
  const CloudDevice* GetDevice() const override {
    return state_.CloudDevice ? &*state_.CloudDevice : nullptr;
  }

 private:
  // Writes the whole record after each change. A reset therefore saves twice and a stored answer
  // three times, and a run that ends in between leaves only the earlier changes behind.
  template <class T>
  void Set(T& member, T value) {
    member = std::move(value);
    storage_->Save(state_);
  }
  std::shared_ptr<ILocalStorageObject<PersistedState>> storage_ =
      SignedStorageObject<PersistedState>(STORAGE_DOMAIN, "CloudDeviceStorage");
  PersistedState state_;
};

}  // namespace Persistance

namespace DeviceInfo {

class IDeviceInfoBuilder {
 public:
  virtual ~IDeviceInfoBuilder() = default;
  virtual LocalDeviceInfoDTO BuildDeviceInfo() const = 0;
  virtual std::string GetDeviceUid() const = 0;
};
class DeviceInfoBuilder final : public IDeviceInfoBuilder {
 public:
  DeviceInfoBuilder(const Persistance::IPersistedStateHandler& state,
                    const PushNotifications::IPushNotification& push, const ISystemInfo& systemInfo)
      : state_(state), push_(push), systemInfo_(systemInfo) {}
  LocalDeviceInfoDTO BuildDeviceInfo() const override;
  std::string GetDeviceUid() const override;

 private:
  const Persistance::IPersistedStateHandler& state_;
  const PushNotifications::IPushNotification& push_;
  const ISystemInfo& systemInfo_;
};

class IDeviceInfoHashBuilder {
 public:
  virtual ~IDeviceInfoHashBuilder() = default;
  virtual std::string BuildHash(const LocalDeviceInfoDTO& deviceInfo) const = 0;
};
class DeviceInfoHashBuilder final : public IDeviceInfoHashBuilder {
 public:
  // Part of the hashed text. Raising it makes every saved hash differ, so each installation
  // registers once more: "...True1" becomes "...True2". Do so when the make-up of the hash or the
  // meaning of a field changes.
  static constexpr std::int32_t VERSION = 1;
  std::string BuildHash(const LocalDeviceInfoDTO& deviceInfo) const override;
};

}  // namespace DeviceInfo

class IDeviceRefreshTimer {
 public:
  virtual ~IDeviceRefreshTimer() = default;
  virtual bool ShouldRefresh() const = 0;
  virtual void UpdateRefreshTime() = 0;
};
class DeviceRefreshTimer final : public IDeviceRefreshTimer {
 public:
  // A tick is 100 nanoseconds, ten million to the second, so 30 days are 2,592,000 seconds or
  // 25,920,000,000,000 ticks. The LL keeps the product from overflowing a 32-bit int.
  static constexpr std::int64_t ExpirationPeriod = 30LL * 24 * 3600 * 10'000'000;  // ticks
  explicit DeviceRefreshTimer(Persistance::IPersistedStateHandler& state) : state_(state) {}
  // After 29 days and 23 hours this is still false; at exactly 30 days it turns true. If the clock
  // has been set back behind the saved time, the difference is negative and no refresh is due.
  bool ShouldRefresh() const override {
    return clock_.UtcNow().ticks - state_.GetRefreshedAt().ticks >= ExpirationPeriod;
  }
  // The registrator calls this when it stores an answer, so a failed request leaves the old time
  // and the refresh stays due.
  void UpdateRefreshTime() override { state_.SetRefreshedAt(clock_.UtcNow()); }

 private:
  Persistance::IPersistedStateHandler& state_;
  QuellarDateTime clock_;
};

// Carries the hash of the description that was sent along with the answer to it, so that both are
// stored as a pair.
struct DeviceSynchronizationResult {
  CreateOrUpdateDeviceResult DeviceData;
  std::string DeviceHash;
  void fields(Fields& f) { f("deviceData", DeviceData), f("deviceHash", DeviceHash); }
};

class IDeviceRegistrator {
 public:
  virtual ~IDeviceRegistrator() = default;
  virtual Step CreateOrUpdateDevice() = 0;  // only when there is something new to tell
};
class DeviceRegistrator final
    : public CloudSynchronization::CloudSynchronizable<std::shared_ptr<DeviceSynchronizationResult>>,
      public IDeviceRegistrator {
 public:
  using SynchronizationResult = DeviceSynchronizationResult;
  using Data = std::shared_ptr<SynchronizationResult>;
  DeviceRegistrator(IRequestFactory& requests, Persistance::IPersistedStateHandler& state,
                    const DeviceInfo::IDeviceInfoBuilder& infoBuilder,
                    const DeviceInfo::IDeviceInfoHashBuilder& hashBuilder, IDeviceRefreshTimer& refreshTimer)
      : requests_(requests),
        state_(state),
        infoBuilder_(infoBuilder),
        hashBuilder_(hashBuilder),
        refreshTimer_(refreshTimer) {}
  // Device mode could not serve for the first registration: its provider is unavailable until a
  // device is cached, and it is this request that brings one.
  AuthenticationMode GetAuthenticationMode() const override { return AuthenticationMode::None; }
  using CloudSynchronizable::OnNewData, CloudSynchronizable::Synchronize;
  // The using-declaration keeps the overloads of the base visible, which these overrides would
  // otherwise hide. Leaves result unset when there is nothing to send or the request fails.
  Step Synchronize(EnumeratorResult<Data> result) override;
  void OnNewData(const Data& result) override;
  Step CreateOrUpdateDevice() override;

 private:
  // True if any one reason holds: the refresh is due, no device is cached, or the description no
  // longer matches the saved hash. The hash comes last, so the description is built only if the
  // cheaper checks have not settled it.
  bool ShouldRunCreateOrUpdateDeviceRequest() const;
  IRequestFactory& requests_;
  Persistance::IPersistedStateHandler& state_;
  const DeviceInfo::IDeviceInfoBuilder& infoBuilder_;
  const DeviceInfo::IDeviceInfoHashBuilder& hashBuilder_;
  IDeviceRefreshTimer& refreshTimer_;
};

namespace Authorization {

using QuellarCloud::RequestManagement::IAuthenticationProvider;

// The cached device decides only whether this mode can be used. What it hands over is the device's
// own uid and not the CloudId given by the service.
class DeviceAuthenticationProvider final : public IAuthenticationProvider {
 public:
  DeviceAuthenticationProvider(const DeviceInfo::IDeviceCache& cache,
                               const DeviceInfo::IDeviceInfoBuilder& info)
      : cache_(cache), info_(info) {}
  AuthenticationMode GetAuthorizationMode() const override { return AuthenticationMode::Device; }
  bool IsAvailable() const override { return cache_.HasValidDevice(); }
  std::string GetSecretPart() const override { return info_.GetDeviceUid(); }

 private:
  const DeviceInfo::IDeviceCache& cache_;
  const DeviceInfo::IDeviceInfoBuilder& info_;
};
// Available from the start, as it needs no cached device; the uid comes from a freshly built
// description. It yields the same uid as the provider above, since BuildDeviceInfo takes it from
// GetDeviceUid.
class DeviceRegistrationAuthenticationProvider final : public IAuthenticationProvider {
 public:
  explicit DeviceRegistrationAuthenticationProvider(const DeviceInfo::IDeviceInfoBuilder& info)
      : info_(info) {}
  AuthenticationMode GetAuthorizationMode() const override { return AuthenticationMode::DeviceRegistration; }
  bool IsAvailable() const override { return true; }
  std::string GetSecretPart() const override { return info_.BuildDeviceInfo().Uid.value_or(""); }

 private:
  const DeviceInfo::IDeviceInfoBuilder& info_;
};

}  // namespace Authorization

namespace Targeting {

class DeviceTargetingParametersProvider final
    : public QuellarCloud::TargetingParameters::ITargetingParametersProvider {
 public:
  // Keeps the cache and not a copy of the device, so a country learned by a later registration is
  // used from the next call on.
  explicit DeviceTargetingParametersProvider(const DeviceInfo::IDeviceCache& cache) : cache_(cache) {}
  engine::Table GetAdditionalTargetingParameters() const override;

 private:
  const DeviceInfo::IDeviceCache& cache_;
};

}  // namespace Targeting

struct DeviceSynchronizationSystem {
  std::shared_ptr<void> parts;  // owns the rest
  // This and deviceState are two views of one PersistedStateHandler, so a reset through
  // deviceState is seen here at once. None of the pointers may be used after parts is released.
  DeviceInfo::IDeviceCache* deviceCache;
  IDeviceRegistrator* deviceRegistrator;
  Persistance::IDeviceState* deviceState;
};
struct DeviceSynchronizationSystemBuilder {
  // The pointers are dereferenced without a check, so none may be null. The services behind them
  // are not owned by the result and have to outlive it.
  static DeviceSynchronizationSystem Build(
      IRequestFactory* requests, PushNotifications::IPushNotification* push,
      QuellarCloud::RequestManagement::IAuthenticationProviderRepository* authentication,
      CloudSynchronization::ICloudSynchronizer* synchronizer,
      QuellarCloud::TargetingParameters::ITargetingParametersHandler* targeting, ISystemInfo* systemInfo);
};

}  // namespace QuellarModules::DeviceSynchronization
