/*
 * Ties hit point counts to animations and effects through a list of states filled in as data, from
 * which the component picks one at the start and again after a hit.
 */
#pragma once

#include "board/kernel/Health.h"
#include "boardview/core/BoardEffect.h"
#include "engine/animation/Animator.h"

namespace DunmereGameBoard {

// Chest: shows hit points as states of an animator.
class VisualBox final : public VisualComponent {
 public:
  struct State {
    // Matched exactly, not as a threshold: with states for 3 and 1, falling to 2 shows nothing
    // new.
    std::int32_t hitPoints = 0;
    std::string idleAnimationName, transitionToAnimationName;
    Asset<BoardEffect> hitEffect;
    void fields(engine::Fields& f) {
      f("hitPoints", hitPoints), f("idleAnimationName", idleAnimationName),
          f("transitionToAnimationName", transitionToAnimationName);
      f("hitEffect", hitEffect);
    }
  };
  void fields(engine::Fields& f) override { f("states", states), f("animator", animator); }
  void OnInitialized() override;
  std::vector<State> states;
  Ref<engine::Animator> animator;

 private:
  void ReflectState(bool fromHit);
};

}  // namespace DunmereGameBoard
