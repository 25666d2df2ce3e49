/*
 * Joins two descriptions of each product: the configuration defines the list, and the store's
 * answer is matched to it by full identifier. UpdateFromConfig has to come before
 * UpdateFromStoreInfo, which otherwise has nothing to match. Both collections share the product
 * objects, so new data also shows through pointers handed out earlier.
 */
#include "store/iap/Products.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "engine/core/Environment.h"
#include "foundation/configuration/Configuration.h"
#include "foundation/device/SystemInfoHelper.h"

namespace QuellarModules::InAppPurchase {

TYPE(IAPConfig, Configuration::ConfigProvider{"IAPConfig"})

using Data::InAppProductQuellarInfo;

std::string InAppProductQuellarInfo::FullIdentifier(const std::string& partialIdentifier) {
  return partialIdentifier.empty() ? "" : IdentifierPrefix() + partialIdentifier;
}
std::string InAppProductQuellarInfo::IdentifierPrefix() {
  return RemoveStorePartFromBundleIdentifier(SystemInfoHelper::BundleIdentifier(),
                                             SystemInfoHelper::GetStore()) +
         ".iap.";
}
std::string InAppProductQuellarInfo::RemoveStorePartFromBundleIdentifier(const std::string& bundleIdentifier,
                                                                         const std::string& store) {
  // With the store "shop", "com.sample.game.shop" becomes "com.sample.game", while
  // "com.sample.game" stays whole. The comparison is case-sensitive.
  if (store.empty() || !bundleIdentifier.ends_with(store)) return bundleIdentifier;
  return bundleIdentifier.substr(0, bundleIdentifier.rfind('.'));
}

std::string InAppProduct::Identifier() const {
  return StoreInfo && !StoreInfo->ProductIdentifier.empty() ? StoreInfo->ProductIdentifier
                                                            : QuellarInfo.FullIdentifier();
}
const std::string& InAppProduct::Title() const {
  return StoreInfo && !StoreInfo->Title.empty() ? StoreInfo->Title : QuellarInfo.Title;
}
const std::string& InAppProduct::FormattedPrice() const {
  return StoreInfo && !StoreInfo->FormattedPrice.empty() ? StoreInfo->FormattedPrice
                                                         : QuellarInfo.FormattedPrice;
}
double InAppProduct::GetParsedLocalPrice() const {
  if (!StoreInfo) return 0;
  const std::string& text = StoreInfo->Price;
  double price = 0;
  // The whole text has to be a number: "4.99" gives 4.99, but "4,99" stops at the comma and gives
  // 0. from_chars ignores the locale; it would accept "inf", which isfinite turns down.
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), price);
  return error == std::errc() && end == text.data() + text.size() && std::isfinite(price) ? price : 0;
}
std::int32_t InAppProduct::GetIntConvertedQuellarInfoPrice() const {
  // The clamp keeps the cast in range: a price of 30,000,000 makes 3,000,000,000 hundredths and is
  // held at 2,147,483,647.
  return std::int32_t(std::clamp(QuellarInfo.Price * 100, -0x1p31, 0x1p31 - 1));
}

void Products::UpdateFromStoreInfo(const std::vector<Data::IProductStoreInfo>& downloadedProducts) {
  std::map<std::string, InAppProductPtr> valid;
  for (const auto& product : configDefinedProducts_)
    for (const Data::IProductStoreInfo& info : downloadedProducts)
      if (info.ProductIdentifier == product->Identifier()) {
        product->AddStoreInfo(info);
        valid[product->Identifier()] = product;
      }
  // An answer that matches nothing leaves the earlier products in place and raises no event.
  if (valid.empty()) return;
  // The map is replaced, not merged, so a product missing from this answer can't be found by
  // identifier any more. It happens before the event, so that handlers see the new set.
  products_ = std::move(valid);
  StoreProductsUpdated();
}

void Products::UpdateFromConfig(const IAPConfig& config) {
  if (config.InAppProducts.empty()) return engine::logWarning("IAPConfig lists nothing to buy");
  std::vector<std::shared_ptr<InAppProduct>> defined;
  auto find = [](auto& among, const std::string& identifier) {
    auto found = std::ranges::find(among, identifier,
                                   [](const auto& product) { return product->QuellarInfo.Identifier; });
    return found == among.end() ? nullptr : *found;
  };
  for (const InAppProductQuellarInfo& info : config.InAppProducts) {
    if (info.Identifier.empty()) {
      engine::logError("IAPConfig: the product '" + info.Title + "' has no Identifier and is left out");
      continue;
    }
    // A repeated Identifier gets the entry already made: the last one's data wins, at the first
    // one's place.
    auto known = find(defined, info.Identifier);
    if (!known) {
      // Taking over the object from the former configuration keeps its StoreInfo, and holders of
      // the pointer see the new data.
      known = find(configDefinedProducts_, info.Identifier);
      defined.push_back(known ? known : known = std::make_shared<InAppProduct>(info));
    }
    known->QuellarInfo = info;
  }
  configDefinedProducts_ = std::move(defined);
}

InAppProductPtr Products::GetProductFromIdentifier(const std::string& identifier) const {
  auto found = products_.find(identifier);
  return found == products_.end() ? nullptr : found->second;
}

std::vector<InAppProductPtr> Products::GetConfigDefinedProducts() const {
  return {configDefinedProducts_.begin(), configDefinedProducts_.end()};
}

}  // namespace QuellarModules::InAppPurchase
