#pragma once

#include <functional>
#include <optional>

#include "cloud/api/Users.h"
#include "cloud/sync/CloudUser.h"
#include "engine/types/Types.h"
#include "foundation/prefs/UserSettings.h"

// The cloud's side of the document.
namespace QuellarModules::UserSettings {

using QuellarCloud::Api::UserSettingsDTO;

class IUserSettingsCloudSynchronizer {
 public:
  virtual ~IUserSettingsCloudSynchronizer() = default;
  engine::Event<> SettingsSynced;
  virtual Step Synchronize(EnumeratorResult<bool> enumeratorResult) = 0;  // true: it is in step now
};

class ILocalDataCache {
 public:
  virtual ~ILocalDataCache() = default;
  virtual engine::Value GetPrivateSettings() = 0;
  virtual engine::Value GetPublicSettings() = 0;
  virtual void SetPrivateSettings(const engine::Value& table) = 0;
  virtual void SetPublicSettings(const engine::Value& table) = 0;
  virtual void Save() = 0;
};

// Each save carries a number inside the private table, one for each device. Other versions pass over it.
struct SaveMark {
  static constexpr const char* KEY = "_saves";
  std::string Device, Number;
};

// The document as the cloud had it last.
class ICloudDataCache {
 public:
  virtual ~ICloudDataCache() = default;
  virtual bool HasCachedData() const = 0;
  virtual const std::optional<UserSettingsDTO>& Get() const = 0;
  virtual void Set(std::optional<UserSettingsDTO> document) = 0;  // stored at once
  // The records are about to be sent as they are, with this mark. Should the answer be lost, the save is
  // known again by it, and what was earned here isn't merged as if another phone had earned the same.
  virtual SaveMark RememberSent() = 0;
};

class IDataMerger {
 public:
  virtual ~IDataMerger() = default;
  virtual void MergeLocalWithData(const UserSettingsDTO& settingsFromCloud) = 0;
};

// What has changed here since the cloud's document was received.
class IChangeDetector {
 public:
  virtual ~IChangeDetector() = default;
  virtual bool AnyLocalChanges() = 0;
  // By dotted path: new values, and what is gone (each true).
  virtual void GetChanges(engine::Table& valuesToSet, engine::Table& valuesToUnset) = 0;
};

// Given by the game: what a new player starts with, and how older documents are brought up to date.
struct UserSettingsInitializationData {
  std::function<void(IUserSettings&)> defaultSettingsHandler;
  std::function<void(engine::Value& privateTable, engine::Value& publicTable)> versionConverter;
};

}  // namespace QuellarModules::UserSettings

