#pragma once

#include "board/engine/Health.h"
#include "board/piecevisuals/NormalPiece.h"
#include "engine/animation/Animator.h"
#include "engine/canvas/Text.h"

namespace DunmereGameBoard {

// Shows hit points as a row of objects; each that goes leaves an effect.
class VisualRock final : public VisualComponent {
 public:
  enum class Mode : std::int32_t { Single = 0, Layered = 1 };  // only the present one shows, or all up to it
  void fields(engine::Fields& f) override {
    f("hitEffect", hitEffect), f("destroyEffect", destroyEffect), f("hitStates", hitStates),
        f("hitStateRemovalEffects", hitStateRemovalEffects);
    f("shakePivot", shakePivot), f("mode", mode), f("shakeAmount", shakeAmount);
  }
  void OnInitialized() override;
  void frame() override {
    if (!animFiber_.IsTerminated()) animFiber_.Step();
  }
  Asset<BoardEffect> hitEffect, destroyEffect;
  std::vector<Ref<Object>> hitStates;  // for 1 hit point, 2, and so on
  std::vector<Asset<BoardEffect>> hitStateRemovalEffects;
  Ref<Place> shakePivot;
  Mode mode = Mode::Single;
  float shakeAmount = 0.15f;

 private:
  void ReflectState(bool fromHit);
  void PieceOnWasHit();
  IHealthState* pieceHealth_ = nullptr;
  Fiber animFiber_;
};
ENUM(VisualRock::Mode, Single, Layered)

// Shows hit points as states of an animator.
class VisualBox final : public VisualComponent {
 public:
  struct State {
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

// Swings for a while after a hit.
class VisualWiggleWhenHit final : public VisualComponent {
 public:
  void fields(engine::Fields& f) override {
    f("rotationPivot", rotationPivot), f("TIGHTNESS", TIGHTNESS), f("DAMP", DAMP), f("hitAngle", hitAngle);
  }
  void OnInitialized() override;
  void UpdateVisuals() override {
    if (!fiber_.IsTerminated()) fiber_.Step();
  }
  Ref<Place> rotationPivot;
  float TIGHTNESS = 1, DAMP = 0.5f, hitAngle = 10;

 private:
  Step Wiggle();
  Fiber fiber_;
};

// For those who design levels: the cluster that a piece is matched in.
class VisualMatchable final : public VisualComponent {
 public:
  void fields(engine::Fields& f) override { f("label", label); }
  void OnInitialized() override { UpdateVisuals(); }
  void UpdateVisuals() override;
  Ref<engine::Text> label;
};

class InvalidTapVisualsUsingAnimator final : public Component, public ICustomInvalidTapVisuals {
 public:
  void fields(engine::Fields& f) override { f("animator", animator), f("triggerName", triggerName); }
  void VisualizeInvalidTap() override { animator->trigger(triggerName); }
  Ref<engine::Animator> animator;
  std::string triggerName;
};

}  // namespace DunmereGameBoard
