#pragma once

#include "board/kernel/Health.h"
#include "boardview/core/VisualPiece.h"
#include "boardview/shapes/SkeletalExtensions.h"

namespace DunmereGameBoard::Pvp {

// Own ship and enemy ship: look worse and worse, and sink.
class PvpEnemyShip final : public VisualComponent {
 public:
  struct ShipState {
    std::string IdleAnimation, HitAnimation;
    std::string TransitionToThis;  // may be empty
    void fields(engine::Fields& f) {
      f("IdleAnimation", IdleAnimation), f("HitAnimation", HitAnimation);
      f("TransitionToThis", TransitionToThis);
    }
  };
  void fields(engine::Fields& f) override {
    f("skeletalAnimation", skeletalAnimation), f("sinkAnimation", sinkAnimation), f("shipStates", shipStates);
  }
  void OnInitialized() override;

  Skeletal skeletalAnimation;
  std::string sinkAnimation;
  std::vector<ShipState> shipStates;  // each for an equal share of the hit points, the last for the most

 private:
  const ShipState* GetState(float health) const;  // a share; none without states
  void RefreshState();
  engine::TrackEntryRef PlayThenIdle(const std::string& animation);
  const ShipState* currentState_ = nullptr;
  engine::TrackEntryRef transition_;  // hits don't cut it short
  std::int32_t maxHealth_ = 0;
  HealthState* healthState_ = nullptr;
  bool isDead_ = false;
};

// Lets a part of a ship come down as hit points are lost.
class HealthPivotOffsetter final : public VisualComponent {
 public:
  void fields(engine::Fields& f) override { f("targetTransform", targetTransform), f("offset", offset); }
  void OnInitialized() override;
  Ref<engine::Place> targetTransform;
  float offset = 0;  // without any hit points

 private:
  void Refresh();
  std::int32_t maxHealth_ = 0;
  IHealthState* healthState_ = nullptr;
};

// Rocks an object on the waves. Those at other depths rock out of step.
class PvpWaveAnimator final : public Component {
 public:
  void fields(engine::Fields& f) override {
    f("pivot", pivot), f("waveAmplitude", waveAmplitude), f("waveSpeed", waveSpeed),
        f("waveZOffsetScale", waveZOffsetScale);
    f("rotation", rotation), f("rotationDamping", rotationDamping);
  }
  void frame() override;
  Ref<engine::Place> pivot;
  float waveAmplitude = 0, waveSpeed = 0, waveZOffsetScale = 0, rotation = 0, rotationDamping = 0;
};

}  // namespace DunmereGameBoard::Pvp
