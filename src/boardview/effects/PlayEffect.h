#pragma once

#include "boardview/core/BoardEffect.h"

namespace DunmereGameBoard {

// Lets the animations of a piece spawn effects at a point of it.
class PlayEffect final : public Component {
 public:
  void Play(const BoardEffect* effectTemplate);
  Vec3 GetVisualPieceLocalPosition(Vec3 localPosition);

 private:
  VisualComponent* Visual();
  VisualComponent* visualComponent_ = nullptr;
};

}  // namespace DunmereGameBoard
