#include "engine/animation/SkeletalRenderer.h"
#include "foundation/assets/AssetModel.h"
#include "foundation/composition/Producer.h"
#include "foundation/fibers/FiberHelper.h"
#include "meta/economy/rewards/VisualRewards.h"

// Packages that look like presents.
namespace QuellarModules::RewardsPresents {

using engine::RectPlace;
using VisualRewards::IRewardIconFactory;
using VisualRewards::RewardIconContext;

TYPE(PresentsRewardPackage, JsonId{"PresentsRewardPackage"})

class PresentVisuals final : public engine::Component, public VisualRewards::IVisualReward {
 public:
  void fields(Fields& f) override {
    f("skeletonGraphic", skeletonGraphic), f("appearAnimation", appearAnimation),
        f("jumpAnimation", jumpAnimation), f("openAnimation", openAnimation), f("openDuration", openDuration);
  }
  void SetStyle(PresentStyle style) {
    skeletonGraphic->setSkin(style == PresentStyle::Default ? "Default" : std::to_string(int(style)));
  }
  Step ReadyToOpen() override {
    skeletonGraphic->set(0, appearAnimation, false);
    skeletonGraphic->queue(0, jumpAnimation, true);
    co_return;
  }
  Step Open() override {
    skeletonGraphic->set(0, openAnimation, false);
    co_yield FiberHelper::Wait(openDuration);
  }

 private:
  engine::Ref<engine::SkeletalGraphic> skeletonGraphic;
  std::string appearAnimation, jumpAnimation, openAnimation;
  float openDuration = 0;
};
TYPE(PresentVisuals)

class RewardPackageIconProvider final : public VisualRewards::IRewardPackageIconProvider {
 public:
  explicit RewardPackageIconProvider(IRewardIconFactory& icons) : rewardIconFactory(icons) {}
  const std::type_info& RewardPackageType() const override { return typeid(PresentsRewardPackage); }
  RectPlace* CreateIcon(const RewardPackage& rewardPackage) override {
    const auto& items = rewardPackage.GameItemsPackage->Items;
    if (items.size() == 1 && items.front().Id.Domain() == "Inventory")
      if (RectPlace* icon = rewardIconFactory.TryCreateIcon(RewardIconContext::Default, items.front()))
        return icon;
    auto* present = AssetModels::Create<PresentVisuals>("RewardsPresents/Present");
    present->SetStyle(static_cast<const PresentsRewardPackage&>(rewardPackage).Style);
    return present->object()->rect();
  }

 private:
  IRewardIconFactory& rewardIconFactory;
};

struct RewardsPresentsSystem {
  static RewardsPresentsSystem Build(VisualRewards::IRewardPackageIconProviderRegistry* registry,
                                     IRewardIconFactory* rewardIconFactory) {
    registry->Register(std::make_shared<RewardPackageIconProvider>(*rewardIconFactory));
    return {};
  }
};
BUILDER(RewardsPresentsSystem)

}  // namespace QuellarModules::RewardsPresents
