#pragma once

#include "engine/canvas/Canvas.h"

// Shows the left part of a bar, through a mask.
class WidgetProgressBar final : public Component {
 public:
  void fields(Fields& f) override { f("rectMask2D", rectMask2D); }
  void SetProgress(float progress);  // 0 to 1

  engine::Ref<engine::RectMask> rectMask2D;
};
