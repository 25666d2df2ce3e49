/*
 * Ties a board's booster events to what is seen. A started booster is looked up by the type of its
 * logic, and its effect is spawned from the pool. A deadly hit on a piece that was blown away only
 * prepares its visual with a velocity and gravity; the fall begins when DoDestroy is called, and
 * runs on a fiber. OnGameBoardChange has to come first, since it sets the pointers that both
 * handlers use.
 */
#include "boardview/powers/VisualBoosterSystem.h"

#include "board/kernel/Health.h"
#include "boardview/goals/VisualCollectGoalsSystem.h"

namespace DunmereGameBoard {

TYPE(VisualBoosterSystem)
TYPE(BoosterPieceFallOffBoardAnimation)

void VisualBoosterSystem::OnGameBoardChange(GameBoard& newGameBoard, VisualBoard& newVisualBoard) {
  visualBoard_ = &newVisualBoard;
  settings_ = &SettingsOf<BoosterSettings>(newGameBoard);
  goalsTracker_ = newGameBoard.GetSystem<IGoalsTracker>();
  collectGoalsSystem_ = newVisualBoard.object()->get<VisualCollectGoalsSystem>();
  // Rebuilt for each board; empty entries in the list are skipped.
  visualBoosters_.clear();
  for (const auto& effect : boosterEffects)
    if (effect) visualBoosters_[effect->BoosterType()] = effect.get();
  hit_ = newGameBoard.Attacking()->PieceHit.add(Ref<Component>(this),
                                                [this](const HitInfo& hit) { PieceHit(hit); });
  started_ = newGameBoard.GetSystem<BoosterSystem>()->BoosterStarted.add(
      Ref<Component>(this),
      [this](const IBoosterLogic& booster, Coord target, const std::shared_ptr<IBoosterStateData>& state) {
        BoosterStarted(booster, target, state);
      });
}

void VisualBoosterSystem::BoosterStarted(const IBoosterLogic& booster, Coord target,
                                         const std::shared_ptr<IBoosterStateData>& stateData) {
  // The typeid of a reference gives the type of the actual object, so only an exact match is
  // found: an effect for a base class does not serve a class derived from it.
  auto effect = visualBoosters_.find(typeid(booster));
  if (effect == visualBoosters_.end())
    return engine::logWarning("TODO: Create booster VFX for " + std::string(booster.Name()));
  const Coord at = effect->second->GetEffectSpawnPos(target, *visualBoard_);
  // VisualBooster unpacks these parameters by position and exact type: logic, visual board, state
  // data. Keep both ends in step.
  visualBoard_->Pool().SpawnEffectInstance(effect->second, Vec3{at.ToVector2()} + visualBoard_->PieceOffset(),
                                           object()->layer(), {&booster, visualBoard_, stateData});
}

void VisualBoosterSystem::PieceHit(const HitInfo& hit) {
  const auto* blown = hit.piece->States.GetState<BoosterFallOffBoardState>();
  // Without a health state nothing falls. With 3 hit points, a hit of 3 leaves 0 and goes on,
  // while a hit of 2 leaves 1 and returns.
  const auto* health = blown ? hit.piece->States.GetStateImplementing<IHealthState>() : nullptr;
  // Told before the piece itself reacts: this hit still counts.
  if (!health || health->GetHitPoints() - hit.damage > 0) return;
  if (goalsTracker_->HasActiveGoal(hit.piece) && collectGoalsSystem_ &&
      collectGoalsSystem_->HasAnimatingGoalPiece(hit.piece))
    return;  // it flies to the panel
  VisualPiece* visual = visualBoard_->GetVisualPiece(hit.piece);
  if (!visual) return;
  auto* fall = visual->object()->get<BoosterPieceFallOffBoardAnimation>();
  // One component per visual: a further hit only gives it new values.
  if (!fall) fall = visual->object()->add<BoosterPieceFallOffBoardAnimation>();
  fall->Gravity = settings_->BlownPieceGravity;
  fall->Velocity = Vec3{blown->Velocity, 0};
}

void BoosterPieceFallOffBoardAnimation::DoDestroy() {
  animationFiber_ = Fiber::Create(Fall());
}

void BoosterPieceFallOffBoardAnimation::destroyed() {
  Fiber::TerminateIfAble(std::exchange(animationFiber_, nullptr));
}

Step BoosterPieceFallOffBoardAnimation::Fall() {
  // Set up before the first movement, so that the object is destroyed when the fiber ends. The
  // reference is checked, as the component may be gone by then.
  co_yield Fiber::OnExit{[self = Ref<Component>(this)] {
    if (self) engine::destroy(self->object());
  }};
  place()->setPosition(place()->position() - Vec3{0, 0, 3});
  while (place()->position().y > -10) {
    const float delta = engine::environment().delta;
    // Velocity changes before the position does: from rest, with gravity -15 and a frame of 0.1
    // seconds, it becomes -1.5 and the piece drops 0.15.
    Velocity = Velocity + Gravity * delta;
    place()->setPosition(place()->position() + Velocity * delta);
    co_yield nullptr;
  }
}

}  // namespace DunmereGameBoard
