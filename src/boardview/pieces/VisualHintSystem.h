/*
 * Declares the system that waits for a quiet board and then plays a hint. The curves and colours
 * shape a pulse, the mesh and the particles mark the cells, and the private state holds the
 * running fiber and the clock. Mesh, particles and board root may be left unset, and the hint then
 * goes without them.
 */
#pragma once

#include "board/rules/HintSystem.h"
#include "boardview/core/VisualSystem.h"
#include "boardview/pieces/HintOutlineParticles.h"
#include "boardview/shapes/TileMesh.h"

namespace DunmereGameBoard {

// Shows a possible move when the player waits.
class VisualHintSystem final : public VisualSystem {
 public:
  void fields(engine::Fields& f) override {
    f("translateCurve", translateCurve), f("scaleCurve", scaleCurve), f("glowCurve", glowCurve),
        f("singlePieceScaleCurve", singlePieceScaleCurve);
    f("hintDelay", hintDelay), f("hintRepeat", hintRepeat), f("tileMesh", tileMesh),
        f("meshOffColor", meshOffColor), f("meshOnColor", meshOnColor);
    f("overlayBlend", overlayBlend), f("hintOutlineParticles", hintOutlineParticles),
        f("hintOutlineParticlesCurve", hintOutlineParticlesCurve);
    f("boardRoot", boardRoot);
  }
  void OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) override;
  void frame() override;

  Curve translateCurve, scaleCurve, glowCurve, singlePieceScaleCurve, overlayBlend, hintOutlineParticlesCurve;
  Asset<HintOutlineParticles> hintOutlineParticles;
  // Parent of the particles; without it none are made.
  Ref<Place> boardRoot;
  // The wait before a hint, and the pause after each of its pulses.
  float hintDelay = 5, hintRepeat = 2;
  Ref<TileMesh> tileMesh;
  // Off has zero alpha; the blend runs from it to meshOnColor.
  engine::Color meshOffColor{0.6f, 0.6f, 0.6f, 0}, meshOnColor;

 private:
  const Hint* Pick(const std::vector<Hint>& hints);
  Step Animate(Hint hint, std::vector<Ref<VisualPiece>> glowing, Ref<Place> pivot);
  void End();
  void CleanUp();
  void BuildOutline(const std::vector<Coord>& formation);
  // Reaches the unused entries as well, which are inactive anyway.
  void FadeOutline(float share) {
    for (auto& p : particles_)
      if (p) p->SetFade(share);
  }
  // Null without a mesh or without a renderer on it, so callers check each time.
  engine::MeshRenderer* Mesh() const {
    return tileMesh ? tileMesh->object()->get<engine::MeshRenderer>() : nullptr;
  }

  GameBoard* gameBoard_ = nullptr;
  VisualBoard* visualBoard_ = nullptr;
  // Stepped only by this system's frame(), so a paused board holds the hint still.
  Fiber animation_;
  // Not just the last hint: End() sets it too, so it marks when the current wait began.
  double lastHintTime_ = 0;
  std::size_t hintIndex_ = 0;
  bool isRevealing_ = false;
  // Entry i stands on cell i of the formation. Between hints they are switched off and kept for
  // reuse.
  std::vector<Ref<HintOutlineParticles>> particles_;
  engine::ScopedToken revealStart_, revealComplete_, swapStarts_;
};

}  // namespace DunmereGameBoard
