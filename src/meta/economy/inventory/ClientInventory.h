/*
 * Lets inventory items be granted, counted, listed and drawn as game items, and keeps counters on
 * screen in step with the inventory. A GameItemId has two parts: DOMAIN_ID marks the ids that
 * belong here, and the item text alone is what the service gets. For each InventoryWidget it is
 * told of, InventoryWidgetHandler owns a controller that pushes amounts into the widget. Pictures
 * come from definitions that carry a sprite, searched by id. The classes refer to the service
 * without owning it, so it must outlive them.
 */
#pragma once

#include <map>
#include <memory>

#include "engine/canvas/Image.h"
#include "engine/canvas/Text.h"
#include "foundation/lifecycle/LifecycleBroadcasting.h"
#include "meta/economy/inventory/Inventory.h"
#include "meta/economy/items/GameItems.h"
#include "meta/economy/rewards/GameItemVisuals.h"
#include "meta/economy/rewards/RewardTransactionTarget.h"
#include "ui/widgets/ArrivalCounter.h"

// The inventory as the domain "Inventory" of game items, and on screen.
namespace Larkspire::ClientInventory {

using namespace QuellarModules::Inventory;

// Definitions with a picture: what the game authors.
class IMetaDataWithSprite {
 public:
  virtual std::string Id() const = 0;
  virtual engine::Sprite* Icon() const = 0;

 protected:
  // Protected and not virtual, so nobody can delete a definition through this interface. Holders
  // of such pointers only borrow them.
  ~IMetaDataWithSprite() = default;
};
class InventoryItemVisualMetaData final : public InventoryItemMetaData, public IMetaDataWithSprite {
 public:
  void fields(Fields& f) override {
    InventoryItemMetaData::fields(f);
    f("icon", icon);
  }
  // Both bases declare a virtual Id, and this one override settles both. The qualified call takes
  // the inventory's version; without the qualifier the method would call itself.
  std::string Id() const override { return InventoryItemMetaData::Id(); }
  engine::Sprite* Icon() const override { return icon.get(); }
  Asset<engine::Sprite> icon;
};
// Adds the picture to the unlimited kind separately, because the definition must stay an
// UnlimitedItemMetaData for the dynamic_cast behind GetItemMetaData to find it as one.
class UnlimitedItemVisualMetaData final : public UnlimitedItemMetaData, public IMetaDataWithSprite {
 public:
  void fields(Fields& f) override {
    UnlimitedItemMetaData::fields(f);
    f("icon", icon);
  }
  std::string Id() const override { return UnlimitedItemMetaData::Id(); }
  engine::Sprite* Icon() const override { return icon.get(); }
  Asset<engine::Sprite> icon;
};

class InventoryGameItemConsumer final : public IGameItemConsumer {
 public:
  // The amount getter, the info provider, the visuals factory and UnlimitedItemsProvider use this
  // same constant, so a change here moves them together. Ids already authored with the old text
  // would no longer match.
  static constexpr const char* DOMAIN_ID = "Inventory";
  explicit InventoryGameItemConsumer(IInventoryService& inventory) : inventory_(inventory) {}
  std::string DomainId() const override { return DOMAIN_ID; }
  // A negative amount is taken away. Always true, also when the inventory ignored it.
  bool TryConsumeGameItem(const GameItemAmount& itemAmount, const std::string& descriptionOfOrigin) override;

 private:
  IInventoryService& inventory_;
};
class InventoryGameItemAmountGetter final : public IGameItemAmountGetter {
 public:
  explicit InventoryGameItemAmountGetter(const IInventoryService& inventory) : inventory_(inventory) {}
  std::string Domain() const override { return InventoryGameItemConsumer::DOMAIN_ID; }
  std::optional<std::int32_t> TryGetAmount(const GameItemId& gameItemId) const override {
    // The domain is not checked here, and the result is never empty: the caller must choose this
    // getter by Domain first.
    return inventory_.GetAmount(gameItemId.Item());
  }

 private:
  const IInventoryService& inventory_;
};
class InventoryGameItemInfoProvider final : public IGameItemInfoProvider {
 public:
  std::string DomainId() const override { return InventoryGameItemConsumer::DOMAIN_ID; }
  std::vector<GameItemInfo> GetItemInfos() const override;  // read from the definitions by itself
};

class InventoryGameItemVisuals final : public engine::Component {
 public:
  void fields(Fields& f) override { f("icon", icon); }
  Ref<engine::Image> icon;
};
class IAssetModel {
 public:
  virtual ~IAssetModel() = default;
  virtual InventoryGameItemVisuals* CreateInventoryGameItemIcon() = 0;
};
class AssetModel final : public IAssetModel {
 public:
  InventoryGameItemVisuals* CreateInventoryGameItemIcon() override;
};
class IInventoryIconCollection {
 public:
  virtual ~IInventoryIconCollection() = default;
  virtual engine::Sprite* FindIcon(const std::string& id) = 0;  // null when there is none
};
class InventoryIconCollection final : public IInventoryIconCollection {
 public:
  explicit InventoryIconCollection(const IInventoryService& service) : inventoryService_(service) {}
  engine::Sprite* FindIcon(const std::string& id) override;

