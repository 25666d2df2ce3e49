#pragma once

#include <algorithm>
#include <cmath>

#include "engine/scene/Running.h"

namespace engine {

// Where an animation stands, over all its rounds, and which of its events are out.
class Playhead {
 public:
  float time() const { return time_; }
  // Events that are jumped over are not raised.
  void set(float seconds, float length, bool loop) {
    time_ = seconds;
    started_ = started_ || seconds > 0;
    float inRound = seconds;
    if (loop && length > timeSlack) {
      rounds_ = static_cast<int>(std::floor(seconds / length));
      inRound = seconds - static_cast<float>(rounds_) * length;
    } else if (seconds < length) {
      rounds_ = 0;
    }
    told_ = inRound > 0 ? inRound : -1;
  }
  // Has played to the end, or once around.
  bool over(float length) const { return started_ && time_ >= length - timeSlack; }
  float inRound(float length, bool loop) const {
    return loop && length > timeSlack ? std::fmod(time_, length) : std::min(time_, length);
  }

  // Calls event(key) for each key that is passed and end() at the end and after every round, in order of
  // their times; either gives false when this is no longer wanted.
  template <class Keys, class Event, class End>
  void advance(float seconds, float length, bool loop, const Keys& keys, Event event, End end) {
    time_ += seconds;
    if (seconds <= 0) return;
    started_ = true;
    const bool rounds = loop && length > timeSlack;
    for (;;) {
      float now = rounds ? time_ - static_cast<float>(rounds_) * length : time_;
      const bool over = now >= length - timeSlack;
      if (over) now = rounds ? length : std::max(now, length);
      const float from = told_;
      told_ = now;
      for (const auto& key : keys)
        if (key.time > from && key.time <= now && !event(key)) return;
      if (!over || (!rounds && rounds_ > 0)) return;
      ++rounds_;
      if (rounds) told_ = -1;
      if (!end() || !rounds) return;
    }
  }

 private:
  float time_ = 0;
  float told_ = -1;  // events up to this time of the round are out
  int rounds_ = 0;
  bool started_ = false;
};

}  // namespace engine
