#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "engine/math/Math.h"
#include "foundation/fibers/Step.h"

namespace DunmereGameBoard {

// Why the king is busy. Whoever borrows him makes one, and sets him free with that very object.
class IKingBusyReason {
 public:
  virtual ~IKingBusyReason() = default;
};
using KingBusyReason = std::shared_ptr<const IKingBusyReason>;

// The king beside the board, for those in whose animations he takes part.
class IKingInGameLogicController {
 public:
  virtual engine::Vec3 GetAnimationPosition(std::string_view key) = 0;  // where the player sees that point
  virtual void SetBusy(KingBusyReason reason) = 0;
  virtual Step PlayAnimation(std::string clip, KingBusyReason reason) = 0;
  virtual void ClearBusy(const KingBusyReason& reason) = 0;
  virtual bool IsKingBusy() = 0;  // also when he isn't there

 protected:
  ~IKingInGameLogicController() = default;
};

}  // namespace DunmereGameBoard
