#pragma once

#include <array>
#include <cstdint>
#include <mutex>

#include "engine/audio/SoundClip.h"

namespace engine {

// Adds up what sounds, each voice at a speed of its own. The game's thread and the sound device's meet only
// here, behind one lock that neither holds for long; nothing is allocated or freed by the device's thread.
class Mixer {
 public:
  static constexpr int rate = 48000;
  struct Settings {
    float volume = 1, pitch = 1;
    bool loop = false, held = false;  // held: silent, and stays where it is
    friend bool operator==(const Settings&, const Settings&) = default;
  };
  using Voice = std::uint32_t;  // 0: none

  // None when too many sound already.
  Voice start(std::shared_ptr<const SoundClip::Samples> samples, const Settings& settings,
              double seconds = 0);
  // Harmless for voices that have ended.
  void change(Voice voice, const Settings& settings);
  void stop(Voice voice);
  void stopAll();
  int sounding();

  // The next frames, left and right side by side.
  void mix(float* out, int frames);

 private:
  struct Slot {
    std::shared_ptr<const SoundClip::Samples> samples;
    Settings settings;
    double at = 0;    // in frames of the clip
    float heard = 0;  // the volume reached by the last mix
    Voice voice = 0;
    bool sounds = false, stopping = false;
  };
  Slot* find(Voice voice);
  static void add(Slot& slot, float* out, int frames);

  std::mutex guard_;
  std::array<Slot, 48> slots_;
  Voice last_ = 0;
};

}  // namespace engine
