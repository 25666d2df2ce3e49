#pragma once

#include "boardview/core/VisualSystem.h"
#include "engine/render/SpriteRenderer.h"

namespace DunmereGameBoard {

// A flash over one cell.
class VisualCellHighlight final : public Component {
 public:
  void fields(engine::Fields& f) override {
    f("highlight", highlight), f("alphaCurve", alphaCurve), f("duration", duration);
  }
  void StartAnimation(Coord coord, const VisualBoard& board);
  void Reset();
  void StepAnimation(const VisualBoard& board);
  bool IsAnimating() const { return !fiber_.IsTerminated(); }

  Ref<engine::SpriteRenderer> highlight;
  Curve alphaCurve;  // over a length of 1
  float duration = 0;
  Coord AnimatingAt;

 private:
  Step Flash();
  Vec3 start_;  // without the board's own movement
  void Show(float share) { highlight->color.a = alphaCurve.evaluate(share); }
  Fiber fiber_;
};

// Lets cells flash that a power piece strikes or that merge into one.
class VisualCellHighlightSystem final : public VisualSystem {
 public:
  void fields(engine::Fields& f) override {
    f("highlight", highlight), f("preSpawnAmount", preSpawnAmount), f("highlightParent", highlightParent);
  }
  void OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) override;
  void OnGameBoardLeaving(GameBoard&, VisualBoard&) override;
  void frame() override;
  void StartHighlightAt(Coord coord);

  Asset<VisualCellHighlight> highlight;
  std::int32_t preSpawnAmount = 0;
  Ref<Place> highlightParent;

 private:
  const VisualBoard* visualBoard_ = nullptr;
  VisualCellHighlight* Spawn();
  void Free(std::size_t index);
  // Those that run know their cells; at most one stands on each.
  std::vector<Ref<VisualCellHighlight>> availableHighlights_, animatingHighlights_;
  engine::ScopedToken attacked_, merging_;
};

}  // namespace DunmereGameBoard
