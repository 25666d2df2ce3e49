#pragma once

#include "engine/render/SpriteRenderer.h"
#include "play/stages/Interface.h"

namespace DunmereGameBoard {

class UnlockableArea;

// The cover over a locked area. What opens it flies into its slot; then it shrinks away.
class VisualUnlockableArea final : public Component {
 public:
  void fields(engine::Fields& f) override {
    f("scalePivot", scalePivot), f("goalPivot", goalPivot), f("goalSlot", goalSlot),
        f("goalCanvas", goalCanvas), f("flyingPieceScale", flyingPieceScale), f("surfaces", surfaces),
        f("openSound", openSound);
  }
  void Initialize(UnlockableArea& area, VisualCollectGoalsSystem& visualCollectGoalsSystem,
                  VisualBoard& visualBoard);
  void frame() override;
  void late() override;

  Ref<Place> scalePivot;  // as large as the area
  Ref<Place> goalPivot, goalCanvas;
  Ref<VisualGoalSlot> goalSlot;
  Vec3 flyingPieceScale{8, 8, 8};
  // Tiled or sliced pictures below the scaled pivot: they cover the area without being stretched. One whose
  // width or height was authored keeps it.
  std::vector<Ref<engine::SpriteRenderer>> surfaces;
  Asset<SoundEffectAsset> openSound;

 private:
  void ShowGoal(IGoalData& goal);
  void PieceCollected(const Piece* piece);
  float NextDelay(const Piece& piece);
  Step Fly(Ref<VisualAnimatingGoalPiece> flying, Vec3 from, float delay, IGoalData* goal);

  UnlockableArea* area_ = nullptr;
  IGoalData* goal_ = nullptr;  // shown from the first frame on: the pictures of goals are ready then
  Ref<VisualCollectGoalsSystem> visualCollectGoalsSystem_;
  Ref<VisualBoard> visualBoard_;
  std::vector<std::pair<std::int32_t, std::int32_t>> clusterIdCounter_;  // sent in this frame
  std::int32_t nonMatchableGoalsThisFrame_ = 0;
  FiberRunner fiberRunner_{FiberBucket::Manual};
  engine::ScopedToken collected_, added_;
};

// Covers the locked areas of a board, for which the board keeps its room.
class VisualUnlockableAreaSystem final : public VisualSystem, public IBoardRectModifier {
 public:
  void fields(engine::Fields& f) override { f("visualUnlockableArea", visualUnlockableArea); }
  void OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) override;
  void OnGameBoardLeaving(GameBoard&, VisualBoard&) override;
  void ModifyBoardRect(GameBoard& gameBoard, VisualBoard& visualBoard, Rect& rect) override;
  Asset<VisualUnlockableArea> visualUnlockableArea;

 private:
  std::vector<Ref<VisualUnlockableArea>> areas_;
};

}  // namespace DunmereGameBoard
