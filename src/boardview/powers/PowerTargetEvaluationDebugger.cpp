/*
 * Draws a box with a number on each target cell while the static flag Shown is set. The console
 * command flips the flag, the load hook clears it, and the late pass reads it. The boxes are kept
 * in a list that grows on demand and is reused, so a shorter target list or a cleared flag only
 * hides boxes.
 */
#include "boardview/powers/PowerTargetEvaluationDebugger.h"

#include "boardview/core/VisualBoard.h"
#include "engine/canvas/Image.h"
#include "engine/canvas/Text.h"
#include "engine/core/App.h"
#include "foundation/console/Console.h"

namespace DunmereGameBoard {

TYPE(PowerTargetEvaluationDebugger)

namespace {

void hideTargets() {
  PowerTargetEvaluationDebugger::Shown = false;
}
LOAD_HOOK(Reset, 0, hideTargets)

bool toggleTargets() {
  return PowerTargetEvaluationDebugger::Shown = !PowerTargetEvaluationDebugger::Shown;
}
CONSOLE_COMMAND("Seekers.ToggleTargets", "Show or hide what each cell is worth to a seeker", toggleTargets)

}  // namespace

void PowerTargetEvaluationDebugger::OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) {
  activePowerTargetEvaluation_ = gameBoard.GetSystem<PowerTargetEvaluation>();
  boardRoot_ = visualBoard.BoardRoot();
}

void PowerTargetEvaluationDebugger::DrawGUI() {
  std::size_t shown = 0;
  if (Shown && activePowerTargetEvaluation_ && boardRoot_->object()->activeInScene()) {
    bool best = true;
    for (const TargetValue& value : activePowerTargetEvaluation_->GetTargetValues({}, nullptr, nullptr)) {
      // Taken before the check for a cell, so green belongs to the first entry alone: if that one
      // has no cell, no box is green.
      const bool first = std::exchange(best, false);
      if (!value.target) continue;  // a battle's target beside the board
      // The count of boxes in use has reached the list's size, so one more is made; it stays for
      // later frames.
      if (shown == boxes_.size()) {
        boxes_.emplace_back(engine::instantiate(box.get(), boardRoot_));
        boxes_.back()->setLayer(boardRoot_->object()->layer(), true);
      }
      const Object* one = boxes_[shown++].get();
      const Coord at = value.target->coord;
      // Two greys alternate like a chessboard: (2, 3) adds up to 5 and gets 0.3, (2, 2) gets 0.5.
      const float grey = (at.x + at.y) % 2 ? 0.3f : 0.5f;
      boxes_[shown - 1]->setActive(true);
      one->place()->setPosition({at.ToVector2(), one->place()->position().z});
      one->getBelow<engine::Image>()->setColor(first ? engine::Color{0, 1, 0, 1}
                                                     : engine::Color{grey, grey, grey, 1});
      one->getBelow<engine::Text>()->setText(std::to_string(value.value));
    }
  }
  for (; shown < boxes_.size(); ++shown) boxes_[shown]->setActive(false);
}

}  // namespace DunmereGameBoard
