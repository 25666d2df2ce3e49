/*
 * Defines how the board asks for sounds and vibration, with versions that do nothing, which
 * VisualBoard uses when it finds no real one. A vibration request goes through the decorator,
 * which asks the player's setting and the device before it passes the call on to the feedback last
 * given to Decorate. The destructors are protected, so an object can't be deleted through these
 * interfaces; its owner must do that.
 */
#pragma once

#include <cstdint>

#include "engine/audio/Haptics.h"
#include "foundation/sound/AudioCoreComposer.h"

namespace DunmereGameBoard {

class IGameBoardSoundPlayer {
 public:
  virtual void Play(const SoundEffectAsset* sound) = 0;

 protected:
  ~IGameBoardSoundPlayer() = default;
};
struct NullSoundPlayer final : IGameBoardSoundPlayer {
  void Play(const SoundEffectAsset*) override {}
};

using HapticFeedbackType = engine::haptics::Type;
class IHapticFeedback {
 public:
  virtual void StartHapticFeedback(HapticFeedbackType type) = 0;
  // Does nothing unless overridden. Support below is denied by default too, so an implementation
  // that vibrates must override IsDeviceSupported to get through the decorator.
  virtual void BlockFeedbackForSeconds(float) {}
  virtual bool IsDeviceSupported() const { return false; }

 protected:
  ~IHapticFeedback() = default;
};
struct NullHapticFeedback final : IHapticFeedback {
  void StartHapticFeedback(HapticFeedbackType) override {}
};
class IHapticFeedbackContainer {
 public:
  virtual IHapticFeedback* GetHapticFeedback() = 0;

 protected:
  ~IHapticFeedbackContainer() = default;
};

class IHapticFeedbackComponent {
 public:
  virtual void Inject(IHapticFeedback& hapticFeedback) = 0;

 protected:
  ~IHapticFeedbackComponent() = default;
};

// The player's switch for vibration.
class IHapticFeedbackSettings {
 public:
  virtual bool IsEnabled() const = 0;
  virtual void Enable() = 0;
  virtual void Disable() = 0;

 protected:
  ~IHapticFeedbackSettings() = default;
};
class IHapticFeedbackDecorator {
 public:
  virtual void Decorate(IHapticFeedback* decoration) = 0;

 protected:
  ~IHapticFeedbackDecorator() = default;
};
// Passes on what the player wants to feel and the device can do.
class HapticFeedbackDecorator final : public IHapticFeedback, public IHapticFeedbackDecorator {
 public:
  explicit HapticFeedbackDecorator(IHapticFeedbackSettings& settings) : settings_(settings) {}
  void StartHapticFeedback(HapticFeedbackType type) override {
    if (settings_.IsEnabled() && IsDeviceSupported()) decoration_->StartHapticFeedback(type);
  }
  void BlockFeedbackForSeconds(float seconds) override {
    if (settings_.IsEnabled() && IsDeviceSupported()) decoration_->BlockFeedbackForSeconds(seconds);
  }
  bool IsDeviceSupported() const override { return decoration_ && decoration_->IsDeviceSupported(); }
  // Keeps a plain pointer in place of the earlier one, so the target must outlive its use here.
  // Null is allowed and turns both kinds of request off.
  void Decorate(IHapticFeedback* decoration) override { decoration_ = decoration; }

 private:
  IHapticFeedbackSettings& settings_;
  IHapticFeedback* decoration_ = nullptr;
};

}  // namespace DunmereGameBoard
