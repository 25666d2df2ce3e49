/*
 * Answers an invalid tap with an animator trigger, called by VisualInvalidInputs through the
 * interface.
 */
#pragma once

#include "boardview/pieces/VisualInvalidInputs.h"
#include "engine/animation/Animator.h"

namespace DunmereGameBoard {

class InvalidTapVisualsUsingAnimator final : public Component, public ICustomInvalidTapVisuals {
 public:
  void fields(engine::Fields& f) override { f("animator", animator), f("triggerName", triggerName); }
  void VisualizeInvalidTap() override { animator->trigger(triggerName); }
  // Must be set: the tap uses it unchecked.
  Ref<engine::Animator> animator;
  std::string triggerName;
};

}  // namespace DunmereGameBoard
