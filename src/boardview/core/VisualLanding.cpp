/*
 * Plays a piece's landing, either by moving and scaling pivots along the board's shared curves or
 * by firing an animator trigger. Both ways subscribe to the piece's events in OnInitialized; the
 * curve version then runs Land as a fiber that UpdateVisuals advances.
 */
#include "boardview/core/VisualLanding.h"

#include "boardview/core/VisualBoard.h"
#include "boardview/core/VisualPiece.h"
#include "foundation/fibers/FiberAnimation.h"
#include "foundation/fibers/FiberHelper.h"

namespace DunmereGameBoard {

TYPE(VisualMovementSettings)
TYPE(VisualLandingUsingTransform)
TYPE(VisualLandingUsingAnimator)

void VisualLandingUsingTransform::OnInitialized() {
  if (!bouncePivot) {  // everything the piece shows moves below a place of its own
    // Listed before the pivot is created, or the pivot would be among its own children.
    std::vector<Place*> shown = place()->children();
    Object* pivot = Object::create("landAnimPivot", place());
    pivot->setLayer(object()->layer());
    for (Place* child : shown) child->setParent(pivot->place(), Place::Keep::World);
    bouncePivot = pivot->place();
  }
  if (!squashPivot) squashPivot = bouncePivot;
  VisualPiece->StartedFalling.add(Ref<Component>(this), [this] { fellFrom_ = place()->position().y; });
  VisualPiece->Landed.add(Ref<Component>(this), [this] { fiber_.Start(Land()); });
}

Step VisualLandingUsingTransform::Land() {
  auto* settings = VisualBoard().object()->get<VisualMovementSettings>();
  if (!settings || !squashPivot || !bouncePivot) co_return;
  // A fall from 5 to 4 is one cell and stays below the limit; from 5 to 3 it is 2 and spawns the
  // effect. The margin of 0.1 absorbs small offsets.
  if (fellFrom_ - place()->position().y > 1.1f)
    VisualBoard().Pool().SpawnEffectInstance(settings->landEffect.get(), place()->position(),
                                             object()->layer());
  std::vector<Step> both{
      FiberAnimation::Animate(0, settings->landingSquashCurve,
                              [pivot = squashPivot](float v) {
                                // At v = 1 the piece is 1.15 wide and 0.8 high, at v = 0 it has
                                // its plain size. The pivot is tested because it may go while the
                                // curve still runs.
                                if (pivot) pivot->setScale({1 + 0.15f * v, 1 - 0.2f * v, 1});
                              }),
      FiberAnimation::Animate(0, settings->landingBounceCurve, [pivot = bouncePivot](float v) {
        if (pivot) pivot->setPosition({0, v, 0});
      })};
  co_yield FiberHelper::RunParallel(std::move(both));
}

void VisualLandingUsingAnimator::OnInitialized() {
  VisualPiece->Landed.add(Ref<Component>(this), [this] {
    if (animator) animator->trigger(triggerName);
  });
}

}  // namespace DunmereGameBoard
