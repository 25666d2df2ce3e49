#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "cloud/sync/CloudSynchronizer.h"
#include "engine/types/Types.h"
#include "foundation/json/JsonSerializer.h"

namespace QuellarModules::QuellarCloud::Api {
class IRequestFactory;
struct AvatarDTO;
struct ProfileDTO;
}  // namespace QuellarModules::QuellarCloud::Api

// The player's public face: a name, a picture and what other modules show of the player. It lies on the
// device and with the game web service.
namespace QuellarModules::ProfileSynchronization {

using QuellarCloud::Api::IRequestFactory;
using QuellarCloud::RequestManagement::AuthenticationMode;

struct AvatarFeatures {
  std::string Frame;
  void fields(Fields& f) { f("frame", Frame); }
  static const AvatarFeatures Null;
};
inline const AvatarFeatures AvatarFeatures::Null{};

struct Avatar {
  Avatar() = default;
  Avatar(std::string type, std::string id) : Id(std::move(id)), Type(std::move(type)) {}
  explicit Avatar(const QuellarCloud::Api::AvatarDTO& avatar);
  template <class T>
  std::shared_ptr<T> GetAvatarFeatures() const {
    return JsonSerializer::HashtableToObject<T>(Features);
  }
  const AvatarFeatures& DefaultFeatures() const {
    return defaultFeatures_ ? *defaultFeatures_ : AvatarFeatures::Null;
  }

  std::string Id;    // within its type
  std::string Type;  // "game": built into it
  engine::Value Features;
  void fields(Fields& f) { f("_id", Id), f("type", Type), f("features", Features); }

  // One object, told by its address. Never write into it.
  static const std::shared_ptr<Avatar>& Null();

 private:
  std::shared_ptr<AvatarFeatures> defaultFeatures_;
};

struct ProfileData {
  ProfileData() = default;
  explicit ProfileData(const QuellarCloud::Api::ProfileDTO& profile);

  std::string Id;  // empty: no profile
  std::string Name;
  std::shared_ptr<ProfileSynchronization::Avatar> Avatar = ProfileSynchronization::Avatar::Null();
  std::string Country, UserId, DeviceId;
  engine::Value PublicData = engine::Table();
  void fields(Fields& f);
};

// On a TYPE line: the record stands under this key in a profile's public data.
struct PublicDataAttribute {
  std::string Key;
};

class IProfile {
 public:
  virtual ~IProfile() = default;
  virtual const std::string& Id() const = 0;
  virtual const std::string& Name() const = 0;
  virtual const ProfileSynchronization::Avatar& Avatar() const = 0;
  virtual const std::string& Country() const = 0;
  virtual const engine::Value& PublicData() const = 0;
  virtual const std::string& UserId() const = 0;
  virtual const std::string& DeviceId() const = 0;
  virtual ProfileData& GetProfileData() const = 0;  // the record itself
  template <class T>
  std::shared_ptr<T> GetPublicData() const {
    const engine::Value* entry = FindPublicData(typeid(T));
    return entry ? JsonSerializer::HashtableToObject<T>(*entry) : nullptr;
  }
  virtual std::string ToString() const = 0;

 protected:
  virtual const engine::Value* FindPublicData(const std::type_info& type) const = 0;
};

class Profile final : public IProfile {
 public:
  explicit Profile(ProfileData data) : data_(std::make_shared<ProfileData>(std::move(data))) {}
  const std::string& Id() const override { return data_->Id; }
  const std::string& Name() const override { return data_->Name; }
  const ProfileSynchronization::Avatar& Avatar() const override { return *data_->Avatar; }
  const std::string& Country() const override { return data_->Country; }
  const engine::Value& PublicData() const override { return data_->PublicData; }
  const std::string& UserId() const override { return data_->UserId; }
  const std::string& DeviceId() const override { return data_->DeviceId; }
  ProfileData& GetProfileData() const override { return *data_; }
  std::string ToString() const override;

  // No profile: one object, told by its address.
  static const std::shared_ptr<IProfile>& Null();

