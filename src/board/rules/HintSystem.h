#pragma once

#include "board/rules/Formations.h"
#include "board/rules/StabilityMonitoringSystem.h"

namespace DunmereGameBoard {

// A good move: a piece and where to move it; its own cell for a tap.
struct Hint {
  Piece* Target = nullptr;
  Coord MoveToTarget;
  std::vector<Coord> Formation;  // the cells it would clear
  Coord Location() const { return Target && Target->GetCell() ? Target->GetCell()->coord : Coord::Zero; }
  Coord Direction() const { return MoveToTarget - Location(); }
  bool IsPowerPiece() const { return Target && Target->GetComponent<Power>(); }
};

class IHintSystem {
 public:
  virtual bool IsSearching() const = 0;
  bool Enabled = true;

 protected:
  ~IHintSystem() = default;
};

// Keeps good moves ready while the board is idle, and tells when there is none.
class HintSystem final : public ISystem, public ITickableSystem, public IHintSystem {
 public:
  HintSystem(GameBoard& gameBoard, StabilityMonitoringSystem& stability);
  void Start() override;
  void Tick() override;
  bool IsSearching() const override { return !search_.IsTerminated(); }
  bool HintAllowed() const;
  const std::vector<Hint>& FoundHints() const { return foundHints_; }
  // As long as new pieces come by themselves, a moment without a move passes and is told to nobody.
  void ExpectNewPieces(bool expected);

  engine::Event<> FailedToCreateHint;

 private:
  using SwapPair = std::pair<Coord, Coord>;
  void Discard();
  void BuildSwapsList();
  bool IsOnWhiteList(const SwapPair& swap) const;
  Step HintSearchFlow();
  Step FindSwapFormationHint(std::shared_ptr<std::vector<Hint>> result);
  void FindPowerSwapHints(std::vector<Hint>& result) const;
  void FindPowerPieceHint(std::vector<Hint>& result) const;

  GameBoard& gameBoard_;
  StabilityMonitoringSystem& stability_;
  const FormationSettings& settings_;
  IRandom* random_ = nullptr;
  NeighborCache* neighbours_ = nullptr;
  std::vector<SwapPair> swaps_;
  std::vector<Hint> foundHints_;
  Fiber search_{FiberBucket::Manual};
  bool hasSearched_ = false, expectsNewPieces_ = false;
};

}  // namespace DunmereGameBoard
