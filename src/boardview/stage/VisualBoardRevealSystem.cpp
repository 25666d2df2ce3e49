/*
 * Shrinks the pieces to nothing and later lets them grow back, either in a wave spreading from the
 * bottom row's middle or all at once. HidePieces fills piecesToReveal_, and RevelPieces empties
 * it, so hiding has to come first for there to be a wave. Each piece grows in a fiber of its own
 * in animationRunner_, while the calling Step keeps the overall order: hooks, pieces, camera pan,
 * completion. Listeners learn of the start and end through events.
 */
#include "boardview/stage/VisualBoardRevealSystem.h"

#include <algorithm>
#include <cmath>

#include "board/areas/LevelRegions.h"
#include "board/areas/ScrollingBoard.h"
#include "boardview/core/VisualBoard.h"
#include "boardview/core/VisualPiece.h"
#include "boardview/stage/VisualBoardCamera.h"
#include "foundation/fibers/FiberAnimation.h"
#include "foundation/fibers/FiberHelper.h"

namespace DunmereGameBoard {

TYPE(VisualBoardRevealSettings)
TYPE(VisualBoardRevealSystem)

void VisualBoardRevealSystem::OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) {
  gameBoard_ = &gameBoard;
  visualBoard_ = &visualBoard;
  settings_ = object()->get<VisualBoardRevealSettings>();
  regionSystem_ = gameBoard.GetSystem<LevelRegionSystem>();
  // Each board counts as not yet revealed, which OnBoardRealigned of the region system asks about.
  hasRevealed_ = false;
  CentreOnWindow();
}

// A board that scrolls is larger than its window, and so is a level of several rooms.
void VisualBoardRevealSystem::CentreOnWindow() {
  auto* camera = object()->get<VisualBoardCamera>();
  auto* scrolling = gameBoard_->GetSystem<ScrollingBoardSystem>();
  if (camera && scrolling) camera->CentreViewOnPoint(scrolling->ScrollAreaCentre().xy());
  // The later call wins where both apply, since the offset is measured anew from where the first
  // one left the board.
  if (camera && HasRegions()) camera->CentreViewOnPoint(regionSystem_->LastRegion()->GetRegionCentre());
}

// Covers both a board without the region system and one whose system has no regions; callers test
// this before they ask for the last or active region.
bool VisualBoardRevealSystem::HasRegions() const {
  return regionSystem_ && regionSystem_->NumRegions() > 0;
}

Step VisualBoardRevealSystem::PanToActiveRegion() {
  co_yield Fiber::Wait(DelayBeforeRegionsPan);
  // The pan lasts longer with more rooms: three take 3 * 0.8 = 2.4 seconds, after the wait.
  if (auto* camera = object()->get<VisualBoardCamera>())
    co_yield camera->PanViewToPoint(regionSystem_->ActiveRegion()->GetRegionCentre(),
                                    static_cast<float>(regionSystem_->NumRegions()) * 0.8f);
}

Step VisualBoardRevealSystem::RevelRegionsOnly(float) {
  if (HasRegions()) {
    OnRevealStart();
    if (auto* camera = object()->get<VisualBoardCamera>())
      camera->CentreViewOnPoint(regionSystem_->LastRegion()->GetRegionCentre());
    co_yield Fiber::Wait(0.3f);
    co_yield PanToActiveRegion();
    OnRevealComplete();
  }
  hasRevealed_ = true;
}

void VisualBoardRevealSystem::InstantReveal(VisualPiece* piece) {
  piece->place()->setScale(1);
}

void VisualBoardRevealSystem::HidePieces() {
  OnRevealStart();
  for (Piece* piece : gameBoard_->Pieces.IteratePieces(AllCells)) {
    VisualPiece* visual = visualBoard_->GetVisualPiece(piece);
    // Pieces without a visual or a cell, and those marked with IVisualPieceDontReveal, keep their
    // scale and stay out of the wave.
    if (!visual || !piece->GetCell() || visual->object()->get<IVisualPieceDontReveal>()) continue;
    for (auto* animator : visual->object()->getAllBelow<IVisualPieceRevealAnimator>()) animator->HidePiece();
    visual->place()->setScale(0);
    Coord at = piece->GetCell()->coord;
    minX_ = std::min(minX_, at.x);
    maxX_ = std::max(maxX_, at.x);
    // The coordinate is stored now, so the wave follows the places the pieces had when hidden.
    piecesToReveal_.push_back({visual, at});
  }
}