namespace Quellar {

using namespace QuellarModules::UserSettings;

// Every record of the game, in one fixed order.
struct SettingsProvider {
  const engine::TypeEntry* type;
  const SettingsProviderAttribute* attribute;
};
namespace SettingsProviderUtilities {
std::vector<SettingsProvider> CollectClassesInAssembly();
}

// Keeps one live record for each key, stores them as two signed tables, and joins what the cloud brings.
class UserSettingsManager final : public IUserSettings,
                                  public ILocalDataCache,
                                  public ICloudDataCache,
                                  public IDataMerger,
                                  public IChangeDetector {
 public:
  static constexpr std::string_view PREFS_LOCAL_PRIVATE_USER_SETTINGS =
                                        "UserSettingsManagerLocalPrivateUserSettings",
                                    PREFS_LOCAL_PUBLIC_USER_SETTINGS =
                                        "UserSettingsManagerLocalPublicUserSettings",
                                    PREFS_CACHED_CLOUD_USER_SETTINGS =
                                        "UserSettingsManagerCachedCloudUserSettings",
                                    PREFS_SENT_USER_SETTINGS = "UserSettingsManagerSentUserSettings",
                                    DATA_VERSION_KEY = "_settingsVersion";
  static UserSettingsManager* Instance;  // the one made last; for commands

  UserSettingsManager(std::int32_t currentDataVersion, IFriendsCache& friendsCache,
                      IUserSettingsCloudSynchronizer& synchronizer, UserSettingsInitializationData data = {});
  ~UserSettingsManager() override;

  using IUserSettings::GetFriendSettings, IUserSettings::GetSettings, IUserSettings::GetSettingsFromRawData,
      IUserSettings::ResetSettings;
  std::map<std::string, IPersistableState<>*> GetAllSettings() override;
  void SaveLocalSettings() override;
  void SyncUserSettings() override;
  Step SyncUserSettingsAndWaitForFinish() override;
  void UserSettingsToHashTable(engine::Value& privateSettings, engine::Value& publicSettings) override;
  bool Restore(const std::string& userSettingsJson) override;
  bool Restore(const engine::Value& publicSettings, const engine::Value& privateSettings) override;

  engine::Value GetPrivateSettings() override { return TableOf(false); }
  engine::Value GetPublicSettings() override { return TableOf(true); }
  void SetPrivateSettings(const engine::Value& table) override { Fill(table, false); }
  void SetPublicSettings(const engine::Value& table) override { Fill(table, true); }
  void Save() override { SaveLocalSettings(); }

  bool HasCachedData() const override { return cloudSettings_.has_value(); }
  const std::optional<UserSettingsDTO>& Get() const override { return cloudSettings_; }
  // A record of the document that stands, or a friend's copy.
  template <class T>
  static T* Get() {
    return Instance->GetSettings<T>();
  }
  template <class T>
  static std::shared_ptr<T> GetFriend(const CloudUser& cloudUser) {
    return Instance->GetFriendSettings<T>(cloudUser);
  }
  void Set(std::optional<UserSettingsDTO> document) override;
  SaveMark RememberSent() override;

  void MergeLocalWithData(const UserSettingsDTO& settingsFromCloud) override;
  bool AnyLocalChanges() override;
  bool LocalSettingsModified() { return AnyLocalChanges(); }
  void GetChanges(engine::Table& valuesToSet, engine::Table& valuesToUnset) override;

  static std::int32_t GetDataVersionFromSettingsTable(const engine::Value& table);
  // Takes a text resource "TestSettings" for the stored document; the live records stay as they are.
  static void TryInjectTestSettingsIntoLocalStorage();

 private:
  struct Entry {
    SettingsProvider provider;
    Record live;
  };
  static engine::List UnansweredSaves();
  static engine::Value UnansweredSaveIn(const UserSettingsDTO& document);
  IPersistableState<>* GetSettings(const std::type_info& type) override;
  Record GetFriendSettings(const std::type_info& type, const CloudUser& user) override;
  void ResetSettings(const std::type_info& type) override;
  Record GetSettingsFromRawData(const std::type_info& type, const std::string& userSettingsJson) override;
  Record GetSettingsFromRawData(const std::type_info& type, const engine::Value& publicSettings,
                                const engine::Value& privateSettings) override;

  Entry* Find(const std::type_info& type);
  void LoadLocalSettings();
  engine::Value TableOf(bool isPublic) const;
  engine::Value Known(const engine::Value& table, bool isPublic) const;
  void Fill(const engine::Value& table, bool isPublic);

  const std::int32_t currentDataVersion_;
  IFriendsCache& friendsCache_;
  IUserSettingsCloudSynchronizer& userSettingsCloudSynchronizer_;
  UserSettingsInitializationData data_;
  std::vector<Entry> records_;
  std::optional<UserSettingsDTO> cloudSettings_;
  engine::ScopedToken synced_;
};

}  // namespace Quellar

// For the tools that show a document: what a field is about, and when to show it.
namespace QuellarModules::UserSettings::Attributes {

enum class VisibilityState : std::int32_t { Hidden = 0, Advanced = 1, Always = 2 };
struct CategoryAttribute {
  std::string field, name;
};
struct VisibilityAttribute {
  std::string field;
  VisibilityState visibilityState;
};
struct DescriptionAttribute {
  std::string field, description;
};

}  // namespace QuellarModules::UserSettings::Attributes
