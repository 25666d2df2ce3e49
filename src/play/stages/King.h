#pragma once

#include "play/stages/VisualLevelAttempt.h"

namespace DunmereGameBoard {

// Brings the king into the level's view, once for each attempt.
class KingSimulationInstantiator final : public Component, public IVisualLevelAttemptListener {
 public:
  void fields(engine::Fields& f) override { f("kingSimulationPrefab", kingSimulationPrefab); }
  void VisualAttemptCreated(IVisualLevelAttempt& visualLevelAttempt) override;
  void enabledChanged(bool on) override;
  Asset<Object> kingSimulationPrefab;

 private:
  Ref<Object> instance_;
};

// Swings its object between two rotations.
class KingRotation final : public Component {
 public:
  void fields(engine::Fields& f) override { f("start", start), f("end", end), f("curve", curve); }
  void frame() override;
  Vec3 start, end;  // degrees
  Curve curve;      // over the game's time
};

// The king's celebration of a won level. Its shadows are taken by a camera that follows him.
class KingLevelCompleteSimulation final : public Component {
 public:
  void fields(engine::Fields& f) override {
    f("kingCamera", kingCamera), f("shadowCameraTransform", shadowCameraTransform),
        f("shadowCameraFollowTransform", shadowCameraFollowTransform), f("followOffset", followOffset);
  }
  void frame() override;
  engine::Camera* KingCamera() const { return kingCamera.get(); }

  Ref<engine::Camera> kingCamera;
  Ref<Place> shadowCameraTransform, shadowCameraFollowTransform;
  float followOffset = 0;
};

}  // namespace DunmereGameBoard
