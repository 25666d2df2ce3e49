/*
 * Leads a player through the pop-ups around a level by pressing their buttons, and checks the
 * views, the coins and the logged events. Each test calls begin first, which composes the game,
 * goes home and starts the level's flow, so a pop-up is already on its way when it returns. From
 * then on tap waits for a button and presses it, while game.tap presses at once and serves for
 * touches that come too late. The logged events are kept by name in their order, with the values
 * of the latest of each kind, and a test clears the list before the part it wants to look at.
 */
#include <gmock/gmock.h>

#include "board/levels/LevelDatabase.h"
#include "board/rules/Goals.h"
#include "diagnostics/analytics/EventDefinitions.h"
#include "engine/canvas/Text.h"
#include "engine/render/Drawing.h"
#include "engine/scene/Scene.h"
#include "foundation/boot/Boot.h"
#include "foundation/boot/GameStart.h"
#include "foundation/composition/Container.h"
#include "foundation/json/MiniJSON.h"
#include "foundation/lifecycle/ApplicationLifeCycle.h"
#include "meta/economy/inventory/ClientInventory.h"
#include "play/flow/PauseLevel.h"
#include "play/mainlevels/FirstTimeUserExperienceAnalytics.h"
#include "play/mainlevels/MainLevelsAnalytics.h"
#include "play/mainlevels/Widgets.h"
#include "play/stages/CollectGoals.h"
#include "support/LevelScreen.h"
#include "ui/animations/AnimationLogics.h"
#include "ui/localization/LocalizationRuntime.h"
#include "ui/screens/ButtonBinders.h"
#include "ui/views/ViewFramework.h"

using namespace Dunmere;
using levelscreen::board;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// The game composed like the boot does it, and a player with a finger.
class PopUps : public testing::Test {
 protected:
  template <class T>
  T& get() {
    return *container.Resolve<T>();
  }
  // The level counts from 1 and progress from 0, so begin(2) sets progress 1. The order matters:
  // progress is set before the systems are resolved, and these, with the event handler, are in
  // place before the boot is declared complete, so that they hear of it.
  void begin(int level) {
    BootStrapping::Boot::Configure(container);
    auto& lifeCycle = get<QuellarModules::Foundation::IApplicationLifeCycleEvents>();
    get<IMainProgressionModelWriter>().SetProgress(level - 1);
    get<QuellarModules::Localization::ILocalizationRuntime>();
    get<QuellarModules::CanvasViews::IInputController>();
    get<Buttons::ICanvasViewButtonEvents>();
    get<GameObjectAnimations::ClientGameObjectAnimationsSystem>();
    get<Larkspire::ClientInventory::ClientInventorySystem>();
    get<DunmereGameBoard::CollectGoals::CollectGoalSystem>();
    levelscreen::addHomeTabs(container);
    get<MainLevelsAnalytics::MainLevelEventsLogger>();
    get<FirstTimeUserExperienceAnalytics::IFirstTimeUserExperienceAnalytics>();
    get<IAnalytics>().EventLogged.add([this](const std::string& name,
                                             const QuellarAnalytics::EventDefinition& definition,
                                             const engine::Table& record) {
      // Lets only the events about levels and their boards through. The tests compare complete
      // lists, which anything else logged on the way would upset.
      if (!name.starts_with("level") && name != "ftueFunnel" && name != "invalidBoardInput" &&
          name != "powerPiecesActivated")
        return;
      events.push_back(name);
      // Emptied first, so that a value which the new event doesn't carry isn't left over from the
      // one before.
      last[name].clear();
      // The record is searched by the parameter's name, but the value is stored under the member's
      // name, which the tests use. Text is kept as it is and the rest as JSON, so the number 5 is
      // compared as "5". A parameter that isn't in the record reads as an empty text.
      for (const auto& parameter : definition.EventParams)
        if (const engine::Value* value = record.find(parameter.ParamName))
          last[name][parameter.MemberName] = value->isText() ? value->text() : jsonEncode(*value);
    });
    lifeCycle.BootWasCompleted();
    home = get<Controllers::IMainViewControllerFactory>().Create();
    fibers.Run(get<Controllers::IPresentationControllerStack>().Push(home));
    EXPECT_TRUE(game.runUntil([this] { return fibers.IsDone(); }));
    // Started only after the home view has been pushed completely, as the level's flow opens over
    // it.
    play();
  }
  void play() { fibers.Run(get<IMainLevelFlowFactory>().Create()); }

