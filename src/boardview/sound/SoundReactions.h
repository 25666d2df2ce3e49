#pragma once

#include "boardview/core/VisualComponent.h"
#include "foundation/sound/SoundAsset.h"

namespace DunmereGameBoard {

class SoundReactions final : public VisualComponent {
 public:
  void fields(engine::Fields& f) override {
    f("spawn", spawn), f("hit", hit), f("land", land), f("end", end), f("turn", turn), f("dying", dying);
  }
  void OnInitialized() override;
  Asset<SoundEffectAsset> spawn, hit, land;
  Asset<SoundEffectAsset> end;    // in place of the last hit
  Asset<SoundEffectAsset> dying;  // the same, for a death that takes its time; `end` comes after it
  Asset<SoundEffectAsset> turn;   // when a magic piece made it of another
};

}  // namespace DunmereGameBoard
