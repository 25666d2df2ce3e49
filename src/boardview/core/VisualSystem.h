#pragma once

#include "boardview/core/VisualComponent.h"

namespace DunmereGameBoard {

// A rule of the board on screen; sits on the visual board's own object.
class VisualSystem : public Component {
 public:
  virtual void OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) = 0;
  // One visual board shows all stages of a level: whatever belongs to the last one goes here. Its pieces
  // still stand.
  virtual void OnGameBoardLeaving(GameBoard&, VisualBoard&) {}
};

class IVisualPositionOffsetSystem {
 public:
  virtual Vec3 NormalPieceOffset() const = 0;
  virtual Vec3 CameraLookupOffset() const = 0;
  // All the way since the start, for what lasts longer than one of the board's steps.
  virtual Vec3 TravelledWay() const = 0;

 protected:
  ~IVisualPositionOffsetSystem() = default;
};

class IBoardRectModifier {
 public:
  virtual void ModifyBoardRect(GameBoard& gameBoard, VisualBoard& visualBoard, Rect& rect) = 0;

 protected:
  ~IBoardRectModifier() = default;
};

class IVisualBoardAssetLoader {
 public:
  virtual Step LoadAssets(VisualBoard& visualBoard) = 0;
  virtual Step UnloadAssets(VisualBoard& visualBoard) = 0;

 protected:
  ~IVisualBoardAssetLoader() = default;
};

}  // namespace DunmereGameBoard
