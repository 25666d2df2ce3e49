#include "board/factory/GameBoardFactory.h"

#include <algorithm>

#include "board/blockers/Cages.h"
#include "board/blockers/Carpets.h"
#include "board/blockers/Cherries.h"
#include "board/blockers/Collectors.h"
#include "board/blockers/CrumblingWall.h"
#include "board/blockers/DeathCountdown.h"
#include "board/blockers/DropCollectibles.h"
#include "board/blockers/Flounder.h"
#include "board/blockers/Launchers.h"
#include "board/blockers/LevelRegions.h"
#include "board/blockers/MegaBlocker.h"
#include "board/blockers/Mirror.h"
#include "board/blockers/Rabbits.h"
#include "board/blockers/RetractableBlocker.h"
#include "board/blockers/Snowman.h"
#include "board/blockers/Spreader.h"
#include "board/blockers/UnlockableAreas.h"
#include "board/powers/Magic.h"
#include "board/powers/PowerPieces.h"
#include "board/powers/PowerTargets.h"
#include "board/powers/Seeker.h"
#include "board/powers/boosters/BoosterSystem.h"
#include "board/rules/ColorAssignment.h"
#include "board/rules/GravitySystem.h"
#include "board/rules/HintSystem.h"
#include "board/rules/PortalSystem.h"
#include "board/rules/ShuffleSystem.h"
#include "board/rules/SpawnerSystem.h"
#include "board/rules/StabilityMonitoringSystem.h"
#include "board/tutorials/Tutorials.h"
#include "engine/resources/Resources.h"
#include "foundation/composition/Producer.h"

