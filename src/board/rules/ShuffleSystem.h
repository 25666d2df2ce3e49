#pragma once

#include "board/rules/ColorAssignment.h"
#include "board/rules/HintSystem.h"
#include "engine/math/Curve.h"

namespace DunmereGameBoard {

class ShuffleSettings final : public BoardSettings {
 public:
  void fields(engine::Fields& f) override {
    f("fallbackPiecePool", fallbackPiecePool), f("shuffleMoveCurve", shuffleMoveCurve),
        f("shuffleMoveSpeed", shuffleMoveSpeed);
  }
  std::vector<std::string> fallbackPiecePool;  // made where nothing else gives a move
  engine::Curve shuffleMoveCurve = engine::Curve("0=0 1=1");
  float shuffleMoveSpeed = 5;  // glides per second
};

// Its piece glides in front of all others.
class ShuffleBusyState final : public IBusyState,
                               public IMovementBusyState,
                               public ICustomDepthSortBusyState {
 public:
  explicit ShuffleBusyState(Coord from) : comingFrom(from), destination(from) {}
  Coord ComingFrom() const override { return comingFrom; }
  Coord Destination() const override { return destination; }
  float PositionNormalized() const override { return animatedPos; }
  float GetHeight() const override { return -5; }
  std::int32_t GetDepthBoardLayer() const override { return BoardLayers::Main; }
  bool IsDone() const { return rawInterp >= 1; }
  void Step(float distance, const engine::Curve& curve);
  Coord comingFrom, destination;
  float animatedPos = 0, rawInterp = 0;
};

// Rearranges a board on which no move is left, so that there is one again.
class ShuffleSystem final : public ISystem,
                            public ITickableSystem,
                            public ILevelDataLoadingSystem,
                            public IInputBlockingSystem {
 public:
  ShuffleSystem(GameBoard& gameBoard, StabilityMonitoringSystem& stability, HintSystem& hints);
  void LoadLevelData(const LevelData& levelData) override;
  void Start() override { shuffleRequested_ = false; }
  void Tick() override;
  bool IsBlockingInput() const override { return shuffleRequested_ || !moving_.empty(); }
  // At once on a settled board, else as soon as it has settled.
  void DoShuffle();

  engine::Event<> OnShuffleMadeChanges;

 private:
  struct ColourGroup {
    MatchColors colour;
    std::vector<Piece*> pieces;
  };
  static bool CanShuffleCell(const Cell* cell);
  void Glide(Piece* piece, Coord from);
  void BuildInjectionFormations();
  void TryShufflePowers();
  bool TryShuffleMoveColouredPieces();
  bool TryShuffleColourChange();
  std::vector<Coord> TryFindInjectionFormation() const;
  bool TryInjectFallbackPiece();

  GameBoard& gameBoard_;
  StabilityMonitoringSystem& stability_;
  HintSystem& hints_;
  const ShuffleSettings* settings_ = nullptr;
  const FormationSettings& formations_;
  RandomMatchColorsAssignmentSystem* colours_ = nullptr;
  IRandom* random_ = nullptr;
  NeighborCache* neighbours_ = nullptr;
  std::vector<MergeFormation> injection_;  // shapes one swap away from a match
  std::vector<Piece*> moving_;
  bool shuffleRequested_ = false;
  int timesWithoutMove_ = 0;  // that none was found since the player's last one
};

}  // namespace DunmereGameBoard
