#pragma once

#include <cstdint>
#include <functional>
#include <string>

// What the device tells of itself and does for the game. Tests replace the answers.
namespace engine::device {

enum class Reachability : std::int32_t { NotReachable = 0, CarrierData = 1, LocalNetwork = 2 };
enum class Orientation : std::int32_t {
  Portrait = 1,
  PortraitUpsideDown = 2,
  LandscapeLeft = 3,
  LandscapeRight = 4
};

// What the player's texts are written in.
struct Locale {
  std::string language = "en", country = "US";  // two letters each; the country may be empty
};

struct Facts {
  std::function<Reachability()> reachability;
  std::function<Orientation()> orientation;
  std::function<void(const std::string& address)> openUrl;  // in the browser or the app that handles it
  std::function<Locale()> locale;
};
Facts& facts();

}  // namespace engine::device
