/*
 * Keeps a chain of cubic curves consistent while its points are edited, and moves objects along
 * it. SetControlPoint, SetControlPointMode and AddCurve end in EnforceMode, so that the handles
 * around an end point keep to its mode. Reading goes through CurveAt, which turns a share of the
 * whole chain into one curve and a share of that. In a loop the first and last points and their
 * modes are stored twice, and each change to one is copied to the other.
 */
#include "boardview/shapes/BezierSpline.h"

#include "boardview/shapes/Bezier.h"
#include "engine/core/Environment.h"

namespace DunmereGameBoard::Splines {

TYPE(BezierSpline)
TYPE(SplineWalker)

using Mode = BezierControlPointMode;

void BezierSpline::loaded() {
  if (points_.size() >= 4 && points_.size() % 3 == 1 && modes_.size() == points_.size() / 3 + 1) return;
  engine::logError("The spline \"" + object()->path() +
                   "\" needs 4, 7, 10... points and a mode for each end point");
  Reset();
}

void BezierSpline::Reset() {
  points_ = {{1, 0}, {2, 0}, {3, 0}, {4, 0}};
  modes_ = {Mode::Free, Mode::Free};
}

void BezierSpline::SetLoop(bool loop) {
  loop_ = loop;
  if (!loop) return;
  modes_.back() = modes_.front();
  // The first point stays where it is, but the call puts the last one onto it and fits the handles
  // across the seam.
  SetControlPoint(0, points_[0]);
}

void BezierSpline::SetControlPoint(int index, Vec3 point) {
  const int last = ControlPointCount() - 1;
  auto at = [this](int i) -> Vec3& { return points_.at(Index(i)); };
  const Vec3 delta = point - at(index);
  if (index % 3 == 0) {
    if (loop_ && index == 0) {
      at(1) += delta;
      at(last - 1) += delta;
      at(last) = point;
    } else if (loop_ && index == last) {
      at(0) = point;
      at(1) += delta;
      at(index - 1) += delta;
    } else {
      if (index > 0) at(index - 1) += delta;
      if (index < last) at(index + 1) += delta;
    }
  }
  at(index) = point;
  EnforceMode(index);
}

void BezierSpline::SetControlPointMode(int index, Mode mode) {
  const std::size_t changed = Index((index + 1) / 3);
  modes_.at(changed) = mode;
  if (loop_ && changed == 0) modes_.back() = mode;
  if (loop_ && changed == modes_.size() - 1) modes_.front() = mode;
  EnforceMode(index);
}

// The handle that was touched stays; the one on the other side of its end point follows.
void BezierSpline::EnforceMode(int index) {
  // Points 2, 3 and 4 all belong to end point 3, whose mode is number 1.
  const int ruling = (index + 1) / 3, count = ControlPointCount();
  const Mode mode = modes_.at(Index(ruling));
  if (mode == Mode::Free || (!loop_ && (ruling == 0 || ruling == static_cast<int>(modes_.size()) - 1)))
    return;
  const int middle = ruling * 3;
  // Wraps across the seam of a loop: with 7 points, end point 0 has point 5 before it and end
  // point 6 has point 1 after it.
  const int before = middle - 1 < 0 ? count - 2 : middle - 1, after = middle + 1 >= count ? 1 : middle + 1;
  const int fixed = index <= middle ? before : after, enforced = index <= middle ? after : before;
  const Vec3 centre = points_[Index(middle)];
  Vec3 tangent = centre - points_[Index(fixed)];
  // Aligned keeps the enforced handle's own distance, Mirrored takes over the other's. With the
  // centre at x = 3, the fixed handle at 1 and the enforced one 1 away, Aligned gives 4 and
  // Mirrored 5.
  if (mode == Mode::Aligned)
    tangent = engine::normalized(tangent) * engine::distance(centre, points_[Index(enforced)]);
  points_[Index(enforced)] = centre + tangent;
}

void BezierSpline::AddCurve() {
  const Vec3 last = points_.back();
  for (int i = 1; i <= 3; ++i) points_.push_back(last + Vec3{static_cast<float>(i), 0});
  modes_.push_back(modes_.back());
  // This is the old end point, 3 when 4 points become 7: its earlier handle stays and the new one
  // is set by it.
  EnforceMode(ControlPointCount() - 4);
  if (!loop_) return;
  points_.back() = points_.front();
  modes_.back() = modes_.front();
  EnforceMode(0);
}

const Vec3* BezierSpline::CurveAt(float& t) const {
  // Without this, t = 1 would pick a curve past the last. Below it, with 2 curves, 0.75 becomes
  // 1.5: curve 1, half way along.
  if (t >= 1) {
    t = 1;
    return &points_[points_.size() - 4];
  }
  t = engine::clamp01(t) * static_cast<float>(CurveCount());
  const auto curve = static_cast<std::size_t>(t);
  t -= static_cast<float>(curve);
  return &points_[curve * 3];
}
Vec3 BezierSpline::GetLocalPoint(float t) const {
  const Vec3* p = CurveAt(t);
  return Bezier::GetPoint(p[0], p[1], p[2], p[3], t);
}
Vec3 BezierSpline::GetLocalVelocity(float t) const {
  const Vec3* p = CurveAt(t);
  return Bezier::GetFirstDerivative(p[0], p[1], p[2], p[3], t);
}
Vec3 BezierSpline::GetVelocity(float t) const {
  // pointToWorld also adds the object's position, which has no place in a velocity.
  return place()->pointToWorld(GetLocalVelocity(t)) - place()->worldPosition();
}

void SplineWalker::frame() {
  if (!spline) return;
  const float step = duration > 0 ? engine::environment().delta / duration : 1;
  if (goingForward_) {
    progress_ += step;
    if (progress_ > 1) {
      if (mode == SplineWalkerMode::Once)
        progress_ = 1;
      else if (mode == SplineWalkerMode::Loop)
        progress_ -= 1;
      else {
        // Turns the overshoot back: 1.1 becomes 0.9.
        progress_ = 2 - progress_;
        goingForward_ = false;
      }
    }
  } else {
    progress_ -= step;
    if (progress_ < 0) {
      progress_ = -progress_;
      goingForward_ = true;
    }
  }
  const Vec3 at = spline->GetPoint(progress_);
  place()->setPosition(at);
  if (lookForward)
    place()->setWorldRotation(
        engine::Quat::look(at + spline->GetDirection(progress_) - place()->worldPosition()));
}

}  // namespace DunmereGameBoard::Splines
