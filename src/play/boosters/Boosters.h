#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "board/kernel/Coord.h"
#include "engine/core/Event.h"
#include "engine/render/Texture.h"
#include "engine/resources/Asset.h"
#include "engine/types/Fields.h"
#include "foundation/fibers/Step.h"
#include "meta/economy/inventory/Inventory.h"

namespace DunmereGameBoard {
class IBoosterLogic;
class IVisualLevelAttempt;
}  // namespace DunmereGameBoard

// Boosters as the player has them: owned, free, unlimited, unlocked.
namespace PlayFlow {

// A booster is known by the inventory item that counts it.
using ::InventoryItem;

// One booster as designers describe it.
struct BoosterMetaData {
  InventoryItem id;
  std::int32_t unlockAtLevelIndex = 0;  // the number of the first level in which it may be used, from 1
  bool preGame = false;                 // chosen before the level; else used during it
  engine::Asset<engine::Sprite> sprite, deactivedSprite;
  std::string name, inGameDescription;  // to be translated
  void fields(engine::Fields& f) {
    f("id", id), f("unlockAtLevelIndex", unlockAtLevelIndex), f("preGame", preGame);
    f("sprite", sprite), f("deactivedSprite", deactivedSprite);
    f("name", name), f("inGameDescription", inGameDescription);
  }
};

// One booster for this player. Nothing is kept: each answer is read from inventory and progression.
class IBoosterDefinition {
 public:
  virtual ~IBoosterDefinition() = default;
  virtual const BoosterMetaData& MetaData() const = 0;
  virtual std::int32_t GetAmountInInventory() const = 0;
  virtual bool HasFreeToken() const = 0;
  virtual bool TrySpendFreeToken(const std::string& analyticsTag) = 0;
  virtual bool HasUnlimited() const = 0;
  virtual bool IsUnlocked() const = 0;
};
using BoosterDefinitionList = std::vector<std::shared_ptr<IBoosterDefinition>>;

class IBoosterDefinitions {
 public:
  virtual ~IBoosterDefinitions() = default;
  virtual const BoosterDefinitionList& GetAll() const = 0;
};

class IBoosterModel {
 public:
  virtual ~IBoosterModel() = default;
  virtual const BoosterDefinitionList& Boosters() const = 0;  // as designers ordered them
  virtual std::shared_ptr<IBoosterDefinition> GetBoosterDefinition(
      const InventoryItem& boosterTypeId) const = 0;  // may be none
  virtual std::int32_t GetAmountInInventory(const InventoryItem& boosterTypeId) const = 0;
  virtual void ConsumeBooster(const InventoryItem& boosterTypeId, std::int32_t amount,
                              const std::string& analyticsTag) = 0;
};

// --- boosters in a level ----------------------------------------------------------------------------------

// Learns whether the booster that the player was asked to place was set off.
class IBoosterResultHandler {
 public:
  virtual ~IBoosterResultHandler() = default;
  virtual void BoosterTriggered() = 0;
  virtual void BoosterCancelled() = 0;
};

// Lets the player place boosters on the board of the attempt's present stage.
class IBoosterUtility {
 public:
  virtual ~IBoosterUtility() = default;
  virtual std::vector<std::string> AllBoosterTypes() const = 0;
  virtual std::vector<std::string> AllBoosterNames() const = 0;
  engine::Event<> BoosterAvailabilityChanged;
  engine::Event<const std::string&, BoardEngine::Coord> OnBoosterUsed;  // (id, where)
  virtual Step TryPlaceAndRunBooster(std::string boosterId, IBoosterResultHandler* handler) = 0;
  virtual const DunmereGameBoard::IBoosterLogic* TryGetBooster(std::string_view type) const = 0;
  virtual std::vector<BoardEngine::Coord> GetValidLocations(
      const DunmereGameBoard::IBoosterLogic& boosterLogic) const = 0;
  virtual bool IsBoosterAllowed(std::string_view boosterId) const = 0;
  virtual bool IsBoosterFree(std::string_view boosterId) const = 0;
  virtual bool IsBoosterLocked(std::string_view boosterId) const = 0;
  virtual void TriggerBoosterFlowStarted() = 0;
  virtual void InjectBoosterDefinitions(const BoosterDefinitionList& boosterDefinitions) = 0;
};

// Drops the boosters that were chosen before the level onto the board, and pays for them.
class IPreGameBoostersApplier {
 public:
  virtual ~IPreGameBoostersApplier() = default;
  virtual Step Run(IBoosterUtility* boosterUtility) = 0;
};

// The row of boosters in the pop-up before a level.
class PreGameBoosterButton;
class IPreGameBoostersView {
 public:
  virtual const std::vector<PreGameBoosterButton*>& Buttons() const = 0;
  engine::Event<const std::shared_ptr<IBoosterDefinition>&> ButtonClicked;
  virtual void CreateButtonsForDefinitions(const BoosterDefinitionList& definitions) = 0;

 protected:
  ~IPreGameBoostersView() = default;
};
class IPreGameBoostersViewController {
 public:
  virtual ~IPreGameBoostersViewController() = default;
  virtual void Initialize() = 0;
};
class IPreGameBoostersViewControllerFactory {
 public:
  virtual ~IPreGameBoostersViewControllerFactory() = default;
  virtual std::shared_ptr<IPreGameBoostersViewController> Create(IPreGameBoostersView* view) = 0;
};

// The panel of boosters beside the board.
class IInGameBoosterPanelComponent;
class IIngameBoosterController {
 public:
  virtual ~IIngameBoosterController() = default;
  virtual void Initialize() = 0;
  // Puts back a booster that waits for its place. False while the player buys some: he may finish.
  virtual bool TryEnd() = 0;
  virtual void CleanUp() = 0;
};
class IIngameBoosterControllerFactory {
 public:
  virtual ~IIngameBoosterControllerFactory() = default;
  virtual std::shared_ptr<IIngameBoosterController> Create(
      DunmereGameBoard::IVisualLevelAttempt* visualLevelAttempt,
      IInGameBoosterPanelComponent* inGameBoosterPanel) = 0;
};

}  // namespace PlayFlow

using PlayFlow::IBoosterDefinition;
using PlayFlow::IBoosterModel;
using PlayFlow::IBoosterUtility;
