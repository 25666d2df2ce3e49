/*
 * Separates a price label from the logic that fills it: setting a purchase stores it and raises
 * Changed, and a listener reads it back with GetPurchase and answers with SetFormattedPrice.
 */
#pragma once

#include "engine/canvas/Text.h"
#include "engine/scene/Object.h"
#include "meta/economy/shop/Purchase.h"

// A text that always shows what its purchase costs.
class IPurchasePriceWidget {
 public:
  virtual ~IPurchasePriceWidget() = default;
  virtual std::shared_ptr<Purchase> GetPurchase() const = 0;  // may be none
  virtual void SetPurchase(std::shared_ptr<Purchase> purchase) = 0;
  engine::Event<> Changed;
  virtual void SetFormattedPrice(const std::string& formattedPrice) = 0;
};
class PurchasePriceWidget final : public engine::Component, public IPurchasePriceWidget {
 public:
  void fields(Fields& f) override { f("label", label); }
  std::shared_ptr<Purchase> GetPurchase() const override { return purchase_; }
  void SetPurchase(std::shared_ptr<Purchase> purchase) override {
    purchase_ = std::move(purchase);
    // Raised after the purchase is stored, because listeners fetch the new value from the widget
    // itself.
    Changed();
  }
  void SetFormattedPrice(const std::string& formattedPrice) override { label->setText(formattedPrice); }

  engine::Ref<engine::Text> label;

 private:
  std::shared_ptr<Purchase> purchase_;
};
