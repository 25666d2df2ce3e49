/*
 * Checks the view's way between regions, the surfaces of sand and moss, locked areas, flashes on
 * cells, portals, scrolling zones, seeker values and the switching of parts by console command.
 * The tests change the logic of the board, or call a visual system found on the visuals object,
 * and then read meshes, labels and positions. A changed surface is rebuilt in a later frame, so a
 * step must come between the change and the reading. Systems and traits added after Show are
 * unknown to the visuals until these are given the board again.
 */
#include "board/areas/LevelRegions.h"
#include "board/areas/ScrollingBoard.h"
#include "board/areas/UnlockableAreas.h"
#include "board/kernel/Health.h"
#include "board/rules/PortalSystem.h"
#include "boardview/blockers/VisualCarpet.h"
#include "boardview/blockers/VisualSpreadable.h"
#include "boardview/core/GameObjectToggler.h"
#include "boardview/shapes/TileMesh.h"
#include "boardview/stage/VisualBoardRevealSystem.h"
#include "boardview/stage/VisualCellHighlightSystem.h"
#include "boardview/stage/VisualLevelRegionSystem.h"
#include "boardview/stage/VisualScrollingLevelSystem.h"
#include "engine/canvas/Text.h"
#include "foundation/console/Console.h"
#include "foundation/fibers/FiberCtrl.h"
#include "play/stages/BoardPlacement.h"
#include "play/stages/VisualUnlockableArea.h"
#include "support/ShownBoard.h"

using namespace DunmereGameBoard;

// What the board itself shows besides its pieces.
class BoardFeaturesTest : public ShownBoard {
 protected:
  // The columns that a surface spans; its rim reaches half a cell further, and a tile as far again.
  static std::pair<float, float> Columns(const Ref<TileMesh>& tiles) {
    const auto* mesh = tiles->object()->get<engine::MeshRenderer>()->mesh();
    // An empty surface gives the same {0, 0} as one on column 0 alone, whose vertices run from -1
    // to 1. To tell that a surface is gone, look at the vertices themselves, as the tests below
    // do.
    if (!mesh || mesh->vertices().empty()) return {0, 0};
    auto [left, right] = std::ranges::minmax(mesh->vertices(), {}, &Vec3::x);
    return {left.x + 1, right.x - 1};
  }
  using Span = std::pair<float, float>;
  static constexpr Span nothing{0, 0};
};

TEST_F(BoardFeaturesTest, TheViewGoesFromRoomToRoom) {
  Show(
      "GRBYG\nRBGRY\nYGRBG\nGBYGY\nBGYBG\nGYBYB\n", "", R"({"id":"n","pg":99,"c":1})",
      R"(,"LevelRegions":{"_type_":"LevelRegions","rs":[{"l":0,"r":4,"b":3,"t":5},{"l":0,"r":4,"b":0,"t":2}]})");
  auto* reveal = visuals->object()->get<VisualBoardRevealSystem>();
  auto* shade = &*visuals->object()->get<VisualLevelRegionSystem>()->tileMesh;
  // Aligns the board before anything is measured, so that the middle compared with is the final
  // one.
  visuals->object()->getBelow<BoardRootAligner>()->Refresh();
  // In the room that the view leaves the board, which is a little above its middle.
  auto isInTheMiddle = [&](Vec2 cell) {
    auto* room = static_cast<engine::RectPlace*>(visuals->place()->parent());
    const Vec2 middle = room->pointToWorld(room->rect().center()).xy();
    return engine::distance(visuals->BoardPosToWorldPos(cell), middle) < 0.001f;
  };
  // The pieces have to be hidden first for the reveal to have something to bring in.
  reveal->HidePieces();
  FiberCtrl::Pool().Run(reveal->RevelPieces(1, false));
  game.step(30);
  EXPECT_TRUE(isInTheMiddle({2, 1})) << "the last room is shown first";
  EXPECT_FALSE(shade->object()->active());
  ASSERT_TRUE(game.runUntil([&] { return reveal->HasAlreadyRevealedBoardOnce(); }, 200));
  EXPECT_TRUE(isInTheMiddle({2, 4}));
  EXPECT_TRUE(shade->object()->active());
  const auto& dark = shade->object()->get<engine::MeshRenderer>()->mesh()->vertices();
  // The closed room ends with row 2, and half a cell above its centre is 2.5, so the shade stops
  // exactly at the border to the open room.
  EXPECT_EQ(std::ranges::max(dark, {}, &Vec3::y).y, 2.5f);

  // A continue goes on where the player is.
  FiberRunner continued;
  // With true as its second argument the reveal has no tour to make: it is done within two frames
  // and the view has not moved.
  continued.Run(reveal->RevelPieces(1, true));
  game.step(2);
  EXPECT_TRUE(isInTheMiddle({2, 4}));
  EXPECT_TRUE(continued.IsDone());

  text->board->GetSystem<LevelRegionSystem>()->AdvanceRegion();
  game.step(30);
  EXPECT_FALSE(isInTheMiddle({2, 1}));
  // The new screen size shifts the middle while the view is moving. The move must end at the
  // middle for the new size and not at the one it set out for.
  engine::App::current().resize(1536, 2048);  // on the way
  game.step(40);
  EXPECT_TRUE(isInTheMiddle({2, 1}));
  engine::App::current().resize(1080, 1920);
  game.step(3);
  EXPECT_TRUE(isInTheMiddle({2, 1}));
  // Goes from a cell to its piece's place, to the screen and back, for two opposite corners of the
  // open room. This fails if the camera and the board disagree about scale or offset.
  for (Coord cell : {Coord(0, 0), Coord(4, 2)}) {
    const Vec3 seen = visuals->GetVisualPiece(&At(cell))->place()->worldPosition();
    EXPECT_EQ(visuals->ScreenPosToCoord(visuals->BoardCamera()->worldToScreen(seen).xy()), cell);
  }
}

