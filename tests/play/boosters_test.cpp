#include <gmock/gmock.h>

#include "board/levels/LevelDatabase.h"
#include "board/rules/Clusters.h"
#include "board/rules/Goals.h"
#include "engine/scene/Scene.h"
#include "foundation/boot/Boot.h"
#include "foundation/boot/GameStart.h"
#include "foundation/composition/Container.h"
#include "foundation/lifecycle/ApplicationLifeCycle.h"
#include "meta/economy/inventory/ClientInventory.h"
#include "play/boosters/BoosterModel.h"
#include "play/boosters/BoosterPanel.h"
#include "play/mainlevels/MainLevels.h"
#include "play/mainlevels/MainProgression.h"
#include "play/stages/LevelAttempts.h"
#include "support/LevelScreen.h"
#include "ui/animations/AnimationLogics.h"
#include "ui/localization/LocalizationRuntime.h"
#include "ui/screens/ButtonBinders.h"
#include "ui/views/ViewFramework.h"

using namespace Dunmere;
using BoardEngine::Coord;
using levelscreen::board;

namespace {

// The game composed like the boot does it, and a player with boosters and a finger.
class Boosters : public testing::Test {
 protected:
  template <class T>
  T& get() {
    return *container.Resolve<T>();
  }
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
    lifeCycle.BootWasCompleted();
    home = get<Controllers::IMainViewControllerFactory>().Create();
    fibers.Run(get<Controllers::IPresentationControllerStack>().Push(home));
    EXPECT_TRUE(game.runUntil([this] { return fibers.IsDone(); }));
    fibers.Run(get<IMainLevelFlowFactory>().Create());
  }
  void tap(std::string path) {
    ASSERT_TRUE(game.runUntil([&] { return game.object(path) != nullptr; }, 1200)) << path;
    game.step(40);
    game.tap(path);
    game.step(2);
  }
  void picture(const std::string& name) {
    if (const char* folder = std::getenv("PICTURES")) game.picture(std::string(folder) + "/" + name + ".png");
  }
  PlayFlow::InGameBoosterPanel& panel() {
    for (engine::Object* root : engine::Scene::current().roots())
      if (auto* found = root->getBelow<PlayFlow::InGameBoosterPanel>(true)) return *found;
    throw engine::Error("There is no panel");
  }
  void choose(const char* booster) {
    engine::Place* button = panel().GetButton(booster);
    const engine::Vec3 at = levelscreen::visuals()->BoardCamera()->worldToScreen(button->worldPosition());
    game.tap(at.xy());
    game.step(30);
    EXPECT_EQ(panel().SelectedBooster, PlayFlow::InventoryItem(booster));
  }
  void tapCell(Coord cell) { game.tap(levelscreen::visuals()->BoardPosToScreenPos(cell.ToVector2())); }
  Coord plainPiece() {
    Coord at{-1, -1};
    board()->Cells.Iterate(BoardEngine::OnlyEnabledCells, [&](BoardEngine::Cell* cell) {
      if (at.x < 0 && cell->GetPiece() && cell->GetPiece()->GetComponent<DunmereGameBoard::Matchable>())
        at = cell->coord;
    });
    return at;
  }
  bool settled() { return levelscreen::idle() && !panel().DisableAllBoosters; }
  int owned(const std::string& item) { return get<IInventoryService>().GetAmount(item); }

  Game game;
  std::shared_ptr<Controllers::IPresentationController> home;
  DIContainer container;
  FiberRunner fibers;
};

TEST_F(Boosters, AreUsedWithAFinger) {
  begin(12);
  for (const char* one : {"BoosterClearSingle", "BoosterClearCross", "BoosterShuffle"})
    get<IInventoryService>().Add(one, 1, "");
  tap("PreAttemptViewCollectGoal/Board/Play");
  ASSERT_TRUE(game.runUntil([] { return levelscreen::idle(); }, 1200));
  game.step(150);  // until the pieces have come
  picture("panel");
  const int moves = board()->MovesTracker.CurrentMoves();

  choose("BoosterClearSingle");
  picture("hammer-overlay");
  game.tap({20, 300});  // beside the board
  game.step(30);
  EXPECT_EQ(owned("BoosterClearSingle"), 1);
  EXPECT_FALSE(panel().SelectedBooster.value);

  const Coord target = plainPiece();
  const auto* piece = board()->Cells.Get(target, BoardEngine::OnlyEnabledCells)->GetPiece();
  choose("BoosterClearSingle");
  tapCell(target);
  game.step(58);
  EXPECT_EQ(owned("BoosterClearSingle"), 0);
  picture("hammer-blow");
  ASSERT_TRUE(game.runUntil([this] { return settled(); }, 900));
  EXPECT_NE(board()->Cells.Get(target, BoardEngine::OnlyEnabledCells)->GetPiece(), piece);

  choose("BoosterClearCross");
  picture("trident-overlay");
  tapCell(target);
  game.step(40);
  picture("trident-strike");
  ASSERT_TRUE(game.runUntil([this] { return settled(); }, 900));
  EXPECT_EQ(owned("BoosterClearCross"), 0);

  choose("BoosterShuffle");
  picture("whirlpool-overlay");
  tap("PlayLevelView/BoosterConfirmation/WhirlpoolOverlay/Confirmation/Confirm");
  game.step(34);
  picture("whirlpool-spin");
  ASSERT_TRUE(game.runUntil([this] { return settled(); }, 900));
  EXPECT_EQ(owned("BoosterShuffle"), 0);
  EXPECT_EQ(board()->MovesTracker.CurrentMoves(), moves);
  picture("afterwards");
}

}  // namespace
