/*
 * Drives a running game through its screens by tapping objects and cells, and checks how boosters
 * are chosen, paid for and used. The fixture's helpers follow one another: startAt puts the player
 * at home, openLevel and play lead to an idle board, and choose and tapCell act on that board.
 * Amounts are set and read through the inventory service, so a test can prepare exact stocks and
 * see what an action took. The last test does without the fixture: it records a board while
 * boosters go off, replays the recording on a second board and compares the two as text.
 */
#include <gmock/gmock.h>

#include "board/factory/GameBoardFactory.h"
#include "board/levels/LevelRecording.h"
#include "board/powers/BoosterSystem.h"
#include "board/powers/PowerPieces.h"
#include "meta/economy/inventory/Inventory.h"
#include "support/HomeScreen.h"

namespace {

using BoardEngine::Coord;
using BoardEngine::OnlyEnabledCells;
using levelscreen::board;
using levelscreen::boosters;

// The real game, and a player with a finger.
class Boosters : public HomeScreen {
 protected:
  // Hides the base method of the same name to add the check. A failed ASSERT leaves only this
  // helper, not the test that called it.
  void startAt(std::int32_t progress) {
    HomeScreen::startAt(progress);
    ASSERT_TRUE(isHome());
  }
  void give(const std::string& item, int amount) { get<IInventoryService>()->Set(item, amount, ""); }
  int owned(const std::string& item) { return get<IInventoryService>()->GetAmount(item); }

  // Waits for the object to exist before tapping it, so a test can name something that a previous
  // tap is only about to open. The 40 steps after that let a view that has just appeared go on for
  // a while before the finger lands.
  void tap(std::string path) {
    ASSERT_TRUE(game->runUntil([&] { return game->object(path) != nullptr; }, 1200)) << path;
    game->step(40);
    game->tap(path);
    game->step(2);
  }
  void openLevel() {
    levelscreen::forgoDynamicLessons();
    tap("MainView/ContentLocation/HomeTabContent/Interface/PlayLevel");
  }
  void play() {
    tap("PreAttemptViewCollectGoal/Board/Play");
    ASSERT_TRUE(game->runUntil([] { return levelscreen::idle(); }, 1200));
    game->step(150);  // until the pieces have come
  }

