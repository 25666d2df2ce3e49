#pragma once

#include "foundation/sound/SoundAsset.h"
#include "ui/views/ViewAnimations.h"

namespace QuellarModules::CanvasViews {

// Plays a sound as the view that it is part of goes: the other half of a `SoundWhenShown`.
class SoundWhenClosed final : public Component, public IViewAnimation {
 public:
  void fields(engine::Fields& f) override { f("sound", sound); }
  Step AnimateIn() override { co_return; }
  Step AnimateOut() override;
  engine::Asset<DunmereGameBoard::SoundEffectAsset> sound;
};

}  // namespace QuellarModules::CanvasViews
