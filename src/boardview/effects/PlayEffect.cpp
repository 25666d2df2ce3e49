/*
 * Spawns effects from the board's pool on behalf of a piece, placed in the space of the visual
 * component's parent and on this object's layer. Without a template or a visual component above,
 * nothing is spawned.
 */
#include "boardview/effects/PlayEffect.h"

#include <algorithm>

namespace DunmereGameBoard {

TYPE(PlayEffect)

VisualComponent* PlayEffect::Visual() {
  if (!visualComponent_) visualComponent_ = object()->getAbove<VisualComponent>();
  return visualComponent_;
}

Vec3 PlayEffect::GetVisualPieceLocalPosition(Vec3 localPosition) {
  return Visual()->place()->parent()->pointFromWorld(place()->pointToWorld(localPosition));
}

void PlayEffect::Play(const BoardEffect* effectTemplate) {
  if (!effectTemplate || !Visual()) return;
  Vec3 at = GetVisualPieceLocalPosition(place()->position());
  // The depth is never above -1: z of 5 becomes -5, while 12 would become 2 and is held at -1.
  Visual()->VisualBoard().Pool().SpawnEffectInstance(effectTemplate, {at.x, at.y, std::min(at.z - 10, -1.0f)},
                                                     object()->layer());
}

}  // namespace DunmereGameBoard
