/*
 * Turns collected pieces into copies that fly to the goal panel and count there on arrival.
 * PieceCollected takes a flying piece from the pool, sets it up from the collected one, hands it
 * to the panel's layer and starts Fly, which runs the piece's own Animate and then gives it back
 * to the pool. The templates come from VisualGoalsPrefabDatabase, looked up by piece id. A board
 * has to be set before a panel is injected, because the goal events are taken from that board.
 */
#include "board/view/goals/GoalPieces.h"

#include <algorithm>

#include "board/engine/MultiCell.h"
#include "engine/resources/Resources.h"
#include "foundation/fibers/FiberHelper.h"

namespace DunmereGameBoard {

TYPE(VisualGoalsPrefabDatabase)
TYPE(SimpleSpriteGoalPiece)
TYPE(FlyingCubicBezierGoal)
TYPE(ColorableAnimatingGoalPieceConfiguration)
TYPE(ColorableAnimatingGoalPiece)
TYPE(BezierAnimatingGoalPiece)
TYPE(JellyfishAnimatingGoalPiece)
TYPE(EndlessCollectorAnimatingGoalPiece)
TYPE(EndlessCollectorGoalPiece)
TYPE(VisualCollectGoalsSystem)

// --- templates and pool ---------------------------------------------------------------------------------

const VisualGoalPiece* VisualGoalsPrefabDatabase::GetStaticGoal(std::string_view id) const {
  for (const auto& goal : staticGoals)
    if (goal && goal->Id() == id) return goal.get();
  return nullptr;
}
const VisualAnimatingGoalPiece* VisualGoalsPrefabDatabase::GetAnimatedGoal(std::string_view id) const {
  for (const auto& goal : animatingGoals)
    if (goal && goal->Id() == id) return goal.get();
  return nullptr;
}

GameboardGoals::GameboardGoals(IGoalsTracker& goalsTracker) : goalsTracker_(goalsTracker) {
  counting_ = goalsTracker.PieceCollected.add([this](IGoalData*, Piece*) { ++collected_; });
}
// Makes a fresh instance outside the pool; null when the database or a template for the id is not
// there.
VisualGoalPiece* GameboardGoals::CreateVisualGoalPiece(const IGoalData& goalData) {
  auto* database = engine::resources::load<VisualGoalsPrefabDatabase>("VisualGoalsDatabase");
  const VisualGoalPiece* goalTemplate = database ? database->GetStaticGoal(goalData.PieceId()) : nullptr;
  if (!goalTemplate) return nullptr;
  VisualGoalPiece* made = engine::instantiate(goalTemplate);
  made->Initialize(goalData.Colors());
  return made;
}

// Reuses a released piece with the same id or instantiates the template. A flying piece is also a
// VisualGoalPiece, so the cast alone would let a request for a static goal take a flying copy with
// the same id; comparing with flies keeps the two kinds apart.
template <class T>
T* VisualCollectGoalPool::Acquire(const T* goalTemplate) {
  if (!goalTemplate) return nullptr;
  constexpr bool flies = std::is_same_v<T, VisualAnimatingGoalPiece>;
  std::erase_if(free_, [](const auto& p) { return !p; });
  for (auto at = free_.begin(); at != free_.end(); ++at) {
    auto* free = dynamic_cast<T*>(&**at);
    if (!free || free->Id() != goalTemplate->Id() ||
        flies != (dynamic_cast<VisualAnimatingGoalPiece*>(&**at) != nullptr))
      continue;
    free_.erase(at);
    free->Enable();
    return free;
  }
  return engine::instantiate(goalTemplate);
}
VisualGoalPiece* VisualCollectGoalPool::AcquireGoalPiece(std::string_view id) {
  return Acquire(database_.GetStaticGoal(id));
}
VisualAnimatingGoalPiece* VisualCollectGoalPool::AcquireAnimatingGoalPiece(std::string_view id) {
  return Acquire(database_.GetAnimatedGoal(id));
}
void VisualCollectGoalPool::ReleaseGoalPiece(VisualGoalPiece* piece) {
  piece->Disable();
  free_.push_back(piece);
}

// --- flying pieces --------------------------------------------------------------------------------------

void FlyingCubicBezierGoal::SetControlPoints(Vec3 from, Vec3 to) {
  float flat = engine::distance(from.xy(), to.xy());
  curve.startPoint = from, curve.endPoint = to;
  // From (0,0) to (6,8) flat is 10. With direction (0,1,0) and weight 0.3 the first control point
  // is (0,3); with weight 0.2 the second is (7.2,9.6), past the target, so the curve comes back
  // into it from beyond.
  curve.intermediatePoint =
      from + engine::normalized(directionToFirstIntermediatePoint) * (flat * fromPercentageWeight);
  curve.secondIntermediatePoint = to + engine::normalized(to - from) * (flat * toPercentageWeight);
}

// Colours must match exactly; without a match the icon keeps the sprite it has. The shadow stays
// hidden until Animate shows it.
void ColorableAnimatingGoalPiece::Initialize(MatchColors colors) {
  auto found = std::find_if(colorSprites.begin(), colorSprites.end(),
                            [colors](const ColorableSprite& s) { return s.colors == colors; });
  if (found != colorSprites.end()) {
    icon->setSprite(found->sprite);
    if (shadow) shadow->setSprite(found->sprite);
  }
  if (shadow) shadow->object()->setActive(false);
}

Step ColorableAnimatingGoalPiece::Animate(Vec3 from, Vec3 to, Vec2 size, float delay, VisualGoalInfo info,
                                          Done onDone) {
  // The piece can be destroyed while the steps run, so self is checked before the icon is touched
  // again.
  Ref<ColorableAnimatingGoalPiece> self = this;
  visualPivot->setSize(size);
  Vec3 startScale = icon->place()->scale();
  bezierData->SetControlPoints(from, to);
  shadow->object()->setActive(true);
  const auto& c = *configuration;
  // Longer ways take longer, within limits: distance 6 over base 4 is 1.5, held to a maximum of
  // 1.2, so a moveDuration of 1 and a delay of 0.1 give 1.3. The delay stretches the flight; it
  // does not hold back its start.
  float factor = engine::clamp(engine::distance(from.xy(), to.xy()) / c.baseDistanceForDurationCalculation,
                               c.minDurationMultiplier, c.maxDurationMultiplier);
  float duration = c.moveDuration * factor + delay;
  std::vector<Step> parts;
  parts.push_back(TransformMoveUtility::MoveOnCubicBezierCurve(
      place(), [data = bezierData] { return data ? data->curve : CubicBezier{}; }, duration));
  parts.push_back(FiberAnimation::ScaleTransform(scaleContainer, {}, startScale, c.scaleCurve, duration));
  parts.push_back(FiberAnimation::MoveLocalTransform(shadow->place(), {}, c.shadowLocalOffsetPosition,
                                                     c.shadowOffsetCurve, duration));
  co_yield FiberHelper::RunParallel(std::move(parts));
  if (self) icon->place()->setScale(startScale);
  // Called even when the piece is gone, so that the panel still gets its count.
  if (onDone) onDone(info);
}

// Not a coroutine itself: the skeletal animation starts at the call, and the returned Step is the
// base class's flight.
Step JellyfishAnimatingGoalPiece::Animate(Vec3 from, Vec3 to, Vec2 goalSize, float delay, VisualGoalInfo info,
                                          Done onDone) {
  if (skeletal) SkeletalAnimationExtensions::PlayAnimation(*skeletal, 0, collectAnimation, false);
  return BezierAnimatingGoalPiece::Animate(from, to, goalSize, delay, info, std::move(onDone));
}
Step EndlessCollectorAnimatingGoalPiece::Animate(Vec3 from, Vec3 to, Vec2 goalSize, float delay,
                                                 VisualGoalInfo info, Done onDone) {
  pearlVisuals->setActive(false);
  // Placed already now, so that it waits at the start of its path and not where the panel transfer
  // left it.
  place()->setWorldPosition(from + fromOffset);
  co_yield Fiber::Wait(initialDelay);
  pearlVisuals->setActive(true);
  co_yield BezierAnimatingGoalPiece::Animate(from, to, goalSize, delay, info, std::move(onDone));
}
Step BezierAnimatingGoalPiece::Animate(Vec3 from, Vec3 to, Vec2, float, VisualGoalInfo info, Done onDone) {
  Vec3 start = from + fromOffset;
  place()->setWorldPosition(start);
  // The middle point lies above the start at the target's height: from (2,1) to (8,9) it is (2,9),
  // so the way begins straight up and ends sideways.
  QuadraticBezier path{{}, start, {start.x, to.y, to.z}, to};
  Ref<Place> self = place();
  co_yield FiberAnimation::Animate(duration, movementCurve, [self, path](float t) {
    if (self)
      self->setWorldPosition(TransformMoveUtility::QuadraticBezierInterpolation(path, engine::clamp01(t)));
  });
  if (onDone) onDone(info);
}

// --- the flights ----------------------------------------------------------------------------------------

void VisualCollectGoalsSystem::OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) {
  gameBoard_ = &gameBoard, visualBoard_ = &visualBoard;
  pool_ = std::make_unique<VisualCollectGoalPool>(*database);
}

