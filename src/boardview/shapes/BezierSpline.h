#pragma once

#include "engine/scene/Object.h"

namespace DunmereGameBoard::Splines {

using engine::Ref;
using engine::Vec3;

// How the two handles of an end point go together: not at all, on one line, or as a mirror.
enum class BezierControlPointMode : std::int32_t { Free = 0, Aligned = 1, Mirrored = 2 };
ENUM(BezierControlPointMode, Free, Aligned, Mirrored)

// A chain of cubic curves in its object's space. Curve i uses the points 3i to 3i + 3.
class BezierSpline final : public Component {
 public:
  void fields(engine::Fields& f) override { f("points", points_), f("modes", modes_), f("loop", loop_); }
  void loaded() override;

  bool Loop() const { return loop_; }
  void SetLoop(bool loop);
  int ControlPointCount() const { return static_cast<int>(points_.size()); }
  int CurveCount() const { return (ControlPointCount() - 1) / 3; }
  Vec3 GetControlPoint(int index) const { return points_.at(Index(index)); }
  void SetControlPoint(int index, Vec3 point);  // the handles of an end point come along
  BezierControlPointMode GetControlPointMode(int index) const { return modes_.at(Index((index + 1) / 3)); }
  void SetControlPointMode(int index, BezierControlPointMode mode);

  // `t` goes from 0 to 1 over the whole chain.
  Vec3 GetPoint(float t) const { return place()->pointToWorld(GetLocalPoint(t)); }
  Vec3 GetLocalPoint(float t) const;
  Vec3 GetVelocity(float t) const;
  Vec3 GetLocalVelocity(float t) const;
  Vec3 GetDirection(float t) const { return engine::normalized(GetVelocity(t)); }

  void AddCurve();
  void Reset();

 private:
  static std::size_t Index(int index) { return static_cast<std::size_t>(index); }
  const Vec3* CurveAt(float& t) const;  // its four points; `t` becomes the share of it
  void EnforceMode(int index);
  std::vector<Vec3> points_{{1, 0}, {2, 0}, {3, 0}, {4, 0}};
  std::vector<BezierControlPointMode> modes_{BezierControlPointMode::Free, BezierControlPointMode::Free};
  bool loop_ = false;
};

enum class SplineWalkerMode : std::int32_t { Once = 0, Loop = 1, PingPong = 2 };
ENUM(SplineWalkerMode, Once, Loop, PingPong)

// Moves its object along a spline.
class SplineWalker final : public Component {
 public:
  void fields(engine::Fields& f) override {
    f("spline", spline), f("duration", duration), f("lookForward", lookForward), f("mode", mode);
  }
  void frame() override;

  Ref<BezierSpline> spline;
  float duration = 1;  // seconds from end to end
  bool lookForward = false;
  SplineWalkerMode mode = SplineWalkerMode::Once;

 private:
  float progress_ = 0;
  bool goingForward_ = true;
};

}  // namespace DunmereGameBoard::Splines
