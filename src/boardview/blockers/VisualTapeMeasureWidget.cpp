/*
 * Lays out a tape measure from a length in cells and a direction. SetLength and SetDirection
 * redraw only when their value changes. UpdateVisuals turns or mirrors the whole tape, and
 * UpdateTape stretches its middle, moves its end and places the number markers, which are made
 * when first needed and then kept for reuse. Each marker shows its number through NumbersSprite,
 * with one or two digits.
 */
#include "boardview/blockers/VisualTapeMeasureWidget.h"

#include <algorithm>

namespace DunmereGameBoard::Visuals {

TYPE(NumbersSprite)
TYPE(VisualTapeMeasureWidget)

void NumbersSprite::Set(std::int32_t number) {
  // Numbers outside the range show its nearest end: -3 is drawn as 0 and 120 as 99. The digits
  // need ten entries, or at() throws.
  const auto n = static_cast<std::size_t>(std::clamp(number, 0, 99));
  const bool isSingle = n <= 9;
  singleSprite->object()->setActive(isSingle);
  doubleDigitSprite1->object()->setActive(!isSingle);
  doubleDigitSprite2->object()->setActive(!isSingle);
  if (isSingle) {
    singleSprite->sprite = digits.at(n);
  } else {
    doubleDigitSprite1->sprite = digits.at(n / 10);
    doubleDigitSprite2->sprite = digits.at(n % 10);
  }
}

void VisualTapeMeasureWidget::created() {
  // The size has to be read before the first UpdateVisuals, which overwrites it with a multiple of
  // itself.
  if (auto* middle = Middle()) defaultMiddleSize_ = middle->drawnSize;
  UpdateVisuals();
}
void VisualTapeMeasureWidget::SetLength(float length) {
  if (length != std::exchange(length_, length)) UpdateVisuals();
}
void VisualTapeMeasureWidget::SetDirection(RetractableBlockerDirection direction) {
  if (direction != std::exchange(direction_, direction)) UpdateVisuals();
}

void VisualTapeMeasureWidget::UpdateVisuals() {
  using enum RetractableBlockerDirection;
  // The first cell belongs to the start piece. A length of 0.5 draws the start at half size and no
  // tape; a length of 3 draws it in full with a tape of 2.
  UpdateTape(length_ - 1);
  startPivot->setScale(engine::clamp01(length_));
  // Left is the way the tape lies unturned. Right is reached by mirroring and not by a turn.
  flipRotatePivot->setEuler({0, 0, direction_ == Up ? -90.0f : direction_ == Down ? 90.0f : 0.0f});
  flipRotatePivot->setScale({direction_ == Right ? -1.0f : 1.0f, 1, 1});
}

void VisualTapeMeasureWidget::UpdateTape(float extension) {
  endPivot->object()->setActive(extension > 0);
  middlePivot->object()->setActive(extension > 0);
  endPivot->setPosition({extension, 0, 0});
  // For an extension of 2 the middle is placed at 0.6 and drawn 2.8 times as wide as its default.
  middlePivot->setPosition({extension * 0.5f - 0.4f, 0, 0});
  if (auto* middle = Middle())
    middle->drawnSize = {(extension + 0.8f) * defaultMiddleSize_.x, defaultMiddleSize_.y};
  // An extension of 2.5 needs 2 + 1 = 3 markers. The sizes are compared as signed numbers because
  // the extension is -1 at length 0.
  while (static_cast<std::int32_t>(numbersSprites_.size()) < static_cast<std::int32_t>(extension) + 1) {
    auto* marker = engine::instantiate(numbersTemplate.get(), flipRotatePivot.get());
    marker->Set(static_cast<std::int32_t>(numbersSprites_.size()) + 1);
    numbersSprites_.emplace_back(marker);
  }
  for (std::size_t k = 0; k < numbersSprites_.size(); ++k) {
    Place& at = *numbersSprites_[k]->place();
    const auto cell = static_cast<float>(k);
    // Number 1 sits at the far end and higher numbers follow towards the start: at 2.5 the markers
    // 1, 2 and 3 stand at 2.5, 1.5 and 0.5. Markers beyond the extension are hidden, not
    // destroyed.
    at.setPosition({extension - cell, 0, 0});
    // In a mirrored tape, so that it can be read.
    at.setScale({direction_ == RetractableBlockerDirection::Right ? -1.0f : 1.0f, 1, 1});
    at.object()->setActive(cell < extension);
  }
}

}  // namespace DunmereGameBoard::Visuals
