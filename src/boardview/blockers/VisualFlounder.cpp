/*
 * Stretches one skeleton over a piece of any size and makes it react when a piece over it is
 * removed. The system hears of each removal, looks for a flounder under the cells the piece
 * covered, and has its visual play the hit. A list of running cooldowns, counted down each frame,
 * holds back repeats.
 */
#include "boardview/blockers/VisualFlounder.h"

#include <algorithm>

#include "board/blockers/Flounder.h"
#include "board/kernel/MultiCell.h"
#include "boardview/core/VisualBoard.h"

namespace DunmereGameBoard {

TYPE(VisualFlounder)
TYPE(VisualFlounderSystem)

void VisualFlounder::OnInitialized() {
  AdjustVisuals(Piece().States.GetState<DynamicMultiCellState>()->CalculateSize());
  SkeletalAnimationExtensions::PlayAnimation(*skeletonAnimation, 0, idleAnimation, true);
}

// Length always runs along the figure's own x, and the turn comes on top. A size of 2 by 4 gives
// the centre (0.5, 1.5), a turn of -90 and, with the default multipliers, scales of 0.66 and 0.5.
// A square counts as horizontal.
void VisualFlounder::AdjustVisuals(Coord size) {
  isHorizontal_ = size.x >= size.y;
  const Vec2 cells = size.ToVector2();
  Place* figure = SkeletonTransform();
  figure->setPosition({(cells.x - 1) / 2, (cells.y - 1) / 2, 0});
  figure->setEuler({0, 0, isHorizontal_ ? 0.0f : -90.0f});
  figure->setScale(
      {xScaleMultiplier * std::max(cells.x, cells.y), yScaleMultiplier * std::min(cells.x, cells.y), 1});
}

void VisualFlounder::AnimateHit() {
  SkeletalAnimationExtensions::PlayAnimation(*skeletonAnimation, 0, hitAnimation, false);
  SkeletalAnimationExtensions::AddAnimationInQueue(*skeletonAnimation, 0, idleAnimation, true);
}

void VisualFlounderSystem::OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) {
  gameBoard_ = &gameBoard;
  visualBoard_ = &visualBoard;
  removed_ = gameBoard.Pieces.PieceRemoved.add([this](Piece* piece) { OnPieceRemoved(*piece); });
}

void VisualFlounderSystem::OnGameBoardLeaving(GameBoard&, VisualBoard&) {
  removed_.remove();
  // The entries point to pieces of the board that leaves.
  floundersBeingAnimated_.clear();
}

void VisualFlounderSystem::UpdateAnimatingFlounderCooldowns() {
  std::erase_if(floundersBeingAnimated_, [](AnimatingFlounder& flounder) {
    // Counts down and tests in one go: a cooldown of 1 at 0.25 seconds a frame ends on the fourth
    // frame.
    return (flounder.CooldownTimeLeft -= engine::environment().delta) <= 0;
  });
}

void VisualFlounderSystem::OnPieceRemoved(const Piece& piece) {
  if (piece.Definition().boardLayer != BoardLayers::Main || !piece.CellOccupancy()) return;
  const Piece* flounder = GetFlounderPieceAtCells(*piece.CellOccupancy());
  if (!flounder || IsFlounderBeingAnimated(flounder)) return;
  // Listed before it moves, so three pieces removed above it together cause one wriggle.
  floundersBeingAnimated_.push_back({flounder, animationCooldown});
  AnimateFlounderHit(flounder);
}

// Tries each cell the piece covered, counted from its primary cell, and stops at the first
// flounder. Without a primary cell there is none.
Piece* VisualFlounderSystem::GetFlounderPieceAtCells(const ICellOccupancy& occupancy) const {
  const Cell* primary = occupancy.GetPrimaryCell();
  if (!primary) return nullptr;
  for (Coord offset : occupancy.IterateCoords()) {
    Piece* lowest = gameBoard_->Pieces.GetPieceAt(primary->coord + offset, 0, OnlyEnabledCells);
    if (lowest && lowest->Definition().HasComponent<Flounder>()) return lowest;
  }
  return nullptr;
}

bool VisualFlounderSystem::IsFlounderBeingAnimated(const Piece* flounder) const {
  return std::ranges::find(floundersBeingAnimated_, flounder, &AnimatingFlounder::FlounderPiece) !=
         floundersBeingAnimated_.end();
}

void VisualFlounderSystem::AnimateFlounderHit(const Piece* flounder) {
  VisualPiece* visual = visualBoard_->GetVisualPiece(flounder);
  if (auto* figure = visual ? visual->object()->get<VisualFlounder>() : nullptr) figure->AnimateHit();
}

}  // namespace DunmereGameBoard
