#pragma once

#include <deque>

#include "board/blockers/DefaultGoalLogicBase.h"
#include "board/kernel/GameBoard.h"
#include "engine/math/Curve.h"

namespace DunmereGameBoard {

class RabbitBushState final : public State<RabbitBushState> {
 public:
  RabbitBushState() = default;
  RabbitBushState(const RabbitBushState& o) : State(o), HasRabbitAtLevelStart(o.HasRabbitAtLevelStart) {}
  bool SameValues(const RabbitBushState& o) const { return HasRabbitAtLevelStart == o.HasRabbitAtLevelStart; }
  void fields(engine::Fields& f) override { f("hr", HasRabbitAtLevelStart); }
  bool HasRabbitAtLevelStart = false, IsDying = false;
};

// Anemone: may shelter a fish, the rabbit.
class RabbitBush final : public PieceComponentWith<RabbitBushState>,
                         public IPieceComponentWithCustomGoalLogic {
 public:
  void PieceInitialized(Piece& piece) const override;
  IGoalData* CreateLogic(GameBoard& gameBoard, const LevelGoal& assetGoal) const override;
  void fields(engine::Fields& f) override {
    f("movementSpeed", movementSpeed), f("movementCurve", movementCurve);
  }
  float movementSpeed = 9;      // cells a second
  engine::Curve movementCurve;  // share of the time to share of the way
};

// --- how a rabbit moves ------------------------------------------------------------------------------------

class IMoveable {
 public:
  virtual float MovementSpeed() const = 0;
  virtual engine::Vec2 Position() const = 0;
  virtual void SetPosition(engine::Vec2 position) = 0;
  virtual const engine::Curve& MovementCurve() const = 0;

 protected:
  ~IMoveable() = default;
};

class IRabbitCommand {
 public:
  virtual ~IRabbitCommand() = default;
  virtual bool IsDone() const = 0;
  virtual void Tick() = 0;
  void Start() { Started(); }
  void Stop() { Stopped(); }
  engine::Event<> Started, Stopped;
};

class RabbitWaitCommand final : public IRabbitCommand {
 public:
  explicit RabbitWaitCommand(float waitTime) : WaitTime(waitTime) {}
  bool IsDone() const override { return timeElapsed_ >= WaitTime; }
  void Tick() override;
  const float WaitTime;

 private:
  float timeElapsed_ = 0;
};

// A hop along a bent path.
class RabbitMoveCommand final : public IRabbitCommand {
 public:
  static constexpr float MIN_DURATION = 0.5f;
  static constexpr float VERTICAL_END_OFFSET = 0.2f;  // it ends a little above the cell's middle
  RabbitMoveCommand(IMoveable& moveable, const RabbitBushState* from, const RabbitBushState* target);
  bool IsDone() const override;
  void Tick() override;

  const RabbitBushState* const FromBushState;
  const RabbitBushState* const TargetBushState;
  engine::Vec2 StartPosition, TargetPosition, BezierControlPosition;
  float DurationOfMovement = 0;
  float CurrentNormalizedProgress = 0;

 private:
  IMoveable& moveable_;
  float timer_ = 0;
};

class RabbitMotor final {
 public:
  void AddCommand(IRabbitCommand* command) { commands_.push_back(command); }
  void ClearAllCommands() { commands_.clear(); }  // the running one is not told
  void Tick();
  engine::Event<> DoneExecutingCommands;

 private:
  std::deque<IRabbitCommand*> commands_;
  IRabbitCommand* currentCommand_ = nullptr;
};

// The fish of the anemones: lives in one at a time, and is no piece of the board.
class Rabbit final : public IMoveable {
 public:
  Rabbit(RabbitBushState* home, const RabbitBush& bush);
  float MovementSpeed() const override { return movementSpeed_; }
  engine::Vec2 Position() const override { return position_; }
  void SetPosition(engine::Vec2 position) override { position_ = position; }
  const engine::Curve& MovementCurve() const override { return movementCurve_; }

  RabbitMotor Motor;
  RabbitBushState* HomeState;  // where it lives or is on its way to

 private:
  const float movementSpeed_;
  const engine::Curve& movementCurve_;
  engine::Vec2 position_;  // in cells
};

// --- who lives where ---------------------------------------------------------------------------------------

class RabbitRepository final {
 public:
  explicit RabbitRepository(IGameBoard& board) : board_(board) {}
  void AddNew(RabbitBushState* currentHomeState);
  const std::vector<Rabbit*>& Rabbits() const { return rabbits_; }
  engine::Event<Rabbit*> Added;

 private:
  IGameBoard& board_;
  std::vector<Rabbit*> rabbits_;
};

class RabbitPresenceChecker final {
 public:
  explicit RabbitPresenceChecker(const RabbitRepository& rabbits) : rabbits_(rabbits) {}
  // The first rabbit that lives there, or none.
  Rabbit* DoesAnyRabbitHaveThisHomeState(const RabbitBushState* state) const;

 private:
  const RabbitRepository& rabbits_;
};

// What the presentation hears of rabbits on the move.
class IRabbitMovementEventsListener {
 public:
  engine::Event<Rabbit*, RabbitWaitCommand*> StartedWaitingBeforeMove;
  engine::Event<Rabbit*, RabbitMoveCommand*> StartedMoving;

 protected:
  ~IRabbitMovementEventsListener() = default;
};

class RabbitMover final : public IRabbitMovementEventsListener {
 public:
  RabbitMover(IGameBoard& board, const RabbitRepository& rabbits) : board_(board), rabbits_(rabbits) {}
  void Move(Rabbit* rabbit, RabbitBushState* finalTarget, float delayBeforeMoving);
  void Tick();

 private:
  IGameBoard& board_;
  const RabbitRepository& rabbits_;
};

// Sends rabbits whose bush is destroyed to another one, as long as one is free.
class RabbitBushSystem final : public ISystem, public ITickableSystem {
 public:
  static constexpr float RELOCATION_SEARCH_TIME = 0.05f, BUSH_DEATH_TIME_WITH_RABBIT = 0.15f,
                         BUSH_DEATH_TIME_WITH_NO_RABBIT = 0.4f, RABBIT_WAIT_TIME_BEFORE_MOVING = 0.95f;
  explicit RabbitBushSystem(GameBoard& gameBoard);
  void Start() override;
  void Tick() override { mover_.Tick(); }
  Step DeathSequenceStarted(Piece* bush);

  DunmereGameBoard::RabbitRepository RabbitRepository;
  DunmereGameBoard::RabbitPresenceChecker RabbitPresenceChecker;
  IRabbitMovementEventsListener& RabbitMovementEventsListener() { return mover_; }
  engine::Event<Rabbit*> RabbitFailedToRelocate;

 private:
  void HandlePiece(Piece* piece);
  Step Relocate(Rabbit* rabbit);

  GameBoard& gameBoard_;
  IRandom& random_;
  RabbitMover mover_;
  std::vector<RabbitBushState*> allBushStates_;  // of the bushes that stand
};

}  // namespace DunmereGameBoard
