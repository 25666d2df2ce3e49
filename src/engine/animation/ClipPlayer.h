#pragma once

#include "engine/animation/Clip.h"
#include "engine/animation/Playhead.h"
#include "engine/resources/Asset.h"

namespace engine {

// Plays clips on its object, one at a time.
class ClipPlayer final : public Component {
 public:
  void play();                                      // the authored one
  void play(std::string_view name);                 // all others stop; an unknown name is a warning
  void add(AnimationClip* clip, std::string name);  // replaces one of that name
  bool has(std::string_view name) const { return find(name) != nullptr; }
  AnimationClip* clip() const { return clip_.get(); }
  void sample();  // shows the present moment at once: after play the first
  void stop();    // everything stays as it is
  bool playing() const { return playing_ != nullptr; }
  float length(std::string_view name) const;

  bool playOnEnable = false;
  float speed = 1;

  void fields(Fields& f) override {
    f("clip", clip_), f("clips", clips_), f("playOnEnable", playOnEnable), f("speed", speed);
  }
  void enabledChanged(bool on) override;
  static void advanceAll();

 private:
  AnimationClip* find(std::string_view name) const;
  void start(AnimationClip* clip);
  void advance(float seconds);

  Asset<AnimationClip> clip_;
  std::vector<Asset<AnimationClip>> clips_;  // named like their files
  std::vector<std::pair<std::string, AnimationClip*>> added_;
  AnimationClip* playing_ = nullptr;
  Playhead head_;
  ClipTargets targets_;
};

}  // namespace engine
