/*
 * Gathers what the device tells of itself, hashes it and sends it only if the hash, the missing
 * device or the refresh time calls for it. Synchronize fetches the answer and OnNewData stores it;
 * CreateOrUpdateDevice runs the two in a row for callers outside the common run. Build creates the
 * parts in one block and registers them with the cloud services.
 */
#include "player/settings/DeviceSynchronization.h"

#include "cloud/api/RequestFactory.h"
#include "engine/storage/Codecs.h"
#include "foundation/composition/Producer.h"
#include "foundation/device/SystemInfo.h"
#include "foundation/language/LanguageDetector.h"

namespace QuellarModules::DeviceSynchronization {

BUILDER(DeviceSynchronizationSystemBuilder)

LocalDeviceInfoDTO DeviceInfo::DeviceInfoBuilder::BuildDeviceInfo() const {
  LocalDeviceInfoDTO info;
  info.Uid = GetDeviceUid();
  info.Type = systemInfo_.GetDeviceType();
  info.Store = systemInfo_.GetStore();
  info.SystemLanguage = std::string(Localization::LanguageCodeParser::SystemLanguageName(
      Localization::ApplicationQuery().systemLanguage()));
  // Before the first registration, or after a reset, push counts as enabled; later the service's
  // last answer is repeated. If true was sent and the answer says false, the next description
  // hashes differently and one more request follows.
  info.PushEnabled = !state_.GetCachedDevice() || state_.GetCachedDevice()->PushEnabled;
  info.GameThriveId = push_.GetPlayerId();
  return info;
}

std::string DeviceInfo::DeviceInfoBuilder::GetDeviceUid() const {
  return systemInfo_.GetDeviceId();
}

std::string DeviceInfo::DeviceInfoHashBuilder::BuildHash(const LocalDeviceInfoDTO& info) const {
  std::string all;
  // Missing texts count as empty. Uid "u1", type "phone", no store, language "English", push on
  // and no GameThriveId give "u1phoneEnglishTrue1" before hashing, the last 1 being VERSION.
  for (const auto& text : {info.Uid, info.Type, info.Store, info.SystemLanguage}) all += text.value_or("");
  all += info.PushEnabled ? "True" : "False";
  all += info.GameThriveId.value_or("") + std::to_string(VERSION);
  return engine::codecs::toHex(engine::codecs::sha1(all));
}

bool DeviceRegistrator::ShouldRunCreateOrUpdateDeviceRequest() const {
  return refreshTimer_.ShouldRefresh() || !state_.GetCachedDevice() ||
         state_.GetDeviceHash() != hashBuilder_.BuildHash(infoBuilder_.BuildDeviceInfo());
}

Step DeviceRegistrator::Synchronize(EnumeratorResult<Data> result) {
  if (!ShouldRunCreateOrUpdateDeviceRequest()) co_return;
  // Built once and used for both the request and the hash, so the hash describes what was really
  // sent. A change made while the request is under way shows up as a difference next time.
  const LocalDeviceInfoDTO info = infoBuilder_.BuildDeviceInfo();
  auto request = requests_.CreateCreateOrUpdateDeviceRequest(
      {info}, QuellarCloud::RequestManagement::RequestPriority::Default);
  co_yield request->Execute();
  const auto& response = request->GetResponse();
  // On a failure, or an answer without a device, result stays unset. Nothing is stored then, so
  // the next attempt finds the same reason to send.
  if (response.WasSuccessful() && response.GetResult()->Device)
    result.set(std::make_shared<SynchronizationResult>(*response.GetResult(), hashBuilder_.BuildHash(info)));
}

void DeviceRegistrator::OnNewData(const Data& result) {
  // Dereferenced without a check: Synchronize sets a result only when the answer holds a device.
  const auto& device = *result->DeviceData.Device;
  state_.SetCachedDevice(
      CloudDevice{device.Id.value_or(""), device.PushEnabled, device.CountryCode.value_or("")});
  state_.SetDeviceHash(result->DeviceHash);
  refreshTimer_.UpdateRefreshTime();
}

Step DeviceRegistrator::CreateOrUpdateDevice() {
  EnumeratorResult<Data> result;
  co_yield Synchronize(result);
  // Unset when no request was needed or when it failed; the saved state is then left as it is.
  if (result.value()) OnNewData(result.value());
}

engine::Table Targeting::DeviceTargetingParametersProvider::GetAdditionalTargetingParameters() const {
  engine::Table parameters;
  // Without a cached device the key is left out altogether. With one it is present but may be
  // empty, as OnNewData turns a missing country into "".
  if (const CloudDevice* device = cache_.GetDevice()) parameters.set("countryCode", device->CountryCode);
  return parameters;
}

DeviceSynchronizationSystem DeviceSynchronizationSystemBuilder::Build(
    IRequestFactory* requests, PushNotifications::IPushNotification* push,
    QuellarCloud::RequestManagement::IAuthenticationProviderRepository* authentication,
    CloudSynchronization::ICloudSynchronizer* synchronizer,
    QuellarCloud::TargetingParameters::ITargetingParametersHandler* targeting, ISystemInfo* systemInfo) {
  struct Parts {
    Parts(IRequestFactory& requests, PushNotifications::IPushNotification& push, ISystemInfo& systemInfo)
        : infoBuilder(state, push, systemInfo),
          registrator(requests, state, infoBuilder, hashBuilder, refreshTimer) {}
    // Comes first because the parts below keep references to it. Members are built in the order of
    // declaration, so moving one changes what exists when the next is constructed.
    Persistance::PersistedStateHandler state;
    DeviceInfo::DeviceInfoHashBuilder hashBuilder;
    DeviceInfo::DeviceInfoBuilder infoBuilder;
    DeviceRefreshTimer refreshTimer{state};
    DeviceRegistrator registrator;
    Authorization::DeviceAuthenticationProvider device{state, infoBuilder};
    Authorization::DeviceRegistrationAuthenticationProvider registration{infoBuilder};
    Targeting::DeviceTargetingParametersProvider targeting{state};
  };
  auto parts = std::make_shared<Parts>(*requests, *push, *systemInfo);
  synchronizer->RegisterCloudSynchronizable(&parts->registrator, 0);
  authentication->Register(&parts->device);
  authentication->Register(&parts->registration);
  targeting->RegisterTargetingParametersProvider(&parts->targeting);
  // The services above were given bare pointers into parts, so the returned system has to be kept
  // for as long as they may use them.
  return {parts, &parts->state, &parts->registrator, &parts->state};
}

}  // namespace QuellarModules::DeviceSynchronization
