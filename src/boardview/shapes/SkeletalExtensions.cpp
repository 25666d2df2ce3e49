/*
 * Plays skeletal animations, finds their event keys by name and offers fiber steps that wait for
 * events or hold playback within a stretch of time. The steps start or look up an entry on track
 * 0, then watch its events or set its time from an update handler that is removed when the step
 * exits. Event times come from GetEvents, which needs a figure with data. The components at the
 * end work on the finished figure: they colour its slots, follow a bone or add a material.
 */
#include "boardview/shapes/SkeletalExtensions.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <numbers>

#include "engine/core/Environment.h"
#include "engine/render/Material.h"
#include "foundation/collections/CollectionExtensions.h"
#include "foundation/fibers/FiberAnimation.h"

namespace DunmereGameBoard {

TYPE(SkeletalColorizer)
TYPE(SkeletalColorPulsator)
TYPE(SkeletalBoneFollower)
TYPE(SkeletalAddSecondaryMaterial)

namespace SkeletalAnimationExtensions {
namespace {

std::string lowered(std::string_view text) {
  std::string low(text);
  for (char& c : low)
    if (c >= 'A' && c <= 'Z') c = static_cast<char>(c - 'A' + 'a');
  return low;
}
void reportMissing(std::string_view which, std::string_view event, std::string_view animation) {
  engine::logError(
      fmt::format("{}Event with name {} could not be found in animation '{}')", which, event, animation));
}
void showNow(SkeletalAnimation& skeletal, bool forceUpdate) {
  if (!forceUpdate) return;
  // Returns to the setup pose first, then updates by zero seconds: the new pose is worked out
  // without time passing.
  SetToSetupPose(skeletal);
  skeletal.update(0);
}

// Calls `change` on every update of the figure until the step ends.
Fiber::OnExit onEveryUpdate(SkeletalAnimation& skeletal, std::function<void(SkeletalAnimation&)> change) {
  auto token = std::make_shared<engine::ScopedToken>(skeletal.localUpdate.add(std::move(change)));
  // The exit action holds the token, and running it takes the handler off the figure.
  return {[token] { token->remove(); }};
}

// Until an event of that name passes on the entry.
Step waitOn(engine::TrackEntryRef entry, std::string event) {
  // Shared by the handler and the waiting loop. The handler only ever sets it, so a later event of
  // another name can't clear it.
  auto finished = std::make_shared<bool>(false);
  auto token = std::make_shared<engine::ScopedToken>(
      entry->event.add([=](const std::string& name) { *finished |= name == event; }));
  // Handed over before the first wait, so that a step stopped halfway also removes its handler.
  co_yield Fiber::OnExit{[token] { token->remove(); }};
  while (!*finished) co_yield nullptr;
}

}  // namespace

engine::TrackEntryRef PlayAnimation(SkeletalAnimation& skeletal, int track, std::string_view animation,
                                    bool loop, bool forceUpdate) {
  auto entry = skeletal.set(track, animation, loop);
  showNow(skeletal, forceUpdate);
  return entry;
}
engine::TrackEntryRef AddAnimationInQueue(SkeletalAnimation& skeletal, int track, std::string_view animation,
                                          bool loop, float delay, bool forceUpdate) {
  auto entry = skeletal.queue(track, animation, loop, delay);
  showNow(skeletal, forceUpdate);
  return entry;
}
void PlayAnimationWithRandomStartPoint(SkeletalAnimation& skeletal, std::string_view animation) {
  auto entry = PlayAnimation(skeletal, 0, animation, true, true);
  // An animation that ends at 2 seconds starts anywhere between 0 and 2.
  entry->setTime(engine::environment().random.range(0.0f, entry->end()));
}
engine::TrackEntryRef SetToAnimationTimeInstantly(SkeletalAnimation& skeletal, int track,
                                                  std::string_view animation, float time) {
  auto entry = skeletal.set(track, animation, false);
  // The time is reached by updating the whole figure, not by setting it on the entry.
  ProgressAnimationBySeconds(skeletal, time);
  return entry;
}
engine::TrackEntryRef SetToAnimationEndTimeInstantly(SkeletalAnimation& skeletal, int track,
                                                     std::string_view animation) {
  auto entry = skeletal.set(track, animation, false);
  ProgressAnimationBySeconds(skeletal, entry->end());
  return entry;
}
void ProgressAnimationBySeconds(SkeletalAnimation& skeletal, float seconds) {
  // The order matters: the pose is reset, the update builds on it, and the mesh is rebuilt last so
  // that it shows the result.
  SetToSetupPose(skeletal);
  skeletal.update(seconds);
  skeletal.rebuildMesh();
}
void SetToSetupPose(SkeletalAnimation& skeletal) {
  if (skeletal.skeleton()) skeletal.skeleton()->setToSetupPose();
}

// --- event keys ------------------------------------------------------------------------------------------

const std::vector<engine::SkeletonData::EventKey>& GetEvents(const SkeletalAnimation& skeletal,
                                                             std::string_view animation) {
  // Every lookup by event name below goes through here, so each of them throws for a figure
  // without data.
  if (!skeletal.data()) throw engine::NullReferenceError("The figure has no data");
  return skeletal.data()->events(animation);
}
std::vector<float> GetEventTimings(const SkeletalAnimation& skeletal, std::string_view animation,
                                   std::string_view event) {
  std::vector<float> times;
  for (const auto& key : GetEvents(skeletal, animation))
    if (key.name == event) times.push_back(key.time);
  return times;
}
float GetEventTime(const SkeletalAnimation& skeletal, std::string_view animation, std::string_view event) {
  auto times = GetEventTimings(skeletal, animation, event);
  return times.empty() ? -1 : times.back();
}

float PlayStartingFromEvent(SkeletalAnimation& skeletal, std::string_view animation,
                            std::string_view startEvent) {
  const float start = GetEventTime(skeletal, animation, startEvent);
  // A missing event has the time -1. Comparing with -0.5 keeps an event at 0 valid and avoids an
  // exact comparison of floats. The result 0 can mean a missing event, no entry or an event at 0.
  if (start < -0.5f) {
    reportMissing("start", startEvent, animation);
    return 0;
  }
  auto entry = PlayAnimation(skeletal, 0, animation, false, true);
  if (!entry) return 0;
  entry->setTime(start);
  // PlayAnimation has already shown the pose at time 0; this second update by zero seconds shows
  // the one at the event.
  skeletal.update(0);
  return start;
}

std::string GetRandomStartOfLoopEventName(const SkeletalAnimation& skeletal, std::string_view animation) {
  std::vector<std::string> names;
  // The ending is compared without regard to case, but the name is returned as written in the
  // data. A name with two keys is listed twice and so is twice as likely to be drawn.
  for (const auto& key : GetEvents(skeletal, animation))
    if (lowered(key.name).ends_with("start")) names.push_back(key.name);
  CollectionExtensions::Shuffle(names);
  return names.empty() ? "" : names[0];
}
std::string GetEndOfLoopEventName(const SkeletalAnimation& skeletal, std::string_view animation,
                                  std::string_view startOfLoop, bool getRandomIfMultiple) {
  if (startOfLoop.empty()) {
    engine::logError(
        "SkeletalAnimationExtensions::GetEndOfLoopEventName - The start event name supplied is not valid.");
    return "";
  }
  std::string stem(startOfLoop);
  // Removes each "start": "wait_start" leaves "wait_", which is found in "wait_end". A name that
  // is just "start" leaves nothing, and then any event with "end" in its name matches. Each pass
  // shortens the text by 5, so the loop ends.
  for (std::size_t at; (at = stem.find("start")) != std::string::npos;) stem.erase(at, 5);
  std::vector<std::string> names;
  for (const auto& key : GetEvents(skeletal, animation)) {
    std::string name = lowered(key.name);
    if (name.find(stem) != std::string::npos && name.find("end") != std::string::npos)
      names.push_back(key.name);
  }
  // Without the shuffle the first match in key order is returned.
  if (names.size() > 1 && getRandomIfMultiple) CollectionExtensions::Shuffle(names);
  return names.empty() ? "" : names[0];
}

void TrySetSlotColor(engine::Skeleton& skeleton, std::string_view slot, engine::Color color) {
  if (auto* found = skeleton.slot(slot)) found->color = color;
}
void TryShowSlot(engine::Skeleton& skeleton, std::string_view slot, bool show) {
  // Showing a slot makes it plain white; a colour it had before is not brought back.
  TrySetSlotColor(skeleton, slot, show ? engine::Color{1, 1, 1, 1} : engine::Color{0, 0, 0, 0});
}

// --- steps -----------------------------------------------------------------------------------------------

Step PlayUntilEvent(Skeletal skeletal, std::string animation, std::string event) {
  if (auto entry = PlayAnimation(*skeletal, 0, animation, false, true)) co_yield waitOn(entry, event);
}
Step WaitForEvent(Skeletal skeletal, std::string event) {
  // Bound to the entry that is current when the step starts; one that takes its place later is not
  // watched. With no entry the step ends at once.
  if (auto entry = skeletal->current(0)) co_yield waitOn(entry, event);
}
Step PlayUntilEnd(Skeletal skeletal, std::string animation) {
  // The length is read once, when the step starts.
  co_yield Fiber::Wait(PlayAnimation(*skeletal, 0, animation, false, true)->duration());
}

Step PlayTimeline(Skeletal skeletal, std::string animation, std::string startEvent, std::string endEvent,
                  float duration, std::int32_t repeatCount, engine::Curve animationCurve) {
  // Turns both names into times for the overload below. If either is missing, that is logged and
  // nothing is played; a missing start hides a missing end.
  const float start = GetEventTime(*skeletal, animation, startEvent),
              end = GetEventTime(*skeletal, animation, endEvent);
  if (start < -0.5f)
    reportMissing("start", startEvent, animation);
  else if (end < -0.5f)
    reportMissing("end", endEvent, animation);
  else
    co_yield PlayTimeline(skeletal, animation, start, end, duration, repeatCount, std::move(animationCurve));
}
Step PlayTimeline(Skeletal skeletal, std::string animation, float startTime, float endTime, float duration,
                  std::int32_t repeatCount, engine::Curve animationCurve) {
  auto entry = PlayAnimation(*skeletal, 0, animation, true, true);
  if (!entry) co_return;
  // The link between the two halves of this step: the animation callback writes the time, the
  // update handler reads it. It begins at startTime, so an update before the first write already
  // shows the right pose.
  auto now = std::make_shared<float>(startTime);
  co_yield onEveryUpdate(*skeletal, [=](SkeletalAnimation& updated) {
    // Overrides the time the entry has reached by itself; the pose must then be applied again to
    // show it.
    entry->setTime(*now);
    updated.applyPose();
  });
  co_yield FiberAnimation::Animate(duration, std::move(animationCurve), [=](float t) {
    // Keeps the fraction within the current run: with 3 repeats, t = 0.5 gives 1.5, so the second
    // run is half done. An endTime before startTime plays backwards.
    const float share = repeatCount > 1 ? engine::clamp01(static_cast<float>(repeatCount) * t -
                                                          std::floor(static_cast<float>(repeatCount) * t))
                                        : t;
    *now = startTime + share * (endTime - startTime);
  });
}

Step PlayLoopBetweenEvents(Skeletal skeletal, std::string animation, std::string startEvent,
                           std::string endEvent, float duration) {
  float start = -1, end = -1;
  for (const auto& key : GetEvents(*skeletal, animation)) {
    // Later keys overwrite earlier ones. If both names are the same, this branch takes each match
    // and the end is reported as missing.
    if (key.name == startEvent)
      start = key.time;
    else if (key.name == endEvent)
      end = key.time;
  }
  if (start < -0.5f) {
    reportMissing("start", startEvent, animation);
    co_return;
  }
  if (end < -0.5f) {
    reportMissing("end", endEvent, animation);
    co_return;
  }
  auto entry = PlayAnimation(*skeletal, 0, animation, true, true);
  if (!entry) co_return;
  entry->setTime(start);
  skeletal->update(0);
  const float length = end - start;
  co_yield onEveryUpdate(*skeletal, [=](SkeletalAnimation& updated) {
    // Wraps the time into the loop: with start 1 and end 3, a time of 3.5 is 2.5 past the start,
    // less one length of 2, and becomes 1.5. A time before the start wraps too: 0.5 becomes 2.5. A
    // length of 0 or less holds the start and avoids the division.
    const float past =
        length > 0 ? entry->time() - start - length * std::floor((entry->time() - start) / length) : 0;
    entry->setTime(start + engine::clamp(past, 0.0f, std::max(length, 0.0f)));
    updated.applyPose();
  });
  // Without a positive duration, as by default, the loop runs until the step is stopped from
  // outside.
  if (duration <= 0)
    for (;;) co_yield nullptr;
  for (; duration > 0; duration -= engine::environment().delta) co_yield nullptr;
}

Step WaitUntilEvent(Skeletal skeletal, std::string animation, std::string event,
                    std::function<void(float)> callback) {
  const float time = GetEventTime(*skeletal, animation, event);
  if (time < -0.5f) {
    reportMissing("start", event, animation);
    co_return;
  }
  auto entry = skeletal->current(0);
  // Gets the seconds left on the entry: an event at 2 with the entry at 0.5 gives 1.5. The number
  // is negative when the event has passed, and then there is no wait. The animation is not started
  // here.
  callback(time - entry->time());
  while (entry && entry->time() < time) co_yield nullptr;
}

}  // namespace SkeletalAnimationExtensions

// --- colours ---------------------------------------------------------------------------------------------

void SkeletalColorizer::SetColor(engine::Color tint) {
  // Changes only the skeleton's tint; the `color` field keeps its value.
  auto* skeletal = object()->get<SkeletalAnimation>();
  if (skeletal && skeletal->skeleton()) skeletal->skeleton()->tint = tint;
}
void SkeletalColorizer::SetSlotsColor(engine::Color slotColor, const SlotFilter& filter) {
  // The tint of the whole figure goes to white, leaving the colours to the slots. Without a filter
  // each slot gets slotColor.
  SetColor({1, 1, 1, 1});
  auto* skeletal = object()->get<SkeletalAnimation>();
  if (!skeletal || !skeletal->skeleton()) return;
  for (auto& slot : skeletal->skeleton()->slots) slot.color = !filter || filter(slot) ? slotColor : color;
}

void SkeletalColorPulsator::enabledChanged(bool on) {
  if (on) {
    colorizer_ = object()->get<SkeletalColorizer>();
    // ColorA is overwritten here, so a value set before enabling doesn't last.
    if (colorizer_) startColor_ = ColorA = colorizer_->color;
    elapsed_ = 0;
  } else if (colorizer_) {
    // The slots come first because SetSlotsColor also whitens the tint; the other way round, the
    // remembered colour would be lost.
    colorizer_->SetSlotsColor({1, 1, 1, 1});
    colorizer_->SetColor(startColor_);
  }
}
void SkeletalColorPulsator::frame() {
  if (!colorizer_) return;
  // `speed` counts swings per second and `phase` is a share of one swing. With speed 1 and phase
  // 0, the sine is 0 at the start and the mix 0.5, or 0.25 with a bias of 2; after 0.25 seconds it
  // reaches ColorB.
  const float wave = std::sin((elapsed_ * speed + phase) * 2 * std::numbers::pi_v<float>);
  elapsed_ += engine::environment().delta;
  colorizer_->SetSlotsColor(engine::lerp(ColorA, ColorB, engine::clamp01(std::pow(wave * 0.5f + 0.5f, bias))),
                            slotFilter_);
}

void SkeletalBoneFollower::late() {
  engine::Skeleton* skeleton = skeletal ? skeletal->skeleton() : nullptr;
  // Only the position is followed, not the rotation. Without a figure, skeleton or bone of that
  // name the object stays where it is.
  if (const auto* followed = skeleton ? skeleton->bone(bone) : nullptr)
    place()->setWorldPosition(skeletal->place()->pointToWorld(followed->worldPosition));
}

void SkeletalAddSecondaryMaterial::created() {
  auto* figure = object()->get<engine::SkeletalRenderer>();
  if (!figure || !secondaryMaterial) return;
  // The first material is captured once, so repeated rebuilds set the same pair and don't pile up.
  // The second is read anew at each rebuild.
  figure->rebuilt.add(Ref<Component>(this), [this, figure, first = figure->material()](SkeletalAnimation&) {
    figure->setMaterials({first, secondaryMaterial.get()});
  });
}

}  // namespace DunmereGameBoard