 private:
  const engine::Value* FindPublicData(const std::type_info& type) const override;
  std::shared_ptr<ProfileData> data_;
};
inline bool IsValid(const std::shared_ptr<IProfile>& profile) {
  return profile && profile != Profile::Null() && !profile->Id().empty();
}

// Holders of profiles start as none; a request leaves Profile::Null when it brought none.
using ProfileResult = EnumeratorResult<std::shared_ptr<IProfile>>;

class IProfileAccess {
 public:
  virtual ~IProfileAccess() = default;
  engine::Event<> ProfileSynchronized;  // after each synchronisation, whatever came of it
  virtual bool HasValidLocalProfile() const = 0;
  virtual std::shared_ptr<IProfile> GetLocalProfile() const = 0;  // Profile::Null for none
  virtual bool IsKnownToBeMissing() const = 0;                    // see IProfileCloud
  virtual void ClearCachedCloudProfile() = 0;
  virtual void ClearCache() = 0;
  virtual Step EnsureProfileExists(ProfileResult result) = 0;
  virtual Step Synchronize(ProfileResult result) = 0;
  virtual Step SetProfileInformation(std::string profileName, std::shared_ptr<Avatar> avatar,
                                     EnumeratorResult<bool> result) = 0;
};

class IProfileCache {
 public:
  virtual ~IProfileCache() = default;
  virtual bool HasValidProfile() const { return IsValid(GetProfile()); }
  virtual std::shared_ptr<IProfile> GetProfile() const = 0;
  virtual void SetProfile(std::shared_ptr<IProfile> profile) = 0;
  virtual void Clear() { SetProfile(Profile::Null()); }
};
class LocalProfileCache final : public IProfileCache {
 public:
  explicit LocalProfileCache(std::shared_ptr<ILocalStorageObject<ProfileData>> storage);
  std::shared_ptr<IProfile> GetProfile() const override { return profile_; }
  void SetProfile(std::shared_ptr<IProfile> profile) override;

 private:
  std::shared_ptr<ILocalStorageObject<ProfileData>> storage_;
  std::shared_ptr<IProfile> profile_;
};
class CloudProfileCache final : public IProfileCache {
 public:
  std::shared_ptr<IProfile> GetProfile() const override { return profile_; }
  void SetProfile(std::shared_ptr<IProfile> one) override { profile_ = std::move(one); }

 private:
  std::shared_ptr<IProfile> profile_ = Profile::Null();
};

// What other modules want others to see.
class IPublicDataCreator {
 public:
  virtual ~IPublicDataCreator() = default;
  virtual engine::Value Create() = 0;
};
class IPublicDataProvider {
 public:
  virtual ~IPublicDataProvider() = default;
  virtual void RegisterDataCreator(IPublicDataCreator* creator) = 0;
  virtual void RecreateData() = 0;
  virtual const engine::Value& GetCachedData() const = 0;
};
class PublicDataProvider final : public IPublicDataProvider {
 public:
  void RegisterDataCreator(IPublicDataCreator* one) override { creator_ = one; }
  void RecreateData() override { data_ = creator_ ? creator_->Create() : engine::Value(engine::Table()); }
  const engine::Value& GetCachedData() const override { return data_; }

