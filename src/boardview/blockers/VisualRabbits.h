/*
 * Gives the rabbits of the board their figures, from the component with the skeleton up to the
 * system that owns them all. VisualRabbitBushSystem holds a repository and an animator; the
 * repository owns the VisualRabbit objects and holds the factory that makes them. A VisualRabbit
 * ties one logical Rabbit to one VisualRabbitComponent, and the animator is built from the
 * movement events and the repository, where a figure can be looked up by its rabbit. The raw
 * pointers and references held by these types own nothing, so what they point to has to outlive
 * them.
 */
#pragma once

#include "board/blockers/Rabbits.h"
#include "boardview/blockers/VisualRabbitBush.h"

// The fish that live in bushes, while they are on the way from one to another.
namespace DunmereGameBoard {

// The names are listed again in ENUM below, so a new direction has to be added in both places.
enum class MovementDirection : std::int32_t { Up = 0, Down = 1, Left = 2, Right = 3 };
ENUM(MovementDirection, Up, Down, Left, Right)

struct MovementAnimationData {
  MovementDirection movementDirection = MovementDirection::Up;
  std::string movementAnimationName, arriveAnimationName;
  void fields(engine::Fields& f) {
    f("movementDirection", movementDirection), f("movementAnimationName", movementAnimationName),
        f("arriveAnimationName", arriveAnimationName);
  }
};

// The fish of the anemones: a figure that is seen only between two of them.
class VisualRabbitComponent final : public Component {
 public:
  void fields(engine::Fields& f) override {
    f("fishSkeleton", fishSkeleton), f("movementStarted", movementStarted);
    f("movementAnimationDatas", movementAnimationDatas),
        f("zPositionArrivalAnimationCurve", zPositionArrivalAnimationCurve);
  }
  void frame() override {
    // The movement in z advances by one step a frame, and a fiber that has ended is not stepped
    // again.
    if (!zPositionAnimationFiber_.IsTerminated()) zPositionAnimationFiber_.Step();
  }
  void Show();
  void Hide();
  void PlayStartedWaitingAnimation();
  void PlayMovementAnimation(const RabbitMoveCommand& command);
  void PlayArriveAnimation(const VisualRabbitBush& bush);
  static MovementDirection GetMovementDirection(float horizontal, float vertical);
  const MovementAnimationData* GetMatchingAnimationData(MovementDirection direction) const;

  Ref<engine::SkeletalRenderer> fishSkeleton;
  std::string movementStarted;
  std::vector<MovementAnimationData> movementAnimationDatas;
  Curve zPositionArrivalAnimationCurve;  // share of the time to share of the way into the bush

 private:
  Step AnimateZPosition(float backZ, float frontZ, float animationDuration);
  // Not owned, and null as long as no movement has set it.
  const MovementAnimationData* currentAnimationData_ = nullptr;
  Fiber zPositionAnimationFiber_;
};

// Keeps the figure where its rabbit is.
class VisualRabbit final {
 public:
  static constexpr float SPRITE_Z_POSITION = -6;
  VisualRabbit(DunmereGameBoard::Rabbit& rabbit, VisualRabbitComponent& component, VisualBoard& visualBoard);
  void Update();
  void SetStartedWaitingBeforeMove();
  void SetStartedMoving(const RabbitMoveCommand& command);
  void Destroy();
  // Null when there is no component, so callers have to check the result.
  Place* Transform() const { return component_ ? component_->place() : nullptr; }

  // The member has the same name as its type, which is why the type is written with its namespace.
  // As a reference it can't be pointed at another rabbit, and the rabbit has to live longer than
  // this object.
  DunmereGameBoard::Rabbit& Rabbit;

 private:
  VisualRabbitBush* BushOf(const RabbitBushState* state) const;
  void DoneExecutingCommands();
  Ref<VisualRabbitComponent> component_;
  VisualBoard& visualBoard_;
  const RabbitBushState* movementTarget_ = nullptr;
  bool isRelocating_ = false;
  engine::ScopedToken done_;
};

class VisualRabbitFactory final {
 public:
  VisualRabbitFactory(VisualBoard& visualBoard, const VisualRabbitComponent* visualRabbitComponentPrefab)
      : visualBoard_(visualBoard), prefab_(visualRabbitComponentPrefab) {}
  // The caller becomes the owner of the new figure.
  std::unique_ptr<VisualRabbit> Create(Rabbit& rabbit) const;

 private:
  VisualBoard& visualBoard_;
  const VisualRabbitComponent* prefab_;
};

class VisualRabbitRepository final {
 public:
  VisualRabbitRepository(RabbitRepository& rabbits, VisualRabbitFactory factory);
  // The vector holds pointers, so the address of a VisualRabbit stays the same when others are
  // added; it ends when its own entry is erased.
  const std::vector<std::unique_ptr<VisualRabbit>>& VisualRabbits() const { return visualRabbits_; }
  void AddNew(Rabbit& rabbit);
  VisualRabbit* GetVisualRabbit(const Rabbit* rabbit) const;  // none when it isn't shown
  void Remove(const Rabbit* rabbit);

 private:
  // A copy of the factory, but one that still refers to the same board and prefab.
  VisualRabbitFactory factory_;
  std::vector<std::unique_ptr<VisualRabbit>> visualRabbits_;
  engine::ScopedToken added_;
};

class VisualRabbitBushAnimator final {
 public:
  VisualRabbitBushAnimator(IRabbitMovementEventsListener& movement, const VisualRabbitRepository& repository);

 private:
  engine::ScopedToken waiting_, moving_;
};

class VisualRabbitBushSystem final : public VisualSystem {
 public:
  void fields(engine::Fields& f) override { f("visualRabbitComponent", visualRabbitComponent); }
  void OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) override;
  void OnGameBoardLeaving(GameBoard& gameBoard, VisualBoard& visualBoard) override;
  void frame() override;
  // Null as long as there is no repository. The method shares its name with the type, so the type
  // needs its namespace here.
  const DunmereGameBoard::VisualRabbitRepository* VisualRabbitRepository() const { return repository_.get(); }
  Asset<DunmereGameBoard::VisualRabbitComponent> visualRabbitComponent;

 private:
  std::unique_ptr<DunmereGameBoard::VisualRabbitRepository> repository_;
  // Declared after the repository and so destroyed before it: the animator is built with a
  // reference to the repository and must not outlive it.
  std::unique_ptr<VisualRabbitBushAnimator> animator_;
};

}  // namespace DunmereGameBoard
