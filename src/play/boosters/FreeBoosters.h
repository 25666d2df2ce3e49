/*
 * Declares the free tokens, the giver that lends them for a lesson, and the parts that introduce a
 * newly unlocked booster. The giver works through the token interface and the inventory. The
 * unlock controller matches definitions to database entries, adds the gifts and fills a view from
 * the same entry. Both act only on progress events, so they have to be alive when progress
 * changes.
 */
#pragma once

#include "engine/canvas/Button.h"
#include "engine/canvas/Text.h"
#include "foundation/fibers/Fiber.h"
#include "play/boosters/BoosterModel.h"
#include "ui/views/CanvasViews.h"
#include "ui/views/ViewStack.h"

namespace QuellarModules::ViewFramework {
class IViewPresentation;
}

// Boosters that players are given: tokens before their first choice, and some of each new one.
namespace PlayFlow {

using QuellarModules::GameCore::MainProgression::IMainProgressionModel;
using QuellarModules::Inventory::IInventoryService;

// Holds no counts of its own: each answer is read from the inventory under the tagged id, so there
// is nothing to keep in step.
class BoosterFreeTokens final : public IBoosterFreeTokens {
 public:
  // Part of the id under which tokens are stored; with another tag, tokens already stored would no
  // longer be found.
  static constexpr const char* FREE_TAG = "_Free";
  BoosterFreeTokens(IInventoryService& inventory, const IBoosterDefinitions& definitions)
      : inventory_(inventory), definitions_(definitions) {}
  bool HasToken(const InventoryItem& boosterTypeId) const override { return Amount(boosterTypeId) > 0; }
  bool HasAnyOfType(Tokens type) const override;
  bool TrySpendToken(const InventoryItem& boosterTypeId, const std::string& analyticsTag) override;
  // Does not look for a definition, unlike TrySpendToken, so the caller has to pass a booster that
  // has one if the token is to be spent.
  void AddTokens(const InventoryItem& boosterTypeId, std::int32_t amount,
                 const std::string& analyticsTag) override;
  void AddTokensForAllOfType(Tokens type, std::int32_t amount, const std::string& analyticsTag) override;
  void RemoveAllTokensForType(Tokens type, const std::string& analyticsTag) override;

 private:
  std::int32_t Amount(const InventoryItem& boosterTypeId) const;
  IInventoryService& inventory_;
  const IBoosterDefinitions& definitions_;
};

// After how many levels players learn to choose boosters before a level.
class IPreGameBoostersTutorialProgressionRequiredGetter {
 public:
  virtual ~IPreGameBoostersTutorialProgressionRequiredGetter() = default;
  virtual std::int32_t Get() = 0;
};
class PreGameBoostersTutorialConditionSettings final {
 public:
  void fields(engine::Fields& f) { f("progressionRequired", progressionRequired); }
  // With 3, the lesson's tokens come at progress 3 and the boosters to keep at progress 4.
  std::int32_t progressionRequired = 3;
};

// Lends one of each for that lesson. One level later what is left of it is taken back, for some to keep.
class BoostersFreeTokenGiver final {
 public:
  // The references are kept and have to outlive the giver. The getter is used only during
  // construction.
  BoostersFreeTokenGiver(IBoosterFreeTokens& freeTokens, IMainProgressionModel& mainProgression,
                         IPreGameBoostersTutorialProgressionRequiredGetter& progressionRequired,
                         IInventoryService& inventory);

 private:
  void OnProgressChanged();
  IBoosterFreeTokens& freeTokens_;
  IMainProgressionModel& mainProgression_;
  IInventoryService& inventory_;
  // Read once in the constructor, so it stays the same for the life of the giver.
  std::int32_t progressionRequired_;
  // Declared last, so it is destroyed before the members that its callback uses.
  engine::ScopedToken progressChanged_;
};

// --- a new booster is introduced --------------------------------------------------------------------------

class IBoosterUnlockViewDatabaseEntry {
 public:
  virtual const InventoryItem& Id() const = 0;
  virtual std::int32_t AmountToGiveForFree() const = 0;
  virtual const std::string& Title() const = 0;
  virtual const std::string& Subtitle() const = 0;
  virtual const std::string& Body() const = 0;

