/*
 * Evaluates a smooth curve through the child objects of a place, reading their positions afresh on
 * each call. A parameter from 0 to 1 is first mapped to a pair of neighbouring children and a
 * share between them; from these come a cubic Bezier piece for point and velocity, or a blend of
 * roll, scale and rotation.
 */
#include "boardview/shapes/TransformSpline.h"

#include "boardview/shapes/Bezier.h"

namespace ExposedGameBoard::TransformSplines {

TYPE(TransformSplineNode)
TYPE(TransformSpline)

namespace Bezier = DunmereGameBoard::Bezier;

int TransformSpline::SegmentAt(float& t) const {
  const int count = place()->childCount();
  // With 5 children, 0.6 becomes 2.4: segment 2, share 0.4. The end is handled apart because 1
  // would give the last child, which has no successor. Callers make sure there are two children or
  // more.
  if (t >= 1) {
    t = 1;
    return count - 2;
  }
  t = engine::clamp01(t) * static_cast<float>(count - 1);
  const int segment = static_cast<int>(t);
  t -= static_cast<float>(segment);
  return segment;
}

// The tangents of inner nodes lie along the line through their neighbours.
float TransformSpline::UpdateCurve(float t) {
  const int i = SegmentAt(t);
  c_.start = Point(i);
  c_.end = Point(i + 1);
  const float reach = engine::distance(c_.start, c_.end) * curvature;
  // Both pieces that meet at an inner node use the same line there, so the direction does not
  // jump. An end node has one neighbour and its tangent points at that.
  c_.startTangent = c_.start + (i > 0 ? engine::normalized(c_.end - Point(i - 1)) * reach
                                      : (c_.end - c_.start) * curvature);
  c_.endTangent =
      c_.end + (i + 2 < place()->childCount() ? engine::normalized(c_.start - Point(i + 2)) * reach
                                              : (c_.start - c_.end) * curvature);
  return t;
}

Vec3 TransformSpline::GetLocalPoint(float t) {
  const int count = place()->childCount();
  if (count < 2) return {};
  // Two children make a straight line, and here `t` is not clamped, so values beyond 0 and 1 run
  // past the ends.
  if (count == 2) return engine::lerpUnclamped(Point(0), Point(1), t);
  t = UpdateCurve(t);
  return Bezier::GetPoint(c_.start, c_.startTangent, c_.endTangent, c_.end, t);
}
Vec3 TransformSpline::GetLocalVelocity(float t) {
  const int count = place()->childCount();
  if (count < 2) return {0, 0, 1};
  // Has unit length, unlike the derivative below, which grows with the size of the segment.
  if (count == 2) return engine::normalized(Point(1) - Point(0));
  t = UpdateCurve(t);
  return Bezier::GetFirstDerivative(c_.start, c_.startTangent, c_.endTangent, c_.end, t);
}

void TransformSpline::GetRollAndScale(float t, float& roll, Vec3& scale, Quat& rotation) {
  // Stands in for children without a node component: no roll, scale 1.
  static const TransformSplineNode plain;
  auto node = [this](int child) -> const TransformSplineNode& {
    const TransformSplineNode* found = GetNode(child);
    return found ? *found : plain;
  };
  const int count = place()->childCount();
  roll = 0;
  scale = {1, 1, 1};
  rotation = {};
  if (count == 0) return;
  if (count == 1) {
    roll = node(0).Roll;
    scale = node(0).Scale;
    rotation = place()->child(0)->rotation();
    return;
  }
  const int i = SegmentAt(t);
  const TransformSplineNode &a = node(i), &b = node(i + 1);
  roll = engine::lerp(a.Roll, b.Roll, t);
  scale = engine::lerp(a.Scale, b.Scale, t);
  rotation = engine::slerp(place()->child(i)->rotation(), place()->child(i + 1)->rotation(), t);
}

TransformSplineNode* TransformSpline::GetNode(int child) {
  Object* object = place()->child(child)->object();
  // A miss is remembered too, so a component added to the child after the first query is not
  // noticed.
  auto [known, isNew] = nodeLookUp_.try_emplace(object->id());
  if (isNew) known->second = object->get<TransformSplineNode>();
  return known->second.get();
}

}  // namespace ExposedGameBoard::TransformSplines
