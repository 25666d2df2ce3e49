#include "foundation/runtime/PushNotifications.h"

#include "foundation/composition/Producer.h"

namespace Dunmere::Mocks {

// There is no push service yet: nobody is registered, nothing ever arrives.
class UserNotifications final : public PushNotifications::IPushNotification {
 public:
  bool ShouldAskForPermission() const override { return false; }
  bool IsRegisteredForNotifications() const override { return false; }
  std::string GetPlayerId() const override { return "<noname>"; }
  void RegisterForPush() override {}
  void EnableSubscription() override {}
  void DisableSubscription() override {}
};
SERVICE(UserNotifications)

}  // namespace Dunmere::Mocks
