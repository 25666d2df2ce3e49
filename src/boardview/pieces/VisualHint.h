#pragma once

#include "boardview/core/VisualComponent.h"

namespace DunmereGameBoard {

// The part of a piece that moves when it is hinted at.
class VisualHint final : public VisualComponent {
 public:
  void fields(engine::Fields& f) override { f("hintPivot", hintPivot); }
  void OnInitialized() override {}
  Place* HintPivot() const { return hintPivot ? &*hintPivot : place(); }
  Ref<Place> hintPivot;
};

}  // namespace DunmereGameBoard
