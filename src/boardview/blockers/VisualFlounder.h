/*
 * Splits the work between a component that fits and animates one figure and a system that decides
 * when it moves. AdjustVisuals sets the direction that GetCollectionAnimation later reads. The
 * system holds pointers to the board and its visuals between OnGameBoardChange and
 * OnGameBoardLeaving, and uses them when a piece is removed.
 */
#pragma once

#include "boardview/core/VisualSystem.h"
#include "boardview/shapes/SkeletalExtensions.h"

namespace DunmereGameBoard {

// Fits the one figure to a flounder of any size, lying or standing.
class VisualFlounder final : public VisualComponent {
 public:
  void fields(engine::Fields& f) override {
    f("skeletonAnimation", skeletonAnimation), f("xScaleMultiplier", xScaleMultiplier),
        f("yScaleMultiplier", yScaleMultiplier);
    f("horizontalCollectionAnimation", horizontalCollectionAnimation),
        f("verticalCollectionAnimation", verticalCollectionAnimation);
    f("idleAnimation", idleAnimation), f("hitAnimation", hitAnimation);
  }
  void OnInitialized() override;
  // Takes the size in cells. It sets the position, turn and scale outright, so calling it again
  // doesn't add up.
  void AdjustVisuals(Coord size);
  void AnimateHit();
  Place* SkeletonTransform() const { return skeletonAnimation->place(); }
  // Follows the size last given to AdjustVisuals; before that it is the horizontal one.
  const std::string& GetCollectionAnimation() const {
    return isHorizontal_ ? horizontalCollectionAnimation : verticalCollectionAnimation;
  }

  Ref<engine::SkeletalRenderer> skeletonAnimation;
  float xScaleMultiplier = 0.165f, yScaleMultiplier = 0.25f;  // for each cell of its length and width
  std::string horizontalCollectionAnimation, verticalCollectionAnimation, idleAnimation, hitAnimation;

 private:
  bool isHorizontal_ = true;
};

// Lets flounders wriggle when something above them goes, each only once in a while.
class VisualFlounderSystem final : public VisualSystem {
 public:
  void fields(engine::Fields& f) override { f("animationCooldown", animationCooldown); }
  void OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) override;
  void OnGameBoardLeaving(GameBoard& gameBoard, VisualBoard& visualBoard) override;
  void frame() override { UpdateAnimatingFlounderCooldowns(); }
  // Counted from the start of a wriggle, not from its end.
  float animationCooldown = 1;  // seconds

 private:
  struct AnimatingFlounder {
    // Within the list this is compared but never followed, so the entry of a flounder that has
    // gone simply runs out.
    const Piece* FlounderPiece;
    float CooldownTimeLeft;
  };
  void UpdateAnimatingFlounderCooldowns();
  void OnPieceRemoved(const Piece& piece);
  Piece* GetFlounderPieceAtCells(const ICellOccupancy& occupancy) const;
  bool IsFlounderBeingAnimated(const Piece* flounder) const;
  void AnimateFlounderHit(const Piece* flounder);

  std::vector<AnimatingFlounder> floundersBeingAnimated_;
  // Not owned. Both are set before the removal callback that reads them is added.
  GameBoard* gameBoard_ = nullptr;
  VisualBoard* visualBoard_ = nullptr;
  engine::ScopedToken removed_;
};

}  // namespace DunmereGameBoard
