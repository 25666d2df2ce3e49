/*
 * Draws timed rays between pairs of pieces as strips of quads in one shared mesh. StartRay queues
 * a ray, frame() runs down its delay and then its timer, and Build() rewrites the whole mesh from
 * the rays still alive. OnGameBoardChange must come before a ray ends, since the haptic call goes
 * through visualBoard_.
 */
#include "board/view/effects/VisualMagicRaySystem.h"

#include <algorithm>
#include <cmath>

#include "board/piecevisuals/TileMesh.h"
#include "board/view/core/VisualBoard.h"
#include "board/view/core/VisualPiece.h"

namespace DunmereGameBoard {

TYPE(VisualMagicRaySystem)

void VisualMagicRaySystem::OnGameBoardChange(GameBoard&, VisualBoard& visualBoard) {
  visualBoard_ = &visualBoard;
  rays_.clear();
  // frame() leaves the mesh alone while no ray is alive, so the old board's rays have to be wiped
  // here.
  rayRenderer->setMesh(std::make_shared<engine::Mesh>());
}

void VisualMagicRaySystem::StartRay(VisualPiece* magic, VisualPiece* target, float delay) {
  if (target) rays_.push_back({magic, target, delay});
}

void VisualMagicRaySystem::frame() {
  if (rays_.empty()) return;
  float delta = engine::environment().delta;
  for (Ray& ray : rays_) {
    if (ray.delay > 0) {
      ray.delay -= delta;
      continue;
    }
    ray.timer += delta;
    ray.progress = engine::clamp01(ray.timer / animationDuration);
    if (ray.progress >= 1) visualBoard_->HapticFeedback().StartHapticFeedback(hapticFeedbackWhenReached);
  }
  // Finished rays go before Build(), so the last one leaves an empty mesh behind, and each gives
  // its haptic signal once.
  std::erase_if(rays_, [](const Ray& ray) { return ray.progress >= 1; });
  Build();
}

void VisualMagicRaySystem::Build() {
  MeshHelper mesh(*rayRenderer->mesh());
  rayRenderer->mesh()->clear();
  for (Ray& ray : rays_) {
    if (ray.delay > 0 || !ray.magic || !ray.target) continue;
    Vec2 from = ray.magic->place()->position().xy(), to = ray.target->place()->position().xy();
    Vec2 head = from + (to - from) * engine::clamp01(distanceAnimation.evaluate(ray.progress));
    Vec2 tail = head + (from - head) * engine::clamp01(lengthAnimation.evaluate(ray.progress));
    // At least 5 quads, and a step no finer than 0.03. With quadDist 0.5 a length of 4 gives step
    // 1/8, a length of 1 gives 1/5.
    float length = engine::distance(head, tail),
          step = std::max(1 / std::max(std::ceil(length / std::max(quadDist, 0.01f)), 5.0f), 0.03f);
    Vec2 along = engine::normalized(head - tail), side{along.y, -along.x};
    engine::Color color = tint.withAlpha(tint.a * alphaCurve.evaluate(ray.progress));
    for (float t = 0; t < 1; t += step) {
      float next = std::min(t + step, 1.0f);
      Vec2 a = tail + (head - tail) * t, b = tail + (head - tail) * next;
      Vec2 wa = side * (maxWidth * rayWidthOverLength.evaluate(t)),
           wb = side * (maxWidth * rayWidthOverLength.evaluate(next));
      mesh.AddQuad(a + wa, b + wb, a - wa, b - wb, {{0, t}, {0, next}, {1, t}, {1, next}}, &color);
    }
  }
  mesh.Apply();
}

}  // namespace DunmereGameBoard
