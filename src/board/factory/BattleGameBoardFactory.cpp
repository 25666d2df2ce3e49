/*
 * Adds the rules of target battles to a board that already has the common ones. The target system
 * sits at the centre: hit logic, the shared attack resolver and the bullet simulation go into it,
 * and respawning, abilities, keys and rewards are built on it. Objects that depend on each other
 * are made first, then added in the order the board is to run them.
 */
#include "board/factory/BattleGameBoardFactory.h"

#include "board/battles/BattleTargetEvaluation.h"
#include "board/battles/BulletHitLogic.h"
#include "board/battles/Bullets.h"
#include "board/battles/ClearPowerPieceAbility.h"
#include "board/battles/CreatePieceAbility.h"
#include "board/battles/MovableTargets.h"
#include "board/battles/Padlocks.h"
#include "board/battles/SqueezeGameBoardAbility.h"
#include "board/rules/ShuffleSystem.h"

namespace DunmereGameBoard::Battles {

void BattleGameBoardFactory::CreateSystems(GameBoard& board,
                                           GameBoardFactoryDependencyRegistry& dependencies) {
  auto& hitLogic = *board.Make<BulletHitLogic>(*board.Attacking());
  auto& simulation =
      *board.Make<BulletSimulation>(engine::Vec2{0, 30}, *board.Make<DefaultBulletCollision>());
  auto& targets =
      *board.Make<BattleTargetSystem>(board, dependencies.Get<CompositeAttackResolver>(), hitLogic,
                                      *board.Make<BattleDataWorldFactory>(), simulation);
  auto* movable = board.Make<MovableBattleTargetSystem>(targets, board);
  auto& creator = *board.Make<BulletCreator>(board, targets, "bullet", MatchColors::None);
  auto* evaluation =
      board.Make<BattleTargetEvaluation>(targets, *board.Make<BattleTargetEvaluatorSetupProvider>(), board);
  // The common power targeting was built on this same composite, so battle targets now count there
  // too.
  dependencies.Get<CompositeTargetEvaluation>().AddEvaluator(evaluation);

  // Built from the targets but added ahead of them, so it comes first in the order of systems.
  board.AddSystem(evaluation);
  board.AddSystem(&targets);
  board.AddSystem(movable);
  board.Add<BulletSpawnLogicSystem>(board.Pieces, creator);
  board.Add<RespawnSystem>(targets);
  // The lookup of ShuffleSystem is dereferenced unchecked; the base adds that system before it
  // calls CreateSystems.
  board.Add<SqueezeGameBoardAbilitySystem>(targets, board, *board.GetSystem<ShuffleSystem>(),
                                           *board.Stability());
  board.Add<ClearPowerPieceAbilitySystem>(targets, board);
  board.Add<CreatePieceAbilitySystem>(targets, board);
  board.Add<KeyProviderSystem>(targets);
  board.Add<BonusRewardProviderSystem>(targets);
}

}  // namespace DunmereGameBoard::Battles
