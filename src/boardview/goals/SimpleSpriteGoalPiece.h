/*
 * Declares a goal piece that shows one fixed icon, whatever colours the goal has.
 */
#pragma once

#include "boardview/goals/VisualGoalPiece.h"
#include "engine/canvas/Image.h"

namespace DunmereGameBoard {

class SimpleSpriteGoalPiece final : public VisualGoalPiece {
 public:
  void fields(engine::Fields& f) override {
    VisualGoalPiece::fields(f);
    f("icon", icon);
  }
  // The icon is required: it is used without a null check.
  void Initialize(MatchColors) override { icon->object()->setActive(true); }
  Ref<engine::Image> icon;
};

}  // namespace DunmereGameBoard
