/*
 * Animates a possible move once hints have been on offer for long enough. frame works as a small
 * state machine: it restarts the wait while there are no hints or a reveal is under way, steps an
 * animation that is running, and otherwise picks a hint when the delay has passed. Animate notes
 * how the piece stood and yields an exit action before it changes anything, so a cut puts the
 * piece, outlines and tile mesh back. Times come from the engine's real clock.
 */
#include "board/piecevisuals/NormalPiece.h"
#include "board/rules/HintSystem.h"
#include "board/view/Dressing.h"
#include "board/view/Reveal.h"
#include "engine/core/Environment.h"
#include "foundation/fibers/FiberHelper.h"

namespace DunmereGameBoard {

// The part of a piece that moves when it is hinted at.
class VisualHint final : public VisualComponent {
 public:
  void fields(engine::Fields& f) override { f("hintPivot", hintPivot); }
  void OnInitialized() override {}
  // Falls back to the component's own place when no pivot is set.
  Place* HintPivot() const { return hintPivot ? &*hintPivot : place(); }
  Ref<Place> hintPivot;
};
TYPE(VisualHint)

// Shows a possible move when the player waits.
class VisualHintSystem final : public VisualSystem {
 public:
  void fields(engine::Fields& f) override {
    f("translateCurve", translateCurve), f("scaleCurve", scaleCurve), f("glowCurve", glowCurve), f("singlePieceScaleCurve", singlePieceScaleCurve);
    f("hintDelay", hintDelay), f("hintRepeat", hintRepeat), f("tileMesh", tileMesh), f("meshOffColor", meshOffColor), f("meshOnColor", meshOnColor);
    f("overlayBlend", overlayBlend);
  }
  void OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) override;
  void frame() override;

  Curve translateCurve, scaleCurve, glowCurve, singlePieceScaleCurve, overlayBlend;
  float hintDelay = 5, hintRepeat = 2;
  Ref<TileMesh> tileMesh;
  engine::Color meshOffColor{0.6f, 0.6f, 0.6f, 0}, meshOnColor;

 private:
  const Hint* Pick(const std::vector<Hint>& hints);
  Step Animate(Hint hint, std::vector<Ref<VisualPiece>> glowing, Ref<Place> pivot);
  void CleanUp();
  engine::MeshRenderer* Mesh() const { return tileMesh ? tileMesh->object()->get<engine::MeshRenderer>() : nullptr; }

  GameBoard* gameBoard_ = nullptr;
  VisualBoard* visualBoard_ = nullptr;
  Fiber animation_;
  double lastHintTime_ = 0;
  std::size_t hintIndex_ = 0;
  bool isRevealing_ = false;
  engine::ScopedToken revealStart_, revealComplete_;
};
TYPE(VisualHintSystem)

void VisualHintSystem::OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) {
  gameBoard_ = &gameBoard, visualBoard_ = &visualBoard;
  // The old animation ends before CleanUp, so its exit action restores the piece it was moving.
  if (!animation_.IsTerminated()) animation_.Terminate();
  CleanUp();
  lastHintTime_ = engine::environment().real;
  if (auto* reveal = object()->get<VisualBoardRevealSystem>()) {
    revealStart_ = reveal->OnRevealStart.add(Ref<Component>(this), [this] { isRevealing_ = true; });
    revealComplete_ = reveal->OnRevealComplete.add(Ref<Component>(this), [this] { isRevealing_ = false; });
  }
}

void VisualHintSystem::CleanUp() {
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
  // Moves on before reading, and the modulo also brings an index from a longer list into range:
  // index 4 with 2 hints gives 5 % 2 = 1, and a single hint gives 0.
  hintIndex_ = (hintIndex_ + 1) % list.size();
  return list[hintIndex_];
}

