#pragma once

#include "boardview/shapes/WaterSimulation.h"
#include "engine/math/Curve.h"
#include "engine/scene/Object.h"
#include "foundation/fibers/Fiber.h"
#include "foundation/geometry/MeshBuilder.h"

// Water that is seen: a surface, its edge, its underside, and what floats on it.
namespace DunmereGameBoard {

using engine::Curve;
using engine::Ref;
using engine::Vec2;
using engine::Vec3;

class WaterSegmentedPlane;

// Changes together with a surface; named in the surface's `followers`.
class WaterFollower : public Component {
 public:
  virtual void Initialize(WaterSegmentedPlane& plane) = 0;
  virtual void Updated(WaterSegmentedPlane& plane) = 0;
};

// A part of a simulation as a mesh over the unit square; heights go along z.
class WaterSegmentedPlane final : public Component {
 public:
  void fields(engine::Fields& f) override {
    f("meshFilter", meshFilter), f("start", Start), f("end", End), f("followers", followers);
  }
  void Initialize(std::shared_ptr<DunmereGameBoard::WaterSimulation> waterSimulation);
  void BuildFromSimulation(const DunmereGameBoard::WaterSimulation& simulation);
  void UpdateFromSimulation(const DunmereGameBoard::WaterSimulation& simulation);
  // Cells of the plane, and the place of a vertex in its list.
  std::int32_t CountX() const { return End.X - Start.X; }
  std::int32_t CountY() const { return End.Y - Start.Y; }
  std::int32_t GetIndex(std::int32_t x, std::int32_t y) const { return x + y * (CountX() + 1); }

  const ::MeshBuilder& MeshBuilder() const { return meshBuilder_; }
  DunmereGameBoard::WaterSimulation* WaterSimulation() const { return waterSimulation_.get(); }

  engine::Event<WaterSegmentedPlane&> initialized, updated;
  Ref<engine::MeshRenderer> meshFilter;
  WaterSegments Start, End;  // points of the simulation
  std::vector<Ref<WaterFollower>> followers;

 private:
  ::MeshBuilder meshBuilder_;
  std::shared_ptr<engine::Mesh> mesh_;
  std::shared_ptr<DunmereGameBoard::WaterSimulation> waterSimulation_;
};

// Drops waves at fixed points, again and again.
class WaterDisturbance final : public Component {
 public:
  struct Point {
    void fields(engine::Fields& f) { f("x", X), f("y", Y), f("delay", Delay); }
    std::int32_t X = 0, Y = 0;
    float Delay = 0;  // seconds before each wave
  };
  void fields(engine::Fields& f) override {
    f("curve", curve), f("points", points), f("radius", radius), f("minStrength", minStrength),
        f("maxStrength", maxStrength);
  }
  void SetSimulation(std::shared_ptr<WaterSimulation> simulation);
  void Simulate() { fibers_.Step(); }  // by the time of the frame or fixed step it is called in

  Curve curve;  // of the depth
  std::vector<Point> points;
  std::int32_t radius = 1;
  float minStrength = 0, maxStrength = 0;

 private:
  Step Disturb(Point point);
  FiberRunner fibers_{FiberBucket::Manual};
  std::shared_ptr<WaterSimulation> simulation_;
};

// Moves a simulation and shows it.
class WaterSurface final : public Component {
 public:
  void fields(engine::Fields& f) override {
    f("segments", segments), f("damping", damping), f("waveSpeed", waveSpeed), f("waterPlane", waterPlane);
    f("updateEvery", updateEvery), f("prewarmFrames", prewarmFrames), f("disturbance", disturbance);
  }
  void started() override;
  void fixedStep() override;

  WaterSegments segments{48, 48};
  float damping = 0.985f, waveSpeed = 12;
  Ref<WaterSegmentedPlane> waterPlane;
  std::int32_t updateEvery = 1, prewarmFrames = 0;  // fixed steps
  Ref<WaterDisturbance> disturbance;

 private:
  void SimulateOnce(float dt);
  std::int32_t frame_ = 0;
  std::shared_ptr<WaterSimulation> waterSimulation_;
};

// An upright strip along the front row of a surface.
class WaterEdgeMesh final : public WaterFollower {
 public:
  void fields(engine::Fields& f) override {
    f("meshFilter", meshFilter), f("height", height), f("offset", offset);
  }
  void Initialize(WaterSegmentedPlane& plane) override { BuildFromPlane(plane); }
  void Updated(WaterSegmentedPlane& plane) override { UpdateFromPlane(plane); }
  void BuildFromPlane(const WaterSegmentedPlane& plane);
  void UpdateFromPlane(const WaterSegmentedPlane& plane);
  Ref<engine::MeshRenderer> meshFilter;
  float height = 1, offset = 0;

 private:
  MeshBuilder meshBuilder_;
  std::shared_ptr<engine::Mesh> mesh_;
};

// The surface as it is seen from below.
class WaterUnderside final : public WaterFollower {
 public:
  void fields(engine::Fields& f) override { f("meshFilter", meshFilter); }
  void Initialize(WaterSegmentedPlane& plane) override;
  void Updated(WaterSegmentedPlane& plane) override;
  Ref<engine::MeshRenderer> meshFilter;

 private:
  MeshBuilder meshBuilder_;
  std::shared_ptr<engine::Mesh> mesh_;
};

// Lets something float: it rises and sinks with the water, and tilts with the waves in a part of it.
class WaterPivotAligner final : public WaterFollower {
 public:
  void fields(engine::Fields& f) override {
    f("transformToAlign", transformToAlign), f("rotationOffset", rotationOffset), f("blendSpeed", blendSpeed),
        f("disabledPositions", disabledPositions);
  }
  void Initialize(WaterSegmentedPlane&) override {}
  void Updated(WaterSegmentedPlane& plane) override;
  std::int32_t GetIndex(const WaterSegmentedPlane& plane, float& xPosition) const;
  static Vec3 GetWorldPosition(const WaterSegmentedPlane& plane, std::int32_t index);

  Ref<Place> transformToAlign;
  float rotationOffset = 0;  // degrees
  float blendSpeed = 0.9f;
  Vec2 disabledPositions;  // from where to where, along the plane's x, it tilts
};

// Moves something to and fro between two places; it looks where it goes.
class WaterPivotMover final : public Component {
 public:
  void fields(engine::Fields& f) override {
    f("transformToMove", transformToMove), f("flipTransform", flipTransform), f("startPivot", startPivot),
        f("endPivot", endPivot), f("movementCurve", movementCurve);
  }
  void frame() override;
  Ref<Place> transformToMove, flipTransform, startPivot, endPivot;
  Curve movementCurve;  // over the game's time
};

}  // namespace DunmereGameBoard
