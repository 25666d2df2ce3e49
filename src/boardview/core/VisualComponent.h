#pragma once

#include "board/kernel/GameBoard.h"
#include "engine/math/Curve.h"
#include "engine/resources/Asset.h"
#include "engine/scene/Object.h"
#include "foundation/fibers/Fiber.h"

namespace DunmereGameBoard {

using engine::Asset;
using engine::Curve;
using engine::Rect;
using engine::Ref;
using engine::Vec2;
using engine::Vec3;
class VisualBoard;
class VisualPiece;

// One behaviour of a piece on screen.
class VisualComponent : public Component {
 public:
  virtual void OnInitialized() = 0;  // the piece and the board are known
  virtual void UpdateVisuals() {}    // after each step of the board
  virtual void Exit() {}             // its piece left the board; the object still stands
  void VisualPieceCreated(DunmereGameBoard::VisualPiece* piece) {
    VisualPiece = piece;
    OnInitialized();
  }
  DunmereGameBoard::VisualBoard& VisualBoard() const;
  DunmereGameBoard::Piece& Piece() const;
  DunmereGameBoard::VisualPiece* VisualPiece = nullptr;
};

// Draws one kind of busy state: its steps start when the piece gets such a state and advance with the board.
// They go on drawing the last progress when the state is cleared early.
template <class T>
class VisualBusyState : public VisualComponent {
 public:
  void OnInitialized() override;
  void UpdateVisuals() override {
    if (!fiber.IsTerminated()) fiber.Step();
  }

 protected:
  virtual Step VisualizeBusyState(T* state) = 0;
  Fiber fiber;
};

template <class T>
void VisualBusyState<T>::OnInitialized() {
  Piece().Busyness.BusyStateChanged.add(Ref<Component>(this), [this] {
    T* state = Piece().Busyness.template Get<T>();
    if (!state) return;
    fiber.Start(VisualizeBusyState(state));
    fiber.Step();
  });
}

}  // namespace DunmereGameBoard