void VisualHintSystem::frame() {
  if (!gameBoard_ || gameBoard_->GameboardPausing.IsPaused()) return;
  auto* hints = gameBoard_->GetSystem<HintSystem>();
  double now = engine::environment().real;
  if (!hints || hints->FoundHints().empty() || isRevealing_) {
    // The wait starts over, so the delay counts from the last frame without hints or with a
    // reveal.
    lastHintTime_ = now;
    if (!animation_.IsTerminated()) animation_.Terminate();
    return;
  }
  if (!animation_.IsTerminated()) {
    animation_.Step();
    return;
  }
  // With the default hintDelay of 5 and a last time of 12, nothing starts until the clock is past
  // 17. An active input mask shortens the wait to 0.1.
  double delay = gameBoard_->Input.HasInputMaskActive() ? 0.1 : hintDelay;
  if (now - lastHintTime_ <= delay) return;
  // Set before the checks below, so if no piece can be shown the next try comes a full delay
  // later.
  lastHintTime_ = now;
  const Hint* hint = Pick(hints->FoundHints());
  Piece* target = hint ? gameBoard_->Pieces.GetMainPieceAt(hint->Location(), OnlyEnabledCells) : nullptr;
  VisualPiece* visual = target ? visualBoard_->GetVisualPiece(target) : nullptr;
  auto* hinted = visual ? visual->object()->get<VisualHint>() : nullptr;
  if (!hinted) return;
  std::vector<Ref<VisualPiece>> glowing{visual};
  for (Coord at : hint->Formation) {
    // The target cell is left out: the piece there now is not the one the move brings in.
    Piece* piece = at == hint->MoveToTarget ? nullptr : gameBoard_->Pieces.GetMainPieceAt(at, OnlyEnabledCells);
    if (VisualPiece* v = piece ? visualBoard_->GetVisualPiece(piece) : nullptr; v && v != visual) glowing.push_back(v);
  }
  animation_.Start(Animate(*hint, std::move(glowing), hinted->HintPivot()));
  animation_.Step();
}

// The arguments are copies or Refs, because the hint list and the pieces may change while the
// animation runs.
Step VisualHintSystem::Animate(Hint hint, std::vector<Ref<VisualPiece>> glowing, Ref<Place> pivot) {
  Vec3 restPosition = pivot->position(), restScale = pivot->scale();
  auto outlineOf = [](const Ref<VisualPiece>& p) { return p ? p->object()->get<IVisualOutline>() : nullptr; };
  co_yield Fiber::OnExit{[=, self = Ref<VisualHintSystem>(this)] {
    for (const auto& p : glowing)
      if (auto* outline = outlineOf(p)) outline->RemoveOutline();
    if (pivot) pivot->setPosition(restPosition), pivot->setScale(restScale);
    if (self) self->CleanUp();
  }};
  std::vector<Coord> formation = hint.Formation.empty() ? std::vector{hint.MoveToTarget} : hint.Formation;
  if (tileMesh) {
    std::vector<Point> cells;
    for (Coord at : formation) cells.emplace_back(at.x, at.y);
    tileMesh->object()->setActive(true);
    tileMesh->Build(cells);
  }
  // From rest at (2, 3, 0) with direction (1, 0), lifted is (2, 3, -5) and moved is (3, 3, -5).
  Vec3 lifted = restPosition - Vec3{0, 0, 5}, moved = lifted + Vec3{hint.Direction().ToVector2()};
  // Three cells without a power piece leave the mesh in its off colour; four make it blend.
  bool large = formation.size() > 3 || hint.IsPowerPiece();
  for (int i = 0; i < 3; ++i) {
    if (Mesh()) Mesh()->color = meshOffColor;
    for (const auto& p : glowing)
      if (auto* outline = outlineOf(p)) outline->ShowOverlayOnly(glowCurve);
    std::vector<Step> parts;
    parts.push_back(FiberAnimation::ScaleTransform(pivot, {}, restScale, formation.size() == 1 ? singlePieceScaleCurve : scaleCurve, 0));
    if (formation.size() > 1) parts.push_back(FiberAnimation::MoveLocalTransform(pivot, lifted, moved, translateCurve, 0));
    if (large && Mesh())
      parts.push_back(FiberAnimation::Animate(0, overlayBlend, [this](float v) {
        if (Mesh()) Mesh()->color = engine::lerp(meshOffColor, meshOnColor, v);
      }));
    co_yield FiberHelper::RunParallel(std::move(parts));
    if (Mesh()) Mesh()->color = meshOffColor;
    if (pivot) pivot->setPosition(restPosition), pivot->setScale(restScale);
    co_yield Fiber::Wait(hintRepeat);
  }
  // The time was last set when the animation started; without this the next hint could follow at
  // once instead of after a full delay.
  lastHintTime_ = engine::environment().real;
}

}  // namespace DunmereGameBoard
