/*
 * Checks that levels stand before the right sea, and that pieces placed beside the board get their
 * room without becoming part of its rules. The first test starts a new game for each sea and can
 * save a picture; the second shows small boards one after another in the same game.
 */
#include <cstdlib>

#include "boardview/stage/VisualMarinescapePieces.h"
#include "engine/render/Camera.h"
#include "engine/resources/Resources.h"
#include "support/LevelPlay.h"
#include "support/LevelScreen.h"
#include "support/ShownBoard.h"

using namespace DunmereGameBoard;

// Each sea once. SEAS names a folder for pictures of them, at the size WIDE x HIGH.
TEST(SeaScenes, EveryLevelStandsBeforeItsOwn) {
  // A level number and the scene name expected behind it.
  const std::pair<int, const char*> cases[] = {{1, "arrival"}, {9, "harbour"}, {12, "gardens"}, {15, "deep"}};
  for (auto [number, sea] : cases) {
    SCOPED_TRACE(sea);
    engine::App::Options options;
    options.scene = "PlayTest";
    options.level = play::place(number);
    options.seed = 3;
    if (const char* wide = std::getenv("WIDE")) {
      options.width = std::atoi(wide);
      options.height = std::atoi(std::getenv("HIGH"));
    }
    Game game(options);
    // Must come first: the visuals asked for below belong to a level that has been entered.
    ASSERT_TRUE(levelscreen::enter(game));
    auto* scenes = levelscreen::visuals()->object()->get<VisualMarinescapeSystem>();
    ASSERT_TRUE(scenes && scenes->Marinescape());
    EXPECT_EQ(scenes->Marinescape()->EngineScene().name(), sea);
    auto* camera = scenes->Marinescape()
                       ->ComponentRetriever()
                       ->GetComponent<Dunmere::Marinescapes::IMarinescapeCamera>();
    ASSERT_TRUE(camera);
    EXPECT_EQ(engine::Camera::main(), camera->EnvironmentCamera()) << "all views are drawn over it";
    // A scene may load and still complain, so errors in the log fail the test as well.
    for (const Game::Line& line : game.log)
      if (line.type == engine::LogType::Error) ADD_FAILURE() << line.text;
    game.step(30);  // the screen fades in
    if (const char* folder = std::getenv("SEAS")) game.picture(std::string(folder) + "/" + sea + ".png");
  }
}

using MarinescapePiecesTest = ShownBoard;

TEST_F(MarinescapePiecesTest, StandBesideTheBoardWhichLeavesThemRoom) {
  // The system hangs its pieces below this pivot, which is why the pivot is set before the first
  // board is shown.
  auto* positioner = Object::create("Positioner", visuals->place())->add<MarinescapePiecePositioner2d>();
  positioner->pivot = Object::create("Pivot", visuals->place())->place();
  auto& system = *visuals->object()->get<VisualMarinescapePiecesSystem>();
  // Row -1 lies outside the board of three rows, whose own nine cells stay as they are.
  const std::string record =
      R"("marinescapePieces":{"_type_":"marinescapePieces","p":[{"_type_":"PD","x":2,"y":-1,"id":"b"}]})";
  for (int stage = 0; stage < 2; ++stage) {  // those of the first stage go when the second comes
    Show("rgb\nbrg\ngbr", "", "", record);
    ASSERT_EQ(system.Pieces().size(), 1u);
    game.step();
    // Still one child in the second round, which proves that the piece of the first board is gone.
    EXPECT_EQ(positioner->pivot->childCount(), 1);
    EXPECT_EQ(system.Pieces()[0].VisualPiece->place()->position().xy(), engine::Vec2(2, -1));
    EXPECT_EQ(text->board->Pieces.IteratePieces(BoardEngine::AllCells).size(), 9u) << "no rule knows it";
    EXPECT_EQ(visuals->GetBoardRect().height, 3 + system.extraSpaceOnTop);
    EXPECT_EQ(visuals->GetBoardRect().y, visuals->GetBoardRectWithModifiers().y);
  }
  // Without the record the extra space must go too, or later boards would keep a gap.
  Show("rgb\nbrg\ngbr");
  EXPECT_EQ(visuals->GetBoardRect().height, 3);
}
