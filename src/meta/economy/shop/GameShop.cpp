/*
 * Builds the shop's side of the game's interface: its tab, its views and the items that show the
 * offers. ClientShopSystem::Build makes the parts, registers the tab and hands the others out as
 * interfaces. ShopView turns each usable offer into an item, choosing the prefab by the offer's
 * style, and passes a click on it on as a wish to buy. The views come from assets through one
 * asset model, which the tab and ShopAssets share.
 */
#include "meta/economy/shop/GameShop.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/core/Environment.h"
#include "foundation/assets/AssetModel.h"
#include "foundation/composition/Producer.h"
#include "foundation/lifecycle/LifecycleBroadcasting.h"
#include "meta/economy/inventory/Inventory.h"
#include "meta/economy/items/GameItemInfos.h"
#include "ui/localization/L.h"
#include "ui/screens/TabContent.h"

namespace Dunmere::Shop {

using namespace QuellarModules::Shop;
using engine::attributes::method;
using engine::attributes::needs;

TYPE(VisualShopItem, method("InvokeClicked", &VisualShopItem::InvokeClicked))
TYPE(CoinVisualShopItem, method("InvokeClicked", &VisualShopItem::InvokeClicked))
TYPE(VisualShopItemDatabase)
TYPE(ShopView)
TYPE(ShopSpinnerView)
TYPE(ShopErrorView)
TYPE(ShopButton, needs<LifecycleBroadcaster>())
TYPE(ShopTabContent)

void CoinVisualShopItem::Initialize(std::shared_ptr<Purchase> purchase) {
  // The base gets a copy of the pointer, since it moves its own parameter away and the purchase is
  // still read below.
  VisualShopItem::Initialize(purchase);
  // The label has room for one amount, that of the first reward: for a package of 500 of one item
  // and 2 of another it shows 500. Without rewards it is hidden, so no placeholder text is left
  // standing.
  if (purchase->HasRewards())
    amountLabel->setText(L::FormatNumber(purchase->Rewards->Items.front().Amount));
  else
    amountLabel->object()->setActive(false);
}

// The first entry with the id wins, so a later duplicate is not reached. An unknown id gives null,
// which CreateEntry checks.
engine::Object* VisualShopItemDatabase::TryGetPrefab(const std::string& id) const {
  auto found = std::ranges::find(entries, id, &Entry::id);
  return found == entries.end() ? nullptr : found->itemPrefab.get();
}
std::vector<std::string> VisualShopItemDatabase::IterateIds() const {
  std::vector<std::string> ids;
  for (const Entry& entry : entries) ids.push_back(entry.id);
  return ids;
}

// An offer that can't be shown is logged and skipped in CreateEntry; the ones after it still get
// their items.
void ShopView::Refresh(const std::vector<ShopEntry>& entries) {
  for (const ShopEntry& entry : entries) CreateEntry(entry);
}
// Both checks come before the prefab is instantiated, so a rejected offer leaves no half-made item
// in the view.
void ShopView::CreateEntry(const ShopEntry& entry) {
  engine::Object* prefab = shopItemDatabase->TryGetPrefab(entry.StyleId);
  if (!prefab) return engine::logWarning("The shop has no look for its offer " + entry.StyleId);
  // An offer with a reward that does not exist is kept off the shelf, so nobody can pay for what
  // could not be given.
  if (const std::string unknown = UnknownItems(*entry.Purchase->Rewards); !unknown.empty())
    return engine::logError(
        fmt::format("The shop's offer '{}' sells {}, which does not exist", entry.StyleId, unknown));
  // The prefab has to carry a VisualShopItem or a class derived from it, as the pointer is used
  // unchecked. Initialize is virtual, so a coin item also fills its amount.
  auto* item = engine::instantiate(prefab, itemContent.get())->get<VisualShopItem>();
  item->object()->place()->setScale({1, 1, 1});
  item->object()->setLayer(object()->layer(), true);
  item->Initialize(entry.Purchase);
  // The purchase is captured as a shared pointer because entry is only a reference and may be gone
  // by the time of the click. The view is captured as a plain pointer and must live as long as the
  // item can be clicked.
  item->Clicked.add([this, purchase = entry.Purchase] { BuyPressed(purchase); });
}

namespace {

// Keeps the asset paths in one place: the tab controller and ShopAssets ask here and know none of
// them.
class IAssetModel {
 public:
  virtual ~IAssetModel() = default;
  virtual ITabButton* CreateShopTabButton() = 0;
  virtual ShopTabContent* CreateShopTabContent() = 0;
  virtual IVisualShopItemDatabase* GetVisualShopItemDatabase() = 0;
  virtual IShopView* CreateShopView() = 0;
  virtual IShopSpinnerView* CreateShopSpinnerView() = 0;
  virtual IShopErrorView* CreateShopErrorView() = 0;
};
class AssetModel final : public IAssetModel {
 public:
  ITabButton* CreateShopTabButton() override { return AssetModels::Create<ITabButton>("Shop/ShopTabButton"); }
  ShopTabContent* CreateShopTabContent() override {
    return AssetModels::Create<ShopTabContent>("Shop/ShopTabContent");
  }
  // The database is fetched with Get, not Create: it is data to read, not a view to put on screen.
  IVisualShopItemDatabase* GetVisualShopItemDatabase() override {
    return AssetModels::Get<VisualShopItemDatabase>("Shop/VisualShopItemDatabase");
  }
  IShopView* CreateShopView() override { return AssetModels::Create<IShopView>("Shop/ShopView"); }
  IShopSpinnerView* CreateShopSpinnerView() override {
    return AssetModels::Create<IShopSpinnerView>("Shop/ShopSpinnerView");
  }
  IShopErrorView* CreateShopErrorView() override {
    return AssetModels::Create<IShopErrorView>("Shop/ShopErrorView");
  }
};

class ShopAssets final : public IShopAssets {
 public:
  explicit ShopAssets(IAssetModel& assetModel) : assetModel_(assetModel) {}
  IShopView* CreateShopView() override { return assetModel_.CreateShopView(); }
  IShopSpinnerView* CreateShopSpinnerView() override { return assetModel_.CreateShopSpinnerView(); }
  IShopErrorView* CreateShopErrorView() override { return assetModel_.CreateShopErrorView(); }

