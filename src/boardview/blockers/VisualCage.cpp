/*
 * Plays one named animation on several skeletons at once when the piece is hit or a neighbour's
 * shake names it. Both events go through PlayAnimation, which shares one cooldown and one fiber
 * between them.
 */
#include "boardview/blockers/VisualCage.h"

#include "board/blockers/Cages.h"
#include "boardview/core/VisualPiece.h"
#include "foundation/fibers/FiberHelper.h"

namespace DunmereGameBoard::Visuals {

TYPE(VisualCage)

void VisualCage::OnInitialized() {
  Piece().WasHit.add(engine::UntilGone<Component>(this),
                     [this](const HitInfo&) { PlayAnimation(hitAnimationName); });
  if (auto* cages = Piece().Board().GetSystem<CageSystem>())
    cages->OnNeibourShake.add(Ref<Component>(this), [this](const BoardEngine::Piece* shaken) {
      if (shaken == &Piece()) PlayAnimation(nearbyPowerAnimation);
    });
}

void VisualCage::PlayAnimation(const std::string& animationName) {
  const auto now = static_cast<float>(engine::environment().sinceScene);
  // A request inside the cooldown is dropped, not queued: with 0.2, one that comes 0.1 seconds
  // after the last shown is lost.
  if (now - lastAnimationTime_ < cooldown) return;
  lastAnimationTime_ = now;
  std::vector<Step> steps;
  for (const auto& skeletal : skeletals) steps.push_back(PlayAnimation(skeletal, animationName, 0));
  fiber_.Start(FiberHelper::RunParallel(std::move(steps)));
  fiber_.Step();
}

// Takes its arguments by value because the coroutine outlives the call. A skeleton that can't play
// the name ends at once and doesn't hold up the others.
Step VisualCage::PlayAnimation(Ref<engine::SkeletalRenderer> skeletal, std::string animationName,
                               float startTime) {
  if (!skeletal || !skeletal->object()->activeInScene() || !skeletal->has(animationName)) co_return;
  auto entry = SkeletalAnimationExtensions::PlayAnimation(*skeletal, 0, animationName, false);
  entry->setTime(startTime);
  skeletal->update(0);
  while (!entry->complete()) co_yield nullptr;
}

}  // namespace DunmereGameBoard::Visuals
