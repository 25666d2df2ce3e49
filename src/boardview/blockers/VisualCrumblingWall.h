#pragma once

#include "boardview/core/VisualComponent.h"
#include "engine/render/SpriteRenderer.h"

namespace DunmereGameBoard {

// Reef wall: tints the stones of each wall alike.
class VisualCrumblingWall final : public VisualComponent {
 public:
  void fields(engine::Fields& f) override {
    f("indexColors", indexColors), f("spriteRenderer", spriteRenderer);
  }
  void OnInitialized() override;
  std::vector<engine::Color> indexColors;
  Ref<engine::SpriteRenderer> spriteRenderer;
};

}  // namespace DunmereGameBoard
