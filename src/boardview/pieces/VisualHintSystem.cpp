/*
 * Shows one possible move after a time without activity: the piece pulses and leans towards its
 * target while its partners glow. frame() does the waiting, picks a hint, lays sparks around its
 * cells and steps the Animate fiber by hand. End() breaks a hint off and restarts the wait; it is
 * called on a swap, during a reveal, while input is being handled and when no hint is found.
 * Whatever a hint changes is put back by the fiber's exit handler, so it has to be registered
 * before the first change.
 */
#include "boardview/pieces/VisualHintSystem.h"

#include "boardview/pieces/IVisualOutline.h"
#include "boardview/pieces/VisualHint.h"
#include "boardview/stage/VisualBoardRevealSystem.h"
#include "foundation/fibers/FiberHelper.h"

namespace DunmereGameBoard {

TYPE(VisualHintSystem)

void VisualHintSystem::OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) {
  gameBoard_ = &gameBoard;
  visualBoard_ = &visualBoard;
  End();
  // Called on its own as well, since End() has no fiber to clean up after when no hint is running.
  CleanUp();
  // A piece that is hinted at must be back in its cell before it is swapped.
  swapStarts_ = visualBoard.SwapStarts.add(Ref<Component>(this), [this] { End(); });
  if (auto* reveal = object()->get<VisualBoardRevealSystem>()) {
    revealStart_ = reveal->OnRevealStart.add(Ref<Component>(this), [this] { isRevealing_ = true; });
    revealComplete_ = reveal->OnRevealComplete.add(Ref<Component>(this), [this] { isRevealing_ = false; });
  }
}

void VisualHintSystem::End() {
  if (!animation_.IsTerminated()) animation_.Terminate();
  lastHintTime_ = engine::environment().real;
}

void VisualHintSystem::BuildOutline(const std::vector<Coord>& formation) {
  if (!hintOutlineParticles || !boardRoot) return;
  // Drops dead entries first, so that i never passes the end by more than one: with two left and
  // three cells, the first two are reused and one is made.
  std::erase_if(particles_, [](const auto& p) { return !p; });
  for (std::size_t i = 0; i < formation.size(); ++i) {
    if (i == particles_.size()) {
      particles_.emplace_back(engine::instantiate(hintOutlineParticles.get(), boardRoot.get()));
      particles_[i]->object()->setLayer(object()->layer(), true);
    }
    // No sparks until the curve in Animate raises the rate; for small hints it stays at zero.
    particles_[i]->SetFade(0);
    particles_[i]->object()->setActive(true);
    particles_[i]->Setup(formation[i], formation, *visualBoard_);
  }
}

void VisualHintSystem::CleanUp() {
  for (auto& p : particles_)
    if (p) p->object()->setActive(false);
  if (!tileMesh) return;
  tileMesh->Clear();
  tileMesh->object()->setActive(false);
}

// Power pieces come first; each time another one is shown.
const Hint* VisualHintSystem::Pick(const std::vector<Hint>& hints) {
  std::vector<const Hint*> list;
  for (const Hint& h : hints)
    if (h.IsPowerPiece()) list.push_back(&h);
  if (list.empty())
    for (const Hint& h : hints) list.push_back(&h);
  if (list.empty()) return nullptr;
  // Moves on before it picks: from 0, a list of three gives 1, 2, 0. The index outlives the list
  // it came from, and the modulo keeps it in range when the next is shorter.
  hintIndex_ = (hintIndex_ + 1) % list.size();
  return list[hintIndex_];
}

void VisualHintSystem::frame() {
  if (!gameBoard_ || gameBoard_->GameboardPausing.IsPaused()) return;
  // Follows the board in x and y but keeps its own depth.
  if (tileMesh)
    tileMesh->place()->setPosition({visualBoard_->PieceOffset().xy(), tileMesh->place()->position().z});
  auto* hints = gameBoard_->GetSystem<HintSystem>();
  double now = engine::environment().real;
  if (!hints || hints->FoundHints().empty() || isRevealing_ || visualBoard_->IsBusyHandingInput())
    return End();
  if (!animation_.IsTerminated()) {
    animation_.Step();
    return;
  }
  // While an input mask is active the hint comes almost at once.
  double delay = gameBoard_->Input.HasInputMaskActive() ? 0.1 : hintDelay;
  if (now - lastHintTime_ <= delay) return;
  // Set before the checks below, so a hint with nothing to show costs a full delay, and then the
  // next one in the list is tried.
  lastHintTime_ = now;
  const Hint* hint = Pick(hints->FoundHints());
  Piece* target = hint ? gameBoard_->Pieces.GetMainPieceAt(hint->Location(), OnlyEnabledCells) : nullptr;
  VisualPiece* visual = target ? visualBoard_->GetVisualPiece(target) : nullptr;
  auto* hinted = visual ? visual->object()->get<VisualHint>() : nullptr;
  if (!hinted) return;
  BuildOutline(hint->Formation);
  std::vector<Ref<VisualPiece>> glowing{visual};
  for (Coord at : hint->Formation) {
    Piece* piece =
        at == hint->MoveToTarget ? nullptr : gameBoard_->Pieces.GetMainPieceAt(at, OnlyEnabledCells);
    // The hinted piece is in the list already; without the check it would glow twice.
    if (VisualPiece* v = piece ? visualBoard_->GetVisualPiece(piece) : nullptr; v && v != visual)
      glowing.push_back(v);
  }
  animation_.Start(Animate(*hint, std::move(glowing), hinted->HintPivot()));
  animation_.Step();
}

