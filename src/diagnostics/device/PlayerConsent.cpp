/*
 * Collects the questions a player must answer and puts them one at a time, highest priority first.
 * The builder gives one registry to both halves of the system, so what modules add through the
 * interface is what the presenter shows.
 */
#include "diagnostics/device/PlayerConsent.h"

#include <algorithm>
#include <vector>

#include "foundation/boot/GameStart.h"
#include "foundation/composition/Producer.h"
#include "foundation/fibers/Fiber.h"

namespace {

class PlayerConsentRegistry final : public IPlayerConsentRegistry {
 public:
  void AddConsent(std::shared_ptr<IPlayerConsent> playerConsent) override {
    consents_.push_back(std::move(playerConsent));
    // Sorted anew after each addition; equal priorities keep the order in which they came. Adding
    // 5, 10 and 5 gives 10, the first 5, the second 5. Each entry is dereferenced here, so none
    // may be null.
    std::ranges::stable_sort(consents_, std::greater(), [](const auto& c) { return c->GetPriority(); });
  }
  const std::vector<std::shared_ptr<IPlayerConsent>>& GetConsents() const { return consents_; }

 private:
  std::vector<std::shared_ptr<IPlayerConsent>> consents_;
};

// One question after the other; whether one is needed is asked when its turn comes.
class PlayerConsentsPresenter final : public Dunmere::IPlayerConsentsPresenter {
 public:
  explicit PlayerConsentsPresenter(std::shared_ptr<PlayerConsentRegistry> registry)
      : registry_(std::move(registry)) {}
  Step Show() override {
    // A copy, because an addition during a wait could move the registry's vector under the loop.
    const auto consents = registry_->GetConsents();  // one that comes meanwhile waits for the next start
    for (const auto& consent : consents)
      if (consent->ShouldShow()) co_yield consent->Show();
  }

 private:
  std::shared_ptr<PlayerConsentRegistry> registry_;
};

}  // namespace

struct PlayerConsentSystem {
  std::shared_ptr<IPlayerConsentRegistry> playerConsentRegistry;
  std::unique_ptr<Dunmere::IPlayerConsentsPresenter> playerConsentsPresenter;
};
struct PlayerConsentSystemBuilder {
  static PlayerConsentSystem Build() {
    auto registry = std::make_shared<PlayerConsentRegistry>();
    return {registry, std::make_unique<PlayerConsentsPresenter>(registry)};
  }
};
BUILDER(PlayerConsentSystemBuilder)
