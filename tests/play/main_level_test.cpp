#include <fmt/format.h>
#include <gmock/gmock.h>

#include "board/rules/Goals.h"
#include "engine/scene/Scene.h"
#include "foundation/boot/Boot.h"
#include "foundation/composition/Container.h"
#include "meta/economy/inventory/ClientInventory.h"
#include "meta/economy/lives/Lives.h"
#include "play/mainlevels/MainLevelAttemptFlow.h"
#include "play/mainlevels/MainProgression.h"
#include "play/stages/LevelAttempts.h"
#include "support/Folder.h"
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
  struct Answer final : IFiberRunnable {
    explicit Answer(std::function<void()> f) : give(std::move(f)) {}
    Step Run() override {
      give();
      co_yield nullptr;
    }
    std::function<void()> give;
  };
  std::shared_ptr<IFiberRunnable> CreatePreAttemptFlow(std::shared_ptr<BoardEngine::LevelData>,
                                                       EnumeratorResult<bool> wasAbandoned) override {
    told.push_back("pop-up");
    return std::make_shared<Answer>([=, this] { wasAbandoned.set(attempts-- <= 0); });
  }
  std::shared_ptr<IFiberRunnable> CreatePreAttemptLivesFlow(EnumeratorResult<bool> hasLives) override {
    return std::make_shared<Answer>([=] { hasLives.set(true); });
  }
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
  bool TryConsume(std::int32_t seconds) override {
    told.push_back(fmt::format("life after {} s", seconds));
    return true;
  }

  template <class T>
  T& get() {
    return *container.Resolve<T>();
  }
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
    auto& events = get<ILevelSessionEvents>();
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
    tell(events.SessionStarted, "started"), tell(events.AbandonedPreAttempt, "abandoned");
    tell(events.AttemptStarted, "attempt"), tell(events.Continue, "continue");
    tell(events.FinalResult, "result"), tell(events.SessionEnded, "ended");
    home = get<Controllers::IMainViewControllerFactory>().Create();
    fibers.Run(get<Controllers::IPresentationControllerStack>().Push(home));
    EXPECT_TRUE(game.runUntil([this] { return fibers.IsDone(); }));
  }
  void start() { fibers.Run(get<IMainLevelFlowFactory>().Create()); }
  bool playing() { return levelscreen::idle() && !game.object("OutOfMovesView"); }
  void spendAllMoves() { board()->MovesTracker.AddMoves(-board()->MovesTracker.CurrentMoves()); }
  // Back home, with nothing left behind and the screen clear.
  void expectHome() {
    ASSERT_TRUE(game.runUntil([this] { return fibers.IsDone(); }, 1200));
    game.step(2);
    EXPECT_EQ(get<IFullScreenStack>().Top(), std::dynamic_pointer_cast<IFullScreenOwner>(home));
    for (auto* view : get<QuellarModules::ViewFramework::IViewStack>().Views())
      ADD_FAILURE() << view->gameObject()->name() << " still stands";
    EXPECT_FALSE(levelscreen::visuals());
  }

  Game game;
  int attempts = 100, continues = 0;
  bool continueFails = false;
  std::vector<std::string> told, sessionIds;
  MainLevels::IMainLevelAttemptMetrics* metrics = nullptr;  // of the last session
  std::shared_ptr<Controllers::IPresentationController> home;
  DIContainer container;
  FiberRunner fibers;
};

TEST_F(MainLevel, IsContinuedLostPlayedAgainWonAndPaid) {
  continues = 1;
  const int coins = get<IInventoryService>().GetAmount("Coin");
  start();
  ASSERT_TRUE(game.runUntil([this] { return playing(); }));
  spendAllMoves();
  ASSERT_TRUE(game.runUntil([this] { return told.back().starts_with("continue") && playing(); }));
  const engine::Ref<DunmereGameBoard::VisualBoard> first = levelscreen::visuals();
  spendAllMoves();
  ASSERT_TRUE(game.runUntil([&] { return !first && playing(); }));
  board()->GetSystem<DunmereGameBoard::IGoalsTracker>()->ForceGoalsComplete();
  ASSERT_TRUE(game.runUntil([this] { return game.object("LevelCompleteView") != nullptr; }));
  expectHome();
  EXPECT_THAT(told, ElementsAre("started main.normal.normal", "attempt main.normal.normal", "pop-up",
                                "continue main.normal.normal, 5 moves", "result main.normal.normal, 0 moves",
                                "ended main.normal.normal, 0 moves", testing::StartsWith("life after "),
                                "started main.normal.normal", "attempt main.normal.normal", "pop-up",
                                "result main.normal.normal, completed, 12 moves",
                                "ended main.normal.normal, completed, 12 moves"));
  EXPECT_NE(sessionIds.front(), sessionIds.back());
  EXPECT_EQ(get<IMainProgressionModel>().Progress(), 1);
  EXPECT_EQ(get<IInventoryService>().GetAmount("Coin"), coins + 100);
}

}  // namespace
