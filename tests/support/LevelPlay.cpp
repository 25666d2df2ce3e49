#include "support/LevelPlay.h"

#include <algorithm>
#include <random>

#include "board/factory/GameBoardFactory.h"
#include "board/levels/LevelDatabase.h"
#include "board/levels/LevelRecording.h"
#include "board/rules/Formations.h"
#include "engine/core/Environment.h"
#include "support/TextBoard.h"

using namespace DunmereGameBoard;

namespace play {

std::vector<Move> validMoves(GameBoard& board) {
  const auto& formations = SettingsOf<FormationSettings>(board).formations;
  auto& goals = *board.GetSystem<IGoalsTracker>();
  NeighborCache neighbours(board, OnlyEnabledCells);
  neighbours.Build();
  std::vector<Move> moves;
  board.Cells.Iterate(OnlyEnabledCells, [&](Cell* cell) {
    for (Coord side : {Coord::Right, Coord::Up}) {
      Cell* other = cell->GetNeighbor(side, OnlyEnabledCells);
      auto type = FormationChecking::DetectSwapType(cell, other);
      if (type == FormationChecking::SwapType::Invalid) continue;
      int value = type == FormationChecking::SwapType::Combo ? 20 : 0;
      if (!value) {
        if (!FormationChecking::WillSwapMakeMatch(cell->coord, other->coord, board.Cells, formations, neighbours)) continue;
        for (auto [a, b] : {std::pair(cell, other), std::pair(other, cell)}) {
          std::vector<Coord> cleared;
          int count = FormationChecking::FindFormationValueOfSwap(a->coord, b->coord, board.Cells, formations, neighbours, cleared);
          if (count > 0) value += count * (a->GetPiece() && goals.HasActiveGoal(a->GetPiece()) ? 3 : 1);
        }
      }
      moves.push_back({{cell->coord, other->coord}, value});
    }
    if (Piece* piece = cell->GetPiece(); piece && piece->GetComponent<Power>() && !piece->IsBusy())
      moves.push_back({{cell->coord, cell->coord}, 8});
  });
  return moves;
}

Result level(const std::shared_ptr<const LevelData>& document, std::int32_t seed, Player player, bool check) {
  MovesTracker moves(document->GetData<LevelBasicData>()->Moves);
  auto board = CollectGoalGameBoardFactory().CreateGameBoard(seed, *document, moves);
  board->LoadBoard(document);
  board->Start();
  std::mt19937 random(static_cast<unsigned>(seed));
  Result result;
  auto* goals = board->GetSystem<IGoalsTracker>();
  for (int quiet = 0, still = 0; result.ticks < 60 * 60 * 30; ++result.ticks) {
    ++engine::environment().frameNumber;
    board->Tick();
    if (goals->CompletedAllGoals()) {
      result.won = result.ended = true;
      break;
    }
    quiet = board->Stability()->IsBoardStable() ? quiet + 1 : 0;
    if (quiet == 0) {
      if (++still > 3600) {
        result.faults = "the board has not settled for a minute";
        break;
      }
      continue;
    }
    still = 0;
    if (check && result.faults.empty()) result.faults = boardFaults(*board);
    for (char c : drawBoard(*board)) result.fingerprint = (result.fingerprint ^ static_cast<unsigned char>(c)) * 1099511628211u;
    if (!result.faults.empty()) break;
    if (moves.CurrentMoves() < 1) {
      result.ended = true;
      break;
    }
    auto choices = validMoves(*board);
    if (choices.empty()) continue;  // it shuffles
    std::size_t pick = random() % choices.size();
    if (player == Player::Greedy)
      for (std::size_t i = 0; i < choices.size(); ++i)
        if (choices[i].value > choices[pick].value) pick = i;
    int before = moves.CurrentMoves();
    if (!TryMakeMove(*board, choices[pick].info) || moves.CurrentMoves() != before - 1) {
      result.faults = "a valid move was not taken";
      break;
    }
    quiet = 0;
  }
  result.movesLeft = moves.CurrentMoves();
  return result;
}

std::shared_ptr<const LevelData> document(int number) {
  engine::resources::open("assets");
  static BoardEngine::RuntimeLevelDatabaseLocator locator{BoardEngine::LevelBundleLoader(nullptr)};
  return locator.GetLevelDatabase().LoadLevelAsset(number - 1)->LevelData();
}

}  // namespace play
