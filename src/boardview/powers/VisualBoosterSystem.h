#pragma once

#include <map>
#include <typeindex>

#include "board/kernel/AttackSystem.h"
#include "board/rules/Goals.h"
#include "boardview/powers/VisualBoosters.h"

namespace DunmereGameBoard {

class VisualCollectGoalsSystem;

// Shows each booster at work, and lets the pieces that it blows away fall off the board.
class VisualBoosterSystem final : public VisualSystem {
 public:
  void fields(engine::Fields& f) override { f("boosterEffects", boosterEffects); }
  void OnGameBoardChange(GameBoard& newGameBoard, VisualBoard& newVisualBoard) override;
  std::vector<Asset<IVisualBooster>> boosterEffects;  // the last one for a booster counts

 private:
  void BoosterStarted(const IBoosterLogic& booster, Coord target,
                      const std::shared_ptr<IBoosterStateData>& stateData);
  void PieceHit(const HitInfo& hit);

  VisualBoard* visualBoard_ = nullptr;
  std::map<std::type_index, const IVisualBooster*> visualBoosters_;
  const IGoalsTracker* goalsTracker_ = nullptr;
  const VisualCollectGoalsSystem* collectGoalsSystem_ = nullptr;
  const BoosterSettings* settings_ = nullptr;
  engine::ScopedToken started_, hit_;
};

// A piece that was blown away: once its board lets go of it, it falls out of the picture.
class BoosterPieceFallOffBoardAnimation final : public Component, public IVisualPieceDestructionHandler {
 public:
  void DoDestroy() override;
  void destroyed() override;
  Vec3 Velocity, Gravity{0, -15, 0};

 private:
  Step Fall();
  std::shared_ptr<Fiber> animationFiber_;
};

}  // namespace DunmereGameBoard
