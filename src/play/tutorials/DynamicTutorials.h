/*
 * Declares lessons that appear when the board fits a scenario. Settings and scenarios are plain
 * data, passed member by member to fields(). The search takes the board, the scenarios and the
 * seen ids, and gives back one scenario with its cells, or nothing. DynamicTutorialSystem keeps
 * the seen ids and the fibers itself but refers to the board, the visuals factory and the attempt,
 * which must outlive it.
 */
#pragma once

#include "play/tutorials/TutorialVisuals.h"

// Lessons about what the board happens to offer: each once on a phone.
namespace DunmereGameBoard {

class DynamicTutorialSettings final {
 public:
  void fields(engine::Fields& f) {
    f("levelNumbersWithDynamicTutorialsEnabled", levelNumbersWithDynamicTutorialsEnabled),
        f("normalizedVerticalTextPosition", normalizedVerticalTextPosition);
  }
  std::vector<std::int32_t> levelNumbersWithDynamicTutorialsEnabled;
  float normalizedVerticalTextPosition = 0.15f;
};
// The numbers are written out, so a new order of the names leaves the values as they are.
enum class MatchMode : std::int32_t { Tap = 0, Swipe = 1 };
ENUM(MatchMode, Tap, Swipe)
struct DynamicTutorialScenario {
  std::string persistenceId, pieceTypeName, tutorialMessage;
  MatchMode matchMode = MatchMode::Tap;
  std::vector<std::string> currentComboPiecesId;
  void fields(engine::Fields& f) {
    f("persistenceId", persistenceId), f("matchMode", matchMode), f("pieceTypeName", pieceTypeName),
        f("tutorialMessage", tutorialMessage), f("currentComboPiecesId", currentComboPiecesId);
  }
};
class DynamicTutorialScenarios final {
 public:
  void fields(engine::Fields& f) { f("scenarios", scenarios_); }
  const std::vector<DynamicTutorialScenario>& Scenarios() const { return scenarios_; }

 private:
  std::vector<DynamicTutorialScenario> scenarios_;
};

class DynamicTutorialsPersistence final {
 public:
  DynamicTutorialsPersistence();
  bool HasBeenSeen(const std::string& id) const;
  void MarkAsSeen(const std::string& id);
  void Clear();

 private:
  std::vector<std::string> seenIds_;
};

struct ScenarioValidityInfo {
  // A copy, so the result does not depend on the list that was searched.
  DynamicTutorialScenario Scenario;
  std::vector<Coord> Coords;  // of the piece first
};
// What the board offers that has not been seen.
std::optional<ScenarioValidityInfo> TryFindingValidScenario(
    GameBoard& board, const std::vector<DynamicTutorialScenario>& scenarios,
    const DynamicTutorialsPersistence& persistence);

// Ends with its stage.
class DynamicTutorialSystem final {
 public:
  DynamicTutorialSystem(GameBoard& gameBoard, Tutorials::ITutorialVisualsFactory& tutorialVisualsFactory,
                        IVisualLevelAttempt& visualLevelAttempt);
  static bool ShouldBeEnabledForLevelNumber(std::int32_t progress);
  void Start();

 private:
  void TryShow();
  Step TryShowDynamicTutorial();
  // Takes its argument by value: a coroutine keeps that copy in its own frame, where it stays
  // valid between steps.
  Step Show(ScenarioValidityInfo info);
  GameBoard& gameBoard_;
  Tutorials::ITutorialVisualsFactory& tutorialVisualsFactory_;
  IVisualLevelAttempt& visualLevelAttempt_;
  DynamicTutorialsPersistence persistence_;
  // Not owned; null means that no lesson is on screen.
  ITutorialVisuals* beingShown_ = nullptr;  // until the player has done what it asks for
  engine::ScopedToken moved_, boosterUsed_;
  FiberRunner fibers_{FiberBucket::Update};
};

}  // namespace DunmereGameBoard
