/*
 * Searches for good moves in small steps across ticks and keeps them until hints are no longer
 * allowed or the cells or the white list change. Tick drives a fiber that tries swaps making a
 * formation, then swaps of two power pieces, and a single power piece only if both gave nothing.
 * Once a search is finished, hasSearched_ prevents another until Discard resets it.
 */
#include "board/rules/HintSystem.h"

#include <algorithm>

#include "engine/core/Environment.h"

namespace DunmereGameBoard {

HintSystem::HintSystem(GameBoard& gameBoard, StabilityMonitoringSystem& stability)
    : gameBoard_(gameBoard), stability_(stability), settings_(SettingsOf<FormationSettings>(gameBoard)) {}

bool HintSystem::HintAllowed() const {
  return stability_.IsBoardStable() && gameBoard_.Input.IsBoardInteractable() && Enabled;
}

void HintSystem::Discard() {
  search_.Terminate();
  foundHints_.clear();
  hasSearched_ = false;
}

// A search that came up empty while pieces were expected told nobody. When the expectation ends,
// its result is dropped, so that a later Tick searches afresh and can report the failure.
void HintSystem::ExpectNewPieces(bool expected) {
  if (expectsNewPieces_ && !expected && foundHints_.empty()) Discard();  // it searches once more
  expectsNewPieces_ = expected;
}

void HintSystem::Start() {
  gameBoard_.Cells.EnabledCellsChanged.add([this] {
    BuildSwapsList();
    Discard();
  });
  random_ = gameBoard_.CreateRandom();
  neighbours_ = gameBoard_.Make<NeighborCache>(gameBoard_, OnlyEnabledCells);
  BuildSwapsList();
  search_.Start(HintSearchFlow());
  // Runs the first search to its end inside Start, so its hints need not wait for a Tick.
  search_.StepUntilTerminated();
  gameBoard_.Input.WhiteListChanged.add([this](const auto&) { Discard(); });
}

void HintSystem::Tick() {
  if (!HintAllowed()) {
    if (!search_.IsTerminated() || hasSearched_) Discard();
    return;
  }
  if (!foundHints_.empty()) return;
  if (search_.IsTerminated() && !hasSearched_) search_.Start(HintSearchFlow());
  search_.Step();
}

Step HintSystem::HintSearchFlow() {
  foundHints_.clear();
  // Shared with the inner step, so the vector lives as long as either coroutine holds it.
  auto result = std::make_shared<std::vector<Hint>>();
  co_yield FindSwapFormationHint(result);
  FindPowerSwapHints(*result);
  if (result->empty()) FindPowerPieceHint(*result);
  foundHints_ = std::move(*result);
  hasSearched_ = true;
  if (foundHints_.empty() && !expectsNewPieces_ && HintAllowed()) {
    engine::logInfo("Hint Search failed, Shuffle required");
    FailedToCreateHint();
  }
}

void HintSystem::BuildSwapsList() {
  swaps_.clear();
  gameBoard_.Cells.Iterate(OnlyEnabledCells, [this](Cell* cell) {
    // Each pair of neighbours is entered in both orders, because a hint moves the piece at first
    // into second.
    for (Coord side : {Coord::Up, Coord::Down, Coord::Left, Coord::Right})
      if (gameBoard_.Cells.HasCell(cell->coord + side, OnlyEnabledCells))
        swaps_.emplace_back(cell->coord, cell->coord + side);
  });
}

bool HintSystem::IsOnWhiteList(const SwapPair& swap) const {
  return gameBoard_.Input.IsInputExcludedByWhitelist(swap.first) &&
         gameBoard_.Input.IsInputExcludedByWhitelist(swap.second);
}

Step HintSystem::FindSwapFormationHint(std::shared_ptr<std::vector<Hint>> result) {
  // The stable sort at the end keeps this random order among formations of equal size.
  ShuffleUtility::Shuffle(swaps_, *random_);
  co_yield nullptr;
  constexpr int swapsPerStep = 10;
  constexpr std::int32_t powerThreshold = 4;
  int counted = 0;
  std::int32_t best = 0;
  std::vector<Coord> formation;
  for (std::size_t i = 0; i < swaps_.size(); ++i) {
    SwapPair swap = swaps_[i];
    if (!IsOnWhiteList(swap)) continue;
    std::int32_t value = FormationChecking::FindFormationValueOfSwap(
        swap.first, swap.second, gameBoard_.Cells, settings_.formations, *neighbours_, formation);
    if (value > 0) {
      best = std::max(best, value);
      // With values 3, 4, 3 the first gives a hint, the second lifts best to 4 and the third is
      // passed over. The first is removed after the loop if its formation has fewer than 4 cells.
      if (best >= powerThreshold && value < powerThreshold) continue;
      Piece* piece = gameBoard_.Pieces.GetMainPieceAt(swap.first, OnlyEnabledCells);
      if (FormationChecking::IsSwappable(piece) && !piece->GetComponent<Power>())
        result->push_back({piece, swap.second, formation});
    }
    // Pauses after the eleventh counted swap, 11 being the first count above 10; swaps passed over
    // by continue are not counted.
    if (++counted > swapsPerStep) {
      counted = 0;
      co_yield nullptr;
    }
  }
  if (best >= powerThreshold)
    std::erase_if(
        *result, [](const Hint& h) { return h.Formation.size() < static_cast<std::size_t>(powerThreshold); });
  std::stable_sort(result->begin(), result->end(),
                   [](const Hint& a, const Hint& b) { return a.Formation.size() > b.Formation.size(); });
}

void HintSystem::FindPowerSwapHints(std::vector<Hint>& result) const {
  auto swappablePower = [this](Coord at) {
    Piece* piece = gameBoard_.Pieces.GetMainPieceAt(at, OnlyEnabledCells);
    return FormationChecking::IsSwappable(piece) && piece->GetComponent<Power>() ? piece : nullptr;
  };
  // As swaps_ holds both orders, two neighbouring power pieces give two hints, one for each
  // direction.
  for (const SwapPair& swap : swaps_)
    if (IsOnWhiteList(swap))
      if (Piece* piece = swappablePower(swap.first); piece && swappablePower(swap.second))
        result.push_back({piece, swap.second, {swap.first, swap.second}});
}

void HintSystem::FindPowerPieceHint(std::vector<Hint>& result) const {
  for (Piece* piece : gameBoard_.Pieces.IteratePieces(OnlyEnabledCells))
    if (piece->GetComponent<Power>() && FormationChecking::IsSwappable(piece->GetCell()->GetPiece())) {
      // The target is the piece's own cell, so Hint::Direction gives zero for it.
      result.push_back({piece, piece->GetCell()->coord, {}});
      return;
    }
}

}  // namespace DunmereGameBoard
