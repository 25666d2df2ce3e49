/*
 * Loads the board's two shared assets, throwing when one is missing, and finds a rule's settings
 * by class among the listed components.
 */
#include "board/kernel/GameBoardSettings.h"

#include <fmt/format.h>

#include "engine/types/Types.h"

namespace DunmereGameBoard {

void GameBoardSettings::fields(engine::Fields& f) {
  f("numBoardLayers", numBoardLayers), f("mainBoardLayer", mainBoardLayer), f("components", components);
}

TYPE(GameBoardSettings)

void GameBoardSettings::loaded(const std::string&) {
  // Null entries go first, because the loop below and Find dereference each component.
  std::erase(components, nullptr);
  for (const auto& c : components) c->loaded();
}

const void* GameBoardSettings::Find(const std::type_info& type) const {
  // The class must match exactly; a derived one is not found. The cast yields the address of the
  // complete object, which Get needs to turn the untyped pointer back into a T.
  for (const auto& c : components)
    if (typeid(*c) == type) return dynamic_cast<const void*>(c.get());
  return nullptr;
}

namespace BoardCoreAssets {

const PieceDefinitions& LoadPieceDefinitions() {
  constexpr const char* path = "GameBoard/PieceDefinitions";
  auto* definitions = engine::resources::load<PieceDefinitions>(path);
  if (!definitions)
    throw engine::Error(fmt::format("Unable to load PieceDefinitions asset in resource path '{}'", path));
  return *definitions;
}

const GameBoardSettings& LoadSettings() {
  auto* settings = engine::resources::load<GameBoardSettings>("EngineSettings");
  if (!settings) throw engine::Error("Unable to load the board's settings 'EngineSettings'");
  return *settings;
}

}  // namespace BoardCoreAssets
}  // namespace DunmereGameBoard
