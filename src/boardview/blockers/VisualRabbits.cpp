/*
 * Shows rabbits that travel between bushes as separate figures, visible only around a move.
 * VisualRabbitRepository keeps a VisualRabbit for each rabbit; VisualRabbitBushAnimator passes on
 * the events for waiting and moving, and the rabbit's motor reports when its commands are done. At
 * rest the figure is hidden and the bush itself plays an idle animation with a fish. On arrival
 * both play together until the figure hides itself. Meanwhile frame() copies the rabbits'
 * positions to the figures.
 */
#include "boardview/blockers/VisualRabbits.h"

#include <algorithm>

#include "boardview/core/VisualBoard.h"

namespace DunmereGameBoard {

TYPE(VisualRabbitComponent)
TYPE(VisualRabbitBushSystem)

// --- the figure --------------------------------------------------------------------------------------------

void VisualRabbitComponent::Show() {
  zPositionAnimationFiber_.Terminate();  // it may leave before it has settled
  place()->setWorldRotation({});
  fishSkeleton->object()->setActive(true);
}

void VisualRabbitComponent::Hide() {
  zPositionAnimationFiber_.Terminate();
  fishSkeleton->object()->setActive(false);
}

void VisualRabbitComponent::PlayStartedWaitingAnimation() {
  SkeletalAnimationExtensions::PlayAnimation(*fishSkeleton, 0, movementStarted, false, true);
}

void VisualRabbitComponent::PlayMovementAnimation(const RabbitMoveCommand& command) {
  const Vec2 way = command.TargetPosition - command.StartPosition;
  currentAnimationData_ = GetMatchingAnimationData(GetMovementDirection(way.x, way.y));
  if (!currentAnimationData_)
    return engine::logError("A fish has no animation for the direction in which it moves");
  // The mix duration of 0 lets the movement start without a blend from the animation before it.
  SkeletalAnimationExtensions::PlayAnimation(*fishSkeleton, 0, currentAnimationData_->movementAnimationName,
                                             false)
      ->mixDuration = 0;
}

void VisualRabbitComponent::PlayArriveAnimation(const VisualRabbitBush& bush) {
  place()->setWorldRotation({});
  // PlayMovementAnimation sets this; without it there is no arrival to play, so the figure just
  // disappears.
  if (!currentAnimationData_) return Hide();
  auto entry = SkeletalAnimationExtensions::PlayAnimation(
      *fishSkeleton, 0, currentAnimationData_->arriveAnimationName, false, true);
  entry->mixDuration = 0.2f;
  // Hide also ends the depth fiber, should it still run.
  entry->completed.add(Ref<VisualRabbitComponent>(this), [this] { Hide(); });
  zPositionAnimationFiber_.Start(AnimateZPosition(bush.BackSkeletal->place()->worldPosition().z,
                                                  bush.FrontSkeletal->place()->worldPosition().z,
                                                  entry->duration()));
}

MovementDirection VisualRabbitComponent::GetMovementDirection(float horizontal, float vertical) {
  // Sideways wins over up and down: a way of (-1, 5) is Left. No way at all, (0, 0), gives Up.
  if (horizontal != 0) return horizontal > 0 ? MovementDirection::Right : MovementDirection::Left;
  return vertical >= 0 ? MovementDirection::Up : MovementDirection::Down;
}

const MovementAnimationData* VisualRabbitComponent::GetMatchingAnimationData(
    MovementDirection direction) const {
  auto found =
      std::ranges::find(movementAnimationDatas, direction, &MovementAnimationData::movementDirection);
  return found == movementAnimationDatas.end() ? nullptr : &*found;
}

Step VisualRabbitComponent::AnimateZPosition(float backZ, float frontZ, float animationDuration) {
  // A duration of 0 skips the loop, so the division below never sees it. The position is read anew
  // in each step, because VisualRabbit::Update changes x and y meanwhile.
  for (float timer = 0; timer < animationDuration; timer += engine::environment().delta) {
    Vec3 at = place()->worldPosition();
    // With back 2, front 1 and a curve value of 0.25, z becomes 2 + 0.25 * (1 - 2) = 1.75.
    at.z = backZ + zPositionArrivalAnimationCurve.evaluate(timer / animationDuration) * (frontZ - backZ);
    place()->setWorldPosition(at);
    co_yield nullptr;
  }
}

// --- one rabbit --------------------------------------------------------------------------------------------

VisualRabbit::VisualRabbit(DunmereGameBoard::Rabbit& rabbit, VisualRabbitComponent& component,
                           VisualBoard& visualBoard)
    : Rabbit(rabbit), component_(&component), visualBoard_(visualBoard) {
  // The bush stands in for a rabbit at home, so the figure stays hidden until a move.
  component_->Hide();
  if (VisualRabbitBush* home = BushOf(rabbit.HomeState))
    home->PlayIdleAnimationWithFishAtRandomStartingPoint();
  done_ = rabbit.Motor.DoneExecutingCommands.add([this] { DoneExecutingCommands(); });
}

VisualRabbitBush* VisualRabbit::BushOf(const RabbitBushState* state) const {
  DunmereGameBoard::Piece* piece = state ? state->piece : nullptr;
  // A piece that is no longer in a cell counts as no bush, even if its visual still exists.
  VisualPiece* visual = piece && piece->GetCell() ? visualBoard_.GetVisualPiece(piece) : nullptr;
  return visual ? visual->object()->get<VisualRabbitBush>() : nullptr;
}

void VisualRabbit::Update() {
  if (component_)
    component_->place()->setPosition(Vec3{Rabbit.Position(), component_->place()->position().z});
}

void VisualRabbit::SetStartedWaitingBeforeMove() {
  isRelocating_ = true;
  component_->Show();
  component_->PlayStartedWaitingAnimation();
  // Replaces the depth left by an earlier arrival; x and y stay as Update set them.
  component_->place()->setPosition(Vec3{component_->place()->position().xy(), SPRITE_Z_POSITION});
}

void VisualRabbit::SetStartedMoving(const RabbitMoveCommand& command) {
  isRelocating_ = true;
  // Each move overwrites the target, so after several moves in a row the last bush receives the
  // rabbit.
  movementTarget_ = command.TargetBushState;
  component_->Show();
  component_->PlayMovementAnimation(command);
}

void VisualRabbit::DoneExecutingCommands() {
  // Looked up only now, so a bush that vanished on the way is noticed.
  VisualRabbitBush* target = BushOf(movementTarget_);
  if (target) {
    target->PlayFishArrivedAnimation();
    component_->PlayArriveAnimation(*target);
  } else if (isRelocating_) {  // its new home is gone as well
    component_->Hide();
  }
  // Cleared so that a later run of commands without a move plays no arrival and hides nothing.
  movementTarget_ = nullptr;
  isRelocating_ = false;
}

// The figure is an object of its own under the board root, so this is called before the
// VisualRabbit is dropped, as Remove and OnGameBoardLeaving do.
void VisualRabbit::Destroy() {
  if (component_) engine::destroy(component_->object());
}

// --- all of them -------------------------------------------------------------------------------------------

std::unique_ptr<VisualRabbit> VisualRabbitFactory::Create(Rabbit& rabbit) const {
  auto* component = engine::instantiate(prefab_, visualBoard_.BoardRoot());
  component->object()->setLayer(visualBoard_.object()->layer(), true);
  return std::make_unique<VisualRabbit>(rabbit, *component, visualBoard_);
}

VisualRabbitRepository::VisualRabbitRepository(RabbitRepository& rabbits, VisualRabbitFactory factory)
    : factory_(factory), added_(rabbits.Added.add([this](Rabbit* rabbit) { AddNew(*rabbit); })) {
  // Added tells of later rabbits; those already there are taken over here.
  for (Rabbit* rabbit : rabbits.Rabbits()) AddNew(*rabbit);
}

void VisualRabbitRepository::AddNew(Rabbit& rabbit) {
  visualRabbits_.push_back(factory_.Create(rabbit));
}

VisualRabbit* VisualRabbitRepository::GetVisualRabbit(const Rabbit* rabbit) const {
  for (const auto& visual : visualRabbits_)
    if (&visual->Rabbit == rabbit) return visual.get();
  return nullptr;
}

void VisualRabbitRepository::Remove(const Rabbit* rabbit) {
  // erase_if calls the test once for each element, so Destroy can run inside it.
  std::erase_if(visualRabbits_, [&](const auto& visual) {
    if (&visual->Rabbit != rabbit) return false;
    visual->Destroy();
    return true;
  });
}

VisualRabbitBushAnimator::VisualRabbitBushAnimator(IRabbitMovementEventsListener& movement,
                                                   const VisualRabbitRepository& repository)
    : waiting_(movement.StartedWaitingBeforeMove.add([&repository](Rabbit* rabbit, RabbitWaitCommand*) {
        if (auto* visual = repository.GetVisualRabbit(rabbit)) visual->SetStartedWaitingBeforeMove();
      })),
      moving_(movement.StartedMoving.add([&repository](Rabbit* rabbit, RabbitMoveCommand* command) {
        if (auto* visual = repository.GetVisualRabbit(rabbit)) visual->SetStartedMoving(*command);
      })) {}

void VisualRabbitBushSystem::OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) {
  auto* rabbits = gameBoard.GetSystem<RabbitBushSystem>();
  // On a board without that system no repository is made, which is why the other methods test for
  // it.
  if (!rabbits) return;
  repository_ = std::make_unique<DunmereGameBoard::VisualRabbitRepository>(
      rabbits->RabbitRepository, VisualRabbitFactory(visualBoard, visualRabbitComponent.get()));
  animator_ =
      std::make_unique<VisualRabbitBushAnimator>(rabbits->RabbitMovementEventsListener(), *repository_);
}

void VisualRabbitBushSystem::OnGameBoardLeaving(GameBoard&, VisualBoard&) {
  if (repository_)
    for (const auto& visual : repository_->VisualRabbits()) visual->Destroy();
  // The animator's handlers refer to the repository, so the animator goes first.
  animator_.reset();
  repository_.reset();
}

void VisualRabbitBushSystem::frame() {
  if (repository_)
    for (const auto& visual : repository_->VisualRabbits()) visual->Update();
}

}  // namespace DunmereGameBoard
