/*
 * Checks the board's geometry code against results worked out by hand: slicing a frame, joining
 * and flipping meshes, springs between particles, ray hits and splines. The plain cases build
 * their own values, while the spline cases share a fixture that holds a Game, because their
 * components live on engine objects. The arm cases build on that fixture: a SquidArm generates its
 * mesh first, and a RiggedSquidArm then binds those vertices to bones and moves them along a
 * spline.
 */
#include <gtest/gtest.h>

#include "boardview/shapes/BezierSpline.h"
#include "boardview/shapes/MeshBuilderExtensions.h"
#include "boardview/shapes/MeshRaycasting.h"
#include "boardview/shapes/SliceInfo.h"
#include "boardview/shapes/SquidArm.h"
#include "boardview/shapes/Verlet.h"
#include "engine/core/Errors.h"
#include "support/Game.h"

using namespace DunmereGameBoard;
using engine::Vec2;
using engine::Vec3;

TEST(SliceInfo, GivesEachPartOfAFrame) {
  using Part = SliceInfo::Part;
  // A frame of size 10 with a border of 2 is cut at 0, 2, 8 and 10 on both axes, and the nine
  // parts below are the cells between those cuts.
  const SliceInfo frame(10, 2);
  auto expectRect = [&](Part part, float left, float right, float bottom, float top) {
    auto rect = frame.GetRect(part);
    EXPECT_EQ(rect.AsVectors()[0], (Vec2{left, bottom}));
    EXPECT_EQ(rect.AsVectors()[3], (Vec2{right, top}));
  };
  expectRect(Part::Left, 0, 2, 2, 8);
  expectRect(Part::Top, 2, 8, 8, 10);
  expectRect(Part::Bottom, 2, 8, 0, 2);
  expectRect(Part::Center, 2, 8, 2, 8);
  expectRect(Part::Right, 8, 10, 2, 8);
  expectRect(Part::TopLeft, 0, 2, 8, 10);
  expectRect(Part::TopRight, 8, 10, 8, 10);
  expectRect(Part::BottomRight, 8, 10, 0, 2);
  expectRect(Part::BottomLeft, 0, 2, 0, 2);
  // These cuts are fractions of a 64 by 128 texture. Across, the border of 16 gives 16/64 = 0.25
  // and 48/64 = 0.75; upwards it gives 16/128 = 0.125 and 48/128 = 0.375, and the piece ends at
  // 64/128 = 0.5.
  const SliceInfo cut({.left = 0, .right = 64, .top = 64, .bottom = 0}, 16, 64, 128);
  EXPECT_EQ(cut.xValues, (std::array{0.0f, 0.25f, 0.75f, 1.0f}));
  EXPECT_EQ(cut.yValues, (std::array{0.0f, 0.125f, 0.375f, 0.5f}));
}

TEST(MeshBuilderExtensions, CombinesFlipsAndReadsBack) {
  namespace Extensions = MeshBuilderExtensions;
  MeshBuilder builder, quad;
  // Ten vertices already present, with uvs and colors kept at the same count, force the quad's
  // indices to be shifted by 10 when it is appended.
  builder.vertices.resize(10);
  builder.uvs.resize(10);
  builder.colors.resize(10);
  quad.AddQuad({}, {1, 1}, {0, 0, 1, 1}, {});
  const auto order = quad.triangles;
  Extensions::CombineWithMatrix(builder, quad, engine::Mat4::place({5, 0, 0}, {}, {2, 1, 1}));
  // Corner (1, 1, 0) is scaled to x = 2 before it is moved by 5, which gives 7.
  EXPECT_EQ(builder.vertices[12], Vec3(7, 1, 0));
  EXPECT_EQ(builder.triangles, (std::vector<std::uint32_t>{10, 12, 11, 10, 13, 12}));
  engine::Mesh mesh;
  // Flipping swaps the last two indices of a triangle, so (0, 2, 1) becomes (0, 1, 2) in the mesh,
  // while the builder keeps its own order.
  Extensions::ApplyToMeshFlipped(quad, mesh);
  EXPECT_EQ(quad.triangles, order);
  MeshBuilder read;
  Extensions::UpdateFromMesh(read, mesh);
  EXPECT_EQ(read.triangles, (std::vector<std::uint32_t>{0, 1, 2, 0, 2, 3}));
  Extensions::FlipTriangles(read);
  EXPECT_EQ(read.triangles, order);
}

