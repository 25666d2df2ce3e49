#pragma once

#include <functional>
#include <utility>
#include <vector>

#include "board/powers/boosters/BoosterSystem.h"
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
}

}  // namespace DunmereGameBoard
