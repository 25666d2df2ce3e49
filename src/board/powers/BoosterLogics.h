#pragma once

#include <functional>
#include <utility>
#include <vector>

#include "board/powers/BoosterSystem.h"
#include "board/rules/IGravitySystem.h"

namespace DunmereGameBoard {

// Where and when the trident strikes.
struct BoosterHitPointsState final : IBoosterStateData {
  std::vector<std::pair<Coord, float>> points;  // with seconds after the first hit
  float delay = 0;                              // before it
};

namespace BoosterHitPointUtility {
// Hits every point in its time. `pieceHit` learns of each piece that its hit will break.
Step ClearPoints(GameBoard* gameBoard, std::shared_ptr<const BoosterHitPointsState> state,
                 std::function<void(Piece*)> pieceHit);
Step HitPoint(GameBoard* gameBoard, std::pair<Coord, float> point, std::function<void(Piece*)> pieceHit,
              AttackScope* attackScope, IGravitySystem* gravitySystem);
}  // namespace BoosterHitPointUtility

namespace BoosterReplacePieceUtility {
// Puts a power piece in the place of a plain one.
Step ReplaceRandomPiece(GameBoard* gameBoard, std::string newPieceId,
                        std::function<void(Piece*)> onPieceCreated);
Cell* GetLocationToSwap(GameBoard& gameBoard);  // none when no piece will do
}  // namespace BoosterReplacePieceUtility

namespace BoosterTypes {

std::vector<const IBoosterLogic*> InOrder();

// What most boosters are: an id, a name and a pause before the next.
class Booster : public IBoosterLogic {
 public:
  Booster(std::string_view id, std::string_view name, float coolDownDelay)
      : id_(id), name_(name), coolDownDelay_(coolDownDelay) {}
  std::string_view Id() const override { return id_; }
  std::string_view Name() const override { return name_; }
  float CoolDownDelay() const override { return coolDownDelay_; }

 private:
  std::string_view id_, name_;
  float coolDownDelay_;
};

class PositionedBooster : public Booster {
 public:
  using Booster::Booster;
  bool RequiresPosition() const override { return true; }
  bool ShouldHideBoosterPanelWhenRunning() const override { return true; }
};

// Those with a picture of their own on the board; it is found by their type.

class BoosterDoubleSeeker final : public Booster {
 public:
  BoosterDoubleSeeker() : Booster("DoubleSeeker", "Double Seekers", 0.1f) {}
  void RunAt(GameBoard& board, Coord at, Step& logic,
             std::shared_ptr<IBoosterStateData>& stateData) const override;
};

class BoosterHitCross final : public PositionedBooster {
 public:
  BoosterHitCross() : PositionedBooster("BoosterClearCross", "Cross", 1.5f) {}
  bool CanRunAt(const GameBoard& board, Coord at) const override;
  void RunAt(GameBoard& board, Coord at, Step& logic,
             std::shared_ptr<IBoosterStateData>& stateData) const override;
};

class BoosterHitSingle final : public PositionedBooster, public LockOwner {
 public:
  static constexpr float ImpactDelay = 0.9f;
  BoosterHitSingle() : PositionedBooster("BoosterClearSingle", "Hammer", 1.3f) {}
  bool CanRunAt(const GameBoard& board, Coord at) const override;
  void RunAt(GameBoard& board, Coord at, Step& logic,
             std::shared_ptr<IBoosterStateData>& stateData) const override;
};

class BoosterShuffle final : public Booster {
 public:
  BoosterShuffle() : Booster("BoosterShuffle", "Shuffle", 0.5f) {}
  void RunAt(GameBoard& board, Coord at, Step& logic,
             std::shared_ptr<IBoosterStateData>& stateData) const override;
};

}  // namespace BoosterTypes

}  // namespace DunmereGameBoard
