#pragma once

#include "board/rules/Goals.h"
#include "boardview/core/VisualSystem.h"
#include "boardview/effects/BoardParticleEffect.h"
#include "boardview/shapes/SkeletalExtensions.h"

namespace DunmereGameBoard {

// Oyster: gives something up each time it is hit, and closes when nobody wants more.
class VisualEndlessCollector final : public VisualComponent {
 public:
  void fields(engine::Fields& f) override {
    f("hitEffectPrefab", hitEffectPrefab), f("skeletal", skeletal), f("idle", idle);
    f("hitOnLeftSide", hitOnLeftSide), f("hitOnRightSide", hitOnRightSide), f("closed", closed);
  }
  void OnInitialized() override;
  void PlayIdleAnimationWithRandomStartTime();
  void PlayHitAnimation();
  bool IsPlayingHitAnimation() const;
  void PlayCloseAnimation();

  Asset<BoardParticleEffect> hitEffectPrefab;
  Ref<engine::SkeletalRenderer> skeletal;
  std::string idle, hitOnLeftSide, hitOnRightSide, closed;

 private:
  const std::string& GetHitAnimationNameToPlay() const;
  void OnGoalPieceChanged(const IGoalData& goal, const DunmereGameBoard::Piece* piece);
  void PieceOnWasHit(const HitInfo& hit);
  void SpawnHitEffect(const HitInfo& hit);
  IGoalsTracker* goalsTracker_ = nullptr;
  bool wasGoalComplete_ = false;
};

// Closes all collectors of the board together, once their goal is reached and every hit has been shown.
class VisualEndlessCollectorSystem final : public VisualSystem {
 public:
  void OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) override;
  void OnGameBoardLeaving(GameBoard& gameBoard, VisualBoard& visualBoard) override;
  static const PieceDefinition* GetPieceDefinition(const GameBoard& gameBoard);  // none: the board has none

 private:
  void OnGoalPieceChanged(const IGoalData& goal, const Piece* piece);
  Step CloseAllPieces();
  static Step WaitForVisualsToBeDoneAnimating(std::vector<Ref<VisualEndlessCollector>> collectors);

  FiberRunner fiberRunner_{FiberBucket::Update};
  VisualBoard* visualBoard_ = nullptr;
  const PieceDefinition* endlessCollectorDefinition_ = nullptr;
  bool wasGoalComplete_ = false;
  engine::ScopedToken added_, collected_;
};

}  // namespace DunmereGameBoard
