/*
 * Declares a tape that keeps a length and a direction and shows numbers along it, each number
 * being a component with three sprite renderers and a list of digit sprites. The pivots and the
 * template come in through the listed fields, while the length, the direction and the number
 * sprites are private state.
 */
#pragma once

#include "board/blockers/RetractableBlocker.h"
#include "engine/render/SpriteRenderer.h"

namespace DunmereGameBoard::Visuals {

// A number of one or two digits.
class NumbersSprite final : public Component {
 public:
  void fields(engine::Fields& f) override {
    f("singleSprite", singleSprite), f("doubleDigitSprite1", doubleDigitSprite1),
        f("doubleDigitSprite2", doubleDigitSprite2), f("digits", digits);
  }
  void Set(std::int32_t number);
  Ref<engine::SpriteRenderer> singleSprite, doubleDigitSprite1, doubleDigitSprite2;
  std::vector<Asset<engine::Sprite>> digits;
};

// A tape that shows a length in cells, with a number for each.
class VisualTapeMeasureWidget final : public Component {
 public:
  void fields(engine::Fields& f) override {
    f("startPivot", startPivot), f("endPivot", endPivot), f("middlePivot", middlePivot),
        f("flipRotatePivot", flipRotatePivot), f("numbersTemplate", numbersTemplate);
  }
  void created() override;
  float Length() const { return length_; }
  void SetLength(float length);
  RetractableBlockerDirection Direction() const { return direction_; }
  void SetDirection(RetractableBlockerDirection direction);

  Ref<Place> startPivot, endPivot, middlePivot, flipRotatePivot;
  Asset<NumbersSprite> numbersTemplate;

 private:
  void UpdateVisuals();
  void UpdateTape(float extension);
  // Looked up again at each call, so middlePivot must be set before this is used.
  engine::SpriteRenderer* Middle() const {
    return middlePivot->object()->getBelow<engine::SpriteRenderer>(true);
  }
  // Direction answers End and Length answers 0 until something sets them.
  RetractableBlockerDirection direction_ = RetractableBlockerDirection::End;
  float length_ = 0;
  engine::Vec2 defaultMiddleSize_;
  std::vector<Ref<NumbersSprite>> numbersSprites_;
};

}  // namespace DunmereGameBoard::Visuals
