#include "engine/audio/Mixer.h"

#include <algorithm>
#include <cmath>

namespace engine {

Mixer::Slot* Mixer::find(Voice voice) {
  for (Slot& s : slots_)
    if (s.sounds && s.voice == voice) return &s;
  return nullptr;
}

Mixer::Voice Mixer::start(std::shared_ptr<const SoundClip::Samples> samples, const Settings& settings,
                          double seconds) {
  std::lock_guard lock(guard_);
  auto free = std::find_if(slots_.begin(), slots_.end(), [](const Slot& s) { return !s.sounds; });
  if (free == slots_.end()) return 0;
  if (++last_ == 0) ++last_;
  double at = std::max(0.0, seconds) * samples->rate;
  // A sound begins at full volume, or its attack would be lost.
  *free = {std::move(samples), settings, at, settings.volume, last_, true, false};
  return last_;
}

void Mixer::change(Voice voice, const Settings& settings) {
  std::lock_guard lock(guard_);
  if (Slot* s = find(voice)) s->settings = settings;
}

void Mixer::stop(Voice voice) {
  std::lock_guard lock(guard_);
  if (Slot* s = find(voice)) s->stopping = true;
}

void Mixer::stopAll() {
  std::lock_guard lock(guard_);
  slots_ = {};
}

int Mixer::sounding() {
  std::lock_guard lock(guard_);
  return static_cast<int>(
      std::count_if(slots_.begin(), slots_.end(), [](const Slot& s) { return s.sounds; }));
}

void Mixer::add(Slot& slot, float* out, int frames) {
  const SoundClip::Samples& s = *slot.samples;
  const auto count = static_cast<std::ptrdiff_t>(s.frames());
  const std::size_t ready = s.ready.load(std::memory_order_acquire);
  const double step = static_cast<double>(slot.settings.pitch) * s.rate / rate;
  // Volumes glide over one call, so that a change makes no click.
  const float target = slot.stopping || slot.settings.held ? 0 : slot.settings.volume;
  const float rise = (target - slot.heard) / static_cast<float>(frames) / 32768.0f;
  float volume = slot.heard / 32768.0f;
  const bool loop = slot.settings.loop;
  auto sample = [&](std::ptrdiff_t i, int channel) {
    if (i < 0 || i >= count) {
      if (!loop) return 0.0f;
      i = (i % count + count) % count;
    }
    if (static_cast<std::size_t>(i) >= ready) return 0.0f;
    return static_cast<float>(s.data[static_cast<std::size_t>(i * s.channels + channel)]);
  };
  for (int f = 0; f < frames; ++f, volume += rise, slot.at += step) {
    if (slot.at >= static_cast<double>(count)) {
      if (!loop) {
        slot.sounds = false;
        return;
      }
      slot.at = std::fmod(slot.at, static_cast<double>(count));
    }
    auto i = static_cast<std::ptrdiff_t>(slot.at);
    auto t = static_cast<float>(slot.at - static_cast<double>(i));
    for (int c = 0; c < s.channels; ++c) {
      // A curve through the four samples around.
      float a = sample(i - 1, c), b = sample(i, c), d = sample(i + 1, c), e = sample(i + 2, c);
      float value = b + 0.5f * t * (d - a + t * (2 * a - 5 * b + 4 * d - e + t * (3 * (b - d) + e - a)));
      out[2 * f + c] += value * volume;
      if (s.channels == 1) out[2 * f + 1] += value * volume;
    }
  }
  slot.heard = target;
  if (slot.stopping) slot.sounds = false;
}

void Mixer::mix(float* out, int frames) {
  std::fill(out, out + 2 * static_cast<std::ptrdiff_t>(frames), 0.0f);
  {
    std::lock_guard lock(guard_);
    for (Slot& s : slots_)
      if (s.sounds && !(s.settings.held && s.heard == 0 && !s.stopping)) add(s, out, frames);
  }
  // Many at once are pressed together instead of cut off.
  constexpr float knee = 0.8f;
  for (int i = 0; i < 2 * frames; ++i)
    if (float loud = std::fabs(out[i]); loud > knee)
      out[i] = std::copysign(knee + (1 - knee) * std::tanh((loud - knee) / (1 - knee)), out[i]);
}

}  // namespace engine
