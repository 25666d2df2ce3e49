/*
 * Scores a piece as the target of a homing attack, with one small rule for each blocker. Two
 * templates hold the tunable number: a single weight, or a value by piece type with a fallback.
 * Rules that depend on a blocker's system fetch its pointer in OnBoardStart and read it in
 * EvaluateTarget, so OnBoardStart has to run first; if that system is missing the pointer stays
 * null and the rule returns 0. The other rules look only at the piece, its states and the cells it
 * stands in or under. A negative result speaks against the target.
 */
#include "board/areas/UnlockableAreas.h"
#include "board/battles/Padlocks.h"
#include "board/blockers/Cherries.h"
#include "board/blockers/CrumblingWall.h"
#include "board/blockers/Flounder.h"
#include "board/blockers/Launchers.h"
#include "board/blockers/Rabbits.h"
#include "board/blockers/Spreader.h"
#include "board/kernel/Health.h"
#include "board/powers/TargetEvaluation.h"
#include "board/rules/Goals.h"
#include "board/rules/GravitySystem.h"

// What homing attacks think of blockers. On a level without the blocker every rule gives 0.
namespace DunmereGameBoard {
namespace {

// A rule with one weight for all pieces that meet its condition.
template <class D>
class WeightEvaluator : public Evaluator<D> {
 public:
  // With the default of 0, a rule that passes no weight of its own has no effect until the field
  // is set.
  explicit WeightEvaluator(std::int32_t w = 0) : weight(w) {}
  void fields(engine::Fields& f) override {
    // The base declares its own fields first; without this call they would be lost to this
    // override.
    TargetEvaluator::fields(f);
    f("weight", weight);
  }
  std::int32_t weight;
};
// A rule with a value for each piece type, and one for all others.
template <class D>
class ValueEvaluator : public Evaluator<D> {
 public:
  explicit ValueEvaluator(std::int32_t value = 0) : baseValue(value) {}
  void fields(engine::Fields& f) override {
    TargetEvaluator::fields(f);
    f("baseValue", baseValue);
  }
  // this-> is required: ValueOf comes from a base that depends on D, where the compiler does not
  // look up a plain name. A type without an entry gets baseValue.
  std::int32_t Worth(const Piece* piece) const { return this->ValueOf(piece->Definition().id, baseValue); }
  std::int32_t baseValue;
};

// An attack that carries the spreading tile is worth most where there is none yet.
class TargetEvaluatorSpreader final : public Evaluator<TargetEvaluatorSpreader> {
 public:
  void OnBoardStart(GameBoard& board, const std::vector<TargetEvaluator*>& evaluators) override {
    gravity_ = board.GetSystem<GravitySystem>();
    spreaderSystem_ = board.GetSystem<SpreaderSystem>();
    auto* tile = spreaderSystem_ ? spreaderSystem_->SpreadingPieceDefinition() : nullptr;
    // True only if the system and its tile definition were both found, so EvaluateTarget can use
    // spreaderSystem_ and the definition without testing them again.
    hasSpreaderGoal_ = tile && board.GetSystem<IGoalsTracker>()->FindGoalData(tile->id, MatchColors::None);
    // The first goal rule in the list is kept. This class has no weight of its own and borrows
    // from that rule, so without one it returns 0.
    for (TargetEvaluator* e : evaluators)
      if (!goalPieces_) goalPieces_ = dynamic_cast<TargetEvaluatorGoalPieces*>(e);
  }
  std::int32_t EvaluateTarget(const Piece* piece, const IGoalClassifier& goals, const Piece* attacker,
                              const Piece* payload) const override {
    if (!hasSpreaderGoal_ || !goalPieces_) return 0;
    // An attack here would spread nothing: the cell has the tile already, the attacker carries
    // none, or the piece is falling. The result is the exact negative of the goal rule for the
    // same arguments: if that gives 200, this gives -200, and together they make 0.
    if (spreaderSystem_->HasSpreadTile(piece->GetCell()) || !spreaderSystem_->HasSpreadPayload(attacker) ||
        IsFalling(piece))
      return -goalPieces_->EvaluateTarget(piece, goals, attacker, payload);
    // The weight belongs to the goal of the spreading tile, not to the piece that is struck.
    return goalPieces_->GetGoalWeight(spreaderSystem_->SpreadingPieceDefinition()->id);
  }

