#pragma once

#include "boardview/core/VisualComponent.h"
#include "engine/canvas/Text.h"

namespace DunmereGameBoard {

// For those who design levels: the cluster that a piece is matched in.
class VisualMatchable final : public VisualComponent {
 public:
  void fields(engine::Fields& f) override { f("label", label); }
  void OnInitialized() override { UpdateVisuals(); }
  void UpdateVisuals() override;
  Ref<engine::Text> label;
};

}  // namespace DunmereGameBoard
