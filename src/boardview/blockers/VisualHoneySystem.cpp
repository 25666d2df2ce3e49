/*
 * Adds three behaviours to the honeys of a board: leaves on the edges between neighbours, a rustle
 * around a honey that is hit, and a rustle down a column when a piece falls in it. Each is a
 * helper object, built when the board changes and dropped when it leaves. All three learn of
 * honeys through forEachHoney, which covers those present and those created later. The falling
 * helper is polled from frame() through Update, while the hit helper works from events.
 */
#include "boardview/blockers/VisualHoneySystem.h"

#include <algorithm>

#include "board/blockers/Jellies.h"
#include "board/rules/GravityFallLogic.h"
#include "boardview/core/VisualBoard.h"

namespace DunmereGameBoard {

TYPE(VisualHoneySystem)

namespace {

// Calls `add` for each honey that stands or comes.
template <class F>
engine::ScopedToken forEachHoney(VisualBoard& visualBoard, F add) {
  engine::ScopedToken token = visualBoard.VisualPieceCreated.add([add](Piece&, VisualPiece& piece) {
    if (auto* honey = piece.object()->get<VisualHoney>()) add(*honey);
  });
  // The subscription comes first, and this pass covers the pieces that already exist. `add`
  // therefore runs while the helper is still being constructed, so the members it uses must be
  // declared before the token.
  for (VisualPiece* piece : visualBoard.IterateVisualPieces())
    if (auto* honey = piece->object()->get<VisualHoney>()) add(*honey);
  return token;
}

VisualHoney* honeyOf(const VisualBoard& visualBoard, const Piece* piece) {
  VisualPiece* visual = piece ? visualBoard.GetVisualPiece(piece) : nullptr;
  return visual ? visual->object()->get<VisualHoney>() : nullptr;
}

}  // namespace

// --- leaves ------------------------------------------------------------------------------------------------

VisualHoneyLeafCreator::VisualHoneyLeafCreator(VisualBoard& visualBoard, const Settings& settings)
    : visualBoard_(visualBoard),
      settings_(settings),
      created_(forEachHoney(visualBoard, [this](VisualHoney& honey) { TryAddingLeavesOnEdges(honey); })) {}

void VisualHoneyLeafCreator::TryAddingLeavesOnEdges(VisualHoney& honey) {
  Cell* cell = honey.Piece().GetCell();
  if (!cell) return;
  // Also in rooms that open later: honeys that stand from the start are never looked at again.
  visualBoard_.Board()->Cells.GetNeighbors(cell->coord, AllCells, [&](Cell* other) {
    if (!IsCellAboveOrToTheRight(*cell, *other)) return;
    if (VisualHoney* neighbour = TryGetVisualHoneyFromCell(*other)) AddLeavesOnEdge(honey, *neighbour);
  });
}

bool VisualHoneyLeafCreator::IsCellAboveOrToTheRight(const Cell& honeyCell, const Cell& other) {
  // Gives an edge one owner when the honeys on both sides are looked at. For cells (2,3) and (3,3)
  // the test holds from (2,3), but not from (3,3), since 2 < 3.
  return other.coord.x >= honeyCell.coord.x && other.coord.y >= honeyCell.coord.y;
}

VisualHoney* VisualHoneyLeafCreator::TryGetVisualHoneyFromCell(const Cell& cell) const {
  Piece* top = cell.GetTopPiece();
  return top && top->Definition().HasComponent<Honey>() ? honeyOf(visualBoard_, top) : nullptr;
}

void VisualHoneyLeafCreator::AddLeavesOnEdge(VisualHoney& main, VisualHoney& neighbour) {
  const std::int32_t count = settings_.randomRangeOfLeavesPerSide.Random();
  if (count < 1 || settings_.leafPrefabs.empty()) return;
  float distance = 0;
  Vec3 normal;
  const Vec3 mid = GetMidPositionBetweenPieces(*main.VisualPiece, *neighbour.VisualPiece,
                                               settings_.verticalAdjacencyLeafOffset, distance, normal);
  CreateLeavesAtPositions(GetPositionsOfLeavesToCreate(count, mid, distance, normal), main, neighbour);
}

// In the space of the first; `normal` runs along the edge between them.
Vec3 VisualHoneyLeafCreator::GetMidPositionBetweenPieces(const VisualPiece& first, const VisualPiece& second,
                                                         Vec2 verticalOffset, float& distance, Vec3& normal) {
  distance = engine::distance(first.place()->position().xy(), second.place()->position().xy());
  const bool sameRow = first.Piece().GetCell()->coord.y == second.Piece().GetCell()->coord.y;
  normal = sameRow ? Vec3{0, -1, 0} : Vec3{-1, 0, 0};
  // The first honey is the left or lower one, so the edge lies at a positive offset: with pieces 1
  // apart, (0.5, 0, 0) in a row, or (0, 0.5, 0) plus `verticalOffset` in a column.
  return sameRow ? Vec3{distance / 2, 0, 0} : Vec3{verticalOffset.x, verticalOffset.y + distance / 2, 0};
}

std::vector<Vec3> VisualHoneyLeafCreator::GetPositionsOfLeavesToCreate(std::int32_t count, Vec3 mid,
                                                                       float distance, Vec3 normal) {
  std::vector<Vec3> positions;
  // Splits the edge into count + 1 equal parts and puts a leaf on each inner boundary. With
  // distance 1 and count 2 they land at 1/6 and -1/6 along `normal` from the middle; a single leaf
  // lands on the middle itself.
  for (std::int32_t i = 1; i <= count; ++i)
    positions.push_back(mid + normal * (distance / 2) -
                        normal * (distance / static_cast<float>(count + 1) * static_cast<float>(i)));
  return positions;
}

void VisualHoneyLeafCreator::CreateLeavesAtPositions(const std::vector<Vec3>& positions, VisualHoney& parent,
                                                     VisualHoney& neighbour) {
  engine::Random& random = engine::environment().random;
  for (const Vec3& at : positions) {
    const auto kind = random.range(0, static_cast<std::int32_t>(settings_.leafPrefabs.size()));
    auto* leaf = engine::instantiate(settings_.leafPrefabs[static_cast<std::size_t>(kind)].get(),
                                     parent.VisualPiece->place());
    leaf->object()->setLayer(parent.object()->layer(), true);
    parent.ParentedLeaves.emplace_back(leaf);
    // The list already holds this leaf, so with the default setting the first one gets z -0.01 and
    // the second -0.02. The count carries on from one edge of the honey to its next.
    leaf->place()->setPosition(
        {at.x, at.y, settings_.startingLeafZPosition * static_cast<float>(parent.ParentedLeaves.size())});
    const Vec2 turns = settings_.minMaxRandomLeafRotation, sizes = settings_.randomLeafSizeRange;
    leaf->place()->setEuler({0, 0, random.range(turns.x, turns.y)});
    const float size = random.range(sizes.x, sizes.y);
    leaf->place()->setScale({random.range(0, 2) ? size : -size, size, size});
    // The leaf hangs under `parent` but sits on the edge to `neighbour`, so it has to go when that
    // piece is removed. It may be gone already by then, hence the Ref and the test.
    neighbour.Piece().Removed.add(Ref<VisualHoney>(&parent), [&parent, leaf = Ref<VisualHoneyLeaf>(leaf)] {
      if (!leaf) return;
      std::erase(parent.ParentedLeaves, leaf);
      engine::destroy(leaf->object());
    });
  }
}

// --- rustling ----------------------------------------------------------------------------------------------

VisualHoneyAdjacencyAnimator::VisualHoneyAdjacencyAnimator(VisualBoard& visualBoard)
    : visualBoard_(visualBoard), created_(forEachHoney(visualBoard, [this](VisualHoney& honey) {
        honey.Piece().WasHit.add(engine::UntilGone<Component>(&honey), [this](const HitInfo& hit) {
          AnimateHoneys(GetAdjacentHoneys(hit.attackInfo.at));
        });
      })) {}

std::vector<VisualHoney*> VisualHoneyAdjacencyAnimator::GetAdjacentHoneys(Coord coord) const {
  std::vector<VisualHoney*> honeys;
  for (const Cell* cell : GetCellsAround(coord))
    if (VisualHoney* honey = honeyOf(visualBoard_, cell->GetTopPiece())) honeys.push_back(honey);
  return honeys;
}

std::vector<Cell*> VisualHoneyAdjacencyAnimator::GetCellsAround(Coord coord) const {
  std::vector<Cell*> around;
  const Cells& cells = visualBoard_.Board()->Cells;
  cells.GetNeighbors(coord, OnlyEnabledCells, [&](Cell* cell) { around.push_back(cell); });
  // An offset without an enabled cell adds nothing, so the result is shorter at the rim of the
  // board.
  for (Coord offset : {Coord(1, 1), Coord(1, -1), Coord(-1, 1), Coord(-1, -1)})
    if (Cell* cell = cells.Get(coord + offset, OnlyEnabledCells)) around.push_back(cell);
  return around;
}

void VisualHoneyAdjacencyAnimator::AnimateHoneys(const std::vector<VisualHoney*>& honeys) {
  for (VisualHoney* honey : honeys)
    if (!honey->IsPlayingAnimations()) honey->PlayRustlingAnimation(0);
}

VisualHoneyFallingAnimator::VisualHoneyFallingAnimator(VisualBoard& visualBoard, float fallAnimationDelay)
    : visualBoard_(visualBoard),
      fallAnimationDelay_(fallAnimationDelay),
      created_(forEachHoney(visualBoard, [this](VisualHoney& honey) { visualHoneys_.push_back(&honey); })),
      removed_(visualBoard.VisualPieceRemoved.add([this](Piece&, VisualPiece& piece) {
        if (auto* honey = piece.object()->get<VisualHoney>()) std::erase(visualHoneys_, honey);
      })) {}

void VisualHoneyFallingAnimator::Update() {
  // Starting a column also marks the honeys above as playing, so those later in the list are
  // skipped in this same pass.
  for (VisualHoney* honey : visualHoneys_)
    if (!honey->IsPlayingAnimations() && IsAnythingFalling(*honey)) AnimateColumn(*honey);
}

bool VisualHoneyFallingAnimator::IsAnythingFalling(const VisualHoney& honey) const {
  auto falls = [](const Cell* cell) {
    Piece* main = cell ? cell->GetPiece() : nullptr;
    return main && main->Busyness.Get<GravityBusyState>();
  };
  const Cell* cell = honey.Piece().GetCell();
  // A honey reacts to a falling piece in its own cell or in the one directly below. Without a cell
  // the answer is false, which is what lets AnimateColumn use the cell untested.
  return cell && (falls(cell) || falls(cell->GetNeighbor(Coord::Down, OnlyEnabledCells)));
}

void VisualHoneyFallingAnimator::AnimateColumn(VisualHoney& lowest) {
  std::vector<VisualHoney*> column{&lowest};
  // Climbs until there is no enabled cell or no honey on top. A honey whose visual is missing is
  // skipped without ending the column.
  for (const Cell* cell = lowest.Piece().GetCell();
       (cell = cell->GetNeighbor(Coord::Up, OnlyEnabledCells)) != nullptr;) {
    Piece* top = cell->GetPiece(BoardLayers::Count - 1);
    if (!top || !top->Definition().HasComponent<Honey>()) break;
    if (VisualHoney* honey = honeyOf(visualBoard_, top)) column.push_back(honey);
  }
  float delay = 0;
  std::ranges::reverse(column);
  // `exchange` hands over the old delay and stores the next one. Three honeys with a step of 0.07
  // start at 0, 0.07 and 0.14, from the top down.
  for (VisualHoney* honey : column)
    honey->PlayRustlingAnimation(std::exchange(delay, delay + fallAnimationDelay_));
}

// --- the board ---------------------------------------------------------------------------------------------

void VisualHoneySystem::OnGameBoardChange(GameBoard&, VisualBoard& visualBoard) {
  falling_ = std::make_unique<VisualHoneyFallingAnimator>(visualBoard, fallAnimationDelay);
  adjacency_ = std::make_unique<VisualHoneyAdjacencyAnimator>(visualBoard);
  // The creator keeps a reference to `leaves`, not a copy, so the settings must outlive it.
  leafCreator_ = std::make_unique<VisualHoneyLeafCreator>(visualBoard, leaves);
}

void VisualHoneySystem::OnGameBoardLeaving(GameBoard&, VisualBoard&) {
  // frame() tests falling_, so nothing is polled between two boards. The helpers refer to the
  // visual board and must not outlive it.
  falling_.reset();
  adjacency_.reset();
  leafCreator_.reset();
}

}  // namespace DunmereGameBoard