 private:
  bool IsFalling(const Piece* piece) const {
    // On a board without a gravity system nothing counts as falling.
    return gravity_ && GravityUtility::IsPieceOrPieceBelowFalling(piece, gravity_->GravityDirection());
  }
  const GravitySystem* gravity_ = nullptr;
  const SpreaderSystem* spreaderSystem_ = nullptr;
  const TargetEvaluatorGoalPieces* goalPieces_ = nullptr;
  bool hasSpreaderGoal_ = false;
};
TYPE(TargetEvaluatorSpreader)

// The last hit on a wall brings all of it down.
class TargetEvaluatorCrumblingWall final : public WeightEvaluator<TargetEvaluatorCrumblingWall> {
 public:
  TargetEvaluatorCrumblingWall() : WeightEvaluator(500) {}
  std::int32_t EvaluateTarget(const Piece* piece, const IGoalClassifier&, const Piece*,
                              const Piece*) const override {
    if (!piece->GetComponent<CrumblingWall>()) return 0;
    auto* health = piece->States.GetStateImplementing<IHealthState>();
    // With the default weight a wall piece at 1 hit point gives 500 and one at 2 gives 0. A piece
    // without a health state gives 0 as well.
    return health && health->GetHitPoints() <= 1 ? weight : 0;
  }
};
TYPE(TargetEvaluatorCrumblingWall)

// Clears the way under what must drop to the bottom.
class TargetEvaluatorHelpDropPieces final : public ValueEvaluator<TargetEvaluatorHelpDropPieces> {
 public:
  std::int32_t EvaluateTarget(const Piece* piece, const IGoalClassifier&, const Piece*,
                              const Piece*) const override {
    const Cell* cell = piece->GetCell();
    // Looks upwards from the cell above the target, and the nearer the find, the higher the score.
    // With baseValue 100 and searchDepth 3 the steps give 100, 50 and 33, as the division drops
    // the fraction. A missing neighbour makes cell null and ends the search.
    for (std::int32_t steps = 1; cell && steps <= searchDepth; ++steps) {
      cell = cell->GetNeighbor(Coord::Up, OnlyEnabledCells);
      if (cell && cell->HasComponentInAnyLayerImplementing<IDropCollectible>()) return baseValue / steps;
    }
    return 0;
  }
  void fields(engine::Fields& f) override {
    ValueEvaluator::fields(f);
    f("searchDepth", searchDepth);
  }
  // Counted in cells. At 0 or below the loop does not run and the rule gives 0.
  std::int32_t searchDepth = 3;
};
TYPE(TargetEvaluatorHelpDropPieces)

// Nothing hurts what still lacks its keys.
class TargetEvaluatorInvincibilityPadlock final
    : public WeightEvaluator<TargetEvaluatorInvincibilityPadlock> {
 public:
  // Ten times the size of the 500 that other rules here start with, and negative, so one of those
  // added to it still leaves -4500.
  TargetEvaluatorInvincibilityPadlock() : WeightEvaluator(-5000) {}
  std::int32_t EvaluateTarget(const Piece* piece, const IGoalClassifier&, const Piece*,
                              const Piece*) const override {
    auto* padlock = piece->States.GetState<InvincibilityPadlockState>();
    return padlock && padlock->StillRequiresKeys() ? weight : 0;
  }
};
TYPE(TargetEvaluatorInvincibilityPadlock)

class TargetEvaluatorUnlockableAreas final : public ValueEvaluator<TargetEvaluatorUnlockableAreas> {
 public:
  void OnBoardStart(GameBoard& board, const std::vector<TargetEvaluator*>&) override {
    unlockableAreasSystem_ = board.GetSystem<UnlockableAreasSystem>();
  }
  std::int32_t EvaluateTarget(const Piece* piece, const IGoalClassifier&, const Piece*,
                              const Piece*) const override {
    // All three conditions must hold: a goal piece of an area is worth nothing here if its
    // definition does not accept power hits, since such an attack could not open it.
    return unlockableAreasSystem_ && Accepts(piece->Definition().hitFlags, HitType::Power) &&
                   unlockableAreasSystem_->IsGoalPiece(piece)
               ? Worth(piece)
               : 0;
  }

