#pragma once

#include "board/view/effects/BoardEffect.h"
#include "engine/render/SpriteRenderer.h"

namespace DunmereGameBoard {

// Tints the stones of each wall alike, and breaks each as it goes: most fall without a hit.
class VisualCrumblingWall final : public VisualComponent {
 public:
  void fields(engine::Fields& f) override {
    f("indexColors", indexColors), f("spriteRenderer", spriteRenderer), f("breakEffect", breakEffect);
  }
  void OnInitialized() override;
  std::vector<engine::Color> indexColors;
  Ref<engine::SpriteRenderer> spriteRenderer;
  Asset<BoardEffect> breakEffect;
};

}  // namespace DunmereGameBoard
