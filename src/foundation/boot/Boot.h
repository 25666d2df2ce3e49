#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "engine/scene/Component.h"
#include "foundation/composition/Container.h"
#include "foundation/fibers/Step.h"

namespace Dunmere::BootStrapping {

// Turns an empty process into the game: composes every module in one fixed order, tells that the boot is
// complete, and opens the main screen or, for somebody new, the first level. Stands in the start-up scene.
class Boot final : public Component {
 public:
  void created() override;

  // Consents, the main screen, and for somebody who has never played the first level.
  static Step StartGame(IDIInstanceLocator* built);
  // What was composed; null before. Ends with the game.
  static DIContainer* Container();
  // What modules are told of this build, for scenes that compose some of them by themselves.
  static void Configure(DIContainer& container);
  // The localisation sets it as soon as it stands; until then texts are shown as they are.
  static std::function<std::string(std::string_view)> translate;
};

// The same for test scenes: composes what measures and commands, and opens nothing.
class BootTestKing final : public Component {
 public:
  void created() override;
};

}  // namespace Dunmere::BootStrapping