TEST_F(BoardFeaturesTest, SandIsWornSheetBySheet) {
  const auto& sheets = visuals->object()->get<VisualCarpetSystem>()->tileMeshes;
  // The first cell has two sheets and is part of both meshes; the second has one and is only in
  // the first.
  Show("RGRR\n", R"({"x":0,"y":0,"id":"c","sd":[{"_type_":"HealthState","hp":2}]},{"x":1,"y":0,"id":"c"})");
  EXPECT_EQ(Columns(sheets[0]), Span(0, 1));
  EXPECT_EQ(Columns(sheets[1]), Span(0, 0));
  // The struck cell leaves the first mesh and stays in the second. It now has as many hit points
  // as its neighbour but lies in another mesh, so hit points alone don't tell which sheets are
  // left.
  Hit({0, 0}, 1);
  game.step();
  EXPECT_EQ(Columns(sheets[0]), Span(1, 1)) << "the first sheet goes first";
  EXPECT_EQ(Columns(sheets[1]), Span(0, 0));
  At({0, 0}, 1).States.GetState<HealthState>()->SetHitPoints(2);  // new sand falls on it
  game.step();
  EXPECT_EQ(Columns(sheets[0]), Span(0, 1));
  // A removal and a new piece before the same rebuild must both be seen. The span gives only the
  // outermost columns, 1 and 3; the bare column 2 between them doesn't show in it.
  text->board->Pieces.Remove(&At({0, 0}, 1));
  text->board->Pieces.CreatePieceAt("c", {3, 0});  // in the same frame
  game.step();
  EXPECT_EQ(Columns(sheets[0]), Span(1, 3));
  Hit({1, 0}, 1);
  Hit({3, 0}, 1);
  game.step();
  EXPECT_TRUE(sheets[0]->object()->get<engine::MeshRenderer>()->mesh()->vertices().empty());
  // So many hit points put the cell in every sheet, so each one can be checked for leftovers of
  // the columns used before.
  Show("RGRR\n", R"({"x":2,"y":0,"id":"c","sd":[{"_type_":"HealthState","hp":99}]})");
  for (const auto& sheet : sheets) EXPECT_EQ(Columns(sheet), Span(2, 2)) << "nothing of the last stage";
}

TEST_F(BoardFeaturesTest, MossIsOneSurface) {
  // The same mesh serves both stages below, so the one without moss has to empty it.
  const auto& surface = visuals->object()->get<VisualSpreadableSystem>()->tileMesh;
  Show("RGRR\n", R"({"x":1,"y":0,"id":"g"})");
  EXPECT_EQ(Columns(surface), Span(1, 1));
  text->board->Pieces.CreatePieceAt("g", {2, 0});
  game.step();
  EXPECT_EQ(Columns(surface), Span(1, 2));
  Show("RGRR\n");
  game.step();
  EXPECT_TRUE(surface->object()->get<engine::MeshRenderer>()->mesh()->vertices().empty());
}

