#pragma once

#include "board/rules/Goals.h"
#include "boardview/core/VisualComponent.h"

namespace DunmereGameBoard {

class VisualAnimatingGoalPiece;

// The picture of one kind of goal.
class VisualGoalPiece : public Component {
 public:
  void fields(engine::Fields& f) override { f("pieceReference", pieceReference); }
  const std::string& Id() const { return pieceReference; }
  virtual void Initialize(MatchColors colors) = 0;
  virtual void InitializedFromVisualPiece(VisualPiece*) {}  // before a flight, with the collected piece
  virtual void Enable() { object()->setActive(true); }
  virtual void Disable() { object()->setActive(false); }
  std::string pieceReference;  // the id of the piece it stands for
};

struct VisualGoalInfo {
  IGoalData* GoalData = nullptr;
  VisualAnimatingGoalPiece* VisualPiece = nullptr;
};

// A copy of a collected piece that flies into the goal panel.
class VisualAnimatingGoalPiece : public VisualGoalPiece {
 public:
  using Done = std::function<void(const VisualGoalInfo&)>;
  virtual Step Animate(Vec3 from, Vec3 to, Vec2 goalSize, float delay, VisualGoalInfo info, Done onDone) = 0;
  virtual bool ScaleToCollectGoalArea() const { return true; }
};

}  // namespace DunmereGameBoard
