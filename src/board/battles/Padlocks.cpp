/*
 * Lets dying targets unlock a padlocked one, and adds up money from removed targets. When a target
 * with a key state starts its death sequence, the first padlock still short of keys is picked,
 * listeners hear of the transfer, and a fiber waits out the delay before handing the keys over.
 * `Tick` drives those fibers. Until the count is reached, the padlock's filter refuses attacks.
 */
#include "board/battles/Padlocks.h"

#include "board/kernel/BoardTime.h"

namespace DunmereGameBoard {

TYPE(InvincibilityPadlockState, JsonId{"InvincibilityPadlockState"})
TYPE(InvincibilityPadlock)
TYPE(KeyProviderOnDeathState, JsonId{"KeyProviderOnDeathState"})
TYPE(KeyProviderOnDeath)
TYPE(BonusRewardProvider)

bool InvincibilityPadlock::IsAttackAllowed(const Piece* piece, const CellAttackInfo&) const {
  return !piece->States.GetState<InvincibilityPadlockState>()->StillRequiresKeys();
}

void KeyProviderSystem::Start() {
  battleTargets_.PieceAdded.add([this](Piece* target) { HandleTarget(target); });
  // The event covers targets added later; those already present need this pass.
  for (Piece* target : battleTargets_.BattleTargetPieces()) HandleTarget(target);
}

void KeyProviderSystem::HandleTarget(Piece* target) {
  if (target->States.HasState<KeyProviderOnDeathState>())
    target->DeathSequenceStarted.add([this, target] { StartProvidingKeys(target); });
}

InvincibilityPadlockState* KeyProviderSystem::GetValidPadlockState() const {
  for (const Piece* target : battleTargets_.BattleTargetPieces())
    if (auto* state = target->States.GetState<InvincibilityPadlockState>();
        state && state->StillRequiresKeys())
      return state;
  return nullptr;
}

void KeyProviderSystem::StartProvidingKeys(Piece* provider) {
  // Chosen when the provider starts dying, not when its keys arrive. If no padlock lacks keys at
  // that moment, they go to nobody.
  InvincibilityPadlockState* padlock = GetValidPadlockState();
  if (!padlock) return;
  const float delay = provider->GetComponent<KeyProviderOnDeath>()->delayBeforeProviding;
  StartedProvidingKeys(provider, padlock->piece, delay);
  // Captures nothing, because the coroutine outlives this lambda object; its parameters are copied
  // into the coroutine's own frame.
  auto deliver = [](InvincibilityPadlockState* to, std::int32_t keys, float seconds) -> Step {
    co_yield BoardTime::Wait(seconds);
    to->ProvideKeys(keys);
  };
  auto& fiber = keyProvidingFibers_.emplace_back(std::make_unique<Fiber>());
  fiber->Start(deliver(padlock, provider->States.GetState<KeyProviderOnDeathState>()->KeyAmount, delay));
  fiber->Step();
}

void KeyProviderSystem::Tick() {
  // Runs backwards so that an erase shifts only fibers already stepped.
  for (std::size_t i = keyProvidingFibers_.size(); i-- > 0;)
    if (!keyProvidingFibers_[i]->Step())
      keyProvidingFibers_.erase(keyProvidingFibers_.begin() + static_cast<std::ptrdiff_t>(i));
}

void BonusRewardProviderSystem::Start() {
  // The money is paid later, on the target's own `Removed` event.
  battleTargets_.PieceRemoved.add([this](Piece* target) {
    if (const auto* reward = target->GetComponent<BonusRewardProvider>())
      target->Removed.add([this, reward] { AddReward(reward->amountOfMoneyToProvide); });
  });
}

}  // namespace DunmereGameBoard
