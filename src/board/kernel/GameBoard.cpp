/*
 * Turns a player's gesture into changes on the board and into a spent move. HandleInput checks
 * that the board takes input, then sends the gesture to Tap or Swap. A gesture that counts raises
 * MadeMove, and the handler added in the GameBoard constructor passes it to the moves tracker;
 * others raise InvalidTap or InvalidSwap. The whitelist is consulted in IsInputAllowed, not in
 * HandleInput, so the two are separate questions.
 */
#include "board/kernel/GameBoard.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/core/Environment.h"

namespace DunmereGameBoard {

void SwapInputInfo::fields(engine::Fields& f) {
  f("from", From), f("to", To);
}

TYPE(SwapInputInfo, JsonId{"SwapInputInfo"})
TYPE(SwappedState)

GameBoard::GameBoard(const PieceDefinitions& definitions, const GameBoardSettings& setup, std::int32_t seed,
                     IMovesTracker& movesTracker)
    : GameBoardBase(definitions, setup, seed),
      MovesTracker(movesTracker),
      PieceDefinitionDatabase(definitions) {
  useMove_ = Input.MadeMove.add([this](const SwapInputInfo& info) { MovesTracker.UseMove(info); });
}

void GameBoard::LoadBoard(const std::shared_ptr<const BoardEngine::LevelData>& levelData) {
  GameBoardBase::LoadBoard(levelData);
}

// --- input ----------------------------------------------------------------------------------------------

bool BoardInput::IsBoardInteractable() const {
  // One blocking system is enough to refuse input, and so is a tracker with no move left.
  return !disabled_ && gameBoard_.MovesTracker.CurrentMoves() >= 1 &&
         std::none_of(blocking_.begin(), blocking_.end(), [](auto* s) { return s->IsBlockingInput(); });
}

void BoardInput::SetInputWhiteList(std::vector<Coord> whiteList) {
  whiteList_ = std::move(whiteList);
  WhiteListChanged(whiteList_);
}

bool BoardInput::IsInputExcludedByWhitelist(Coord input) const {
  return whiteList_.empty() || std::find(whiteList_.begin(), whiteList_.end(), input) != whiteList_.end();
}

bool BoardInput::IsInputAllowed(const SwapInputInfo& info) const {
  if (!IsBoardInteractable()) return false;
  if (whiteList_.empty()) return true;
  // A tap needs a whitelist of exactly its own cell. With (2,3) and (3,3) listed, the swap between
  // them is allowed but a tap on (2,3) is not.
  if (info.SingleCellClick()) return whiteList_.size() == 1 && whiteList_[0] == info.From;
  return IsInputExcludedByWhitelist(info.From) && IsInputExcludedByWhitelist(info.To);
}

bool BoardInput::TakesTap(Coord at) const {
  const Cell* cell = gameBoard_.Cells.Get(at, OnlyEnabledCells);
  bool takes = false;
  // One idle piece that accepts clicks is enough, wherever it lies in the cell. A disabled cell
  // gives false.
  if (cell)
    cell->IteratePieces(
        [&](Piece* p) { takes |= Accepts(p->Definition().hitFlags, HitType::Click) && !p->IsBusy(); });
  return takes;
}

void BoardInput::HandleInput(const SwapInputInfo& info, bool forceInput) {
  // Forced input skips this check only; a valid gesture still raises MadeMove and costs a move.
  if (!forceInput && !IsBoardInteractable()) return;
  if (info.SingleCellClick())
    Tap(info);
  else if (Swap(info.From, info.To))
    MadeMove(info);
  else
    InvokeInvalidSwap(info);
}

void BoardInput::Tap(const SwapInputInfo& info) {
  const Coord at = info.From;
  engine::logInfo(fmt::format("Click {0}", at.ToString()));
  Cell* cell = gameBoard_.Cells.Get(at, OnlyEnabledCells);
  // Asked before the hit below, which may change the pieces. The hit reaches an enabled cell even
  // when the tap is invalid.
  if (TakesTap(at)) {
    lastClicked_ = at;
    MadeMove(info);
  } else {
    InvalidTap(at);
  }
  // At once: by the next step the piece may have landed and go off for no move, or have fallen away from one.
  if (cell)
    gameBoard_.Attacking()->CreateAttackScope(MatchColors::None)->DirectHitCell(at, HitType::Click, nullptr);
}

bool BoardInput::Swap(Coord a, Coord b) {
  engine::logInfo(fmt::format("Swap {0} -> {1}", a.ToString(), b.ToString()));
  Cell *from = gameBoard_.Cells.Get(a, OnlyEnabledCells), *to = gameBoard_.Cells.Get(b, OnlyEnabledCells);
  // Only the first cell must hold a piece; the second may be empty, and the swap is then a plain
  // move into it. Returning here leaves the board untouched.
  Piece* first = from && to ? from->GetPiece() : nullptr;
  if (!first) return false;
  Piece* second = to->GetPiece();

  // Both pieces leave before either enters, so neither has to enter a cell that the other still
  // holds.
  first->SetCell(nullptr);
  if (second) second->SetCell(nullptr);
  first->SetCell(to);
  if (second) second->SetCell(from);

  // Both colours are read before any marking, since mark can recolour a piece. Read later, the
  // second piece could be told its own colour instead of the one the first had.
  MatchColors firstColour = ColorableState::TryGetColour(first),
              secondColour = ColorableState::TryGetColour(second);
  bool horizontal = a.x != b.x;
  auto mark = [&](Piece* piece, MatchColors other) {
    piece->States.AddState(gameBoard_.Make<SwappedState>(horizontal, other));
    auto* colour = piece->States.GetState<ColorableState>();
    if (colour && piece->GetComponent<TakeOthersColourOnSwap>()) colour->SetColors(other);
  };
  mark(first, secondColour);
  if (second) mark(second, firstColour);

  AttackSystem& attack = *gameBoard_.Attacking();
  // Each cell is hit with the piece that has just left it: first now stands at b. OnSwap follows
  // both hits, and MadeMove comes after that, from HandleInput.
  attack.CreateAttackScope(MatchColors::None)->AttackCell(a, HitType::Click, first);
  attack.CreateAttackScope(MatchColors::None)->AttackCell(b, HitType::Click, second);
  OnSwap();
  return true;
}

// Neither moves the pieces nor checks for interactable input itself. The combo starts before the
// move is counted.
void BoardInput::HandleCombo(const SwapInputInfo& info) {
  Piece* from = gameBoard_.Pieces.GetMainPieceAt(info.From, OnlyEnabledCells);
  Piece* to = gameBoard_.Pieces.GetMainPieceAt(info.To, OnlyEnabledCells);
  gameBoard_.GetSystem<IPowerComboSystem>()->DoCombo(from, to);
  MadeMove(info);
}

Step BoardInput::WaitForClick(EnumeratorResult<Coord> clickedLocation) {
  // A negative x stands for no tap yet. The reset discards earlier taps, so only one made after
  // this point that counts as a move ends the wait.
  lastClicked_ = {-1, -1};
  while (lastClicked_.x < 0) co_yield nullptr;
  clickedLocation.set(lastClicked_);
}

}  // namespace DunmereGameBoard
