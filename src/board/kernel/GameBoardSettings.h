#pragma once

#include <memory>
#include <vector>

#include "board/kernel/GameBoardBase.h"
#include "engine/types/TypeName.h"

namespace DunmereGameBoard {

using namespace BoardEngine;

// One group of designers' values for a rule of the board; the rules take theirs by class.
class BoardSettings {
 public:
  virtual ~BoardSettings() = default;
  virtual void fields(engine::Fields&) {}
  virtual void loaded() {}
};

// All settings of the board, as the resource "EngineSettings" lists them.
class GameBoardSettings final : public IGameBoardSetupRepository, public engine::resources::IAfterLoad {
 public:
  void loaded(const std::string& file) override;
  void fields(engine::Fields& f);
  // The board itself always has its fixed layers.
  std::int32_t numBoardLayers = 5, mainBoardLayer = 2;
  std::vector<std::shared_ptr<BoardSettings>> components;

 private:
  const void* Find(const std::type_info& type) const override;
};

// A rule's settings; throws when the board has none of the class.
template <class T>
const T& SettingsOf(const GameBoardBase& board) {
  const T* settings = board.Setup.Get<T>();
  if (!settings) throw engine::Error("The board's settings lack " + engine::typeName(typeid(T)));
  return *settings;
}

// What every board needs, loaded once: piece definitions and settings. Throws when one is missing.
namespace BoardCoreAssets {
const PieceDefinitions& LoadPieceDefinitions();
const GameBoardSettings& LoadSettings();
}  // namespace BoardCoreAssets

}  // namespace DunmereGameBoard
