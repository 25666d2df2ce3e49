/*
 * Implements what surrounds the pieces: the background highlight, the mask over spawn points, the
 * darkening, the shake and the slide between stages. The meshes are built from cell lists that a
 * shared helper collects from the board. The timed effects are coroutines that yield between
 * frames, and they check their engine references again after a yield because the objects may have
 * gone in the meantime.
 */
#include "board/view/core/Dressing.h"

#include <algorithm>

#include "board/rules/ISpawnerSystem.h"
#include "board/rules/PortalSystem.h"
#include "engine/core/Environment.h"

namespace DunmereGameBoard {

TYPE(VisualBoardBackground)
TYPE(VisualBoardBackgroundHighlight)
TYPE(VisualBoardSpawnMask)
TYPE(VisualBoardDarkening)
TYPE(VisualBoardShake)
TYPE(VisualBoardAnimator)

std::vector<Point> VisibleCells(const GameBoard& board, CellsFilter filter) {
  // The visibility system is optional; without one, every cell that passes the filter is kept.
  auto* visible = board.GetSystem<IVisibleCellsFilter>();
  std::vector<Point> points;
  board.Cells.Iterate(filter, [&](Cell* cell) {
    if (!visible || visible->IsCellVisible(cell)) points.emplace_back(cell->coord.x, cell->coord.y);
  });
  return points;
}

// --- highlight ------------------------------------------------------------------------------------------

void VisualBoardBackgroundHighlight::OnGameBoardChange(GameBoard& gameBoard, VisualBoard&) {
  tileMesh->Build(VisibleCells(gameBoard, AllCells));
  mesh->object()->setActive(false);
}
Step VisualBoardBackgroundHighlight::Highlight() {
  Ref<engine::MeshRenderer> shown = mesh;
  shown->object()->setActive(true);
  for (std::int32_t i = 0; i < iterations && shown; ++i) {
    for (float t = 0; t < durationPerIteration && shown; t += engine::environment().delta) {
      shown->color.a = fadeCurve.evaluate(t / durationPerIteration);
      co_yield nullptr;
    }
    // The loop stops short of the curve's end, so its last value is set here. With a duration of
    // 0.5 and frames of 0.2 the loop samples 0, 0.4 and 0.8. A duration of 0 skips the loop, and
    // with it the division.
    if (shown) shown->color.a = fadeCurve.evaluate(1);
  }
  if (shown) shown->object()->setActive(false);
}
void VisualBoardBackgroundHighlight::Reset() {
  mesh->object()->setActive(false);
  mesh->color.a = 0;
}

// --- spawn mask -----------------------------------------------------------------------------------------

void VisualBoardSpawnMask::OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) {
  // Both pointers must be set before the subscription and the first Rebuild, which dereferences
  // them without a check.
  gameBoard_ = &gameBoard, visualBoard_ = &visualBoard;
  EnableSpawnMask();
  // Assigning the token replaces the one from the previous board, so the member holds only the
  // current board's subscription.
  changed_ = gameBoard.Cells.EnabledCellsChanged.add(Ref<Component>(this), [this] { Rebuild(); });
  Rebuild();
}

void VisualBoardSpawnMask::Rebuild() {
  auto* spawner = gameBoard_->GetSystem<ISpawnerSystem>();
  auto* portals = gameBoard_->GetSystem<PortalSystem>();
  std::vector<Point> mask = spawner ? spawner->BuildSpawnMaskPoints() : std::vector<Point>();
  // The loop below appends to the mask while it compares cells with the spawn points, so it needs
  // this untouched copy. A portal at (3,4) adds (3,3) and (3,5); compared with the growing list,
  // another portal at (3,5) would count as a spawn point and be skipped.
  const std::vector<Point> spawnPoints = mask;
  gameBoard_->Cells.Iterate(OnlyEnabledCells, [&](Cell* cell) {
    auto isHere = [&](Point p) { return p.x == cell->coord.x && p.y == cell->coord.y; };
    if (!portals || !portals->IsPortal(cell) || std::any_of(spawnPoints.begin(), spawnPoints.end(), isHere))
      return;
    for (std::int32_t side : {-1, 1}) mask.emplace_back(cell->coord.x, cell->coord.y + side);
  });
  if (boardSurround) boardSurround->Build(VisibleCells(*gameBoard_, OnlyEnabledCells), mask, *visualBoard_);
}

