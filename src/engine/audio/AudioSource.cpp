#include "engine/audio/AudioSource.h"

#include <SDL.h>

#include <algorithm>
#include <cmath>

#include "engine/core/App.h"
#include "engine/scene/Running.h"

namespace engine {
namespace {

Mixer& mixer() {
  static Mixer* m = new Mixer;  // the device's thread may outlive main
  return *m;
}

// --- the device -----------------------------------------------------------------------------------------

SDL_AudioDeviceID device = 0;

void fill(void*, Uint8* bytes, int size) {
  mixer().mix(reinterpret_cast<float*>(bytes), size / static_cast<int>(2 * sizeof(float)));
}

void openAudio() {
  if (App::current().options().offscreen || device) return;
  SDL_AudioSpec wanted{};
  wanted.freq = Mixer::rate;
  wanted.format = AUDIO_F32SYS;
  wanted.channels = 2;
  wanted.samples = 512;
  wanted.callback = fill;
  if (SDL_InitSubSystem(SDL_INIT_AUDIO) == 0) device = SDL_OpenAudioDevice(nullptr, 0, &wanted, nullptr, 0);
  if (!device) return logWarning(std::string("There is no sound: ") + SDL_GetError());
  SDL_PauseAudioDevice(device, 0);
  App::current().pausedChanged.add([](bool paused) { SDL_PauseAudioDevice(device, paused); });
}
LOAD_HOOK(AfterFirstScene, 10, openAudio)

void closeAudio() {
  if (device) SDL_CloseAudioDevice(std::exchange(device, 0));
}
FRAME_PART(Quit, 10, closeAudio)

// --- what plays -----------------------------------------------------------------------------------------

std::vector<audio::Played> heard;

void resetAudio() {
  closeAudio();
  mixer().stopAll();
  heard.clear();
}
LOAD_HOOK(Reset, 10, resetAudio)

void advanceAudio() {
  AudioSource::advanceAll();
}
FRAME_PART(Players, 40, advanceAudio)

}  // namespace

TYPE(AudioSource, method("Play", &AudioSource::play), method("Stop", &AudioSource::stop))

void AudioSource::fields(Fields& f) {
  f("clip", clip_), f("volume", volume), f("maxVolume", maxVolume), f("pitch", pitch), f("loop", loop);
  f("playAtStart", playAtStart);
}

void AudioSource::created() {
  if (playAtStart) play();
}

AudioSource::~AudioSource() {
  silence();
}

Mixer::Settings AudioSource::settings() const {
  float speed = std::isfinite(pitch) ? std::clamp(std::fabs(pitch), 0.05f, 16.0f) : 1;
  return {clamp(volume, 0, clamp01(maxVolume)), speed, loop, held_};
}

void AudioSource::play() {
  if (!clip_ || !activeAndEnabled()) return;
  held_ = false;
  start(0);
  if (heard.size() >= 400) heard.erase(heard.begin(), heard.begin() + 200);
  heard.push_back({clip_->name(), told_.volume, told_.pitch, environment().frameNumber});
}

void AudioSource::start(float seconds) {
  silence();
  time_ = seconds;
  playing_ = true;
  Running<AudioSource>::all().add(this);
  told_ = settings();
  if (device) voice_ = mixer().start(clip_->samples(), told_, seconds);
}

void AudioSource::silence() {
  if (!playing_) return;
  playing_ = false;
  Running<AudioSource>::all().remove(this);
  mixer().stop(std::exchange(voice_, 0));
}

void AudioSource::stop() {
  silence();
  held_ = false;
  time_ = 0;
}
void AudioSource::pause() {
  held_ = playing_;
}
void AudioSource::resume() {
  held_ = false;
}

void AudioSource::setClip(SoundClip* clip) {
  if (clip == clip_.get()) return;
  stop();
  clip_ = clip;
}

void AudioSource::setTime(float seconds) {
  if (!clip_) return;
  seconds = clamp(seconds, 0, clip_->length());
  if (playing_)
    start(seconds);
  else
    time_ = seconds;
}

void AudioSource::enabledChanged(bool on) {
  if (!on) stop();
}

void AudioSource::advance(float seconds) {
  Mixer::Settings now = settings();
  if (!(now == told_)) mixer().change(voice_, told_ = now);
  if (held_) return;
  // What loops may have begun before there was a device, or a free voice.
  if (device && !voice_ && now.loop) voice_ = mixer().start(clip_->samples(), now, time_);
  time_ += seconds * now.pitch;
  const float length = clip_->length();
  if (time_ < length - timeSlack) return;
  if (now.loop) {
    time_ = std::fmod(time_, length);
    return;
  }
  // The device may be a little behind: its voice ends by itself.
  voice_ = 0;
  stop();
}

void AudioSource::advanceAll() {
  Running<AudioSource>::all().each([](AudioSource& s) { s.advance(environment().delta); });
}

namespace audio {
const std::vector<Played>& played() {
  return heard;
}
}  // namespace audio

}  // namespace engine
