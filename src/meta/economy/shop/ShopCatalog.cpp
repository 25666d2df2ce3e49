/*
 * Finds catalogue items in the configuration, and their titles, descriptions and images in assets.
 * ShopCatalog asks its getter again on every call instead of keeping items, and
 * ShopCatalogMetadata looks an asset up by the item's identifier. The two do not know each other;
 * the builder creates both.
 */
#include "meta/economy/shop/ShopCatalog.h"

#include <algorithm>

#include "engine/types/Types.h"
#include "foundation/composition/Producer.h"
#include "foundation/configuration/Configuration.h"

namespace QuellarModules::ShopCatalog {

TYPE(ShopCatalogConfig, Configuration::ConfigProvider{"ShopCatalogConfig"})
TYPE(CatalogItemMetaData)

std::string CatalogItemMetaData::Title() const {
  return title_.empty() ? engine::resources::nameOf(this) : title_;
}
std::string CatalogItemMetaData::Description() const {
  // Title() may itself be a fallback: an asset named Lives with neither text gives "Description of
  // Lives".
  return description_.empty() ? "Description of " + Title() : description_;
}

class ShopCatalog final : public IShopCatalog {
 public:
  explicit ShopCatalog(Configuration::IConfigGetter<ShopCatalogConfig> getter) : shopConfigGetter_(getter) {}
  std::optional<CatalogItem> GetCatalogItem(const std::string& identifier) const override {
    auto config = shopConfigGetter_.Get();
    auto found = std::ranges::find(config->CatalogItems, identifier, &CatalogItem::Identifier);
    // The item is copied, but its Purchase pointer still leads to the object that the
    // configuration holds, so changing it would change the configuration too.
    return found == config->CatalogItems.end() ? std::nullopt : std::optional(*found);
  }
  std::vector<CatalogItem> GetCatalogItemWithCategory(const std::string& category) const override {
    // Filtering works on a copy, as erasing in place would strip the configuration. The order is
    // kept, and an unknown category gives an empty list.
    std::vector<CatalogItem> items = shopConfigGetter_.Get()->CatalogItems;
    std::erase_if(items, [&](const CatalogItem& item) { return item.Category != category; });
    return items;
  }

 private:
  Configuration::IConfigGetter<ShopCatalogConfig> shopConfigGetter_;
};

class ShopCatalogMetadata final : public ManagerWithMetaData<CatalogItemMetaData>,
                                  public IShopCatalogMetadata {
 public:
  ShopCatalogMetadata() : ManagerWithMetaData(CatalogItemMetaData::META_ASSET_FOLDER) {}
  const CatalogItemMetaData* GetMetaDataForShopItem(const CatalogItem& catalogItem) const override {
    return GetMetaData(catalogItem.Identifier);
  }
};

struct ShopCatalogSystem {
  std::unique_ptr<IShopCatalog> shopCatalog;
  std::unique_ptr<IShopCatalogMetadata> shopCatalogMetadata;
};
struct ShopCatalogSystemBuilder {
  static ShopCatalogSystem Build(Configuration::IConfigurationGetterFactory* configurationGetterFactory) {
    return {std::make_unique<ShopCatalog>(configurationGetterFactory->GetConfiguration<ShopCatalogConfig>()),
            std::make_unique<ShopCatalogMetadata>()};
  }
};
BUILDER(ShopCatalogSystemBuilder)

}  // namespace QuellarModules::ShopCatalog