TEST(Verlet, MovesByMassTensionAndAngle) {
  using namespace Verlet2d;
  VerletSimulation2d simulation;
  VerletParticle2d a({0, 0}), b({1, 0}), falling({9, 0});
  simulation.Particles() = {&a, &b, &falling};
  // The spring takes its rest length, 1, from where the particles are now, so b has to be moved
  // afterwards to stretch it. Move gives a particle no speed; otherwise b would carry on past 2 in
  // the next step.
  simulation.Springs().emplace_back(a, b);
  b.Move({2, 0});
  a.Mass = 2;
  simulation.Simulate(0.1f, 0, 1, 1);
  // The spring is 1 too long, and the correction is shared inversely to mass: a, twice as heavy,
  // moves 1/3 and b moves 2/3. Tension keeps the stretch found before the correction.
  EXPECT_NEAR(a.Position.x, 1 / 3.0f, 1e-5f);
  EXPECT_NEAR(b.Position.x, 4 / 3.0f, 1e-5f);
  EXPECT_FLOAT_EQ(simulation.Springs()[0].Tension, 1);
  a.Move({0, 0});
  b.Move({2, 0});
  b.Enabled = false;
  simulation.Simulate(0.1f, 0, 1, 1);
  EXPECT_EQ(b.Position, (Vec2{2, 0}));
  simulation.Springs()[0].SetParticles(a, a);  // of no length
  simulation.Simulate(0.1f, 1, 3, 1);
  simulation.Simulate(0.1f, 1, 3, 1);
  // Gravity 1 over a step of 0.1 adds 0.01 to the fall per step, so two steps drop 0.01 + 0.02.
  // The third argument does not multiply this.
  EXPECT_NEAR(falling.Position.y, -0.03f, 1e-6f);
  // With both ends on one particle the spring has no direction, and dividing by its zero length
  // would turn the position into NaN.
  EXPECT_FALSE(std::isnan(a.Position.x));

  VerletParticle2d left({-1, 0}), centre({0, 0}), right({1, 0.01f});
  VerletAngleConstraint hinge;
  hinge.SetParticles(left, centre, right);
  hinge.Solve();
  EXPECT_EQ(right.Position, (Vec2{1, 0.01f}));
  right.Move({1, -0.01f});  // just past half a turn: goes back the short way
  // Unwrapped, the angle error would be almost a full turn, and a quarter of that would swing the
  // particle by about 90 degrees. Wrapped, it is only about 0.02 radians.
  hinge.Stiffness = 0.25f;
  hinge.Solve();
  EXPECT_LT(std::abs(right.Position.y), 0.02f);
  EXPECT_GT(right.Position.x, 0.99f);

  Verlet::VerletSimulation rope;
  Verlet::VerletParticle p({0, 0, 0}), q({1, 0, 0});
  p.Mass = 5;
  rope.Particles() = {&p, &q};
  rope.Springs().emplace_back(p, q);
  q.Move({2, 0, 0});
  rope.Simulate(0.1f, {0, 0, 1}, 1, 1);
  // Unlike the 2D solver, this one halves the correction whatever the masses are, so p reaches 0.5
  // in spite of its mass of 5. The gravity vector is subtracted, hence the negative z, and Tension
  // is left at 0.
  EXPECT_NEAR(p.Position.x, 0.5f, 1e-5f);
  EXPECT_NEAR(q.Position.x, 1.5f, 1e-5f);
  EXPECT_NEAR(q.Position.z, -0.01f, 1e-6f);
  EXPECT_EQ(rope.Springs()[0].Tension, 0);
}

