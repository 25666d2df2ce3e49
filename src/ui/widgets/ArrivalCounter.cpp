#include "ui/widgets/ArrivalCounter.h"

#include <cmath>
#include <cstdlib>

#include "engine/core/Environment.h"
#include "foundation/sound/SoundWhenShown.h"

TYPE(ArrivalCounter)

void ArrivalCounter::late() {
  if (label->text() != shown_) {  // the amount has changed
    const std::int32_t before = shown_.empty() ? -1 : std::atoi(shown_.c_str()),
                       now = std::atoi(label->text().c_str());
    from_ = before >= 0 && now - before >= leap ? before : now;
    to_ = now;
    time_ = 0;
    if (from_ != to_) {
      animation->play();
      if (sound) DunmereGameBoard::SoundWhenShown::Appeared(*sound);
    }
  }
  if (from_ != to_) time_ += engine::environment().delta;
  const float share = time_ < seconds ? time_ / seconds : 1;
  if (share == 1) from_ = to_;
  shown_ =
      std::to_string(from_ + static_cast<std::int32_t>(std::lround(static_cast<float>(to_ - from_) * share)));
  if (label->text() != shown_) label->setText(shown_);
}
