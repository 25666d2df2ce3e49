#pragma once

#include "board/view/audio/SoundAsset.h"
#include "board/view/core/VisualComponent.h"

namespace DunmereGameBoard {

class SoundReactions final : public VisualComponent {
 public:
  void fields(engine::Fields& f) override { f("spawn", spawn), f("hit", hit), f("land", land); }
  void OnInitialized() override;
  Asset<SoundEffectAsset> spawn, hit, land;
};

}  // namespace DunmereGameBoard
