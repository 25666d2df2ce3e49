/*
 * Runs a water surface over the board and shows its waves by bending the picture grabbed behind
 * it. A board change sizes the plane and builds a new simulation; drops from effects or the screen
 * then disturb it, and fixed steps advance it and copy the result to the mesh. The moving_ flag
 * links these: a drop sets it and shows the mesh, and calm water clears it and hides the mesh.
 */
#include "boardview/effects/VisualRippleSystem.h"

#include <algorithm>
#include <cmath>

#include "boardview/core/GameObjectToggler.h"
#include "boardview/core/VisualBoard.h"
#include "engine/core/Environment.h"
#include "engine/render/Drawing.h"
#include "engine/render/MeshRenderer.h"

namespace DunmereGameBoard {

TYPE(VisualRippleSystem)

namespace {

// What lies behind is seen through the slopes of the waves, with a glint where they lean to the light. Where
// the water is still, and at its rim, there is nothing to see.
SHADER(ripples, R"(
uniform sampler2D _Grabbed;
uniform float _Bend = 0.05;
uniform float _Glint = 0.4;
)",
       R"(
  vec2 slope = normal.xy;
  vec2 rim = min(uv, 1.0 - uv);
  float seen = smoothstep(0.02, 0.12, length(slope)) * smoothstep(0.0, 0.08, min(rim.x, rim.y)) * colour.a;
  vec4 behind = texture(_Grabbed, screen + slope * _Bend * vec2(1.0, screenSize.x / screenSize.y));
  vec3 light = behind.rgb + behind.a * _Glint * max(dot(slope, vec2(-0.5, 0.85)), 0.0);
  return vec4(min(light, vec3(behind.a)), behind.a) * seen;
)")

std::int32_t nearest(float value) {
  // Under the default rounding mode, halves go to the even number: 2.5 gives 2 and 3.5 gives 4.
  return static_cast<std::int32_t>(std::nearbyint(value));
}

}  // namespace

void VisualRippleSystem::OnGameBoardChange(GameBoard&, VisualBoard& visualBoard) {
  visualBoard_ = &visualBoard;
  // Below the high tier the plane is hidden and no simulation is made, so later drops and steps
  // return early.
  if (!rippleWaterPlane || visualBoard.PerformanceTierProvider().GetTier() != PerformanceTier::High) {
    disabled_ = true;
    if (rippleWaterPlane) rippleWaterPlane->object()->setActive(false);
    return;
  }
  // Needs visualBoard_, set above, to find the camera.
  MakeGrabPass();
  const Rect board = visualBoard.GetBoardRect();
  // The water reaches one cell past the board on each side. A board 9 wide at 4 segments per unit
  // gets 4 * 11 = 44 segments.
  const WaterSegments segments{segmentsPerUnit * static_cast<std::int32_t>(std::ceil(board.width + 2)),
                               segmentsPerUnit * static_cast<std::int32_t>(std::ceil(board.height + 2))};
  waterSimulation_ = std::make_shared<WaterSimulation>(segments, damping, waveSpeed);
  rippleWaterPlane->Start = {0, 0};
  rippleWaterPlane->End = segments;
  rippleWaterPlane->Initialize(waterSimulation_);
  // Starts hidden, as the new surface is flat; the first drop shows it.
  rippleWaterPlane->meshFilter->setEnabled(moving_ = false);
  Place* plane = rippleWaterPlane->place();
  // Moved back by the one-cell margin, matching the 2 added to the size.
  plane->setPosition({board.x - 1, board.y - 1, plane->position().z});
  // Heights are in cells, as the slopes that the light sees have to be.
  plane->setScale({board.width + 2, board.height + 2, 1});
}

void VisualRippleSystem::MakeGrabPass() {
  Object* camera = visualBoard_->BoardCamera() ? visualBoard_->BoardCamera()->object() : nullptr;
  // A later board change on the same camera finds the pass already there and adds no second one.
  if (!camera || camera->get<engine::GrabPass>()) return;
  auto* pass = camera->add<engine::GrabPass>();
  auto* toggler = camera->add<ComponentToggler>();
  // An id for finding this toggler, which switches the grab pass.
  toggler->id = "GrabPass";
  toggler->Target = pass;
}

// The water moves at half the rate of the steps.
void VisualRippleSystem::fixedStep() {
  if (disabled_ || !waterSimulation_ || !moving_) return;
  // exchange returns the old value, so the first, third and fifth moving steps simulate, and those
  // between only flip the flag.
  if (std::exchange(shouldSimulate_, !shouldSimulate_)) {
    waterSimulation_->Simulate(engine::environment().fixedStep);
    rippleWaterPlane->UpdateFromSimulation(*waterSimulation_);
    // Has to follow the mesh update, because IsStill reads the heights from the mesh.
    if (IsStill()) rippleWaterPlane->meshFilter->setEnabled(moving_ = false);
  }
}
// Every vertex must be within 0.002 of flat; a single higher one keeps the water running.
bool VisualRippleSystem::IsStill() const {
  return std::ranges::all_of(rippleWaterPlane->MeshBuilder().vertices,
                             [](Vec3 vertex) { return std::abs(vertex.z) < 0.002f; });
}

void VisualRippleSystem::AddDrop(Vec3 worldPosition, float depth, float dropRadius) {
  if (disabled_ || !waterSimulation_) return;
  // The plane is scaled to the water's size, so local x and y run from 0 to 1 across it.
  const Vec3 at = rippleWaterPlane->place()->pointFromWorld(worldPosition);
  const WaterSegments segments = waterSimulation_->Segments();
  // Half way across 44 segments is 0.5 * 45 = 22.5, rounded to point 22. A radius of 1.5 cells at
  // 4 segments per unit becomes 6 points.
  waterSimulation_->Drop(nearest(at.x * static_cast<float>(segments.X + 1)),
                         nearest(at.y * static_cast<float>(segments.Y + 1)), depth,
                         nearest(static_cast<float>(segmentsPerUnit) * dropRadius));
  // Shows the mesh only if the water was still; further drops just join the running waves.
  if (!std::exchange(moving_, true)) rippleWaterPlane->meshFilter->setEnabled(true);
}

void VisualRippleSystem::DropFromScreenPos(Vec2 screenPosition) {
  if (!visualBoard_ || !visualBoard_->BoardCamera() || !rippleWaterPlane) return;
  const engine::Ray ray = visualBoard_->BoardCamera()->screenRay(screenPosition);
  float distance = 0;
  // A ray that misses the water's plane makes no drop.
  if (ray.meetsPlane({0, 0, 1}, rippleWaterPlane->place()->worldPosition(), distance))
    AddDrop(ray.at(distance), dropDepth, radius);
}

}  // namespace DunmereGameBoard