 private:
  IAssetModel& assetModel_;
};

// Judges coin purchases only. Any other kind, such as one paid in the app store, counts as
// affordable, since the inventory can't tell. At a price of 100, a balance of 100 is enough and 99
// is not.
class ShopEnoughCurrencyProvider final : public IShopEnoughCurrencyProvider {
 public:
  ShopEnoughCurrencyProvider(const IInventoryService& inventoryService, GameItemId gameItemId)
      : inventoryService_(inventoryService), gameItemId_(std::move(gameItemId)) {}
  bool HasEnoughForPurchase(const Purchase* purchase) const override {
    auto* coins = dynamic_cast<const CoinPurchase*>(purchase);
    return !coins || inventoryService_.GetAmount(gameItemId_.Item()) >= coins->CoinPrice;
  }

 private:
  const IInventoryService& inventoryService_;
  GameItemId gameItemId_;
};

// What was bought is seen on its counters.
class ShopRewardProvider final : public IShopRewardProvider {
 public:
  void ShopPurchaseStarted(const Purchase&) override {}
  // The coroutine ends at once, so whoever waits for the reward to be shown goes straight on.
  Step ShowPurchaseReward(std::shared_ptr<Purchase>) override { co_return; }
};

class ShopTabContentController final : public MainScreen::TabContentController {
 public:
  explicit ShopTabContentController(IAssetModel& assetModel) : assetModel_(assetModel) {}
  ITabButton* CreateTabButton() override { return assetModel_.CreateShopTabButton(); }
  std::int32_t Order() const override { return 1; }

 protected:
  engine::Component* CreateContent() override { return assetModel_.CreateShopTabContent(); }

 private:
  IAssetModel& assetModel_;
};

// Lists the style ids for tools that need them. AssetModel holds no state, so a temporary one will
// do, and the ids are returned as copies.
class ShopItemStylingIdentifiersProvider final : public IStylingIdentifiersProvider {
 public:
  std::vector<std::string> IterateIds() const override {
    return AssetModel().GetVisualShopItemDatabase()->IterateIds();
  }
};
TYPE(ShopItemStylingIdentifiersProvider)

}  // namespace

// The plain pointers point into parts and are valid only while a copy of parts is held.
struct ClientShopSystem {
  std::shared_ptr<void> parts;  // owns the rest
  IShopAssets* shopAssets;
  IShopEnoughCurrencyProvider* enoughCurrencyProvider;
  IShopRewardProvider* shopRewardProvider;

  static ClientShopSystem Build(ITabContentControllerRegistry* tabs, IInventoryService* inventoryService) {
    // The order of members matters: tab and assets are bound to assetModel as they are built, so
    // it has to be declared before them.
    struct Parts {
      // This has to be the same coin that the coin purchase handler takes, or the shop would judge
      // offers by the wrong balance.
      explicit Parts(const IInventoryService& inventory) : currency(inventory, {"Inventory", "Coin"}) {}
      AssetModel assetModel;
      ShopTabContentController tab{assetModel};
      ShopAssets assets{assetModel};
      ShopEnoughCurrencyProvider currency;
      ShopRewardProvider rewards;
    };
    auto parts = std::make_shared<Parts>(*inventoryService);
    // The registry gets a plain pointer to a member of parts, so parts must live as long as the
    // tab is registered.
    tabs->Register(&parts->tab);
    return {parts, &parts->assets, &parts->currency, &parts->rewards};
  }
};
BUILDER(ClientShopSystem)

}  // namespace Dunmere::Shop
