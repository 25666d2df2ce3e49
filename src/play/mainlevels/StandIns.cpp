#include "foundation/composition/Producer.h"
#include "play/boosters/Boosters.h"

// What the main levels ask of modules that don't exist yet. Each class leaves when its module comes: a
// builder is preferred to them as soon as it stands.
namespace Dunmere::StandIns {

namespace {

// --- boosters: the player has none ------------------------------------------------------------------------

class NoBoosters final : public PlayFlow::IBoosterModel,
                         public PlayFlow::IPreGameBoostersViewControllerFactory {
 public:
  const PlayFlow::BoosterDefinitionList& Boosters() const override { return none_; }
  std::shared_ptr<IBoosterDefinition> GetBoosterDefinition(const PlayFlow::InventoryItem&) const override {
    return nullptr;
  }
  std::int32_t GetAmountInInventory(const PlayFlow::InventoryItem&) const override { return 0; }
  void ConsumeBooster(const PlayFlow::InventoryItem&, std::int32_t, const std::string&) override {}
  std::shared_ptr<PlayFlow::IPreGameBoostersViewController> Create(PlayFlow::IPreGameBoostersView*) override {
    class NoChoice final : public PlayFlow::IPreGameBoostersViewController {
      void Initialize() override {}
    };
    return std::make_shared<NoChoice>();
  }

 private:
  PlayFlow::BoosterDefinitionList none_;
};
SERVICE(NoBoosters)

}  // namespace
}  // namespace Dunmere::StandIns