namespace DunmereGameBoard {

TYPE(StageTypeFeatureData, JsonId{"StageType"})

std::unique_ptr<GameBoard> GameBoardFactoryBase::CreateGameBoard(std::int32_t seed,
                                                                 const LevelData& levelData,
                                                                 IMovesTracker& movesTracker) {
  if (!levelData.GetData<LevelBasicData>()) throw engine::Error("The level document has no basic record 'b'");
  const TargetEvaluationSetup& evaluators = LoadTargetEvaluationSetup("CellTargetEvaluatorSetup");

  auto gameBoard = std::make_unique<GameBoard>(BoardCoreAssets::LoadPieceDefinitions(),
                                               BoardCoreAssets::LoadSettings(), seed, movesTracker);
  GameBoard& board = *gameBoard;
  Pieces& pieces = board.Pieces;
  GameBoardFactoryDependencyRegistry dependencies;
  auto add = [&board]<class T, class... A>(std::type_identity<T>, A&&... arguments) -> T& {
    return *board.AddSystem(board.Make<T>(std::forward<A>(arguments)...));
  };
#define ADD(System, ...) add(std::type_identity<System>() __VA_OPT__(, ) __VA_ARGS__)

  auto* record = levelData.GetData<GravityFeatureData>();
  auto& direction = *board.Make<GravityDirection>(record ? record->Direction : GravityDirectionOptions::Down);
  IGravitySystem& gravity = *CreateGravitySystem(board, direction);
  ADD(LevelRegionSystem, board, gravity);
  ISpawnerSystem& spawner = *board.AddSystem(CreateSpawnerSystem(board, direction));
  board.AddSystem(&gravity);
  auto& matching = ADD(MatchingSystem, board, *board.Make<MatchDestinationFinder>(board.Cells));

  auto& resolver = *board.Make<CompositeAttackResolver>();
  resolver.AddAttackResolver(board.Make<CellAttackResolver>(board));
  dependencies.Register(resolver);
  auto& attack = ADD(AttackSystem, board, resolver);
  ADD(RetractableBlockerSystem, board);
  auto& goals = ADD(GoalsTracker, board);
  ADD(UnlockableAreasSystem, board, gravity, goals);
  ADD(SeekerSystem);

  auto& evaluation = *board.Make<CompositeTargetEvaluation>();
  dependencies.Register(evaluation);
  evaluation.AddEvaluator(&ADD(CellTargetEvaluation, board, evaluators));
  ADD(PowerTargetEvaluation, evaluation, board, goals);
  auto& combos = ADD(PowerComboSystem, board);
  auto& colorRules = *board.Make<ColorGroupRuleFactory>(board, *board.CreateRandom());
  ADD(CarpetAttackSystem, pieces, attack);
  ADD(RandomMatchColorsAssignmentSystem, board, spawner, colorRules);
  ADD(SpreaderSystem, board, attack, combos, matching);
  auto& stability = ADD(StabilityMonitoringSystem, board);
  auto& hints = ADD(HintSystem, board, stability);
  ADD(ShuffleSystem, board, stability, hints);
  ADD(BoosterSystem, board);
  ADD(ActivePowerPiecesSystem);
  ADD(RabbitBushSystem, board);
  ADD(FlounderSystem, gravity, attack, pieces);
  ADD(SwapTutorialSystem, board);
  ADD(DropCollectorSystem, board.Cells, pieces, board.Input);
  ADD(CageSystem, pieces, matching, attack);
  ADD(CherryCollectorSystem, pieces, attack);
  ADD(CrumblingWallSystem, pieces);
  ADD(MegaBlockerSystem, pieces);
  ADD(SnowmanSystem, pieces, board.Cells);
  ADD(LevelUnboxingSystem, board);
  ADD(PowerPieceUtility, board);
  ADD(PowerPieceContainerSystem, pieces);
  ADD(MirrorSystem, pieces, attack);
  ADD(LimitedCollectorSystem, pieces, goals, attack, board.PieceDefinitionDatabase);
  ADD(LauncherSystem, board, goals, attack);
  ADD(DeathCountdownSystem, board, movesTracker);
  ADD(MagicColorPickerSystem, board.Cells, board.PieceDefinitionDatabase, matching);
  ADD(PortalSystem, board, gravity);
#undef ADD
  CreateSystems(board, dependencies);
  return gameBoard;
}

IGravitySystem* GameBoardFactoryBase::CreateGravitySystem(GameBoard& gameBoard,
                                                          const IGravityDirection& direction) {
  return gameBoard.Make<GravitySystem>(gameBoard, direction);
}
ISpawnerSystem* GameBoardFactoryBase::CreateSpawnerSystem(GameBoard& gameBoard,
                                                          const IGravityDirection& direction) {
  return gameBoard.Make<TopSpawnerSystem>(gameBoard, direction);
}

std::unique_ptr<GameBoard> RegistryGameBoardFactory::CreateGameBoard(std::int32_t seed,
                                                                     const LevelData& levelData,
                                                                     IMovesTracker& movesTracker) {
  IGameBoardFactory* factory = registry_.TryGetObject(levelData);
  if (!factory) throw engine::Error("No game board factory found");
  return factory->CreateGameBoard(seed, levelData, movesTracker);
}

LevelUnboxingSystem::LevelUnboxingSystem(GameBoard& gameBoard) {
  gameBoard.Input.MadeMove.add([this](const SwapInputInfo&) {
    if (movesLeft_ > 0) --movesLeft_;
  });
}
void LevelUnboxingSystem::LoadLevelData(const LevelData& levelData) {
  movesLeft_ = levelData.GetData<LevelBasicData>()->UnboxingMoves;
}

void ActivePowerPiecesSystem::AddActivePowerPiece(Piece* piece) {
  if (piece->GetComponent<Power>() && std::find(active_.begin(), active_.end(), piece) == active_.end())
    active_.push_back(piece);
}

BUILDER(GameBoardFactorySystem)

GameBoardFactorySystem GameBoardFactorySystem::Build() {
  auto registry = std::make_unique<StageTypeRegistry<IGameBoardFactory>>();
  auto factory = std::make_unique<RegistryGameBoardFactory>(*registry);
  return {std::move(registry), std::move(factory)};
}

}  // namespace DunmereGameBoard
