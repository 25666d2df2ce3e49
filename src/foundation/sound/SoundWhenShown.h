#pragma once

#include "engine/core/Event.h"
#include "engine/resources/Asset.h"
#include "engine/scene/Object.h"
#include "foundation/sound/SoundAsset.h"

namespace DunmereGameBoard {

// Plays a sound each time its object appears: for views, banners and effects.
class SoundWhenShown final : public Component {
 public:
  void fields(engine::Fields& f) override { f("sound", sound); }
  void enabledChanged(bool on) override {
    if (on && sound) Appeared(*sound);
  }
  engine::Asset<SoundEffectAsset> sound;

  static engine::Event<const SoundEffectAsset&> Appeared;  // heard by whoever plays the game's sounds
};

}  // namespace DunmereGameBoard
