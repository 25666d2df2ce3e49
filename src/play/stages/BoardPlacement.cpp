/*
 * Places and scales the board within the level's view. The aligner and the fitter remember the
 * attempt they are given and measure again whenever its stage changes. In a sea scene, the
 * positioner copies its own rectangle to the aligner's and then has it refresh.
 */
#include "play/stages/BoardPlacement.h"

#include <algorithm>

#include "engine/core/Environment.h"

namespace DunmereGameBoard {

TYPE(BoardRootAligner)
TYPE(VisualBoardFitter)
TYPE(ScaleTransformFromRect)
TYPE(VisualMarinescapeGameBoardPositioner)

void BoardRootAligner::VisualAttemptCreated(IVisualLevelAttempt& attempt) {
  visualBoard_ = &attempt.VisualBoard();
  attempt.StageChanged.add(Ref<Component>(this), [this](play::ILevelStage&) { Refresh(); });
}

void BoardRootAligner::Refresh() {
  if (!visualBoard_ || !visualBoard_->Board() || !boardRoot) return;
  Rect board = visualBoard_->GetBoardRect(), room = object()->rect()->rect();
  float width = board.width + margin.x, height = board.height + margin.y;
  // A room without height gets aspect 0, which avoids the division and selects the width below.
  float aspect = room.height == 0 ? 0 : room.width / room.height;
  // The tighter side decides. A board of 9 by 11 with margin in a room of 18 by 33 gives 18 / 9 =
  // 2, which a maxScale_ of 1 cuts to 1.
  float scale = std::min(aspect > width / height ? room.height / height : room.width / width, maxScale_);
  boardRoot->setScale({scale, scale, 1});
  boardRoot->setPosition({-scale * board.center().x, -scale * board.center().y, 0});
  for (auto* listener : object()->getAllAbove<IBoardRootAlignerListener>()) listener->OnBoardRealigned();
}

void VisualBoardFitter::VisualAttemptCreated(IVisualLevelAttempt& attempt) {
  attempt_ = &attempt;
  attempt.StageChanged.add(Ref<Component>(this), [this](play::ILevelStage&) { Fit(); });
}
void VisualBoardFitter::Fit() {
  if (!attempt_) return;
  engine::logInfo("Fitting board");
  attempt_->AlignToRect(object()->rect());
}

void VisualMarinescapeGameBoardPositioner::MarinescapeInitialized(VisualBoard& visualBoard) {
  auto* aligner = visualBoard.BoardRoot()->object()->getAbove<BoardRootAligner>();
  if (!aligner) return;
  RectPlace* board = aligner->object()->rect();
  board->setAnchors(rectTransform->anchorMin(), rectTransform->anchorMax());
  board->setSizeDelta(rectTransform->sizeDelta());
  board->setAnchoredPosition(rectTransform->anchoredPosition());
  // Must come last, as it measures the rectangle set above.
  aligner->Refresh();
}

}  // namespace DunmereGameBoard
