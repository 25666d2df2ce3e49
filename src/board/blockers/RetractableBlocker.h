#pragma once

#include "board/kernel/GameBoard.h"
#include "board/rules/Gravity.h"

namespace DunmereGameBoard {

enum class RetractableBlockerDirection : std::int32_t {
  End = 0,
  Up = 1,
  Down = 2,
  Left = 3,
  Right = 4,
  UpLeft = 5,
  UpRight = 6,
  DownLeft = 7,
  DownRight = 8
};
ENUM(RetractableBlockerDirection, End, Up, Down, Left, Right, UpLeft, UpRight, DownLeft, DownRight)
Coord DirectionCoord(RetractableBlockerDirection direction);

// One link of a chain; the one without a parent is its head.
class RetractableBlockerState final : public State<RetractableBlockerState> {
 public:
  RetractableBlockerState() = default;
  RetractableBlockerState(const RetractableBlockerState& o) : State(o), Direction(o.Direction) {}
  bool SameValues(const RetractableBlockerState& o) const { return Direction == o.Direction; }
  void fields(engine::Fields& f) override { f("d", Direction); }

  bool CanBeAttackedByScope(const AttackScope* scope) const;
  void ConsumeScope(const AttackScope* scope);
  void EmitDeathStarted() { DeathStarted(); }

  RetractableBlockerDirection Direction = RetractableBlockerDirection::End;  // where the next link lies
  RetractableBlockerState* Parent = nullptr;                                 // towards the head
  RetractableBlockerState* Child = nullptr;
  engine::Event<> DeathStarted;  // it may still wait for its predecessor to go

 private:
  std::vector<const AttackScope*> consumedAttackScopes_;
};

class RetractableBlockerBusyState final : public IBusyState {
 public:
  float RetractionPercent = 0;  // 0 to 1
};

// Eel, squid arm and rope: a link of a chain that is broken from its head: a hit anywhere climbs up, and the
// head draws back into the next one.
class RetractableBlocker final : public PieceComponentWith<RetractableBlockerState>,
                                 public IDiagonalGravityBlocker {
 public:
  static constexpr float RETRACTION_SPEED = 4;  // a second
  void PieceInitialized(Piece& piece) const override;
  bool ShouldBlockDiagonalGravity(const Cell* target, const Piece* blockPiece,
                                  const Cell* fallingFrom) const override;
  bool AllowDirectionChange() const { return allowDirectionChange; }
  void fields(engine::Fields& f) override {
    f("allowDirectionChange", allowDirectionChange), f("deathDuration", deathDuration);
  }
  bool allowDirectionChange = true;  // it may link to one that points elsewhere
  float deathDuration = 1;           // of the last of a chain, at its end

 private:
  static void PieceWasHit(Piece* piece, const HitInfo& info);
  Step DeathSequence(Piece* piece) const;
};

// Links the blockers of a level into chains and ends those that are left alone.
class RetractableBlockerSystem final : public ISystem,
                                       public ITickableSystem,
                                       public ILevelDataLoadingSystem {
 public:
  explicit RetractableBlockerSystem(GameBoard& gameBoard);
  void LoadLevelData(const LevelData&) override { BuildChains(); }
  void Start() override { DestroySoloBlockers(); }
  void Tick() override;

 private:
  void PieceAdded(Piece* piece);
  void PieceRemoved(Piece* piece);
  void BuildChains();
  void DestroySoloBlockers();

  GameBoard& gameBoard_;
  std::vector<Piece*> activeBlockers_;
  bool dirty_ = false;
};

}  // namespace DunmereGameBoard
