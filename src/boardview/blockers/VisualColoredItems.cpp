/*
 * Gives each coloured item of a piece a skeleton slot and follows the piece's state from then on.
 * Setup pairs slots with colours in colorSkeletonAnimations_, and the later steps work on that
 * list: it is hidden while a curtain hangs, shown when the curtain goes, and shortened as items
 * are removed. When the piece itself goes, an effect takes its place.
 */
#include "boardview/blockers/VisualColoredItems.h"

#include <fmt/format.h>

#include <algorithm>

#include "boardview/pieces/InFront.h"

namespace DunmereGameBoard {

TYPE(VisualColoredItems)

using namespace SkeletalAnimationExtensions;

void VisualColoredItems::OnInitialized() {
  auto& state = *Piece().States.GetState<State>();
  // Must come first, since SetupInitialState shows or hides the list that this fills.
  SetupColorSkeletonAnimations(state);
  SetupInitialState(state);
  HideUnnecessarySkeletonAnimations(state);
  const engine::UntilGone<Component> self(this);  // the last item goes with the piece
  state.CurtainRemoved.add(self, [this, &state] { OnCurtainRemoved(state); });
  state.ColoredItemRemoved.add(self, [this](MatchColors color) { OnColoredItemRemoved(color); });
  Piece().Removed.add(self, [this] { SpawnDestroyEffect(); });
}

void VisualColoredItems::SetupColorSkeletonAnimations(const State& state) {
  // Item i goes to slot i. With 3 items and 2 slots the third is logged and not shown.
  for (std::size_t i = 0; i < state.Items.size(); ++i) {
    const ColorSkeletalInfo* info = GetMatchingColorSkeletalInfo(state.Items[i]);
    if (!info || i >= skeletonAnimations.size()) {
      engine::logError(fmt::format("'{}' can't show its item {}", Piece().Definition().id, i));
      // This slot never enters the list and isn't past the items either, so no later step would
      // hide it.
      if (i < skeletonAnimations.size()) skeletonAnimations[i]->object()->setActive(false);
      continue;
    }
    colorSkeletonAnimations_.push_back({skeletonAnimations[i], info});
    skeletonAnimations[i]->setData(info->DataAsset);
    PlayAnimation(*skeletonAnimations[i], 0, info->IdleAnimation, true);
  }
}

const VisualColoredItems::ColorSkeletalInfo* VisualColoredItems::GetMatchingColorSkeletalInfo(
    MatchColors color) const {
  auto found = std::ranges::find(colorSkeletalInfos, color, &ColorSkeletalInfo::Color);
  return found == colorSkeletalInfos.end() ? nullptr : &*found;
}

void VisualColoredItems::SetupInitialState(const State& state) {
  curtainSkeleton->object()->setActive(state.HasCurtain);
  if (state.HasCurtain) SetCurtainIdleAnimationAtRandomTime();
  SetPresentColoredItemsActive(!state.HasCurtain);
}

void VisualColoredItems::SetCurtainIdleAnimationAtRandomTime() {
  auto entry = curtainSkeleton->set(0, curtainIdleAnimation, true);
  // Starts somewhere within the loop, so that curtains side by side don't sway in step.
  ProgressAnimationBySeconds(*curtainSkeleton, engine::environment().random.range(0.0f, entry->duration()));
}

void VisualColoredItems::SetPresentColoredItemsActive(bool active) {
  for (const auto& item : colorSkeletonAnimations_) item.SkeletonAnimation->object()->setActive(active);
}

void VisualColoredItems::HideUnnecessarySkeletonAnimations(const State& state) {
  for (std::size_t i = state.Items.size(); i < skeletonAnimations.size(); ++i)
    skeletonAnimations[i]->object()->setActive(false);
}

void VisualColoredItems::OnCurtainRemoved(const State& state) {
  AnimateCurtainOut();
  SetPresentColoredItemsActive(true);
  PlayAppearAnimationOnPresentColoredItems(state);
}

void VisualColoredItems::AnimateCurtainOut() {
  PlayAnimation(*curtainSkeleton, 0, curtainOutAnimation, false, true);
}

void VisualColoredItems::PlayAppearAnimationOnPresentColoredItems(const State& state) {
  for (const auto& item : colorSkeletonAnimations_) {
    // An item that is still listed but already gone from the state doesn't appear.
    if (std::ranges::find(state.Items, item.Info->Color) == state.Items.end()) continue;
    PlayAnimation(*item.SkeletonAnimation, 0, item.Info->AppearAnimation, false);
    AddAnimationInQueue(*item.SkeletonAnimation, 0, item.Info->IdleAnimation, true);
  }
}

// The first entry of the colour is hit and then dropped from the list, so a second item of that
// colour is found next time. For red, red, blue the first red removed is slot 0, the next slot 1.
// The object stays active, which lets the hit animation be seen.
void VisualColoredItems::OnColoredItemRemoved(MatchColors color) {
  auto item = std::ranges::find(colorSkeletonAnimations_, color,
                                [](const ColorSkeletonAnimation& shown) { return shown.Info->Color; });
  if (item == colorSkeletonAnimations_.end()) return;
  PlayAnimation(*item->SkeletonAnimation, 0, item->Info->HitAnimation, false);
  colorSkeletonAnimations_.erase(item);
}

void VisualColoredItems::SpawnDestroyEffect() {
  VisualBoard().Pool().SpawnEffectInstance(
      destroyEffect.get(), InFront(place()->position() + destroyEffectPivot->position()), object()->layer());
}

}  // namespace DunmereGameBoard