  // Unlike tap, this doesn't wait for the button, so the level must be on the screen already. A
  // smaller number of frames lets a test act sooner after the choice.
  void choose(const char* booster, int frames = 30) {
    game->tap(levelscreen::boosterButton(booster));
    game->step(frames);
  }
  void tapCell(Coord cell) { game->tap(at(cell)); }
  // Both halves are needed: the level screen can be asked whether it is idle, but the booster
  // system keeps a flag of its own that blocks every booster.
  bool settled() { return levelscreen::idle() && !boosters().DisableAllBoosters; }
};

// One of each booster is given, so each use has to bring its count from 1 to 0, and a refusal or a
// double use would show.
TEST_F(Boosters, AreUsedWithAFinger) {
  startAt(11);
  for (const char* one : {"BoosterClearSingle", "BoosterClearCross", "BoosterShuffle"}) give(one, 1);
  openLevel();
  play();
  picture("panel");
  // Kept for the end of the three uses, where the count must be the same: a booster costs no move.
  const int moves = board()->MovesTracker.CurrentMoves();

  choose("BoosterClearSingle");
  EXPECT_EQ(boosters().SelectedBooster, PlayFlow::InventoryItem("BoosterClearSingle"));
  EXPECT_FALSE(board()->Input.IsBoardInteractable());
  picture("hammer-overlay");
  // Letting go this way must leave the item unspent, no booster selected and the panel open for
  // the next choice.
  game->tap({20, 300});  // beside the board
  game->step(30);
  EXPECT_EQ(owned("BoosterClearSingle"), 1);
  EXPECT_FALSE(boosters().SelectedBooster.value);
  EXPECT_TRUE(settled());
  // The same button is tapped twice: the first tap selects the booster, the second clears the
  // selection.
  for (bool isChosen : {true, false}) {
    choose("BoosterClearSingle");
    EXPECT_EQ(bool(boosters().SelectedBooster.value), isChosen) << "its button puts it back";
  }
  EXPECT_TRUE(settled());

  const Coord target{3, 5};
  // Only the address is kept, to be compared once the board has settled. The piece itself may be
  // gone by then, so it must not be read through this pointer.
  const auto* piece = board()->Cells.Get(target, OnlyEnabledCells)->GetPiece();
  choose("BoosterClearSingle", 14);  // by who knows it already
  tapCell(target);
  game->step(58);
  // The item has to be gone at this point already, before the wait for the board to settle.
  EXPECT_EQ(owned("BoosterClearSingle"), 0);
  picture("hammer-blow");
  ASSERT_TRUE(game->runUntil([this] { return settled(); }, 900));
  EXPECT_NE(board()->Cells.Get(target, OnlyEnabledCells)->GetPiece(), piece);

  choose("BoosterClearCross");
  picture("trident-overlay");
  tapCell(target);
  game->step(40);
  picture("trident-strike");
  ASSERT_TRUE(game->runUntil([this] { return settled(); }, 900));
  EXPECT_EQ(owned("BoosterClearCross"), 0);

  choose("BoosterShuffle");
  picture("whirlpool-overlay");
  // This booster needs no cell, so a confirm button takes the place of the tap on the board.
  tap("PlayLevelView/BoosterConfirmation/WhirlpoolOverlay/Confirmation/Confirm");
  game->step(34);
  picture("whirlpool-spin");
  ASSERT_TRUE(game->runUntil([this] { return settled(); }, 900));
  EXPECT_EQ(owned("BoosterShuffle"), 0);
  EXPECT_EQ(board()->MovesTracker.CurrentMoves(), moves);

  // Given away by a lesson: what the player owns stays.
  give("BoosterShuffle", 1);
  board()->GetSystem<DunmereGameBoard::BoosterSystem>()->MakeBoosterFree("BoosterShuffle", true);
  game->step();
  picture("free");
  choose("BoosterShuffle");
  tap("PlayLevelView/BoosterConfirmation/WhirlpoolOverlay/Confirmation/Confirm");
  ASSERT_TRUE(game->runUntil([this] { return settled(); }, 900));
  EXPECT_EQ(owned("BoosterShuffle"), 1);

  // None is left: three more for coins, while the board waits.
  give("Coin", 1900);
  // The only one was spent on the cell above, so the button now opens the refill instead of
  // selecting. The 1900 coins are exactly the price: they end at 0 and the count goes from 0 to 3.
  choose("BoosterClearSingle");
  EXPECT_FALSE(board()->Input.IsBoardInteractable());
  game->step(40);
  picture("refill-in-level");
  tap("BoosterRefillView/Board/Refill");
  EXPECT_EQ(owned("Coin"), 0);
  EXPECT_EQ(owned("BoosterClearSingle"), 3) << "before anything of it is shown";
  game->step(10);
  picture("refill-reward");
  ASSERT_TRUE(game->runUntil([this] { return settled(); }, 900));
}

TEST_F(Boosters, ChosenBeforeALevelLieOnItsBoardOnce) {
  startAt(2);
  // Progress moves from 2 to 3 in the running game, and the three free tokens checked next are
  // there after it.
  get<IMainProgressionModelWriter>()->SetProgress(3);
  for (const char* one : {"BoosterRocket", "BoosterBomb", "BoosterMagic"})
    EXPECT_EQ(owned(std::string(one) + "_Free"), 1) << one << " is lent for the first choice";
  // Sets up three different cases: the rocket has a token and an owned one, the bomb only its
  // token, and the magic one neither. With 1899 coins the player is one short of the 1900 that a
  // refill costs.
  give("BoosterRocket", 1);
  give("BoosterMagic_Free", 0);
  give("Coin", 1899);
  openLevel();
  const std::string button = "PreAttemptViewCollectGoal/Board/Boosters/PreGameBoosterButton";
  ASSERT_TRUE(game->runUntil([&] { return game->object(button) != nullptr; }, 1200));
  game->step(40);
  picture("choice");
  // The row's children are told apart by giving each a name with its index, so that a path leads
  // to just one of them. The row has to exist already, which is why a button is waited for above.
  auto choose = [&](int index) {
    engine::Place* row = game->object("PreAttemptViewCollectGoal/Board/Boosters")->place();
    row->child(index)->object()->setName("Button" + std::to_string(index));
    tap("PreAttemptViewCollectGoal/Board/Boosters/Button" + std::to_string(index));
  };
  choose(1);
  choose(0);
  choose(2);  // one coin is missing
  game->step(30);
  picture("refill");
  // With too few coins this leads on to the shop. Both views are then closed again, and the coins
  // must still be 1899.
  tap("BoosterRefillView/Board/Refill");
  tap("ShopView/Panel/Close");
  tap("BoosterRefillView/Board/Close");
  EXPECT_EQ(owned("Coin"), 1899);
  game->step(30);
  picture("chosen");

  // Lists the ids of all pieces on enabled cells that have a Power component. It reads the board
  // without asking whether there is one, so callers check board() first.
  auto powers = [] {
    std::vector<std::string> ids;
    board()->Cells.Iterate(OnlyEnabledCells, [&](const BoardEngine::Cell* cell) {
      if (const auto* piece = cell->GetPiece(); piece && piece->GetComponent<DunmereGameBoard::Power>())
        ids.push_back(piece->Definition().id);
    });
    return ids;
  };
  tap("PreAttemptViewCollectGoal/Board/Play");
  // Stops at the moment when just one of the two chosen boosters lies on the board, which shows
  // that they are placed one after the other. Input must still be closed ten steps later.
  ASSERT_TRUE(game->runUntil([&] { return board() && powers().size() == 1; }, 1200));
  game->step(10);
  EXPECT_FALSE(board()->Input.IsBoardInteractable()) << "the second comes before the first move";
  ASSERT_TRUE(game->runUntil([] { return levelscreen::idle(); }, 1200));
  EXPECT_EQ(powers().size(), 2u);
  EXPECT_EQ(owned("BoosterBomb_Free") + owned("BoosterRocket_Free"), 0);
  EXPECT_EQ(owned("BoosterRocket"), 1) << "a token goes first";

  give("BoosterRocket", 5);
  give("BoosterBomb", 5);
  give("Coin", 900);
  // Adding the negative of what is left brings the moves to 0, whatever the level began with, and
  // that leads to the offer to continue.
  board()->MovesTracker.AddMoves(-board()->MovesTracker.CurrentMoves());
  tap("ContinueViewCollectGoal/Board/Continue");
  ASSERT_TRUE(game->runUntil([] { return levelscreen::idle(); }, 1200));
  game->step(150);
  // The two powers from the start are still the only ones, and both stocks of 5 are whole.
  EXPECT_EQ(powers().size(), 2u);
  EXPECT_EQ(owned("BoosterRocket") + owned("BoosterBomb"), 10) << "a continue places and costs none";
}

// A hasty finger asks for more while the choice closes: what it bought would be shown for ever.
TEST_F(Boosters, AreNotOfferedWhileTheChoiceCloses) {
  startAt(2);
  get<IMainProgressionModelWriter>()->SetProgress(3);
  for (const char* one : {"BoosterRocket", "BoosterBomb", "BoosterMagic"})
    give(std::string(one) + "_Free", 0);
  // Enough for one refill, so a shortage of coins can't be what keeps the refill view away.
  give("Coin", 1900);
  openLevel();
  const std::string button = "PreAttemptViewCollectGoal/Board/Boosters/PreGameBoosterButton";
  ASSERT_TRUE(game->runUntil([&] { return game->object(button) != nullptr; }, 1200));
  game->step(40);
  // The point is taken while the view is still open. The second tap then goes to a place on the
  // screen, as a finger's would, and not to an object looked up by name.
  const engine::Vec2 booster = Game::centreOf(button);
  game->tap("PreAttemptViewCollectGoal/Board/Close");
  game->tap(booster);
  // The closing view must still be there, or the check after it would prove nothing.
  EXPECT_TRUE(game->object("PreAttemptViewCollectGoal"));
  EXPECT_FALSE(game->object("BoosterRefillView"));
}

TEST_F(Boosters, AreIntroducedAtHome) {
  startAt(4);
  get<IMainProgressionModelWriter>()->SetProgress(5);
  ASSERT_TRUE(game->runUntil([this] { return game->object("BoosterUnlockView") != nullptr; }));
  game->step(40);
  picture("unlocked");
  // The three are owned while the view is still open, and the count after Take is 3 again, so the
  // button doesn't give them a second time.
  EXPECT_EQ(owned("BoosterClearSingle"), 3) << "whoever closes the game here has them";
  tap("BoosterUnlockView/Board/Take");
  game->step(60);
  EXPECT_EQ(owned("BoosterClearSingle"), 3);
  EXPECT_FALSE(game->object("BoosterUnlockView"));
}

// The board counts its own steps, however long the frames are in which boosters are let go.
TEST(BoosterReplays, EndOnTheSameBoardAfterUnevenFrames) {
  using namespace DunmereGameBoard;
  // Writes a board as text, one entry for a cell: the piece's id followed by the number of its
  // colour, or a dot for an empty cell. A piece "n" of colour 2 gives "n2". A line ends after the
  // last column, so a difference can be read from the failure message.
  auto draw = [](const GameBoard& drawn) {
    std::string text;
    drawn.Cells.Iterate(OnlyEnabledCells, [&](const BoardEngine::Cell* cell) {
      const auto* piece = cell->GetPiece();
      text += piece ? piece->Definition().id + std::to_string(int(ColorableState::TryGetColour(piece))) : ".";
      text += cell->coord.x == drawn.Cells.Columns() - 1 ? '\n' : ' ';
    });
    return text;
  };
  engine::App::Options options;
  options.scene = "PlayTest";
  options.level = 12;
  options.seed = 3;
  Game game(options);
  ASSERT_TRUE(levelscreen::enter(game));
  int frames = 0;
  for (const IBoosterLogic* booster : BoosterLogicRegistry::All()) {
    // Boosters that need no position get a coordinate far off any board, so one that used it all
    // the same would not hit a cell by chance.
    const Coord at = booster->RequiresPosition() ? Coord{3, 4} : Coord{INT32_MAX, INT32_MIN};
    board()->GetSystem<BoosterSystem>()->TriggerBooster(booster->Id(), at);
    // Frame lengths run from 0.004 to 0.034 seconds. With frames at 1, 2 and 3 the remainders are
    // 7, 3 and 10, which gives 0.025, 0.013 and 0.034. Since 7 and 11 share no factor, all eleven
    // lengths come up before they repeat.
    for (int i = 0; i < 140; ++i) engine::App::current().frame(0.004 + 0.003 * (++frames * 7 % 11));
  }
  const auto recording = LevelRecordingParser::TryParseRecording(LevelRecorder::GetLastRecording(true));
  ASSERT_TRUE(recording);
  // A recording that lost steps shows here by its count, and not only as two boards that differ.
  EXPECT_EQ(recording->Steps.size(), 10u);

  MovesTracker moves(99);
  auto again = CollectGoalGameBoardFactory().CreateGameBoard(recording->Seed, *recording->LevelData, moves);
  again->LoadBoard(recording->LevelData);
  again->Start();
  LevelRecordingPlayer player(*again, recording, nullptr);
  Fiber fiber;
  fiber.Start(player.Run());
  // The second board is ticked by hand until it has counted as many frames as the first, which
  // stands still meanwhile. The player steps before each tick, so that what it enters for a frame
  // is there when the frame is counted.
  while (again->FrameCount() < board()->FrameCount()) {
    fiber.Step();
    again->Tick();
  }
  EXPECT_EQ(draw(*again), draw(*board()));
}

}  // namespace
