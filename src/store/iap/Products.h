#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/Event.h"
#include "engine/types/Fields.h"

// What the game sells for real money. The configuration defines a product; it can be bought once the app
// store has described it too.
namespace QuellarModules::InAppPurchase {

namespace Data {

struct InAppProductSaleInfo {
  std::int32_t Amount = 0, PercentageOff = 0;
  void fields(Fields& f) { f("Amount", Amount), f("PercentageOff", PercentageOff); }
};

// A product as the configuration has it.
struct InAppProductQuellarInfo {
  static constexpr std::string_view CONSUMABLE = "Consumable", NON_CONSUMABLE = "Non-Consumable",
                                    AUTO_RENEWAL_SUBSCRIPTION = "Auto-Renewable Subscription";

  std::string Identifier, Title, Description, CurrencyCode, FormattedPrice, ProductType;
  double Price = 0;
  std::int32_t Amount = 0;
  std::optional<InAppProductSaleInfo> OnSale;
  void fields(Fields& f) {
    f("Identifier", Identifier), f("Title", Title), f("Description", Description), f("Price", Price),
        f("CurrencyCode", CurrencyCode), f("FormattedPrice", FormattedPrice), f("Amount", Amount),
        f("ProductType", ProductType), f("OnSale", OnSale);
  }

  std::int32_t RealAmount() const { return OnSale ? OnSale->Amount : Amount; }
  const std::string& PartialIdentifier() const { return Identifier; }
  std::string FullIdentifier() const { return FullIdentifier(Identifier); }
  const std::string& ToString() const { return Title; }

  // The store knows a product by the game's own prefix and this identifier; an empty one stays as it is.
  static std::string FullIdentifier(const std::string& partialIdentifier);
  static std::string IdentifierPrefix();  // "com.tillowby.dunmere.iap."
  static std::string RemoveStorePartFromBundleIdentifier(const std::string& bundleIdentifier,
                                                         const std::string& store);
};

// The same product as the store has it.
struct ProductStoreInfo {
  std::string ProductIdentifier, Title, Description;
  std::string Price;  // a plain decimal number
  std::string CurrencySymbol, CurrencyCode, FormattedPrice;
};
using IProductStoreInfo = ProductStoreInfo;

}  // namespace Data

struct IAPConfig {
  std::vector<Data::InAppProductQuellarInfo> InAppProducts;
  void fields(Fields& f) { f("InAppProducts", InAppProducts); }
};

// The store decides identifier, title and price text; all else is the configuration's.
class InAppProduct {
 public:
  explicit InAppProduct(Data::InAppProductQuellarInfo quellarInfo) : QuellarInfo(std::move(quellarInfo)) {}
  void AddStoreInfo(Data::IProductStoreInfo storeInfo) { StoreInfo = std::move(storeInfo); }

  std::string Identifier() const;  // as the store knows it
  const std::string& Title() const;
  const std::string& FormattedPrice() const;
  const std::string& Description() const { return QuellarInfo.Description; }
  std::int32_t Amount() const { return QuellarInfo.RealAmount(); }
  const std::string& ProductType() const { return QuellarInfo.ProductType; }
  bool Consumable() const { return ProductType().empty() || ProductType() == QuellarInfo.CONSUMABLE; }
  double GetParsedLocalPrice() const;  // 0 without a price of the store
  std::string GetCurrencyCode() const { return StoreInfo ? StoreInfo->CurrencyCode : ""; }
  std::int32_t GetIntConvertedQuellarInfoPrice() const;  // hundredths, cut: 19.99 gives 1998
  const std::string& ToString() const { return Title(); }

  Data::InAppProductQuellarInfo QuellarInfo;
  std::optional<Data::IProductStoreInfo> StoreInfo;
};
using InAppProductPtr = std::shared_ptr<const InAppProduct>;

class IProducts {
 public:
  virtual ~IProducts() = default;
  engine::Event<> StoreProductsUpdated;
  virtual bool HasStoreReadyProducts() const = 0;
  virtual void UpdateFromStoreInfo(const std::vector<Data::IProductStoreInfo>& downloadedProducts) = 0;
  virtual void UpdateFromConfig(const IAPConfig& products) = 0;
  // By the store's identifier; none for a product that the store has not described.
  virtual InAppProductPtr GetProductFromIdentifier(const std::string& identifier) const = 0;
  virtual std::vector<InAppProductPtr> GetConfigDefinedProducts() const = 0;
};

class Products final : public IProducts {
 public:
  bool HasStoreReadyProducts() const override { return !products_.empty(); }
  void UpdateFromStoreInfo(const std::vector<Data::IProductStoreInfo>& downloadedProducts) override;
  void UpdateFromConfig(const IAPConfig& products) override;
  InAppProductPtr GetProductFromIdentifier(const std::string& identifier) const override;
  std::vector<InAppProductPtr> GetConfigDefinedProducts() const override;

 private:
  std::vector<std::shared_ptr<InAppProduct>> configDefinedProducts_;
  std::map<std::string, InAppProductPtr> products_;
};

}  // namespace QuellarModules::InAppPurchase

using QuellarModules::InAppPurchase::IProducts;
