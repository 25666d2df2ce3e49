#pragma once

#include <map>
#include <memory>
#include <string>
#include <typeinfo>
#include <vector>

#include "engine/core/Errors.h"
#include "engine/core/Event.h"
#include "engine/types/Value.h"
#include "foundation/fibers/Step.h"

namespace QuellarModules::UserSynchronization {
struct CloudUser;
}

// What a player owns and has reached: one document of typed records, kept on the device and in the cloud. A
// module that keeps state declares its record, reads it, changes it in memory and asks for a save:
//
//   struct PersistableState final : Quellar::IPersistableState<PersistableState> {
//     std::int32_t Progress = 0;
//     void fields(Fields& f) { f("progress", Progress); }
//     void MergeFromOther(const PersistableState& newest, const PersistableState* last) override;
//   };
//   TYPE(PersistableState, Quellar::SettingsProviderAttribute("userProgression", false))   // in the .cpp
//
//   userSettings->GetSettings<PersistableState>()->Progress = 7;
//   userSettings->SaveLocalSettings();
namespace Quellar {

using QuellarModules::UserSynchronization::CloudUser;

template <class T = void>
class IPersistableState;

// Every record, whatever its class.
template <>
class IPersistableState<void> {
 public:
  virtual ~IPersistableState() = default;
  virtual void MergeFromOtherRecord(const IPersistableState& newest, const IPersistableState* last) = 0;
};

// The record T itself derives from this.
template <class T>
class IPersistableState : public IPersistableState<> {
 public:
  // Called on the live record. `newest` came from the cloud just now, `last` the time before: null for none.
  virtual void MergeFromOther(const T& newest, const T* last) = 0;
  void MergeFromOtherRecord(const IPersistableState<>& newest, const IPersistableState<>* last) final {
    MergeFromOther(static_cast<const T&>(newest), static_cast<const T*>(last));
  }
};

// A record that must be merged before another one: MergeAfter<T>().
struct MergeDependency {
  const std::type_info* type;
  bool isPersistableState;
};
template <class T>
MergeDependency MergeAfter() {
  return {&typeid(T), std::is_base_of_v<IPersistableState<>, T>};
}

// On the TYPE line of a record: its key in the document, and whether friends may read it.
struct SettingsProviderAttribute {
  SettingsProviderAttribute(std::string key, bool isPublic,
                            std::vector<MergeDependency> mergeDependencies = {})
      : Name(std::move(key)), IsPublic(isPublic) {
    for (const MergeDependency& d : mergeDependencies) {
      if (!d.isPersistableState)
        throw engine::Error(
            "Merge dependency is not implementing IPersistableState! A merge dependency needs to implement "
            "the "
            "IPersistableState interface!");
      MergeDependencies.push_back(d.type);
    }
  }
  std::string Name;
  bool IsPublic;
  std::vector<const std::type_info*> MergeDependencies;
};

// Records keep their address for the life of the document: hold them as plain pointers. What a restore, a
// reset or a merge brings is written into them.
class IUserSettings {
 public:
  virtual ~IUserSettings() = default;

  engine::Event<> SettingsSynced;  // with the cloud
  engine::Event<> SettingsSaved;   // on the device

  virtual std::map<std::string, IPersistableState<>*> GetAllSettings() = 0;
  // Null, and an error line, for a class that is no record of the document.
  template <class T>
  T* GetSettings() {
    return static_cast<T*>(GetSettings(typeid(T)));
  }
  // A copy of a friend's public record; none when it is not known.
  template <class T>
  std::shared_ptr<T> GetFriendSettings(const CloudUser& user) {
    return std::static_pointer_cast<T>(GetFriendSettings(typeid(T), user));
  }
  virtual void SaveLocalSettings() = 0;
  virtual void SyncUserSettings() = 0;
  virtual Step SyncUserSettingsAndWaitForFinish() = 0;
  // Back to a new record; not saved.
  template <class T>
  void ResetSettings() {
    ResetSettings(typeid(T));
  }

  // --- the document as tables ---------------------------------------------------------------------------
  virtual void UserSettingsToHashTable(engine::Value& privateSettings, engine::Value& publicSettings) = 0;
  virtual bool Restore(const std::string& userSettingsJson) = 0;
  virtual bool Restore(const engine::Value& publicSettings, const engine::Value& privateSettings) = 0;
  // The record as these tables have it; the live ones stay as they are.
  template <class T>
  std::shared_ptr<T> GetSettingsFromRawData(const std::string& userSettingsJson) {
    return std::static_pointer_cast<T>(GetSettingsFromRawData(typeid(T), userSettingsJson));
  }
  template <class T>
  std::shared_ptr<T> GetSettingsFromRawData(const engine::Value& publicSettings,
                                            const engine::Value& privateSettings) {
    return std::static_pointer_cast<T>(GetSettingsFromRawData(typeid(T), publicSettings, privateSettings));
  }

 protected:
  using Record = std::shared_ptr<IPersistableState<>>;
  virtual IPersistableState<>* GetSettings(const std::type_info& type) = 0;
  virtual Record GetFriendSettings(const std::type_info& type, const CloudUser& user) = 0;
  virtual void ResetSettings(const std::type_info& type) = 0;
  virtual Record GetSettingsFromRawData(const std::type_info& type, const std::string& userSettingsJson) = 0;
  virtual Record GetSettingsFromRawData(const std::type_info& type, const engine::Value& publicSettings,
                                        const engine::Value& privateSettings) = 0;
};

}  // namespace Quellar

using Quellar::IUserSettings;

namespace Shared::UserSettings::Module {

// One record of the document, for modules that need no more of it.
template <class T>
class IUserSettingsGetter {
 public:
  virtual ~IUserSettingsGetter() = default;
  virtual T* Get() = 0;
  virtual std::shared_ptr<T> GetFriend(const Quellar::CloudUser& cloudUser) = 0;
};

template <class T>
class UserSettingsGetter final : public IUserSettingsGetter<T> {
 public:
  explicit UserSettingsGetter(IUserSettings* userSettings) : userSettings_(userSettings) {}
  T* Get() override { return userSettings_->GetSettings<T>(); }
  std::shared_ptr<T> GetFriend(const Quellar::CloudUser& cloudUser) override {
    return userSettings_->GetFriendSettings<T>(cloudUser);
  }

 private:
  IUserSettings* userSettings_;
};

class IUserSettingsGetterFactory {
 public:
  explicit IUserSettingsGetterFactory(IUserSettings* userSettings) : userSettings_(userSettings) {}
  template <class T>
  std::shared_ptr<IUserSettingsGetter<T>> GetUserSettings() const {
    return std::make_shared<UserSettingsGetter<T>>(userSettings_);
  }

 private:
  IUserSettings* userSettings_;
};
using UserSettingsGetterFactory = IUserSettingsGetterFactory;

}  // namespace Shared::UserSettings::Module

using Shared::UserSettings::Module::IUserSettingsGetter;
using Shared::UserSettings::Module::IUserSettingsGetterFactory;
using Shared::UserSettings::Module::UserSettingsGetterFactory;
