#pragma once

#include <algorithm>
#include <memory>
#include <string>
#include <utility>

#include "engine/core/TimeSpan.h"
#include "engine/device/Facts.h"

namespace engine {
class Texture;
}

// What modules ask of the platform. Each class is its own plain implementation; a test derives another.

class IQuellarDateTime {
 public:
  virtual ~IQuellarDateTime() = default;
  virtual engine::DateTime UtcNow() const { return engine::environment().utc(); }
};
using QuellarDateTime = IQuellarDateTime;

// What has passed since its start, for who waits and asks each frame. A clock that is set back stands still.
class WaitingTime {
 public:
  explicit WaitingTime(const IQuellarDateTime& clock) : clock_(clock) {}
  engine::TimeSpan Passed() {
    const engine::DateTime before = std::exchange(last_, clock_.UtcNow());
    return passed_ = passed_ + std::max(engine::TimeSpan{}, last_ - before);
  }

 private:
  const IQuellarDateTime& clock_;
  engine::DateTime last_ = clock_.UtcNow();
  engine::TimeSpan passed_;
};

class IInternetConnectionStatus {
 public:
  virtual ~IInternetConnectionStatus() = default;
  virtual bool IsConnected() const {
    return engine::device::facts().reachability() != engine::device::Reachability::NotReachable;
  }
};
using InternetConnectionStatus = IInternetConnectionStatus;

class IScreenOrientationGetter {
 public:
  using Orientation = engine::device::Orientation;
  virtual ~IScreenOrientationGetter() = default;
  virtual Orientation GetOrientation() const { return engine::device::facts().orientation(); }
  Orientation GetOppositeOrientation() const;
};
using ScreenOrientationGetter = IScreenOrientationGetter;

class ITextureLoader {
 public:
  virtual ~ITextureLoader() = default;
  // Of a PNG or JPEG file outside the game's content; a missing file is an InputOutputError.
  virtual std::shared_ptr<engine::Texture> LoadTexture(const std::string& filePath) const;
};
using TextureLoader = ITextureLoader;

namespace RuntimeTools {

class IEngineApplication {
 public:
  virtual ~IEngineApplication() = default;
  virtual void Quit();
  virtual std::string GetEngineVersion() const { return "1.0"; }
  virtual engine::device::Reachability GetInternetReachability() const {
    return engine::device::facts().reachability();
  }
};
using EngineApplication = IEngineApplication;

}  // namespace RuntimeTools

namespace Md5Utilities {
std::string CreateMd5(const std::string& input);  // of its ASCII form, in upper-case digits
}
