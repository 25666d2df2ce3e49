#pragma once

#include "engine/device/Phone.h"
#include "engine/scene/Object.h"

// Keeps its rectangle out of camera cut-outs and rounded corners: each side moves in with the edge of the
// screen that it is anchored to.
class SafeArea final : public Component {
 public:
  void fields(engine::Fields& f) override { f("belowTop", belowTop); }
  void started() override;
  void frame() override { Refresh(); }

  // Belongs to something at the top that moves down, and stands at the bottom itself.
  bool belowTop = false;

 private:
  void Refresh();
  engine::Vec2 offsetMin_, offsetMax_;  // as authored
  engine::device::Phone::Cutouts shown_;
  int height_ = 0;
};