TEST_F(BoardFeaturesTest, ALockedAreaTakesItsGoalAndOpens) {
  Show("BGYG\nRRBR\nYBYG\nBYGY\n", "", R"({"id":"n","pg":9,"c":2})",
       R"(,"UnlockableAreas":{"_type_":"UnlockableAreas","rs":[
          {"l":0,"r":3,"b":0,"t":1,"g":{"id":"n","pg":3,"c":1}}]})");
  game.step();
  // A Ref turns false once its object is destroyed, and the last wait of the test relies on that.
  Ref<VisualUnlockableArea> area = visuals->BoardRoot()->object()->getBelow<VisualUnlockableArea>();
  ASSERT_TRUE(area);
  EXPECT_EQ(visuals->GetBoardRect().height, 4) << "the board keeps its room";
  // The area spans columns 0 to 3 and rows 0 to 1, that is 4 by 2 cells.
  EXPECT_EQ(area->scalePivot->scale(), Vec3(4, 2, 1));
  const auto& label = area->goalSlot->goalAmountLabel;
  EXPECT_EQ(label->text(), "3");
  // Row 2 reads R R B R. The swap puts the last red next to the other two, and these three are
  // exactly what the area asks for.
  text->board->Input.HandleInput({{2, 2}, {3, 2}});
  const auto* logic = text->board->GetSystem<UnlockableAreasSystem>()->IterateAreas().front();
  // The logic counts the pieces at once, but the label changes only when they arrive. It then
  // goes, the area shrinks from its height of 2, and the object is destroyed; each wait checks one
  // stage in this order.
  ASSERT_TRUE(game.runUntil([&] { return logic->GoalComplete(); }, 60));
  EXPECT_EQ(label->text(), "3") << "the pieces are on their way";
  ASSERT_TRUE(game.runUntil([&] { return !label->object()->active(); }, 90));
  ASSERT_TRUE(game.runUntil([&] { return area->scalePivot->scale().y < 1; }, 240));
  ASSERT_TRUE(game.runUntil([&] { return !area; }, 90));
}

TEST_F(BoardFeaturesTest, StruckCellsFlash) {
  auto* flashes = visuals->object()->get<VisualCellHighlightSystem>();
  auto count = [&] { return visuals->BoardRoot()->object()->getAllBelow<VisualCellHighlight>().size(); };
  Show("RGRR\nGBGB\n");
  AttackScope* strike = text->board->Attacking()->CreateAttackScope(MatchColors::None);
  // Of the three strikes only the first flashes: the second is a mere neighbour hit, and the third
  // is outside the board.
  strike->DirectHitCell({1, 0}, HitType::Power, nullptr);
  strike->DirectHitCell({0, 0}, HitType::Neighbor, nullptr);
  strike->DirectHitCell({7, 7}, HitType::Power, nullptr);
  EXPECT_EQ(count(), 1u);
  game.step(10);
  // The restart shows in the times: the flash is still there 20 frames after its first start, yet
  // 18 frames after the second it is gone.
  flashes->StartHighlightAt({1, 0});
  EXPECT_EQ(count(), 1u) << "the same flash, from its start";
  game.step(10);
  EXPECT_EQ(count(), 1u);
  game.step(8);
  EXPECT_EQ(count(), 0u);

  // A tide has carried the last line half out of the frame.
  Show("....\n....\nGBGB\n", "", "",
       R"(,"ScrollingLevelFeatureData":{"_type_":"ScrollingLevelFeatureData","spd":1,"spdm":1})");
  game.step(30);
  // Two cells are tried, one above the other, and one flash comes, as none is started outside the
  // frame.
  for (int y : {2, 3}) flashes->StartHighlightAt({0, y});
  EXPECT_EQ(count(), 1u);
}

TEST_F(BoardFeaturesTest, PortalsAreMarkedAndShowEachPassage) {
  Show("RGRR\nGBGB\n");
  CellTraitPortal in, out;
  // Only the exit is given a type; the default makes the other one the entrance.
  out.Type = PortalType::Destination;
  text->board->Cells.GetAll({0, 0})->Traits.Add(&in);
  text->board->Cells.GetAll({0, 1})->Traits.Add(&out);
  // The traits were added after Show had built the view, so the board is handed over again to have
  // them marked.
  visuals->SetGameBoard(*text->board);
  EXPECT_EQ(visuals->BoardRoot()->find("PortalIn")->position(), Vec3(0, 0, 0));
  EXPECT_EQ(visuals->BoardRoot()->find("PortalOut")->position(), Vec3(0, 1, 0));
  text->board->GetSystem<PortalSystem>()->PortalUsed({0, 1}, true);
  EXPECT_EQ(visuals->Pool().ActiveInstancesCount(), 1u);
  Show("RGRR\nGBGB\n");
  game.step();
  EXPECT_FALSE(visuals->BoardRoot()->find("PortalIn"));
}

