#include "cloud/sync/ProfileSynchronization.h"

#include "cloud/api/Profiles.h"
#include "cloud/api/RequestFactory.h"
#include "cloud/api/Users.h"
#include "diagnostics/analytics/EventDefinitions.h"
#include "engine/types/TypeName.h"
#include "foundation/assets/AssetModel.h"
#include "foundation/collections/HashtableDifference.h"
#include "foundation/composition/Producer.h"

namespace QuellarModules::ProfileSynchronization {

BUILDER(ProfileSynchronizationSystemBuilder)
TYPE(DefaultProfileData)

using QuellarAnalytics::EventAttribute;
using QuellarAnalytics::EventDescriptionAttribute;
using QuellarAnalytics::EventPropertyDescriptionAttribute;
TYPE(ProfileCreatedEvent, EventAttribute("profileCreated"),
     EventDescriptionAttribute{"Used to report when a player creates a profile."},
     EventPropertyDescriptionAttribute{"ProfileId", "The ID of the profile."})
TYPE(ProfileEditedEvent, EventAttribute("profileEdited"),
     EventDescriptionAttribute{"Used to report when a player edits a profile."},
     EventPropertyDescriptionAttribute{"ProfileId", "The ID of the profile."})

using QuellarCloud::RequestManagement::RequestPriority;
using QuellarCloud::RequestManagement::ReturnCode;
namespace Api = QuellarCloud::Api;

Avatar::Avatar(const Api::AvatarDTO& avatar)
    : Id(avatar.Value.value_or("")), Type(avatar.Type.value_or("")), Features(avatar.Features) {
  if (Features.isTable())
    defaultFeatures_ = GetAvatarFeatures<AvatarFeatures>();
  else
    Features = engine::Table();
}

const std::shared_ptr<Avatar>& Avatar::Null() {
  static const std::shared_ptr<Avatar> one = [] {
    auto avatar = std::make_shared<Avatar>();
    avatar->Features = engine::Table();
    return avatar;
  }();
  return one;
}

ProfileData::ProfileData(const Api::ProfileDTO& profile)
    : Id(profile.Id.value_or("")),
      Name(profile.UserName.value_or("")),
      Country(profile.Country.value_or("")),
      UserId(profile.UserId.value_or("")),
      DeviceId(profile.DeviceId.value_or("")) {
  if (profile.Avatar) Avatar = std::make_shared<ProfileSynchronization::Avatar>(*profile.Avatar);
  if (profile.PublicData.isTable()) PublicData = profile.PublicData;
}

void ProfileData::fields(Fields& f) {
  f("_id", Id), f("name", Name), f("avatar", Avatar), f("country", Country), f("userId", UserId);
  f("deviceId", DeviceId), f("publicData", PublicData);
}

std::string Profile::ToString() const {
  return Id().empty() || Name().empty() ? "Invalid profile" : "'" + Name() + " (ID: " + Id() + ")'";
}

const std::shared_ptr<IProfile>& Profile::Null() {
  static const std::shared_ptr<IProfile> one = std::make_shared<Profile>(ProfileData());
  return one;
}

const engine::Value* Profile::FindPublicData(const std::type_info& type) const {
  const engine::TypeEntry* entry = engine::types::find(type);
  const PublicDataAttribute* attribute = entry ? entry->attribute<PublicDataAttribute>() : nullptr;
  if (!attribute) {
    engine::logError("Class '" + engine::typeName(type) + "' is missing 'PublicData' attribute!");
    return nullptr;
  }
  const engine::Table* all = data_->PublicData.asTable();
  return all ? all->find(attribute->Key) : nullptr;
}

LocalProfileCache::LocalProfileCache(std::shared_ptr<ILocalStorageObject<ProfileData>> storage)
    : storage_(std::move(storage)), profile_(std::make_shared<Profile>(this->storage_->Load())) {
  if (profile_->Id().empty()) Clear();
}

void LocalProfileCache::SetProfile(std::shared_ptr<IProfile> one) {
  profile_ = std::move(one);
  storage_->Save(profile_->GetProfileData());
}

namespace {

const std::string& anyOf(const std::vector<std::string>& all) {
  return all.at(std::size_t(engine::environment().random.range(0, std::int32_t(all.size()))));
}

}  // namespace

std::string DefaultProfileData::GetDefaultProfileName() const {
  return anyOf(defaultProfileNames);
}
std::shared_ptr<Avatar> DefaultProfileData::GetDefaultProfileAvatar() const {
  return std::make_shared<Avatar>(defaultProfileAvatarType, anyOf(defaultProfileAvatarIds));
}

namespace {

Api::CreateOrUpdateProfileParameters body(std::optional<std::string> name,
                                          const std::shared_ptr<Avatar>& avatar,
                                          IPublicDataProvider& publicData) {
  publicData.RecreateData();
  Api::CreateOrUpdateProfileParameters parameters;
  parameters.UserName = std::move(name);
  if (avatar) parameters.Avatar = Api::AvatarDTO{avatar->Type, avatar->Id, avatar->Features};
  parameters.PublicData = publicData.GetCachedData();
  return parameters;
}

// True: the service holds no profile of this device.
Step run(std::shared_ptr<Api::ICloudRequest<Api::ProfileResult>> request, ProfileResult result,
         EnumeratorResult<bool> missing) {
  result.set(Profile::Null());
  missing.set(false);
  co_yield request->Execute();
  const auto& response = request->GetResponse();
  const Api::ProfileResult* answer = response.GetResult();
  const bool none = !answer || !answer->Profile || answer->Profile->Id.value_or("").empty();
  missing.set(response.GetReturnCode() == ReturnCode::ProfileMissing || (response.WasSuccessful() && none));
  if (response.WasSuccessful() && !none) result.set(std::make_shared<Profile>(ProfileData(*answer->Profile)));
}

}  // namespace

Step ProfileCloud::GetProfile(ProfileResult result) {
  EnumeratorResult<bool> none;
  co_yield run(requests_.CreateGetProfileRequest({}, RequestPriority::Default), result, none);
  missing_ = none.value();
}

Step ProfileCloud::CreateProfile(std::optional<std::string> name, std::shared_ptr<Avatar> avatar,
                                 ProfileResult result) {
  co_yield run(
      requests_.CreateCreateProfileRequest(body(name, avatar, publicData_), RequestPriority::Default), result,
      {});
}

Step ProfileCloud::UpdateProfile(std::optional<std::string> name, std::shared_ptr<Avatar> avatar,
                                 ProfileResult result) {
  co_yield run(
      requests_.CreateUpdateProfileRequest(body(name, avatar, publicData_), RequestPriority::Default), result,
      {});
}

namespace {

class GetProfileCommand final : public IProfileCommand {
 public:
  explicit GetProfileCommand(IProfileCloud& cloud) : cloud_(cloud) {}
  Step Execute(ProfileResult result) override { co_yield cloud_.GetProfile(result); }

