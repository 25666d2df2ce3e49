#pragma once

#include "engine/core/Event.h"
#include "foundation/device/SystemInfo.h"

namespace QuellarModules::AppTracking {

// Whether the player lets the device tell other apps who he is.
class ITrackingStatus {
 public:
  virtual ~ITrackingStatus() = default;
  engine::Event<TrackingAuthorizationStatus> OnStatusChanged;
  virtual TrackingAuthorizationStatus GetTrackingAuthorizationStatus() const = 0;
};

}  // namespace QuellarModules::AppTracking
