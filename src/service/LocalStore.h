#pragma once

#include <deque>
#include <memory>

#include "engine/types/Fields.h"
#include "store/iap/GoogleIABWrapper.h"

typedef struct evp_pkey_st EVP_PKEY;

namespace service {

using QuellarModules::InAppPurchase::PurchaseState;
using QuellarModules::InAppPurchase::StorePurchase;

// What a test lets the store do next. Each game starts with a new plan.
struct StorePlan {
  struct Sale {
    std::string product;                 // empty: the one that was asked for
    std::optional<std::string> payload;  // none: the one that was given
    PurchaseState state = PurchaseState::Purchased;
    bool hasOrderId = true, forged = false;
  };
  struct Screen {
    Sale sale;
    std::string error;                   // nothing is sold, and this is told
    bool answers = true;                 // false: the game only gets the screen back
    std::optional<int> framesLate = {};  // it comes after the return; 0: in the same frame. None: before it
  };
  static constexpr const char *cancelled = "response: 1:User Canceled",
                              *cancelledToo = "response: -1005:User cancelled";

  std::string noBilling;        // billing is not supported, and why
  std::vector<Sale> elsewhere;  // sold on other devices when the game starts
  std::deque<Screen> screens;   // without one the player is asked
  int failingQueries = 0, failingConsumptions = 0;
  int queryFrames = 1;  // until the store answers a query
};
StorePlan& storePlan();

// The device's app store: sells what the game's packaged configuration lists, and keeps what it has sold in a
// file of its own in the storage folder. Its screen takes the game's away while it stands.
class LocalStore final : public QuellarModules::InAppPurchase::IGoogleIABWrapper {
 public:
  struct Sold {
    std::string json, signature;
    bool consumed = false;
    void fields(Fields& f) { f("json", json), f("signature", signature), f("consumed", consumed); }
  };
  struct Ledger {
    std::string key;  // made for the first sale
    std::vector<Sold> sold;
    void fields(Fields& f) { f("key", key), f("sold", sold); }
  };
  static Ledger read(const std::string& folder);  // an empty one when there is none

  LocalStore();
  void Init(const std::string& publicKey) override;
  void QueryInventory(std::vector<std::string> identifiers) override;
  void ConsumeProduct(const std::string& productId) override;
  void PurchaseProduct(const std::string& productId, const std::string& developerPayload) override;
  engine::Table GetPurchaseHistory() override;

 private:
  using Key = std::unique_ptr<EVP_PKEY, void (*)(EVP_PKEY*)>;
  void showScreen(StorePlan::Sale wanted);
  void endScreen(StorePlan::Screen plan);
  Sold sell(const StorePlan::Sale& sale);
  Sold* unconsumed(const std::string& productId);
  void save();
  // The client's half: none for a purchase that the store has not signed.
  std::optional<StorePurchase> check(const Sold& sold) const;

  const std::string folder_;
  Ledger ledger_;
  Key key_;
  engine::ScopedToken clicked_, cancelled_;
};

}  // namespace service
