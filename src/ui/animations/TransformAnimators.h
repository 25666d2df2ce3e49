#pragma once

#include "engine/scene/Object.h"

// Small movements that go on for as long as their component is enabled.
namespace QuellarModules::AnimationComponents {

using engine::Fields;
using engine::Vec3;

class BounceAnimation final : public Component {
 public:
  void fields(Fields& f) override {
    f("phasePerPos", phasePerPos), f("randomPhase", randomPhase), f("inheritLocalPos", inheritLocalPos);
    f("delay", delay), f("bouncesLeft", bouncesLeft), f("endless", endless), f("axis", axis);
    f("frequency", frequency), f("bias", bias), f("orgPos", orgPos);
  }
  void started() override;
  void frame() override;

  bool phasePerPos = false, randomPhase = false, inheritLocalPos = true, endless = true;
  float delay = 0, bouncesLeft = 2, frequency = 1;  // seconds, bounces, bounces a second
  float bias = 1;                                   // above 1: longer at rest
  Vec3 axis{0, 1, 0}, orgPos;
};

class RotationAnimation final : public Component {
 public:
  void fields(Fields& f) override {
    f("xDegreesPerSecond", xDegreesPerSecond), f("yDegreesPerSecond", yDegreesPerSecond);
    f("zDegreesPerSecond", zDegreesPerSecond), f("localSpace", localSpace);
  }
  void frame() override;

  float xDegreesPerSecond = 0, yDegreesPerSecond = 0, zDegreesPerSecond = 30;
  bool localSpace = false;
};

class ScalePulsator final : public Component {
 public:
  enum class TimeDomain : std::int32_t { TimeSinceEnabled = 0, TimeSinceLevelLoaded = 1 };
  void fields(Fields& f) override {
    f("timeDomain", timeDomain), f("power", power), f("randomPhase", randomPhase), f("speed", speed),
        f("scaleInfluence", scaleInfluence);
  }
  void enabledChanged(bool on) override;
  void frame() override;

  TimeDomain timeDomain = TimeDomain::TimeSinceEnabled;
  float power = 1, speed = 1;  // speed: pulses a second
  bool randomPhase = false;
  Vec3 scaleInfluence{0.2f, 0.2f, 0};

 private:
  float elapsed_ = 0, randomPhaseInSeconds_ = 0;
  Vec3 originalScale_{1, 1, 1};
};
using ScalePulsatorTimeDomain = ScalePulsator::TimeDomain;
ENUM(ScalePulsatorTimeDomain, TimeSinceEnabled, TimeSinceLevelLoaded)

// Turns in ticks, like the hand of a clock.
class StepRotator final : public Component {
 public:
  void fields(Fields& f) override { f("speed", speed), f("steps", steps); }
  void frame() override;

  float speed = 180;        // degrees a second
  std::int32_t steps = 12;  // in a whole turn; 0: it turns evenly

 private:
  float zrotate_ = 0;
};

}  // namespace QuellarModules::AnimationComponents
