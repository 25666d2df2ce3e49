#pragma once

#include "board/view/audio/SoundAsset.h"
#include "board/view/core/VisualComponent.h"

namespace DunmereGameBoard {

class SoundReactions final : public VisualComponent {
 public:
  void fields(engine::Fields& f) override {
    f("spawn", spawn), f("hit", hit), f("land", land), f("end", end), f("turn", turn), f("dying", dying);
  }
  void OnInitialized() override;
  Asset<SoundEffectAsset> spawn, hit, land, end;  // `end`: in place of the last hit
  Asset<SoundEffectAsset> turn;                   // when a magic piece made it of another
  Asset<SoundEffectAsset> dying;                  // as a death begins that takes its time
};

}  // namespace DunmereGameBoard
