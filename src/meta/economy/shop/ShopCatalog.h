/*
 * Describes items for sale and the interfaces that find them by identifier or by category. The
 * Identifier of a CatalogItem ties the parts together: IShopCatalog finds the item in
 * ShopCatalogConfig with it, and IShopCatalogMetadata the asset with its texts and image name. The
 * fields methods give each stored member the name under which it is kept.
 */
#pragma once

#include "foundation/assets/MetaData.h"
#include "meta/economy/shop/Purchase.h"

// What the game sells outside the shop: each item by a fixed name, its content and price from the
// configuration.
namespace QuellarModules::ShopCatalog {

struct CatalogItem {
  std::string Identifier, Category;
  std::shared_ptr<Purchasing::Purchase> Purchase;
  void fields(Fields& f) { f("Identifier", Identifier), f("Category", Category), f("Purchase", Purchase); }
};
struct ShopCatalogConfig {
  std::vector<CatalogItem> CatalogItems;
  void fields(Fields& f) { f("CatalogItems", CatalogItems); }
};

// A string with a type of its own. It converts both ways without a cast, so a constant such as
// ExtraLives can become one, and one can be passed where GetCatalogItem expects a string.
class CatalogItemIdentifier {
 public:
  static constexpr const char* ExtraLives = "ShopItemExtraLives";
  CatalogItemIdentifier() = default;
  CatalogItemIdentifier(std::string id) : value_(std::move(id)) {}
  // Copies the text, so the pointer must not be null but need not outlive the call.
  CatalogItemIdentifier(const char* id) : value_(id) {}
  operator std::string() const { return value_; }
  const std::string& ToString() const { return value_; }
  friend bool operator==(const CatalogItemIdentifier&, const CatalogItemIdentifier&) = default;
  void fields(Fields& f) { f("value", value_); }

 private:
  std::string value_;
};

// An asset for each item, named after it.
class CatalogItemMetaData final {
 public:
  static constexpr const char* META_ASSET_FOLDER = "Assets/[CatalogItems]/Resources/CatalogItemMetaData";
  void fields(Fields& f) {
    f("title", title_), f("description", description_), f("imageSpriteName", imageSpriteName_);
  }
  std::string Title() const;
  std::string Description() const;
  // Stays empty when no description was written, whereas Description() puts a substitute in its
  // place.
  const std::string& DescriptionRaw() const { return description_; }
  const std::string& ImageSpriteName() const { return imageSpriteName_; }

 private:
  std::string title_, description_, imageSpriteName_;
};

class IShopCatalog {
 public:
  virtual ~IShopCatalog() = default;
  virtual std::optional<CatalogItem> GetCatalogItem(const std::string& identifier) const = 0;  // the first
  virtual std::vector<CatalogItem> GetCatalogItemWithCategory(const std::string& category) const = 0;
};
class IShopCatalogMetadata {
 public:
  virtual ~IShopCatalogMetadata() = default;
  virtual const CatalogItemMetaData* GetMetaDataForShopItem(const CatalogItem& catalogItem) const = 0;
};

}  // namespace QuellarModules::ShopCatalog

using QuellarModules::ShopCatalog::CatalogItem;
using QuellarModules::ShopCatalog::CatalogItemIdentifier;
using QuellarModules::ShopCatalog::IShopCatalog;
