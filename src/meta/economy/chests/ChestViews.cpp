/*
 * Builds the track of levels that leads to a chest, moves its progress, and swaps the chests on
 * screen. A chest's rewards become a row of bars joined by dots; from then on a progress number
 * decides how far frame() fills each bar and which picture LookOf() picks for each dot.
 * RefreshChest() has to come before RefreshProgression(), since it leaves the new dots without
 * pictures. A replaced chest that can fade is let go by its instantiator and destroys itself in
 * ChestPivotAligner::late().
 */
#include "meta/economy/chests/ChestViews.h"

#include <algorithm>

#include "engine/animation/SkeletalRenderer.h"
#include "engine/canvas/Canvas.h"
#include "engine/core/Environment.h"
#include "engine/render/SpriteRenderer.h"
#include "foundation/fibers/FiberAnimation.h"

namespace Dunmere::Chests {

using engine::attributes::method;
using engine::attributes::needs;

// The three types that need a LifecycleBroadcaster are those whose interfaces the lifecycle
// handlers in ChestsSystem.cpp take. The names given to method() are strings and do not follow a
// rename in C++.
TYPE(ChestProgressionProgressBar)
TYPE(RewardDotDatabase)
TYPE(RewardDotLevelNumber)
TYPE(ChestProgressionWidget, needs<LifecycleBroadcaster>())
TYPE(VisualChest, needs<LifecycleBroadcaster>())
TYPE(VisualChestDatabase)
TYPE(VisualChestInstantiator, needs<LifecycleBroadcaster>())
TYPE(ChestPivotAligner)
TYPE(ChestPlayParticleEffect, method("PlayParticleEffect", &ChestPlayParticleEffect::PlayParticleEffect))
TYPE(ChestKeyRewardView, method("ContinueClicked", &ChestKeyRewardView::ContinueClicked))

const RewardDotInfo* RewardDotDatabase::TryGetRewardDot(const std::string& id) const {
  auto found = std::ranges::find(rewardDots, id, &RewardDotInfo::id);
  return found == rewardDots.end() ? nullptr : &*found;
}

// --- the track -------------------------------------------------------------------------------------------

static void fill(Object* dot, RectPlace* parent) {
  RectPlace* place = dot->rect();
  place->setParent(parent);
  place->setPosition({});
  dot->setLayer(parent->object()->layer(), true);
  place->setScale(1);
  place->stretch();
}

void ChestProgressionWidget::frame() {
  // Each frame adds delta / 0.2, so a group is back from 0 after 0.2 seconds. While the chest is
  // opened it stays at the 0 that RefreshProgression() gave it.
  for (const Ref<engine::CanvasGroup>& group : fadingGroups)
    if (group && !opening_)
      group->setAlpha(std::min(1.f, group->alpha() + engine::environment().delta / 0.2f));
  for (const ProgressBar& bar : progressBars_) {
    if (!bar.Bar) continue;
    // With levels 10 to 15 a progress of 12 fills 0.4 of the bar; 9 is clamped to 0 and 20 to 1.
    // Equal ends would divide by zero.
    const auto levels = float(bar.EndLevel - bar.StartLevel);
    bar.Bar->SetProgress(
        levels == 0 ? 0 : std::clamp((currentProgress_ - float(bar.StartLevel)) / levels, 0.f, 1.f));
  }
}

// Dots have to be added in the order of their levels: LookOf() asks the one before whether it has
// been passed.
void ChestProgressionWidget::AddDot(RectPlace* parent, const ChestReward& reward) {
  auto dot = std::make_shared<RewardDot>();
  dot->Parent = parent;
  dot->Reward = reward;
  if (!rewardDots_.empty()) dot->PrevRewardDot = rewardDots_.back();
  rewardDots_.push_back(std::move(dot));
}

void ChestProgressionWidget::RefreshChest(const Chest* chest, const Chest* previousChest) {
  for (const ProgressBar& bar : progressBars_)
    if (bar.Bar) engine::destroy(bar.Bar->object());
  progressBars_.clear();
  // A null look only destroys the picture. This must come before the clear, as the dots hold the
  // references to their pictures.
  for (const Dot& dot : rewardDots_) Show(*dot, nullptr);
  rewardDots_.clear();
  object()->setActive(chest);  // the last one leaves no empty track
  if (!chest) return;
  std::int32_t start = chest->StartLevel;
  // Each bar starts where the one before ended: from level 10, rewards at 15 and 20 give the bars
  // 10 to 15 and 15 to 20.
  for (const ChestReward& reward : chest->Rewards) {
    ChestProgressionProgressBar* bar = assetModel_->CreateSubProgressBar();
    bar->object()->setLayer(object()->layer(), true);
    bar->object()->place()->setParent(anchor.get());
    bar->object()->place()->setScale(1);
    // This dot goes in first, so that its picture can fly from the start of the track to the first
    // reward.
    if (progressBars_.empty() && previousChest && !previousChest->Rewards.empty())
      AddDot(bar->startRewardDotPivot.get(), previousChest->Rewards.back());
    AddDot(bar->endRewardDotPivot.get(), reward);
    progressBars_.push_back({bar, start, reward.LevelNumber});
    start = reward.LevelNumber;
  }
}

void ChestProgressionWidget::RefreshProgression(const Chest*, std::int32_t progress,
                                                bool isOpeningLastReward) {
  currentProgress_ = float(progress);
  opening_ = isOpeningLastReward;
  for (const Ref<engine::CanvasGroup>& group : fadingGroups)
    if (group && opening_) group->setAlpha(0);
  for (const Ref<Object>& pivot : hideablePivots)
    if (pivot) pivot->setActive(!isOpeningLastReward);
  for (const Dot& dot : rewardDots_) UpdateProgress(*dot, float(progress));
}

// Only a last reward with a dot before it uses the key looks. With rewards at 15 and 20, the one
// at 20 shows Key() at progress 15, dotWithKey from 16 to 20 and Completed() from 21. A kind that
// the database does not know has no look of its own, which gives null.
Object* ChestProgressionWidget::LookOf(const RewardDot& dot, float progress) const {
  const IRewardDotDatabase& looks = *assetModel_->GetRewardDotDatabase();
  if (progress > float(dot.Reward.LevelNumber)) return looks.Completed();
  const RewardDotInfo* own = looks.TryGetRewardDot(dot.Reward.IconType);
  if (!dot.PrevRewardDot || !dot.Reward.IsLastReward) return own ? own->dot.get() : nullptr;
  if (progress > float(dot.PrevRewardDot->Reward.LevelNumber)) return own ? own->dotWithKey.get() : nullptr;
  return looks.Key();
}

void ChestProgressionWidget::Show(RewardDot& dot, Object* look) {
  // The old picture goes first in any case, so a dot never holds two; a null look or a lost parent
  // leaves it with none.
  if (dot.Instance) engine::destroy(dot.Instance.get());
  dot.Instance = nullptr;
  if (!look || !dot.Parent) return;
  dot.Instance = engine::instantiate(look);
  fill(dot.Instance.get(), dot.Parent.get());
}

void ChestProgressionWidget::UpdateProgress(RewardDot& dot, float progress) {
  Show(dot, LookOf(dot, progress));
  if (!dot.Instance) return;
  if (auto* number = dot.Instance->getBelow<IRewardDotLevelNumber>(true))
    number->SetLevelNumber(dot.Reward.LevelNumber);
}

// The picture of a reward that was just paid flies on to the next dot of its kind.
Step ChestProgressionWidget::FlyOn(Ref<ChestProgressionWidget> self, Dot dot, Dot next, float from,
                                   float to) {
  const auto level = float(dot->Reward.LevelNumber);
  // From 15 to 16 the dot at 15 flies, as 15 <= 15 < 16; one at 16 waits for the next move.
  const bool flies = dot->Reward.IconType == next->Reward.IconType && from <= level && level < to;
  if (!dot->Instance || !flies) co_return;
  // Drawn once more as it was before the move: by now the dot may show Completed(), and the copy
  // must be of the reward itself.
  self->UpdateProgress(*dot, from);
  if (!dot->Instance) co_return;
  Ref<Object> copy(engine::instantiate(dot->Instance.get()));
  // Bound to the end of the fiber, so the copy also goes when the flight is terminated midway.
  co_yield Fiber::OnExit{[copy] {
    if (copy) engine::destroy(copy.get());
  }};
  if (auto* canvas = copy->get<engine::Canvas>()) canvas->order = 2;
  if (auto* number = copy->getBelow<IRewardDotLevelNumber>(true)) number->Hide();
  self->UpdateProgress(*dot, to);
  fill(copy.get(), dot->Parent.get());
  if (!next->Reward.IsLastReward) self->Show(*next, self->assetModel_->GetRewardDotDatabase()->Empty());
  co_yield FiberAnimation::Animate(self->moveDotDuration, [self, copy, dot, next](float t) {
    if (!self || !copy || !dot->Parent || !next->Parent) return;
    const engine::Vec3 a = dot->Parent->worldPosition(), b = next->Parent->worldPosition();
    // The vertical curve comes on top of the straight way: halfway between heights 2 and 4, a
    // curve value of 1 puts the copy at 4.
    const float way = self->moveDotHorizontalCurve.evaluate(t);
    copy->place()->setWorldPosition(engine::Vec3{
        a.x + (b.x - a.x) * way, a.y + (b.y - a.y) * way + self->moveDotVerticalCurve.evaluate(t), a.z});
  });
  if (self && !next->Reward.IsLastReward) self->UpdateProgress(*next, to);
}

Step ChestProgressionWidget::AnimateFromToProgress(float fromProgress, float toProgress) {
  const Ref<ChestProgressionWidget> self(this);
  std::vector<std::shared_ptr<Fiber>> flights;
  for (std::size_t i = 1; i < rewardDots_.size(); ++i) {
    flights.push_back(Fiber::Create(FlyOn(self, rewardDots_[i - 1], rewardDots_[i], fromProgress, toProgress),
                                    FiberBucket::Manual));
    // The first step is taken before the bars move, so pairs with nothing to fly are finished
    // early.
    flights.back()->Step();
  }
  co_yield Fiber::OnExit{[flights] {
    for (const auto& flight : flights) Fiber::TerminateIfAble(flight);
  }};
  // Changing currentProgress_ is enough, as frame() draws the bars from it: from 15 to 16 a curve
  // value of 0.5 gives 15.5.
  co_yield FiberAnimation::Animate(0, moveProgressCurve, [self, fromProgress, toProgress](float value) {
    if (self) self->currentProgress_ = fromProgress + (toProgress - fromProgress) * value;
  });
  // The flights are stepped only here, so each waits for the one before it to end.
  for (const auto& flight : flights)
    while (self && flight->Step()) co_yield nullptr;
}

// --- the chest -------------------------------------------------------------------------------------------

const VisualChestInfo* VisualChestDatabase::TryGetChestInfo(const std::string& id) const {
  auto found = std::ranges::find(chests, id, &VisualChestInfo::id);
  return found == chests.end() ? nullptr : &*found;
}

void VisualChestInstantiator::CreateChest(Object* prefab) {
  auto* leaving = instance_ ? instance_->get<ChestPivotAligner>() : nullptr;
  // Fading takes both components: the aligner does it, and the chest must know to ignore
  // FallDown(). Without either, the old one is removed at once.
  if (auto* chest = leaving ? instance_->get<VisualChest>() : nullptr) {
    chest->leaves = true;
    leaving->Leave();
  } else
    RemoveChest();
  instance_ = engine::instantiate(prefab);
  if (auto* aligner = instance_->get<ChestPivotAligner>()) {
    aligner->targetTransform = object()->place();
    // Aligned right away, so that it need not wait for its own late() to leave the place the
    // prefab gave it.
    aligner->late();
  }
}

void ChestPivotAligner::late() {
  // left_ runs from 1 to 0 in 0.2 seconds. If the target is gone there is nothing left to follow,
  // and the chest ends at once.
  if (leaves_ && (!targetTransform || (left_ -= engine::environment().delta / 0.2f) <= 0))
    return engine::destroy(object());
  // It grows light again meanwhile. The clip sets the dark around an open chest anew each frame.
  if (leaves_)
    for (auto* dark : object()->getAllBelow<engine::SpriteRenderer>(true)) dark->color.a *= left_;
  if (!targetTransform) return;
  object()->place()->setWorldPosition(targetTransform->worldPosition());
  object()->place()->setWorldRotation(targetTransform->worldRotation());
  // Views get their layer only when they are shown.
  if (const int layer = targetTransform->object()->layer(); object()->layer() != layer)
    object()->setLayer(layer, true);
  // It fades with what it stands among, and is seen where that is. The place of the last one goes before it.
  const bool isSeen = leaves_ ? alpha_ > 0 : targetTransform->object()->activeInScene();
  // A leaving chest with left_ at 0.5 below groups of 0.8 and 1 gets 0.4. One that was unseen when
  // it began to leave stays unseen.
  float alpha = isSeen ? left_ : 0;
  for (auto* group : targetTransform->object()->getAllAbove<engine::CanvasGroup>()) alpha *= group->alpha();
  // exchange() stores the new alpha and returns the old one, so the figures are visited only after
  // a change.
  if (std::exchange(alpha_, alpha) == alpha) return;
  for (auto* figure : object()->getAllBelow<engine::SkeletalRenderer>(true)) figure->color.a = alpha;
}

}  // namespace Dunmere::Chests
