/*
 * Plays the opening of the game as an obedient newcomer and checks which sentences are spoken, in
 * what order and how often. One call of obey makes a single touch where the game points; learn
 * repeats it until the screen falls quiet and returns what it heard; play puts one round of learn
 * before a level is entered and one inside it, then wins. The tests compare those lists with the
 * expected sentences, restart the game to see that nothing is said again, and follow the opening
 * films by the objects and sounds that appear.
 */
#include <gmock/gmock.h>

#include "board/rules/Goals.h"
#include "board/tutorials/Tutorials.h"
#include "engine/scene/Scene.h"
#include "foundation/sound/SoundWhenShown.h"
#include "meta/world/tasks/Tasks.h"
#include "play/stages/Interface.h"
#include "support/HomeScreen.h"
#include "ui/tutorials/StepPresentation.h"

namespace {

using BoardEngine::Coord;
using levelscreen::board;
using testing::ElementsAre;

// Somebody new, who does what he is told and nothing else. A finger touches only where the game points.
class FirstMinutes : public HomeScreen {
 protected:
  // What the king says, on whatever screen.
  std::string words() {
    // The overlay is asked first, so its text wins when both boxes are shown. A box without a text
    // is passed over, and an empty string means that nobody speaks.
    for (const char* box : {"TutorialOverlayView", "TutorialView/DialogArea/Box"})
      if (Object* said = shown(box))
        if (auto* text = said->getBelow<engine::Text>()) return text->text();
    return "";
  }
  void swap(Coord from, Coord to) { game->drag(at(from), at(to)); }

