/*
 * Lets random touches play the game for up to thirty rounds, each in a process that ends by
 * SIGKILL, and checks that the next round still finds what the player owned. The rounds share one
 * folder: the game's storage, the list of recent possessions in "noted" and a report in "rounds".
 * A round first compares possessions with that list, then plays, then writes a new list and kills
 * itself. That order matters, since playing changes what is compared.
 */
#include <csignal>
#include <deque>
#include <random>

#include "engine/canvas/Button.h"
#include "engine/scene/Scene.h"
#include "meta/economy/inventory/Inventory.h"
#include "player/progress/UnpaidLevel.h"
#include "service/LocalService.h"
#include "support/HomeScreen.h"
#include "support/LevelPlay.h"
#include "support/Memory.h"

namespace {

// A phone in a child's hands until its battery is empty.
class Child {
 public:
  // Rounds stay below 100, so no two pairs of round and test seed give the same sequence: seed 3
  // and round 7 give 307. The service is there before the game boots, and the constructor returns
  // once the container exists.
  Child(const std::string& home, unsigned round)
      : home_(home),
        round_(round),
        chance_(round + 100 * static_cast<unsigned>(testing::UnitTest::GetInstance()->random_seed())) {
    std::filesystem::create_directories(home + "/service");
    service_ = std::make_unique<service::LocalService>(home + "/service");
    engine::App::Options options;
    options.scene = "Boot";
    options.storage = home + "/phone";
    options.seed = round + 1;
    game_ = std::make_unique<Game>(options);
    EXPECT_TRUE(game_->runUntil([] { return Dunmere::BootStrapping::Boot::Container(); }));
  }
  // What the game remembers is what it was during the last moments before it was killed.
  void expectNothingLost() {
    // In round 0 there is no list, so nothing is compared. Later one matching line is enough,
    // because the kill may have come before the latest change was stored.
    std::ifstream noted(home_ + "/noted");
    std::vector<Possessions> choices;
    for (Possessions p; noted >> p[0] >> p[1] >> p[2];) choices.push_back(p);
    if (round_ > 0) EXPECT_THAT(choices, testing::Contains(possessions()));
  }
  void play(int touches) {
    auto* progress = get<IMainProgressionModelWriter>();
    // Raises progress but never lowers it: round 10 starts with at least 20 levels won, even if
    // the touches so far won fewer.
    const auto atLeast = static_cast<std::int32_t>(2 * round_);  // all that there is comes in its turn
    if (progress->Progress() < atLeast) progress->SetProgress(atLeast);
    for (int i = 0; i < touches && !testing::Test::HasFailure(); ++i) {
      touch();
      for (int frames = below(20); frames >= 0; --frames) step();
    }
  }
  // No screen keeps the player for good.
  void findHome() {
    // The assertion leaves only this method. The failure is seen again in empty(), which then ends
    // the process with another signal.
    for (int i = 0; levelscreen::board() || !game_->object("MainView"); ++i) {
      ASSERT_LT(i, 3000);
      touch();
      for (int frames = below(20); frames >= 0; --frames) step();
    }
  }
  [[noreturn]] void empty(int touches) {
    // Closed by hand before the kill, because SIGKILL runs no destructors and buffered lines would
    // be lost.
    std::ofstream noted(home_ + "/noted");
    for (const auto& [frame, p] : lately_) noted << p[0] << ' ' << p[1] << ' ' << p[2] << '\n';
    noted.close();
    const Possessions p = possessions();
    std::ofstream(home_ + "/rounds", std::ios::app)
        << "| " << round_ << ": " << touches << " touches, " << frame_ / 60 << " s, level " << p[0] + 1
        << ", " << p[1] << " coins, " << p[2] << " amber, " << std::lround(memoryInUse()) << " MB\n";
    if (const char* to = std::getenv("PICTURES"))
      game_->picture(std::string(to) + "/" + std::to_string(round_) + ".png");
    // The parent process doesn't see the results of this one, so failures go to stderr and into
    // the signal: SIGKILL is the expected end, SIGABRT makes the parent's assertion fail.
    const testing::TestResult& result = *testing::UnitTest::GetInstance()->current_test_info()->result();
    for (int i = 0; i < result.total_part_count(); ++i)
      std::cerr << result.GetTestPartResult(i).summary() << '\n';
    std::raise(testing::Test::HasFailure() ? SIGABRT : SIGKILL);
    std::abort();
  }

 private:
  using Possessions = std::array<std::int32_t, 3>;  // progress, coins, amber
  template <class T>
  static T* get() {
    return Dunmere::BootStrapping::Boot::Container()->Resolve<T>();
  }
  // A level is won with its last goal, and counts from then on; the next start may have to pay it.
  static Possessions possessions() {
    auto* inventory = get<IInventoryService>();
    // A won level that is still to be paid counts here already: progress 6 with unpaid level 7
    // gives 7.
    const std::int32_t won = get<Dunmere::MainLevels::UnpaidLevel>()->Number();
    return {std::max(get<IMainProgressionModel>()->Progress(), won), inventory->GetAmount("Coin"),
            inventory->GetAmount("Amber")};
  }
  // From 0 to end - 1. The end must be at least 1, which is why callers check for empty lists
  // first.
  int below(int end) { return std::uniform_int_distribution(0, end - 1)(chance_); }
  engine::Vec2 anywhere() { return {static_cast<float>(below(1080)), static_cast<float>(below(1920))}; }

