/*
 * Runs an intro of two steps in the first level and checks what is on the screen at each point.
 * SetUp enters the level, builds an intro system whose events are written into told, and gives an
 * IntroPlayer its steps: a film that passes into a loop and waits for a move, then a film after
 * which the board stands at half its scale. The test steps the game through both and compares the
 * events with the pictures, the board, the panel and the spawning.
 */
#include <gmock/gmock.h>

#include "board/rules/ISpawnerSystem.h"
#include "engine/canvas/Image.h"
#include "engine/scene/Scene.h"
#include "play/flow/PlayLevelFlow.h"
#include "play/mainlevels/IntroPlayer.h"
#include "play/stages/BoardPlacement.h"
#include "play/stages/Interface.h"
#include "support/LevelPlay.h"
#include "support/LevelScreen.h"

using namespace DunmereGameBoard;
using Dunmere::MainLevels::IntroPlayer;
using testing::ElementsAre;

// The film before the first level, of two still cards with a move between them.
namespace {

class Intro : public testing::Test {
 protected:
  static engine::App::Options options() {
    engine::App::Options o;
    o.scene = "PlayTest";
    o.level = 1;
    o.seed = 3;
    return o;
  }
  // Hangs the card below the nearest canvas above the board's visuals, so a level must be there.
  // The image starts disabled; when pictured later says yes, the intro has enabled it.
  engine::VideoPlayer* card(const char* name, engine::VideoClip& clip) {
    Object* object =
        Object::createRect(name, levelscreen::visuals()->object()->getAbove<engine::Canvas>()->place());
    object->add<engine::RawImage>()->setEnabled(false);
    auto* player = object->add<engine::VideoPlayer>();
    player->setClip(&clip);
    return player;
  }
  void SetUp() override {
    ASSERT_TRUE(levelscreen::enter(game));
    system = Dunmere::MainLevels::IntroPlayerSystem::Build();  // after the game's own
    system.introPlayerEvents->IntroPrepareStarted.add([this] { told.push_back("prepares"); });
    system.introPlayerEvents->IntroPrepareEnded.add([this] { told.push_back("prepared"); });
    system.introPlayerEvents->IntroStepStarted.add(
        [this](int i) { told.push_back("starts " + std::to_string(i)); });
    system.introPlayerEvents->IntroStepEnded.add(
        [this](int i) { told.push_back("ended " + std::to_string(i)); });
    visuals = levelscreen::visuals();
    // No real film is needed: both clips show a white texture and have lengths of the test's own.
    // At 60 frames a second the film lasts 30 frames and the loop 120, and the waits in the test
    // are measured by that.
    for (auto* clip : {&film, &loop}) clip->picture = &engine::Texture::white();
    film.length = 0.5f;
    loop.length = 2;
    // Full width and half the height. The test finds the upper anchor, 1 and 0.5, again on the
    // board's aligner.
    auto* place = Object::createRect("Place")->rect();
    place->setAnchors({0, 0}, {1, 0.5f});
    place->setSizeDelta({-1, -2});
    Object* scene = Object::create("Intro");
    scene->setActive(false);
    auto* intro = scene->add<IntroPlayer>();
    scene->setActive(true);
    storm = card("Storm", film);
    knock = card("Knock", loop);
    free = card("Free", film);
    knock->loop = true;
    // The first step ends only after a move and at the end of a round of its loop. The second
    // waits for neither, and gives the board its place, its largest scale and its panel.
    intro->steps = {{.video = storm, .video_looping = knock, .waitForMove = true, .waitForLoopPoint = true},
                    {.video = free, .boardMaxScale = 0.5f, .boardLocation = place, .topUI = "CollectGoal"}};
    intro->background = background = Object::create("Sea");
    intro->MarinescapeInitialized(*visuals);
  }
  // Also checks at each call, and so in each frame of a wait, that lessons are enabled exactly
  // while the board is shown.
  bool boardIsShown() {
    const bool shown = visuals->BoardRoot()->object()->active();
    EXPECT_EQ(shown, visuals->Board()->TutorialEnabled);
    return shown;
  }
  // The panel counts as shown when a moves widget exists below the level's view.
  bool panelIsShown() {
    return visuals->object()->getAbove<PlayLevel::PlayLevelView>()->object()->getBelow<MovesWidget>() !=
           nullptr;
  }
  bool pictured(const engine::VideoPlayer* player) {
    return player->object()->get<engine::RawImage>()->enabled();
  }

  Game game{options()};
  Dunmere::MainLevels::IntroPlayerSystem system;
  engine::VideoClip film, loop;
  engine::VideoPlayer *storm = nullptr, *knock = nullptr, *free = nullptr;
  Object* background = nullptr;
  VisualBoard* visuals = nullptr;
  std::vector<std::string> told;
};

TEST_F(Intro, TurnsFromFilmsToAMoveAndBack) {
  // A third of the first film has passed, so nothing but its card may be seen.
  game.step(10);
  EXPECT_FALSE(boardIsShown());
  EXPECT_FALSE(panelIsShown());
  EXPECT_FALSE(background->active());
  EXPECT_TRUE(pictured(storm));
  ASSERT_TRUE(game.runUntil([this] { return boardIsShown(); }, 60));
  game.step(3);
  EXPECT_FALSE(pictured(storm));
  EXPECT_TRUE(pictured(knock));
  EXPECT_THAT(told, ElementsAre("prepares", "prepared", "starts 0"));

  // A move: it is seen for half a second, and nothing falls after it.
  GameBoard& board = *visuals->Board();
  // With spawning off, no new pieces come in after the move; it has to be on again once the board
  // is hidden.
  EXPECT_TRUE(board.GetSystem<ISpawnerSystem>()->SpawningDisabled);
  board.Input.HandleInput(play::validMoves(board).at(0).info);
  // 25 frames are 0.42 seconds, still within the half second. The 10 that follow make 0.58, just
  // beyond it.
  game.step(25);
  EXPECT_TRUE(boardIsShown());
  EXPECT_TRUE(board.GetSystem<ISpawnerSystem>()->SpawningDisabled);
  game.step(10);
  EXPECT_FALSE(boardIsShown());
  EXPECT_FALSE(board.GetSystem<ISpawnerSystem>()->SpawningDisabled);
  EXPECT_TRUE(knock->playing()) << "up to the end of its round";
  // The fourth entry is the end of the first step. It must come within 120 frames, one full round
  // of the loop.
  ASSERT_TRUE(game.runUntil([this] { return told.size() > 3; }, 120));

  // The second film needs 30 frames, and 90 leave room for what surrounds it.
  ASSERT_TRUE(game.runUntil([this] { return told.size() == 6; }, 90));
  EXPECT_THAT(told, ElementsAre("prepares", "prepared", "starts 0", "ended 0", "starts 1", "ended 1"));
  EXPECT_TRUE(boardIsShown());
  EXPECT_TRUE(panelIsShown());
  EXPECT_TRUE(background->active());
  // The storm's card was checked earlier; here the other two must have gone as well.
  EXPECT_FALSE(pictured(knock) || pictured(free));
  const auto* aligner = visuals->BoardRoot()->object()->getAbove<BoardRootAligner>();
  EXPECT_EQ(aligner->object()->rect()->anchorMax(), Vec2(1, 0.5f));
  EXPECT_EQ(visuals->BoardRoot()->scale().x, 0.5f);
  EXPECT_TRUE(game.runUntil(levelscreen::idle));

  game.step(15);
  // The film is over: a stage that follows may begin with its lesson.
  visuals->SetGameBoard(board);
  EXPECT_TRUE(board.TutorialEnabled);
}

}  // namespace
