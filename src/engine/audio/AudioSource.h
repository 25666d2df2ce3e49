#pragma once

#include <vector>

#include "engine/audio/Mixer.h"
#include "engine/resources/Asset.h"
#include "engine/scene/Object.h"

namespace engine {

// Plays one sound at a time. It ends by the game's clock, with a sound device or without.
class AudioSource final : public Component {
 public:
  ~AudioSource() override;
  void play();  // from the start
  void stop();
  void pause();
  void resume();
  bool playing() const { return playing_ && !held_; }

  SoundClip* clip() const { return clip_.get(); }
  void setClip(SoundClip* clip);        // stops what plays
  float time() const { return time_; }  // seconds of the clip
  void setTime(float seconds);

  // Taken over by a sound that plays in the next frame. Callers subtract from volumes: what sounds lies
  // between 0 and the maximum. The pitch is free, but never stops a sound.
  float volume = 1, maxVolume = 1, pitch = 1;
  bool loop = false, playAtStart = false;

  void fields(Fields& f) override;
  void created() override;
  void enabledChanged(bool on) override;

  static void advanceAll();

 private:
  Mixer::Settings settings() const;
  void start(float seconds);
  void silence();
  void advance(float seconds);

  Asset<SoundClip> clip_;
  float time_ = 0;
  bool playing_ = false, held_ = false;
  Mixer::Voice voice_ = 0;
  Mixer::Settings told_;
};

namespace audio {

// What was played, for tests; the latest last, a few hundred at most.
struct Played {
  std::string clip;
  float volume, pitch;
  std::int32_t frame;
};
const std::vector<Played>& played();

}  // namespace audio
}  // namespace engine
