#pragma once

#include <optional>

#include "boardview/shapes/TileMesh.h"

namespace DunmereGameBoard {

namespace SpringPhysics {
struct Axis {
  float pos = 0, vel = 0, restPos = 0;
};
// Swings ever wider unless the coefficient stays below the damping.
inline void StepAxis(Axis& axis, float dt, float damping, float coefficient) {
  const Axis before = axis;
  axis.pos += before.vel;
  axis.vel += (-(before.pos - before.restPos) * coefficient - before.vel * damping) * dt;
}
}  // namespace SpringPhysics

struct WavyMeshParameters {
  void fields(engine::Fields& f) {
    f("speed", speed), f("magnitude", magnitude), f("frequency", frequency),
        f("springDamping", springDamping);
    f("springCoefficient", springCoefficient), f("maxVel", maxVel), f("shakefactor", shakefactor);
  }
  float speed = 1, magnitude = 1, frequency = 1;
  float springDamping = 0, springCoefficient = 0, maxVel = 1;
  float shakefactor = 0;
};

// An upright strip, one unit high, that sways above its foot: a wave runs up it, and a spring bends it aside.
class WavyMesh final : public Component {
 public:
  using WavyMeshParameters = DunmereGameBoard::WavyMeshParameters;
  void fields(engine::Fields& f) override { f("segments", segments), f("sprite", sprite); }
  void started() override;
  void fixedStep() override;
  void frame() override;
  // Shared: a change reaches every strip. Without any it stands still.
  void SetParameters(std::shared_ptr<const WavyMeshParameters> parameters) {
    parameters_ = std::move(parameters);
  }

  std::int32_t segments = 4;
  Asset<engine::Sprite> sprite;  // drawn on it; without one the whole texture of its renderer
  float extraWave = 0;           // shifts the wave, ever less
  SpringPhysics::Axis springAxis;

 private:
  void Rebuild();
  std::shared_ptr<const WavyMeshParameters> parameters_;
  std::shared_ptr<engine::Mesh> mesh_;
  std::optional<MeshHelper> helper_;  // the strip at rest
  std::vector<Vec3> original_;        // as it is shown
  std::int32_t currentSegments_ = 0;
  float randomPhase_ = 0;
};

// A single quad exactly as large as its rectangle.
class RectQuad final : public Component {
 public:
  void created() override { Refresh(); }
  void sizeChanged() override { Refresh(); }

 private:
  void Refresh();
  std::shared_ptr<engine::Mesh> mesh_;
  std::vector<Vec3> vertices_ = std::vector<Vec3>(4);
};

}  // namespace DunmereGameBoard
