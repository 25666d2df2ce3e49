#pragma once

#include <vector>

#include "engine/core/Event.h"
#include "engine/scene/Object.h"

// A button of a view, whatever takes the press: the object named in authored data, and others that act as the
// same button.
class ViewButton {
 public:
  void fields(Fields& f) { f("button", button), f("additional", additional); }

  // Subscribe here: `playButton.Clicked().add(...)`. The first call binds the objects, once.
  engine::Event<>& Clicked();
  void InvokeClick();

  engine::Ref<Object> button;
  std::vector<engine::Ref<Object>> additional;

 private:
  engine::Event<> clicked_;
  bool bound_ = false;
};
