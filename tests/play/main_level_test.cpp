/*
 * Plays whole levels from the home view to the board and back, and checks what is told, paid,
 * saved and left on the screen. The fixture answers the pop-ups itself, so a test steers a session
 * by its counters and flags instead of by touches. Session events and those answers write lines
 * into one list, and their order is what the tests compare. Flows run as fibers: start one, wait
 * with runUntil, change the board, wait again. The tests at the end do without the fixture, some
 * with two games in turn on one storage folder.
 */
#include <fmt/format.h>
#include <gmock/gmock.h>

#include "board/battles/BattleData.h"
#include "board/levels/LevelDatabase.h"
#include "board/rules/Goals.h"
#include "engine/canvas/Text.h"
#include "engine/render/Drawing.h"
#include "engine/scene/Scene.h"
#include "engine/storage/Storage.h"
#include "foundation/assets/AssetModel.h"
#include "foundation/boot/Boot.h"
#include "foundation/composition/Container.h"
#include "meta/economy/inventory/ClientInventory.h"
#include "meta/economy/lives/Lives.h"
#include "play/mainlevels/MainLevelAttemptFlow.h"
#include "play/stages/CollectGoals.h"
#include "player/progress/MainProgression.h"
#include "support/Folder.h"
#include "support/LevelPlay.h"
#include "support/LevelScreen.h"
#include "ui/animations/AnimationLogics.h"
#include "ui/localization/LocalizationRuntime.h"
#include "ui/screens/ButtonBinders.h"
#include "ui/views/ViewFramework.h"

using namespace Dunmere;
using Continue::ContinueFlowResult;
using levelscreen::board;
using testing::ElementsAre;

