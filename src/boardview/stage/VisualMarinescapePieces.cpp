/*
 * Creates the extra pieces that a level's data places in the sea scene and hangs them on a
 * positioner's pivot. A new board first clears the old pieces, then finds a positioner, then adds
 * the pieces one by one. Realigning the board later moves only the pivot, and the pieces follow as
 * its children. One positioner fits the pivot to the board as seen through another camera, the
 * other puts it at the board's own origin.
 */
#include "boardview/stage/VisualMarinescapePieces.h"

#include <fmt/format.h>

#include <cmath>

#include "board/kernel/BoardSerializer.h"
#include "boardview/core/GameObjectPool.h"
#include "engine/core/Errors.h"

namespace DunmereGameBoard {

TYPE(VisualMarinescapePiecesSystem)
TYPE(MarinescapePiecePositioner)
TYPE(MarinescapePiecePositioner2d)

namespace {

// Holds references to the boards, so it is meant to live only for the call it is passed to.
class MarinescapePiecePositionContext final : public IMarinescapePiecePositionContext {
 public:
  MarinescapePiecePositionContext(Vec3 start, Vec3 end, DunmereGameBoard::VisualBoard& visualBoard,
                                  DunmereGameBoard::GameBoard& gameBoard)
      : start_(start), end_(end), visualBoard_(visualBoard), gameBoard_(gameBoard) {}
  Vec3 GameBoardStartViewport() const override { return start_; }
  Vec3 GameBoardEndViewport() const override { return end_; }
  DunmereGameBoard::VisualBoard& VisualBoard() const override { return visualBoard_; }
  DunmereGameBoard::GameBoard& GameBoard() const override { return gameBoard_; }

 private:
  Vec3 start_, end_;
  DunmereGameBoard::VisualBoard& visualBoard_;
  DunmereGameBoard::GameBoard& gameBoard_;
};

void Hang(const MarinescapePiece& piece, Place& pivot, const Object& positioner) {
  if (!piece.VisualPiece) return;
  Place* visual = piece.VisualPiece->place();
  visual->setParent(&pivot);
  LayerHelper::SetLayerRecursively(visual->object(), positioner.layer());
  // Set after the parent, so the piece's cell position counts in units of the pivot and scales
  // with it.
  visual->setPosition({piece.Data->Pos().ToVector2(), 0});
}

}  // namespace

void VisualMarinescapePiecesSystem::OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) {
  currentGameBoard_ = &gameBoard;
  visualBoard_ = &visualBoard;
  // Comes before the data is checked, so a level without such pieces still loses those of the last
  // one.
  RemovePieces();  // of the stage before
  const auto* data = gameBoard.LevelData().GetData<MarinescapePieces>();
  if (!data) return;
  FindPositioner();
  for (const PieceData& piece : data->Pieces) AddPiece(piece);
}

void VisualMarinescapePiecesSystem::FindPositioner() {
  // A positioner found earlier is kept as long as both pointers hold; otherwise the sea scene is
  // searched first and the objects below the board second.
  if (positioner_ && positionerComponent_) return;
  positioner_ = nullptr;
  if (auto* scene = visualMarinescapeSystem ? visualMarinescapeSystem->Marinescape() : nullptr)
    positioner_ = scene->ComponentRetriever()->GetComponent<IMarinescapePiecePositioner>();
  if (!positioner_) positioner_ = visualBoard_->object()->getBelow<IMarinescapePiecePositioner>(true);
  positionerComponent_ = dynamic_cast<Component*>(positioner_);
}

void VisualMarinescapePiecesSystem::AddPiece(const PieceData& data) {
  const PieceDefinition* definition = currentGameBoard_->PieceDefinitionDatabase.TryGet(data.Id);
  if (!definition)
    return engine::logError(fmt::format("A piece of the sea scene is left out: there is no \"{}\"", data.Id));
  // The piece is made in the board's Region, which is why RemovePieces destroys only the visual.
  auto* piece = currentGameBoard_->Region.make<Piece>(*definition, *currentGameBoard_);
  BoardSerializer::DeserializePieceData(data, *piece, nullptr);
  piece->InitializeCellOccupancy();
  VisualPiece* visual = visualBoard_->CreateVisualPieceInstance(data.Id);
  if (!visual) return;
  visual->Created(*piece, *visualBoard_);
  // Keeps the address of the level's own entry, so that data must outlive pieces_.
  pieces_.push_back({&data, piece, visual});
  // The reference is good for this call only, since a later push_back may move the entries.
  if (positioner_) positioner_->PositionPiece(pieces_.back());
}

void VisualMarinescapePiecesSystem::RemovePieces() {
  // The list is emptied first, so nothing finds a piece whose visual is being destroyed.
  for (const MarinescapePiece& piece : std::exchange(pieces_, {}))
    if (piece.VisualPiece) engine::destroy(piece.VisualPiece->object());
}

void VisualMarinescapePiecesSystem::OnBoardRealigned() {
  // The exchange comes last, so the flag is used up only when there is a positioner to call. After
  // that, further realignments do nothing until it is set again.
  if (!positioner_ || !positionerComponent_ || !std::exchange(aligningEnabled_, false)) return;
  auto seen = [&](std::int32_t x) {
    Vec2 at = visualBoard_->CoordToViewportPoint({x, 0});
    return Vec3{at.x, at.y, 0};
  };
  positioner_->OnBoardRealigned(MarinescapePiecePositionContext(
      seen(0), seen(currentGameBoard_->Cells.Columns()), *visualBoard_, *currentGameBoard_));
}

// Finds where the camera's ray through a viewport point meets the plane z = 0 of the parent's
// space.
Vec3 MarinescapePiecePositioner::Project(Vec3 viewport) const {
  const engine::Ray ray = marinescapesCamera->viewportRay(viewport.xy());
  const Vec3 origin = parent->pointFromWorld(ray.origin);
  // The direction is the difference of two converted points, so the parent's shift cancels out
  // while its turn and scale remain.
  const engine::Ray local{origin, parent->pointFromWorld(ray.origin + ray.direction) - origin};
  float distance = 0;
  // A ray that misses the plane has no usable point, so the error ends the alignment before the
  // pivot is touched.
  if (!local.meetsPlane({0, 0, 1}, {}, distance)) throw engine::Error("Ray cannot hit plane");
  return local.at(distance);
}

void MarinescapePiecePositioner::OnBoardRealigned(const IMarinescapePiecePositionContext& context) {
  const Vec3 start = Project(context.GameBoardStartViewport()), end = Project(context.GameBoardEndViewport());
  // The distance between both ends is divided by 9: ends at -4.5 and 4.5 give scale 1, ends 4.5
  // apart give 0.5.
  const float scale = std::abs(start.x - end.x) / 9;
  pivot->setWorldPosition(parent->pointToWorld(start));
  pivot->setScale({scale, scale, scale});
}
void MarinescapePiecePositioner::PositionPiece(const MarinescapePiece& piece) {
  Hang(piece, *pivot, *object());
}

void MarinescapePiecePositioner2d::OnBoardRealigned(const IMarinescapePiecePositionContext& context) {
  const Vec2 at = context.VisualBoard().BoardPosToWorldPos({0, 0});
  // Only x and y follow the board; the pivot keeps its depth and its scale.
  pivot->setWorldPosition({at.x, at.y, pivot->worldPosition().z});
}
void MarinescapePiecePositioner2d::PositionPiece(const MarinescapePiece& piece) {
  Hang(piece, *pivot, *object());
}

}  // namespace DunmereGameBoard
