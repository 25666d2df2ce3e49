/*
 * Holds the data for products sold for money and the small interfaces through which their
 * availability is asked. The configuration fills IAPConfig with product entries through the fields
 * methods. A shop purchase of type IAPPurchase carries no price of its own, only an identifier
 * that has to equal the Identifier of one of those entries.
 */
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "foundation/fibers/Step.h"
#include "store/shop/Purchase.h"

// What the game sells for money.
namespace QuellarModules::InAppPurchase {

class IResult {
 public:
  virtual ~IResult() = default;
  virtual bool Succeeded() const = 0;
  virtual std::string Error() const = 0;
};
// Fixed once built: both values are set in the constructor and only read afterwards.
class Result final : public IResult {
 public:
  Result(bool succeeded, std::string error) : succeeded_(succeeded), error_(std::move(error)) {}
  bool Succeeded() const override { return succeeded_; }
  std::string Error() const override { return error_; }

 private:
  bool succeeded_;
  std::string error_;
};

namespace Data {

// One product as the configuration has it.
struct InAppProductSaleInfo {
  std::int32_t Amount = 0, PercentageOff = 0;
  void fields(Fields& f) { f("Amount", Amount), f("PercentageOff", PercentageOff); }
};
struct InAppProductQuellarInfo {
  // FormattedPrice is text of its own and isn't derived from Price or CurrencyCode, so a change of
  // price has to be made in both.
  std::string Identifier, Title, Description, CurrencyCode, FormattedPrice, ProductType;
  double Price = 0;
  std::int32_t Amount = 0;
  // Empty when the entry has no sale, which differs from a sale with PercentageOff 0.
  std::optional<InAppProductSaleInfo> OnSale;
  void fields(Fields& f) {
    f("Identifier", Identifier), f("Title", Title), f("Description", Description), f("Price", Price),
        f("CurrencyCode", CurrencyCode), f("FormattedPrice", FormattedPrice), f("Amount", Amount),
        f("ProductType", ProductType), f("OnSale", OnSale);
  }
};

}  // namespace Data

struct IAPConfig {
  std::vector<Data::InAppProductQuellarInfo> InAppProducts;
  void fields(Fields& f) { f("InAppProducts", InAppProducts); }
};

class IProducts {
 public:
  virtual ~IProducts() = default;
  virtual bool HasStoreReadyProducts() const = 0;
};
class IStore {
 public:
  virtual ~IStore() = default;
  virtual Step UpdateStoreProducts(EnumeratorResult<std::shared_ptr<IResult>> result) = 0;
};

}  // namespace QuellarModules::InAppPurchase

namespace QuellarModules::IAPPurchasing {

class IAPPurchase final : public Purchasing::Purchase {
 public:
  IAPPurchase() = default;
  IAPPurchase(std::string iapIdentifier, std::shared_ptr<GameItemsPackage> rewards)
      : Purchase(std::move(rewards)), IAPIdentifier(std::move(iapIdentifier)) {}
  std::string PurchaseTypeName() const override { return "IAP"; }
  // The base class lists its fields first; without that call the rewards side of the purchase
  // would be left to the defaults.
  void fields(Fields& f) override { Purchase::fields(f), f("IAPIdentifier", IAPIdentifier); }

  std::string IAPIdentifier;  // as the configuration has it
};

}  // namespace QuellarModules::IAPPurchasing

using QuellarModules::IAPPurchasing::IAPPurchase;
using QuellarModules::InAppPurchase::IProducts;
using QuellarModules::InAppPurchase::IStore;