 protected:
  // Protected and not virtual: an entry cannot be deleted through this interface, as the database
  // owns its entries by value.
  ~IBoosterUnlockViewDatabaseEntry() = default;
};
class BoosterUnlockViewDatabaseEntry final : public IBoosterUnlockViewDatabaseEntry {
 public:
  void fields(engine::Fields& f) {
    f("id", id), f("amountToGiveForFree", amountToGiveForFree);
    f("title", title), f("subtitle", subtitle), f("body", body);
  }
  const InventoryItem& Id() const override { return id; }
  std::int32_t AmountToGiveForFree() const override { return amountToGiveForFree; }
  const std::string& Title() const override { return title; }
  const std::string& Subtitle() const override { return subtitle; }
  const std::string& Body() const override { return body; }

  InventoryItem id;
  // An entry left at 0 still has its view shown, with 0 as the amount.
  std::int32_t amountToGiveForFree = 0;
  std::string title, subtitle, body;  // shown as they are
};
class IBoosterUnlockViewDatabase {
 public:
  virtual ~IBoosterUnlockViewDatabase() = default;
  virtual const IBoosterUnlockViewDatabaseEntry* GetEntryMatchingDefinition(
      const IBoosterDefinition& definition) const = 0;  // may be none
};
class BoosterUnlockViewDatabase final : public IBoosterUnlockViewDatabase {
 public:
  void fields(engine::Fields& f) { f("entries", entries); }
  const IBoosterUnlockViewDatabaseEntry* GetEntryMatchingDefinition(
      const IBoosterDefinition& definition) const override;
  // Lookups return pointers into this vector, so adding or removing entries while one is in use
  // could leave it dangling.
  std::vector<BoosterUnlockViewDatabaseEntry> entries;
};

// Inherits IView virtually, so a class that reaches IView by several paths still has a single one.
class IBoosterUnlockView : public virtual QuellarModules::ViewFramework::IView {
 public:
  virtual bool IsDone() const = 0;
  virtual void Initialize(const IBoosterUnlockViewDatabaseEntry& entry,
                          const engine::Asset<engine::Sprite>& boosterSprite) = 0;

 protected:
  // Views are not deleted through this interface; the controller closes them through the view
  // presentation.
  ~IBoosterUnlockView() = default;
};
// Both a component and a view: the labels, icon and button are bound through fields, and
// Initialize needs them all to be set.
class BoosterUnlockView final : public engine::Component, public IBoosterUnlockView {
 public:
  void fields(engine::Fields& f) override {
    f("titleLabel", titleLabel), f("subtitleLabel", subtitleLabel), f("bodyLabel", bodyLabel),
        f("amountLabel", amountLabel), f("boosterIcon", boosterIcon), f("button", button);
  }
  engine::Object* gameObject() const override { return object(); }
  bool IsDone() const override { return isDone_; }
  void Initialize(const IBoosterUnlockViewDatabaseEntry& entry,
                  const engine::Asset<engine::Sprite>& boosterSprite) override;

  engine::Ref<engine::Text> titleLabel, subtitleLabel, bodyLabel, amountLabel;
  engine::Ref<engine::Image> boosterIcon;
  engine::Ref<engine::Button> button;

 private:
  // Goes from false to true on the click and is not set back, so one view serves for one booster.
  bool isDone_ = false;
};

// Gives some of each booster that may be used from now on, and shows it once the home screen is there.
class BoosterUnlockViewController final {
 public:
  BoosterUnlockViewController(const IBoosterDefinitions& definitions, IMainProgressionModel& mainProgression,
                              IInventoryService& inventory,
                              QuellarModules::ViewFramework::IViewStack& viewStack,
                              QuellarModules::ViewFramework::IViewPresentation& viewPresentation,
                              const QuellarModules::CanvasViews::IInputController& inputController,
                              std::unique_ptr<IAssetModel> assets);

 private:
  void OnProgressChanged();
  // Takes the list by value, because the step outlives the OnProgressChanged call that built it.
  Step Introduce(BoosterDefinitionList unlocked);
  const IBoosterDefinitions& definitions_;
  IMainProgressionModel& mainProgression_;
  IInventoryService& inventory_;
  QuellarModules::ViewFramework::IViewStack& viewStack_;
  QuellarModules::ViewFramework::IViewPresentation& viewPresentation_;
  const QuellarModules::CanvasViews::IInputController& inputController_;
  // Has to stay above database_, which refers to what it supplies.
  std::unique_ptr<IAssetModel> assets_;
  const IBoosterUnlockViewDatabase& database_;
  // Runs Introduce. It is declared after the members that step uses and so is destroyed before
  // them.
  FiberRunner fibers_{FiberBucket::Update};
  engine::ScopedToken progressChanged_;
};

}  // namespace PlayFlow
