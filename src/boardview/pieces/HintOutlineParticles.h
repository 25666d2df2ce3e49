/*
 * Shows sparks around one cell of a hint, on the sides that no other cell of the formation
 * touches. Setup picks the sides, frame() keeps the place on the board as it moves, and SetFade
 * sets how densely the sparks come.
 */
#pragma once

#include <algorithm>

#include "boardview/core/VisualBoard.h"
#include "engine/particles/ParticleSystem.h"

namespace DunmereGameBoard {

// Sparks along the free edges of one cell of a hint.
class HintOutlineParticles final : public Component {
 public:
  void fields(engine::Fields& f) override {
    f("topParticles", edges[0]), f("bottomParticles", edges[1]), f("leftParticles", edges[2]),
        f("rightParticles", edges[3]);
  }
  // Same order as edges: index i must mean the same side in both.
  static constexpr Coord sides[] = {Coord::Up, Coord::Down, Coord::Left, Coord::Right};
  void Setup(Coord cell, const std::vector<Coord>& formation, const VisualBoard& visualBoard) {
    cell_ = cell;
    visualBoard_ = &visualBoard;
    // For cells (0,0) and (1,0), the first loses its right edge and the second its left, so the
    // sparks run around the pair.
    for (int i = 0; i < 4; ++i)
      if (edges[i])
        edges[i]->object()->setActive(std::ranges::find(formation, cell + sides[i]) == formation.end());
    // Places it at once, without waiting for the next frame.
    frame();
  }
  void SetFade(float share) {
    for (auto& edge : edges)
      if (edge) edge->rateFactor = 15 * share;
  }
  void frame() override {
    if (visualBoard_) place()->setPosition(visualBoard_->PieceOffset() + Vec3{cell_.ToVector2(), -2});
  }
  Ref<engine::ParticleSystem> edges[4];

 private:
  Coord cell_;
  const VisualBoard* visualBoard_ = nullptr;
};

}  // namespace DunmereGameBoard
