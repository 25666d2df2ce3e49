/*
 * Two layers for playing sounds. A factory makes a new player on each call from the settings, pool
 * and loader it was given; the managed players above it keep what it made, so a sound that is
 * played again gets its former player. They own those players but only refer to the factory, which
 * must outlive them. Sounds are told apart by the address of their asset, so two assets with equal
 * content get a player each.
 */
#pragma once

#include <map>
#include <memory>

#include "foundation/sound/MusicPlayer.h"
#include "foundation/sound/SoundEffectPlayer.h"

namespace DunmereGameBoard {

class IAudioPlayerFactory {
 public:
  virtual ~IAudioPlayerFactory() = default;
  virtual std::unique_ptr<ISoundEffectPlayer> CreateSoundEffectPlayer(const ISoundEffectAsset& asset) = 0;
  virtual std::unique_ptr<IMusicPlayer> CreateMusicPlayer(const IMusicAsset& asset) = 0;
  // AudioPlayerFactory raises this for sound effects only; its music players are made without it.
  engine::Event<ISoundEffectPlayer&> PlayerCreated;
};

class AudioPlayerFactory final : public IAudioPlayerFactory {
 public:
  AudioPlayerFactory(std::unique_ptr<QuellarModules::Random::IRandom> random, IAudioSourcePool& pool,
                     IAudioSettings& settings, IAudioAssetLoader& loader)
      : random_(std::move(random)),
        audioSourcePool_(pool),
        audioSettings_(settings),
        audioAssetLoader_(loader) {}
  std::unique_ptr<ISoundEffectPlayer> CreateSoundEffectPlayer(const ISoundEffectAsset& asset) override;
  std::unique_ptr<IMusicPlayer> CreateMusicPlayer(const IMusicAsset& asset) override;

 private:
  // Owned by the factory, unlike the three references below, whose objects must outlive it.
  std::unique_ptr<QuellarModules::Random::IRandom> random_;
  IAudioSourcePool& audioSourcePool_;
  IAudioSettings& audioSettings_;
  IAudioAssetLoader& audioAssetLoader_;
};

class IManagedSoundEffectPlayer {
 public:
  virtual ~IManagedSoundEffectPlayer() = default;
  // Gives the player it used; for no sound one that does nothing.
  virtual ISoundEffectPlayer& Play(const ISoundEffectAsset* asset) = 0;
};

// One player for each sound effect, made when it is first played.
class ManagedSoundEffectPlayer final : public IManagedSoundEffectPlayer {
 public:
  explicit ManagedSoundEffectPlayer(IAudioPlayerFactory& factory) : factory_(factory) {}
  ISoundEffectPlayer& Play(const ISoundEffectAsset* asset) override;

 private:
  // Lets callers use the result of Play(nullptr) without a test: it reports no clip and is never
  // playing.
  struct NullPlayer final : ISoundEffectPlayer {
    engine::SoundClip* CurrentClip() const override { return nullptr; }
    bool IsPlaying() const override { return false; }
    void Play() override {}
    void PlaySequential() override {}
    void Stop() override {}
    void Unload() override {}
  };
  IAudioPlayerFactory& factory_;
  NullPlayer nullPlayer_;
  // Nothing is taken out, so a player lives as long as this object. The map holds pointers, so a
  // reference that Play() gave stays valid when other sounds are added.
  std::map<const ISoundEffectAsset*, std::unique_ptr<ISoundEffectPlayer>> players_;
};

class IManagedMusicPlayer {
 public:
  virtual ~IManagedMusicPlayer() = default;
  virtual void Play(const IMusicAsset* asset, float fadeDuration) = 0;
  virtual void Stop() = 0;
};

// One player for each music; a new one fades in while the others fade out.
class ManagedMusicPlayer final : public IManagedMusicPlayer {
 public:
  explicit ManagedMusicPlayer(IAudioPlayerFactory& factory) : factory_(factory) {}
  void Play(const IMusicAsset* asset, float fadeDuration) override;
  void Stop() override;

 private:
  IAudioPlayerFactory& factory_;
  // Each asset stands here once, as Play() adds one only after a search has failed. Stopped
  // players stay, ready to be started again.
  std::vector<std::pair<const IMusicAsset*, std::unique_ptr<IMusicPlayer>>> musicInstances_;
};

}  // namespace DunmereGameBoard
