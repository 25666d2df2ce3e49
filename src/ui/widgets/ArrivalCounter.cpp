/*
 * Once a frame, takes over the last amount set and moves the shown number towards it.
 */
#include "ui/widgets/ArrivalCounter.h"

#include <cmath>

#include "engine/core/Environment.h"
#include "foundation/sound/SoundWhenShown.h"

TYPE(ArrivalCounter)

void ArrivalCounter::late() {
  if (amount_ == to_ && to_ == shown_) return;
  if (amount_ != to_) {
    to_ = amount_;
    // The first amount starts from itself, so it doesn't count up. A new amount during a count
    // goes on from the number shown.
    from_ = shown_.value_or(*to_);
    if (*to_ - from_ < leap) from_ = *to_;
    time_ = 0;
    if (from_ != *to_) {
      animation->play();
      if (sound) DunmereGameBoard::SoundWhenShown::Appeared(*sound);
    }
  }
  time_ += engine::environment().delta;
  if (time_ >= seconds) from_ = *to_;
  const float share = time_ / seconds;
  // From 100 to 500, halfway through the time, this shows 300.
  shown_ = from_ + static_cast<std::int32_t>(std::lround(static_cast<float>(*to_ - from_) * share));
  label->setText(std::to_string(*shown_));
}
