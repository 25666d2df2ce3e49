/*
 * Declares the launcher, its state per piece, the test for whether its goal is reached, and the
 * system that runs them. The component holds the settings from the definition and copies them into
 * the state of each piece, where the hits are counted. The system works from the state, but takes
 * the kind of piece to replace from the component.
 */
#pragma once

#include "board/kernel/GameBoard.h"
#include "board/rules/Goals.h"

namespace DunmereGameBoard {

class IGoalData;
class IGoalsTracker;

class LauncherState final : public State<LauncherState> {
 public:
  LauncherState() = default;
  // Copies the four settings only. A copy starts with no hits, enabled and without the listeners
  // of the original, so a new setting has to be added here, in SameValues and in fields.
  LauncherState(const LauncherState& o)
      : State(o),
        HitsNeededToSpawn(o.HitsNeededToSpawn),
        DisableAfterGoalIsReached(o.DisableAfterGoalIsReached),
        SpawnAmount(o.SpawnAmount),
        ColorToSpawn(o.ColorToSpawn) {}
  // Progress is left out: two launchers with equal settings are the same even if one has taken 2
  // hits and the other none.
  bool SameValues(const LauncherState& o) const {
    return HitsNeededToSpawn == o.HitsNeededToSpawn && SpawnAmount == o.SpawnAmount &&
           DisableAfterGoalIsReached == o.DisableAfterGoalIsReached && ColorToSpawn == o.ColorToSpawn;
  }
  void fields(engine::Fields& f) override {
    f("hn", HitsNeededToSpawn), f("dg", DisableAfterGoalIsReached), f("sa", SpawnAmount),
        f("cts", ColorToSpawn);
  }
  void Hit(std::int32_t damage) {
    Hits += damage;
    HitsChanged();
  }
  void ResetHits() {
    Hits = 0;
    HitsChanged();
  }
  // Nothing here enables it again.
  void Disable() {
    IsDisabled = true;
    IsDisabledChanged();
  }

  std::int32_t HitsNeededToSpawn = 0;
  bool DisableAfterGoalIsReached = false;
  std::int32_t SpawnAmount = 0;
  MatchColors ColorToSpawn = MatchColors::None;
  std::int32_t Hits = 0;  // since it last fired
  bool IsDisabled = false;
  engine::Event<> HitsChanged, IsDisabledChanged;
};

// Puffer: after some hits it turns pieces elsewhere on the board into goal pieces of its colour.
class Launcher final : public PieceComponentWith<LauncherState> {
 public:
  // The names differ only in their first letter: the left side is the state of one piece, the
  // right side the shared definition.
  void SetInitialState(LauncherState& state) const override {
    state.HitsNeededToSpawn = hitsNeededToSpawn;
    state.DisableAfterGoalIsReached = disableAfterGoalIsReached;
    state.SpawnAmount = spawnAmount;
    state.ColorToSpawn = colorToSpawn;
  }
  const std::string& PieceToReplace() const { return pieceToReplace; }
  void fields(engine::Fields& f) override {
    f("pieceToReplace", pieceToReplace), f("disableAfterGoalIsReached", disableAfterGoalIsReached);
    f("hitsNeededToSpawn", hitsNeededToSpawn), f("spawnAmount", spawnAmount), f("colorToSpawn", colorToSpawn);
  }
  std::string pieceToReplace;
  bool disableAfterGoalIsReached = true;
  std::int32_t hitsNeededToSpawn = 3, spawnAmount = 3;
  MatchColors colorToSpawn = MatchColors::Pink;
};

// Tells whether a launcher still has something to do.
class LauncherGoalTracking final {
 public:
  LauncherGoalTracking(IGoalsTracker& goalsTracker, Cells& cells)
      : goalsTracker_(goalsTracker), cells_(cells) {}
  // Reached already, or what lies on the board is enough.
  bool HasReachedGoal(const LauncherState& state, const Launcher& launcher) const;
  // Counts cells, not pieces, so a cell with two matches adds one.
  bool HasEnoughPiecesOnBoardToCompleteGoal(const IGoalData& goal) const;

 private:
  IGoalsTracker& goalsTracker_;
  Cells& cells_;
};

class LauncherSystem final : public ISystem, public ITickableSystem {
 public:
  LauncherSystem(GameBoard& gameBoard, IGoalsTracker& goalsTracker, AttackSystem& attackSystem);
  void Tick() override;

  // The type carries its namespace because the member has the same name and hides it inside the
  // class.
  const DunmereGameBoard::LauncherGoalTracking LauncherGoalTracking;
  engine::Event<const Piece&, Coord> PieceSpawned;  // by this launcher

 private:
  void OnPieceHit(const HitInfo& hitInfo);
  void SpawnPieces(const Piece& from, const LauncherState& state, const Launcher& launcher);
  void DisableAllLaunchersWithCompletedGoal();

  Pieces& pieces_;
  // Drives the choice of pieces to replace; created from the board in the constructor.
  IRandom& random_;
  // Holds the pieces that have a Launcher component, so that disabling them needs no search of the
  // board.
  PieceTrackingList launchers_;
  // Set by a new piece or a changed goal and cleared by Tick, so many changes between two ticks
  // cost one pass.
  bool isDirty_ = false;
};

}  // namespace DunmereGameBoard
