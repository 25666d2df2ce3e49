#pragma once

#include <vector>

#include "engine/audio/SoundClip.h"
#include "engine/resources/Resources.h"
#include "foundation/assets/WeakObjectReference.h"

namespace DunmereGameBoard {

// One clip of a sound, and how it is played and picked.
struct ClipEntry {
  WeakObjectReference<engine::SoundClip> audioClip;
  float volume = 1;
  float randomWeight = 1;

  const std::string& AudioClipGuid() const { return audioClip.Guid(); }
  void fields(engine::Fields& f);
};

class IClipEntryList {
 public:
  virtual ~IClipEntryList() = default;
  virtual const std::vector<ClipEntry>& ClipEntries() const = 0;
};

class ISoundAsset : public IClipEntryList {
 public:
  virtual const std::vector<ClipEntry>& AudioData() const = 0;
  virtual std::int32_t MaxPool() const = 0;
  virtual bool IgnoreAtMaxPoolSize() const = 0;
};

// A sound as designers write it: weighted clips, and how many sources it may hold at once.
class SoundAsset : public virtual ISoundAsset {
 public:
  const std::vector<ClipEntry>& ClipEntries() const override { return audioData; }
  const std::vector<ClipEntry>& AudioData() const override { return audioData; }
  std::int32_t MaxPool() const override { return maxPool; }
  bool IgnoreAtMaxPoolSize() const override { return ignoreAtMaxPoolSize; }
  virtual void fields(engine::Fields& f);

  std::vector<ClipEntry> audioData;
  std::int32_t maxPool = 2;
  bool ignoreAtMaxPoolSize =
      false;  // when full: true drops a new request, false takes over the furthest played
};

// Multiplier: pitches are factors. Tonal: 1 is the clip's own pitch, each unit above it a semitone.
enum class PitchMode : std::int32_t { Multiplier = 0, Tonal = 1 };
ENUM(PitchMode, Multiplier, Tonal)

class ISoundEffectAsset : public virtual ISoundAsset {
 public:
  virtual float Cooldown() const = 0;
  virtual float LowerVolumePerPlayingSound() const = 0;
  virtual float SequentialPitch() const = 0;
  virtual float PitchVariance() const = 0;
  virtual float PitchForAllVariations() const = 0;
  virtual DunmereGameBoard::PitchMode PitchMode() const = 0;
  virtual const std::string& EffectName() const = 0;
};

class SoundEffectAsset final : public SoundAsset, public ISoundEffectAsset {
 public:
  float Cooldown() const override { return cooldown; }
  float LowerVolumePerPlayingSound() const override { return lowerVolumePerPlayingSound; }
  float SequentialPitch() const override { return sequentialPitch; }
  float PitchVariance() const override { return pitchVariance; }
  float PitchForAllVariations() const override { return pitchForAllVariations; }
  DunmereGameBoard::PitchMode PitchMode() const override { return pitchMode; }
  const std::string& EffectName() const override { return engine::resources::nameOf(this); }
  void fields(engine::Fields& f) override;

  float cooldown = 0;  // seconds during which it isn't played again
  float pitchVariance = 0;
  float pitchForAllVariations = 1;
  float sequentialPitch = 0;  // added with each sequential step
  DunmereGameBoard::PitchMode pitchMode = DunmereGameBoard::PitchMode::Multiplier;
  float lowerVolumePerPlayingSound = 0;
};

class IMusicAsset : public virtual ISoundAsset {
 public:
  virtual const std::string& Name() const = 0;
};

class MusicAsset final : public SoundAsset, public IMusicAsset {
 public:
  const std::string& Name() const override { return engine::resources::nameOf(this); }
};

}  // namespace DunmereGameBoard
