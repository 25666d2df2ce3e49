/*
 * Shows a bullet and its splash in the matching colour by switching on the pivots of that colour
 * and hiding the others. The bullet takes its colour from its piece, the splash from the effect's
 * parameters.
 */
#include "boardview/battles/VisualBullet.h"

#include "board/kernel/Colors.h"
#include "foundation/fibers/Fiber.h"

namespace DunmereGameBoard {

TYPE(VisualBullet)
TYPE(VisualBulletHitEffect)

void VisualBullet::OnInitialized() {
  const MatchColors colors = ColorableState::TryGetColour(&Piece());
  for (const ColorPivot& pivot : colorPivots) {
    const bool shown = pivot.color == colors;
    pivot.pivot->setActive(shown);
    // Points into colorPivots, so that list must not change afterwards. Of several matches, the
    // first is kept.
    if (shown && !activeColorPivot_) activeColorPivot_ = &pivot;
  }
}

void VisualBullet::DoDestroy() {
  if (activeColorPivot_)
    for (const auto& particles : activeColorPivot_->particleSystems) particles->stop();
  // The delay leaves particles already in the air time to fade.
  engine::destroyAfter(object(), destroyDelay);
}

Step VisualBulletHitEffect::AnimationLogic(EffectParameters parameters) {
  const auto* colors = FindParameter<MatchColors>(parameters);
  Ref<engine::ParticleSystem> shown;
  for (const ColorPivot& pivot : colorPivots) {
    const bool same = colors && pivot.color == *colors;
    pivot.particleSystem->object()->setActive(same);
    if (same && !shown) shown = pivot.particleSystem;
  }
  // Without a colour or a match, everything stays hidden and the effect ends at once.
  if (!shown) co_return;
  shown->play();
  co_yield Fiber::Wait(GetParticleDuration(shown));
}

}  // namespace DunmereGameBoard
