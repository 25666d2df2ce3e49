/*
 * Sets up a duel on top of the common systems. Bullets, simulation and targets are wired much as
 * for battles, but with a collision, world and evaluator setup of the duel's own. One counter made
 * over the targets feeds both the goals and the enemy system.
 */
#include "board/factory/PvpGameBoardFactory.h"

#include "board/battles/BattleTargetEvaluation.h"
#include "board/battles/BulletHitLogic.h"
#include "board/battles/MovableTargets.h"
#include "board/battles/PvpEnemySystem.h"

namespace DunmereGameBoard {
namespace {

class PvpTargetEvaluatorSetupProvider final : public ITargetEvaluationSetupProvider {
 public:
  const TargetEvaluationSetup& GetSetup() const override {
    return LoadTargetEvaluationSetup("PvpTargetEvaluatorSetup");
  }
};

}  // namespace

void PvpGameBoardFactory::CreateSystems(GameBoard& board, GameBoardFactoryDependencyRegistry& dependencies) {
  // Both lookups throw if the base has not registered these types, so this must run after its
  // common part.
  auto& resolver = dependencies.Get<CompositeAttackResolver>();
  auto& evaluation = dependencies.Get<CompositeTargetEvaluation>();

  auto& hitLogic = *board.Make<BulletHitLogic>(*board.Attacking());
  auto& simulation = *board.Make<BulletSimulation>(engine::Vec2{4, 40}, *board.Make<PvpCollisionProvider>());
  auto& targets = *board.Make<BattleTargetSystem>(board, resolver, hitLogic,
                                                  *board.Make<PvpBattleWorldFactory>(), simulation);
  auto& bullets = *board.Make<BulletCreator>(board, targets, "pvpbullet", MatchColors::Yellow);
  // Joins the shared composite, so the common power targeting also takes in the duel's targets.
  evaluation.AddEvaluator(
      &board.Add<BattleTargetEvaluation>(targets, PvpTargetEvaluatorSetupProvider(), board));
  auto& alive = *board.Make<PvpBattlePiecesAliveCounter>(targets);
  // The goals tracker is dereferenced unchecked; the base added it before this call.
  board.GetSystem<IGoalsTracker>()->RegisterExternalGoalTracker(board.Make<PvpExternalGoalTracker>(alive));

  // A shot of the enemy begins to move on the step after it was fired.
  board.AddSystem(&targets);
  board.Add<MovableBattleTargetSystem>(targets, board);
  board.Add<BulletSpawnLogicSystem>(board.Pieces, bullets);
  // Takes the same counter as the goal tracker, so the two cannot disagree on the count.
  board.Add<PvpEnemySystem>(bullets, board, *board.CreateRandom(), alive, targets);
}

}  // namespace DunmereGameBoard