TEST(MeshRaycasting, FindsTheNearestTriangle) {
  using namespace MeshRaycasting;
  // The nearer triangle, at z = 2, comes second, so stopping at the first hit would report z = 3.
  // Its winding is reversed, which turns its normal towards the ray's origin.
  const std::vector<Vec3> vertices{{-1, -1, 3}, {1, -1, 3}, {0, 1, 3}, {-1, -1, 2}, {0, 1, 2}, {1, -1, 2}};
  RayCastingHitInfo hit;
  ASSERT_TRUE(DoMeshRayCast({{}, {0, 0, 1}}, vertices, {0, 1, 2, 3, 4, 5}, hit));
  EXPECT_EQ(hit.position, Vec3(0, 0, 2));
  EXPECT_EQ(hit.normal, Vec3(0, 0, -1));
  EXPECT_FALSE(DoMeshRayCast({{}, {0, 0, -1}}, vertices, {0, 1, 2, 3, 4, 5}, hit));
  EXPECT_FALSE(DoMeshRayCast({{}, {1, 0, 0}}, vertices, {0, 1, 2, 3, 4, 5}, hit));
  // A miss clears the result, so nothing of the earlier hit survives in it.
  EXPECT_EQ(hit.normal, Vec3());
  float t = 9;
  // The ray starts inside this sphere, whose surface lies behind it at -0.5, so the distance is
  // held at 0. From outside, the near side counts: 5 - 1 = 4.
  EXPECT_TRUE(TryIntersectRaySphere({{}, {0, 0, 1}}, {{0, 0, 0.5f}, 1}, t));
  EXPECT_EQ(t, 0);
  EXPECT_TRUE(TryIntersectRaySphere({{}, {0, 0, 1}}, {{0, 0, 5}, 1}, t));
  EXPECT_EQ(t, 4);
  EXPECT_FALSE(TryIntersectRaySphere({{}, {0, 0, -1}}, {{0, 0, 5}, 1}, t));
}

class SplineTest : public testing::Test {
 protected:
  Game game;
};

TEST_F(SplineTest, HandlesFollowTheirEndPoints) {
  using namespace Splines;
  auto* spline = engine::Object::create("spline")->add<BezierSpline>();
  // A new spline runs straight from x = 1 to x = 4, and parameters outside 0 to 1 are held at its
  // ends.
  EXPECT_EQ(spline->GetPoint(-1), Vec3(1, 0, 0));
  EXPECT_EQ(spline->GetPoint(0.5f), Vec3(2.5f, 0, 0));
  EXPECT_EQ(spline->GetPoint(1.5f), Vec3(4, 0, 0));
  spline->AddCurve();
  // The parameter covers the whole spline: with two curves, 0.5 is their joint and 0.75 is the
  // middle of the second one, between 4 and 7.
  EXPECT_EQ(spline->GetPoint(0.5f), Vec3(4, 0, 0));
  EXPECT_EQ(spline->GetPoint(0.75f), Vec3(5.5f, 0, 0));
  // Moving a joint carries the handles on both sides by the same amount.
  spline->SetControlPoint(3, {4, 1, 0});
  EXPECT_EQ(spline->GetControlPoint(2), Vec3(3, 1, 0));
  EXPECT_EQ(spline->GetControlPoint(4), Vec3(5, 1, 0));
  spline->SetControlPointMode(3, BezierControlPointMode::Aligned);
  spline->SetControlPoint(2, {4, 4, 0});
  // Handle 2 now stands 3 above the joint at (4, 1, 0). Aligned points the opposite handle
  // straight down but keeps its length of 1; Mirrored, below, copies the length too, so y becomes
  // 1 - 3 = -2. A handle shares the mode of its joint.
  EXPECT_EQ(spline->GetControlPoint(4), Vec3(4, 0, 0));
  spline->SetControlPointMode(2, BezierControlPointMode::Mirrored);
  EXPECT_EQ(spline->GetControlPoint(4), Vec3(4, -2, 0));
  const Vec3 handle = spline->GetControlPoint(1);
  spline->SetControlPointMode(0, BezierControlPointMode::Mirrored);  // an open end has nothing opposite
  EXPECT_EQ(spline->GetControlPoint(1), handle);
  spline->SetLoop(true);
  EXPECT_EQ(spline->GetControlPoint(6), spline->GetControlPoint(0));
}

TEST_F(SplineTest, ATransformSplineFollowsItsChildren) {
  using namespace ExposedGameBoard::TransformSplines;
  auto* spline = engine::Object::create("spline")->add<TransformSpline>();
  // Without nodes the spline still answers, with the origin and a forward direction.
  EXPECT_EQ(spline->GetLocalPoint(0.5f), Vec3());
  EXPECT_EQ(spline->GetLocalVelocity(0.5f), Vec3(0, 0, 1));
  std::vector<TransformSplineNode*> nodes;
  auto add = [&](Vec3 at, float roll) {
    auto* node = engine::Object::create("node", spline->place())->add<TransformSplineNode>();
    node->place()->setPosition(at);
    node->Roll = roll;
    nodes.push_back(node);
  };
  add({0, 0, 0}, 0);
  add({1, 0, 0}, 90);
  // With two nodes the line continues past its end; with three, as below, the parameter is held
  // between the first and last node.
  EXPECT_EQ(spline->GetLocalPoint(1.5f), Vec3(1.5f, 0, 0));
  float roll;
  Vec3 scale;
  engine::Quat rotation;
  spline->GetRollAndScale(0.5f, roll, scale, rotation);
  EXPECT_FLOAT_EQ(roll, 45);
  add({4, 0, 0}, 0);
  // Nodes are spread evenly over the parameter, not by distance: the middle one sits at 0.5
  // although it lies 1 along a span of 4.
  EXPECT_EQ(spline->GetLocalPoint(0.5f), Vec3(1, 0, 0));
  EXPECT_NEAR(spline->GetLocalPoint(0.75f).y, 0, 1e-6f);
  EXPECT_EQ(spline->GetLocalPoint(2), Vec3(4, 0, 0));
  EXPECT_EQ(spline->GetLocalPoint(-1), Vec3());
  nodes[1]->place()->setPosition({1, 5, 0});
  EXPECT_EQ(spline->GetLocalPoint(0.5f), Vec3(1, 5, 0));
}

