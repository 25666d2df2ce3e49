/*
 * Draws all pieces of the spreading kind as one mesh. When a board arrives, the system asks its
 * SpreaderSystem for the definition to look for, subscribes to added and removed pieces, collects
 * those already there and builds the mesh. Later changes only mark the list as dirty, and frame
 * builds the mesh anew, once for however many pieces changed since the last frame.
 */
#include "boardview/blockers/VisualSpreadable.h"

#include "board/blockers/Spreader.h"
#include "boardview/core/Feedback.h"
#include "boardview/core/VisualBoard.h"
#include "boardview/shapes/TileMesh.h"

namespace DunmereGameBoard {

TYPE(VisualSpreadable)
TYPE(VisualSpreadableSystem)

void VisualSpreadableSystem::OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) {
  auto* spreader = gameBoard.GetSystem<SpreaderSystem>();
  spreadableDefinition_ = spreader ? spreader->SpreadingPieceDefinition() : nullptr;
  // A board without a spreading piece needs no subscriptions, and the list of pieces stays empty.
  if (!spreadableDefinition_) return;
  removed_ = gameBoard.Pieces.PieceRemoved.add(Ref<Component>(this),
                                               [this](Piece* piece) { LogicalPieceDestroyed(piece); });
  added_ = gameBoard.Pieces.PieceAdded.add(Ref<Component>(this), [this, &visualBoard](Piece* piece) {
    LogicalPieceCreated(piece);
    if (IsSpreaderPiece(piece)) visualBoard.SoundPlayer().Play(spread.get());
  });
  // Pieces that are there from the start are added directly and not through the event's handler,
  // so they make no spreading sound.
  for (Piece* piece : gameBoard.Pieces.IteratePieces(AllCells)) LogicalPieceCreated(piece);
  BuildMesh();
}

void VisualSpreadableSystem::OnGameBoardLeaving(GameBoard&, VisualBoard&) {
  // The subscriptions go first, so that no piece of the old board can get into the list after it
  // is cleared.
  added_.remove();
  removed_.remove();
  spreaderPieces_.clear();
  tileMesh->Clear();
}

void VisualSpreadableSystem::LogicalPieceCreated(Piece* piece) {
  if (!IsSpreaderPiece(piece)) return;
  spreaderPieces_.push_back(piece);
  isDirty_ = true;
}
void VisualSpreadableSystem::LogicalPieceDestroyed(Piece* piece) {
  // Only the address is compared, so a piece of another kind is simply not found and causes no
  // rebuild.
  if (std::erase(spreaderPieces_, piece)) isDirty_ = true;
}

void VisualSpreadableSystem::frame() {
  if (isDirty_) BuildMesh();
}

void VisualSpreadableSystem::BuildMesh() {
  isDirty_ = false;
  std::vector<Point> points;
  // A piece without a cell stays in the list but gives no tile. Positions are read only here, when
  // the list has changed.
  for (const Piece* piece : spreaderPieces_)
    if (const Cell* cell = piece->GetCell()) points.emplace_back(cell->coord.x, cell->coord.y);
  tileMesh->Clear();
  // With no tiles left, the cleared mesh is the right result and nothing is built.
  if (!points.empty()) tileMesh->Build(points);
}

}  // namespace DunmereGameBoard