void VisualCollectGoalsSystem::InjectCollectGoalPanel(ICollectGoalPanel* newCollectGoalPanel) {
  // The old callbacks go through panel_, which may become null here, so they are removed before it
  // changes.
  collected_.remove(), added_.remove();
  panel_ = newCollectGoalPanel;
  if (!panel_ || !gameBoard_) return;
  auto& goals = *gameBoard_->GetSystem<IGoalsTracker>();
  collected_ =
      goals.PieceCollected.add([this](IGoalData* goal, Piece* piece) { PieceCollected(goal, piece); });
  added_ = goals.PieceAdded.add([this](IGoalData* goal, Piece*) { panel_->UpdateGoalNumber(goal, -1); });
}

void VisualCollectGoalsSystem::PieceCollected(IGoalData* goalData, Piece* piece) {
  if (!goalData->ShouldShowCollectionAnimation(piece)) return;
  // What is not to be seen has nothing to fly from.
  VisualPiece* visual = visualBoard_->GetVisualPiece(piece);
  VisualAnimatingGoalPiece* flying =
      visual ? pool_->AcquireAnimatingGoalPiece(piece->Definition().id) : nullptr;
  // With no visible piece or no flying template the goal counts at once.
  if (!flying) return panel_->UpdateGoalNumber(goalData, 1);

  float delay = 0;
  if (auto* matchable = piece->States.GetState<MatchableState>()) {
    auto known = std::find_if(flightsOfCluster_.begin(), flightsOfCluster_.end(),
                              [&](const auto& f) { return f.first == matchable->clusterId; });
    if (known == flightsOfCluster_.end()) known = flightsOfCluster_.insert(known, {matchable->clusterId, 0});
    // With 0.05 per piece, a cluster's flights get delays 0, 0.05 and 0.1. Other pieces count up
    // first, so theirs begin at 0.05.
    delay = delayPerClusterPiece * static_cast<float>(known->second++);
  } else {
    delay = delayPerClusterPiece * static_cast<float>(++nonMatchableGoalsThisFrame_);
  }
  flying->InitializedFromVisualPiece(visual);
  AnimatingGoalPieceInitialized(*flying, *visual);
  flying->Initialize(ColorableState::TryGetColour(piece));
  if (auto* customizer = visual->object()->get<IVisualGoalCustomizer>()) customizer->Customize(flying);

  Place* at = flying->place();
  at->setParent(visual->place()->parent());
  Vec3 position = visual->place()->position();
  if (piece->Definition().HasComponent<StaticMultiCellLayout>()) position += Vec3{0.5f, 0.5f, 0};
  at->setPosition(position);
  at->setScale(visual->place()->scale());
  // The panel takes the piece into its layer here, so world positions are read only afterwards.
  panel_->TransferFlyingPieceToPanelLayer(at, goalData, flying->ScaleToCollectGoalArea());
  Vec3 from = at->worldPosition(), to = panel_->GetFinalPosition(goalData);
  to.z = from.z;
  visualBoard_->SoundPlayer().Play(startCollect.get());
  flights_.Run(Fly(flying, from, to, panel_->GetGoalIconSize(goalData).xy(), delay, {goalData, flying}));
}

Step VisualCollectGoalsSystem::Fly(VisualAnimatingGoalPiece* flying, Vec3 from, Vec3 to, Vec2 size,
                                   float delay, VisualGoalInfo info) {
  // Arrival uses the panel current at that time, which may be none, and a destroyed piece is not
  // returned to the pool.
  Ref<VisualAnimatingGoalPiece> piece = flying;
  co_yield flying->Animate(from, to, size, delay, info, [this](const VisualGoalInfo& done) {
    visualBoard_->SoundPlayer().Play(endCollect.get());
    if (panel_) panel_->UpdateGoalNumber(done.GoalData, 1);
  });
  if (piece) pool_->ReleaseGoalPiece(&*piece);
}

}  // namespace DunmereGameBoard
