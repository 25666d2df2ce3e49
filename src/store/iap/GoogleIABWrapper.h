#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/core/Event.h"
#include "engine/types/Value.h"
#include "foundation/device/ActivityManager.h"

// The app store of the device, as the game's client of it must show it. The client has a TYPE line, by which
// the game finds it.
//
// The game waits for every answer **without a time-out**, under a view that takes all input:
// - each query and each consumption gets exactly one answer, in a later frame;
// - each purchase ends with an answer or with the game's return to the foreground, in any order. An answer
//   may also come later, or never: what the store has sold it lists until it is consumed.
// A purchase whose signature is not the store's is told as a failed one, and left out of an inventory.
namespace QuellarModules::InAppPurchase {

enum class PurchaseState : std::int32_t { Purchased = 0, Cancelled = 1, Refunded = 2 };

// Something that the player owns.
struct StorePurchase {
  std::string PackageName;
  std::optional<std::string> OrderId;  // none: a test purchase
  std::string ProductId, DeveloperPayload, Type = "inapp";
  std::int64_t PurchaseTime = 0;  // milliseconds since 1970
  PurchaseState State = PurchaseState::Purchased;
  std::string PurchaseToken, Signature, OriginalJson;
  std::string ToString() const;
};

struct StoreProduct {
  std::string ProductId, Title, Description, Type = "inapp";
  std::string Price;  // a plain decimal number
  std::string PriceCurrencyCode;
  std::int64_t PriceAmountMicros = 0;
  std::string FormattedPrice, SubscriptionPeriod;
  std::string ToString() const;
};

class IGoogleIABWrapper {
 public:
  virtual ~IGoogleIABWrapper() = default;

  virtual void Init(const std::string& publicKey) = 0;  // answered by one of the first two events
  virtual void EnableLogging(bool) {}
  virtual void QueryInventory(std::vector<std::string> identifiers) = 0;
  virtual void ConsumeProduct(const std::string& productId) = 0;
  // Opens the store's screen. The payload comes back with the purchase.
  virtual void PurchaseProduct(const std::string& productId, const std::string& developerPayload) = 0;
  virtual void PurchaseProductWithExtraParams(const std::string& sku, const engine::Table&,
                                              const std::string& developerPayload) {
    PurchaseProduct(sku, developerPayload);
  }
  virtual engine::Table GetPurchaseHistory() { return {}; }

  engine::Event<> BillingSupportedEvent;
  engine::Event<const std::string&> BillingNotSupportedEvent;
  engine::Event<const std::vector<StorePurchase>&, const std::vector<StoreProduct>&>
      QueryInventorySucceededEvent;
  engine::Event<const std::string&> QueryInventoryFailedEvent;
  engine::Event<const std::string&, const std::string&> PurchaseCompleteAwaitingVerificationEvent;
  engine::Event<const StorePurchase&> PurchaseSucceededEvent;
  engine::Event<const std::string&, std::int32_t> PurchaseFailedEvent;  // error and response code
  engine::Event<const StorePurchase&> ConsumePurchaseSucceededEvent;
  engine::Event<const std::string&> ConsumePurchaseFailedEvent;

  // The way back from the store's screen is no return to the game, but it ends the purchase.
  static void PushIgnoreNextOnResumeEventIfNoNewIntent() {
    ActivityManager::PushIgnoreNextOnResumeEventIfNoNewIntent();
  }
  static engine::Event<>& OnResumeNeverIgnoredEvent() { return ActivityManager::onResumeNeverIgnoredEvent(); }
};

// The device's, or one that supports no billing.
std::shared_ptr<IGoogleIABWrapper> CreateGoogleIABWrapper();

}  // namespace QuellarModules::InAppPurchase