 private:
  IProfileCloud& cloud_;
};

// Sends a name and a picture; what the service made of them is remembered and told.
struct SendingCommand : IProfileCommand {
  SendingCommand(IProfileCloud& cloud, IProfileCache& localCache, IProfileCache& cloudCache,
                 Analytics::IAnalyticsReporter& reporter, std::optional<std::string> name,
                 std::shared_ptr<Avatar> avatar)
      : cloud(cloud),
        localCache(localCache),
        cloudCache(cloudCache),
        reporter(reporter),
        name(std::move(name)),
        avatar(std::move(avatar)) {}
  bool Keep(const std::shared_ptr<IProfile>& profile) {
    if (profile == Profile::Null()) return false;
    localCache.SetProfile(profile);
    cloudCache.SetProfile(profile);
    return true;
  }
  IProfileCloud& cloud;
  IProfileCache &localCache, &cloudCache;
  Analytics::IAnalyticsReporter& reporter;
  std::optional<std::string> name;
  std::shared_ptr<Avatar> avatar;
};
struct ProfileCreationCommand final : SendingCommand {
  using SendingCommand::SendingCommand;
  Step Execute(ProfileResult result) override {
    co_yield cloud.CreateProfile(name, avatar, result);
    if (Keep(result.value())) reporter.ProfileCreated(result.value()->Id(), result.value()->Avatar());
  }
};
struct ProfileUpdateCommand final : SendingCommand {
  using SendingCommand::SendingCommand;
  Step Execute(ProfileResult result) override {
    co_yield cloud.UpdateProfile(name, avatar, result);
    if (Keep(result.value())) reporter.ProfileUpdated(result.value()->Id(), result.value()->Avatar());
  }
};

}  // namespace

std::shared_ptr<IProfileCommand> ProfileCommandFactory::CreateGetProfileCommand() {
  return std::make_shared<GetProfileCommand>(cloud_);
}
std::shared_ptr<IProfileCommand> ProfileCommandFactory::CreateDefaultProfileCreationCommand() {
  return CreateProfileCreationCommand(defaults_.GetDefaultProfileName(), defaults_.GetDefaultProfileAvatar());
}
std::shared_ptr<IProfileCommand> ProfileCommandFactory::CreateProfileCreationCommand(
    std::optional<std::string> profileName, std::shared_ptr<Avatar> profileAvatar) {
  return std::make_shared<ProfileCreationCommand>(cloud_, localCache_, cloudCache_, reporter_,
                                                  std::move(profileName), std::move(profileAvatar));
}
std::shared_ptr<IProfileCommand> ProfileCommandFactory::CreateProfileUpdateCommand(
    std::optional<std::string> profileName, std::shared_ptr<Avatar> profileAvatar) {
  return std::make_shared<ProfileUpdateCommand>(cloud_, localCache_, cloudCache_, reporter_,
                                                std::move(profileName), std::move(profileAvatar));
}

Step ProfileSynchronizer::Synchronize(ProfileResult result) {
  if (localCache_.HasValidProfile()) co_yield SynchronizeInternally(result);
}

Step ProfileSynchronizer::SynchronizeAndApply(ProfileResult result) {
  co_yield SynchronizeInternally(result);
  OnNewData(result.value());
}

Step ProfileSynchronizer::SynchronizeInternally(ProfileResult result) {
  result.set(Profile::Null());
  if (!cloudCache_.HasValidProfile()) {
    ProfileResult fetched;
    std::shared_ptr<IProfileCommand> get = commands_.CreateGetProfileCommand();
    co_yield get->Execute(fetched);
    cloudCache_.SetProfile(fetched.value());
  }
  if (cloudCache_.HasValidProfile()) {
    result.set(cloudCache_.GetProfile());
    ProfileResult updated;
    co_yield UpdatePublicDataIfNecessary(updated);
    if (updated.value() != Profile::Null()) result.set(updated.value());
  } else if (localCache_.HasValidProfile() && cloud_.IsKnownToBeMissing()) {
    const std::shared_ptr<IProfile> local = localCache_.GetProfile();
    std::shared_ptr<IProfileCommand> create =
        commands_.CreateProfileCreationCommand(local->Name(), local->GetProfileData().Avatar);
    co_yield create->Execute(result);
  }
}

Step ProfileSynchronizer::UpdatePublicDataIfNecessary(ProfileResult result) {
  result.set(Profile::Null());
  publicData_.RecreateData();
  if (!HashtableDifference::AnyDifference(*cloudCache_.GetProfile()->PublicData().asTable(),
                                          *publicData_.GetCachedData().asTable()))
    co_return;
  std::shared_ptr<IProfileCommand> update = commands_.CreateProfileUpdateCommand(std::nullopt, nullptr);
  co_yield update->Execute(result);
}

void ProfileSynchronizer::OnNewData(const std::shared_ptr<IProfile>& profileFromCloud) {
  if (profileFromCloud != Profile::Null())
    localCache_.SetProfile(profileFromCloud);
  else if (!localCache_.HasValidProfile())
    return;
  publicData_.RecreateData();
  // A copy: what the service holds stays known, so that an update that failed is sent again.
  ProfileData local = localCache_.GetProfile()->GetProfileData();
  local.PublicData = publicData_.GetCachedData();
  localCache_.SetProfile(std::make_shared<Profile>(std::move(local)));
}

Step ProfileAccess::Synchronize(ProfileResult result) {
  co_yield synchronizer_.SynchronizeAndApply(result);
  ProfileSynchronized();
}

Step ProfileAccess::SetProfileInformation(std::string name, std::shared_ptr<Avatar> avatar,
                                          EnumeratorResult<bool> result) {
  std::shared_ptr<IProfileCommand> command = localCache_.HasValidProfile()
                                                 ? commands_.CreateProfileUpdateCommand(name, avatar)
                                                 : commands_.CreateProfileCreationCommand(name, avatar);
  ProfileResult sent;
  co_yield command->Execute(sent);
  result.set(sent.value() != Profile::Null());
}

Step ProfileAccess::EnsureProfileExists(ProfileResult result) {
  if (localCache_.HasValidProfile()) {
    result.set(localCache_.GetProfile());
    co_return;
  }
  co_yield Synchronize(result);
  if (localCache_.HasValidProfile() || !cloud_.IsKnownToBeMissing()) co_return;
  std::shared_ptr<IProfileCommand> create = commands_.CreateDefaultProfileCreationCommand();
  co_yield create->Execute(result);
}

ProfileSynchronizationSystem ProfileSynchronizationSystemBuilder::Build(
    CloudSynchronization::ICloudSynchronizer* cloudSynchronizer, IRequestFactory* requestFactory,
    IAnalytics* analytics) {
  struct Parts {
    Parts(IRequestFactory& requests, IAnalytics& analytics, const IDefaultProfileFactory& defaults)
        : reporter(analytics),
          cloud(requests, publicData),
          commands(cloud, localCache, cloudCache, reporter, defaults) {}
    ProfileSynchronization::PublicDataProvider publicData;
    Analytics::AnalyticsReporter reporter;
    LocalProfileCache localCache{
        SignedStorageObject<ProfileData>(ProfileSynchronizationSystemBuilder::DOMAIN, "localProfileStorage")};
    CloudProfileCache cloudCache;
    ProfileCloud cloud;
    ProfileCommandFactory commands;
    ProfileSynchronizer synchronizer{publicData, commands, cloud, localCache, cloudCache};
    ProfileSynchronization::ProfileAccess access{synchronizer, commands, cloud, localCache, cloudCache};
  };
  auto parts = std::make_shared<Parts>(*requestFactory, *analytics,
                                       *AssetModels::Get<DefaultProfileData>("DefaultProfileData"));
  cloudSynchronizer->RegisterCloudSynchronizable(&parts->synchronizer, 0);
  return {parts, &parts->publicData, &parts->access};
}

}  // namespace QuellarModules::ProfileSynchronization
