/*
 * Lets the board ask for sounds and haptic feedback through small interfaces, with null versions
 * whose calls do nothing.
 */
#pragma once

#include <cstdint>

#include "engine/audio/Haptics.h"
#include "board/view/audio/AudioCoreComposer.h"

namespace DunmereGameBoard {

class IGameBoardSoundPlayer {
 public:
  virtual void Play(const SoundEffectAsset* sound) = 0;

 protected:
  // Protected and not virtual: an object cannot be deleted through this interface, so its owner
  // must hold the concrete type.
  ~IGameBoardSoundPlayer() = default;
};
struct NullSoundPlayer final : IGameBoardSoundPlayer {
  void Play(const SoundEffectAsset*) override {}
};

using HapticFeedbackType = engine::haptics::Type;
class IHapticFeedback {
 public:
  virtual void StartHapticFeedback(HapticFeedbackType type) = 0;
  virtual void BlockFeedbackForSeconds(float) {}
  // Unsupported unless an implementation says otherwise, which is what NullHapticFeedback relies
  // on.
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

}  // namespace DunmereGameBoard
