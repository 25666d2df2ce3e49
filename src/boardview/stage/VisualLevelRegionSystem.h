#pragma once

#include <optional>

#include "boardview/core/VisualSystem.h"
#include "boardview/stage/IBoardRootAlignerListener.h"
#include "foundation/fibers/Fiber.h"
#include "foundation/sound/SoundAsset.h"

namespace DunmereGameBoard {

class LevelRegionSystem;
class TileMesh;
class VisualBoardCamera;

// Darkens what lies outside the present room of a level and takes the view from one room to the next.
class VisualLevelRegionSystem final : public VisualSystem, public IBoardRootAlignerListener {
 public:
  void fields(engine::Fields& f) override { f("tileMesh", tileMesh), f("openSound", openSound); }
  void OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) override;
  void OnGameBoardLeaving(GameBoard&, VisualBoard&) override;
  void OnBoardRealigned() override;
  void frame() override {
    if (!cameraFiber_.IsTerminated()) cameraFiber_.Step();
    if (!shadeFiber_.IsTerminated()) shadeFiber_.Step();
  }
  void SetVisible(bool visible);

  Ref<TileMesh> tileMesh;
  Asset<SoundEffectAsset> openSound;  // of each room after the first

 private:
  void RebuildMask();
  void OnActiveRegionChanged();
  Step FallDark();

  GameBoard* gameBoard_ = nullptr;
  VisualBoard* visualBoard_ = nullptr;
  LevelRegionSystem* levelRegionSystem_ = nullptr;
  VisualBoardCamera* visualBoardCamera_ = nullptr;
  Fiber cameraFiber_, shadeFiber_;
  std::optional<float> darkness_;  // as authored
  engine::ScopedToken regionChanged_, revealStarts_, revealCompletes_;
};

}  // namespace DunmereGameBoard
