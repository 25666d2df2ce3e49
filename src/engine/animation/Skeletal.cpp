/*
 * Plays named animations that move a single sprite as one body. Each track is a queue whose front
 * entry plays; update moves the fronts on, raises their events, lets the next entry take over, and
 * then folds all tracks into one pose. Drawing and bone lookups read that stored pose, so they
 * show the state of the last update.
 */
#include "engine/animation/Skeletal.h"

#include <algorithm>
#include <cmath>

#include "engine/core/App.h"

namespace engine {

TYPE(SkeletonData)
TYPE(SkeletalAnimation)

const SkeletonData::Animation* SkeletonData::find(std::string_view name) const {
  for (const Animation& a : animations)
    if (a.name == name) return &a;
  return nullptr;
}

namespace {
// Holds plain pointers to the enabled bodies; enabledChanged erases before it adds, so none is
// listed twice.
std::vector<SkeletalAnimation*>& running() {
  static std::vector<SkeletalAnimation*> all;
  return all;
}
}  // namespace

void SkeletalAnimation::loaded() {
  // Runs from both loaded and created; the check for tracks keeps the second call from restarting
  // the animation. The update by 0 fills the pose without moving time.
  if (tracks_.empty() && !animation.empty() && data) set(0, animation, loop), update(0);
}
void SkeletalAnimation::enabledChanged(bool on) {
  setDrawn(on);
  std::erase(running(), this);
  if (on) running().push_back(this);
}

// The result is never null, but its animation may be. Callers put only entries with an animation
// on a track, and update and pose rely on that when they dereference it.
std::shared_ptr<TrackEntry> SkeletalAnimation::make(std::string_view name, bool looping) {
  auto entry = std::make_shared<TrackEntry>();
  entry->name = name, entry->loop = looping;
  entry->animation = data ? data->find(name) : nullptr;
  if (!entry->animation) {
    entry->complete = true;
    logError("\"" + object()->path() + "\" has no animation \"" + std::string(name) + "\"");
  }
  return entry;
}

std::shared_ptr<TrackEntry> SkeletalAnimation::set(int track, std::string_view name, bool looping) {
  if (tracks_.size() <= static_cast<std::size_t>(track)) tracks_.resize(static_cast<std::size_t>(track) + 1);
  auto& line = tracks_[static_cast<std::size_t>(track)];
  // Marks them complete without raising their completed event.
  for (auto& replaced : line) replaced->complete = true;  // so that nobody waits for it
  line.clear();
  auto entry = make(name, looping);
  if (entry->animation) line.push_back(entry);
  return entry;
}
std::shared_ptr<TrackEntry> SkeletalAnimation::queue(int track, std::string_view name, bool looping, float delay) {
  // On an empty track the entry starts at once and the delay is not used.
  if (!current(track)) return set(track, name, looping);
  auto entry = make(name, looping);
  entry->delay = delay;
  if (entry->animation) tracks_[static_cast<std::size_t>(track)].push_back(entry);
  return entry;
}
std::shared_ptr<TrackEntry> SkeletalAnimation::current(int track) const {
  if (static_cast<std::size_t>(track) >= tracks_.size() || tracks_[static_cast<std::size_t>(track)].empty()) return nullptr;
  return tracks_[static_cast<std::size_t>(track)].front();
}

void SkeletalAnimation::update(float delta) {
  delta *= timeScale;
  for (std::size_t track = 0; track < tracks_.size(); ++track) {
    if (tracks_[track].empty()) continue;
    // This shared copy keeps the entry alive when a handler clears or replaces the track.
    std::shared_ptr<TrackEntry> entry = tracks_[track].front();
    float before = entry->time, length = entry->duration();
    entry->time += delta;
    // Handlers may set another animation: this one's are told all the same.
    auto pass = [&](float from, float to) {
      for (const auto& e : entry->animation->events)
        if (e.time > from && e.time <= to) entry->eventPassed(e.name);
    };
    // Events count when they lie after `from` and up to `to`. With length 1, a loop going from 0.9
    // by 0.2 passes 0.9 to 1 here, and the wrap further down passes the start of the new round up
    // to 0.1.
    float from = entry->loop && length > 0 ? std::fmod(before, length) : before, to = from + delta;
    // At the very start the lower bound drops below zero, so that a key at time 0 is passed too.
    if (before == 0 && delta > 0) from = -1;
    pass(from, std::min(to, length));
    // An entry that does not loop gets beyond this line once, so it tells of its completion once.
    if (to < length || (entry->complete && !entry->loop)) continue;
    if (entry->loop && length > 0) pass(-1, std::fmod(to, length));
    entry->complete = true;
    entry->completed();
    // Looked up only after the handlers have run, because a set from one of them may resize the
    // tracks and move the queues.
    auto& line = tracks_[track];
    if (line.size() > 1 && line.front() == entry && entry->time >= length + std::max(0.0f, line[1]->delay)) {
      line.pop_front();
      // The time beyond the end goes to the next entry: at 1.1 of a length of 1 it begins at 0.1.
      line.front()->time = std::max(0.0f, to - length);
    }
  }
  pose();
  posed();
}

// Starts from rest each time, so nothing adds up over frames. Scales and alpha of the tracks
// multiply, turns and shifts add: scales of 1.2 and 0.5 on two tracks give 0.6. An empty curve
// counts as the rest value and changes nothing.
void SkeletalAnimation::pose() {
  pose_ = {};
  for (const auto& line : tracks_) {
    if (line.empty()) continue;
    const TrackEntry& entry = *line.front();
    const SkeletonData::Animation& a = *entry.animation;
    float t = entry.loop && a.length > 0 ? std::fmod(entry.time, a.length) : std::min(entry.time, a.length);
    auto value = [t](const Curve& c, float rest) { return c.empty() ? rest : c.evaluate(t); };
    float both = value(a.scale, 1);
    pose_.scale = {pose_.scale.x * both * value(a.scaleX, 1), pose_.scale.y * both * value(a.scaleY, 1)};
    pose_.turn += value(a.turn, 0);
    pose_.at += Vec2{value(a.x, 0), value(a.y, 0)};
    pose_.alpha *= value(a.alpha, 1);
  }
}

void SkeletalAnimation::advanceAll() {
  // Goes by index and reads the size anew, since a handler that enables another body makes the
  // vector grow.
  for (std::size_t i = 0; i < running().size(); ++i) running()[i]->update(environment().delta);
}
namespace {
void advanceSkeletons() { SkeletalAnimation::advanceAll(); }
FRAME_PART(Players, 20, advanceSkeletons)
}  // namespace

Mat4 SkeletalAnimation::bodyToWorld() const {
  return place()->toWorld() * Mat4::place(pose_.at, Quat::axis(pose_.turn, {0, 0, 1}), {pose_.scale.x, pose_.scale.y, 1});
}
bool SkeletalAnimation::boneWorldPosition(std::string_view name, Vec3& position) const {
  if (data)
    for (const auto& bone : data->bones)
      if (bone.name == name) {
        // Bones have no movement of their own: the rest position is carried along by the pose of
        // the whole body. Without a match `position` stays untouched.
        position = bodyToWorld().point(bone.position);
        return true;
      }
  return false;
}

void SkeletalAnimation::draw(DrawList& list, const Camera& camera) {
  if (!sprite || !camera.sees(*object())) return;
  Color tint = color.withAlpha(color.a * pose_.alpha);
  if (tint.a <= 0 || pose_.scale.x == 0 || pose_.scale.y == 0) return;
  DrawState state;
  state.texture = sprite->texture;
  state.order = sortingOrder;
  state.depth = place()->worldPosition().z - camera.place()->worldPosition().z;
  state.sceneOrder = place()->sceneOrder();
  list.begin(state);
  Mat4 world = bodyToWorld();
  Vec2 size = sprite->size();
  // The pivot is a fraction of the size: 0.5 of a width of 100 puts the left edge at -50, so the
  // body turns and scales around its pivot.
  float left = -sprite->pivot.x * size.x, bottom = -sprite->pivot.y * size.y;
  list.quad({world.point({left, bottom}), world.point({left, bottom + size.y}), world.point({left + size.x, bottom + size.y}), world.point({left + size.x, bottom})},
            sprite->uv(), toBytes(tint));
}

}  // namespace engine
