/*
 * Shows a crate that opens under hits and loses the items inside it. OnInitialized fills it with
 * hidden items; after that AnimateChangeOfHitPoints drives the rest. It removes the collected
 * items, picks the crate animations for the hit points left, shows the remaining items once the
 * back side is visible, and spawns the effects for the lost lid and the destroyed crate. The items
 * live in instantiatedItems_, which only shrinks after the start.
 */
#include "boardview/blockers/VisualMegaBlocker.h"

#include <algorithm>

#include "board/blockers/MegaBlocker.h"
#include "board/kernel/Health.h"
#include "boardview/pieces/InFront.h"

namespace DunmereGameBoard {

TYPE(VisualMegaBlocker)

void VisualMegaBlocker::OnInitialized() {
  maxItemAmount_ = Piece().GetComponent<MegaBlocker>()->maxItemAmount;
  // With 12 hit points and at most 9 items this asks for 9; with 5 hit points, for 5. CreateItems
  // also stops when the positions run out.
  CreateItems(std::min(Piece().States.GetState<HealthState>()->hitPoints, maxItemAmount_));
  SetVisibilityOfAllItems(false);
}

void VisualMegaBlocker::CreateItems(std::int32_t itemsToCreate) {
  for (std::size_t i = 0; i < itemPositions.size() && static_cast<std::int32_t>(i) < itemsToCreate; ++i) {
    auto* item = engine::instantiate(frontSkeletonAnimation, place());
    item->place()->setWorldPosition(itemPositions[i]->worldPosition());
    item->place()->setScale(item->place()->scale() * scaleMultiplier);
    PlayItemAnimation(*item);
    instantiatedItems_.emplace_back(item);
  }
}

void VisualMegaBlocker::PlayItemAnimation(engine::SkeletalRenderer& item) {
  const auto kind = engine::environment().random.range(0, static_cast<std::int32_t>(itemAnimations.size()));
  SkeletalAnimationExtensions::PlayAnimation(item, 0, itemAnimations.at(static_cast<std::size_t>(kind)),
                                             false);
}

void VisualMegaBlocker::SetVisibilityOfAllItems(bool visible) {
  for (const auto& item : instantiatedItems_) item->object()->setActive(visible);
}

void VisualMegaBlocker::AnimateChangeOfHitPoints(std::int32_t previousHitPoints,
                                                 std::int32_t currentHitPoints, std::int32_t itemsCollected) {
  // Goes first, so that only the items left are shown and shaken below.
  DestroyItems(itemsCollected);
  bool isInsideOfCrateVisible = false;
  AnimateCrateShake(currentHitPoints, isInsideOfCrateVisible);
  if (isInsideOfCrateVisible) AnimateItemsShaking();
  // Holds for the one change that crosses the limit: with a limit of 9, going from 10 to 9 does,
  // but 9 to 8 does not.
  if (maxItemAmount_ < previousHitPoints && maxItemAmount_ >= currentHitPoints)
    SpawnEffect(lidDestructionEffect, crateEffectsSpawnPosition->worldPosition());
  if (currentHitPoints <= 0) SpawnEffect(crateDestructionEffect, crateEffectsSpawnPosition->worldPosition());
}

void VisualMegaBlocker::DestroyItems(std::int32_t amount) {
  for (; amount > 0 && !instantiatedItems_.empty(); --amount) {
    auto item = instantiatedItems_.begin() +
                engine::environment().random.range(0, static_cast<std::int32_t>(instantiatedItems_.size()));
    // The effect needs the item's position, so it comes before the destruction; the erase comes
    // last because it invalidates `item`.
    SpawnEffect(itemDestructionEffect, (*item)->place()->worldPosition() + effectOffset);
    engine::destroy((*item)->object());
    instantiatedItems_.erase(item);
  }
}

void VisualMegaBlocker::AnimateCrateShake(std::int32_t currentHitPoints, bool& isInsideOfCrateVisible) {
  const HitAnimationData* data = FindRelevantHitAnimationData(currentHitPoints);
  // Without matching data the crate keeps its look and the caller's flag stays false, so the items
  // do not shake either.
  if (!data) return;
  auto show = [](engine::SkeletalRenderer& side, const std::string& animation) {
    const bool visible = animation.find_first_not_of(' ') != std::string::npos;
    side.object()->setActive(visible);
    if (visible) SkeletalAnimationExtensions::PlayAnimation(side, 0, animation, false);
    return visible;
  };
  show(*frontSkeletonAnimation, data->frontHitAnimation);
  isInsideOfCrateVisible = show(*backSkeletonAnimation, data->backHitAnimation);
}

void VisualMegaBlocker::AnimateItemsShaking() {
  SetVisibilityOfAllItems(true);
  for (const auto& item : instantiatedItems_) PlayItemAnimation(*item);
}

const VisualMegaBlocker::HitAnimationData* VisualMegaBlocker::FindRelevantHitAnimationData(
    std::int32_t currentHitPoints) const {
  auto found = std::ranges::find_if(hitAnimationDatas, [&](const HitAnimationData& data) {
    return data.hitPointRange.Contains(currentHitPoints);
  });
  return found == hitAnimationDatas.end() ? nullptr : &*found;
}

void VisualMegaBlocker::SpawnEffect(const Asset<BoardEffect>& effect, Vec3 worldPosition) {
  Vec3 at = place()->parent()->pointFromWorld(worldPosition);
  // The depth is worked out in the parent's space and replaces the z that came with the world
  // position.
  at.z = VisualBoard().GetDepth(at, BoardLayers::Main);
  VisualBoard().Pool().SpawnEffectInstance(effect.get(), InFront(at), object()->layer());  // of the crate
}

}  // namespace DunmereGameBoard