// All parameters are copies: the fiber runs on over later frames, when the list the hint came from
// may have changed.
Step VisualHintSystem::Animate(Hint hint, std::vector<Ref<VisualPiece>> glowing, Ref<Place> pivot) {
  Vec3 restPosition = pivot->position(), restScale = pivot->scale();
  auto outlineOf = [](const Ref<VisualPiece>& p) { return p ? p->object()->get<IVisualOutline>() : nullptr; };
  // Restores everything, also when End() stops the fiber in mid-pulse. The Refs are checked
  // because pieces or this system may be gone by then.
  co_yield Fiber::OnExit{[=, self = Ref<VisualHintSystem>(this)] {
    for (const auto& p : glowing)
      if (auto* outline = outlineOf(p)) outline->RemoveOutline();
    if (pivot) {
      pivot->setPosition(restPosition);
      pivot->setScale(restScale);
    }
    if (self) self->CleanUp();
  }};
  std::vector<Coord> formation = hint.Formation.empty() ? std::vector{hint.MoveToTarget} : hint.Formation;
  if (tileMesh) {
    std::vector<Point> cells;
    for (Coord at : formation) cells.emplace_back(at.x, at.y);
    tileMesh->object()->setActive(true);
    tileMesh->Build(cells);
  }
  // Lifted by 5 in depth, to pass in front of its neighbours, and moved by the hint's direction.
  Vec3 lifted = restPosition - Vec3{0, 0, 5}, moved = lifted + Vec3{hint.Direction().ToVector2()};
  // A plain match of three is not large, one of four is; with a power piece two cells are enough.
  // Only large hints light the mesh and the sparks.
  bool large = formation.size() > 3 || (formation.size() > 1 && hint.IsPowerPiece());
  for (int i = 0; i < 3; ++i) {
    if (Mesh()) Mesh()->color = meshOffColor;
    for (const auto& p : glowing)
      if (auto* outline = outlineOf(p)) outline->ShowOverlayOnly(glowCurve);
    std::vector<Step> parts;
    // The parts below run side by side. A single cell has its own scale curve and does not move.
    parts.push_back(FiberAnimation::ScaleTransform(
        pivot, {}, restScale, formation.size() == 1 ? singlePieceScaleCurve : scaleCurve, 0));
    if (formation.size() > 1)
      parts.push_back(FiberAnimation::MoveLocalTransform(pivot, lifted, moved, translateCurve, 0));
    if (large && Mesh())
      parts.push_back(FiberAnimation::Animate(0, overlayBlend, [this](float v) {
        // Clamped, since a curve may overshoot 0 or 1. The mesh is looked up afresh because it may
        // vanish during the animation.
        if (Mesh()) Mesh()->color = engine::lerp(meshOffColor, meshOnColor, engine::clamp01(v));
      }));
    if (large && !hintOutlineParticlesCurve.empty())
      parts.push_back(
          FiberAnimation::Animate(0, hintOutlineParticlesCurve, [this](float v) { FadeOutline(v); }));
    co_yield FiberHelper::RunParallel(std::move(parts));
    if (Mesh()) Mesh()->color = meshOffColor;
    FadeOutline(0);
    // Back to rest between pulses too, so the piece doesn't stay lifted during the pause.
    if (pivot) {
      pivot->setPosition(restPosition);
      pivot->setScale(restScale);
    }
    co_yield Fiber::Wait(hintRepeat);
  }
  // The pause also follows the third pulse, so with a repeat of 2 and a delay of 5 the next hint
  // comes a little over 7 seconds after that pulse.
  lastHintTime_ = engine::environment().real;
}

}  // namespace DunmereGameBoard
