/*
 * Drives gravity on the board: Build makes a chain of helpers, and on each Tick the detector
 * starts falls before the fall logic steps them. The helpers are made anew whenever the set of
 * enabled cells changes. The board's Changes counter ties the parts together, as Tick compares it
 * with quietSince_ to skip the search while the board is at rest.
 */
#include "board/rules/GravitySystem.h"

namespace DunmereGameBoard {

GravitySystem::GravitySystem(GameBoardBase& gameBoard, const IGravityDirection& gravityDirection)
    : gameBoard_(gameBoard),
      direction_(gravityDirection),
      settings_(SettingsOf<GravitySystemSettings>(gameBoard)) {}

void GravitySystem::Start() {
  spawner_ = gameBoard_.GetSystem<ISpawnerSystem>();
  blockers_ = gameBoard_.Make<GravityBlockerTracker>(gameBoard_.Pieces);
  // spawner_ and blockers_ must be set by now, since Build dereferences both; later builds go on
  // using the same two.
  Build();
  gameBoard_.Cells.EnabledCellsChanged.add([this] { Build(); });
}

void GravitySystem::Build() {
  Cells& cells = gameBoard_.Cells;
  blocks_ = gameBoard_.Make<TimedCellGravityBlocks>(cells);
  destinations_ = CreateDestinationSearcher(*blocks_, *CreateDiagonalGravityRules());
  std::vector<Cell*> sorted = GravityCellSorter::SortCells(cells, *destinations_, *spawner_, filters_);
  fallLogic_ = gameBoard_.Make<GravityFallLogic>(gameBoard_, sorted, *blocks_, *destinations_, settings_);
  fallLogic_->PieceLanded.add([this](Piece* piece) { PieceLanded(piece); });
  detector_ = CreateGravityFallDetector(sorted, *destinations_, *fallLogic_, *blockers_);
  auto* direction = gameBoard_.Make<GravityInfo>(direction_.Direction());
  cells.Iterate(OnlyEnabledCells, [direction](Cell* cell) { cell->Traits.Add(direction); });
  // Moves the count on from quietSince_, so the next Tick searches with the new detector even if
  // the board was at rest.
  ++cells.Changes;
}

void GravitySystem::Tick() {
  std::uint64_t changes = gameBoard_.Cells.Changes;
  if (changes != quietSince_) {
    detector_->DetectFalls(GravityPriority::Normal);
    detector_->DetectFalls(GravityPriority::Low);
    // TakeRefusedSlide comes first so that its flag is cleared after every search. With Changes at
    // 12 before and after and no refused slide, 12 is stored and searching stops until the count
    // moves. A refused slide keeps the search going, as the next try begins on the other side.
    if (!destinations_->TakeRefusedSlide() && gameBoard_.Cells.Changes == changes) quietSince_ = changes;
  }
  fallLogic_->Tick();
  blocks_->Tick();
}

GravityFallDetector* GravitySystem::CreateGravityFallDetector(const std::vector<Cell*>& sortedCells,
                                                              GravityDestinationSearcher& searcher,
                                                              GravityFallLogic& fallLogic,
                                                              const GravityBlockerTracker& blockers) {
  return gameBoard_.Make<GravityFallDetector>(gameBoard_, sortedCells, searcher, fallLogic, blockers,
                                              direction_);
}
IDiagonalGravityRules* GravitySystem::CreateDiagonalGravityRules() {
  return gameBoard_.Make<DiagonalGravityRules>(gameBoard_.Cells, filters_, *spawner_, direction_);
}
GravityDestinationSearcher* GravitySystem::CreateDestinationSearcher(TimedCellGravityBlocks& blocks,
                                                                     const IDiagonalGravityRules& diagonal) {
  return gameBoard_.Make<GravityDestinationSearcher>(gameBoard_.Cells, blocks, modifiers_, filters_, diagonal,
                                                     direction_);
}

}  // namespace DunmereGameBoard
