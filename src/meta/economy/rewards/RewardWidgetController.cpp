/*
 * Plays a reward inside a view that belongs to somebody else. Initialize has to come first: it
 * builds the widget, sets counters back to the amounts before the reward and prepares flights for
 * items that have an icon, a target and an effect. The open routines let the presents play and
 * then show the items, and may be left out. RunClaimFlow runs the prepared flights.
 */
#include "engine/core/Errors.h"
#include "foundation/fibers/FiberHelper.h"
#include "meta/economy/rewards/RewardWidgetController.h"

namespace QuellarModules::VisualRewards {

TYPE(RewardWidget)
TYPE(PivotScaler)

void RewardWidget::AnchorWidget(Place* anchor) {
  RectPlace* place = object()->rect();
  place->setParent(anchor);
  object()->setLayer(anchor->object()->layer(), true);
  place->setPosition({});
  place->setScale(1);
  place->setEuler({});
  place->stretch();
}

float PivotScaler::GetScale(engine::Vec2 source, engine::Vec2 destination) {
  // The smaller of the two ratios, so the content fits whole: a source of 100 x 200 and content of
  // 50 x 50 give 100 / 50 = 2, where 200 / 50 = 4 would be too wide.
  return source.y / source.x < destination.y / destination.x ? source.y / destination.y
                                                             : source.x / destination.x;
}
void PivotScaler::late() {
  const engine::Vec2 content = destRect->size();
  if (seen_ == sourceRect->version() && content.x == fitted_.x && content.y == fitted_.y) return;
  seen_ = sourceRect->version();
  fitted_ = content;
  // Empty content would divide by zero; the scale stays as it was until there is a size.
  if (content.x > 0 && content.y > 0) pivot->setScale(GetScale(sourceRect->size(), content));
}

// Runs one routine of every visual reward below a place, side by side.
static Step runRewards(Place* root, Step (IVisualReward::*routine)()) {
  std::vector<Step> steps;
  for (IVisualReward* reward : root->object()->getAllBelow<IVisualReward>())
    steps.push_back((reward->*routine)());
  return FiberHelper::RunParallel(std::move(steps));
}

RewardWidgetController::Target::Target(IRewardTransactionTarget* target)
    : target(target), id(target->GameItemId()), place(target->RectTransform()) {
  // A target may name no place; then it has to be a component, whose own rect is used.
  if (!place) place = dynamic_cast<engine::Component*>(target)->object()->rect();
}

RewardWidgetController::Target* RewardWidgetController::TargetFor(const ::GameItemId& id) {
  for (Target& target : transactionTargets_)
    if (target.id == id) return &target;
  return nullptr;
}

void RewardWidgetController::Initialize(Place* anchor, std::vector<IRewardTransactionTarget*> targets) {
  // A second call does nothing, even with other targets.
  if (widget_) return;
  transactionTargets_.assign(targets.begin(), targets.end());
  widget_ = assets_.CreateRewardWidget();
  widget_->AnchorWidget(anchor);
  root_ = widget_->Root()->object();
  for (const VisualRewardItem& item : reward_->Items)
    if (Target* target = TargetFor(item.ItemAmount.Id)) {
      if (auto* lifetime = dynamic_cast<IRewardTransactionTargetLifetime*>(target->target))
        lifetime->Started(item.StartAmount, item.EndAmount);
      // With 100 coins before and 250 won, the counter shows 100 for now; the flight gets 100 and
      // 350 as its values.
      target->target->SetAmount(item.StartAmount);
    }
  widget_->SetupVisualRewards(*reward_);
  CreateIcons();
  widget_->ItemAnchor()->object()->setActive(false);
}

// The last one flies first.
void RewardWidgetController::CreateIcons() {
  constexpr float between = 0.15f, piecesOfOneItem = 0.4f;
  // Three items that all have icons get delays of 0.3, 0.15 and 0.
  float delay = float(int(reward_->Items.size()) - 1) * between;
  for (const VisualRewardItem& item : reward_->Items) {
    RectPlace* icon = iconFactory_.TryCreateIcon(RewardIconContext::Collect, item.ItemAmount);
    if (!icon) continue;
    icon->setParent(widget_->ItemAnchor());
    icon->object()->setLayer(widget_->ItemAnchor()->object()->layer(), true);
    icon->setPosition({});
    icon->setScale(1);
    icon->setEuler({});
    Target* target = TargetFor(item.ItemAmount.Id);
    // The target with the empty id takes items that have no target of their own. Without that one
    // too, or without an effect, the icon stays at the anchor and no flight is made.
    if (!target) target = TargetFor(::GameItemId::Empty);
    if (auto* effect = target ? effects_.TryGetEffect(item.ItemAmount.Id) : nullptr) {
      GameItemTransactionData data;
      data.Delay = delay;
      data.Effect = effect;
      // The icon may be destroyed before its flight starts.
      data.EffectStarted = [icon = Ref<RectPlace>(icon)] {
        if (icon)
          for (Place* child : icon->children()) child->object()->setActive(false);
      };
      data.EffectEnded = [this, alive = std::weak_ptr(alive_), id = item.ItemAmount.Id] {
        // The flight data can outlive the controller, so alive_ is asked before this is used.
        if (!alive.expired()) RewardIconEffectEnded(id);
      };
      data.StartValue = item.StartAmount;
      data.EndValue = item.EndAmount;
      data.ItemId = item.ItemAmount.Id;
      auto* pictured = icon->object()->get<RewardIcon>();
      // A RewardIcon starts the flight from its item widget, other icons from their whole rect.
      data.SpawnLocation = pictured ? pictured->itemWidget->object()->rect() : icon;
      data.Target = target->target;
      data.TargetLocation = target->place;
      if (parentView_) data.ParentView = parentView_->gameObject();
      for (GameItemTransactionData& piece : data.Split(5, piecesOfOneItem))
        runnerData_->Effects.push_back(std::make_shared<GameItemTransactionData>(std::move(piece)));
    }
    delay -= between;
  }
}

void RewardWidgetController::CheckWidget() const {
  if (!widget_)
    throw engine::Error("No IRewardWidget was found. Call Initialize through the IRewardWidgetController.");
}
void RewardWidgetController::HidePackage() {
  if (root_) widget_->HideRewardPackage();
}
void RewardWidgetController::ShowItems() {
  if (root_) widget_->ItemAnchor()->object()->setActive(true);
}

Step RewardWidgetController::RunOpenFlow(IRewardStateReader* stateReader) {
  CheckWidget();
  co_yield runRewards(widget_->Root(), &IVisualReward::ReadyToOpen);
  while (root_ && stateReader->State() != RewardState::Open) co_yield nullptr;
  // The wait also ends when the widget is destroyed; RunOpen then returns without doing anything.
  co_yield RunOpen();
}
Step RewardWidgetController::RunOpen() {
  if (!root_) co_return;
  co_yield runRewards(widget_->Root(), &IVisualReward::Open);
  ShowItems();
}
Step RewardWidgetController::RunClaimFlow() {
  CheckWidget();
  // Needed when the reward was never opened, as the items are still hidden then.
  ShowItems();
  auto runner = runners_.CreateRunner();
  co_yield runner->Run(runnerData_);
  // The place is tested before the raw target pointer is used, because a target may have left the
  // screen during the flights.
  for (const VisualRewardItem& item : reward_->Items)
    if (Target* target = TargetFor(item.ItemAmount.Id); target && target->place)
      if (auto* lifetime = dynamic_cast<IRewardTransactionTargetLifetime*>(target->target)) lifetime->Ended();
}

}  // namespace QuellarModules::VisualRewards
