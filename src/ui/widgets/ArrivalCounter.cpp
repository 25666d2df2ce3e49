#include "ui/widgets/ArrivalCounter.h"

#include <cmath>
#include <cstdlib>

#include "engine/core/Environment.h"
#include "foundation/sound/SoundWhenShown.h"

TYPE(ArrivalCounter)

void ArrivalCounter::late() {
  const bool hasChanged = label->text() != shown_;
  if (!hasChanged && from_ == to_) return;
  if (hasChanged) {
    to_ = std::atoi(label->text().c_str());
    from_ = shown_.empty() ? to_ : std::atoi(shown_.c_str());
    if (to_ - from_ < leap) from_ = to_;
    time_ = 0;
    if (from_ != to_) {
      animation->play();
      if (sound) DunmereGameBoard::SoundWhenShown::Appeared(*sound);
    }
  }
  time_ += engine::environment().delta;
  if (time_ >= seconds) from_ = to_;
  const float share = time_ / seconds;
  shown_ =
      std::to_string(from_ + static_cast<std::int32_t>(std::lround(static_cast<float>(to_ - from_) * share)));
  label->setText(shown_);
}
