#pragma once

#include <memory>

#include "engine/animation/Playhead.h"
#include "engine/animation/Skeleton.h"
#include "engine/core/Event.h"

namespace engine {

// One animation on a track: playing, waiting for its turn, or over.
class TrackEntry {
 public:
  const std::string& name() const;
  float duration() const { return animation_ ? animation_->duration : 0; }
  float end() const { return duration(); }
  // Seconds since it started, over all rounds. Events that are jumped over are not raised.
  float time() const { return head_.time(); }
  void setTime(float seconds) { head_.set(seconds, duration(), loop); }
  // Has played to its end, or once around; also of one that was replaced before.
  bool complete() const { return !animation_ || replaced_ || head_.over(duration()); }

  bool loop = false;
  float mixDuration = 0;  // over which it takes over from the one before it
  float timeScale = 1;
  Event<const std::string&> event;  // names of the event keys it passes
  Event<> completed;                // at the end, and after every round; never once replaced

 private:
  friend class SkeletalAnimation;
  const SkeletonData::Animation* animation_ = nullptr;
  Playhead head_;
  float startAt_ = 0;  // while it waits: on the clock of the entry before it
  bool replaced_ = false;
  std::shared_ptr<TrackEntry> next_;
  std::shared_ptr<TrackEntry> before_;  // until the mix is over
  float mixed_ = 0;
};

// Tests as none when there was no such animation; it can be used all the same, reads complete and lasts no
// time.
class TrackEntryRef {
 public:
  TrackEntryRef() : entry_(std::make_shared<TrackEntry>()) {}
  TrackEntryRef(std::shared_ptr<TrackEntry> entry) : entry_(std::move(entry)) {
    if (!entry_) entry_ = std::make_shared<TrackEntry>();
  }
  explicit operator bool() const { return !entry_->name().empty(); }
  TrackEntry* operator->() const { return entry_.get(); }
  TrackEntry& operator*() const { return *entry_; }
  friend bool operator==(const TrackEntryRef&, const TrackEntryRef&) = default;

 private:
  std::shared_ptr<TrackEntry> entry_;
};

// Plays the animations of a skeleton on numbered tracks, later tracks over earlier ones. Two components are
// of this kind: SkeletalRenderer in space and SkeletalGraphic on a canvas; hold them through
// Ref<SkeletalAnimation>.
class SkeletalAnimation {
 public:
  virtual ~SkeletalAnimation() = default;

  // Replaces what plays on the track, and its queue.
  TrackEntryRef set(int track, std::string_view animation, bool loop);
  // Follows what plays there, or the last one waiting: at its end or, of a loop, at the end of that round,
  // less the mix; with a delay, that long after the start of the one before it. On an empty track at once.
  TrackEntryRef queue(int track, std::string_view animation, bool loop, float delay = 0);
  TrackEntryRef current(int track) const;  // tests as none when the track is empty
  void clearTracks();

  // Advances the tracks, poses the skeleton, then calls `localUpdate`. With 0 a new pose shows at once.
  void update(float seconds);
  // Poses the skeleton by the present times of the tracks, nothing more: for handlers of `localUpdate`.
  void applyPose();
  void rebuildMesh();

  bool has(std::string_view animation) const { return data_ && data_->has(animation); }
  const SkeletonData* data() const { return data_.get(); }
  void setData(Asset<SkeletonData> data);                 // begins anew with it
  Skeleton* skeleton() const { return skeleton_.get(); }  // null without data
  void setSkin(const std::string& name);

  Event<SkeletalAnimation&> localUpdate;  // after the tracks have moved the bones, before the world sees them
  Event<SkeletalAnimation&> rebuilt;      // its mesh and materials are as they will be drawn
  float timeScale = 1;

  // What plays from the start.
  std::string animation;
  bool loop = true;

  static void advanceAll();
  static void rebuildAll();

 protected:
  void readFields(Fields& f);
  void begin();  // once the fields are set
  void setRunning(bool running);
  virtual void poseChanged() {}

 private:
  using Entry = std::shared_ptr<TrackEntry>;
  Entry make(std::string_view animation, bool loop);
  Entry& track(int index);
  void start(Entry& on, Entry entry);
  void advance(std::size_t track, float seconds);
  static void play(TrackEntry& entry, float seconds);

  Asset<SkeletonData> data_;
  std::string skin_;
  std::unique_ptr<Skeleton> skeleton_;
  std::vector<Entry> tracks_;
};

}  // namespace engine
