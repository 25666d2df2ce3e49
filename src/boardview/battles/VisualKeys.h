#pragma once

#include "boardview/core/BoardEffect.h"
#include "boardview/core/VisualComponent.h"
#include "engine/canvas/Text.h"

namespace DunmereGameBoard {

class InvincibilityPadlockState;

// Barrel: shows the keys that it carries in a row.
class VisualKeyProviderOnDeath final : public VisualComponent {
 public:
  void fields(engine::Fields& f) override {
    f("keysRoot", keysRoot), f("singleKey", singleKey), f("padding", padding);
  }
  void OnInitialized() override;
  Object* KeysRoot() const { return keysRoot.get(); }

  Ref<Object> keysRoot, singleKey;  // the first key, after which the others are made
  float padding = 0;

 private:
  void CreateKeys(std::int32_t amount);
};

// Treasure chest: the lock before it, and how many keys it has.
class VisualInvincibilityPadlock final : public VisualComponent {
 public:
  void fields(engine::Fields& f) override {
    f("visualsRoot", visualsRoot), f("keyCountLabel", keyCountLabel), f("padlockVisuals", padlockVisuals);
    f("openEffect", openEffect);
  }
  void OnInitialized() override;
  Object* PadlockVisuals() const { return padlockVisuals.get(); }

  Ref<Object> visualsRoot, padlockVisuals;
  Ref<engine::Text> keyCountLabel;
  Asset<BoardEffect> openEffect;  // as it springs open

 private:
  void UpdatePadlockVisuals();
  void SpringOpen();
  InvincibilityPadlockState* padlockState_ = nullptr;
};

}  // namespace DunmereGameBoard
