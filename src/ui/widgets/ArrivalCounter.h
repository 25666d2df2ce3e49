#pragma once

#include "engine/animation/ClipPlayer.h"
#include "engine/canvas/Text.h"
#include "foundation/sound/SoundAsset.h"

// Beside a number that follows what the player has: much that comes at once, such as bought coins, counts up
// to its amount, and is heard.
class ArrivalCounter final : public Component {
 public:
  void fields(Fields& f) override {
    f("label", label), f("animation", animation), f("sound", sound), f("leap", leap), f("seconds", seconds);
  }
  void late() override;

  engine::Ref<engine::Text> label;
  engine::Ref<engine::ClipPlayer> animation;
  engine::Asset<DunmereGameBoard::SoundEffectAsset> sound;
  std::int32_t leap = 200;  // less than this simply changes
  float seconds = 0.8f;

 private:
  std::int32_t from_ = 0, to_ = 0;  // the same: nothing counts
  float time_ = 0;
  std::string shown_;
};
