/*
 * Declares the data, interfaces and classes through which the game asks about boosters. Metadata
 * is loaded as an asset and turned once into a list of definitions, which the model shares with
 * its callers. A definition keeps no counts: each question goes on to the model, the tokens or a
 * service, so answers follow the current state. The references between these classes own nothing,
 * so whoever builds them must keep them all alive together.
 */
#pragma once

#include "play/boosters/Boosters.h"

namespace QuellarModules::Inventory {
// Declaring the names is enough here, since this header only uses these services by reference.
class IInventoryService;
class IUnlimitedItemsService;
}  // namespace QuellarModules::Inventory
namespace QuellarModules::GameCore::MainProgression {
class IMainProgressionModel;
}

// Which boosters there are, and what the player has of them. All of it is counted in the inventory, under
// items that are named after the booster.
namespace PlayFlow {

class BoosterOverlayDatabase;
class IBoosterUnlockView;
class IBoosterUnlockViewDatabase;

class BoostersMetaData final {
 public:
  void fields(engine::Fields& f) { f("metaData", metaData); }
  // Returns a reference to the loaded asset, not a copy.
  static const BoostersMetaData& Load();
  const BoosterMetaData* Get(const InventoryItem& id) const;  // the first of that id, or none
  const std::vector<BoosterMetaData>& GetAll() const { return metaData; }

  // Get hands out pointers into this list, so adding or removing entries can leave them dangling.
  std::vector<BoosterMetaData> metaData;
};

// Puts asset loading behind an interface, so that code which needs these assets can be given
// another source for them.
class IAssetModel {
 public:
  virtual ~IAssetModel() = default;
  virtual BoosterOverlayDatabase* GetBoosterOverlayDatabase() = 0;
  virtual BoostersMetaData* GetBoostersMetaData() = 0;
  virtual IBoosterUnlockViewDatabase* GetBoosterUnlockViewDatabase() = 0;
  virtual IBoosterUnlockView* CreateBoosterUnlockView() = 0;
};
class AssetModel final : public IAssetModel {
 public:
  BoosterOverlayDatabase* GetBoosterOverlayDatabase() override;
  BoostersMetaData* GetBoostersMetaData() override;
  IBoosterUnlockViewDatabase* GetBoosterUnlockViewDatabase() override;
  IBoosterUnlockView* CreateBoosterUnlockView() override;
};

// The power piece that a booster puts on the board, by id; empty for those that put none.
namespace BoosterMapping {
// The result points at string literals and so stays valid after boosterId is gone.
std::string_view GetPowerPieceId(std::string_view boosterId);
}

// What changes of the inventory are reported as.
namespace BoosterAnalyticsTags {
// Callers pass these as the analyticsTag when they change an amount; inline lets every source file
// that includes the header share one definition.
inline constexpr const char *BoosterPurchase = "boosterPurchase", *PreGameBooster = "preGameBooster",
                            *InGameBooster = "inGameBooster", *FreeBoosters = "freeBoosters";
}

// The numbers are written out, so adding a kind need not shift the existing values.
enum class Tokens : std::int32_t { PreGame = 0, InGame = 1 };
// A token lets the player use a booster once without spending one.
class IBoosterFreeTokens {
 public:
  virtual ~IBoosterFreeTokens() = default;
  virtual bool HasToken(const InventoryItem& boosterTypeId) const = 0;
  virtual bool HasAnyOfType(Tokens type) const = 0;
  virtual bool TrySpendToken(const InventoryItem& boosterTypeId, const std::string& analyticsTag) = 0;
  virtual void AddTokens(const InventoryItem& boosterTypeId, std::int32_t amount,
                         const std::string& analyticsTag) = 0;
  virtual void AddTokensForAllOfType(Tokens type, std::int32_t amount, const std::string& analyticsTag) = 0;
  virtual void RemoveAllTokensForType(Tokens type, const std::string& analyticsTag) = 0;
};

// Joins one booster's metadata with live questions about it. It is final and holds references, so
// it can be copied but not assigned.
class BoosterDefinition final : public IBoosterDefinition {
 public:
  BoosterDefinition(const BoosterMetaData& metaData, const IBoosterModel& model,
                    IBoosterFreeTokens& freeTokens,
                    const QuellarModules::Inventory::IUnlimitedItemsService& unlimitedItems,
                    const QuellarModules::GameCore::MainProgression::IMainProgressionModel& mainProgression)
      : metaData_(metaData),
        model_(model),
        freeTokens_(freeTokens),
        unlimitedItems_(unlimitedItems),
        mainProgression_(mainProgression) {}
  const BoosterMetaData& MetaData() const override { return metaData_; }
  // Asks through the model each time, so a booster spent a moment ago is already missing from the
  // count.
  std::int32_t GetAmountInInventory() const override { return model_.GetAmountInInventory(metaData_.id); }
  bool HasFreeToken() const override { return freeTokens_.HasToken(metaData_.id); }
  bool TrySpendFreeToken(const std::string& analyticsTag) override {
    return freeTokens_.TrySpendToken(metaData_.id, analyticsTag);
  }
  bool HasUnlimited() const override;
  bool IsUnlocked() const override;

 private:
  // A copy, so the reference from MetaData stays good for as long as the definition lives,
  // whatever happens to the loaded list.
  BoosterMetaData metaData_;
  // The model finds this definition through the list and the definition counts through the model;
  // neither side owns the other.
  const IBoosterModel& model_;
  IBoosterFreeTokens& freeTokens_;
  const QuellarModules::Inventory::IUnlimitedItemsService& unlimitedItems_;
  const QuellarModules::GameCore::MainProgression::IMainProgressionModel& mainProgression_;
};

class BoosterDefinitions final : public IBoosterDefinitions {
 public:
  // Once; later calls change nothing.
  void Initialize(const BoostersMetaData& metaData, const IBoosterModel& model,
                  IBoosterFreeTokens& freeTokens,
                  const QuellarModules::Inventory::IUnlimitedItemsService& unlimitedItems,
                  const QuellarModules::GameCore::MainProgression::IMainProgressionModel& mainProgression);
  // Empty until Initialize has run. The caller gets the list itself, not a snapshot.
  const BoosterDefinitionList& GetAll() const override { return definitions_; }

 private:
  // Elements are shared pointers, so a caller may keep one definition without holding on to the
  // list.
  BoosterDefinitionList definitions_;
};

// Keeps no state of its own: boosters come from the definitions and amounts from the inventory.
class BoosterModel final : public IBoosterModel {
 public:
  BoosterModel(QuellarModules::Inventory::IInventoryService& inventory,
               const IBoosterDefinitions& definitions)
      : inventory_(inventory), definitions_(definitions) {}
  const BoosterDefinitionList& Boosters() const override { return definitions_.GetAll(); }
  std::shared_ptr<IBoosterDefinition> GetBoosterDefinition(const InventoryItem& boosterTypeId) const override;
  std::int32_t GetAmountInInventory(const InventoryItem& boosterTypeId) const override;
  void ConsumeBooster(const InventoryItem& boosterTypeId, std::int32_t amount,
                      const std::string& analyticsTag) override;

 private:
  QuellarModules::Inventory::IInventoryService& inventory_;
  // May still be empty when the model is constructed, because it is read only when a question is
  // asked.
  const IBoosterDefinitions& definitions_;
};

}  // namespace PlayFlow
