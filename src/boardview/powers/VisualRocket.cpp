/*
 * Answers a rocket's ActiveRocketState by hiding the piece's body and putting one pooled effect on
 * the board for each of its heads. VisualRocket listens for the busy state and runs
 * VisualRocketUtility::Run to its end within that callback. What a head needs travels to its
 * effect as a parameter list, in which AnimationLogic finds each entry by its type. Move and Pulse
 * then run side by side, both ending after lifeTime or once the head's IsStopped is set.
 */
#include "boardview/powers/VisualRocket.h"

#include "boardview/effects/VisualRippleSystem.h"
#include "foundation/fibers/FiberHelper.h"

namespace DunmereGameBoard {

TYPE(VisualRocket)
TYPE(FlyingRocketHeadEffect)

engine::Event<ActiveRocketState*, RocketHead*, BoardEffect*> VisualRocketUtility::RocketHeadStarted;

Step VisualRocketUtility::Run(ActiveRocketState* state, VisualBoard* board, const BoardEffect* head,
                              int layer, const BoardEffect* usageEffect, VisualRippleSystem* ripples) {
  if (state->heads.empty()) co_return;
  auto start = [board](const RocketHead* h) {
    return Vec3{h->CellAfter(0).ToVector2()} + board->PieceOffset();
  };
  // Played once however many heads there are, at the cell of the first, so an empty list has to
  // leave above.
  if (usageEffect) board->Pool().SpawnEffectInstance(usageEffect, start(state->heads[0]), layer);
  for (RocketHead* h : state->heads) {
    BoardEffect* effect = board->Pool().SpawnEffectInstance(
        head, start(h), layer, {h, state->definition, board, &board->HapticFeedback(), ripples});
    RocketHeadStarted(state, h, effect);
  }
}

void VisualRocket::OnInitialized() {
  PowerPieceBody::OnInitialized();
  Piece().Busyness.BusyStateChanged.add(Ref<Component>(this), [this] {
    auto* state = Piece().Busyness.Get<ActiveRocketState>();
    if (!state) return;
    rocketBody->setScale(0);
    VisualBoard().SoundPlayer().Play(launchSound.get());
    Fiber launch;
    launch.Start(VisualRocketUtility::Run(state, &VisualBoard(), headPrefab.get(), object()->layer(),
                                          usageEffect.get(),
                                          VisualBoard().object()->get<VisualRippleSystem>()));
    // Run has no yield in it, so it finishes in one go, before the local fiber goes out of scope.
    launch.StepUntilTerminated();
  });
}

Step FlyingRocketHeadEffect::AnimationLogic(EffectParameters parameters) {
  auto* head = FindParameter<RocketHead*>(parameters);
  auto* rocket = FindParameter<const Rocket*>(parameters);
  auto* haptics = FindParameter<IHapticFeedback*>(parameters);
  if (!head || !rocket) co_return;
  headVisuals->setActive(true);
  if (trail) trail->play();
  Coord dir = (*head)->Dir;
  const std::string& name = dir.x >= 1   ? rightAnimationName
                            : dir.x < 0  ? leftAnimationName
                            : dir.y >= 1 ? topAnimationName
                            : dir.y < 0  ? bottomAnimationName
                                         : "";
  if (!name.empty() && skeletonAnimation) {
    if (startAnimationName.empty()) {
      skeletonAnimation->set(0, name, true);
    } else {
      skeletonAnimation->set(0, startAnimationName, false);
      skeletonAnimation->queue(0, name, true);
    }
    skeletonAnimation->update(0);
  }
  std::vector<Step> both;
  auto* board = FindParameter<VisualBoard*>(parameters);
  auto* ripples = FindParameter<VisualRippleSystem*>(parameters);
  both.push_back(
      Move(*head, (*rocket)->movementCurve, board ? *board : nullptr, ripples ? *ripples : nullptr));
  both.push_back(Pulse(*head, haptics ? *haptics : nullptr));
  co_yield FiberHelper::RunParallel(std::move(both));
  if (trail) {  // what trails behind fades out where it is
    trail->stop();
    while (trail && trail->alive()) co_yield nullptr;
  }
}

Step FlyingRocketHeadEffect::Move(RocketHead* head, Curve movementCurve, Ref<VisualBoard> board,
                                  Ref<VisualRippleSystem> ripples) {
  Vec2 dir = head->Dir.ToVector2();
  // Comes to 0 degrees for (-1, 0), 90 for (0, -1), 180 for (1, 0) and 270 for (0, 1), so art that
  // points left needs no turn.
  transformToRotate->setEuler({0, 0, (std::atan2(dir.x, -dir.y) + engine::pi / 2) * 180 / engine::pi});
  auto travelled = [&board] { return board ? board->TravelledWay() : Vec3{}; };
  // Kept without the board's travelled way, which is added back with its current value in each
  // frame, so the head moves along when the board does.
  const Vec3 start = place()->position() - travelled();
  Vec3 at = start;
  for (float left = lifeTime; left > 0;) {
    const Vec3 target = start + Vec3{dir * (movementCurve.evaluate(lifeTime - left) - 0.5f)};
    // A frame without progress hides the visuals and nothing in this loop shows them again, so the
    // curve has to keep changing while the head should be seen.
    if (engine::aboutEqual(target.x, at.x) && engine::aboutEqual(target.y, at.y))
      headVisuals->setActive(false);
    else
      place()->setPosition(target + travelled());
    at = target;
    left -= engine::environment().delta;
    if (ripples) ripples->AddDrop(place()->worldPosition(), rippleStrength, rippleRadius);
    if (head->IsStopped) break;
    co_yield nullptr;
  }
  headVisuals->setActive(false);
}

Step FlyingRocketHeadEffect::Pulse(RocketHead* head, IHapticFeedback* haptics) {
  float timer = 0;
  std::int32_t pulses = 0;
  for (float left = lifeTime; left > 0;) {
    left -= engine::environment().delta;
    timer += engine::environment().delta;
    // With an interval of 0.2 and frames of 0.125 seconds this fires at 0.25, 0.5 and 0.75, then
    // stays quiet once a maximum of three is used up.
    if (timer > feedbackInteral && pulses < maxFeedbackIterations) {
      timer = 0;
      ++pulses;
      if (haptics) haptics->StartHapticFeedback(hapticFeedbackType);
    }
    if (head->IsStopped) co_return;
    co_yield nullptr;
  }
}

}  // namespace DunmereGameBoard
