#include <gtest/gtest.h>

#include <algorithm>

#include "board/rules/Goals.h"
#include "board/view/VisualBoard.h"
#include "engine/scene/Scene.h"
#include "support/Game.h"
#include "support/LevelPlay.h"

namespace {

using namespace DunmereGameBoard;

VisualBoard* boardOnScreen() {
  for (Object* root : engine::Scene::current().roots())
    if (auto* board = root->getBelow<VisualBoard>(); board && board->Board()) return board;
  return nullptr;
}

TEST(Level, IsWonWithAFingerAlone) {
  engine::App::Options options;
  options.scene = "PlayTest", options.level = 1;
  Game game(options);
  ASSERT_TRUE(game.runUntil(boardOnScreen));
  Ref<VisualBoard> view = boardOnScreen();
  auto* goals = view->Board()->GetSystem<IGoalsTracker>();
  auto waits = [&] {
    GameBoard& board = *view->Board();
    return goals->CompletedAllGoals() ||
           (board.Stability()->IsBoardStable() && board.Input.IsBoardInteractable() && !view->IsBusyHandingInput() &&
            !play::validMoves(board).empty());
  };
  for (int moves = 0; moves < 30; ++moves) {
    ASSERT_TRUE(game.runUntil(waits, 1200));
    if (goals->CompletedAllGoals()) break;
    auto choices = play::validMoves(*view->Board());
    SwapInputInfo best = std::max_element(choices.begin(), choices.end(), [](auto& a, auto& b) { return a.value < b.value; })->info;
    auto onScreen = [&](Coord c) { return view->BoardPosToScreenPos({static_cast<float>(c.x), static_cast<float>(c.y)}); };
    if (best.SingleCellClick())
      game.tap(onScreen(best.From));
    else
      game.drag(onScreen(best.From), onScreen(best.To));
    game.step(3);
    EXPECT_FALSE(waits()) << "the move was not taken";
  }
  EXPECT_TRUE(goals->CompletedAllGoals());
  game.step(240);
}

}  // namespace
