/*
 * Builds a game board for a level document. A registry picks the factory for the document's stage
 * type; that factory makes the board, gives it the common systems in a fixed order and then lets
 * the stage type add its own. Subclasses replace gravity and spawner or append rules through
 * virtual calls, and a dependency registry hands them the shared attack resolver and target
 * evaluation.
 */
#include "board/factory/GameBoardFactory.h"

#include <algorithm>

#include "board/areas/LevelRegions.h"
#include "board/areas/ScrollingBoard.h"
#include "board/areas/UnlockableAreas.h"
#include "board/blockers/Cages.h"
#include "board/blockers/Cherries.h"
#include "board/blockers/Collectors.h"
#include "board/blockers/CrumblingWall.h"
#include "board/blockers/DeathCountdown.h"
#include "board/blockers/DropCollectibles.h"
#include "board/blockers/Flounder.h"
#include "board/blockers/Launchers.h"
#include "board/blockers/MegaBlocker.h"
#include "board/blockers/Mirror.h"
#include "board/blockers/Rabbits.h"
#include "board/blockers/RetractableBlocker.h"
#include "board/blockers/Snowman.h"
#include "board/blockers/Spreader.h"
#include "board/powers/BoosterSystem.h"
#include "board/powers/Magic.h"
#include "board/powers/PowerPieces.h"
#include "board/powers/PowerTargets.h"
#include "board/powers/Seeker.h"
#include "board/rules/Carpets.h"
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
  // Checked before anything is built, because LevelUnboxingSystem reads this record later without
  // a test.
  if (!levelData.GetData<LevelBasicData>()) throw engine::Error("The level document has no basic record 'b'");
  const TargetEvaluationSetup& evaluators = LoadTargetEvaluationSetup("CellTargetEvaluatorSetup");

  auto gameBoard = std::make_unique<GameBoard>(BoardCoreAssets::LoadPieceDefinitions(),
                                               BoardCoreAssets::LoadSettings(), seed, movesTracker);
  GameBoard& board = *gameBoard;
  Pieces& pieces = board.Pieces;
  GameBoardFactoryDependencyRegistry dependencies;

  auto* record = levelData.GetData<GravityFeatureData>();
  // Without a gravity record pieces fall down. The direction is made in the board because gravity
  // and spawner are built on a reference to it and outlive this call.
  auto& direction = *board.Make<GravityDirection>(record ? record->Direction : GravityDirectionOptions::Down);
  // Made now because the region system needs it, but added only after the spawner, which puts it
  // behind both in tick order.
  IGravitySystem& gravity = *CreateGravitySystem(board, direction);
  board.Add<LevelRegionSystem>(board, gravity);
  ISpawnerSystem& spawner = *board.AddSystem(CreateSpawnerSystem(board, direction));
  board.AddSystem(&gravity);
  auto& matching = board.Add<MatchingSystem>(board, *board.Make<MatchDestinationFinder>(board.Cells));

  // The attack system holds the composite, not the cell resolver, so a resolver added later still
  // takes part. Cells are asked first, and the first resolver to yield a hit wins.
  auto& resolver = *board.Make<CompositeAttackResolver>();
  resolver.AddAttackResolver(board.Make<CellAttackResolver>(board));
  // Found again by its exact type: Get<CompositeAttackResolver> matches, while asking for the base
  // IAttackResolver would throw.
  dependencies.Register(resolver);
  auto& attack = board.Add<AttackSystem>(board, resolver);
  board.Add<RetractableBlockerSystem>(board);
  auto& goals = board.Add<GoalsTracker>(board);
  board.Add<UnlockableAreasSystem>(board, gravity, goals);
  board.Add<SeekerSystem>();

  auto& evaluation = *board.Make<CompositeTargetEvaluation>();
  dependencies.Register(evaluation);
  // Serves twice, as a system of the board and as the first evaluator in the composite that stage
  // types may extend.
  evaluation.AddEvaluator(&board.Add<CellTargetEvaluation>(board, evaluators));
  board.Add<PowerTargetEvaluation>(evaluation, board, goals);
  auto& combos = board.Add<PowerComboSystem>(board);
  auto& colorRules = *board.Make<ColorGroupRuleFactory>(board, *board.CreateRandom());
  board.Add<CarpetAttackSystem>(pieces, attack);
  board.Add<RandomMatchColorsAssignmentSystem>(board, spawner, colorRules);
  board.Add<SpreaderSystem>(board, attack, combos, matching);
  auto& stability = board.Add<StabilityMonitoringSystem>(board);
  auto& hints = board.Add<HintSystem>(board, stability);
  board.Add<ShuffleSystem>(board, stability, hints);
  board.Add<BoosterSystem>(board);
  board.Add<ActivePowerPiecesSystem>();
  board.Add<RabbitBushSystem>(board);
  board.Add<FlounderSystem>(gravity, attack, pieces);
  board.Add<SwapTutorialSystem>(board);
  board.Add<DropCollectorSystem>(board.Cells, pieces, board.Input);
  board.Add<CageSystem>(pieces, matching, attack);
  board.Add<CherryCollectorSystem>(pieces, attack);
  board.Add<CrumblingWallSystem>(pieces);
  board.Add<MegaBlockerSystem>(pieces);
  board.Add<SnowmanSystem>(pieces, board.Cells);
  board.Add<LevelUnboxingSystem>(board);
  board.Add<PowerPieceUtility>(board);
  board.Add<PowerPieceContainerSystem>(pieces);
  board.Add<MirrorSystem>(pieces, attack);
  board.Add<LimitedCollectorSystem>(pieces, goals, attack, board.PieceDefinitionDatabase);
  board.Add<LauncherSystem>(board, goals, attack);
  board.Add<DeathCountdownSystem>(board, movesTracker);
  board.Add<MagicColorPickerSystem>(board.Cells, board.PieceDefinitionDatabase, matching);
  board.Add<PortalSystem>(board, gravity);
  // Runs last, since stage types look up systems added above, such as ShuffleSystem or the goals
  // tracker. The registry dies with this call, but the objects it points to stay with the board.
  CreateSystems(board, dependencies);
  return gameBoard;
}

