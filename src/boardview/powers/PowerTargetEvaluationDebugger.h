#pragma once

#include "board/powers/PowerTargets.h"
#include "boardview/core/VisualSystem.h"

namespace DunmereGameBoard {

// For whoever tunes seekers: what each cell of the board is worth to one, the best in green. A console
// command shows it.
class PowerTargetEvaluationDebugger final : public VisualSystem {
 public:
  static inline bool Shown = false;

  void fields(engine::Fields& f) override { f("box", box); }
  void OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) override;
  void late() override { DrawGUI(); }

  Asset<Object> box;

 private:
  void DrawGUI();

  PowerTargetEvaluation* activePowerTargetEvaluation_ = nullptr;
  Place* boardRoot_ = nullptr;
  std::vector<Ref<Object>> boxes_;
};

}  // namespace DunmereGameBoard
