#pragma once

#include "board/kernel/GameBoard.h"

namespace DunmereGameBoard {

class MatchingSystem;
class PowerComboSystem;
class IComboLogic;
struct ComboLogicInput;

class SpreaderSystemSetup final : public BoardSettings {
 public:
  void fields(engine::Fields& f) override { f("spreadingPieceDefinition", spreadingPieceDefinition); }
  std::string spreadingPieceDefinition;  // a piece of the bottom layer
};

// Its piece carries the spreading tile into the cells it attacks.
class SpreadPayload final : public State<SpreadPayload> {};

// Moss: a tile that grows over the board wherever a match, a power piece or an attack carries it on.
class SpreaderSystem final : public ISystem {
 public:
  SpreaderSystem(GameBoard& board, AttackSystem& attackSystem, PowerComboSystem& powerComboSystem,
                 MatchingSystem& matchingSystem);
  // None when the board's settings name none: nothing spreads then.
  const PieceDefinition* SpreadingPieceDefinition() const { return definition_; }

  bool HasSpreadTile(const Cell* cell) const { return HasSpreadInACell(cell); }
  bool HasSpreadInACell(const Cell* cell) const;
  bool HasSpreadInACell(const std::vector<Cell*>& cells) const;
  bool HasSpreadCoord(Coord c) const { return HasSpreadInACell(cells_.GetAll(c)); }
  bool HasSpreadPayload(const Piece* piece) const { return piece && piece->States.HasState<SpreadPayload>(); }
  std::vector<Cell*> GetValidCells(const std::vector<Coord>& coords) const;

  void AddSpreadToCell(const Cell* cell);
  void AddSpreadToCell(Coord c) { AddSpreadToCell(cells_.Get(c, OnlyEnabledCells)); }
  void AddSpreadToCells(const std::vector<Cell*>& cells);
  void AddSpreadState(Piece* piece);
  void TransferFromAttacker(const Piece* attacker, Piece* victim);
  void TransferBetweenAttackerAndCell(Piece* attacker, const Cell* cell);

 private:
  void AttackSystemOnPieceHit(const HitInfo& hitInfo);
  void CellAttacked(const CellAttackInfo& info);
  void ComboStarted(IComboLogic* logic, const ComboLogicInput& input);
  void PiecesOnPieceCreated(Piece* piece);
  void InputOnMadeMove(const SwapInputInfo& swap);
  void MatchingSystemOnWillClearCluster(const std::vector<Coord>& coords);

  Pieces& pieces_;
  Cells& cells_;
  const PieceDefinition* definition_ = nullptr;
};

}  // namespace DunmereGameBoard
