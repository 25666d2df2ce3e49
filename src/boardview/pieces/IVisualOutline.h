/*
 * Interfaces through which other code highlights a piece without knowing its class. The protected
 * destructors keep callers from deleting a piece's component through them.
 */
#pragma once

#include "engine/math/Curve.h"

namespace DunmereGameBoard {

using engine::Curve;

// Ways to draw the eye to a piece.
class IVisualOutline {
 public:
  virtual void BeginToShowFullEffect(float delay, float duration) = 0;
  // VisualHintSystem calls this once per pulse, and RemoveOutline when the hint ends.
  virtual void ShowOverlayOnly(Curve overlayAlphaCurve) = 0;
  virtual void RemoveOutline() = 0;

 protected:
  ~IVisualOutline() = default;
};

class IVisualTutorialHighlight {
 public:
  virtual void StartHighlight(Curve overlayAlphaCurve, float duration, float highlightMultiplier) = 0;
  virtual void StopHighlight() = 0;

 protected:
  ~IVisualTutorialHighlight() = default;
};

}  // namespace DunmereGameBoard
