/*
 * Plays effects and music through a composed audio core in an offscreen engine and checks what was
 * sounded, at which volume and pitch, and when sources fall silent. The fixture starts the app on
 * a temporary folder and feeds the core stub settings and a stub loader. Time moves only by
 * stepped frames, sixty to the second, so the frame counts are worked out against clips of one
 * second. The last test needs no audio and checks two object pools.
 */
#include <gtest/gtest.h>

#include "boardview/core/GameObjectPool.h"
#include "boardview/core/ObjectPool.h"
#include "engine/audio/AudioSource.h"
#include "engine/core/App.h"
#include "engine/scene/Scene.h"
#include "foundation/sound/AudioCoreComposer.h"
#include "support/Folder.h"

namespace {

using namespace DunmereGameBoard;
namespace audio = engine::audio;

// The core is built with a pointer to this, so a test can flip a field midway and later frames
// follow it.
struct Settings final : IAudioSettings {
  bool IsAllowedToPlaySoundEffects() const override { return effects; }
  bool IsAllowedToPlayMusic() const override { return music; }
  float MusicVolume() const override { return volume; }
  void SetMusicVolume(float v) override { volume = v; }
  bool effects = true, music = true;
  float volume = 1;
};

// Clips of a second each; none for an entry without a name.
struct Loader final : IAudioAssetLoader {
  // The one data member is refilled on each call, so a result lasts only until the next load. Its
  // clips point at the entries of the list passed in, which must therefore outlive them.
  const LoadedSoundData& LoadAudioClips(const IClipEntryList& list) override {
    data.clips.clear();
    for (const ClipEntry& e : list.ClipEntries())
      data.clips.push_back({e.AudioClipGuid().empty() ? nullptr : &second, &e});
    return data;
  }
  void UnloadAudioClips(const IClipEntryList&) override {}
  // These 48000 samples are the second that the frame counts in the tests rely on.
  engine::SoundClip second{"second", std::make_shared<engine::SoundClip::Samples>(
                                         decltype(engine::SoundClip::Samples::data)(48000))};
  LoadedSoundData data;
};

ClipEntry entry(const char* guid = "a") {
  ClipEntry e;
  e.audioClip = WeakObjectReference<engine::SoundClip>(guid);
  return e;
}

class SoundTest : public ::testing::Test {
 protected:
  void SetUp() override {
    engine::App::Options options;
    options.offscreen = true;
    options.content = options.storage = folder.path();
    // Written before the app starts, and without a name inside, so the asset's name has to come
    // from its file.
    folder.write("resources/splash.asset.json",
                 R"({"type": "SoundEffectAsset", "audioData": [{"audioClip": "Sounds/splash"}]})");
    app.start(options);
    effect.audioData = {entry()};
    app.step(70);  // cooldowns count from the clock's start
  }
  void TearDown() override { app.reset(); }
  void step(int frames) { app.step(frames); }

