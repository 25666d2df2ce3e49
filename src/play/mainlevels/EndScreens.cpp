/*
 * Registers the end screens and passes the level-complete view's group alpha on to the skeletal
 * figures below its instance, once both instance and group exist.
 */
#include "play/mainlevels/EndScreens.h"

#include "engine/animation/SkeletalRenderer.h"

namespace Dunmere::MainLevels {

TYPE(AttemptEndedView)
TYPE(LevelCompleteView)
TYPE(MainLevelAftermathView)
TYPE(MainLevelRewardView)

void LevelCompleteView::groupChanged() {
  auto* group = object()->get<engine::CanvasGroup>();
  if (!instance_ || !group) return;
  for (auto* figure : instance_->object()->getAllBelow<engine::SkeletalRenderer>())
    figure->color.a = group->alpha();
}

}  // namespace Dunmere::MainLevels
