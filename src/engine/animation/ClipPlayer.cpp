/*
 * Plays one clip at a time on an object. Starting one rewinds the playhead and enters the player
 * in the running set, which the frame part steps by the frame's delta. A step writes the clip's
 * fields, tells the components and only then raises events, so handlers see the new state.
 */
#include "engine/animation/ClipPlayer.h"

#include <fmt/format.h>

#include "engine/core/App.h"

namespace engine {

TYPE(ClipPlayer, method("Play", static_cast<void (ClipPlayer::*)()>(&ClipPlayer::play)),
     method("Stop", &ClipPlayer::stop))

namespace {

void advanceClips() {
  ClipPlayer::advanceAll();
}
FRAME_PART(Players, 0, advanceClips)

}  // namespace

// Clips added by code hide authored ones of the same name, and the list comes before the single
// clip.
AnimationClip* ClipPlayer::find(std::string_view name) const {
  for (const auto& [added, clip] : added_)
    if (added == name) return clip;
  for (const auto& clip : clips_)
    if (clip && clip->name == name) return clip.get();
  return clip_ && clip_->name == name ? clip_.get() : nullptr;
}

void ClipPlayer::add(AnimationClip* clip, std::string name) {
  std::erase_if(added_, [&](const auto& a) { return a.first == name; });
  if (clip) added_.emplace_back(std::move(name), clip);
}

float ClipPlayer::length(std::string_view name) const {
  AnimationClip* clip = find(name);
  return clip ? clip->length : 0;
}

void ClipPlayer::play() {
  if (clip_)
    start(clip_.get());
  else if (!clips_.empty() && clips_[0])
    start(clips_[0].get());
}

void ClipPlayer::play(std::string_view name) {
  if (AnimationClip* clip = find(name))
    start(clip);
  else
    logWarning(fmt::format("{} has no clip \"{}\"", object()->path(), name));
}

// On an inactive object the clip is only remembered; enabledChanged enters the player in the
// running set later.
void ClipPlayer::start(AnimationClip* clip) {
  playing_ = clip;
  head_ = {};
  Running<ClipPlayer>::all().set(this, activeAndEnabled());
}

void ClipPlayer::stop() {
  playing_ = nullptr;
  Running<ClipPlayer>::all().remove(this);
}

void ClipPlayer::sample() {
  if (!playing_) return;
  targets_.apply(object(), *playing_, head_.inRound(playing_->length, playing_->loop));
  targets_.tell();
}

void ClipPlayer::enabledChanged(bool on) {
  if (on && playOnEnable) play();
  Running<ClipPlayer>::all().set(this, on && playing_);
}

void ClipPlayer::advance(float seconds) {
  AnimationClip* clip = playing_;
  // The last moment shows before anybody hears of the end.
  Playhead next = head_;
  // Only the copy jumps ahead: head_ must stay behind, or its advance below would find no events
  // between the old time and the new.
  next.set(head_.time() + seconds * speed, clip->length, clip->loop);
  targets_.apply(object(), *clip, next.inRound(clip->length, clip->loop));
  targets_.tell();
  Ref<ClipPlayer> self = this;
  // A handler may destroy this player, stop it or start another clip; false then ends the event
  // loop before it touches the old clip again.
  auto same = [&] { return self && playing_ == clip; };
  head_.advance(
      seconds * speed, clip->length, clip->loop, clip->events,
      [&](const AnimationClip::EventKey& key) {
        object()->callMethod(key.method, key.argument);
        return same();
      },
      [&] {
        if (!clip->loop) stop();
        return same();
      });
}

void ClipPlayer::advanceAll() {
  Running<ClipPlayer>::all().each([](ClipPlayer& p) { p.advance(environment().delta); });
}

}  // namespace engine
