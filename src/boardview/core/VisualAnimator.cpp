/*
 * Listens from initialization on for the piece's hit and death sequence and cross-fades to the
 * animation set for each; an empty name means no listening.
 */
#include "boardview/core/VisualAnimator.h"

namespace DunmereGameBoard {

TYPE(VisualAnimator)

void VisualAnimator::OnInitialized() {
  auto play = [this](const AnimationInfo& info) {
    if (animator) animator->crossFadeSeconds(info.name, info.blendTime);
  };
  if (!hit.name.empty()) Piece().WasHit.add(Ref<Component>(this), [=, this](auto&&...) { play(hit); });
  if (!death.name.empty())
    Piece().DeathSequenceStarted.add(Ref<Component>(this), [=, this](auto&&...) { play(death); });
}

}  // namespace DunmereGameBoard
