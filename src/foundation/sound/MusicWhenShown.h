#pragma once

#include "engine/resources/Asset.h"
#include "engine/scene/Object.h"
#include "foundation/sound/AudioPlayers.h"

namespace DunmereGameBoard {

// The music of a screen, or silence without any. It goes on after it, until another one brings its own.
class MusicWhenShown final : public Component {
 public:
  void fields(engine::Fields& f) override { f("music", music); }
  void enabledChanged(bool on) override {
    if (on) Appeared(music.get());
  }
  engine::Asset<MusicAsset> music;

  static engine::Event<const MusicAsset*> Appeared;
};

class MusicSystem final {
 public:
  explicit MusicSystem(IManagedMusicPlayer* player)
      : appeared_(MusicWhenShown::Appeared.add(
            [player](const MusicAsset* music) { music ? player->Play(music, 1) : player->Stop(); })) {}

 private:
  engine::ScopedToken appeared_;
};

}  // namespace DunmereGameBoard
