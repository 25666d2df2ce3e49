#pragma once

#include <algorithm>
#include <vector>

#include "engine/scene/Scene.h"

namespace engine {

// Sums of frame times may fall short of a round time by this much.
inline constexpr float timeSlack = 1e-5f;

// Components that something advances each frame, in order of joining. They may join, leave and be destroyed
// during the walk; those that join wait for the next.
template <class T>
class Running {
 public:
  static Running& all() {
    static auto* running = new Running;  // outlives components in statics
    return *running;
  }
  void add(T* t) {
    if (std::find(all_.begin(), all_.end(), t) == all_.end()) all_.push_back(t);
  }
  void remove(T* t) {
    auto at = std::find(all_.begin(), all_.end(), t);
    if (at != all_.end()) {
      *at = nullptr;
      holes_ = true;
    }
  }
  void set(T* t, bool running) { running ? add(t) : remove(t); }

  template <class F>
  void each(F call) {
    ++walks_;
    for (std::size_t i = 0, n = all_.size(); i < n; ++i)
      if (T* t = all_[i]) Scene::guarded(dynamic_cast<const Component*>(t), [&] { call(*t); });
    if (--walks_ == 0 && holes_) {
      std::erase(all_, nullptr);
      holes_ = false;
    }
  }

 private:
  std::vector<T*> all_;
  int walks_ = 0;
  bool holes_ = false;
};

}  // namespace engine
