#pragma once

#include "board/kernel/GameBoard.h"
#include "board/powers/PowerTargets.h"
#include "engine/math/Curve.h"

namespace DunmereGameBoard {

class SeekerSettings final : public BoardSettings {
 public:
  void fields(engine::Fields& f) override {
    f("startSpeed", startSpeed), f("searchDuration", searchDuration),
        f("intervalBetweenSearches", intervalBetweenSearches);
    f("liftOffTime", liftOffTime),
        f("positionOverTimeDuringInitialHover", positionOverTimeDuringInitialHover);
    f("positionOverTimeDuringAttack", positionOverTimeDuringAttack),
        f("hoverDistanceFromOrigin", hoverDistanceFromOrigin);
  }
  float startSpeed = 14;  // cells a second
  float searchDuration = 0.45f, intervalBetweenSearches = 0.15f, liftOffTime = 0.12f;
  engine::Curve positionOverTimeDuringInitialHover{"0=0 1=1"}, positionOverTimeDuringAttack{"0=0 1=1"};
  float hoverDistanceFromOrigin = 1.5f;
};

// Lets every seeker of the board fly with a second one.
class SeekerSystem final : public ISystem {
 public:
  bool DoubleSeekersEnabled = false;
};

enum class SeekerPhase : std::int32_t { Hovering = 0, Attacking = 1 };

// One seeker in flight; the presentation draws it from this. Positions in cells.
class ActivatedSeekerState final : public IBusyState {
 public:
  explicit ActivatedSeekerState(Coord start) : position(start.ToVector2()) {}
  engine::Vec2 position;
  PowerTarget target;
  bool reachedTarget = false;
  float speed = 0;
  SeekerPhase phase = SeekerPhase::Hovering;
  float normalizedPhaseProgress = 0;
};

// On a piece that a seeker carries: where it is set off.
class SeekerPayload final : public State<SeekerPayload> {
 public:
  bool SameValues(const SeekerPayload& o) const { return Target == o.Target; }
  Coord Target;
};

// Something more that a seeker does to the cell it hits.
class ICustomSeekerAttackRule {
 public:
  virtual void Handle(Piece* piece, Coord coord, AttackScope* attackScope) const = 0;

 protected:
  ~ICustomSeekerAttackRule() = default;
};

// Propeller: flies to the best target on the board.
class Seeker final : public PieceComponent {
 public:
  void PieceInitialized(Piece& piece) const override;

 private:
  Step DeathSequence(Piece* piece) const;
};

namespace SeekerUtility {

struct Callbacks {
  std::function<void(ActivatedSeekerState*, Piece*)> updateTarget;
  std::function<void(Coord)> lockTarget;
  std::function<void(Coord, Piece*)> attackTarget;
};

Step RunSeeker(ActivatedSeekerState* state, Piece* seeker, const SeekerSettings* settings,
               engine::Vec2 hoverTarget, Callbacks callbacks);
// A second piece of the seeker's kind, off its cell and ready to fly; its state is its busy state.
Piece* CreateFlyingSeeker(const Piece* like, Coord origin);
// From the origin towards the middle of the board.
engine::Vec2 HoverPointTowardsCentre(const Cells& cells, Coord origin, float distance);
void DoNeighbourDamage(Coord at, GameBoardBase& board, Piece* attacker);
// At once, by an attack of the seeker's own: several may strike one piece.
void HitTarget(Coord at, Piece* seeker);
void HandleCustomAttackRules(Piece* piece, Coord coord, AttackScope* attackScope);

}  // namespace SeekerUtility
}  // namespace DunmereGameBoard
