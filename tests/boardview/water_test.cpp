/*
 * Follows the water from bare numbers to what is drawn. The simulation, the spring line and the
 * water level's effect on gravity are each tested alone, without a running game. The fixture then
 * joins a simulated plane, its edge strip and a floating object, and checks that a drop reaches
 * all three once frames pass. A whole scene is run last, where a single logged line is a failure.
 */
#include "boardview/shapes/Water.h"

#include <gtest/gtest.h>

#include "board/rules/Gravity.h"
#include "boardview/stage/WaterLevelVisuals.h"
#include "support/Game.h"
#include "support/KernelBoard.h"

using namespace DunmereGameBoard;

TEST(WaterSimulation, WavesSpreadFromADrop) {
  WaterSimulation water({8, 8}, 1, 0.25f);
  auto wet = [&] {
    int count = 0;
    for (int x = 0; x <= 8; ++x)
      for (int y = 0; y <= 8; ++y) count += water.Get(x, y) != 0;
    return count;
  };
  // The counts are those of grid points no further away than the radius: for 2 that is the centre,
  // 4 beside it, 4 diagonal ones and 4 two steps straight out, 13 in all.
  for (auto [radius, points] : {std::pair{0, 1}, {1, 5}, {2, 13}}) {
    water = WaterSimulation({8, 8}, 1, 0.25f);
    water.Drop(4, 4, 2, radius);
    EXPECT_EQ(wet(), points);
  }
  water = WaterSimulation({8, 8}, 1, 0.25f);
  water.Drop(4, 4, 2, 0);
  water.Simulate(1);
  // The centre falls from 2 to exactly 0 in one step, so the 8 wet points counted below all lie
  // outside it.
  EXPECT_FLOAT_EQ(water.Get(4, 4), 0);
  EXPECT_FLOAT_EQ(water.Get(5, 5), 0.25f);
  EXPECT_EQ(wet(), 8);
  water.Drop(0, 8, 2, 1);  // the border stays dry
  EXPECT_EQ(water.Get(0, 8), 0);
  // Around (0, 8) a radius of 1 reaches only (1, 8) and (0, 7), which are border too; (1, 7) is
  // the nearest inner point but lies diagonally, out of reach.
  EXPECT_EQ(water.Get(1, 7), 0);
  // Points (0, 0) and (1, 0) are all it has and both are border, so dropping and stepping must
  // cope with no inner point.
  WaterSimulation flat({1, 0}, 1, 1);
  flat.Drop(0, 0, 1, 3);
  flat.Simulate(1);
  EXPECT_EQ(flat.Get(1, 0), 0);
}

TEST(SpringLine, APushTravelsToItsNeighbours) {
  SpringLine line(20);
  line.Step(1);
  for (const auto& spring : line.Springs()) EXPECT_EQ(spring.vel, 0);
  line.Springs()[10].pos = 0;
  line.Step(1);
  // A spring set to 0 gives its neighbours negative velocities, which the sign here turns into a
  // positive pull.
  auto pull = [&](std::size_t i) { return -line.Springs()[i].vel; };
  EXPECT_GT(pull(11), pull(12));
  // One step carries the push five springs far: 15 moves already, 16 is still exactly at rest.
  EXPECT_GT(pull(15), 0);
  EXPECT_EQ(pull(16), 0);
}

TEST(WaterLevelSystem, PiecesFallAboveTheWaterAndFloatInIt) {
  KernelBoard kernel(1, 9);
  kernel.board.Cells.Iterate(
      AllCells, [&](Cell* cell) { cell->Traits.Add(kernel.board.Make<GravityInfo>(Coord::Down)); });
  LevelData level;
  for (std::int32_t y = 0; y < 9; ++y) level.Board.Cells.push_back({0, y, {}});
  WaterLevelSystem water(kernel.board);
  water.LoadLevelData(level);
  EXPECT_EQ(water.AtRow(), 4);
  auto directions = [&] {
    water.Tick();
    std::string up;
    for (std::int32_t y = 0; y < 9; ++y)
      up += kernel.board.Cells.GetAll({0, y})->Traits.Get<GravityInfo>()->direction == Coord::Up ? '^' : 'v';
    return up;
  };
  // The first character is row 0. The water's own row counts as water, so rows 0 to 4 rise; with
  // -1 no row is left in it and all fall.
  EXPECT_EQ(directions(), "^^^^^vvvv");
  water.SetAtRow(-1);
  EXPECT_EQ(directions(), "vvvvvvvvv");
}

class WaterSurfaceTest : public testing::Test {
 protected:
  WaterSurfaceTest() {
    auto* object = engine::Object::create("water");
    plane = object->add<WaterSegmentedPlane>();
    plane->meshFilter = object->add<engine::MeshRenderer>();
    edge = object->add<WaterEdgeMesh>();
    edge->meshFilter = engine::Object::create("edge")->add<engine::MeshRenderer>();
    edge->height = 2;
    floating = engine::Object::create("bottle");
    auto* aligner = object->add<WaterPivotAligner>();
    aligner->transformToAlign = floating->place();
    plane->followers = {edge, aligner};
    surface = object->add<WaterSurface>();
    surface->segments = {16, 16};
    surface->waterPlane = plane;
    surface->updateEvery = 3;
    object->place()->setEuler({90, 0, 0});
    floating->place()->setPosition({0.5f, 0, 0.5f});
    plane->updated.add([this](WaterSegmentedPlane&) { ++updates; });
  }
  // Declared first, so it is running before the constructor's body creates objects.
  Game game;
  WaterSegmentedPlane* plane;
  WaterEdgeMesh* edge;
  WaterSurface* surface;
  engine::Object* floating;
  int updates = 0;
};

TEST_F(WaterSurfaceTest, CarriesItsEdgeAndWhatFloats) {
  game.step();
  ASSERT_NE(plane->WaterSimulation(), nullptr);
  plane->WaterSimulation()->Drop(8, 8, -3, 4);
  plane->WaterSimulation()->Drop(8, 1, -3, 1);
  game.step(5);
  // Frames 1 + 5 make 6, and with an update every third frame that gives 2.
  EXPECT_EQ(updates, 2);
  const auto& vertices = plane->MeshBuilder().vertices;
  ASSERT_EQ(vertices.size(), 17u * 17);
  EXPECT_EQ(vertices.back(), Vec3(1, 1, 0));
  // A row has 17 points, so index 8 is the middle of the front row, where x is 0.5; the strip has
  // two points for each, hence 16 and 17.
  const Vec3 front = vertices[8];
  EXPECT_NE(front.z, 0);
  const auto& strip = edge->meshFilter->mesh()->vertices();
  ASSERT_EQ(strip.size(), 17u * 2);
  // The plane is turned 90 degrees about x, so a height of z in its own space becomes -z along the
  // world's y. The strip's height of 2 puts its points 1 below and 1 above that.
  EXPECT_EQ(strip[16], Vec3(0.5f, -1 - front.z, 0));
  EXPECT_EQ(strip[17], Vec3(0.5f, 1 - front.z, 0));
  EXPECT_NE(floating->place()->position().y, 0);
}

TEST(Lagoon, RunsWithoutAComplaint) {
  engine::App::Options options;
  options.scene = "Lagoon";
  Game game(options);
  game.step(90);
  for (const Game::Line& line : game.log) ADD_FAILURE() << line.text;
  EXPECT_GT(game.object("Lagoon/Arm")->get<engine::MeshRenderer>()->mesh()->vertices().size(), 100u);
}
