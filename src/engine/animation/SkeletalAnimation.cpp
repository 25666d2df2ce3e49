/*
 * Drives a skeleton from numbered tracks. Each track points to the entry that plays, which links
 * to those waiting after it and to the one it is still mixing from. An update advances every
 * track, applies the poses in track order, lets localUpdate handlers adjust the bones, and then
 * updates the world transforms and calls poseChanged. Replacing an entry marks it, which silences
 * it even in the middle of its own events.
 */
#include "engine/animation/SkeletalAnimation.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "engine/core/App.h"

namespace engine {
namespace {

void advanceSkeletons() {
  SkeletalAnimation::advanceAll();
}
FRAME_PART(Players, 20, advanceSkeletons)
void rebuildSkeletons() {
  SkeletalAnimation::rebuildAll();
}
FRAME_PART(Layout, 50, rebuildSkeletons)

}  // namespace

const std::string& TrackEntry::name() const {
  // Returned by reference, so the empty string has to outlive the call; TrackEntryRef takes an
  // empty name to mean none.
  static const std::string none;
  return animation_ ? animation_->name : none;
}

// --- tracks ---------------------------------------------------------------------------------------------

SkeletalAnimation::Entry SkeletalAnimation::make(std::string_view name, bool loop) {
  const SkeletonData::Animation* found = data_ ? data_->find(name) : nullptr;
  if (!found) {
    logError(fmt::format("There is no animation \"{}\" in the skeleton \"{}\"", name, data_.path()));
    // Null leaves the track as it was; the public methods wrap it into a blank TrackEntryRef.
    return nullptr;
  }
  auto entry = std::make_shared<TrackEntry>();
  entry->animation_ = found;
  entry->loop = loop;
  entry->mixDuration = data_->mix;
  return entry;
}

SkeletalAnimation::Entry& SkeletalAnimation::track(int index) {
  // An index out of range lands on the nearest track, so 70 means 63. The reference returned holds
  // only until the tracks are resized.
  auto at = static_cast<std::size_t>(std::clamp(index, 0, 63));
  if (at >= tracks_.size()) tracks_.resize(at + 1);
  return tracks_[at];
}

// Puts `entry` in place of what plays, or empties the track when it is null. With A playing and B
// and C waiting, starting B marks only A as replaced and B keeps C behind it, while setting D
// marks all three.
void SkeletalAnimation::start(Entry& on, Entry entry) {
  if (on) {
    on->replaced_ = true;
    for (Entry waiting = on->next_; waiting && waiting != entry; waiting = waiting->next_)
      waiting->replaced_ = true;
    // Only one earlier entry is mixed at a time, so a mix still under way ends here.
    if (on->before_ && skeleton_) skeleton_->release(*on->before_->animation_, on->animation_);
    // Cutting both links keeps replaced entries from holding on to a growing chain of older ones.
    on->before_ = on->next_ = nullptr;
    if (entry)
      entry->before_ = on;
    else if (skeleton_)
      skeleton_->release(*on->animation_, nullptr);
  }
  on = std::move(entry);
}

TrackEntryRef SkeletalAnimation::set(int index, std::string_view name, bool loop) {
  Entry entry = make(name, loop);
  if (entry) start(track(index), entry);
  return entry;
}

TrackEntryRef SkeletalAnimation::queue(int index, std::string_view name, bool loop, float delay) {
  Entry entry = make(name, loop);
  if (!entry) return entry;
  Entry last = track(index);
  if (!last) {
    start(track(index), entry);
    return entry;
  }
  while (last->next_) last = last->next_;
  if (delay > 0) {
    entry->startAt_ = delay;
  } else {
    float length = last->duration(), end = std::max(length, last->time());
    // A loop is left at the end of its present round: with length 1 at time 2.3 the end is 3, and
    // a mix of 0.2 makes the next start at 2.8.
    if (last->loop && length > timeSlack) end = length * (1 + std::floor(last->time() / length));
    entry->startAt_ = std::max(0.0f, end - entry->mixDuration + delay);
  }
  last->next_ = entry;
  return entry;
}

TrackEntryRef SkeletalAnimation::current(int index) const {
  auto at = static_cast<std::size_t>(index);
  return index >= 0 && at < tracks_.size() ? TrackEntryRef(tracks_[at]) : TrackEntryRef();
}

void SkeletalAnimation::clearTracks() {
  for (Entry& t : tracks_) start(t, nullptr);
}

// Handlers may replace the entry: then it is silent.
void SkeletalAnimation::play(TrackEntry& e, float seconds) {
  if (e.before_) {
    e.mixed_ += seconds;
    // The earlier entry moves on during the mix, but setTime raises none of its events.
    e.before_->setTime(e.before_->time() + seconds);
  }
  e.head_.advance(
      seconds, e.duration(), e.loop, e.animation_->events,
      [&](const SkeletonData::EventKey& key) {
        e.event(key.name);
        return !e.replaced_;
      },
      [&] {
        e.completed();
        return !e.replaced_;
      });
}

// Splits the step where the next entry is due. With 0.3 to go at time 0.9 and a start at 1, the
// old entry plays 0.1 and the next gets the other 0.2 in the same frame.
void SkeletalAnimation::advance(std::size_t index, float seconds) {
  // More than a few in one frame would be animations without length following each other.
  for (int turns = 0; turns < 16; ++turns) {
    Entry entry = tracks_[index];
    if (!entry) return;
    const float scaled = seconds * entry->timeScale;
    if (!entry->next_ || entry->time() + scaled < entry->next_->startAt_ - timeSlack)
      return play(*entry, scaled);
    float part = std::clamp(entry->next_->startAt_ - entry->time(), 0.0f, std::max(0.0f, scaled));
    play(*entry, part);
    // The handlers called by play may have changed the track or its queue; the rest of this step
    // is then dropped.
    if (tracks_[index] != entry || !entry->next_) return;
    // `part` is on the entry's own clock, so it is divided back into the caller's seconds.
    if (entry->timeScale > 0) seconds -= part / entry->timeScale;
    start(tracks_[index], entry->next_);
  }
}

void SkeletalAnimation::update(float seconds) {
  if (!skeleton_) return;
  for (std::size_t i = 0; i < tracks_.size(); ++i) advance(i, seconds * timeScale);
  applyPose();
  localUpdate(*this);
  skeleton_->updateWorld();
  poseChanged();
}

void SkeletalAnimation::applyPose() {
  auto at = [](const TrackEntry& e) { return e.head_.inRound(e.duration(), e.loop); };
  for (const Entry& e : tracks_) {
    if (!e) continue;
    float weight = 1;
    if (e->before_) {
      // Also keeps a mix of no length from dividing by zero: the weight then stays 1. Within a mix
      // of 0.2, 0.05 gives 0.25, laid over the earlier pose, which was applied in full first.
      if (e->mixed_ < e->mixDuration) {
        weight = e->mixed_ / e->mixDuration;
        skeleton_->apply(*e->before_->animation_, at(*e->before_));
      }
      skeleton_->release(*e->before_->animation_, e->animation_, weight);
      if (weight >= 1) e->before_ = nullptr;
    }
    skeleton_->apply(*e->animation_, at(*e), weight);
  }
}

void SkeletalAnimation::rebuildMesh() {
  if (skeleton_) skeleton_->updateWorld();
  poseChanged();
  rebuilt(*this);
}

// --- life -----------------------------------------------------------------------------------------------

void SkeletalAnimation::readFields(Fields& f) {
  f("skeleton", data_), f("animation", animation), f("loop", loop), f("timeScale", timeScale),
      f("skin", skin_);
}

void SkeletalAnimation::begin() {
  // Entries point into the animations of the data they were made from, so none may stay when the
  // skeleton is made anew.
  tracks_.clear();
  skeleton_ = data_ ? std::make_unique<Skeleton>(*data_) : nullptr;
  if (!skeleton_) return;
  if (!skin_.empty()) setSkin(skin_);
  if (animation.empty()) return;
  set(0, animation, loop);
  update(0);
}

void SkeletalAnimation::setData(Asset<SkeletonData> data) {
  data_ = std::move(data);
  begin();
}

void SkeletalAnimation::setSkin(const std::string& name) {
  // Kept even while there is no skeleton; begin applies it once there is one.
  skin_ = name;
  if (skeleton_ && !skeleton_->setSkin(name))
    logError(fmt::format("There is no skin \"{}\" in the skeleton \"{}\"", name, data_.path()));
}

void SkeletalAnimation::setRunning(bool on) {
  Running<SkeletalAnimation>::all().set(this, on);
}

void SkeletalAnimation::advanceAll() {
  Running<SkeletalAnimation>::all().each([](SkeletalAnimation& s) { s.update(environment().delta); });
}
void SkeletalAnimation::rebuildAll() {
  Running<SkeletalAnimation>::all().each([](SkeletalAnimation& s) {
    // Raises the event alone, without the world update and poseChanged that rebuildMesh does
    // first.
    if (!s.rebuilt.empty()) s.rebuilt(s);
  });
}

}  // namespace engine
