#pragma once

#include "boardview/core/BoardEffect.h"
#include "boardview/core/VisualSystem.h"
#include "boardview/goals/VisualCollectGoalPool.h"
#include "foundation/sound/SoundAsset.h"

namespace DunmereGameBoard {

// Where flying pieces go.
class ICollectGoalPanel {
 public:
  virtual void TransferFlyingPieceToPanelLayer(Place* flyingPiece, IGoalData* goalData, bool scaleToOne) = 0;
  virtual Vec3 GetFinalPosition(IGoalData* goal) = 0;
  virtual Vec3 GetGoalIconSize(IGoalData* goal) = 0;
  virtual void UpdateGoalNumber(IGoalData* goal, std::int32_t amountCollected) = 0;

 protected:
  ~ICollectGoalPanel() = default;
};

class IVisualGoalCustomizer {
 public:
  virtual void Customize(VisualGoalPiece* visualGoalPiece) = 0;

 protected:
  ~IVisualGoalCustomizer() = default;
};

// Sends a copy of every collected piece into the panel; the panel counts down when it arrives.
class VisualCollectGoalsSystem final : public VisualSystem {
 public:
  void fields(engine::Fields& f) override {
    f("startCollect", startCollect), f("endCollect", endCollect), f("endCollectNext", endCollectNext),
        f("database", database), f("delayPerClusterPiece", delayPerClusterPiece),
        f("leaveEffect", leaveEffect), f("arrivalEffect", arrivalEffect);
  }
  void OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) override;
  void frame() override { flights_.Step(); }
  void late() override {
    flightsOfCluster_.clear();
    nonMatchableGoalsThisFrame_ = 0;
  }
  void InjectCollectGoalPanel(ICollectGoalPanel* newCollectGoalPanel);
  const ICollectGoalPanel* CollectGoalPanel() const { return panel_; }
  VisualGoalPiece* CreateGoalPiece(std::string_view pieceId) {
    return pool_ ? pool_->AcquireGoalPiece(pieceId) : nullptr;
  }
  // For whoever shows a goal of its own; none when such pieces don't fly.
  VisualAnimatingGoalPiece* AcquireAnimatingGoalPiece(std::string_view pieceId) {
    return pool_ ? pool_->AcquireAnimatingGoalPiece(pieceId) : nullptr;
  }
  void ReleaseGoalPiece(VisualGoalPiece* piece) { pool_->ReleaseGoalPiece(piece); }
  bool HasAnimatingGoalPiece(const Piece* piece) const {
    return piece && pool_ && pool_->HasAnimatingGoalPiece(piece->Definition().id);
  }
  bool AnyGoalsAnimating() const { return !flights_.IsDone(); }
  engine::Event<VisualAnimatingGoalPiece&, VisualPiece&> AnimatingGoalPieceInitialized;

  Asset<SoundEffectAsset> startCollect, endCollect;
  std::vector<Asset<SoundEffectAsset>>
      endCollectNext;  // for those that arrive soon after another: they climb
  Asset<VisualGoalsPrefabDatabase> database;
  Asset<BoardEffect> leaveEffect, arrivalEffect;  // where a matched piece was, and in the panel
  float delayPerClusterPiece = 0;

 private:
  void PlayArrival();
  void ShowArrival(const VisualAnimatingGoalPiece& piece);
  void PieceCollected(IGoalData* goalData, Piece* piece);
  Step Fly(VisualAnimatingGoalPiece* flying, Vec3 from, Vec3 to, Vec2 size, float delay, VisualGoalInfo info);

  GameBoard* gameBoard_ = nullptr;
  VisualBoard* visualBoard_ = nullptr;
  std::unique_ptr<VisualCollectGoalPool> pool_;
  ICollectGoalPanel* panel_ = nullptr;
  std::vector<std::pair<std::int32_t, std::int32_t>> flightsOfCluster_;  // in this frame
  std::int32_t nonMatchableGoalsThisFrame_ = 0;
  std::size_t arrivals_ = 0;  // one soon after the other
  double lastArrival_ = -1;
  engine::ScopedToken collected_, added_;
  FiberRunner flights_{FiberBucket::Manual};
};

}  // namespace DunmereGameBoard