 private:
  IPublicDataCreator* creator_ = nullptr;
  engine::Value data_ = engine::Table();
};

class IDefaultProfileFactory {
 public:
  virtual ~IDefaultProfileFactory() = default;
  virtual std::string GetDefaultProfileName() const = 0;
  virtual std::shared_ptr<Avatar> GetDefaultProfileAvatar() const = 0;
};
// The settings asset "DefaultProfileData".
class DefaultProfileData final : public IDefaultProfileFactory {
 public:
  std::string defaultProfileAvatarType = "game";
  std::vector<std::string> defaultProfileAvatarIds, defaultProfileNames;
  void fields(Fields& f) {
    f("defaultProfileAvatarType", defaultProfileAvatarType);
    f("defaultProfileAvatarIds", defaultProfileAvatarIds), f("defaultProfileNames", defaultProfileNames);
  }
  std::string GetDefaultProfileName() const override;
  std::shared_ptr<Avatar> GetDefaultProfileAvatar() const override;
};

class IProfileCloud {
 public:
  virtual ~IProfileCloud() = default;
  virtual Step GetProfile(ProfileResult result) = 0;
  // Nothing given: that part of the profile stays as it is.
  virtual Step CreateProfile(std::optional<std::string> profileName, std::shared_ptr<Avatar> profileAvatar,
                             ProfileResult result) = 0;
  virtual Step UpdateProfile(std::optional<std::string> profileName, std::shared_ptr<Avatar> profileAvatar,
                             ProfileResult result) = 0;
  // Whether the service has said, when it was asked last, that this device has no profile. A time-out says
  // nothing of the kind.
  virtual bool IsKnownToBeMissing() const = 0;
};
class ProfileCloud final : public IProfileCloud {
 public:
  ProfileCloud(IRequestFactory& requests, IPublicDataProvider& publicData)
      : requests_(requests), publicData_(publicData) {}
  Step GetProfile(ProfileResult result) override;
  Step CreateProfile(std::optional<std::string> profileName, std::shared_ptr<Avatar> profileAvatar,
                     ProfileResult result) override;
  Step UpdateProfile(std::optional<std::string> profileName, std::shared_ptr<Avatar> profileAvatar,
                     ProfileResult result) override;
  bool IsKnownToBeMissing() const override { return missing_; }

 private:
  IRequestFactory& requests_;
  IPublicDataProvider& publicData_;
  bool missing_ = false;
};

struct ProfileEventBase {
  QuellarAnalytics::RequiredParam<std::string> ProfileId, ProfileAvatarType;
  void fields(Fields& f) { f("ProfileId", ProfileId), f("ProfileAvatarType", ProfileAvatarType); }
};
struct ProfileCreatedEvent : ProfileEventBase {};
struct ProfileEditedEvent : ProfileEventBase {};

namespace Analytics {

class IAnalyticsReporter {
 public:
  virtual ~IAnalyticsReporter() = default;
  virtual void ProfileCreated(const std::string& profileId, const Avatar& avatar) = 0;
  virtual void ProfileUpdated(const std::string& profileId, const Avatar& avatar) = 0;
};
class AnalyticsReporter final : public IAnalyticsReporter {
 public:
  explicit AnalyticsReporter(IAnalytics& analytics) : analytics_(analytics) {}
  void ProfileCreated(const std::string& profileId, const Avatar& avatar) override {
    analytics_.LogEvent(ProfileCreatedEvent{{profileId, avatar.Type}});
  }
  void ProfileUpdated(const std::string& profileId, const Avatar& avatar) override {
    analytics_.LogEvent(ProfileEditedEvent{{profileId, avatar.Type}});
  }

 private:
  IAnalytics& analytics_;
};

}  // namespace Analytics

class IProfileCommand {
 public:
  virtual ~IProfileCommand() = default;
  virtual Step Execute(ProfileResult result) = 0;
};
class IProfileCommandFactory {
 public:
  virtual ~IProfileCommandFactory() = default;
  virtual std::shared_ptr<IProfileCommand> CreateGetProfileCommand() = 0;
  virtual std::shared_ptr<IProfileCommand> CreateDefaultProfileCreationCommand() = 0;
  virtual std::shared_ptr<IProfileCommand> CreateProfileCreationCommand(
      std::optional<std::string> profileName, std::shared_ptr<Avatar> profileAvatar) = 0;
  virtual std::shared_ptr<IProfileCommand> CreateProfileUpdateCommand(
      std::optional<std::string> profileName, std::shared_ptr<Avatar> profileAvatar) = 0;
};
class ProfileCommandFactory final : public IProfileCommandFactory {
 public:
  ProfileCommandFactory(IProfileCloud& cloud, IProfileCache& localCache, IProfileCache& cloudCache,
                        Analytics::IAnalyticsReporter& reporter, const IDefaultProfileFactory& defaults)
      : cloud_(cloud),
        localCache_(localCache),
        cloudCache_(cloudCache),
        reporter_(reporter),
        defaults_(defaults) {}
  std::shared_ptr<IProfileCommand> CreateGetProfileCommand() override;
  std::shared_ptr<IProfileCommand> CreateDefaultProfileCreationCommand() override;
  std::shared_ptr<IProfileCommand> CreateProfileCreationCommand(
      std::optional<std::string> profileName, std::shared_ptr<Avatar> profileAvatar) override;
  std::shared_ptr<IProfileCommand> CreateProfileUpdateCommand(std::optional<std::string> profileName,
                                                              std::shared_ptr<Avatar> profileAvatar) override;