 private:
  const UnlockableAreasSystem* unlockableAreasSystem_ = nullptr;
};
TYPE(TargetEvaluatorUnlockableAreas)

// What covers a cherry.
class TargetEvaluatorCherry final : public WeightEvaluator<TargetEvaluatorCherry> {
 public:
  std::int32_t EvaluateTarget(const Piece* piece, const IGoalClassifier&, const Piece*,
                              const Piece*) const override {
    // The question goes to the whole cell and not to the piece, so a piece on any layer scores
    // while a cherry shares its cell. A piece without a cell gives 0.
    return piece->GetCell() && piece->GetCell()->HasComponentInAnyLayer<Cherry>() ? weight : 0;
  }
};
TYPE(TargetEvaluatorCherry)

// The carpet over a flounder.
class TargetEvaluatorFlounder final : public ValueEvaluator<TargetEvaluatorFlounder> {
 public:
  TargetEvaluatorFlounder() : ValueEvaluator(500) {}
  void OnBoardStart(GameBoard& board, const std::vector<TargetEvaluator*>&) override {
    flounderSystem_ = board.GetSystem<FlounderSystem>();
  }
  std::int32_t EvaluateTarget(const Piece* piece, const IGoalClassifier&, const Piece*,
                              const Piece*) const override {
    return flounderSystem_ && flounderSystem_->IsPieceCoveringFlounder(piece) ? Worth(piece) : 0;
  }

 private:
  const FlounderSystem* flounderSystem_ = nullptr;
};
TYPE(TargetEvaluatorFlounder)

// A bush in which a rabbit lives.
class TargetEvaluatorRabbitBush final : public ValueEvaluator<TargetEvaluatorRabbitBush> {
 public:
  void OnBoardStart(GameBoard& board, const std::vector<TargetEvaluator*>&) override {
    rabbitBushSystem_ = board.GetSystem<RabbitBushSystem>();
  }
  std::int32_t EvaluateTarget(const Piece* piece, const IGoalClassifier& goals, const Piece*,
                              const Piece*) const override {
    auto* bush = piece->States.GetState<RabbitBushState>();
    // The bush must still be wanted as a goal and also be the home of some rabbit. The check is
    // made anew for each evaluation, so the score goes once either no longer holds.
    return bush && rabbitBushSystem_ && goals.IsGoalPiece(piece) &&
                   rabbitBushSystem_->RabbitPresenceChecker.DoesAnyRabbitHaveThisHomeState(bush)
               ? Worth(piece)
               : 0;
  }

 private:
  const RabbitBushSystem* rabbitBushSystem_ = nullptr;
};
TYPE(TargetEvaluatorRabbitBush)

class TargetEvaluatorLauncher final : public WeightEvaluator<TargetEvaluatorLauncher> {
 public:
  void OnBoardStart(GameBoard& board, const std::vector<TargetEvaluator*>&) override {
    if (auto* system = board.GetSystem<LauncherSystem>())
      launcherGoalTracking_ = &system->LauncherGoalTracking;
  }
  std::int32_t EvaluateTarget(const Piece* piece, const IGoalClassifier&, const Piece*,
                              const Piece*) const override {
    auto* launcher = piece->GetComponent<Launcher>();
    if (!launcher || !launcherGoalTracking_) return 0;
    auto* state = piece->States.GetState<LauncherState>();
    // A launcher that is disabled or has reached its goal gains nothing from more hits. The state
    // is read without a null test, so a piece with Launcher must also carry LauncherState.
    return state->IsDisabled || launcherGoalTracking_->HasReachedGoal(*state, *launcher) ? 0 : weight;
  }

 private:
  const LauncherGoalTracking* launcherGoalTracking_ = nullptr;
};
TYPE(TargetEvaluatorLauncher)

}  // namespace
}  // namespace DunmereGameBoard
