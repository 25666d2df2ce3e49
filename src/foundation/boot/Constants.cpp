/*
 * Fills the named constants from an optional secrets file at start-up and serves them by name.
 * ReadSecrets writes through the pointers that each ConstantsType class lists, so the fields
 * themselves change. ConstantsProvider copies the texts instead, so a class must be added to it
 * after the secrets are read.
 */
#include "foundation/boot/Constants.h"

#include <fmt/format.h>

#include <algorithm>
#include <filesystem>

#include "engine/core/App.h"
#include "engine/core/Environment.h"
#include "engine/core/Errors.h"
#include "engine/resources/Resources.h"
#include "engine/types/JsonText.h"

TYPE(Constants, QuellarModules::Foundation::ConstantsType{&Constants::All})

Constants::Named Constants::All() {
  // Each entry of the list becomes a pair such as {"GAME_ID", &GAME_ID}, so a new constant needs
  // no line here.
  return {
#define DUNMERE_CONSTANT(name, value) {#name, &name},
      DUNMERE_CONSTANTS(DUNMERE_CONSTANT)
#undef DUNMERE_CONSTANT
  };
}

void Constants::ReadSecrets(const std::string& file) {
  if (!std::filesystem::exists(file)) return;
  engine::Value secrets;
  // Nothing has been assigned yet, so a file that cannot be parsed leaves all constants as they
  // were.
  try {
    secrets = engine::readJson(engine::resources::readFile(file), file);
    if (!secrets.isTable()) throw engine::FormatError(file + ": a table of names and texts is wanted");
  } catch (const engine::Error& e) {
    return engine::logError(e.what());
  }
  Named all;
  for (const engine::TypeEntry* type :
       engine::types::withAttribute<QuellarModules::Foundation::ConstantsType>())
    for (const auto& constant : type->attribute<QuellarModules::Foundation::ConstantsType>()->constants())
      all.push_back(constant);
  for (const auto& [name, value] : *secrets.asTable()) {
    auto found =
        std::find_if(all.begin(), all.end(), [&name = name](const auto& c) { return c.first == name; });
    if (found == all.end() || !value.isText())
      engine::logWarning(fmt::format("{}: \"{}\" is no constant with a text", file, name));
    else
      *found->second = *value.asText();
  }
}

namespace {
// Beside the game's content, which a checkout has below its build folder.
void readSecrets() {
  std::filesystem::path home =
      (std::filesystem::absolute(engine::resources::folder()) / "..").lexically_normal();
  // With content in /repo/build/assets, home is "/repo/build/"; because of the closing slash its
  // parent_path() is "/repo/build", and two steps up give "/repo". With content in
  // /opt/game/assets, home stays "/opt/game/".
  if (home.parent_path().filename() == "build") home = home.parent_path().parent_path();
  Constants::ReadSecrets((home / "secrets.json").string());
}
LOAD_HOOK(Start, 0, readSecrets)
}  // namespace

namespace QuellarModules::Foundation {

// A name that is already there throws, so adding one class twice fails too.
void ConstantsProvider::AddConstantRepository(const ConstantsType& type) {
  for (const auto& [name, value] : type.constants())
    if (!constantsDictionary_.emplace(name, *value).second)
      throw engine::ArgumentError(fmt::format("There are two constants named {}", name));
}

const std::string& ConstantsProvider::GetConstantValue(std::string_view constantName) const {
  if (constantsDictionary_.empty())
    throw engine::Error(
        "No constant providers registered. Make sure to invoke method "
        "ConstantsProvider.AddConstantRepository to add at "
        "least one constants type!");
  auto found = constantsDictionary_.find(constantName);
  if (found == constantsDictionary_.end())
    throw engine::Error(fmt::format("Could not find a constant with name {}", constantName));
  return found->second;
}

}  // namespace QuellarModules::Foundation
