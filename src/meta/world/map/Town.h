#pragma once

#include "engine/canvas/Canvas.h"
#include "meta/world/map/MapCamera.h"

// The town of Dunmere stands behind the home tab.
namespace Dunmere::Town {

// On the main view: the town is loaded while it is there.
class TownStage final : public engine::Component {};

// On the home tab: through it the town is seen, and moved by the fingers.
class TownWindow final : public engine::Component {
 public:
  void fields(Fields& f) override { f("touchArea", touchArea), f("interface", interface), f("still", still); }
  void paused(bool paused) override {
    if (paused) Paused();
  }

  engine::Event<> Paused;
  engine::Ref<Map::TouchArea> touchArea;
  engine::Ref<engine::CanvasGroup> interface;  // makes room while a task is played
  engine::Ref<engine::CanvasGroup> still;      // what is seen until the town is there
};

}  // namespace Dunmere::Town
