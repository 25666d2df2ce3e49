/*
 * Declares a piece component that holds an animator and two animations by name, one for hits and
 * one for the death sequence.
 */
#pragma once

#include "boardview/core/VisualComponent.h"
#include "engine/animation/Animator.h"

namespace DunmereGameBoard {

// Answers hits and the piece's end with animations.
class VisualAnimator final : public VisualComponent {
 public:
  struct AnimationInfo {
    std::string name;
    // In seconds, as it goes to crossFadeSeconds.
    float blendTime = 0;
    void fields(engine::Fields& f) { f("name", name), f("blendTime", blendTime); }
  };
  void fields(engine::Fields& f) override { f("animator", animator), f("hit", hit), f("death", death); }
  void OnInitialized() override;
  Ref<engine::Animator> animator;
  AnimationInfo hit, death;
};

}  // namespace DunmereGameBoard
