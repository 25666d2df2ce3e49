/*
 * Draws both sides of a key exchange: a row of keys on the piece that carries them, and a lock
 * with a counter on the one that needs them. The row is built once, at initialization, while the
 * lock is redrawn whenever its key amount changes.
 */
#include "boardview/battles/VisualKeys.h"

#include <fmt/format.h>

#include "board/battles/Padlocks.h"
#include "boardview/core/VisualBoard.h"

namespace DunmereGameBoard {

TYPE(VisualKeyProviderOnDeath)
TYPE(VisualInvincibilityPadlock)

void VisualKeyProviderOnDeath::OnInitialized() {
  auto* state = Piece().States.GetState<KeyProviderOnDeathState>();
  // No state counts as no keys: the root is hidden and no copies are made.
  const std::int32_t amount = state ? state->KeyAmount : 0;
  keysRoot->setActive(amount > 0);
  CreateKeys(amount);
}
void VisualKeyProviderOnDeath::CreateKeys(std::int32_t amount) {
  const Vec3 first = singleKey->place()->worldPosition();
  // Starts at 1 because the authored key is the first: 3 keys with a padding of 0.5 put copies 0.5
  // and 1 along x from it.
  for (std::int32_t i = 1; i < amount; ++i)
    engine::instantiate(singleKey.get(), singleKey->place()->parent())
        ->place()
        ->setWorldPosition(first + Vec3{static_cast<float>(i) * padding, 0, 0});
}

void VisualInvincibilityPadlock::OnInitialized() {
  padlockState_ = Piece().States.GetState<InvincibilityPadlockState>();
  // Returning before the subscription keeps UpdatePadlockVisuals from running without a state.
  if (!padlockState_) return visualsRoot->setActive(false);
  padlockState_->KeyAmountChanged.add(Ref<Component>(this), [this] {
    // Read before the update overwrites it, so the effect plays only on the change from locked to
    // open.
    const bool wasLocked = visualsRoot->active();
    UpdatePadlockVisuals();
    if (wasLocked && !visualsRoot->active()) SpringOpen();
  });
  // Called outside the handler, so a lock that is open from the start is hidden without the
  // effect.
  UpdatePadlockVisuals();
}
void VisualInvincibilityPadlock::SpringOpen() {
  auto* effect = VisualBoard().Pool().SpawnEffectInstance(openEffect.get(), {}, object()->layer());
  if (effect) effect->place()->setWorldPosition(padlockVisuals->place()->worldPosition());
}
void VisualInvincibilityPadlock::UpdatePadlockVisuals() {
  const bool isLocked = padlockState_->StillRequiresKeys();
  visualsRoot->setActive(isLocked);
  if (isLocked)
    keyCountLabel->setText(
        fmt::format("{0} / {1}", padlockState_->CurrentKeyAmount, padlockState_->KeysNeeded));
}

}  // namespace DunmereGameBoard
