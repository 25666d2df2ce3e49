/*
 * Drives the moving parts of a shown level and reads the result from springs and transforms. A
 * force at a cell must push nearby strips sideways, the water mesh must follow the row set on the
 * board's water system, and hits on a parent piece must shift an arm's node. Steps or refreshes
 * come between cause and check where a system needs them.
 */
#include "boardview/blockers/RetractableArm.h"
#include "boardview/stage/VisualWavyMeshSystem.h"
#include "boardview/stage/WaterLevelVisuals.h"
#include "support/ShownBoard.h"

using namespace DunmereGameBoard;

// What sways and swashes on the board of a level that is played.
class SeaVisualsTest : public ShownBoard {};

TEST_F(SeaVisualsTest, StripsLeanAwayFromWhatIsCollected) {
  auto* system = visuals->object()->get<VisualWavyMeshSystem>();
  ASSERT_TRUE(system);
  std::vector<WavyMesh*> strips;
  // Seen from the force at (3, 3), these lie two to the left, two to the right, straight above, on
  // the spot, and far off.
  for (Coord at : {Coord(1, 3), Coord(5, 3), Coord(3, 5), Coord(3, 3), Coord(6, 6)})
    strips.push_back(visuals->TryGetTopVisualPieceInCell(at)->object()->add<WavyMesh>());
  system->parameters->maxVel = 1;
  system->AddForce({3, 3}, 1);
  auto pushed = [&](std::size_t i) { return strips[i]->springAxis.vel; };
  EXPECT_NEAR(pushed(0), -0.5f, 0.11f);
  EXPECT_NEAR(pushed(1), 0.5f, 0.11f);
  for (std::size_t still : {2u, 3u, 4u}) EXPECT_NEAR(pushed(still), 0, 0.01f) << still;
  // Strip 1 already moves at about 0.5, so ending at exactly 0.03 shows that the total speed is
  // capped.
  system->parameters->maxVel = 0.03f;
  system->AddForce({3, 3}, 1);
  EXPECT_EQ(pushed(1), 0.03f);
}

TEST_F(SeaVisualsTest, TheWaterLineFollowsItsRow) {
  auto* system = visuals->object()->get<VisualWaterLevelSystem>();
  auto* line = visuals->object()->getBelow<Water2DMesh>(true);
  ASSERT_TRUE(system && line);
  EXPECT_FALSE(line->object()->active());  // most levels have no water
  GameBoard& board = *visuals->Board();
  auto* water = &board.Add<WaterLevelSystem>(board);
  system->OnGameBoardChange(board, *visuals);
  water->SetAtRow(3);
  game.step();
  EXPECT_TRUE(line->object()->active());
  // Cells are centred on whole numbers, so row 3 ends at y = 3.5.
  EXPECT_EQ(line->place()->position(), Vec3(-0.5f, 3.5f, 0));
  board.Pieces.Remove(&visuals->TryGetTopVisualPieceInCell({2, 4})->Piece());
  float fastest = 0;
  for (const auto& spring : line->Line()->Springs()) fastest = std::max(fastest, spring.vel);
  EXPECT_GT(fastest, 0);
}

TEST_F(SeaVisualsTest, AHitOnAChainPushesItsArmAside) {
  auto& head = visuals->TryGetTopVisualPieceInCell({1, 1})->Piece();
  auto& end = visuals->TryGetTopVisualPieceInCell({2, 1})->Piece();
  auto* tip = end.States.AddState<RetractableBlockerState>();
  tip->Parent = head.States.AddState<RetractableBlockerState>();
  auto* arm = engine::Object::create("arm", visuals->BoardRoot())->add<Visuals::HitOffsetAnimator>();
  arm->maxForce = 0.3f;
  arm->animationCurve = Curve("0=1 .5=0");
  auto* node = engine::Object::create("node", arm->place())->place();
  node->setPosition({1, 2, 0});
  arm->Initialize({node});
  arm->SetPiece(*tip, *visuals);
  HitInfo hit;
  hit.attackInfo.at = {1, 1};
  hit.piece = &end;
  end.WasHit(hit);  // the tip's own hits are not its links'
  arm->Refresh({});
  EXPECT_EQ(node->position(), Vec3(1, 2, 0));
  hit.piece = &head;
  head.WasHit(hit);
  arm->Refresh({});
  // The hit at (1, 1) lies straight below the node: 2 + 0.3 * 1 = 2.3.
  EXPECT_LT(engine::distance(node->position(), Vec3(1, 2.3f, 0)), 0.001f);
}