// An arm of boxes along a straight spline of five units.
class SquidArmTest : public SplineTest {
 protected:
  using Setup = Bosses::SquidArmSetup;
  static engine::Mesh box(float width) {
    engine::Mesh mesh;
    mesh.setVertices({{0, 0, 0}, {width, 2, 0}, {width, 0, 3}, {0, 2, 3}});
    mesh.setTriangles({0, 1, 2, 1, 2, 3});
    return mesh;
  }
  engine::Mesh piece = box(1), tip = box(2);
  Setup setup{&piece, &tip, 1, 5, {1, 1}};
};

TEST_F(SquidArmTest, WholePiecesFillItsLength) {
  struct Case {
    float segment, total, pieces, lastStart;
  };
  // The arm takes a whole number of pieces, at least one, and stretches them to fill the total: 5
  // / 2 gives two pieces of 2.5, and 0.4 / 1 gives one of 0.4.
  for (Case c : {Case{1, 5, 5, 4}, Case{2, 5, 2, 2.5f}, Case{1, 0.4f, 1, 0}}) {
    setup.segmentLength = c.segment;
    setup.totalLength = c.total;
    Bosses::SquidArm arm(setup);
    arm.RefreshMesh();
    const auto& v = arm.MeshBuilder().vertices;
    EXPECT_EQ(v.size(), static_cast<std::size_t>(c.pieces) * 4);
    EXPECT_EQ(v[v.size() - 4], Vec3(-1, 0, c.lastStart));  // the tip is twice as wide
    EXPECT_EQ(v.back(), Vec3(-1, 1, c.total));
  }
}

TEST_F(SquidArmTest, BonesCarryItAlongTheSpline) {
  Bosses::SquidArm arm(setup);
  arm.RefreshMesh();
  const std::vector<Vec3> rest = arm.MeshBuilder().vertices;
  auto* spline = engine::Object::create("spline")->add<Bosses::TransformSpline>();
  for (float z : {0.0f, 2.5f, 5.0f})
    engine::Object::create("node", spline->place())->place()->setPosition({0, 0, z});
  Bosses::RiggedSquidArmSetup rig{5, engine::Curve("0=1 2=0"), spline};
  Bosses::RiggedSquidArm rigged(arm, rig);
  rigged.CreateAndBind();
  // Five bones leave four gaps over a length of 5, so bone 1 stands at 5 / 4 = 1.25, a quarter of
  // the way.
  EXPECT_FLOAT_EQ(rigged.Bones()[1].m23, 1.25f);
  EXPECT_FLOAT_EQ(rigged.Bones()[1].PositionOnSpline, 0.25f);
  for (const auto& vertex : rigged.Vertices()) {
    float sum = 0;
    for (const auto& w : vertex.weights) sum += w.Weight;
    EXPECT_NEAR(sum, 1, 1e-5f);
  }
  // The nodes lie straight along z, as the arm was built, so bending by the bones has to give back
  // the resting mesh.
  rigged.Refresh(0);
  for (std::size_t i = 0; i < rest.size(); ++i)
    EXPECT_LT(engine::distance(arm.MeshBuilder().vertices[i], rest[i]), 0.01f) << i;

  // Two bones stand at 0 and 5, and the curve now ends at a distance of 1. Vertices at z = 2 are
  // out of reach of both, and binding throws rather than leave them without weights.
  rig.numBones = 2;
  rig.weightCurve = engine::Curve("0=1 1=0");
  Bosses::RiggedSquidArm loose(arm, rig);
  EXPECT_THROW(loose.CreateAndBind(), engine::Error);
}