Step VisualBoardRevealSystem::RevelPieces(float speedModifier, bool ignoreCenterOnPoint) {
  // The Step pauses several times, and this object may be destroyed meanwhile; the reference lets
  // it notice before it touches members again.
  Ref<VisualBoardRevealSystem> self = this;
  // Input is given back at the end only if it was taken here, so a board locked by someone else
  // stays locked.
  bool interactable = gameBoard_->Input.IsBoardInteractable();
  if (interactable) gameBoard_->Input.DisableInput();
  settings_->speedMofidier = speedModifier;
  auto hooks = object()->getAllBelow<IVisualRevealSystem>();
  for (auto* hook : hooks) hook->PreReveal();
  OnRevealStart();
  if (!ignoreCenterOnPoint) CentreOnWindow();
  // The wave needs a positive speed, as its radius would otherwise never grow and the loop in
  // RevealPieces would not end. Levels with regions take the other branch and start all pieces
  // together.
  if (speedModifier > 0 && !HasRegions()) {
    std::vector<Step> steps;
    for (auto* hook : hooks) steps.push_back(hook->AnimateReveal(speedModifier));
    if (!steps.empty()) co_yield FiberHelper::RunParallel(std::move(steps));
    if (!piecesToReveal_.empty()) PiecesAppear();
    co_yield RevealPieces();
  } else {
    if (HasRegions() && !piecesToReveal_.empty()) PiecesAppear();
    // The list is emptied before the first animation starts, so no piece can be started twice.
    for (const PieceToReveal& p : std::exchange(piecesToReveal_, {}))
      animationRunner_.Run(RevealPieceAnimation(p.piece));
    if (!ignoreCenterOnPoint && HasRegions() && regionSystem_->NumRegions() > 1) co_yield PanToActiveRegion();
  }
  if (!self) co_return;
  OnRevealComplete();
  hasRevealed_ = true;
  // The hooks are looked up again, because those found before the pauses may be gone.
  for (auto* hook : object()->getAllBelow<IVisualRevealSystem>()) hook->PostReveal();
  if (interactable) gameBoard_->Input.EnableInput();
}

// Grows a circle by speed times the frame's delta and starts each piece the circle reaches. With
// minX_ 0 and maxX_ 8 the origin is (4, 0); at 15 cells a second a piece at (4, 3) starts after
// about 0.2 seconds.
Step VisualBoardRevealSystem::RevealPieces() {
  float radius = 0, speed = settings_->mainLayerSpreadSpeed * settings_->speedMofidier;
  Coord origin(static_cast<std::int32_t>(
                   std::nearbyint(static_cast<float>(minX_) + static_cast<float>(maxX_ - minX_) * 0.5f)),
               0);
  while (!piecesToReveal_.empty()) {
    radius += engine::environment().delta * speed;
    // Runs backwards, so erasing an entry does not shift those still to be looked at.
    for (std::size_t i = piecesToReveal_.size(); i-- > 0;) {
      if (engine::distance(piecesToReveal_[i].coord.ToVector2(), origin.ToVector2()) > radius) continue;
      animationRunner_.Run(RevealPieceAnimation(piecesToReveal_[i].piece));
      piecesToReveal_.erase(piecesToReveal_.begin() + static_cast<std::ptrdiff_t>(i));
    }
    co_yield nullptr;
  }
  // The last piece has only just started, so its growth is waited for before the reveal counts as
  // complete.
  co_yield Fiber::Wait(settings_->scalePopAnimation.duration());
}

Step VisualBoardRevealSystem::RevealPieceAnimation(Ref<VisualPiece> piece) {
  if (!piece) co_return;
  for (auto* animator : piece->object()->getAllBelow<IVisualPieceRevealAnimator>()) animator->RevealPiece();
  // Registered before the animation, so the piece ends at full size rather than at whatever the
  // curve gave last.
  co_yield Fiber::OnExit{[piece] {
    if (piece) piece->place()->setScale(1);
  }};
  co_yield FiberAnimation::Animate(0, settings_->scalePopAnimation, [piece](float v) {
    if (piece) piece->place()->setScale(v);
  });
}

}  // namespace DunmereGameBoard