  // Waits until the button can be pressed, then presses it.
  void tap(std::string path) {
    // The path is part of the failure message, since a failed wait leaves only this helper and the
    // test goes on with its next step.
    ASSERT_TRUE(game.runUntil([&] { return game.object(path) != nullptr; }, 1200)) << path;
    // The object exists before its button reacts; the extra steps give the pop-up time to open.
    game.step(40);
    game.tap(path);
    game.step(2);
  }
  // The offer to continue lies over a board that may already be idle, so it has to be ruled out as
  // well.
  bool playing() { return levelscreen::idle() && !game.object("ContinueViewCollectGoal"); }
  void expectLevel() {
    ASSERT_TRUE(game.runUntil([this] { return playing(); }, 1200));
  }
  void spendAllMoves() { board()->MovesTracker.AddMoves(-board()->MovesTracker.CurrentMoves()); }
  // Looks below each root of the scene and returns the first button found, or null when no level
  // is up.
  static DunmereGameBoard::PlayLevel::PauseMenuButton* pauseButton() {
    for (engine::Object* root : engine::Scene::current().roots())
      if (auto* button = root->getBelow<DunmereGameBoard::PlayLevel::PauseMenuButton>()) return button;
    return nullptr;
  }
  // The button is looked up anew for each press, because another level brings another button.
  void pause() {
    ASSERT_TRUE(pauseButton());
    tap(pauseButton()->object()->path());
  }
  int coins() { return get<IInventoryService>().GetAmount("Coin"); }

  // Keep the container below the event lists: it is destroyed before them, and the handler held by
  // its objects writes into them.
  Game game;
  std::vector<std::string> events;
  std::map<std::string, std::map<std::string, std::string>> last;  // values of the last event of each name
  std::shared_ptr<Controllers::IPresentationController> home;
  DIContainer container;
  FiberRunner fibers;
};

