/*
 * Builds the systems of a battle and joins them to the board. The target system receives the hit
 * logic, the world factory and the bullet simulation, and the systems for movement, bullets,
 * respawning and abilities then work on that one target system. The evaluation serves both the
 * board and the composite evaluation, which is how homing attacks come to know the targets.
 */
#include "board/battles/BattleGameBoardFactory.h"

#include "board/battles/BattleTargetEvaluation.h"
#include "board/battles/BulletHitLogic.h"
#include "board/battles/Bullets.h"
#include "board/battles/ClearPowerPieceAbility.h"
#include "board/battles/CreatePieceAbility.h"
#include "board/battles/MovableTargets.h"
#include "board/battles/SqueezeGameBoardAbility.h"
#include "board/blockers/Padlocks.h"
#include "board/rules/ShuffleSystem.h"

namespace DunmereGameBoard::Battles {

void BattleGameBoardFactory::CreateSystems(GameBoard& board,
                                           GameBoardFactoryDependencyRegistry& dependencies) {
  auto& hitLogic = *board.Make<BulletHitLogic>(*board.Attacking());
  auto& simulation =
      *board.Make<BulletSimulation>(engine::Vec2{0, 30}, *board.Make<DefaultBulletCollision>());
  // Made before the systems below, since they take it by reference.
  auto& targets =
      *board.Make<BattleTargetSystem>(board, dependencies.Get<CompositeAttackResolver>(), hitLogic,
                                      *board.Make<BattleDataWorldFactory>(), simulation);
  auto* movable = board.Make<MovableBattleTargetSystem>(targets, board);
  auto& creator = *board.Make<BulletCreator>(board, targets, "bullet", MatchColors::None);
  auto* evaluation =
      board.Make<BattleTargetEvaluation>(targets, *board.Make<BattleTargetEvaluatorSetupProvider>(), board);
  // Adding the evaluation to the board alone would not make the composite ask it.
  dependencies.Get<CompositeTargetEvaluation>().AddEvaluator(evaluation);

  board.AddSystem(evaluation);
  board.AddSystem(&targets);
  board.AddSystem(movable);
  board.AddSystem(board.Make<BulletSpawnLogicSystem>(board.Pieces, creator));
  board.AddSystem(board.Make<RespawnSystem>(targets));
  // The shuffle system is dereferenced here, so it must already be on the board.
  board.AddSystem(board.Make<SqueezeGameBoardAbilitySystem>(targets, board, *board.GetSystem<ShuffleSystem>(),
                                                            *board.Stability()));
  board.AddSystem(board.Make<ClearPowerPieceAbilitySystem>(targets, board));
  board.AddSystem(board.Make<CreatePieceAbilitySystem>(targets, board));
  board.AddSystem(board.Make<KeyProviderSystem>(targets));
  board.AddSystem(board.Make<BonusRewardProviderSystem>(targets));
}

}  // namespace DunmereGameBoard::Battles