// --- darkness -------------------------------------------------------------------------------------------

void VisualBoardDarkening::OnGameBoardChange(GameBoard&, VisualBoard&) {
  darknessSprite->color = {0, 0, 0, 0};
  darknessSprite->object()->setActive(false);
}
Step VisualBoardDarkening::Fade(float to) {
  if (!darknessSprite) co_return;
  // The sprite must be active before it fades in, while a fade to 0 switches it off only after the
  // animation has ended.
  if (to > 0) darknessSprite->object()->setActive(true);
  // Starting from the present colour lets a new fade take over from an interrupted one without a
  // jump.
  engine::Color from = darknessSprite->color, end{0, 0, 0, to};
  co_yield FiberAnimation::Animate(fadeDuration, [this, from, end](float t) {
    if (darknessSprite) darknessSprite->color = engine::lerp(from, end, t);
  });
  if (to <= 0 && darknessSprite) darknessSprite->object()->setActive(false);
}
void VisualBoardDarkening::PlaceGameObjectInFront(Object* object) {
  Vec3 at = object->place()->worldPosition();
  // Only z changes, and smaller is nearer: with the darkness at -20 the object goes to -29.
  object->place()->setWorldPosition(Vec3{at.x, at.y, darknessSprite->place()->worldPosition().z - 9});
}

// --- shake ----------------------------------------------------------------------------------------------

Step VisualBoardShake::Run(float amount, float duration) {
  if (!pivot) co_return;
  // The rest position is taken before the first tremor and put back afterwards, so shakes leave no
  // lasting offset.
  Vec3 rest = pivot->position();
  co_yield FiberAnimation::ShakeLocalPosition(pivot, rest, curve, duration, amount, tremor, 0);
  if (pivot) pivot->setPosition(rest);
  // The wait keeps the fiber running, which makes Shake drop new requests during the pause too.
  co_yield Fiber::Wait(minDelayBetweenShakes);
}

// --- between stages -------------------------------------------------------------------------------------

Step VisualBoardAnimator::AnimateBoardOut() {
  Ref<VisualBoardAnimator> self = this;
  // Read once, because the animation overwrites this position. From 2 towards a fade-out place at
  // 12, a curve value of 0.5 gives 7. The y and z values are read afresh each time, so changes
  // made to them elsewhere survive.
  float start = boardRoot->worldPosition().x;
  co_yield FiberAnimation::Animate(0, moveCurve, [self, start](float t) {
    if (!self || !self->boardRoot) return;
    Vec3 at = self->boardRoot->worldPosition();
    self->boardRoot->setWorldPosition(
        Vec3{start + (self->fadeOutPosition->worldPosition().x - start) * t, at.y, at.z});
  });
}
Step VisualBoardAnimator::AnimateBoardIn() {
  Ref<VisualBoardAnimator> self = this;
  float rest = neutralPosition->worldPosition().x;
  co_yield FiberAnimation::Animate(0, moveCurve, [self, rest](float t) {
    if (!self || !self->boardRoot) return;
    Vec3 at = self->boardRoot->worldPosition();
    // At curve value 0 the board is at the fade-in place, wherever it was before. From -10 to a
    // rest at 0, a value of 0.25 gives -7.5.
    float from = self->fadeInPosition->worldPosition().x;
    self->boardRoot->setWorldPosition(Vec3{from + (rest - from) * t, at.y, at.z});
  });
}

}  // namespace DunmereGameBoard
