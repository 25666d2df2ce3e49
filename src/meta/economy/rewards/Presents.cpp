/*
 * Turns a PresentsRewardPackage into something to look at. The provider, registered by Build,
 * answers with the item's own icon if the package holds a single inventory item that has one, and
 * otherwise with a present whose skin follows the package's style. That present then plays its
 * animations when it is told to get ready and to open.
 */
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
    f("skeletonGraphic", skeletonGraphic_), f("appearAnimation", appearAnimation_),
        f("jumpAnimation", jumpAnimation_), f("openAnimation", openAnimation_),
        f("openDuration", openDuration_);
  }
  void SetStyle(PresentStyle style) {
    // Other styles use skins named by their number: a style of 2 picks the skin "2".
    skeletonGraphic_->setSkin(style == PresentStyle::Default ? "Default" : std::to_string(int(style)));
  }
  // Jumping is queued behind appearing on the same track, and the step ends without waiting for
  // either.
  Step ReadyToOpen() override {
    skeletonGraphic_->set(0, appearAnimation_, false);
    skeletonGraphic_->queue(0, jumpAnimation_, true);
    co_return;
  }
  Step Open() override {
    skeletonGraphic_->set(0, openAnimation_, false);
    // The time is a field of its own, not read from the animation, so a new openAnimation_ may
    // need a new openDuration_.
    co_yield FiberHelper::Wait(openDuration_);
  }

 private:
  engine::Ref<engine::SkeletalGraphic> skeletonGraphic_;
  std::string appearAnimation_, jumpAnimation_, openAnimation_;
  float openDuration_ = 0;
};
TYPE(PresentVisuals)

class RewardPackageIconProvider final : public VisualRewards::IRewardPackageIconProvider {
 public:
  explicit RewardPackageIconProvider(IRewardIconFactory& icons) : rewardIconFactory_(icons) {}
  const std::type_info& RewardPackageType() const override { return typeid(PresentsRewardPackage); }
  RectPlace* CreateIcon(const RewardPackage& rewardPackage) override {
    const auto& items = rewardPackage.GameItemsPackage->Items;
    // 250 coins alone show the coin's icon; coins with a booster, or one item without an icon,
    // fall through to the present.
    if (items.size() == 1 && items.front().Id.Domain() == "Inventory")
      if (RectPlace* icon = rewardIconFactory_.TryCreateIcon(RewardIconContext::Default, items.front()))
        return icon;
    auto* present = AssetModels::Create<PresentVisuals>("RewardsPresents/Present");
    // The cast is unchecked and relies on getting packages of the type named by RewardPackageType.
    present->SetStyle(static_cast<const PresentsRewardPackage&>(rewardPackage).Style);
    return present->object()->rect();
  }

 private:
  IRewardIconFactory& rewardIconFactory_;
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