  // The cases go from the most definite pointer to the vaguest, and each returns, so one call
  // makes one touch and learn can look again before the next.
  void obey() {
    if (Object* lesson = shown("TutorialOverlayView")) {
      auto* hand = lesson->getBelow<Dunmere::ViewTutorials::TutorialElementFollower>();
      return game->tap(hand->object()->path());
    }
    if (shown("TutorialView/Dismiss")) return game->tap(engine::Vec2{540, 700});
    if (shown("TutorialView/Arrow")) return game->tap("TutorialView/Arrow");
    // From here on a board is needed. Where there is none, one of the cases above must have
    // returned.
    const std::vector<Coord> asked = board()->Input.InputWhiteList();
    // Two cells ask for a swap from the first to the second, one cell asks for a tap. Cells after
    // the second are not looked at.
    if (asked.size() > 1) return swap(asked[0], asked[1]);
    if (asked.size() == 1) return game->tap(at(asked[0]));
    // Nothing is pointed at by cell, so the first piece with this id is swapped with its
    // neighbour; without such a piece a tap on the screen must do.
    for (auto* piece : board()->Pieces.IteratePieces(BoardEngine::OnlyEnabledCells))
      if (piece->Definition().id == "m")
        return swap(piece->GetCell()->coord, piece->GetCell()->coord + Coord{1, 0});
    game->tap(engine::Vec2{540, 700});
  }
  // Goes on until nobody has said anything for two seconds, and tells what was said.
  std::vector<std::string> learn() {
    std::vector<std::string> heard;
    auto points = [this] { return shown("TutorialView/Hand") != nullptr; };
    // Twelve quiet rounds of 10 steps are 120 frames, two seconds at 60 a second. The other limit
    // counts rounds, not single frames, and ends a lesson that never falls quiet.
    for (int silence = 0, frames = 0; silence < 12 && frames < 600; ++frames) {
      game->step(10);
      if (words().empty() && !points()) {
        // A quiet round counts only when no swap lesson is active, so a pause within a lesson
        // doesn't end the loop. The rounds counted before it are kept.
        silence += !lessonGoesOn();
        continue;
      }
      silence = 0;
      // The words may change or vanish during this wait, which is why they are read again below
      // instead of being remembered from above.
      game->step(words().empty() ? 15 : 45);
      picture(std::to_string(++pictures));
      // Only the last sentence is compared: one that stays for several rounds is noted once, but
      // one that returns after another is noted again.
      if (!words().empty() && (heard.empty() || heard.back() != words())) heard.push_back(words());
      if (!words().empty() || points()) obey();
    }
    return heard;
  }
  // From the home screen into the level and to its end; what is said on the way.
  std::vector<std::string> play() {
    const std::string level = "PreAttemptViewCollectGoal/Board/Play", gift = "BoosterUnlockView/Board/Take";
    for (int i = 0; i < 20 && !shown(level); ++i) {
      // A gift covers the way to the level, so it is taken first; each round looks afresh at which
      // of the two is there.
      game->tap(shown(gift) ? gift : "MainView/ContentLocation/HomeTabContent/Interface/PlayLevel");
      game->step(60);
    }
    // The pop-up before the level has lessons of its own. They must be heard before the tap below
    // closes it, and so they come first in the list.
    std::vector<std::string> heard = learn();
    game->tap(level);
    EXPECT_TRUE(game->runUntil([] { return board() != nullptr; }, 1200));
    for (const std::string& said : learn()) heard.push_back(said);
    win();
    return heard;
  }
  static bool lessonGoesOn() {
    return board() && board()->GetSystem<DunmereGameBoard::SwapTutorialSystem>()->HasActiveTutorial();
  }
  // Returns nothing because ASSERT may only stand in such functions; when one fails, only this
  // method ends and its caller goes on.
  void win() {
    ASSERT_TRUE(board());
    EXPECT_FALSE(lessonGoesOn());
    board()->GetSystem<DunmereGameBoard::IGoalsTracker>()->ForceGoalsComplete();
    // Both are awaited, the main view and the end of the board, since obey and lessonGoesOn choose
    // their way by whether a board exists.
    ASSERT_TRUE(levelscreen::collectUntil(*game, [this] { return shown("MainView") && !board(); }, 3000));
    ASSERT_TRUE(isHome());
  }
  int pictures = 0;
};

TEST_F(FirstMinutes, TeachOneThingAfterTheOther) {
  start();
  ASSERT_TRUE(game->runUntil([this] { return !words().empty(); }, 6000)) << "after the film";
  EXPECT_THAT(learn(), ElementsAre("Line up three, and I am free!"));
  win();
  EXPECT_TRUE(levelscreen::collectUntil(*game, [this] { return !words().empty(); }));
  EXPECT_THAT(learn(),
              ElementsAre("The storm blew out our lamp. Shall we light it?", "This one costs nothing."));
  // Of power pieces he speaks as soon as the board has them, and once of each.
  std::vector<std::string> ofPieces;
  // One row for each level played. Its sentences must come first and in this order; the rest goes
  // to ofPieces. If a level says the rocket sentence of the second row and then how to tap it, the
  // first is matched and erased and the second is left over. The empty row expects nothing
  // definite. The first row names its type because the list takes its element type from it.
  for (const std::vector<std::string>& lesson : {
           std::vector<std::string>{"This is what you collect.", "Every swap costs a move."},
           {"Four in a row make a rocket."},
           {"Take one along. The first is free!"},
           {"Five around a corner make a bomb."},
           {"A hammer for you! Tap it."},
           {},
           {"Five in a row make a colour wheel.", "Swap it with any piece to clear that colour."},
       }) {
    std::vector<std::string> heard = play();
    for (const std::string& expected : lesson) {
      // Stops here because front of an empty list is undefined.
      ASSERT_FALSE(heard.empty()) << expected;
      EXPECT_EQ(heard.front(), expected);
      heard.erase(heard.begin());
    }
    ofPieces.insert(ofPieces.end(), heard.begin(), heard.end());
  }
  const char* rocket = "Tap the rocket: it clears its whole line.";  // one for each way it may lie
  // Each sentence heard must find an entry of its own, in any order: the rocket may be explained
  // twice, the others once.
  EXPECT_THAT(ofPieces,
              testing::IsSubsetOf(
                  {"Two side by side? Swap them!", rocket, rocket, "Tap the bomb: it clears all around it.",
                   "Four in a square make a propeller. Tap it: it flies where you need it."}));
  EXPECT_GE(ofPieces.size(), 3u);
  restart();
  ASSERT_TRUE(isHome());
  EXPECT_THAT(learn(), ElementsAre());
}

// Who found the free task without it needs no lesson: the next one has a price.
TEST_F(FirstMinutes, TeachNoTaskThatIsDone) {
  startAt(1, false);
  ASSERT_TRUE(isHome());
  // The lesson does come while the task is open, so the silence after the restart is owed to the
  // finished task.
  EXPECT_TRUE(game->runUntil([this] { return !words().empty(); }));
  get<QuellarModules::Tasks::ITaskTreeProvider>()->GetTaskTree()->CompleteTask("lamp");
  restart();
  ASSERT_TRUE(isHome());
  EXPECT_THAT(learn(), ElementsAre());
}

// The storm, one move that frees the king, his thanks; then the level goes on like any other.
TEST_F(FirstMinutes, BeginWithAFilm) {
  start();
  std::vector<std::string> heard;
  // Declared after heard and therefore destroyed before it, as the listener writes into that list.
  engine::ScopedToken listening = DunmereGameBoard::SoundWhenShown::Appeared.add(
      [&heard](const auto& sound) { heard.push_back(sound.EffectName()); });
  // A film counts as playing only when its object is shown and has something below it.
  auto plays = [this](const char* film) {
    Object* screen = shown(std::string("Films/") + film);
    return screen && screen->place()->childCount() > 0;
  };
  auto touchEverywhere = [this] {
    for (float y : {300.f, 700.f, 1100.f, 1800.f}) game->drag({300, y}, {450, y}, 2);
  };
  ASSERT_TRUE(game->runUntil([&] { return plays("Storm"); }, 1200));
  // Taken before any touch, as the measure for both later checks: equal after the first film, one
  // less at the end.
  const int moves = board()->MovesTracker.CurrentMoves();
  for (int i = 0; i < 12; ++i) touchEverywhere();
  EXPECT_TRUE(plays("Storm"));
  EXPECT_FALSE(levelscreen::visuals()->BoardRoot()->object()->active());
  ASSERT_TRUE(game->runUntil([&] { return plays("Knock") && !words().empty(); }, 1200));
  game->step(45);
  EXPECT_EQ(board()->MovesTracker.CurrentMoves(), moves);
  obey();
  ASSERT_TRUE(game->runUntil([&] { return plays("Free"); }, 600));
  // These drags fall on the last film. Had one of them reached the board, the count below could
  // differ by more than the one move made in obey.
  for (int i = 0; i < 8; ++i) touchEverywhere();
  ASSERT_TRUE(game->runUntil(levelscreen::idle, 1200));
  EXPECT_FALSE(plays("Free") || plays("Knock") || plays("Storm"));
  // Other sounds may be heard as well, and the order is left open.
  EXPECT_THAT(heard, testing::IsSupersetOf({"film-storm", "stone-hit", "film-free"}));
  EXPECT_EQ(board()->MovesTracker.CurrentMoves(), moves - 1);
  EXPECT_NE(levelscreen::visuals()->place()->root()->object()->getBelow<DunmereGameBoard::MovesWidget>(),
            nullptr);
}

}  // namespace
