/*
 * Declares the components that the shop's prefabs are made of, and the database that maps an
 * offer's style to its prefab. Their fields methods name the members that are filled from the
 * assets, so a renamed key no longer matches the saved data. The views implement the shop's
 * general interfaces, which lets the shop's logic run without knowing these classes.
 */
#pragma once

#include "engine/resources/Asset.h"
#include "meta/economy/shop/PurchasePriceWidget.h"
#include "meta/economy/shop/Shop.h"
#include "ui/screens/ViewButton.h"

// How the shop looks in this game.
namespace Dunmere::Shop {

using QuellarModules::Shop::ShopEntry;

// One offer.
class VisualShopItem : public engine::Component {
 public:
  void fields(Fields& f) override { f("priceWidget", priceWidget); }
  // The price widget is optional: a prefab without one just shows no price.
  virtual void Initialize(std::shared_ptr<Purchase> purchase) {
    if (priceWidget) priceWidget->SetPurchase(std::move(purchase));
  }
  // Registered by name with the type system. It carries no purchase; ShopView ties that to Clicked
  // when it creates the item.
  void InvokeClicked() { Clicked(); }

  engine::Event<> Clicked;
  engine::Ref<PurchasePriceWidget> priceWidget;
};
class CoinVisualShopItem final : public VisualShopItem {
 public:
  void fields(Fields& f) override {
    // Without the call to the base, priceWidget would stay unset and the item would show no price.
    VisualShopItem::fields(f);
    f("amountLabel", amountLabel);
  }
  void Initialize(std::shared_ptr<Purchase> purchase) override;

  engine::Ref<engine::Text> amountLabel;
};

class IVisualShopItemDatabase {
 public:
  virtual ~IVisualShopItemDatabase() = default;
  virtual engine::Object* TryGetPrefab(const std::string& id) const = 0;  // null for none
  virtual std::vector<std::string> IterateIds() const = 0;
};
class VisualShopItemDatabase final : public IVisualShopItemDatabase {
 public:
  // Ids should be unique, as the lookup stops at the first match.
  struct Entry {
    std::string id;  // the style
    Asset<engine::Object> itemPrefab;
    void fields(Fields& f) { f("id", id), f("itemPrefab", itemPrefab); }
  };
  void fields(Fields& f) { f("entries", entries); }
  engine::Object* TryGetPrefab(const std::string& id) const override;
  std::vector<std::string> IterateIds() const override;

  std::vector<Entry> entries;
};

class ShopView final : public engine::Component, public QuellarModules::Shop::IShopView {
 public:
  void fields(Fields& f) override {
    f("dismissButton", dismissButton), f("itemContent", itemContent), f("shopItemDatabase", shopItemDatabase);
  }
  engine::Object* gameObject() const override { return object(); }
  // Hands out the button's own event, so listeners are attached to the button itself and nothing
  // has to be forwarded.
  engine::Event<>& Dismissed() override { return dismissButton.Clicked(); }
  void Refresh(const std::vector<ShopEntry>& entries) override;

  ViewButton dismissButton;
  // The parent under which the offers' items are created.
  engine::Ref<engine::RectPlace> itemContent;
  Asset<VisualShopItemDatabase> shopItemDatabase;

 private:
  void CreateEntry(const ShopEntry& entry);
};
class ShopSpinnerView final : public engine::Component, public QuellarModules::Shop::IShopSpinnerView {
 public:
  engine::Object* gameObject() const override { return object(); }
};
class ShopErrorView final : public engine::Component, public QuellarModules::Shop::IShopErrorView {
 public:
  void fields(Fields& f) override { f("dismissButton", dismissButton); }
  engine::Object* gameObject() const override { return object(); }
  engine::Event<>& Dismissed() override { return dismissButton.Clicked(); }

  ViewButton dismissButton;
};

class ShopButton final : public engine::Component, public QuellarModules::Shop::IShopButton {
 public:
  void fields(Fields& f) override { f("button", button); }
  engine::Event<>& Clicked() override { return button.Clicked(); }

  ViewButton button;
};
// Marks the content of the shop's tab.
class ShopTabContent final : public engine::Component {};

}  // namespace Dunmere::Shop
