#pragma once

#include <unordered_map>

#include "engine/scene/Object.h"

namespace ExposedGameBoard::TransformSplines {

using engine::Quat;
using engine::Ref;
using engine::Vec3;

// What a node of a spline tells besides its place.
class TransformSplineNode final : public Component {
 public:
  void fields(engine::Fields& f) override { f("roll", Roll), f("scale", Scale); }
  float Roll = 0;  // degrees
  Vec3 Scale{1, 1, 1};
};

// A smooth curve through the children of its object. It follows them wherever animations take them.
class TransformSpline final : public Component {
 public:
  void fields(engine::Fields& f) override { f("curvature", curvature); }

  // In the object's space; `t` goes from 0 to 1 over all children, which are evenly spaced in it.
  Vec3 GetLocalPoint(float t);
  Vec3 GetLocalVelocity(float t);
  void GetRollAndScale(float t, float& roll, Vec3& scale, Quat& rotation);
  TransformSplineNode* GetNode(int child);  // none when it carries no such component
  Place* Transform() const { return place(); }
  Vec3 World(Vec3 point) const { return place()->pointToWorld(point); }
  Vec3 WorldDir(Vec3 direction) const { return place()->directionToWorld(direction); }

  float curvature = 1.0f / 3;  // length of the tangents, as a share of the way between two nodes

 private:
  struct Curve {
    Vec3 start, startTangent, endTangent, end;
  };
  int SegmentAt(float& t) const;  // `t` becomes the share of it
  float UpdateCurve(float t);
  Vec3 Point(int child) const { return place()->child(child)->position(); }
  Curve c_;
  std::unordered_map<std::int32_t, Ref<TransformSplineNode>> nodeLookUp_;  // by the child's id
};

}  // namespace ExposedGameBoard::TransformSplines