TEST_F(PopUps, LeadThroughALossAContinueAndAWin) {
  begin(2);
  tap("PreAttemptViewCollectGoal/Board/Play");
  // Pressed without waiting, while the pop-up is still on its way out. Were it accepted, the level
  // would be left and expectLevel would fail.
  game.tap("PreAttemptViewCollectGoal/Board/Close");  // too late, as the next one
  expectLevel();
  pause();
  tap("PauseLevelView/Board/Buttons/Resume");
  game.tap("PauseLevelView/Board/Buttons/Quit");
  // Time for a wrongly accepted quit to take effect before the board is checked.
  game.step(60);
  expectLevel();

  // Turned down: the level is lost and can be tried again.
  get<IInventoryService>().Set("Coin", 899, "");
  // The coins were set one short of the price before this, so that the offer comes up but can't be
  // paid.
  spendAllMoves();
  ASSERT_TRUE(game.runUntil([this] { return game.object("ContinueViewCollectGoal") != nullptr; }, 1200));
  EXPECT_EQ(game.object("ContinueViewCollectGoal/Board/Continue/Price/Cost")->get<engine::Text>()->text(),
            "900");
  // With too few coins the button leads to the shop. Closing that returns to the offer, which is
  // still open and can then be turned down.
  tap("ContinueViewCollectGoal/Board/Continue");
  tap("ShopView/Panel/Close");
  EXPECT_EQ(coins(), 899) << "one coin is missing";
  tap("ContinueViewCollectGoal/Board/Close");
  tap("PreAttemptViewCollectGoal/Board/Play");
  expectLevel();
  // Neither the pause nor the visit to the shop is logged. The failed level is followed by the two
  // reports about its board, and only then does the next attempt start.
  EXPECT_THAT(events, ElementsAre("ftueFunnel", "levelStarted", "ftueFunnel", "levelFailed",
                                  "powerPiecesActivated", "invalidBoardInput", "levelStarted", "ftueFunnel"));
  EXPECT_EQ(last["levelFailed"]["ContinuesUsed"], "0");
  EXPECT_EQ(last["invalidBoardInput"]["LevelEvent"], "levelFailed");

  // Paid: the same board goes on.
  events.clear();
  // Exactly the price, so that 0 has to be left afterwards.
  get<IInventoryService>().Set("Coin", 900, "");
  // Kept to show that a continue goes on with the same board object, whereas a new attempt would
  // build another.
  const engine::Ref<DunmereGameBoard::VisualBoard> same = levelscreen::visuals();
  spendAllMoves();
  tap("ContinueViewCollectGoal/Board/Continue");
  expectLevel();
  EXPECT_EQ(coins(), 0);
  EXPECT_EQ(levelscreen::visuals(), same.get());
  EXPECT_EQ(board()->MovesTracker.CurrentMoves(), 5);
  // A continue is neither a failure nor a start, so this event stands alone.
  EXPECT_THAT(events, ElementsAre("levelContinued"));
  EXPECT_EQ(last["levelContinued"]["MovesLeft"], "5");
  EXPECT_EQ(last["levelContinued"]["ContinuesUsed"], "1");

  events.clear();
  board()->GetSystem<DunmereGameBoard::IGoalsTracker>()->ForceGoalsComplete();
  // The flow ends only when the player is back home, so what is logged on the way is complete by
  // then.
  ASSERT_TRUE(game.runUntil([this] { return fibers.IsDone(); }, 1800));
  EXPECT_THAT(events,
              ElementsAre("levelCompleted", "powerPiecesActivated", "invalidBoardInput", "ftueFunnel"));
  // The event is logged when the win has already been counted: level 2 was played, and the
  // progression already stands at 3.
  EXPECT_EQ(last["levelCompleted"]["UserProgression"], "3");
  EXPECT_EQ(last["levelCompleted"]["LevelNumber"], "2");
  EXPECT_EQ(last["levelCompleted"]["Difficulty"], "Normal");
  EXPECT_EQ(last["powerPiecesActivated"]["LevelEvent"], "levelWon");
  EXPECT_EQ(last["ftueFunnel"]["StepDesc"], "Level 2 completed");
  // The continue had used up all coins, so whatever is there now was paid for the win. It is a
  // lower bound, as moves left over can raise the payment.
  EXPECT_GE(coins(), 100);
  game.step(30);  // the reward's view still goes
}

