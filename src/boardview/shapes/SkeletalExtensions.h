#pragma once

#include "engine/animation/SkeletalRenderer.h"
#include "foundation/fibers/Fiber.h"

namespace DunmereGameBoard {

using engine::SkeletalAnimation;
using Skeletal = engine::Ref<SkeletalAnimation>;

// How skeletal figures are played everywhere: at once, from and between their event keys, as steps.
// Of several keys of one name the last counts. Steps play on track 0 and leave nothing behind.
namespace SkeletalAnimationExtensions {

// With `forceUpdate` the first pose shows in this frame.
engine::TrackEntryRef PlayAnimation(SkeletalAnimation& skeletal, int track, std::string_view animation,
                                    bool loop, bool forceUpdate = false);
engine::TrackEntryRef AddAnimationInQueue(SkeletalAnimation& skeletal, int track, std::string_view animation,
                                          bool loop, float delay = 0, bool forceUpdate = false);
// A loop on track 0 that seems to have run for a while: figures of one kind don't move in step.
void PlayAnimationWithRandomStartPoint(SkeletalAnimation& skeletal, std::string_view animation);
engine::TrackEntryRef SetToAnimationTimeInstantly(SkeletalAnimation& skeletal, int track,
                                                  std::string_view animation, float time);
engine::TrackEntryRef SetToAnimationEndTimeInstantly(SkeletalAnimation& skeletal, int track,
                                                     std::string_view animation);
void ProgressAnimationBySeconds(SkeletalAnimation& skeletal, float seconds);
void SetToSetupPose(SkeletalAnimation& skeletal);

const std::vector<engine::SkeletonData::EventKey>& GetEvents(const SkeletalAnimation& skeletal,
                                                             std::string_view animation);
float GetEventTime(const SkeletalAnimation& skeletal, std::string_view animation,
                   std::string_view event);  // -1: there is none
std::vector<float> GetEventTimings(const SkeletalAnimation& skeletal, std::string_view animation,
                                   std::string_view event);
inline bool HasAnimation(const SkeletalAnimation& skeletal, std::string_view animation) {
  return skeletal.has(animation);
}
float PlayStartingFromEvent(SkeletalAnimation& skeletal, std::string_view animation,
                            std::string_view startEvent);
// Loops are marked by keys such as "wait_start" and "wait_end".
std::string GetRandomStartOfLoopEventName(const SkeletalAnimation& skeletal, std::string_view animation);
std::string GetEndOfLoopEventName(const SkeletalAnimation& skeletal, std::string_view animation,
                                  std::string_view startOfLoop, bool getRandomIfMultiple = false);
void TrySetSlotColor(engine::Skeleton& skeleton, std::string_view slot, engine::Color color);
void TryShowSlot(engine::Skeleton& skeleton, std::string_view slot, bool show);

Step PlayUntilEvent(Skeletal skeletal, std::string animation, std::string event);
Step PlayUntilEnd(Skeletal skeletal, std::string animation);
// Runs through a part of an animation in a time of its own, once or again and again.
Step PlayTimeline(Skeletal skeletal, std::string animation, std::string startEvent, std::string endEvent,
                  float duration, std::int32_t repeatCount = 1, engine::Curve animationCurve = {});
Step PlayTimeline(Skeletal skeletal, std::string animation, float startTime, float endTime, float duration,
                  std::int32_t repeatCount = 1, engine::Curve animationCurve = {});
Step PlayLoopBetweenEvents(Skeletal skeletal, std::string animation, std::string startEvent,
                           std::string endEvent, float duration = -1);
Step WaitForEvent(Skeletal skeletal, std::string event);
// Tells first how long it will be.
Step WaitUntilEvent(Skeletal skeletal, std::string animation, std::string event,
                    std::function<void(float)> callback);

}  // namespace SkeletalAnimationExtensions

// Tints a figure, as a whole or picture by picture.
class SkeletalColorizer final : public Component {
 public:
  using SlotFilter = std::function<bool(const engine::Skeleton::Slot&)>;
  void fields(engine::Fields& f) override { f("color", color); }
  void enabledChanged(bool on) override {
    if (on) SetColor(color);
  }
  void SetColor(engine::Color tint);
  void SetSlotsColor(engine::Color slotColor, const SlotFilter& filter = nullptr);  // the others get `color`
  engine::Color color;
};

// Lets the pictures of a figure swing between two colours.
class SkeletalColorPulsator final : public Component {
 public:
  void fields(engine::Fields& f) override {
    f("speed", speed), f("bias", bias), f("phase", phase), f("colorB", ColorB);
  }
  void enabledChanged(bool on) override;
  void frame() override;
  void SetSlotFilter(SkeletalColorizer::SlotFilter filter) { slotFilter_ = std::move(filter); }
  float speed = 1, bias = 1, phase = 0;
  engine::Color ColorA, ColorB{1, 1, 1, 0};

 private:
  engine::Ref<SkeletalColorizer> colorizer_;
  engine::Color startColor_;
  SkeletalColorizer::SlotFilter slotFilter_;
  float elapsed_ = 0;
};

// Keeps its object where a bone of a figure is.
class SkeletalBoneFollower final : public Component {
 public:
  void fields(engine::Fields& f) override { f("skeletal", skeletal), f("bone", bone); }
  void late() override;
  engine::Ref<engine::SkeletalRenderer> skeletal;
  std::string bone;
};

// Draws a figure a second time with another material.
class SkeletalAddSecondaryMaterial final : public Component {
 public:
  void fields(engine::Fields& f) override { f("secondaryMaterial", secondaryMaterial); }
  void created() override;
  engine::Asset<engine::Material> secondaryMaterial;
};

}  // namespace DunmereGameBoard
