#pragma once

#include <map>
#include <memory>
#include <string>
#include <typeindex>

#include "engine/core/Event.h"
#include "engine/types/Types.h"
#include "engine/types/Value.h"

class ISystemInfo;

// Values that can be tuned while the game is out: one document with a section for each config class, packaged
// with the game and replaced as a whole by a newer one that was received.
namespace QuellarModules::Configuration {

// On a TYPE line: the class is read from this section, or keeps its defaults when there is none.
struct ConfigProvider {
  std::string Name;
};

class IConfigurationRepositoryGetter {
 public:
  virtual ~IConfigurationRepositoryGetter() = default;
  virtual std::shared_ptr<const void> GetConfig(
      const std::type_info& type) const = 0;  // none for no config class
};

// Always gives the present instance, whatever has been received since.
template <class T>
class IConfigGetter {
 public:
  explicit IConfigGetter(const IConfigurationRepositoryGetter* repository) : repository_(repository) {}
  std::shared_ptr<const T> Get() const {
    return std::static_pointer_cast<const T>(repository_->GetConfig(typeid(T)));
  }

 private:
  const IConfigurationRepositoryGetter* repository_;
};

class IConfigurationGetterFactory {
 public:
  explicit IConfigurationGetterFactory(const IConfigurationRepositoryGetter* repository)
      : repository_(repository) {}
  template <class T>
  IConfigGetter<T> GetConfiguration() const {
    return IConfigGetter<T>(repository_);
  }

 private:
  const IConfigurationRepositoryGetter* repository_;
};

class IConfigurationRepository {
 public:
  virtual ~IConfigurationRepository() = default;
  virtual std::int32_t GetVersion() const = 0;
  engine::Event<> ConfigurationUpdated;
};

class IConfigurationUpdateController {
 public:
  virtual ~IConfigurationUpdateController() = default;
  virtual void UpdateRepository() = 0;
  virtual void UpdateRepository(const engine::Value& rawConfiguration) = 0;  // one just received; it is kept
  virtual void ResetRepository() = 0;                                        // back to the packaged one
};

// Both in one, for modules that read a section and hear of a new document. Whoever only reads takes a getter.
class IConfigurationManager : public IConfigurationRepository, public IConfigurationRepositoryGetter {
 public:
  using IConfigurationRepositoryGetter::GetConfig;
  template <class T>
  std::shared_ptr<const T> GetConfig() const {
    return IConfigGetter<T>(this).Get();
  }
};

// One instance of every config class, from one document.
class ConfigurationRepository final : public IConfigurationManager {
 public:
  using TypeMap = std::map<std::type_index, std::shared_ptr<const void>>;
  std::int32_t GetVersion() const override { return version_; }
  std::shared_ptr<const void> GetConfig(const std::type_info& type) const override;
  void Set(std::int32_t version, TypeMap typeMap);

 private:
  std::int32_t version_ = 0;
  TypeMap typeMap_;
};

// The last document received. It counts only for the version of the game that received it.
class PersistentConfiguration {
 public:
  explicit PersistentConfiguration(const ISystemInfo* systemInfo);
  bool Exists() const;
  engine::Value Get() const;  // null when it was lost or changed from outside
  void Save(const engine::Value& raw);
  void Reset();

 private:
  struct Entries;
  std::int32_t VersionCode() const;
  std::shared_ptr<Entries> entries_;
  const ISystemInfo* systemInfo_;
};

class ConfigurationUpdateController final : public IConfigurationUpdateController {
 public:
  ConfigurationUpdateController(ConfigurationRepository* repository,
                                PersistentConfiguration persistentConfiguration);
  void UpdateRepository() override;
  void UpdateRepository(const engine::Value& rawConfiguration) override;
  void ResetRepository() override;

 private:
  ConfigurationRepository* repository_;
  PersistentConfiguration persistentConfiguration_;
  std::map<std::string, const engine::TypeEntry*> nameToTypes_;
};

}  // namespace QuellarModules::Configuration

using QuellarModules::Configuration::ConfigProvider;
using QuellarModules::Configuration::IConfigGetter;
using QuellarModules::Configuration::IConfigurationGetterFactory;
using QuellarModules::Configuration::IConfigurationManager;
