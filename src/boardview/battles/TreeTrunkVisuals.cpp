/*
 * Shows the damage of a trunk and passes each change of its hit points along the row. Neighbours
 * are found by grid position when the trunk starts and again when a piece joins the battle
 * targets; which of them exist decides the animation set. A change of hit points spawns effects at
 * the struck trunk, then restarts the animation there and in the trunks on both sides, each by its
 * own health.
 */
#include "boardview/battles/TreeTrunkVisuals.h"

#include <algorithm>

#include "board/blockers/CappedHealth.h"
#include "boardview/battles/BattleTargetReactions.h"

namespace DunmereGameBoard {

TYPE(TreeTrunkVisuals)

void TreeTrunkVisuals::OnInitialized() {
  battleTargetSystem_ = Piece().Board().GetSystem<BattleTargetSystem>();
  battleTargetState_ = Piece().States.GetState<BattleTargetState>();
  if (auto* health = Piece().States.GetState<CappedHealthState>())
    health->HitPointsChanged.add(engine::UntilGone<Component>(this),
                                 [this](std::int32_t, std::int32_t current) { OnHitPointsChanged(current); });
  environmentCamera_ = VisualMarinescapeSystem::EnvironmentCameraOf(VisualBoard());
  JoinRow();
  if (battleTargetSystem_)
    battleTargetSystem_->PieceAdded.add(Ref<Component>(this), [this](BoardEngine::Piece*) { JoinRow(); });
}

// The trunks of a later stage come one by one.
void TreeTrunkVisuals::JoinRow() {
  // Only a side that is still empty is searched, so repeated calls are cheap and keep the
  // neighbours already found.
  if (!leftNeighbor_) leftNeighbor_ = FindNeighbor(Coord::Left);
  if (!rightNeighbor_) rightNeighbor_ = FindNeighbor(Coord::Right);
  const TreeTrunkHitAnimationData* data = &GetRelevantHitAnimationData();
  // Compares addresses: the same set means the same role in the row, and the running animation
  // goes on. The first call gets past this, as no set is chosen yet.
  if (data == hitAnimationData_) return;
  const Vec3 before = hitAnimationData_ ? hitAnimationData_->offset : Vec3{};
  hitAnimationData_ = data;
  Place* figure = skeletonAnimation->place();
  // Takes back the old set's offset before adding the new one. Going from an offset of 1 to one of
  // 3 moves the figure by 2, and offsets don't pile up.
  figure->setPosition(figure->position() - before + data->offset);
  UpdateHitAnimation();
}

const Piece* TreeTrunkVisuals::FindNeighbor(Coord offset) const {
  if (!battleTargetSystem_ || !battleTargetState_) return nullptr;
  const Coord wanted = Coord(battleTargetState_->X, battleTargetState_->Y) + offset;
  for (const auto* piece : battleTargetSystem_->BattleTargetPieces()) {
    const auto* state = piece->States.GetState<BattleTargetState>();
    if (state && Coord(state->X, state->Y) == wanted) return piece;
  }
  return nullptr;
}

const TreeTrunkVisuals::TreeTrunkHitAnimationData& TreeTrunkVisuals::GetRelevantHitAnimationData() const {
  // The left side is asked first, so a trunk without any neighbours uses the left set.
  if (!leftNeighbor_) return leftHitAnimationData;
  return rightNeighbor_ ? middleHitAnimationData : rightHitAnimationData;
}

std::int32_t TreeTrunkVisuals::GetIndexOfAnimationToUse(std::int32_t currentHitPoints,
                                                        std::int32_t maxHitPoints) const {
  const auto last = static_cast<std::int32_t>(hitAnimationData_->hitAnimations.size()) - 1;
  // The last animation is kept for full health. An empty list gives 0 here, which the size check
  // in UpdateHitAnimation then turns down.
  if (currentHitPoints == maxHitPoints || last <= 0) return std::max(0, last);
  // With 4 animations and a maximum of 30, a band is 10 wide: 29 gives index 2, 10 gives 1 and 9
  // gives 0. Only the full 30 gives 3.
  const float band = static_cast<float>(maxHitPoints) / static_cast<float>(last);
  return static_cast<std::int32_t>(static_cast<float>(currentHitPoints) / band);
}

void TreeTrunkVisuals::UpdateHitAnimation() {
  const auto* health = Piece().States.GetState<CappedHealthState>();
  const auto* cap = Piece().GetComponent<CappedHealth>();
  // A trunk without hit points keeps its current animation, but PlayAndPropagate still goes on to
  // its neighbours.
  if (!health || !cap || health->HitPoints <= 0 || cap->hitPoints <= 0) return;
  // Hit points above the cap count as full, which keeps the index within the range the bands
  // allow.
  const auto index = static_cast<std::size_t>(
      GetIndexOfAnimationToUse(std::min(health->HitPoints, cap->hitPoints), cap->hitPoints));
  if (index >= hitAnimationData_->hitAnimations.size() || index >= hitAnimationData_->idleAnimations.size())
    return;
  using namespace SkeletalAnimationExtensions;
  PlayAnimation(*skeletonAnimation, 0, hitAnimationData_->hitAnimations[index], false);
  AddAnimationInQueue(*skeletonAnimation, 0, hitAnimationData_->idleAnimations[index], true);
}

void TreeTrunkVisuals::OnHitPointsChanged(std::int32_t currentHitPoints) {
  if (currentHitPoints < 1) {
    SpawnEffect(deathEffect, deathEffectOffset);
  } else {
    SpawnEffect(hitEffect, hitEffectOffset);
    if (ShouldSpawnBubblesEffect()) SpawnEffect(bubblesEffect, bubblesEffectOffset);
  }
  // No source, so the hit leaves in both directions.
  PlayAndPropagate(nullptr);
}

bool TreeTrunkVisuals::ShouldSpawnBubblesEffect() const {
  return engine::environment().random.value() <= bubblesSpawnEffectProbability;
}

void TreeTrunkVisuals::PlayAndPropagate(const BoardEngine::Piece* sourcePiece) {
  UpdateHitAnimation();
  PropagateHitToNeighbor(leftNeighbor_, sourcePiece);
  PropagateHitToNeighbor(rightNeighbor_, sourcePiece);
}
void TreeTrunkVisuals::PropagateHitToNeighbor(const BoardEngine::Piece* targetPiece,
                                              const BoardEngine::Piece* sourcePiece) {
  // Never goes back to where the hit came from, or two neighbours would call each other without
  // end. From the middle of three, it reaches each outer trunk once and stops there.
  if (!targetPiece || targetPiece == sourcePiece) return;
  const auto* visual = VisualBoard().GetVisualPiece(targetPiece);
  if (auto* trunk = visual ? visual->object()->get<TreeTrunkVisuals>() : nullptr)
    trunk->PlayAndPropagate(&Piece());
}

// Effects live on the board, the trunk in the scene behind it: they meet at the same point of the screen.
void TreeTrunkVisuals::SpawnEffect(const Asset<BoardEffect>& effect, Vec3 offset) {
  // Only x and y of this point are used; the depth comes from the board, so that the effect is
  // sorted among its pieces.
  const Vec3 at = VisualBoard().BoardRoot()->pointFromWorld(
      BattleTargetVisuals::OnBoard(VisualBoard(), environmentCamera_.get(), place()->worldPosition()));
  VisualBoard().Pool().SpawnEffectInstance(effect.get(),
                                           Vec3{at.xy(), VisualBoard().GetDepth(at, 4)} + offset,
                                           VisualBoard().BoardRoot()->object()->layer());
}

}  // namespace DunmereGameBoard
