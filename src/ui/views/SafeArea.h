#pragma once

#include "engine/device/Phone.h"
#include "engine/scene/Object.h"

// Keeps its rectangle out of camera cut-outs and rounded corners: each side moves in with the edge of the
// screen that it is anchored to.
class SafeArea final : public Component {
 public:
  void started() override;
  void frame() override { Refresh(); }

 private:
  void Refresh();
  engine::Vec2 offsetMin_, offsetMax_;  // as authored
  engine::device::Phone::Cutouts shown_;
  int height_ = 0;
};
