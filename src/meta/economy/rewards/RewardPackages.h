/*
 * Declares the two lifecycle handlers for package widgets. The first answers a change of package
 * with a new picture, which it keeps track of until the next change or teardown. The second gives
 * each content widget a controller of its own and watches for touches on one shared fiber.
 */
#pragma once

#include "meta/economy/rewards/VisualRewards.h"

namespace QuellarModules::VisualRewards {

// Puts the picture of its package into every package widget.
class RewardPackageWidgetController final : public ComponentLifecycleHandler<IRewardPackageWidget> {
 public:
  explicit RewardPackageWidgetController(IRewardPackageIconFactory& factory)
      : ComponentLifecycleHandler(InitializationTiming::Creation), packageIconFactory_(factory) {}
  void InitializeComponent(IRewardPackageWidget* widget) override;
  void TeardownComponent(IRewardPackageWidget* widget) override { Clear(widget); }

 private:
  void Refresh(IRewardPackageWidget* widget);
  void Clear(IRewardPackageWidget* widget);
  IRewardPackageIconFactory& packageIconFactory_;
  // Has an entry for a widget that was given an icon; widgets without one are absent.
  std::map<IRewardPackageWidget*, Ref<Object>> instantiated_;
};

class RewardPackageContentWidgetController;
// Opens the lists of packages, and closes them with the next touch anywhere.
class RewardPackageContentWidgetHandler final : public ComponentLifecycleHandler<RewardPackageContentWidget> {
 public:
  RewardPackageContentWidgetHandler(IAssetModel& assetModel, IRewardIconFactory& rewardIconFactory);
  // Defined in the .cpp, where the controller is a complete type, as unique_ptr needs it to
  // destroy one.
  ~RewardPackageContentWidgetHandler() override;
  void InitializeComponent(RewardPackageContentWidget* widget) override;
  void TeardownComponent(RewardPackageContentWidget* widget) override;

 private:
  Step DetectTouchDown();
  std::map<RewardPackageContentWidget*, std::unique_ptr<RewardPackageContentWidgetController>> controllers_;
  IAssetModel& assetModel_;
  IRewardIconFactory& rewardIconFactory_;
  std::shared_ptr<Fiber> touchDownDetectorFiber_ = Fiber::Create();
};

}  // namespace QuellarModules::VisualRewards