TEST_F(BoardFeaturesTest, AScrollingBoardShowsWhereItIsWonAndLost) {
  auto* system = visuals->object()->get<VisualScrollingLevelSystem>();
  // Plain named objects stand in for the templates, which lets them be found by name under the
  // board's root.
  system->winZone = Object::create("win");
  system->failZone = Object::create("fail");
  Show("RGRR\nGBGB\n");
  EXPECT_FALSE(system->enabled());
  // The system is off for a board that doesn't scroll. Here the scrolling is added afterwards and
  // announced by hand.
  auto* scrolling = &text->board->Add<ScrollingBoardSystem>(*text->board);
  system->OnGameBoardChange(*text->board, *visuals);
  EXPECT_FALSE(visuals->BoardRoot()->find("win")) << "this one can't be won by clearing";
  ASSERT_TRUE(visuals->BoardRoot()->find("fail"));
  EXPECT_EQ(visuals->BoardRoot()->find("fail")->position().z, 9.5f);
  EXPECT_EQ(system->NormalPieceOffset(), Vec3(scrolling->VisualOffset()));
}

// For whoever tunes them.
TEST_F(BoardFeaturesTest, WhatCellsAreWorthToSeekersIsShownOnDemand) {
  Show("GRG\nRBR\nYYB\n", "", R"({"id":"n","pg":3,"c":4})");
  auto worth = [&](Coord at) {
    // Joins the text of the active labels that stand exactly on the cell; no label gives an empty
    // string.
    std::string text;
    for (const Place* one : visuals->BoardRoot()->children())
      if (one->object()->active() && one->object()->name() == "TargetValue" &&
          one->position().xy() == at.ToVector2())
        text += one->object()->getBelow<engine::Text>()->text();
    return text;
  };
  auto toggle = [&] {
    QuellarModules::RuntimeConsole::Console().Execute("Seekers.ToggleTargets");
    game.step(2);
  };
  toggle();
  EXPECT_GT(std::stoi(worth({1, 1})), std::stoi(worth({0, 0}))) << "blue is a goal";
  // The command flips the board, so two rounds hide it and bring it back with the labels still on.
  for (int i = 0; i < 2; ++i) {  // also while there is no board to be seen
    QuellarModules::RuntimeConsole::Console().Execute("Toggle Board");
    game.step(2);
  }
  EXPECT_NE(worth({1, 1}), "");
  toggle();
  EXPECT_EQ(worth({1, 1}), "");
}

TEST_F(BoardFeaturesTest, NamedPartsAreSwitchedFromTheConsole) {
  auto& console = QuellarModules::RuntimeConsole::Console();
  std::vector<Object*> parts;
  for (int i = 0; i < 2; ++i) {
    Object* made = Object::create("template");
    // Made inactive first, so that the id is set before the component wakes up and becomes known
    // by it.
    made->setActive(false);
    made->add<GameObjectToggler>()->id = "part";
    made->setActive(true);
    parts.push_back(made);
  }
  console.Execute("Toggle part");
  // Two parts share the name, but a command switches only one, the first made.
  EXPECT_FALSE(parts[0]->active());
  EXPECT_TRUE(parts[1]->active());
  console.Execute("Toggle part");
  EXPECT_TRUE(parts[0]->active()) << "one that is off is still known";
  // Destroys at once and not at the end of the frame, so the very next command must already fall
  // to the second part.
  engine::destroyNow(parts[0]);
  console.Execute("Toggle part");
  EXPECT_FALSE(parts[1]->active());
  engine::destroyNow(parts[1]);
  console.Execute("Toggle part");
  EXPECT_EQ(game.log.back().text, "No toggler with name part found");
  console.Execute("Toggle Board");
  EXPECT_FALSE(visuals->BoardRoot()->object()->active());
}

// After a continue the pieces are there already.
TEST_F(BoardFeaturesTest, TellsOfPiecesThatAppearOnlyWhenSomeWereHidden) {
  auto* reveal = visuals->object()->get<VisualBoardRevealSystem>();
  int appeared = 0;
  reveal->PiecesAppear.add([&] { ++appeared; });
  FiberRunner fibers;
  // Gives false if the reveal isn't done within the limit, so a stuck fiber fails the assertion
  // instead of hanging the test.
  auto play = [&] {
    fibers.Run(reveal->RevelPieces(1, false));
    return game.runUntil([&] { return fibers.IsDone(); }, 90);
  };
  ASSERT_TRUE(play());
  EXPECT_EQ(appeared, 0);
  reveal->HidePieces();
  ASSERT_TRUE(play());
  EXPECT_EQ(appeared, 1);
}
