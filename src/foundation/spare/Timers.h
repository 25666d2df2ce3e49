#pragma once

#include <chrono>
#include <functional>
#include <string>

#include "engine/scene/Object.h"
#include "foundation/fibers/Step.h"

// Calls a method again and again while a scene object lives.
class UISafeTimer {
 public:
  UISafeTimer(Ref<Object> owner, std::function<void()> method, float interval)
      : owner_(owner), method_(std::move(method)), interval_(interval) {}
  void Run() const;  // the first call comes with the next frame's fibers
  Step Logic() const;

 private:
  Ref<Object> owner_;
  std::function<void()> method_;
  float interval_;
};

// Measures a piece of work and logs how long it took.
class QuellarStopWatch {
 public:
  static QuellarStopWatch StartNew(const std::string& name) { return QuellarStopWatch("StopWatch: " + name); }
  void End() const;  // in milliseconds

 private:
  explicit QuellarStopWatch(std::string name) : name_(std::move(name)) {}
  std::string name_;
  std::chrono::steady_clock::time_point start_ = std::chrono::steady_clock::now();
};
