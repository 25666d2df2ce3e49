/*
 * Moves rays from one piece to another and builds their meshes. The system ages its list of rays
 * in frame, drops the finished ones and rebuilds one common mesh from the rest; MagicRay instead
 * is driven by the steps of Animate and draws in its own frame. Both find head and tail through a
 * distance and a length curve and leave the quads to AddRay.
 */
#include "boardview/core/VisualMagicRaySystem.h"

#include <algorithm>
#include <cmath>

#include "boardview/core/VisualBoard.h"
#include "boardview/core/VisualPiece.h"
#include "boardview/shapes/TileMesh.h"

namespace DunmereGameBoard {

TYPE(VisualMagicRaySystem)
TYPE(MagicRay, engine::attributes::needs<engine::MeshRenderer>())

// Quads from the tail to the head.
static void AddRay(MeshHelper& mesh, Vec2 head, Vec2 tail, Vec2 side, float quadDist, float shortestStep,
                   float maxWidth, const Curve& width, const engine::Color& color) {
  // Distance 4 with quadDist 0.5 asks for 8 quads, a step of 0.125. Short rays still get a step of
  // at most 0.2 so that the width curve shows, and shortestStep limits the quads of very long
  // ones.
  const float quads = std::ceil(engine::distance(head, tail) / std::max(quadDist, 0.01f)),
              step = std::max(1 / std::max(quads, 5.0f), shortestStep);
  for (float t = 0; t < 1; t += step) {
    // The last quad is cut at 1 so that the ray ends exactly at its head.
    const float next = std::min(t + step, 1.0f);
    const Vec2 a = tail + (head - tail) * t, b = tail + (head - tail) * next;
    const Vec2 wa = side * (maxWidth * width.evaluate(t)), wb = side * (maxWidth * width.evaluate(next));
    mesh.AddQuad(a + wa, b + wb, a - wa, b - wb, {{0, t}, {0, next}, {1, t}, {1, next}}, &color);
  }
}

void VisualMagicRaySystem::OnGameBoardChange(GameBoard&, VisualBoard& visualBoard) {
  visualBoard_ = &visualBoard;
  // Rays under way point to pieces of the board before this one.
  rays_.clear();
  rayRenderer->setMesh(std::make_shared<engine::Mesh>());
}

void VisualMagicRaySystem::StartRay(VisualPiece* magic, VisualPiece* target, float delay) {
  if (target) rays_.push_back({magic, target, delay});
}

void VisualMagicRaySystem::frame() {
  // The frame that drops the last ray still calls Build, which empties the mesh, so nothing is
  // left to clear here.
  if (rays_.empty()) return;
  float delta = engine::environment().delta;
  for (Ray& ray : rays_) {
    // The frame that uses up the delay does not move the ray yet. A delay of 0.05 at 0.02 a frame
    // takes three frames, and the timer starts on the fourth.
    if (ray.delay > 0) {
      ray.delay -= delta;
      continue;
    }
    ray.timer += delta;
    ray.progress = engine::clamp01(ray.timer / animationDuration);
    // Fires once per ray, since the ray is erased right after this loop.
    if (ray.progress >= 1) visualBoard_->HapticFeedback().StartHapticFeedback(hapticFeedbackWhenReached);
  }
  std::erase_if(rays_, [](const Ray& ray) { return ray.progress >= 1; });
  Build();
}

void VisualMagicRaySystem::Build() {
  MeshHelper mesh(*rayRenderer->mesh());
  rayRenderer->mesh()->clear();
  for (Ray& ray : rays_) {
    // A ray that lost one of its pieces is no longer drawn, but frame still runs it to its end.
    if (ray.delay > 0 || !ray.magic || !ray.target) continue;
    Vec2 from = ray.magic->place()->position().xy(), to = ray.target->place()->position().xy();
    // On a way from 0 to 10, a distance value of 0.6 puts the head at 6, and a length value of 0.5
    // then puts the tail at 3. Positions are read anew on each build, so the ray follows moving
    // pieces.
    Vec2 head = from + (to - from) * engine::clamp01(distanceAnimation.evaluate(ray.progress));
    Vec2 tail = head + (from - head) * engine::clamp01(lengthAnimation.evaluate(ray.progress));
    const Vec2 along = engine::normalized(head - tail);
    const engine::Color color = tint.withAlpha(tint.a * alphaCurve.evaluate(ray.progress));
    AddRay(mesh, head, tail, {along.y, -along.x}, quadDist, 0.03f, maxWidth, rayWidthOverLength, color);
  }
  mesh.Apply();
}

void MagicRay::frame() {
  const bool shows = currentDistanceNormalised > 0;
  object()->get<engine::MeshRenderer>()->setEnabled(shows);
  if (shows)
    Build();
  else
    progress_ = 0;
}
Step MagicRay::Animate(VisualPiece* wanted, float delay, IHapticFeedback* hapticFeedback) {
  target_ = wanted;
  if (target_) endPos_ = place()->pointFromWorld(target_->place()->worldPosition()).xy();
  // Zero distance makes frame hide the ray while the delay runs.
  currentLengthNormalised = currentDistanceNormalised = 0;
  co_yield Fiber::Wait(delay);
  for (float time = 0;; time += engine::environment().delta) {
    progress_ = engine::clamp01(time / animationDuration);
    currentLengthNormalised = LengthAnimation.evaluate(progress_);
    currentDistanceNormalised = DistanceAnimation.evaluate(progress_);
    // Left only after the curves were evaluated at 1, so the ray keeps their end values once the
    // steps are over.
    if (progress_ >= 1) break;
    co_yield nullptr;
  }
  // Used without a test and only after the whole animation, so the pointer must be valid until
  // then.
  hapticFeedback->StartHapticFeedback(hapticFeedbackWhenReached);
}
void MagicRay::Build() {
  // Cleared before the length test, so that a ray of no length leaves no old quads behind.
  Clear();
  if (currentLengthNormalised <= 0) return;
  // Once the target is gone, the last known end point stays in use.
  if (target_) endPos_ = place()->pointFromWorld(target_->place()->worldPosition()).xy();
  const Vec2 from = StartPos(), head = from + (endPos_ - from) * engine::clamp01(currentDistanceNormalised),
             tail = head + (from - head) * engine::clamp01(currentLengthNormalised),
             across = engine::normalized(head);
  MeshHelper mesh(*object()->get<engine::MeshRenderer>()->mesh());
  AddRay(mesh, head, tail, {-across.y, across.x}, quadDist, 0.01f, maxWidth, RayWidthOverLength,
         tint.withAlpha(alphaCurve.evaluate(progress_)));
  mesh.Apply();
}

}  // namespace DunmereGameBoard
