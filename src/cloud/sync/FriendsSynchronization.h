#pragma once

#include <memory>
#include <vector>

#include "cloud/api/Users.h"
#include "cloud/sync/CloudSynchronizer.h"
#include "cloud/sync/CloudUser.h"

namespace QuellarModules::QuellarCloud::Api {
class IRequestFactory;
}

// The player's friends, and what they show of their settings, kept over restarts.
namespace QuellarModules::FriendsSynchronization {

using QuellarCloud::Api::GetFriendsDataResult;
using QuellarCloud::Api::IRequestFactory;
using QuellarCloud::RequestManagement::AuthenticationMode;

class IFriendsEvents {
 public:
  virtual ~IFriendsEvents() = default;
  engine::Event<> FriendsAndSettingsSynchronized;
};
class IFriendsDataDownloader {
 public:
  virtual ~IFriendsDataDownloader() = default;
  virtual Step UpdateFriendDataNow() = 0;
  virtual void ResetData() = 0;
};

struct PersistableState {
  std::vector<UserSettingsForCloudUser> FriendsSettings;
  std::vector<CloudUser> CloudUsers;
  void fields(Fields& f) { f("friendsSettings", FriendsSettings), f("friendsUsers", CloudUsers); }
};
class IPersistedStateHandler {
 public:
  virtual ~IPersistedStateHandler() = default;
  virtual void SetFriendsSettings(std::vector<UserSettingsForCloudUser> settings) = 0;
  virtual const std::vector<UserSettingsForCloudUser>& GetFriendsData() const = 0;
  virtual void SetFriendsUsers(std::vector<CloudUser> users) = 0;
  virtual const std::vector<CloudUser>& GetFriendsUsers() const = 0;
};
class PersistedStateHandler final : public IPersistedStateHandler, public IFriendsCache {
 public:
  explicit PersistedStateHandler(std::shared_ptr<ILocalStorageObject<PersistableState>> storage);
  void SetFriendsSettings(std::vector<UserSettingsForCloudUser> settings) override {
    state_.FriendsSettings = std::move(settings);
    storage_->Save(state_);
  }
  const std::vector<UserSettingsForCloudUser>& GetFriendsData() const override {
    return state_.FriendsSettings;
  }
  void SetFriendsUsers(std::vector<CloudUser> users) override {
    state_.CloudUsers = std::move(users);
    storage_->Save(state_);
  }
  const std::vector<CloudUser>& GetFriendsUsers() const override { return state_.CloudUsers; }
  const std::vector<CloudUser>& GetFriendsCloudUser() const override { return state_.CloudUsers; }
  const std::vector<UserSettingsForCloudUser>& GetFriendsSettings() const override {
    return state_.FriendsSettings;
  }

 private:
  std::shared_ptr<ILocalStorageObject<PersistableState>> storage_;
  PersistableState state_;
};

class FriendsDataDownloader final
    : public CloudSynchronization::CloudSynchronizable<std::shared_ptr<GetFriendsDataResult>>,
      public IFriendsDataDownloader,
      public IFriendsEvents {
 public:
  using Data = std::shared_ptr<GetFriendsDataResult>;
  FriendsDataDownloader(IRequestFactory& requests, IPersistedStateHandler& state)
      : requests_(requests), state_(state) {}
  AuthenticationMode GetAuthenticationMode() const override { return AuthenticationMode::User; }
  using CloudSynchronizable::OnNewData, CloudSynchronizable::Synchronize;
  Step Synchronize(EnumeratorResult<Data> result) override;
  void OnNewData(const Data& answer) override;
  Step UpdateFriendDataNow() override;
  void ResetData() override;

 private:
  IRequestFactory& requests_;
  IPersistedStateHandler& state_;
};

struct FriendsSynchronizationSystem {
  std::shared_ptr<void> parts;  // owns the rest
  IFriendsCache* friendsCache;
  IFriendsEvents* friendsEvents;
  IFriendsDataDownloader* friendsDataDownloader;
};
struct FriendsSynchronizationSystemBuilder {
  static FriendsSynchronizationSystem Build(IRequestFactory* requests,
                                            CloudSynchronization::ICloudSynchronizer* synchronizer);
};

}  // namespace QuellarModules::FriendsSynchronization
