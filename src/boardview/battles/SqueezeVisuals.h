#pragma once

#include "board/battles/SqueezeGameBoardAbility.h"
#include "boardview/core/BoardEffect.h"
#include "boardview/shapes/SquidArm.h"
#include "engine/animation/ClipPlayer.h"

namespace DunmereGameBoard {

// Shows the arm of a boss that squeezes the board.
class VisualSqueezeGameBoardAbility final : public VisualComponent {
 public:
  void fields(engine::Fields& f) override { f("visualSqueezeGameBoardEffect", visualSqueezeGameBoardEffect); }
  void OnInitialized() override;
  void Exit() override { attackStarted_.remove(); }
  Asset<BoardEffect> visualSqueezeGameBoardEffect;

 private:
  void OnAttackStarted();
  engine::ScopedToken attackStarted_;
};

// An arm around the board. While it holds, the board is as large as a part of the effect that the animation
// moves.
class SquidArmSqueezeGameBoardEffect final : public BoardEffect {
 public:
  void fields(engine::Fields& f) override {
    f("visualSquidArm", visualSquidArm), f("delay", delay), f("boardRootRef", boardRootRef),
        f("animation", animation);
  }
  Ref<Bosses::VisualSquidArm> visualSquidArm;
  float delay = 0;  // seconds
  Ref<Place> boardRootRef;
  Ref<engine::ClipPlayer> animation;

 protected:
  Step AnimationLogic(EffectParameters parameters) override;
};

}  // namespace DunmereGameBoard
