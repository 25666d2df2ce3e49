/*
 * Translates the device tier into the board's own enum, so that board code need not depend on the
 * tier service.
 */
#include "boardview/core/PerformanceTier.h"
#include "diagnostics/tiers/DeviceTier.h"
#include "foundation/composition/Producer.h"

namespace Dunmere::GameBoardTieredPerformance {

using DunmereGameBoard::PerformanceTier;
using QuellarModules::TieredPerformance::IDeviceTier;

// The device's tier in the words of the board's presentation.
class GameBoardTieredPerformanceProvider final : public DunmereGameBoard::IPerformanceTierProvider {
 public:
  explicit GameBoardTieredPerformanceProvider(IDeviceTier& deviceTier) : deviceTier_(deviceTier) {}
  // Although const, the first call may set off the device tier's search, its analytics report and
  // TierChanged.
  PerformanceTier GetTier() const override {
    using enum QuellarModules::TieredPerformance::Tier::TierType;
    const auto tier = deviceTier_.GetTier().CurrentTier;
    // Anything other than High or Normal, None included, becomes Low.
    return tier == High     ? PerformanceTier::High
           : tier == Normal ? PerformanceTier::Normal
                            : PerformanceTier::Low;
  }

 private:
  IDeviceTier& deviceTier_;
};

struct GameBoardTieredPerformanceSystem {
  std::unique_ptr<GameBoardTieredPerformanceProvider> performanceTierProvider;
  static GameBoardTieredPerformanceSystem Build(IDeviceTier* deviceTier) {
    // The pointer must not be null, and its target must outlive the provider, which keeps only a
    // reference.
    return {std::make_unique<GameBoardTieredPerformanceProvider>(*deviceTier)};
  }
};
BUILDER(GameBoardTieredPerformanceSystem)

}  // namespace Dunmere::GameBoardTieredPerformance
