/*
 * Declares the visual systems that dress the board and the component that slides it between
 * stages. A new game board reaches the systems through OnGameBoardChange, where they rebuild their
 * meshes or return to a starting state. Darkening and shake own a fiber that their frame method
 * advances, so their public methods only start something. The highlight and the slides instead
 * return a Step that the caller has to run.
 */
#pragma once

#include "board/piecevisuals/TileMesh.h"
#include "board/rules/ScrollingBoard.h"

namespace DunmereGameBoard {

std::vector<Point> VisibleCells(const GameBoard& board, CellsFilter filter);

// The surface below the pieces.
class VisualBoardBackground final : public VisualSystem {
 public:
  void fields(engine::Fields& f) override { f("tileMesh", tileMesh); }
  void OnGameBoardChange(GameBoard& gameBoard, VisualBoard&) override {
    tileMesh->Build(VisibleCells(gameBoard, AllCells));
  }
  Ref<TileMesh> tileMesh;
};

class VisualBoardBackgroundHighlight final : public VisualSystem {
 public:
  void fields(engine::Fields& f) override {
    f("tileMesh", tileMesh), f("mesh", mesh), f("durationPerIteration", durationPerIteration),
        f("iterations", iterations), f("fadeCurve", fadeCurve);
  }
  void OnGameBoardChange(GameBoard& gameBoard, VisualBoard&) override;
  Step Highlight();
  void Reset();
  Ref<TileMesh> tileMesh;
  Ref<engine::MeshRenderer> mesh;
  float durationPerIteration = 0;
  // With 0 iterations the highlight is switched on and off again without a frame in between.
  std::int32_t iterations = 0;
  Curve fadeCurve;
};

// Hides pieces until they have dropped into the board.
class VisualBoardSpawnMask final : public VisualSystem {
 public:
  void fields(engine::Fields& f) override { f("boardSurround", boardSurround); }
  void OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) override;
  void EnableSpawnMask() {
    if (boardSurround) boardSurround->object()->setActive(true);
  }
  void DisableSpawnMask() {
    if (boardSurround) boardSurround->object()->setActive(false);
  }
  Ref<BoardSurroundMaskMesh> boardSurround;

 private:
  void Rebuild();
  // Borrowed from the last OnGameBoardChange, for use by Rebuild when the enabled cells change
  // later.
  GameBoard* gameBoard_ = nullptr;
  VisualBoard* visualBoard_ = nullptr;
  engine::ScopedToken changed_;
};

class VisualBoardDarkening final : public VisualSystem {
 public:
  void fields(engine::Fields& f) override {
    f("darknessSprite", darknessSprite), f("fadeDuration", fadeDuration), f("darknessAmount", darknessAmount);
  }
  void OnGameBoardChange(GameBoard&, VisualBoard&) override;
  // Fades advance only here, one step per frame.
  void frame() override {
    if (!fadeFiber_.IsTerminated()) fadeFiber_.Step();
  }
  // Starting a fade replaces the one in progress. Turned back at an alpha of 0.35, the darkness
  // fades from 0.35 to 0 over the full fadeDuration.
  void EnableDarkness() { fadeFiber_.Start(Fade(darknessAmount)); }
  void DisableDarkness() { fadeFiber_.Start(Fade(0)); }
  void PlaceGameObjectInFront(Object* object);
  Ref<engine::SpriteRenderer> darknessSprite;
  // The amount is the alpha of a black sprite: 0 leaves the board as it is, 1 hides what lies
  // behind.
  float fadeDuration = 0.2f, darknessAmount = 0.7f;

 private:
  Step Fade(float to);
  Fiber fadeFiber_;
};

class VisualBoardShake final : public VisualSystem {
 public:
  void fields(engine::Fields& f) override {
    f("pivot", pivot), f("curve", curve), f("tremor", tremor),
        f("minDelayBetweenShakes", minDelayBetweenShakes);
  }
  // The shake moves only its pivot and keeps nothing of a board, so there is nothing to reset.
  void OnGameBoardChange(GameBoard&, VisualBoard&) override {}
  void frame() override {
    if (!fiber_.IsTerminated()) fiber_.Step();
  }
  // Dropped while another goes on, or has just ended.
  void Shake(float amount, float duration) {
    if (fiber_.IsTerminated()) fiber_.Start(Run(amount, duration));
  }
  Ref<Place> pivot;
  Curve curve;
  // The delay counts from the end of a shake. A shake of 0.3 seconds with a delay of 0.2 blocks
  // further ones for about 0.5 seconds.
  float tremor = 30, minDelayBetweenShakes = 0;

 private:
  Step Run(float amount, float duration);
  Fiber fiber_;
};

// The protected, non-virtual destructor keeps callers from deleting an animator through this
// interface.
class IVisualBoardAnimator {
 public:
  virtual Step AnimateBoardOut() = 0;
  virtual Step AnimateBoardIn() = 0;

 protected:
  ~IVisualBoardAnimator() = default;
};
// Slides the board out and in between two stages.
class VisualBoardAnimator final : public Component, public IVisualBoardAnimator {
 public:
  void fields(engine::Fields& f) override {
    f("boardRoot", boardRoot), f("fadeOutPosition", fadeOutPosition), f("fadeInPosition", fadeInPosition);
    f("neutralPosition", neutralPosition), f("moveCurve", moveCurve);
  }
  Step AnimateBoardOut() override;
  Step AnimateBoardIn() override;
  // Only boardRoot is moved. The other three are markers of which just the world x is read.
  Ref<Place> boardRoot, fadeOutPosition, fadeInPosition, neutralPosition;
  Curve moveCurve;
};

}  // namespace DunmereGameBoard