  Folder folder;
  engine::App& app = engine::App::current();
  Settings settings;
  Loader loader;
  // Declared after settings and loader because it takes their addresses; members are destroyed in
  // reverse, so the core goes first.
  AudioCore core = AudioCoreComposer::Build(&settings, &loader);
  SoundEffectAsset effect;
};

// The effect's default limit is two sources. Started at frames 0, 10 and 20, the third play takes
// the source of the first.
TEST_F(SoundTest, AFullSoundTakesOverTheSourceThatPlayedFurthest) {
  core.effectPlayer->Play(&effect);
  step(10);
  core.effectPlayer->Play(&effect);
  step(10);
  core.effectPlayer->Play(&effect);
  EXPECT_EQ(core.audioSourcePool->NumOfAudioSourcesPlaying(), 2);
  // Now at frame 75: the second ran from 10 to 70, the third runs from 20 to 80.
  step(55);  // the second is over, the third not yet
  EXPECT_EQ(core.audioSourcePool->NumOfAudioSourcesPlaying(), 1);
  step(25);
  EXPECT_EQ(core.audioSourcePool->NumOfAudioSourcesPlaying(), 0);

  effect.ignoreAtMaxPoolSize = true;
  for (int i = 0; i < 3; ++i) core.effectPlayer->Play(&effect);
  // Three plays from above and two from the loop; with ignoreAtMaxPoolSize the third is dropped
  // instead of taking over a source.
  EXPECT_EQ(audio::played().size(), 5u);
  EXPECT_EQ(engine::Scene::current().roots().size(), 2u);  // sources are reused
  core.effectPlayer->Play(&effect).Stop();
  EXPECT_EQ(core.audioSourcePool->NumOfAudioSourcesPlaying(), 0);
}

TEST_F(SoundTest, CooldownVolumeAndPitchFollowTheAsset) {
  effect.cooldown = 0.5f;
  effect.maxPool = 9;
  core.effectPlayer->Play(&effect);
  // 18 frames are 0.3 s, inside the cooldown of 0.5 s, so the next play is refused. After 18 more,
  // 0.6 s have passed.
  step(18);
  core.effectPlayer->Play(&effect);
  EXPECT_EQ(audio::played().size(), 1u);
  step(18);
  effect.lowerVolumePerPlayingSound = 0.1f;
  effect.cooldown = 0;
  for (int i = 0; i < 3; ++i) core.effectPlayer->Play(&effect);
  // The first play still sounds, so the three in the loop find 1, 2 and 3 others playing: 0.9,
  // 0.8, then 1 - 3 * 0.1 = 0.7.
  EXPECT_NEAR(audio::played().back().volume, 0.7f, 1e-5);

  effect.pitchMode = PitchMode::Tonal;
  // Tonal pitch counts semitones from 1, so 13 is twelve steps up, an octave, which doubles the
  // pitch.
  effect.pitchForAllVariations = 13;
  core.effectPlayer->Play(&effect);
  EXPECT_NEAR(audio::played().back().pitch, 2, 1e-4);
  effect.pitchMode = PitchMode::Multiplier;
  effect.pitchForAllVariations = 1;
  effect.sequentialPitch = 0.25f;
  ISoundEffectPlayer& player = core.effectPlayer->Play(nullptr);
  player.Play();  // does nothing
  auto own = core.playerFactory->CreateSoundEffectPlayer(effect);
  std::vector<float> pitches;
  for (int i = 0; i < 4; ++i) {
    own->PlaySequential();
    own->Play();
    pitches.push_back(audio::played().back().pitch);
  }
  // The sequential step adds 0.25 to the base pitch of 1 and then falls back, so the pitch
  // alternates.
  EXPECT_EQ(pitches, (std::vector<float>{1, 1.25f, 1, 1.25f}));
}

TEST_F(SoundTest, AssetsAreNamedLikeTheirFiles) {
  auto* splash = engine::resources::load<SoundEffectAsset>("splash");
  ASSERT_TRUE(splash);
  EXPECT_EQ(splash->EffectName(), "splash");
  EXPECT_EQ(splash->ClipEntries()[0].AudioClipGuid(), "Sounds/splash");
}

TEST_F(SoundTest, NothingIsHeldWhenNothingCanSound) {
  SoundEffectAsset empty, missing;
  missing.audioData = {entry("")};
  core.effectPlayer->Play(&empty);
  core.effectPlayer->Play(&missing);
  settings.effects = false;
  core.effectPlayer->Play(&effect);
  EXPECT_TRUE(audio::played().empty());
  // Not even a source object is created when the play is turned down.
  EXPECT_FALSE(engine::Scene::current().find("[AudioSource]"));
}

TEST_F(SoundTest, MusicCrossFadesAndComesBackFromAFadeOut) {
  MusicAsset reef, storm;
  reef.audioData = storm.audioData = {entry()};
  // Reads the volumes from the scene itself, leaving out sources that have stopped.
  auto volumes = [] {
    std::vector<float> all;
    for (auto* s : engine::Scene::current().roots())
      if (auto* source = s->get<engine::AudioSource>(); source && source->playing())
        all.push_back(source->volume);
    return all;
  };
  core.musicPlayer->Play(&reef, 0);
  step(2);
  EXPECT_EQ(volumes(), std::vector<float>{1});
  core.musicPlayer->Play(&storm, 1);
  // Half of the one second fade, so both tracks are near 0.5; the tolerance is worth three frames.
  step(30);
  ASSERT_EQ(volumes().size(), 2u);
  EXPECT_NEAR(volumes()[0], 0.5f, 0.05f);
  EXPECT_NEAR(volumes()[1], 0.5f, 0.05f);
  // The first track is asked for again while it is still fading out; 65 frames outlast the new
  // fade and leave one source.
  core.musicPlayer->Play(&reef, 1);
  step(65);
  EXPECT_EQ(volumes(), std::vector<float>{1});
  settings.music = false;
  step(2);
  // Turning music off mutes the source but keeps it playing; only Stop ends it.
  EXPECT_EQ(volumes(), std::vector<float>{0});
  core.musicPlayer->Stop();
  EXPECT_TRUE(volumes().empty());
}

TEST_F(SoundTest, PoolsHandOutAndTakeBack) {
  std::string story;
  int made = 0;
  ObjectPool<int> numbers([&] { return ++made; }, [&](int n) { story += "+" + std::to_string(n); },
                          [&](int n) { story += "-" + std::to_string(n); });
  int a = numbers.Acquire(), b = numbers.Acquire();
  numbers.Release(a);
  numbers.Release(b);
  numbers.Release(b);
  numbers.Release(7);
  EXPECT_EQ(numbers.Acquire(), b);
  // New objects get no acquire callback, so the story opens with releases. The second release of b
  // and the 7 that was never handed out are ignored, and b, released last, comes back first.
  EXPECT_EQ(story, "-1-2+2");

  Object* prefab = engine::Scene::createTemplate("Bullet", nullptr, false);
  GameObjectPool pool(prefab, 2);
  Object* first = pool.Instantiate();
  EXPECT_TRUE(first->active());
  pool.Instantiate();
  pool.Instantiate();
  EXPECT_EQ(engine::Scene::current().roots().size(), 4u);
  pool.Destroy(first, 0.5f);
  // The delay of 0.5 s is 30 frames: still active after 20, inactive after 35. The object goes
  // back to the pool and stays readable.
  step(20);
  EXPECT_TRUE(first->active());
  step(15);
  EXPECT_FALSE(first->active());
  Ref<Object> late = pool.Instantiate();
  pool.Destroy(late.get(), 10);
  pool.DestroyAll();
  // DestroyAll does not wait for the ten seconds and really destroys the object, which empties the
  // Ref.
  EXPECT_FALSE(late);
}

}  // namespace