// Only makes the system. CreateGameBoard adds it, so an override that added it too would put it in
// twice.
IGravitySystem* GameBoardFactoryBase::CreateGravitySystem(GameBoard& gameBoard,
                                                          const IGravityDirection& direction) {
  return gameBoard.Make<GravitySystem>(gameBoard, direction);
}
ISpawnerSystem* GameBoardFactoryBase::CreateSpawnerSystem(GameBoard& gameBoard,
                                                          const IGravityDirection& direction) {
  return gameBoard.Make<TopSpawnerSystem>(gameBoard, direction);
}

namespace {

// Differs from the base in fall and spawning, and adds scrolling behind the common systems. It has
// no fields, so an instance made for a single call is enough.
class ScrollingGameBoardFactory final : public GameBoardFactoryBase {
  IGravitySystem* CreateGravitySystem(GameBoard& board, const IGravityDirection& direction) override {
    return board.Make<ScrollingBoardGravitySystem>(board, direction);
  }
  ISpawnerSystem* CreateSpawnerSystem(GameBoard& board, const IGravityDirection& direction) override {
    return board.Make<ScrollingBoardSpawnSystem>(board, direction);
  }
  void CreateSystems(GameBoard& board, GameBoardFactoryDependencyRegistry&) override {
    board.Add<ScrollingBoardSystem>(board);
  }
};

}  // namespace

std::unique_ptr<GameBoard> CollectGoalGameBoardFactory::CreateGameBoard(std::int32_t seed,
                                                                        const LevelData& levelData,
                                                                        IMovesTracker& movesTracker) {
  // The mere presence of the record decides, whatever it contains.
  if (levelData.GetData<ScrollingLevelFeatureData>())
    return ScrollingGameBoardFactory().CreateGameBoard(seed, levelData, movesTracker);
  // The qualified name calls the base directly; a plain call would come back here without end.
  return GameBoardFactoryBase::CreateGameBoard(seed, levelData, movesTracker);
}

std::unique_ptr<GameBoard> RegistryGameBoardFactory::CreateGameBoard(std::int32_t seed,
                                                                     const LevelData& levelData,
                                                                     IMovesTracker& movesTracker) {
  IGameBoardFactory* factory = registry_.TryGetObject(levelData);
  // Reached for an unknown stage id, which does not fall back to the default, and for a missing or
  // empty id when no default was registered.
  if (!factory) throw engine::Error("No game board factory found");
  return factory->CreateGameBoard(seed, levelData, movesTracker);
}

LevelUnboxingSystem::LevelUnboxingSystem(GameBoard& gameBoard) {
  // The handler captures this, so the system must stay in place as long as the input can raise the
  // event. With UnboxingMoves at 2, two moves bring the count to 0 and a third leaves it there.
  gameBoard.Input.MadeMove.add([this](const SwapInputInfo&) {
    if (movesLeft_ > 0) --movesLeft_;
  });
}
void LevelUnboxingSystem::LoadLevelData(const LevelData& levelData) {
  movesLeft_ = levelData.GetData<LevelBasicData>()->UnboxingMoves;
}

// Takes only pieces with a Power component and lists each once. HasActivePowerPieces shows the
// change from the next tick, not at once.
void ActivePowerPiecesSystem::AddActivePowerPiece(Piece* piece) {
  if (piece->GetComponent<Power>() && std::find(active_.begin(), active_.end(), piece) == active_.end())
    active_.push_back(piece);
}

BUILDER(GameBoardFactorySystem)

GameBoardFactorySystem GameBoardFactorySystem::Build() {
  // Both live on the heap because the factory keeps a reference to the registry: moving the struct
  // leaves the registry's address alone, and the factory, the later member, is destroyed first.
  // The registry starts empty, so stage types must register before a board can be created.
  auto registry = std::make_unique<StageTypeRegistry<IGameBoardFactory>>();
  auto factory = std::make_unique<RegistryGameBoardFactory>(*registry);
  return {std::move(registry), std::move(factory)};
}

}  // namespace DunmereGameBoard