 private:
  IProfileCloud& cloud_;
  IProfileCache &localCache_, &cloudCache_;
  Analytics::IAnalyticsReporter& reporter_;
  const IDefaultProfileFactory& defaults_;
};

class IProfileSynchronizer : public CloudSynchronization::CloudSynchronizable<std::shared_ptr<IProfile>> {
 public:
  virtual Step SynchronizeAndApply(ProfileResult result) = 0;
};
class ProfileSynchronizer final : public IProfileSynchronizer {
 public:
  ProfileSynchronizer(IPublicDataProvider& publicData, IProfileCommandFactory& commands,
                      const IProfileCloud& cloud, IProfileCache& localCache, IProfileCache& cloudCache)
      : publicData_(publicData),
        commands_(commands),
        cloud_(cloud),
        localCache_(localCache),
        cloudCache_(cloudCache) {}
  AuthenticationMode GetAuthenticationMode() const override { return AuthenticationMode::Device; }
  using CloudSynchronizable::OnNewData, CloudSynchronizable::Synchronize;
  Step Synchronize(ProfileResult result) override;
  void OnNewData(const std::shared_ptr<IProfile>& profileFromCloud) override;
  Step SynchronizeAndApply(ProfileResult result) override;

 private:
  Step SynchronizeInternally(ProfileResult result);
  Step UpdatePublicDataIfNecessary(ProfileResult result);
  IPublicDataProvider& publicData_;
  IProfileCommandFactory& commands_;
  const IProfileCloud& cloud_;
  IProfileCache &localCache_, &cloudCache_;
};

class ProfileAccess final : public IProfileAccess {
 public:
  ProfileAccess(IProfileSynchronizer& synchronizer, IProfileCommandFactory& commands,
                const IProfileCloud& cloud, IProfileCache& localCache, IProfileCache& cloudCache)
      : synchronizer_(synchronizer),
        commands_(commands),
        cloud_(cloud),
        localCache_(localCache),
        cloudCache_(cloudCache) {}
  bool HasValidLocalProfile() const override { return localCache_.HasValidProfile(); }
  std::shared_ptr<IProfile> GetLocalProfile() const override { return localCache_.GetProfile(); }
  bool IsKnownToBeMissing() const override { return cloud_.IsKnownToBeMissing(); }
  void ClearCachedCloudProfile() override { cloudCache_.Clear(); }
  void ClearCache() override {
    localCache_.Clear();
    cloudCache_.Clear();
  }
  Step EnsureProfileExists(ProfileResult result) override;
  Step Synchronize(ProfileResult result) override;
  Step SetProfileInformation(std::string profileName, std::shared_ptr<Avatar> avatar,
                             EnumeratorResult<bool> result) override;

 private:
  IProfileSynchronizer& synchronizer_;
  IProfileCommandFactory& commands_;
  const IProfileCloud& cloud_;
  IProfileCache &localCache_, &cloudCache_;
};

struct ProfileSynchronizationSystem {
  std::shared_ptr<void> parts;  // owns the rest
  IPublicDataProvider* PublicDataProvider;
  IProfileAccess* ProfileAccess;
};
struct ProfileSynchronizationSystemBuilder {
  static constexpr const char* DOMAIN = "ProfileSynchronization";
  static ProfileSynchronizationSystem Build(CloudSynchronization::ICloudSynchronizer* cloudSynchronizer,
                                            IRequestFactory* requestFactory, IAnalytics* analytics);
};

}  // namespace QuellarModules::ProfileSynchronization
