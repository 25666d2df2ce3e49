#pragma once

#include "boardview/core/BoardEffect.h"

namespace DunmereGameBoard {

// Shows an effect where its piece leaves the board: for those that go without a hit.
class VisualRemovalEffect final : public VisualComponent {
 public:
  void fields(engine::Fields& f) override { f("effect", effect), f("pivot", pivot); }
  void OnInitialized() override;
  Asset<BoardEffect> effect;
  Ref<Place> pivot;  // the middle of what is seen
};

}  // namespace DunmereGameBoard
