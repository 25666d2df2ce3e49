/*
 * Picks the animations of a skeletal figure by hit points. VisualSkeletalBlocker follows the
 * changes of health: at a number that has a stage it plays the transition, if there is one, and
 * then loops the idle animation. VisualSkeletalHealthInitializer sets a pose once, when its piece
 * is initialized, and does not follow later changes. In both, a number without an entry leaves the
 * figure as it is.
 */
#include "boardview/blockers/VisualSkeletalBlocker.h"

#include <algorithm>

#include "boardview/core/VisualPiece.h"

namespace DunmereGameBoard {

using namespace SkeletalAnimationExtensions;

TYPE(VisualSkeletalBlocker)
TYPE(VisualSkeletalHealthInitializer)

void VisualSkeletalBlocker::OnInitialized() {
  auto* health = Piece().States.GetStateImplementing<IHealthState>();
  if (!health) return engine::logError("'" + Piece().Definition().id + "' shows hit points but has none");
  health->HitPointsChanged.add(
      Ref<Component>(this), [this](std::int32_t, std::int32_t current) { SetVisualsForHitPoints(current); });
  // The event tells only of changes, so the stage of the starting hit points is set by hand.
  SetVisualsForHitPoints(health->GetHitPoints());
}

void VisualSkeletalBlocker::SetVisualsForHitPoints(std::int32_t currentHitPoints) {
  // Only an exact number counts. With stages for 5 and 2, going from 5 to 4 keeps the idle of 5,
  // and a drop from 3 straight to 1 skips the stage of 2.
  const auto* stage = GetHealthStageDataForHitPoints(currentHitPoints);
  if (!stage) return;
  if (!HasAnimation(*skeletonAnimation, stage->transitionToThisStageAnimation))
    return PlayAnimationAtRandomStartPoint(stage->idleAnimation);
  PlayAnimation(*skeletonAnimation, 0, stage->transitionToThisStageAnimation, false, true);
  AddAnimationAtRandomStartPoint(stage->idleAnimation);
}

const VisualSkeletalBlocker::SkeletalBlockerHealthStageData*
VisualSkeletalBlocker::GetHealthStageDataForHitPoints(std::int32_t hitPoints) const {
  // If two stages have the same number, the first one wins. The pointer leads into
  // healthStageDatas and holds only until that vector changes.
  auto found = std::ranges::find(healthStageDatas, hitPoints, &SkeletalBlockerHealthStageData::hitPoints);
  return found == healthStageDatas.end() ? nullptr : &*found;
}

void VisualSkeletalBlocker::AddAnimationAtRandomStartPoint(std::string_view name) {
  auto entry = AddAnimationInQueue(*skeletonAnimation, 0, name, true);
  // The start time is set on the queued entry alone, so the transition that plays before it is not
  // moved. The random start keeps figures with the same idle from moving in step.
  entry->setTime(engine::environment().random.range(0.0f, entry->duration()));
}
void VisualSkeletalBlocker::PlayAnimationAtRandomStartPoint(std::string_view name) {
  auto entry = PlayAnimation(*skeletonAnimation, 0, name, true);
  ProgressAnimationBySeconds(*skeletonAnimation, engine::environment().random.range(0.0f, entry->duration()));
}

void VisualSkeletalHealthInitializer::OnInitialized() {
  auto* health = Piece().States.GetState<HealthState>();
  auto state = std::ranges::find_if(healthSkeletalStates, [&](const AnimNameAtHitPoint& s) {
    // Without a health state no entry matches, and the figure stays untouched.
    return health && s.hitPoints == health->hitPoints;
  });
  if (state != healthSkeletalStates.end()) SetToAnimationTimeInstantly(*skeletal, 0, state->animName, 0);
}

}  // namespace DunmereGameBoard