 private:
  void EnsureMetaData();
  const IInventoryService& inventoryService_;
  // Borrowed from the definitions. Counted items come first, then unlimited ones, and the first
  // match on the id wins.
  std::vector<const IMetaDataWithSprite*> metaDatas_;
};
class InventoryGameItemVisualFactory final : public IGameItemVisualsFactory {
 public:
  // Takes over both helpers, so the icon list gathered by the collection lives as long as the
  // factory.
  InventoryGameItemVisualFactory(std::unique_ptr<IInventoryIconCollection> icons,
                                 std::unique_ptr<IAssetModel> assets)
      : iconCollection_(std::move(icons)), assets_(std::move(assets)) {}
  engine::RectPlace* TryCreateVisuals(const GameItemId& gameItemId) override;

 private:
  std::unique_ptr<IInventoryIconCollection> iconCollection_;
  std::unique_ptr<IAssetModel> assets_;
};

// A counter on screen: follows how much of an item the player has.
class InventoryWidget final : public engine::Component, public IRewardTransactionTarget {
 public:
  void fields(Fields& f) override {
    f("gameItemId", gameItemId), f("label", label), f("counter", counter), f("rewardTarget", rewardTarget),
        f("ignoreUpdates", ignoreUpdates);
  }
  ::GameItemId GameItemId() const override { return gameItemId; }
  engine::RectPlace* RectTransform() const override { return rewardTarget.get(); }
  void SetAmount(std::int32_t amount) override {
    // Drops the very first amount as well, so the controller leaves such a widget's label and
    // counter untouched.
    if (ignoreUpdates) return;
    // Either may be left out. If both are set, both receive the amount.
    if (counter) counter->SetAmount(amount);
    if (label) label->setText(std::to_string(amount));
  }
  std::string InventoryId() const { return gameItemId.Item(); }
  // Compares the item text only; the domain of gameItemId plays no part. This fits the change
  // event, which carries just the item.
  bool SupportsId(const std::string& itemId) const { return InventoryId() == itemId; }

  ::GameItemId gameItemId;
  Ref<engine::Text> label;
  Ref<ArrivalCounter> counter;  // in place of the label, where much may come at once
  Ref<engine::RectPlace> rewardTarget;
  bool ignoreUpdates = false;
};
class InventoryWidgetController final {
 public:
  InventoryWidgetController(IInventoryService& inventory, InventoryWidget& widget);

 private:
  // Runs once when the controller is built and again after each change to this widget's item. It
  // goes through SetAmount, so ignoreUpdates is respected.
  void UpdateLabel() { widget_.SetAmount(inventory_.GetAmount(widget_.InventoryId())); }
  IInventoryService& inventory_;
  InventoryWidget& widget_;
  // Declared last and so destroyed first, while the references that the callback uses are still in
  // place.
  engine::ScopedToken changed_;
};
class InventoryWidgetHandler final : public ComponentLifecycleHandler<InventoryWidget> {
 public:
  // Creation timing is asked of the base class, so a widget gets its controller, and with it a
  // first amount, from that stage on.
  explicit InventoryWidgetHandler(IInventoryService& inventory)
      : ComponentLifecycleHandler(InitializationTiming::Creation), inventory_(inventory) {}
  void InitializeComponent(InventoryWidget* widget) override {
    // The map owns the controller through a pointer because the callback captures its address,
    // which must not move. Initializing the same widget again replaces the earlier controller.
    controllers_[widget] = std::make_unique<InventoryWidgetController>(inventory_, *widget);
  }
  // The controller refers to the widget, so this must run before the widget is gone. A widget
  // without a controller is ignored.
  void TeardownComponent(InventoryWidget* widget) override { controllers_.erase(widget); }

 private:
  IInventoryService& inventory_;
  std::map<InventoryWidget*, std::unique_ptr<InventoryWidgetController>> controllers_;
};

class UnlimitedItemsProvider final : public IUnlimitedItemsProvider {
 public:
  explicit UnlimitedItemsProvider(IInventoryService* service) : inventoryService_(*service) {}
  bool IsUnlimitedType(const InventoryItem& inventoryItem) const override;
  bool IsUnlimitedType(const GameItemId& gameItemId) const override;
  InventoryItem GetCorrespondingNonUnlimitedItem(const InventoryItem& unlimitedItem) const override;
  std::vector<InventoryItem> GetItemsThatCouldBeUnlimited() const override;

 private:
  // Const because only definitions are read here; amounts and remaining times are not consulted.
  const IInventoryService& inventoryService_;
};

class ClientInventorySystem final {
 public:
  // The inventory and the three registries are used at once in the constructor, so none of them
  // may be null.
  ClientInventorySystem(IInventoryService* inventory, IGameItemConsumerRegistry* consumers,
                        IGameItemAmountGetterRegistry* amountGetters,
                        IGameItemVisualsFactoryRegistry* visuals,
                        IUnlimitedItemsProvider* unlimitedItemsProvider);
  ~ClientInventorySystem();

 private:
  // Owns the controllers of the widgets still on screen. The destructor's body runs first, so the
  // console commands are cut off before these go.
  InventoryWidgetHandler widgets_;
};

namespace InventoryCommandHandler {
void Initialize(IInventoryService* inventory);  // null when it goes
}
// For the tools that choose an item from a list.
namespace InventoryItemProviderImplementor {
// A fixed list, not read from the definitions: a newly authored item does not appear here until it
// is added by hand.
inline std::vector<std::string> GetInventoryItems() {
  return {InventoryItem::Coin, InventoryItem::Life, InventoryItem::UnlimitedLives};
}
}  // namespace InventoryItemProviderImplementor

}  // namespace Larkspire::ClientInventory
