#include "cloud/sync/FriendsSynchronization.h"

#include "cloud/api/RequestFactory.h"
#include "foundation/composition/Producer.h"

namespace QuellarModules::FriendsSynchronization {

BUILDER(FriendsSynchronizationSystemBuilder)

PersistedStateHandler::PersistedStateHandler(std::shared_ptr<ILocalStorageObject<PersistableState>> storage)
    : storage_(std::move(storage)), state_(this->storage_->Load()) {
  std::erase_if(state_.CloudUsers, [](const CloudUser& user) { return user.ExternalId.empty(); });
}

Step FriendsDataDownloader::Synchronize(EnumeratorResult<Data> result) {
  auto request =
      requests_.CreateGetFriendsDataRequest({}, QuellarCloud::RequestManagement::RequestPriority::Default);
  co_yield request->Execute();
  const auto& response = request->GetResponse();
  if (!response.WasSuccessful()) co_return;
  const GetFriendsDataResult& answer = *response.GetResult();
  if ((answer.Friends && !answer.Friends->empty()) || (answer.Settings && !answer.Settings->empty()))
    result.set(std::make_shared<GetFriendsDataResult>(answer));
}

void FriendsDataDownloader::OnNewData(const Data& answer) {
  std::vector<CloudUser> users;
  if (answer->Friends)
    for (const auto& one : *answer->Friends) users.emplace_back(one);
  state_.SetFriendsUsers(std::move(users));
  std::vector<UserSettingsForCloudUser> settings;
  if (answer->Settings)
    for (const auto& one : *answer->Settings)
      settings.push_back({one.UserId.value_or(""), one.PublicSettings, one.Version});
  state_.SetFriendsSettings(std::move(settings));
  FriendsAndSettingsSynchronized();
}

Step FriendsDataDownloader::UpdateFriendDataNow() {
  EnumeratorResult<Data> answer;
  co_yield Synchronize(answer);
  if (answer.value()) OnNewData(answer.value());
}

void FriendsDataDownloader::ResetData() {
  state_.SetFriendsSettings({});
  state_.SetFriendsUsers({});
}

FriendsSynchronizationSystem FriendsSynchronizationSystemBuilder::Build(
    IRequestFactory* requests, CloudSynchronization::ICloudSynchronizer* synchronizer) {
  struct Parts {
    explicit Parts(IRequestFactory& requests) : downloader(requests, state) {}
    PersistedStateHandler state{SignedStorageObject<PersistableState>("UserSettings", "FriendData")};
    FriendsDataDownloader downloader;
  };
  auto parts = std::make_shared<Parts>(*requests);
  synchronizer->RegisterCloudSynchronizable(&parts->downloader, 0);
  return {parts, &parts->state, &parts->downloader, &parts->downloader};
}

}  // namespace QuellarModules::FriendsSynchronization
