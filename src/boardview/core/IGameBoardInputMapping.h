/*
 * Declares the conversions between screen, world and board positions, and between these and cells,
 * so that callers need not know the class that does them; VisualBoard has methods of the same
 * names.
 */
#pragma once

#include "board/kernel/Coord.h"
#include "engine/math/Math.h"

namespace DunmereGameBoard {

using engine::Vec2;

class IGameBoardInputMapping {
 public:
  virtual Coord ScreenPosToCoord(Vec2 screenPos) const = 0;
  virtual Vec2 CoordToViewportPoint(Coord coord) const = 0;
  virtual Vec2 ScreenPosToBoardPos(Vec2 screenPos) const = 0;
  virtual Vec2 BoardPosToScreenPos(Vec2 boardPos) const = 0;
  virtual Vec2 WorldPosToBoardPos(Vec2 worldPos) const = 0;
  virtual Vec2 BoardPosToWorldPos(Vec2 boardPos) const = 0;

 protected:
  ~IGameBoardInputMapping() = default;
};

}  // namespace DunmereGameBoard