// With what the level asks for, whatever becomes of its document.
TEST_F(PopUps, TellHowHardTheLevelIs) {
  using DunmereGameBoard::LevelDifficulty;
  begin(2);
  // The flow that begin started has to be finished before the level's data is changed and the flow
  // is run again.
  tap("PreAttemptViewCollectGoal/Board/Close");
  ASSERT_TRUE(game.runUntil([this] { return fibers.IsDone(); }, 1200));
  auto level = get<IMainLevelProvider>().TryGetCurrentLevel()->LevelData();
  // The data is shared with the game and changed in place, so this copy is put back at the end.
  const BoardEngine::LevelData whole = *level;
  // A difficulty outside the enumeration gets the ordinary pop-up.
  struct Case {
    LevelDifficulty difficulty;
    std::string view;
  } cases[] = {{LevelDifficulty::Hard, "PreAttemptViewCollectGoalHard"},
               {LevelDifficulty::VeryHard, "PreAttemptViewCollectGoalSuperHard"},
               {static_cast<LevelDifficulty>(35), "PreAttemptViewCollectGoal"}};
  for (const Case& c : cases) {
    // A fresh object for each case, so the difficulty of the last one isn't changed behind the
    // level's back.
    auto basic = std::make_shared<DunmereGameBoard::LevelBasicData>();
    basic->Difficulty = c.difficulty;
    level->SetData(basic);
    play();
    ASSERT_TRUE(game.runUntil([&] { return game.object(c.view) != nullptr; })) << c.view;
    EXPECT_EQ(game.object(c.view + "/Board/Title/Label")->get<engine::Text>()->text(), "Level 2");
    // The goals come from other data than the difficulty, so both are still shown although the
    // basic data was replaced.
    EXPECT_EQ(game.object(c.view + "/Board/Goals")->place()->children().size(), 2u);
    tap(c.view + "/Board/Close");
    ASSERT_TRUE(game.runUntil([this] { return fibers.IsDone(); }, 1200));
  }
  // Without the basic data the pop-up still opens, but pressing play ends the flow instead of
  // bringing up a board, with exactly one error in the log.
  level->RemoveData<DunmereGameBoard::LevelBasicData>();
  play();
  tap("PreAttemptViewCollectGoal/Board/Play");
  ASSERT_TRUE(game.runUntil([this] { return fibers.IsDone(); }, 1200));
  EXPECT_EQ(std::ranges::count(game.log, engine::LogType::Error, &Game::Line::type), 1);
  *level = whole;
}

TEST_F(PopUps, LetThePlayerLeave) {
  begin(3);
  // Leaving before the attempt: no board has been built yet, so none may be there afterwards.
  tap("PreAttemptViewCollectGoal/Board/Close");
  ASSERT_TRUE(game.runUntil([this] { return fibers.IsDone(); }, 1200));
  EXPECT_FALSE(levelscreen::visuals());
  play();
  tap("PreAttemptViewCollectGoal/Board/Play");
  expectLevel();
  // Drops the events of the start, so that the list below holds those of leaving only.
  events.clear();
  pause();
  tap("PauseLevelView/Board/Buttons/Quit");
  // Stops at the moment when the screen starts to be covered. Later the pause view may be gone,
  // and the check after it would say nothing.
  ASSERT_TRUE(game.runUntil([] { return engine::Drawing::fill.has_value(); }));
  EXPECT_TRUE(game.object("PauseLevelView")) << "the level doesn't flash up before the dark";
  ASSERT_TRUE(game.runUntil([this] { return fibers.IsDone(); }, 1200));
  EXPECT_THAT(events, ElementsAre("levelAbandoned", "powerPiecesActivated", "invalidBoardInput"));
  // Level 3 means progress 2, which leaving must not change.
  EXPECT_EQ(get<IMainProgressionModel>().Progress(), 2);
  EXPECT_FALSE(levelscreen::visuals());
}

// Who asks for a pause when the level is won already loses nothing, and doesn't find it in the next one.
TEST_F(PopUps, APauseAskedForTooLateIsForgotten) {
  begin(2);
  tap("PreAttemptViewCollectGoal/Board/Play");
  expectLevel();
  levelscreen::win();
  game.step(2);
  // Called directly, since tap would first wait 40 steps and miss the moment between the win and
  // its view.
  pauseButton()->InvokeClick();
  ASSERT_TRUE(game.runUntil([this] { return game.object("LevelCompleteView") != nullptr; }));
  // A second request, now with the view of the win already open, has to be forgotten just like the
  // first.
  pauseButton()->InvokeClick();
  ASSERT_TRUE(levelscreen::collectUntil(game, [this] { return fibers.IsDone(); }));
  play();
  tap("PreAttemptViewCollectGoal/Board/Play");
  expectLevel();
  // A request that had been kept would open the pause view during these steps.
  game.step(60);
  EXPECT_FALSE(game.object("PauseLevelView"));
}

}  // namespace
