/*
 * Loads the tunable values at start and whenever a new document arrives. The controller takes the
 * stored document if it belongs to the running version code, else the packaged one, and decodes
 * one section for each config class. The finished map goes to the repository in one piece, which
 * then tells its listeners. The builder at the end wires these together and drops the stored
 * document if the previous session did not finish bootstrapping.
 */
#include "foundation/configuration/Configuration.h"

#include <fmt/format.h>

#include <charconv>

#include "engine/core/Errors.h"
#include "engine/resources/Resources.h"
#include "engine/types/TypeName.h"
#include "foundation/composition/Producer.h"
#include "foundation/device/SystemInfo.h"
#include "foundation/lifecycle/ApplicationLifeCycle.h"
#include "foundation/logging/Logger.h"
#include "foundation/prefs/LocalStorage.h"

namespace QuellarModules::Configuration {
namespace {

constexpr QuellarLogging::LogCategory LogCategory{"Configuration"};

struct ConfigurationVersion {
  std::int32_t Version = 0;
  void fields(Fields& f) { f("Version", Version); }
};
struct LastStoredBundleVersion {
  std::int32_t BundleVersion = 0;
  void fields(Fields& f) { f("BundleVersion", BundleVersion); }
};

// The last resort, so a failure here is thrown and not replaced by defaults: UpdateRepository
// calls it outside guarded().
engine::Value packagedConfiguration() {
  auto* text = engine::resources::load<engine::resources::TextAsset>("Configuration/configuration");
  engine::Value table = text ? JSON::MiniJsonExtensions::hashtableFromJson(text->text) : engine::Value();
  if (table.isNull())
    throw engine::InputOutputError("The packaged configuration is missing or is no JSON object");
  return table;
}

// Maps each section name to its config class. Attributes of other kinds make any_cast return null
// and are passed over; a name used twice throws, since one section can't be assigned to two
// classes.
std::map<std::string, const engine::TypeEntry*> Collect() {
  std::map<std::string, const engine::TypeEntry*> nameToTypes;
  for (const engine::TypeEntry* type : engine::types::withAttribute<ConfigProvider>())
    for (const std::any& a : type->attributes)
      if (auto* provider = std::any_cast<ConfigProvider>(&a);
          provider && !nameToTypes.emplace(provider->Name, type).second)
        throw engine::ArgumentError(
            fmt::format("Two config classes name the section \"{}\"", provider->Name));
  return nameToTypes;
}

// A value of the wrong kind costs its section, never the start of the game.
template <class F>
void guarded(const std::string& section, F read) {
  // Only engine::Error is turned into a log line; other exceptions pass through to the caller.
  try {
    read();
  } catch (const engine::Error& e) {
    engine::logError(
        fmt::format("Configuration \"{}\" can't be read, its defaults hold: {}", section, e.what()));
  }
}

}  // namespace

std::shared_ptr<const void> ConfigurationRepository::GetConfig(const std::type_info& type) const {
  auto found = typeMap_.find(type);
  return found == typeMap_.end() ? nullptr : found->second;
}

// The new map is in place before the event fires, so a listener that calls GetConfig gets the new
// instances. Holders of an earlier shared_ptr keep the old instance alive.
void ConfigurationRepository::Set(std::int32_t version, TypeMap typeMap) {
  version_ = version;
  typeMap_ = std::move(typeMap);
  ConfigurationUpdated();
}

// The document and the version code it was saved under, stored as two entries. Copies of
// PersistentConfiguration share one Entries through the shared_ptr.
struct PersistentConfiguration::Entries {
  std::shared_ptr<ILocalStorageObject<engine::Value>> raw =
      SignedStorageObject<engine::Value>("Configuration", "PersistentConfiguration");
  std::shared_ptr<ILocalStorageObject<LastStoredBundleVersion>> bundleVersion =
      SignedStorageObject<LastStoredBundleVersion>("Configuration", "LastStoredBundleVersion");
};

PersistentConfiguration::PersistentConfiguration(const ISystemInfo* systemInfo)
    : entries_(std::make_shared<Entries>()), systemInfo_(systemInfo) {}

// The whole text must be a number that fits: "120" gives 120, while "120b", an empty text or an
// overflowing one throws.
std::int32_t PersistentConfiguration::VersionCode() const {
  std::string text = systemInfo_->GetVersionCode();
  std::int32_t code = 0;
  auto [end, fault] = std::from_chars(text.data(), text.data() + text.size(), code);
  if (fault != std::errc() || end != text.data() + text.size())
    throw engine::FormatError(fmt::format("The version code \"{}\" is no whole number", text));
  return code;
}

bool PersistentConfiguration::Exists() const {
  // Read first, so a malformed version code throws even when nothing is stored. A document saved
  // under 41 no longer counts once the game reports 42.
  std::int32_t code = VersionCode();
  return entries_->bundleVersion->Exists() && entries_->bundleVersion->Load().BundleVersion == code;
}

engine::Value PersistentConfiguration::Get() const {
  return entries_->raw->Load();
}

void PersistentConfiguration::Save(const engine::Value& raw) {
  // The version code is worked out before anything is written, so if it throws, both entries stay
  // as they were. The entry that makes the document count is written last.
  LastStoredBundleVersion version{VersionCode()};
  entries_->raw->Save(raw);
  entries_->bundleVersion->Save(version);
}

void PersistentConfiguration::Reset() {
  entries_->raw->Delete();
  entries_->bundleVersion->Delete();
}

// The set of config classes is gathered once here, so a section name used twice already throws on
// construction.
ConfigurationUpdateController::ConfigurationUpdateController(ConfigurationRepository* repository,
                                                             PersistentConfiguration persistentConfiguration)
    : repository_(repository),
      persistentConfiguration_(std::move(persistentConfiguration)),
      nameToTypes_(Collect()) {}

void ConfigurationUpdateController::UpdateRepository() {
  engine::Value document =
      persistentConfiguration_.Exists() ? persistentConfiguration_.Get() : engine::Value();
  // Covers both cases: nothing stored for this version, and a stored value that turns out to be no
  // table.
  if (!document.isTable()) document = packagedConfiguration();
  ConfigurationVersion version;
  // Guarded on its own, so an unreadable version does not cost the sections.
  guarded("Version", [&] { JsonSerializer::ApplyHashtableToObject(version, document); });
  ConfigurationRepository::TypeMap typeMap;
  for (const auto& [name, type] : nameToTypes_) {
    const engine::ValueType& record = type->record();
    std::shared_ptr<void> config;
    // `config` is assigned only once decoding has returned, so a section that fails halfway leaves
    // it null and no half-read instance gets into the map.
    if (const engine::Value& section = document[name]; section.isTable())
      guarded(name, [&] { config = JsonSerializer::DecodeRecord(record, section); });
    // A missing, non-table or failed section ends here with a null `config`, and the class gets a
    // fresh instance instead. Each collected class therefore has an entry in the map.
    typeMap[*type->info] = config ? config : record.make();
  }
  repository_->Set(version.Version, std::move(typeMap));
}

// Saves first and then takes the ordinary path, so the document is read back from storage just as
// at the next start.
void ConfigurationUpdateController::UpdateRepository(const engine::Value& rawConfiguration) {
  persistentConfiguration_.Save(rawConfiguration);
  UpdateRepository();
}

void ConfigurationUpdateController::ResetRepository() {
  persistentConfiguration_.Reset();
  UpdateRepository();
}

// The manager and the repository members are the same object under two interfaces. The shared_ptr
// owns it; the factory and the controller hold plain pointers to it and rely on it staying alive.
struct ConfigurationSystem {
  std::unique_ptr<IConfigurationGetterFactory> configurationGetterFactory;
  std::shared_ptr<IConfigurationManager> configurationManager;
  IConfigurationRepository* configurationRepository;
  std::unique_ptr<IConfigurationUpdateController> configurationUpdateController;
};

struct ConfigurationSystemBuilder {
  static ConfigurationSystem Build(ISystemInfo* systemInfo,
                                   Foundation::IApplicationLifeCycleEvents* applicationLifeCycleEvents) {
    auto repository = std::make_shared<ConfigurationRepository>();
    auto controller = std::make_unique<ConfigurationUpdateController>(repository.get(),
                                                                      PersistentConfiguration(systemInfo));
    controller->UpdateRepository();
    // A document with which the game did not come up may be the reason.
    if (!applicationLifeCycleEvents->DidCompleteBootstrappingPreviousSession()) {
      QuellarLogging::Log::Info(LogCategory,
                                [] { return std::string("Deleting problematic configuration..."); });
      // Fills the repository a second time, now from the packaged document, before the builder
      // hands out any service.
      controller->ResetRepository();
    }
    return {std::make_unique<IConfigurationGetterFactory>(repository.get()), repository, repository.get(),
            std::move(controller)};
  }
};
BUILDER(ConfigurationSystemBuilder)

}  // namespace QuellarModules::Configuration
