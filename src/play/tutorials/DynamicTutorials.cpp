/*
 * Shows a short tutorial in the middle of a level when the board happens to offer a fitting
 * situation, each scenario once per player. Every change in moves and every booster used starts a
 * fiber that waits for a resting board, looks for an unseen scenario and runs it as a single
 * tutorial step. The seen ids are kept in local storage. One pointer to the visuals now on show
 * keeps a second tutorial from starting over the first.
 */
#include "play/tutorials/DynamicTutorials.h"

#include <algorithm>

#include "board/powers/BoosterSystem.h"
#include "board/rules/Goals.h"
#include "foundation/assets/AssetModel.h"
#include "foundation/console/Console.h"
#include "foundation/prefs/LocalStorage.h"

namespace DunmereGameBoard {

TYPE(DynamicTutorialSettings)
TYPE(DynamicTutorialScenarios)

static const DynamicTutorialSettings& settings() {
  return *AssetModels::Get<DynamicTutorialSettings>("DynamicTutorials/DynamicTutorialSettings");
}

static LocalStorageJSONObject<std::vector<std::string>> storedSeenIds() {
  return LocalStorageJSONObject<std::vector<std::string>>(
      std::make_shared<PlayerPrefsUnsignedString>("dynamicTutorials", "seen"));
}
// Read from storage once; afterwards the list in memory answers, and each change writes it back
// whole.
DynamicTutorialsPersistence::DynamicTutorialsPersistence() : seenIds_(storedSeenIds().Load()) {}
bool DynamicTutorialsPersistence::HasBeenSeen(const std::string& id) const {
  return std::ranges::find(seenIds_, id) != seenIds_.end();
}
void DynamicTutorialsPersistence::MarkAsSeen(const std::string& id) {
  // Does not look for duplicates: the search passes over seen scenarios, so an id it finds is not
  // yet in the list.
  seenIds_.push_back(id);
  storedSeenIds().Save(seenIds_);
}
void DynamicTutorialsPersistence::Clear() {
  seenIds_.clear();
  storedSeenIds().Save(seenIds_);
}

// The order of the scenarios is their priority: the whole board is searched for the first before
// the second gets its turn. Within a scenario the first fitting piece wins. The result is empty
// when nothing fits.
std::optional<ScenarioValidityInfo> TryFindingValidScenario(
    GameBoard& board, const std::vector<DynamicTutorialScenario>& scenarios,
    const DynamicTutorialsPersistence& persistence) {
  for (const DynamicTutorialScenario& scenario : scenarios) {
    if (persistence.HasBeenSeen(scenario.persistenceId)) continue;
    for (Piece* piece : board.Pieces.IteratePieces(OnlyEnabledCells)) {
      const Coord at = piece->GetCell()->coord;
      if (scenario.matchMode == MatchMode::Tap) {
        // A tap needs just the one piece, so its cell is the only coordinate.
        if (piece->Definition().id == scenario.pieceTypeName) return ScenarioValidityInfo{scenario, {at}};
        continue;
      }
      // The other mode looks for powers side by side and ignores the scenario's piece type. A
      // power at (3, 4) with others at (4, 4) and (3, 5) yields all three cells.
      if (!piece->GetComponent<Power>()) continue;
      std::vector<Coord> cells{at};
      for (Coord side : GetNeighbors(at))
        if (Piece* next = board.Pieces.GetMainPieceAt(side, OnlyEnabledCells);
            next && next->GetComponent<Power>())
          cells.push_back(side);
      // The piece's own cell is always in the list, so a second entry means that at least one
      // neighbour is a power too.
      if (cells.size() > 1) return ScenarioValidityInfo{scenario, cells};
    }
  }
  return {};
}

DynamicTutorialSystem::DynamicTutorialSystem(GameBoard& gameBoard,
                                             Tutorials::ITutorialVisualsFactory& factory,
                                             IVisualLevelAttempt& attempt)
    : gameBoard_(gameBoard), tutorialVisualsFactory_(factory), visualLevelAttempt_(attempt) {}

bool DynamicTutorialSystem::ShouldBeEnabledForLevelNumber(std::int32_t progress) {
  const auto& levels = settings().levelNumbersWithDynamicTutorialsEnabled;
  // The setting counts levels from one and progress from zero: progress 4 asks for level 5.
  return std::ranges::find(levels, progress + 1) != levels.end();
}

void DynamicTutorialSystem::Start() {
  moved_ = gameBoard_.MovesTracker.MovesAmountChanged.add([this](std::int32_t) { TryShow(); });
  boosterUsed_ =
      visualLevelAttempt_.BoosterUtility().OnBoosterUsed.add([this](const auto&...) { TryShow(); });
  // The board may offer something before the first move, when neither event has been raised yet.
  TryShow();
}
void DynamicTutorialSystem::TryShow() {
  // Several of these may be waiting at once, which is why the conditions are checked after the
  // wait and not here.
  fibers_.Run(TryShowDynamicTutorial());
}

Step DynamicTutorialSystem::TryShowDynamicTutorial() {
  // Gives the change that led here a frame to start moving the board, which might still look
  // stable now.
  co_yield nullptr;
  while (gameBoard_.GameboardPausing.IsPaused() || !gameBoard_.Stability()->IsBoardStable()) co_yield nullptr;
  if (gameBoard_.MovesTracker.CurrentMoves() == 0 || beingShown_ ||
      gameBoard_.GetSystem<IGoalsTracker>()->CompletedAllGoals())
    co_return;
  const auto& scenarios =
      *AssetModels::Get<DynamicTutorialScenarios>("DynamicTutorials/DynamicTutorialScenarios");
  auto info = TryFindingValidScenario(gameBoard_, scenarios.Scenarios(), persistence_);
  if (!info) co_return;
  // Marked before it is shown, so that a tutorial broken off half way does not come back.
  persistence_.MarkAsSeen(info->Scenario.persistenceId);
  co_yield Show(*info);
}

Step DynamicTutorialSystem::Show(ScenarioValidityInfo info) {
  std::shared_ptr<ITutorialVisuals> visuals = tutorialVisualsFactory_.Create(visualLevelAttempt_);
  beingShown_ = visuals.get();
  // The next may begin while this one waits for the board to rest: it leaves nothing in its way.
  auto leave = [this, visuals] {
    // A following tutorial may have put its own visuals here, and those must stay. The lambda
    // shares ownership of the visuals, so their address cannot be reused and mistaken for these.
    if (beingShown_ == visuals.get()) beingShown_ = nullptr;
    visuals->Clear();
  };
  // Registered before the tutorial starts, so that its visuals are also cleared when the fiber
  // ends early.
  co_yield Fiber::OnExit{leave};
  std::shared_ptr<TutorialStepWithOverlay> step;
  if (info.Scenario.matchMode == MatchMode::Tap)
    step = std::make_shared<TutorialStepTapPiece>();
  else
    step = std::make_shared<TutorialStepSwap>();
  // The cells that are highlighted are also the only ones in the input mask.
  step->FocusedCells = step->InputMask = info.Coords;
  step->Text = info.Scenario.tutorialMessage;
  step->NormalizedVerticalPosition = settings().normalizedVerticalTextPosition;
  auto listener = std::make_shared<TutorialRunnerListener>(gameBoard_);
  TutorialRunner runner(gameBoard_, *visuals, listener);
  runner.Start({step});
  while (runner.IsRunning()) {
    // Its darkness would cover the pause menu, and nobody could leave either.
    while (gameBoard_.GameboardPausing.IsPaused()) co_yield nullptr;
    runner.Step();
    // The runner can still be busy when the tutorial's logic is over. Leaving now makes way for
    // the next one; that leave runs again at the exit does no harm to a successor, thanks to its
    // comparison.
    if (beingShown_ == visuals.get() && !listener->IsTutorialLogicRunning()) leave();
    co_yield nullptr;
  }
}

namespace DynamicTutorialsCommands {

static void ClearSeenFlags() {
  // The temporary object loads the list, empties it and saves it empty.
  DynamicTutorialsPersistence().Clear();
}
CONSOLE_COMMAND("DynamicTutorials.Clear", "Dynamic tutorials are shown once more", ClearSeenFlags)

}  // namespace DynamicTutorialsCommands
}  // namespace DunmereGameBoard