  void step() {
    game_->step();
    // Only changes are entered, with the frame they began in. The front entry held until the
    // second one began, so it goes only when the second is more than 660 frames old: with entries
    // at 100 and 500, the first is dropped at frame 1161.
    if (lately_.empty() || lately_.back().second != possessions()) lately_.push_back({frame_, possessions()});
    // The phone's storage is written every ten seconds.
    while (lately_.size() > 1 && lately_[1].first < frame_ - 11 * 60) lately_.pop_front();
    ++frame_;
  }
  void touch() {
    // Of twenty kinds, 0 to 13 make a move if a board is open and not paused. Those that can't,
    // and 14, press a button; the rest tap or drag blindly, use a key or take the focus away. An
    // unstable board gets no touch from the first fourteen.
    const int kind = below(20);
    DunmereGameBoard::GameBoard* board = levelscreen::board();
    const bool plays = kind < 14 && board && !board->GameboardPausing.IsPaused();
    if (plays && !board->Stability()->IsBoardStable()) return;
    const bool lesson = plays && game_->object("TutorialView");  // it waits for one move among many
    if (lesson ? below(3) > 0 : plays && levelscreen::idle()) {
      const auto moves = play::validMoves(*board);
      if (moves.empty()) return;
      // In a lesson any valid move may be the one it waits for, so the choice is random; otherwise
      // the most valuable move is taken.
      const auto move = (lesson ? moves.begin() + below(static_cast<int>(moves.size()))
                                : std::ranges::max_element(moves, {}, &play::Move::value))
                            ->info;
      const auto at = [](BoardEngine::Coord cell) {
        return levelscreen::visuals()->BoardPosToScreenPos(cell.ToVector2());
      };
      move.From == move.To ? game_->tap(at(move.From)) : game_->drag(at(move.From), at(move.To));
    } else if (kind < 15) {
      // Each further root with buttons drops those gathered before it three times in four, so
      // later roots are mostly the ones pressed.
      std::vector<std::string> buttons;  // mostly of the view in front
      for (engine::Object* root : engine::Scene::current().roots()) {
        const auto found = root->getAllBelow<engine::Button>();
        if (!found.empty() && below(4)) buttons.clear();
        for (const auto* button : found)
          if (const std::string path = button->object()->path();
              path.find("/Items/") == std::string::npos || below(20) == 0)  // not too rich
            buttons.push_back(path);
      }
      if (!buttons.empty())
        game_->tap(buttons[static_cast<std::size_t>(below(static_cast<int>(buttons.size())))]);
    } else if (kind < 16) {
      game_->tap(anywhere());
    } else if (kind < 18) {
      game_->drag(anywhere(), anywhere(), 1 + below(12));
    } else if (kind < 19) {
      below(2) ? game_->key("Escape") : game_->type("y");
    } else {
      game_->focus(false);
      // Goes through step() of this class, so that changes made without focus are noted too.
      step();
      game_->focus(true);
    }
  }

  std::string home_;
  unsigned round_;
  std::mt19937 chance_;
  std::unique_ptr<service::LocalService> service_;
  std::unique_ptr<Game> game_;
  std::int64_t frame_ = 0;
  std::deque<std::pair<std::int64_t, Possessions>> lately_;
};

// GTEST_SHUFFLE=1 brings another child each time, with GTEST_RANDOM_SEED the same one again.
TEST(RandomTouches, WithKillsLoseNothingLong) {
  // With this style the child process runs the program again from its start and passes over the
  // assertions of earlier rounds until it reaches its own.
  testing::FLAGS_gtest_death_test_style = "threadsafe";
  // Each round is a process of its own, which begins this test anew and finds the phone of the others.
  static std::optional<Folder> phone;
  // Children inherit the variable and so use the parent's folder instead of making one.
  if (!std::getenv("TOUCHED")) setenv("TOUCHED", phone.emplace().path().c_str(), 1);
  const std::string home = std::getenv("TOUCHED");
  for (unsigned round = 0; round < 30 && !HasFailure(); ++round) {
    // Between 300 and 1499 touches: round 1 gives 300 + 7919 % 1200 = 1019. Odd rounds are killed
    // on the home screen, even ones wherever the touches led.
    EXPECT_EXIT(
        {
          Child child(home, round);
          child.expectNothingLost();
          const int touches = 300 + static_cast<int>(round * 7919 % 1200);
          child.play(touches);
          if (round % 2) child.findHome();
          child.empty(touches);
        },
        testing::KilledBySignal(SIGKILL), "");
  }
  // Without this a repeated run in the same process would look for the old folder.
  unsetenv("TOUCHED");
  std::cout << std::ifstream(home + "/rounds").rdbuf();
  phone.reset();
}

}  // namespace
