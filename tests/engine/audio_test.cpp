/*
 * Tests sound from the mixer up to the component that plays it. The Mixer tests pull frames out by
 * hand and look at the numbers; the AudioTest ones run without a device and go by the game's
 * clock. Clips come from tone(), from wave files built in memory, and from baked Ogg files, some
 * of them damaged on purpose. Long music is decoded by a worker, which raises `ready` while the
 * mixer already plays.
 */
#include <gtest/gtest.h>
#include <ogg/ogg.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <thread>

#include "engine/audio/AudioSource.h"
#include "engine/audio/Haptics.h"
#include "engine/core/App.h"
#include "engine/core/Errors.h"
#include "engine/core/Workers.h"
#include "engine/resources/Resources.h"
#include "support/Folder.h"
#include "support/LogCatcher.h"

namespace {

using namespace engine;

std::shared_ptr<SoundClip::Samples> tone(double seconds, int rate = 48000, std::int16_t level = 16384) {
  auto s = std::make_shared<SoundClip::Samples>();
  s->rate = rate;
  s->data.assign(static_cast<std::size_t>(seconds * rate), level);
  return s;
}

// Builds a 16-bit PCM file with a header of 44 bytes, numbers with the low byte first. The overall
// size stays as dots and the byte rate as 0, which readWave() accepts.
std::string waveFile(const SoundClip::Samples& s) {
  std::string bytes = "RIFF....WAVEfmt ";
  auto number = [&](std::size_t n, int size) {
    for (int i = 0; i < size; ++i) bytes += static_cast<char>(n >> (8 * i));
  };
  number(16, 4);
  number(1, 2);
  number(static_cast<std::size_t>(s.channels), 2);
  number(static_cast<std::size_t>(s.rate), 4);
  number(0, 4);
  number(2, 2);
  number(16, 2);
  bytes += "data";
  number(s.data.size() * 2, 4);
  bytes.append(reinterpret_cast<const char*>(s.data.data()), s.data.size() * 2);
  return bytes;
}

// Mixes one stereo frame at a time until no voice is left; the limit ends the count for a sound
// that never stops.
int framesHeard(Mixer& mixer) {
  float out[2];
  int n = 0;
  while (mixer.sounding() && n < 200000) {
    mixer.mix(out, 1);
    ++n;
  }
  return n;
}

TEST(Mixer, PitchAndSampleRateChangeHowLongASoundLasts) {
  Mixer mixer;
  struct Case {
    int rate;
    float pitch;
    int frames;
  };
  // The mixer puts out 48000 frames a second. 0.1 seconds at 24000 are only 2400 samples but still
  // last 4800 frames, and pitch 0.5 stretches 4800 to 9600.
  for (Case c : {Case{48000, 1, 4800}, {24000, 1, 4800}, {48000, 2, 2400}, {48000, 0.5f, 9600}}) {
    mixer.start(tone(0.1, c.rate), {1, c.pitch, false, false});
    EXPECT_NEAR(framesHeard(mixer), c.frames, 2) << c.rate << " at " << c.pitch;
  }
}

TEST(Mixer, VolumesGlideStopsFadeAndLoudSumsStayInRange) {
  Mixer mixer;
  auto samples = tone(1);
  std::vector<float> out(512);
  Mixer::Voice voice = mixer.start(samples, {0.5f, 1, true, false}, 0.5);
  mixer.mix(out.data(), 256);
  EXPECT_NEAR(out[0], 0.25f, 0.001f);  // the attack is not faded
  EXPECT_EQ(out[100], out[101]);
  mixer.stop(voice);
  mixer.mix(out.data(), 256);
  EXPECT_NEAR(out[0], 0.25f, 0.001f);
  // Index 256 is frame 128, the middle of the buffer: the fade after stop() has come down from
  // 0.25 to half of it, and by the end the voice is gone.
  EXPECT_NEAR(out[256], 0.125f, 0.002f);
  EXPECT_EQ(mixer.sounding(), 0);
  for (int i = 0; i < 60; ++i) mixer.start(samples, {1, 1, true, false});
  // No more than 48 voices sound at once. Together they would reach 24, so the mixer has to limit
  // the sum to 1.
  EXPECT_EQ(mixer.sounding(), 48);
  mixer.mix(out.data(), 256);
  EXPECT_LE(*std::max_element(out.begin(), out.end()), 1);
}

TEST(Mixer, TheGameChangesVoicesWhileTheDeviceMixes) {
  Mixer mixer;
  std::atomic<bool> over = false;
  std::thread device([&] {
    std::vector<float> out(512);
    while (!over) mixer.mix(out.data(), 256);
  });
  // Nothing is expected here but to get through without a crash or a data race. Looping voices
  // that are not stopped pile up, about 33 of them, until stopAll() clears them in each hundredth
  // round.
  for (int i = 0; i < 2000; ++i) {
    auto voice = mixer.start(tone(0.01), {1, 1, i % 2 == 0, false});
    mixer.change(voice, {0.5f, 2, i % 2 == 0, false});
    if (i % 3 == 0) mixer.stop(voice);
    if (i % 100 == 0) mixer.stopAll();
  }
  over = true;
  device.join();
}

// A loop's first sample already asks for its last one.
TEST(Mixer, WhatAWorkerHasNotDecodedYetIsSilentAndTheRestInTime) {
  Mixer mixer;
  auto samples = tone(0.1, 48000, -20000);
  std::fill_n(samples->data.begin(), 2400, std::int16_t{10000});
  samples->ready = 2400;
  // At pitch 0.5 the 4800 samples last 9600 frames, one full buffer, so the second mix starts the
  // loop anew. Frame 4790 reads sample 2395, which is ready; frame 4810 reads sample 2405, which
  // is silent until `ready` is raised.
  mixer.start(samples, {1, 0.5f, true, false});
  std::vector<float> out(2 * 9600);
  auto heard = [&](int frame) { return out[2 * static_cast<std::size_t>(frame)] * 32768; };
  mixer.mix(out.data(), 9600);
  EXPECT_NEAR(heard(1), 10000, 1000);
  EXPECT_NEAR(heard(4790), 10000, 1);
  EXPECT_EQ(heard(4810), 0);
  samples->ready = 4800;
  mixer.mix(out.data(), 9600);
  EXPECT_NEAR(heard(4790), 10000, 1);
  EXPECT_NEAR(heard(4810), -20000, 1);
}

class AudioTest : public ::testing::Test {
 protected:
  void SetUp() override {
    folder.write("resources/beep.wav", waveFile(*tone(0.5)));
    App::Options options;
    options.offscreen = true;
    options.content = options.storage = folder.path();
    app.start(options);
    source = Object::create("source")->add<AudioSource>();
    source->setClip(resources::load<SoundClip>("beep"));
  }
  void TearDown() override { app.reset(); }
  int framesUntilSilent() {
    int n = 0;
    while (source->playing() && n < 1000) {
      app.step();
      ++n;
    }
    return n;
  }
  Folder folder;
  App& app = App::current();
  AudioSource* source = nullptr;
};

TEST_F(AudioTest, SoundsEndByTheGamesClockWithoutADevice) {
  EXPECT_FLOAT_EQ(source->clip()->length(), 0.5f);
  source->play();
  // Half a second is 30 frames at 60 a second, and 15 at double pitch.
  EXPECT_NEAR(framesUntilSilent(), 30, 1);
  source->pitch = 2;
  source->play();
  EXPECT_NEAR(framesUntilSilent(), 15, 1);
  source->pitch = 0;  // would never end
  source->play();
  EXPECT_LT(framesUntilSilent(), 1000);

  source->pitch = 1;
  source->loop = true;
  source->play();
  // 45 frames are 0.75 seconds, so the loop of 0.5 seconds stands at 0.25 in its second round.
  app.step(45);
  EXPECT_TRUE(source->playing());
  EXPECT_NEAR(source->time(), 0.25f, 0.02f);
  source->pause();
  EXPECT_FALSE(source->playing());
  app.step(10);
  source->resume();
  EXPECT_NEAR(source->time(), 0.25f, 0.02f);
  source->object()->setActive(false);
  EXPECT_FALSE(source->playing());
}

TEST_F(AudioTest, KeepsARecordOfWhatWasPlayedAndFelt) {
  source->volume = 1.5f;
  source->maxVolume = 0.8f;
  source->pitch = 1.25f;
  source->play();
  ASSERT_EQ(audio::played().size(), 1u);
  EXPECT_EQ(audio::played()[0].clip, "beep");
  // The record holds the volume after the limit: 1.5 is cut to 0.8.
  EXPECT_FLOAT_EQ(audio::played()[0].volume, 0.8f);
  EXPECT_FLOAT_EQ(audio::played()[0].pitch, 1.25f);
  haptics::start(haptics::Type::Success);
  EXPECT_EQ(haptics::started(), std::vector{haptics::Type::Success});
}

TEST(SoundClip, ToldWhatIsWrongWithAFile) {
  std::string good = waveFile(*tone(0.01)), stereo = good, other = good;
  // Byte 22 holds the number of channels and byte 20 the format, where 1 is plain PCM. The other
  // bad files are empty, end within the header, end within the samples, or have no samples.
  stereo[22] = 7;
  other[20] = 3;
  for (const std::string& bad :
       {std::string(), good.substr(0, 20), good.substr(0, 100), stereo, other, waveFile({})})
    EXPECT_THROW(SoundClip::readWave(bad), FormatError) << bad.size();
  EXPECT_EQ(SoundClip::readWave(good)->frames(), 480u);
}

// The path is relative, so the content must have been built and the tests must run from the folder
// that holds build.
std::string baked(const std::string& name) {
  return resources::readFile("build/content/resources/Sounds/" + name + ".ogg");
}

// The same file, but its end says that so many frames have been heard.
std::string promising(std::string file, std::int64_t frames) {
  // The last Ogg page tells the length of the stream in the eight bytes from its sixth on. Its
  // header is 27 bytes and a table whose size stands in byte 26. The checksum covers the page and
  // must be set anew, or the file would be refused for that and not for its length.
  const std::size_t at = file.rfind("OggS");
  auto* head = reinterpret_cast<unsigned char*>(&file[at]);
  const long size = 27 + head[26], left = static_cast<long>(file.size() - at) - size;
  std::memcpy(head + 6, &frames, sizeof frames);
  ogg_page page{head, size, head + size, left};
  ogg_page_checksum_set(&page);
  return file;
}

TEST(SoundClip, MusicSoundsWhileAWorkerDecodesIt) {
  const std::string file = baked("music-home");
  const auto music = SoundClip::readVorbis(file, "");
  // readVorbis() returns with at least the first second decoded, so playing can begin while the
  // worker goes on.
  EXPECT_GE(music->ready, 48000u);
  Mixer mixer;
  mixer.start(music, {1, 16, false, false});
  std::vector<float> out(512);
  while (mixer.sounding()) {
    mixer.mix(out.data(), 256);
    std::this_thread::sleep_for(std::chrono::microseconds(100));
  }
  // The clip is dropped while its worker may still be decoding, which must do no harm.
  SoundClip::readVorbis(file, "");  // gone before it is whole
  workers::waitForNew();
  EXPECT_EQ(music->ready, music->frames());
  // The last samples are not all near zero, so the end was truly decoded and not just counted as
  // ready.
  EXPECT_GT(*std::max_element(music->data.end() - 4800, music->data.end()), 100);
}

TEST_F(AudioTest, DamagedVorbisFilesAreNamed) {
  const std::string bomb = baked("bomb"), music = baked("music-deep");
  const auto frames = static_cast<std::int64_t>(SoundClip::readVorbis(music, "")->frames());
  std::string wrong = bomb;
  // A single changed bit is enough, since each Ogg page carries a checksum.
  wrong[wrong.size() / 2] ^= 1;
  Folder content;
  content.write("resources/Cut.ogg", bomb.substr(0, bomb.size() / 2));
  content.write("resources/Wrong.ogg", wrong);
  content.write("resources/Wave.ogg", waveFile(*tone(0.1)));
  content.write("resources/Empty.ogg", "");
  // Early and Hours must fail in the load itself: 47000 frames are less than a second at 48 kHz,
  // and 601 seconds are just over ten minutes. Late promises one second more than the music has,
  // which shows only at its end.
  content.write("resources/Early.ogg", promising(bomb, 47000));
  content.write("resources/Hours.ogg", promising(music, 601 * 48000));
  content.write("resources/Late.ogg", promising(music, frames + 48000));
  resources::open(content.path());
  for (const char* name : {"Cut", "Wrong", "Wave", "Empty", "Early", "Hours"}) {
    LogCatcher log;
    EXPECT_EQ(resources::load<SoundClip>(name), nullptr);
    EXPECT_TRUE(log.has(std::string(name) + ".ogg: ")) << name;
  }
  // Only a worker finds out, when it plays already.
  LogCatcher log;
  auto* late = resources::load<SoundClip>("Late");
  ASSERT_NE(late, nullptr);
  app.step(2);
  EXPECT_TRUE(log.has("Late.ogg: "));
  EXPECT_GT(late->length(), 63);
  EXPECT_LT(late->samples()->ready, late->samples()->frames());
}

}  // namespace
