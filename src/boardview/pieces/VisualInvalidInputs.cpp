/*
 * Passes an invalid tap on to the top piece in the tapped cell, if the board takes input just
 * then. That piece's own component decides what is seen; ShakeAboutZ is the movement that two of
 * them share.
 */
#include "boardview/pieces/VisualInvalidInputs.h"

#include "boardview/core/VisualBoard.h"
#include "boardview/core/VisualPiece.h"

namespace DunmereGameBoard {

TYPE(VisualInvalidInputs)
TYPE(InvalidInputShake)
TYPE(MultiCellInvalidInputVisuals)

void VisualInvalidInputs::OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) {
  // A Ref, so the handler finds null once the board is gone.
  Ref<VisualBoard> board = &visualBoard;
  gameBoard.Input.InvalidTap.add(Ref<Component>(this), [board, &gameBoard](Coord at) {
    VisualPiece* piece =
        board && gameBoard.Input.IsBoardInteractable() ? board->TryGetTopVisualPieceInCell(at) : nullptr;
    if (!piece) return;
    // The variant with info goes first; a piece that has both kinds shows only this one.
    if (auto* withInfo = piece->object()->get<ICustomInvalidTapVisualsWithInfo>())
      withInfo->VisualizeInvalidTap({at, &*board});
    else if (auto* plain = piece->object()->get<ICustomInvalidTapVisuals>())
      plain->VisualizeInvalidTap();
  });
}

Step ShakeAboutZ(Ref<Place> pivot, Vec3 rest, Curve zEuler, float duration) {
  // The curve is read from 0 to just below 1, whatever the duration. A duration of 0 skips the
  // loop, and with it the division, and goes straight to rest.
  for (float t = 0; t < duration && pivot; t += engine::environment().delta) {
    pivot->setEuler({rest.x, rest.y, zEuler.evaluate(t / duration)});
    co_yield nullptr;
  }
  if (pivot) pivot->setEuler(rest);
}

}  // namespace DunmereGameBoard
