#pragma once

#include <optional>

#include "engine/animation/ClipPlayer.h"
#include "engine/canvas/Text.h"
#include "foundation/sound/SoundAsset.h"

// Shows a number that follows what the player has: much that comes at once, such as bought coins, counts up
// to its amount, and is heard.
class ArrivalCounter final : public Component {
 public:
  void fields(Fields& f) override {
    f("label", label), f("animation", animation), f("sound", sound), f("leap", leap), f("seconds", seconds);
  }
  void SetAmount(std::int32_t amount) { amount_ = amount; }  // the last one of a frame counts
  void late() override;

  engine::Ref<engine::Text> label;
  engine::Ref<engine::ClipPlayer> animation;
  engine::Asset<DunmereGameBoard::SoundEffectAsset> sound;
  std::int32_t leap = 200;  // less than this simply changes
  float seconds = 0.8f;

 private:
  std::optional<std::int32_t> amount_, to_, shown_;  // the same: nothing counts
  std::int32_t from_ = 0;
  float time_ = 0;
};