namespace {

// The game composed like the boot does it, with somebody who answers the pop-ups.
class MainLevel : public testing::Test,
                  public IPreAttemptFlowFactory,
                  public Continue::IContinueFlowFactory,
                  public IUncompletedLevelAttemptLivesConsumer {
 protected:
  // A flow that gives its answer at once and then yields a single time. The co_yield is also what
  // makes Run a coroutine, so it can't be dropped as an idle step.
  struct Answer final : IFiberRunnable {
    explicit Answer(std::function<void()> f) : give(std::move(f)) {}
    Step Run() override {
      give();
      co_yield nullptr;
    }
    std::function<void()> give;
  };
  // The line is written when the flow is created, the answer given when it runs. The counter is
  // compared before it goes down: with attempts at 1 the first pop-up says play (1 <= 0 is false)
  // and the second, at 0, says abandoned.
  std::shared_ptr<IFiberRunnable> CreatePreAttemptFlow(std::shared_ptr<BoardEngine::LevelData>,
                                                       EnumeratorResult<bool> wasAbandoned,
                                                       bool hasLostLife) override {
    told.push_back(hasLostLife ? "pop-up with a lost life" : "pop-up");
    return std::make_shared<Answer>([=, this] { wasAbandoned.set(attempts-- <= 0); });
  }
  // Lives are granted without a condition, so an attempt in these tests is not held up by missing
  // ones.
  std::shared_ptr<IFiberRunnable> CreatePreAttemptLivesFlow(EnumeratorResult<bool> hasLives) override {
    return std::make_shared<Answer>([=] { hasLives.set(true); });
  }
  // Grants as many continues as the counter holds, each worth 5 moves, which are added before the
  // result is set so that the level goes on with moves to spend. Once the counter is used up the
  // result stays unset, and the level ends as lost. The error is thrown from inside the running
  // flow, not while it is created.
  std::shared_ptr<IFiberRunnable> Create(std::shared_ptr<BoardEngine::LevelData>,
                                         play::ILevelAttempt* attempt,
                                         EnumeratorResult<ContinueFlowResult> result) override {
    return std::make_shared<Answer>([=, this] {
      if (continueFails) throw engine::Error("No continue view factory found for level");
      if (continues-- <= 0) return;
      attempt->Moves().AddMoves(5);
      result.set(ContinueFlowResult::Continued);
    });
  }
  // Reports success, so the life counts as taken. The seconds vary from run to run, which is why
  // the tests compare only the start of this line.
  bool TryConsume(std::int32_t seconds) override {
    told.push_back(fmt::format("life after {} s", seconds));
    return true;
  }

  // Several calls in the constructor drop the result: they are made only so that the system is
  // resolved before the first level starts.
  template <class T>
  T& get() {
    return *container.Resolve<T>();
  }
  // Has the container hand out this object wherever T is injected. The constructor calls it after
  // Configure and before the first get, so that the flows resolved later receive the fixture's
  // answers.
  template <class T>
  void answer(T* by) {
    container.Configuration.ForAll().WhenInjecting<T>().UseObject(by);
  }
  MainLevel() {
    BootStrapping::Boot::Configure(container);
    answer<IPreAttemptFlowFactory>(this);
    answer<Continue::IContinueFlowFactory>(this);
    answer<IUncompletedLevelAttemptLivesConsumer>(this);
    get<QuellarModules::Localization::ILocalizationRuntime>();
    get<QuellarModules::CanvasViews::IInputController>();
    get<Buttons::ICanvasViewButtonEvents>();
    get<GameObjectAnimations::ClientGameObjectAnimationsSystem>();
    get<Larkspire::ClientInventory::ClientInventorySystem>();
    get<DunmereGameBoard::CollectGoals::CollectGoalSystem>();
    levelscreen::addHomeTabs(container);
    auto& events = get<ILevelSessionEvents>();
    // Adds a handler that writes one line for each event. The name is captured by value because
    // the handler runs long after this call has returned. The moves are left out as long as there
    // is no attempt, so a line reads "started main.normal.normal" at first and "result
    // main.normal.normal, completed, 12 moves" after a win.
    auto tell = [this](auto& event, std::string name) {
      event.add([this, name](const ILevelSessionData& data) {
        sessionIds.push_back(data.SessionId());
        metrics = data.GetCustomData<MainLevels::IMainLevelAttemptMetrics>();
        std::string moves = metrics->LevelAttempt()
                                ? fmt::format(", {} moves", metrics->LevelAttempt()->Moves().CurrentMoves())
                                : "";
        told.push_back(fmt::format("{} {}{}{}", name, data.Context().GetFullContextKey(),
                                   data.CompletedLevel() ? ", completed" : "", moves));
      });
    };
    tell(events.SessionStarted, "started");
    tell(events.AbandonedPreAttempt, "abandoned");
    tell(events.AttemptStarted, "attempt");
    tell(events.Continue, "continue");
    tell(events.FinalResult, "result");
    tell(events.SessionEnded, "ended");
    // The home view has to be on the stack before a level starts, since expectHome later looks for
    // this very controller. The check is an EXPECT because an ASSERT returns from its function,
    // which a constructor doesn't allow.
    home = get<Controllers::IMainViewControllerFactory>().Create();
    fibers.Run(get<Controllers::IPresentationControllerStack>().Push(home));
    EXPECT_TRUE(game.runUntil([this] { return fibers.IsDone(); }));
  }
  void start() { fibers.Run(get<IMainLevelFlowFactory>().Create()); }
  // An idle board isn't enough: while the view for running out of moves is up, the level is not
  // being played.
  bool playing() { return levelscreen::idle() && !game.object("OutOfMovesView"); }
  // Goes through the tracker with a negative amount, so 12 moves left become 12 - 12 = 0 and the
  // level notices that it has run out.
  void spendAllMoves() { board()->MovesTracker.AddMoves(-board()->MovesTracker.CurrentMoves()); }
  // Back home, with nothing left behind and the screen clear.
  void expectHome() {
    // A failed ASSERT leaves only this helper; the calling test carries on after it.
    ASSERT_TRUE(levelscreen::collectUntil(game, [this] { return fibers.IsDone(); }));
    game.step(2);
    // The stack knows its owners by another interface than the one home is kept as, so the cast is
    // needed to compare the same object.
    EXPECT_EQ(get<IFullScreenStack>().Top(), std::dynamic_pointer_cast<IFullScreenOwner>(home));
    std::vector<std::string> views;
    // The names are compared as a complete list: a pop-up that stayed behind fails the test just
    // as a missing MainView does.
    for (auto* view : get<QuellarModules::ViewFramework::IViewStack>().Views())
      views.push_back(view->gameObject()->name());
    EXPECT_THAT(views, ElementsAre("MainView"));
    EXPECT_FALSE(engine::Drawing::fill) << "the screen is covered";
    EXPECT_FALSE(levelscreen::visuals());
  }

  // Members are destroyed from the bottom up: the fibers first, then the container, the game last.
  // Keep that order, as the handlers held by the container's objects write into the fields above
  // it.
  Game game;
  // How many pop-ups are answered with play, and how many continues are granted. The defaults let
  // a lost level be tried again and again, but not continued.
  int attempts = 100, continues = 0;
  bool continueFails = false;
  // Session ids are noted for session events only, so the two lists don't run in step: pop-ups and
  // lives add a line but no id.
  std::vector<std::string> told, sessionIds;
  MainLevels::IMainLevelAttemptMetrics* metrics = nullptr;  // of the last session
  std::shared_ptr<Controllers::IPresentationController> home;
  DIContainer container;
  FiberRunner fibers;
};

TEST_F(MainLevel, IsContinuedLostPlayedAgainWonAndPaid) {
  continues = 1;
  // Taken before the win, because the payment is checked as a difference and not as an absolute
  // amount.
  const int coins = get<IInventoryService>().GetAmount("Coin");
  start();
  ASSERT_TRUE(game.runUntil([this] { return playing(); }));
  spendAllMoves();
  // Waiting for playing() alone could succeed at once, on the state before the flow has noticed
  // the last move. The new line proves that the continue has happened.
  ASSERT_TRUE(game.runUntil([this] { return told.back().starts_with("continue") && playing(); }));
  // The reference turns empty when its board is destroyed. Waiting for that and for playing()
  // together makes sure that the next board is the one of the second attempt.
  const engine::Ref<DunmereGameBoard::VisualBoard> first = levelscreen::visuals();
  spendAllMoves();
  ASSERT_TRUE(game.runUntil([&] { return !first && playing(); }));
  board()->GetSystem<DunmereGameBoard::IGoalsTracker>()->ForceGoalsComplete();
  ASSERT_TRUE(game.runUntil([this] { return game.object("LevelCompleteView") != nullptr; }));
  expectHome();
  // The life is taken after the lost session has ended and before the next one starts, and the
  // second pop-up is told about it. The second attempt ends with 12 moves because its goals are
  // completed before a move is made.
  EXPECT_THAT(told, ElementsAre("started main.normal.normal", "attempt main.normal.normal", "pop-up",
                                "continue main.normal.normal, 5 moves", "result main.normal.normal, 0 moves",
                                "ended main.normal.normal, 0 moves", testing::StartsWith("life after "),
                                "started main.normal.normal", "attempt main.normal.normal",
                                "pop-up with a lost life", "result main.normal.normal, completed, 12 moves",
                                "ended main.normal.normal, completed, 12 moves"));
  // The first id belongs to the lost session and the last to the won one: trying again opens a new
  // session, while the continue stayed within the old one.
  EXPECT_NE(sessionIds.front(), sessionIds.back());
  EXPECT_EQ(get<IMainProgressionModel>().Progress(), 1);
  const int paid = get<IMainLevelRewardModel>().Amount();
  EXPECT_GT(paid, 100) << "the moves left over pay as well";
  EXPECT_EQ(get<IInventoryService>().GetAmount("Coin"), coins + paid + 500)
      << "the level and the first chest";
}

TEST_F(MainLevel, LeftInThePopUpAfterALossCostsALifeForTheLossOnly) {
  // The pop-up before the first attempt is answered with play, the one after the loss with
  // leaving. No continue is granted, so the loss is final.
  attempts = 1;
  start();
  ASSERT_TRUE(game.runUntil([this] { return playing(); }));
  spendAllMoves();
  expectHome();
  // Leaving the second pop-up must not add another line: two lives would mean that the attempt
  // which wasn't played was charged too.
  EXPECT_EQ(std::ranges::count_if(told, [](const std::string& line) { return line.starts_with("life"); }), 1);
  EXPECT_EQ(get<IMainProgressionModel>().Progress(), 0);
}

// An error in any step: the player is home again, the screen is clear, and the next level can be played.
TEST_F(MainLevel, ThatFailsEndsInOrder) {
  // Both flags have to be set before the start: one prepares the game for the logged exception,
  // the other makes the continue flow throw once the moves are gone.
  game.exceptionsExpected = continueFails = true;
  start();
  ASSERT_TRUE(game.runUntil([this] { return playing(); }));
  spendAllMoves();
  expectHome();
  EXPECT_TRUE(std::ranges::any_of(game.log, [](const Game::Line& line) {
    return line.text.find("No continue view factory found for level") != line.text.npos;
  }));
  // The flag is still set, but it matters only when the moves run out, so the board can be reached
  // again and shows that no flow was left hanging.
  start();
  ASSERT_TRUE(game.runUntil([this] { return playing(); }));
}

TEST_F(MainLevel, ThatCantBePlayedCostsNothing) {
  // The test changes the level's data in place, through the pointer the provider shares. A copy is
  // therefore kept and put back at the end; expectHome returns only from itself when it fails, so
  // the data is restored then as well.
  auto level = get<IMainLevelProvider>().TryGetCurrentLevel()->LevelData();
  const BoardEngine::LevelData whole = *level;
  level->RemoveData<DunmereGameBoard::LevelBasicData>();
  start();
  expectHome();
  EXPECT_THAT(told, testing::Not(testing::Contains(testing::StartsWith("life"))));
  *level = whole;
}

TEST_F(MainLevel, IsNoneBeforeTheFirstAndAfterTheLast) {
  // Progress counts the levels won and the number starts at 1, so progress 0 is level 1 and levels
  // - 1 is the last one. One step further on either side there is no level, and the number is 0.
  const int levels = get<BoardEngine::ILevelDatabaseLocator>().GetLevelDatabase().NumAvailable();
  struct Case {
    int progress, number;
  } cases[] = {{0, 1}, {levels - 1, levels}, {levels, 0}, {-1, 0}};
  for (const Case& c : cases) {
    get<IMainProgressionModelWriter>().SetProgress(c.progress);
    // Starts at a value that no case expects, so the 0 of the failing cases has to be written by
    // the call.
    std::int32_t number = -1;
    EXPECT_EQ(get<IMainLevelProvider>().TryGetLevelNumber(number), c.number > 0);
    EXPECT_EQ(number, c.number);
    EXPECT_EQ(get<IMainLevelProvider>().TryGetCurrentLevel() != nullptr, c.number > 0);
  }
}

TEST_F(MainLevel, PaysByItsDifficultyAndItsPowerPieces) {
  using DunmereGameBoard::LevelDifficulty;
  auto& rewards = get<IMainLevelRewardModel>();
  int changes = 0;
  rewards.AmountChanged.add([&] { ++changes; });
  // A battle stage counts only from progress 30 on: at 29 the very hard level pays 500 for its
  // difficulty, at 30 a normal one pays 1000 for its battle. Progress 30 without a battle stays at
  // 100, and so does a difficulty outside the enumeration.
  struct Case {
    LevelDifficulty difficulty;
    bool battle;
    int progress, coins;
  } cases[] = {{LevelDifficulty::Normal, false, 30, 100},
               {LevelDifficulty::Hard, false, 0, 300},
               {LevelDifficulty::VeryHard, true, 29, 500},
               {LevelDifficulty::Normal, true, 30, 1000},
               {static_cast<LevelDifficulty>(7), false, 0, 100}};
  for (const Case& c : cases) {
    BoardEngine::LevelData level;
    auto basic = std::make_shared<DunmereGameBoard::LevelBasicData>();
    basic->Difficulty = c.difficulty;
    level.SetData(basic);
    auto battle = std::make_shared<DunmereGameBoard::BattleData>();
    // The flag serves as a size: true gives one stage, false leaves the list empty although the
    // battle data is there.
    battle->Stages.resize(c.battle);
    level.SetData(battle);
    // Progress comes before Reset, as the amount depends on both the level and the progress.
    get<IMainProgressionModelWriter>().SetProgress(c.progress);
    rewards.Reset(level);
    EXPECT_EQ(rewards.Amount(), c.coins);
  }
  // One change for each of the five cases, whose neighbouring amounts all differ.
  EXPECT_EQ(changes, 5);

  // Back to the first level, since the cases above left another progress behind.
  get<IMainProgressionModelWriter>().SetProgress(0);
  start();
  ASSERT_TRUE(game.runUntil([this] { return playing(); }));
  const auto* shown = AssetModels::Create<engine::Object>("MainLevels/MainLevelReward")
                          ->place()
                          ->find("Amount")
                          ->object()
                          ->get<engine::Text>();
  // A round base, so that what the six pieces add can be read off directly: 310 - 300 = 10.
  rewards.SetAmount(300);
  std::int32_t x = 0;
  // The pieces go side by side into the cells from (0, 0) to (5, 0). Each cell is emptied before
  // its new piece is created, and x moves on only in the second statement, so both use the same
  // cell.
  for (const char* id : {"b", "b", "m", "h", "v", "s"}) {
    board()->Pieces.Remove(board()->Pieces.GetMainPieceAt({x, 0}, BoardEngine::OnlyEnabledCells));
    rewards.AddPowerPiece(*board()->Pieces.CreatePieceAt(id, {x++, 0}));
  }
  // The reward itself holds the full amount at once; only the label below takes its time.
  EXPECT_EQ(rewards.GetReward()->GameItemsPackage->Items.at(0).Amount, 310);
  // Begins with an entry so that back() is valid in the first round. Only values that differ from
  // the last one are added, so the size tells how many steps the label showed.
  std::vector<int> counted{0};
  game.runUntil([&] {
    if (const int now = std::stoi(shown->text()); now != counted.back()) counted.push_back(now);
    return counted.back() == 310;
  });
  EXPECT_GT(counted.size(), 20u) << "it counts up, however many changes came at once";
  EXPECT_TRUE(std::ranges::is_sorted(counted));
  EXPECT_EQ(counted.back(), 310);
}

TEST(MainLevels, GoOnWhereThePlayerStopped) {
  Folder folder;
  engine::App::Options options;
  options.scene = "PlayTest";
  options.storage = folder.path();
  // Lives outside the block because it has to outlast the first game, which must be gone before
  // the second one opens the same folder.
  std::int32_t moves = 0;
  {
    Game game(options);
    ASSERT_TRUE(levelscreen::enter(game));
    const engine::Ref<DunmereGameBoard::VisualBoard> first = levelscreen::visuals();
    board()->GetSystem<DunmereGameBoard::IGoalsTracker>()->ForceGoalsComplete();
    // Without this wait, enter could find the won board still standing and take it for the second
    // level.
    ASSERT_TRUE(game.runUntil([&] { return !first; }));
    ASSERT_TRUE(levelscreen::enter(game));
    moves = board()->MovesTracker.CurrentMoves();
    engine::storage::saveToDisk();  // as when the game is closed
  }
  Game game(options);
  ASSERT_TRUE(levelscreen::enter(game));
  EXPECT_EQ(board()->MovesTracker.CurrentMoves(), moves);
  // The first level starts with 12 moves, so equal counts alone wouldn't show that the progress
  // was kept.
  EXPECT_NE(moves, 12) << "the second level";
}

TEST(MainLevels, EndWithAViewThatStays) {
  engine::App::Options options;
  play::document(1);  // opens the levels
  // The number of levels is needed for the options, before there is a game whose container could
  // be asked.
  BoardEngine::RuntimeLevelDatabaseLocator levels{BoardEngine::LevelBundleLoader(nullptr)};
  options.scene = "PlayTest";
  options.level = levels.GetLevelDatabase().NumAvailable();
  Game game(options);
  ASSERT_TRUE(levelscreen::enter(game));
  // A level may have several stages, so the goals are completed up to three times. The board can
  // be missing between two stages, and a wait that ends without the view just leads to the next
  // round.
  for (int stages = 0; stages < 3 && !game.object("NoMapCelebrationView"); ++stages) {
    if (auto* stage = board()) stage->GetSystem<DunmereGameBoard::IGoalsTracker>()->ForceGoalsComplete();
    levelscreen::collectUntil(game, [&] { return game.object("NoMapCelebrationView") != nullptr; });
  }
  // Long enough for the view to disappear or to be opened a second time, if either were to happen.
  game.step(300);
  EXPECT_EQ(
      std::ranges::count(engine::Scene::current().roots(), "NoMapCelebrationView", &engine::Object::name), 1);
  EXPECT_FALSE(levelscreen::visuals());
}

// Somebody new is in the first level without a touch.
TEST(MainLevels, BeginWithTheBoot) {
  engine::App::Options options;
  options.scene = "Boot";
  Game game(options);
  // The limit covers the whole way from the boot through loading to an idle board.
  ASSERT_TRUE(game.runUntil(levelscreen::idle, 1200));
}

TEST(MainLevels, AreFollowedByTheEndOfTheCharts) {
  Folder folder;
  engine::App::Options options;
  options.scene = "Boot";
  options.storage = folder.path();
  {
    Game game(options);
    // There is no container until the boot has composed the game, so it can't be asked for
    // straight after the game is created.
    ASSERT_TRUE(game.runUntil([] { return BootStrapping::Boot::Container() != nullptr; }));
    DIContainer& container = *BootStrapping::Boot::Container();
    const int levels =
        container.Resolve<BoardEngine::ILevelDatabaseLocator>()->GetLevelDatabase().NumAvailable();
    // Progress equal to the number of levels means that all are won. It is saved here so that the
    // second game already boots with it.
    container.Resolve<IMainProgressionModelWriter>()->SetProgress(levels);
    engine::storage::saveToDisk();
  }
  Game game(options);
  ASSERT_TRUE(game.runUntil([&] { return game.object("OutOfContentView") != nullptr; }, 1200));
  // The view must also stay: a home view that came a little later would be caught here.
  game.step(120);
  EXPECT_TRUE(game.object("OutOfContentView"));
  EXPECT_FALSE(game.object("MainView")) << "there is nothing to play";
}

}  // namespace
