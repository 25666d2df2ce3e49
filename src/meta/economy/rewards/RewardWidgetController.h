/*
 * Takes one visual reward from its widget to the flying items. Initialize takes in the targets
 * once, with their ids and places, and the later steps look items up in that list. It also
 * collects the flights in runnerData_, which RunClaimFlow hands to a runner.
 */
#pragma once

#include "meta/economy/rewards/VisualRewards.h"

namespace QuellarModules::VisualRewards {

// One reward inside somebody's view. Targets may leave the screen before it ends.
class RewardWidgetController final : public IRewardWidgetController {
 public:
  RewardWidgetController(IAssetModel& assets, IRewardIconFactory& iconFactory,
                         TransactionEffects::ITransactionEffectRunnerFactory& runners,
                         const IRewardTransactionEffectDatabase& effects,
                         std::shared_ptr<VisualReward> reward, IView* parentView)
      : assets_(assets),
        iconFactory_(iconFactory),
        runners_(runners),
        effects_(effects),
        reward_(std::move(reward)),
        parentView_(parentView) {}
  void Initialize(Place* anchor, std::vector<IRewardTransactionTarget*> targets) override;
  void HidePackage() override;
  void ShowItems() override;
  Step RunOpenFlow(IRewardStateReader* stateReader) override;
  Step RunOpen() override;
  Step RunClaimFlow() override;

 private:
  struct Target {
    Target(IRewardTransactionTarget* target);
    IRewardTransactionTarget* target;
    ::GameItemId id;
    // Tested in place of the raw pointer, which cannot tell that its object is gone.
    Ref<RectPlace> place;
  };
  // The result points into transactionTargets_, which Initialize fills once and which is not
  // resized after that.
  Target* TargetFor(const ::GameItemId& id);  // the first; null for none
  void CreateIcons();
  void CheckWidget() const;

  IAssetModel& assets_;
  IRewardIconFactory& iconFactory_;
  TransactionEffects::ITransactionEffectRunnerFactory& runners_;
  const IRewardTransactionEffectDatabase& effects_;
  std::shared_ptr<VisualReward> reward_;
  IView* parentView_;
  std::vector<Target> transactionTargets_;
  // Tells that Initialize has run; whether the widget still exists is told by root_.
  IRewardWidget* widget_ = nullptr;
  Ref<Object> root_;
  std::shared_ptr<TransactionEffects::TransactionEffectRunnerData> runnerData_ =
      std::make_shared<TransactionEffects::TransactionEffectRunnerData>();
  // Its content means nothing; callbacks hold it weakly and find it expired once the controller is
  // gone.
  std::shared_ptr<char> alive_ = std::make_shared<char>();
};

}  // namespace QuellarModules::VisualRewards
