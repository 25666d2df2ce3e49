/*
 * The contract between the game and whatever delivers push notifications: callers ask about
 * permission and registration, switch the subscription, and listen to two events for what was
 * received or opened.
 */
#pragma once

#include <string>

#include "engine/core/Event.h"

namespace PushNotifications {

// Has no fields, so a listener learns only that something happened.
struct PushNotificationData {};

class IPushNotification {
 public:
  virtual ~IPushNotification() = default;
  virtual bool ShouldAskForPermission() const = 0;
  virtual bool IsRegisteredForNotifications() const = 0;
  virtual std::string GetPlayerId() const = 0;
  virtual void RegisterForPush() = 0;
  virtual void EnableSubscription() = 0;
  virtual void DisableSubscription() = 0;

  engine::Event<const PushNotificationData&> PushNotificationReceived, PushNotificationOpened;
};

}  // namespace PushNotifications
