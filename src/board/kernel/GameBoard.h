#pragma once

#include <functional>

#include "board/kernel/AttackSystem.h"
#include "board/kernel/Colors.h"
#include "board/kernel/GameBoardSettings.h"
#include "board/kernel/LevelData.h"
#include "board/kernel/Moves.h"

namespace DunmereGameBoard {

class GameBoard;

// A gesture: a tap when both coordinates are the same, else a swap.
struct SwapInputInfo {
  Coord From, To;
  bool SingleCellClick() const { return From == To; }
  void fields(engine::Fields& f);
};

class IInputBlockingSystem {
 public:
  virtual bool IsBlockingInput() const = 0;

 protected:
  ~IInputBlockingSystem() = default;
};

// Marks a piece that a swap has just moved, until the matching rules have seen it.
class SwappedState final : public State<SwappedState> {
 public:
  SwappedState() = default;
  SwappedState(bool horizontal, MatchColors with) : IsHorizontal(horizontal), SwappedWithColor(with) {}
  bool SameValues(const SwappedState& o) const {
    return IsHorizontal == o.IsHorizontal && SwappedWithColor == o.SwappedWithColor;
  }
  bool IsHorizontal = false;
  MatchColors SwappedWithColor = MatchColors::None;
};

// Turns the player's gestures into moves on the board.
class BoardInput {
 public:
  explicit BoardInput(GameBoard& gameBoard) : gameBoard_(gameBoard) {}

  bool IsBoardInteractable() const;
  bool HasInputMaskActive() const { return !whiteList_.empty(); }
  void DisableInput() { disabled_ = true; }
  void EnableInput() { disabled_ = false; }
  void RegisterInputBlockingSystem(IInputBlockingSystem* system) { blocking_.push_back(system); }
  // While it holds cells, only these take input.
  void SetInputWhiteList(std::vector<Coord> whiteList);
  const std::vector<Coord>& InputWhiteList() const { return whiteList_; }
  // True when the cell takes input.
  bool IsInputExcludedByWhitelist(Coord input) const;

  bool IsInputAllowed(const SwapInputInfo& info) const;
  bool TakesTap(Coord at) const;  // as a move
  void HandleInput(const SwapInputInfo& info, bool forceInput = false);
  void HandleCombo(const SwapInputInfo& info);  // a swap of two power pieces
  void InvokeInvalidSwap(const SwapInputInfo& info) { InvalidSwap(info); }
  Step WaitForClick(EnumeratorResult<Coord> clickedLocation);

  engine::Event<const SwapInputInfo&> MadeMove;
  engine::Event<> OnSwap;
  engine::Event<const std::vector<Coord>&> WhiteListChanged;
  engine::Event<Coord> InvalidTap;
  engine::Event<const SwapInputInfo&> InvalidSwap;

 private:
  void Tap(const SwapInputInfo& info);
  bool Swap(Coord a, Coord b);

  GameBoard& gameBoard_;
  std::vector<IInputBlockingSystem*> blocking_;
  std::vector<Coord> whiteList_;
  Coord lastClicked_{-1, -1};
  bool disabled_ = false;
};

// The rule that knows what a swap of two power pieces does.
class IPowerComboSystem {
 public:
  virtual void DoCombo(Piece* fromPiece, Piece* toPiece) = 0;

 protected:
  ~IPowerComboSystem() = default;
};

class IBoardStability {
 public:
  virtual bool IsBoardStable() const = 0;

 protected:
  ~IBoardStability() = default;
};

// While it is set, nothing on the board advances. Handlers of Paused still read false, those of Unpaused
// true.
class GameBoardPausing {
 public:
  bool IsPaused() const { return paused_; }
  void Pause() {
    Paused();
    paused_ = true;
  }
  void Unpause() {
    Unpaused();
    paused_ = false;
  }
  engine::Event<> Paused, Unpaused;

 private:
  bool paused_ = false;
};

// The concrete board: the kernel with input, moves, pausing and the level document of its stage.
class GameBoard final : public GameBoardBase {
 public:
  GameBoard(const PieceDefinitions& definitions, const GameBoardSettings& setup, std::int32_t seed,
            IMovesTracker& movesTracker);
  void LoadBoard(const std::shared_ptr<const LevelData>& levelData) override;

  const BoardEngine::LevelData& LevelData() const { return *document_; }
  IBoardStability* Stability() const { return GetSystem<IBoardStability>(); }
  AttackSystem* Attacking() const { return GetSystem<AttackSystem>(); }

  BoardInput Input{*this};
  IMovesTracker& MovesTracker;
  GameBoardPausing GameboardPausing;
  const PieceDefinitions& PieceDefinitionDatabase;
  bool TutorialEnabled = true;

 private:
  engine::ScopedToken useMove_;  // the tracker serves all stages of an attempt
};

}  // namespace DunmereGameBoard
