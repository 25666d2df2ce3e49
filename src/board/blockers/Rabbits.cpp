/*
 * Moves rabbits between bushes and counts the bushes for their goal. A dying bush looks up the
 * rabbit that has it as home, and Relocate picks a random free bush. RabbitMover then queues a
 * wait and a move on the rabbit's motor, which runs one command after the other as the mover
 * ticks. HomeState is the link between rabbit and bush: it decides which bushes are taken and
 * whose rabbit must flee.
 */
#include "board/blockers/Rabbits.h"

#include <algorithm>

#include "board/kernel/BoardTime.h"

namespace DunmereGameBoard {

TYPE(RabbitBushState, JsonId{"RabbitBushState"})
TYPE(RabbitBush)

void RabbitBush::PieceInitialized(Piece& piece) const {
  piece.InstallDeathSequence(
      [](Piece* dying) { return dying->Board().GetSystem<RabbitBushSystem>()->DeathSequenceStarted(dying); });
}

// --- how a rabbit moves -----------------------------------------------------------------------------------

void RabbitWaitCommand::Tick() {
  timeElapsed_ += BoardTime::DeltaTime();
}

// The start is the rabbit's position when the command is made, not when it begins. The control
// point takes its x from the start and its y from the target, so the path leaves vertically and
// arrives level. Short ways still take MIN_DURATION.
RabbitMoveCommand::RabbitMoveCommand(IMoveable& moveable, const RabbitBushState* from,
                                     const RabbitBushState* target)
    : FromBushState(from),
      TargetBushState(target),
      StartPosition(moveable.Position()),
      TargetPosition(target->piece->GetCell()->coord.ToVector2() + engine::Vec2(0, VERTICAL_END_OFFSET)),
      BezierControlPosition(StartPosition.x, TargetPosition.y),
      DurationOfMovement(
          std::max(length(TargetPosition - StartPosition) / moveable.MovementSpeed(), MIN_DURATION)),
      moveable_(moveable) {}

bool RabbitMoveCommand::IsDone() const {
  // A target that has lost its cell ends the move early, wherever the rabbit is.
  return !TargetBushState->piece->GetCell() || timer_ >= DurationOfMovement;
}

void RabbitMoveCommand::Tick() {
  timer_ += BoardTime::DeltaTime();
  CurrentNormalizedProgress = moveable_.MovementCurve().evaluate(timer_ / DurationOfMovement);
  // The curve may run outside 0 to 1; the position uses the clamped value, while
  // CurrentNormalizedProgress keeps the raw one. From (2, 5) to (6, 1) the control point is (2,
  // 1), and t = 0.5 gives (3, 2).
  const float t = std::clamp(CurrentNormalizedProgress, 0.0f, 1.0f), s = 1 - t;
  moveable_.SetPosition(StartPosition * (s * s) + BezierControlPosition * (2 * s * t) +
                        TargetPosition * (t * t));
}

void RabbitMotor::Tick() {
  // Clears finished commands first, so the next one starts in the same tick. DoneExecutingCommands
  // comes only when the last one is gone.
  while (!commands_.empty() && commands_.front()->IsDone()) {
    commands_.front()->Stop();
    commands_.pop_front();
    if (commands_.empty()) DoneExecutingCommands();
  }
  if (commands_.empty()) return;
  IRabbitCommand* next = commands_.front();
  // Start runs once per command, on its first tick; later ticks find it already current.
  if (next != currentCommand_) {
    currentCommand_ = next;
    next->Start();
  }
  next->Tick();
}

// The bush must be in a cell, because the rabbit starts at its coordinate.
Rabbit::Rabbit(RabbitBushState* home, const RabbitBush& bush)
    : HomeState(home),
      movementSpeed_(bush.movementSpeed),
      movementCurve_(bush.movementCurve),
      position_(home->piece->GetCell()->coord.ToVector2()) {}

// --- who lives where --------------------------------------------------------------------------------------

void RabbitRepository::AddNew(RabbitBushState* currentHomeState) {
  auto* rabbit = board_.Make<Rabbit>(currentHomeState, *currentHomeState->piece->GetComponent<RabbitBush>());
  rabbits_.push_back(rabbit);
  Added(rabbit);
}

Rabbit* RabbitPresenceChecker::DoesAnyRabbitHaveThisHomeState(const RabbitBushState* state) const {
  for (Rabbit* rabbit : rabbits_.Rabbits())
    if (rabbit->HomeState == state) return rabbit;
  return nullptr;
}

void RabbitMover::Move(Rabbit* rabbit, RabbitBushState* finalTarget, float delayBeforeMoving) {
  // A rabbit that is still on its way drops its old plan and sets off from where it is now.
  rabbit->Motor.ClearAllCommands();
  auto* wait = board_.Make<RabbitWaitCommand>(delayBeforeMoving);
  wait->Started.add([this, rabbit, wait] { StartedWaitingBeforeMove(rabbit, wait); });
  rabbit->Motor.AddCommand(wait);
  auto* move = board_.Make<RabbitMoveCommand>(*rabbit, rabbit->HomeState, finalTarget);
  move->Started.add([this, rabbit, move] { StartedMoving(rabbit, move); });
  rabbit->Motor.AddCommand(move);
  // Changed at once, not on arrival, so the new bush counts as taken during the wait and the move.
  // If that bush dies meanwhile, its death sequence finds this rabbit and sends it on. The move
  // command above needs the old home, so this comes last.
  rabbit->HomeState = finalTarget;
}

void RabbitMover::Tick() {
  for (Rabbit* rabbit : rabbits_.Rabbits()) rabbit->Motor.Tick();
}

RabbitBushSystem::RabbitBushSystem(GameBoard& gameBoard)
    : RabbitRepository(gameBoard),
      RabbitPresenceChecker(RabbitRepository),
      gameBoard_(gameBoard),
      random_(*gameBoard.CreateRandom()),
      mover_(gameBoard, RabbitRepository) {}

void RabbitBushSystem::Start() {
  gameBoard_.Pieces.PieceAdded.add([this](Piece* piece) { HandlePiece(piece); });
  for (Piece* piece : gameBoard_.Pieces.IteratePieces(OnlyEnabledCells)) HandlePiece(piece);
}

void RabbitBushSystem::HandlePiece(Piece* piece) {
  auto* state = piece->States.GetState<RabbitBushState>();
  if (!state) return;
  allBushStates_.push_back(state);
  if (state->HasRabbitAtLevelStart) RabbitRepository.AddNew(state);
}

Step RabbitBushSystem::DeathSequenceStarted(Piece* bush) {
  auto* state = bush->States.GetState<RabbitBushState>();
  // Out of the list and marked as dying before the first wait, so that no rabbit picks this bush
  // as its new home.
  std::erase(allBushStates_, state);
  state->IsDying = true;
  if (Rabbit* rabbit = RabbitPresenceChecker.DoesAnyRabbitHaveThisHomeState(state)) {
    // The bush waits for the search and for the order to move, not for the rabbit to arrive.
    co_yield Relocate(rabbit);
    co_yield BoardTime::Wait(BUSH_DEATH_TIME_WITH_RABBIT);
  } else {
    co_yield BoardTime::Wait(BUSH_DEATH_TIME_WITH_NO_RABBIT);
  }
}

Step RabbitBushSystem::Relocate(Rabbit* rabbit) {
  co_yield BoardTime::Wait(RELOCATION_SEARCH_TIME);
  std::vector<RabbitBushState*> valid;
  // Checked after the search time, so the choice rests on the board as it is now. Bushes off the
  // board, busy, dying or already some rabbit's home are left out.
  for (RabbitBushState* state : allBushStates_)
    if (state->piece->GetCell() && !state->piece->IsBusy() && !state->IsDying &&
        !RabbitPresenceChecker.DoesAnyRabbitHaveThisHomeState(state))
      valid.push_back(state);
  if (valid.empty()) {
    // The rabbit keeps the dying bush as its home and gets no new commands.
    RabbitFailedToRelocate(rabbit);
    co_return;
  }
  // The upper end is exclusive: with 3 valid bushes the index is 0, 1 or 2.
  const auto chosen = random_.Range(0, static_cast<std::int32_t>(valid.size()));
  mover_.Move(rabbit, valid[static_cast<std::size_t>(chosen)], RABBIT_WAIT_TIME_BEFORE_MOVING);
}

// --- their goal -------------------------------------------------------------------------------------------

namespace {

// Counts destroyed bushes and shows rabbits.
class RabbitBushCollectionLogic final : public DefaultGoalLogicBase, public IGoalConsumer {
 public:
  // RabbitBushSystem must already be on the board, since the reference is taken from it here.
  RabbitBushCollectionLogic(GameBoard& board, const LevelGoal& goal)
      : DefaultGoalLogicBase(board.Pieces, goal), system_(*board.GetSystem<RabbitBushSystem>()) {
    board.Pieces.PieceAdded.add([this](Piece* piece) {
      if (IsMatch(piece)) PieceAdded(piece);
    });
    system_.RabbitRepository.Added.add([this](Rabbit*) {
      ++rabbitAmount_;
      InvokeChanged();
    });
    // Takes in rabbits that were added before this goal began to listen.
    rabbitAmount_ = static_cast<std::int32_t>(system_.RabbitRepository.Rabbits().size());
    // A plain goal starts from the amount in the level; a clear-all goal starts from the matching
    // bushes on the board, disabled cells included.
    if (!assetGoal.IsClearAllGoal) {
      goalAmountLeft_ = assetGoal.PieceGoal;
      return;
    }
    for (Piece* piece : board.Pieces.IteratePieces(AllCells)) goalAmountLeft_ += IsMatch(piece);
  }
  std::int32_t GoalAmountLeft() const override { return goalAmountLeft_; }
  // Display and completion use different numbers: players see the rabbits, while IsGoalComplete
  // goes by the bushes left.
  std::int32_t VisibleGoalAmountLeft() const override { return rabbitAmount_; }
  bool ShouldShowCollectionAnimation(const Piece* piece) const override {
    auto* state = piece->States.GetState<RabbitBushState>();
    return state && system_.RabbitPresenceChecker.DoesAnyRabbitHaveThisHomeState(state);
  }
  bool PieceHitForGoal(Piece* piece) override {
    if (!IsMatch(piece)) return false;
    // Lowered before the events, so that listeners read the new amount.
    --goalAmountLeft_;
    PieceCollected(piece);
    InvokeChanged();
    return true;
  }

 private:
  using DefaultGoalLogicBase::IsMatch;
  RabbitBushSystem& system_;
  std::int32_t rabbitAmount_ = 0, goalAmountLeft_ = 0;
};

}  // namespace

IGoalData* RabbitBush::CreateLogic(GameBoard& gameBoard, const LevelGoal& assetGoal) const {
  return gameBoard.Make<RabbitBushCollectionLogic>(gameBoard, assetGoal);
}

}  // namespace DunmereGameBoard
