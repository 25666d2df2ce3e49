/*
 * Turns attack components into lists of cell offsets, replaces removed containers and exchanges
 * plain pieces for power pieces. Containers and the utility both hang on the board's piece events:
 * a container's successor is made while its removal is being announced, and the utility passes on
 * additions and hits of pieces with a Power component as events of its own. Placing runs from
 * choosing a cell through an optional animation to removal and creation, with targeted_ keeping
 * pieces reserved in between. Detonation attacks the cells of power pieces and leaves the rest to
 * the attack system.
 */
#include "board/powers/PowerPieces.h"

#include <algorithm>

#include "engine/core/Environment.h"

namespace DunmereGameBoard {

TYPE(RemovedByComboState)
TYPE(SpawnedByMagicState)
TYPE(RemovedByMagicSwapState)
TYPE(LineAttackFormation)
TYPE(NeighbourAttackFormation)
TYPE(SquareAttackFormation)
TYPE(PowerPieceContainer)

PowerPieceType PowerPieceTypeOf(std::string_view id) {
  if (id == "v" || id == "h") return PowerPieceType::Rocket;
  if (id == "b") return PowerPieceType::Bomb;
  if (id == "s") return PowerPieceType::Seeker;
  return id == "m" ? PowerPieceType::Magic : PowerPieceType::Invalid;
}

std::vector<Coord> LineAttackFormation::GetFormation() const {
  std::vector<Coord> cells{Coord::Zero};
  Coord along = direction == Direction::Horizontal ? Coord::Right : Coord::Up;
  // The bound is exclusive: with MAX_DISTANCE 10 the arms reach offsets 1 to 9 both ways, 19 cells
  // with the centre. Nothing is clipped to the board here.
  for (std::int32_t i = 1; i < MAX_DISTANCE; ++i) {
    cells.push_back(along * i);
    cells.push_back(along * -i);
  }
  return cells;
}
std::vector<Coord> NeighbourAttackFormation::GetFormation() const {
  return {Coord::Zero, Coord::Right, Coord::Left, Coord::Up, Coord::Down};
}
std::vector<Coord> SquareAttackFormation::OfSize(std::int32_t size) {
  return CoordTransformation::GetSquare({-size, -size}, {size, size});
}

PowerPieceContainerSystem::PowerPieceContainerSystem(Pieces& pieces) {
  pieces.PieceRemoved.add([&pieces, random = static_cast<IRandom*>(nullptr)](Piece* piece) mutable {
    auto* container = piece->GetComponent<PowerPieceContainer>();
    Cell* cell = piece->GetCell();
    if (!container || container->spawnablePieces.empty() || !cell) return;
    // The container gives up its cell before the new piece is created there; cell was read
    // beforehand because its coordinate is still needed.
    piece->SetCell(nullptr);
    auto count = static_cast<std::int32_t>(container->spawnablePieces.size());
    if (!random) random = piece->Board().CreateRandom();
    pieces.CreatePieceAt(container->spawnablePieces[static_cast<std::size_t>(random->Range(0, count))],
                         cell->coord);
  });
}

PowerPieceUtility::PowerPieceUtility(GameBoard& gameBoard)
    : gameBoard_(gameBoard), attack_(*gameBoard.Attacking()) {
  gameBoard.Pieces.PieceAdded.add([this](Piece* piece) {
    if (piece->GetComponent<Power>()) PowerPieceCreated(piece);
  });
  // Drops the reservation, so that targeted_ keeps no pointer to a removed piece.
  gameBoard.Pieces.PieceRemoved.add([this](Piece* piece) { std::erase(targeted_, piece); });
  attack_.PieceHit.add([this](const HitInfo& hit) {
    if (hit.piece->GetComponent<Power>()) PowerPieceHit(hit.piece);
  });
}

bool PowerPieceUtility::IsTargetable(const Piece* piece) const {
  const Cell* cell = piece ? piece->GetCell() : nullptr;
  return cell && !cell->HasPieceAboveMainLayer() && !piece->IsBusy() && piece->Definition().id == "n" &&
         std::find(targeted_.begin(), targeted_.end(), piece) == targeted_.end();
}

bool PowerPieceUtility::IsItPossibleToPlaceAny() const {
  bool possible = false;
  // possible is overwritten at each visit, so the answer rests on Iterate ending at the first cell
  // for which the callback returns true.
  gameBoard_.Cells.Iterate(OnlyEnabledCells,
                           [&](Cell* cell) { return possible = IsTargetable(cell->GetPiece()); });
  return possible;
}

Cell* PowerPieceUtility::ChooseReplaceablePosition() {
  std::vector<Cell*> cells;
  gameBoard_.Cells.Iterate(OnlyEnabledCells, [&](Cell* cell) {
    if (IsTargetable(cell->GetPiece())) cells.push_back(cell);
  });
  if (cells.empty()) return nullptr;
  auto count = static_cast<std::int32_t>(cells.size());
  for (std::int32_t i = 0; i < count - 1; ++i)
    std::swap(cells[static_cast<std::size_t>(i)],
              cells[static_cast<std::size_t>(engine::environment().random.range(i, count))]);
  // Reserves the piece, so that a second placement started while the first one's animation runs
  // picks another.
  targeted_.push_back(cells[0]->GetPiece());
  return cells[0];
}

Step PowerPieceUtility::PlacePowerPieceOfType(std::string id, std::function<Step(Coord)> animation) {
  Cell* cell = ChooseReplaceablePosition();
  if (!cell) co_return;
  if (animation) co_yield animation(cell->coord);
  // The cell is asked again because the animation took time and its piece may have changed or
  // gone. The goal is credited before Remove takes the piece away.
  if (Piece* piece = cell->GetPiece()) {
    gameBoard_.Pieces.CollectForGoal(piece);
    gameBoard_.Pieces.Remove(piece);
  }
  if (Piece* placed = gameBoard_.Pieces.CreatePieceAt(id, cell->coord)) PowerPiecePlaced(placed);
}

std::vector<Piece*> PowerPieceUtility::IteratePowerPiecesOnBoard() const {
  std::vector<Piece*> powers;
  gameBoard_.Cells.Iterate(OnlyEnabledCells, [&](Cell* cell) {
    if (Piece* piece = cell->GetPiece(); piece && piece->GetComponent<Power>()) powers.push_back(piece);
  });
  return powers;
}

void PowerPieceUtility::DetonateAllPowerPieces() {
  AttackScope* scope = attack_.CreateAttackScope(MatchColors::None);
  for (Piece* piece : IteratePowerPiecesOnBoard())
    scope->AttackCell(piece->GetCell()->coord, HitType::Power, nullptr);
}

Piece* PowerPieceUtility::TryDetonateAPowerPiece() {
  std::vector<Piece*> powers = IteratePowerPiecesOnBoard();
  if (powers.empty()) return nullptr;
  attack_.CreateAttackScope(MatchColors::None)
      ->AttackCell(powers[0]->GetCell()->coord, HitType::Power, nullptr);
  return powers[0];
}

}  // namespace DunmereGameBoard
