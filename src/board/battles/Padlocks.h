/*
 * Holds the key counts, settings and systems behind padlocks, key providers and money rewards.
 * Padlock and key provider components copy their configured numbers into a state of the piece, and
 * play works on that state. `KeyProviderSystem` takes the amount from a provider's state and
 * passes it to a padlock's `ProvideKeys`. `BonusRewardProviderSystem` needs no state: it reads the
 * component and keeps a running total. Both systems refer to a `BattleTargetSystem` they don't
 * own, which has to outlive them.
 */
#pragma once

#include "board/battles/BattleTargets.h"
#include "board/kernel/GameBoard.h"

namespace DunmereGameBoard {

class InvincibilityPadlockState final : public State<InvincibilityPadlockState> {
 public:
  bool SameValues(const InvincibilityPadlockState& o) const {
    // Compares the two numbers only; who listens to the event makes no difference.
    return KeysNeeded == o.KeysNeeded && CurrentKeyAmount == o.CurrentKeyAmount;
  }
  void fields(engine::Fields& f) override { f("kn", KeysNeeded), f("cka", CurrentKeyAmount); }
  // With 3 needed, 2 keys still block and 3 open. A surplus such as 4 stays open too, since
  // nothing caps the count.
  bool StillRequiresKeys() const { return CurrentKeyAmount < KeysNeeded; }
  void ProvideKeys(std::int32_t amount) {
    // A provider with no keys changes nothing, so listeners aren't told.
    if (amount == 0) return;
    CurrentKeyAmount += amount;
    // Raised after the addition, so listeners already read the new count.
    KeyAmountChanged();
  }
  std::int32_t KeysNeeded = 0, CurrentKeyAmount = 0;
  engine::Event<> KeyAmountChanged;
};

// Treasure chest: nothing hits it before it has all its keys.
class InvincibilityPadlock final : public PieceComponentWith<InvincibilityPadlockState>,
                                   public IAttackHitFilter {
 public:
  void SetInitialState(InvincibilityPadlockState& state) const override {
    // A setting of 0 makes the test 0 < 0, so such a padlock is open from the start.
    state.KeysNeeded = initialKeysNeeded;
  }
  bool IsAttackAllowed(const Piece* piece, const CellAttackInfo& attackInfo) const override;
  void fields(engine::Fields& f) override { f("initialKeysNeeded", initialKeysNeeded); }
  std::int32_t initialKeysNeeded = 0;
};

class KeyProviderOnDeathState final : public State<KeyProviderOnDeathState> {
 public:
  bool SameValues(const KeyProviderOnDeathState& o) const { return KeyAmount == o.KeyAmount; }
  void fields(engine::Fields& f) override { f("kr", KeyAmount); }
  std::int32_t KeyAmount = 0;
};

// Barrel: hands its keys to a padlock when it dies.
class KeyProviderOnDeath final : public PieceComponentWith<KeyProviderOnDeathState> {
 public:
  void SetInitialState(KeyProviderOnDeathState& state) const override { state.KeyAmount = initialKeyAmount; }
  void fields(engine::Fields& f) override {
    f("initialKeyAmount", initialKeyAmount), f("delayBeforeProviding", delayBeforeProviding);
  }
  std::int32_t initialKeyAmount = 0;
  float delayBeforeProviding = 0.5f;  // seconds
};

class KeyProviderSystem final : public ISystem, public ITickableSystem {
 public:
  explicit KeyProviderSystem(BattleTargetSystem& battleTargetSystem) : battleTargets_(battleTargetSystem) {}
  void Start() override;
  void Tick() override;
  // Of the first target that still lacks keys, or none.
  InvincibilityPadlockState* GetValidPadlockState() const;
  engine::Event<Piece*, Piece*, float> StartedProvidingKeys;  // from, to, seconds until they arrive

 private:
  void HandleTarget(Piece* target);
  void StartProvidingKeys(Piece* provider);

  BattleTargetSystem& battleTargets_;
  // One for each delivery under way; `Tick` erases those that have finished.
  std::vector<std::unique_ptr<Fiber>> keyProvidingFibers_;
};

// Coin box: holds money for whoever defeats it.
class BonusRewardProvider final : public PieceComponent {
 public:
  void fields(engine::Fields& f) override { f("amountOfMoneyToProvide", amountOfMoneyToProvide); }
  std::int32_t amountOfMoneyToProvide = 0;
};

// Adds up the money of defeated targets.
class BonusRewardProviderSystem final : public ISystem {
 public:
  explicit BonusRewardProviderSystem(BattleTargetSystem& battleTargetSystem)
      : battleTargets_(battleTargetSystem) {}
  void Start() override;
  void AddReward(std::int32_t amount) {
    // The sum grows before the event: with 50 collected, a reward of 20 lets listeners read 70
    // while they receive 20.
    RewardAmount += amount;
    RewardAdded(amount);
  }
  std::int32_t RewardAmount = 0;
  engine::Event<std::int32_t> RewardAdded;

 private:
  BattleTargetSystem& battleTargets_;
};

}  // namespace DunmereGameBoard
