/*
 * Gives the level screen its place for the board and a way to hide the interface around it, and
 * declares the pause button as an event source.
 */
#pragma once

#include "engine/core/Event.h"
#include "engine/scene/Object.h"

namespace play {

// The screen on which a level is played.
class PlayLevelView final : public engine::Component {
 public:
  void fields(engine::Fields& f) override { f("boardLocation", boardLocation), f("pivotsToHide", pivotsToHide); }
  void HideInterface() {
    // Entries may be unset and are skipped. Nothing here makes the hidden objects visible again.
    for (const auto& pivot : pivotsToHide)
      if (pivot) pivot->setActive(false);
  }
  engine::Ref<engine::RectPlace> boardLocation;
  std::vector<engine::Ref<engine::Object>> pivotsToHide;
};

class IPauseMenuButton {
 public:
  engine::Event<> Clicked;

 protected:
  ~IPauseMenuButton() = default;
};
class PauseMenuButton final : public engine::Component, public IPauseMenuButton {
 public:
  void InvokeClick() { Clicked(); }
};

}  // namespace play
