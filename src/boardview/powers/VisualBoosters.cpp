/*
 * Animates four boosters, each as a step that lasts over many frames. The two that hit play a
 * skeletal animation once and keep their place on a board that may move, spawning effects when the
 * blows land. The other two travel in a straight line, one of them trailing particles that it
 * waits for at the end. Play and StayOverPiece are the parts that the hitting ones share.
 */
#include "boardview/powers/VisualBoosters.h"

#include <algorithm>

#include "boardview/effects/BoardParticleEffect.h"
#include "foundation/fibers/FiberHelper.h"

namespace DunmereGameBoard {

TYPE(VisualBoosterHitSingle)
TYPE(VisualBoosterHitCross)
TYPE(VisualBoosterDoubleSeeker)
TYPE(VisualBoosterShuffle)

namespace {

// Plays it once from the start; gives its length in seconds.
float Play(engine::SkeletalRenderer& skeletal, std::string& animationName) {
  // The name is the caller's own field, so the fallback is stored there for later plays too.
  if (animationName.empty()) animationName = skeletal.animation;
  auto entry = skeletal.set(0, animationName, false);
  skeletal.update(0);
  return entry->duration();
}

// Stands over its piece, also where the board carries that on.
Step StayOverPiece(Ref<Place> place, Ref<VisualBoard> board, float seconds) {
  // The way travelled so far is taken out, and each frame adds the current one: if it was 2 at the
  // start and is 5 now, the figure has moved by 3.
  const Vec3 start = place->position() - board->TravelledWay();
  // Place and board are checked on every frame, as either may go during the wait. Zero or less
  // ends it without a frame.
  for (; seconds > 0 && place && board; seconds -= engine::environment().delta) {
    place->setPosition(start + board->TravelledWay());
    co_yield nullptr;
  }
}

constexpr float inFront = 9;  // of the pieces and the figure

}  // namespace

Step VisualBoosterHitSingle::AnimationLogic(const BoosterTypes::BoosterHitSingle*, VisualBoard* visualBoard,
                                            StateData) {
  // The time scale turns the animation's length into real seconds: 1.2 at scale 2 lasts 0.6.
  const float length = Play(*skeletal, animationName) / skeletal->timeScale;
  // An animation shorter than the impact delay has its blow at its end, which leaves a second wait
  // of zero.
  const float blow = std::min(length, BoosterTypes::BoosterHitSingle::ImpactDelay);
  if (hitEffect) {
    co_yield StayOverPiece(place(), visualBoard, blow);
    visualBoard->Pool().SpawnEffectInstance(hitEffect.get(), place()->position() - Vec3{0, 0, inFront},
                                            object()->layer());
    co_yield StayOverPiece(place(), visualBoard, length - blow);
  } else {
    co_yield StayOverPiece(place(), visualBoard, length);
  }
}

Step VisualBoosterHitCross::AnimationLogic(const BoosterTypes::BoosterHitCross*, VisualBoard* visualBoard,
                                           StateData stateData) {
  auto state = std::dynamic_pointer_cast<const BoosterHitPointsState>(stateData);
  // The first point places the figure, so there is nothing to go on with when the list is empty.
  if (!state || state->points.empty())
    throw engine::ArgumentError("The trident's effect needs the points it hits");
  const float length = Play(*skeletal, animationName);
  const Vec2 at = state->points.front().first.ToVector2() + visualBoard->PieceOffset().xy();
  place()->setPosition({at, visualBoard->GetDepth(at, 4)});
  // Taken before the wait, with the board's travel removed, so that HitCells can add the travel of
  // the moment at which each cell is hit.
  const Vec3 start = visualBoard->PieceOffset() - visualBoard->TravelledWay();
  co_yield StayOverPiece(place(), visualBoard, state->delay);
  if (particles) particles->play();
  std::vector<Step> steps;
  // The longer of particles and animation decides how long the figure stays; the waves over the
  // cells run beside it.
  steps.push_back(StayOverPiece(place(), visualBoard, std::max(GetParticleDuration(particles), length)));
  if (cellEffect) steps.push_back(HitCells(visualBoard, state, start));
  co_yield FiberHelper::RunParallel(std::move(steps));
}

Step VisualBoosterHitCross::HitCells(VisualBoard* visualBoard,
                                     std::shared_ptr<const BoosterHitPointsState> state, Vec3 start) {
  float elapsed = 0;
  for (const auto& [cell, time] : state->points) {  // in the order of their times
    // A cell that is missing or disabled is passed over without waiting; the next one still comes
    // at its own time.
    if (!visualBoard->Board()->Cells.HasCell(cell, OnlyEnabledCells)) continue;
    // Times count from the start of the waves, not from the cell before: with 0, 0.1 and 0.1, the
    // last two cells are hit in the same frame.
    for (; elapsed < time; elapsed += engine::environment().delta) co_yield nullptr;
    const Vec3 at = start + visualBoard->TravelledWay() + Vec3{cell.ToVector2(), -inFront};
    visualBoard->Pool().SpawnEffectInstance(cellEffect.get(), at, object()->layer());
  }
}

Step VisualBoosterDoubleSeeker::AnimationLogic(const BoosterTypes::BoosterDoubleSeeker*,
                                               VisualBoard* visualBoard, StateData) {
  const Vec2 centre = visualBoard->GetBoardCenter();
  // The line runs through the centre of the board: with the centre at (4, 4) it goes from (-6, -6)
  // to (14, 14).
  const Vec3 from{centre.x - 10, centre.y - 10, -10}, to{centre.x + 10, centre.y + 10, -10};
  return FiberAnimation::Animate(5, [self = Ref<Place>(place()), from, to](float t) {
    if (self) self->setPosition(from + (to - from) * t);
  });
}

void VisualBoosterShuffle::frame() {
  place()->setRotation(place()->rotation() *
                       engine::Quat::euler({0, 0, rotationSpeed * engine::environment().delta}));
}

Coord VisualBoosterShuffle::GetEffectSpawnPos(Coord, const VisualBoard& visualBoard) const {
  // The target cell plays no part; the effect starts from the cell at the middle of the screen.
  return visualBoard.ScreenPosToCoord(visualBoard.BoardCamera()->pixelSize() * 0.5f);
}

Step VisualBoosterShuffle::AnimationLogic(const BoosterTypes::BoosterShuffle*, VisualBoard*, StateData) {
  // The trail stays behind as it moves.
  const auto systems = object()->getAllBelow<engine::ParticleSystem>(true);
  for (auto* particles : systems) {
    particles->space = engine::ParticleSystem::Space::World;
    particles->setEmission(true);
  }
  const Vec3 at = place()->position();
  const Vec3 from{at.x - 3.5f * at.x, at.y, at.z}, to{3.5f * at.x + at.y, at.y, at.z};
  co_yield FiberAnimation::Animate(0, flyCurve, [self = Ref<Place>(place()), from, to](float t) {
    // The clamp keeps the effect between the two ends even where the curve leaves the range from 0
    // to 1.
    if (self) self->setPosition(from + (to - from) * engine::clamp01(t));
  });
  if (systems.empty()) co_return;
  // Emission stops first, then the step lasts until no system has particles left, so that the
  // trail can fade before the effect ends.
  for (auto* particles : systems) particles->setEmission(false);
  do co_yield nullptr;
  while (std::ranges::any_of(systems, [](auto* particles) { return particles->count() > 0; }));
}

}  // namespace DunmereGameBoard
