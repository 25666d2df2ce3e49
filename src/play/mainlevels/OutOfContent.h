#pragma once

#include "engine/core/Event.h"
#include "foundation/fibers/Step.h"

namespace Dunmere::OutOfContent {

// For those who have won every level there is.
class IOutOfContentController {
 public:
  virtual ~IOutOfContentController() = default;
  virtual bool IsOutOfContent() = 0;
  virtual Step ShowView() = 0;  // ends when it stands; it stays
  engine::Event<> LeavingForHarbour;
};

}  // namespace Dunmere::OutOfContent

using Dunmere::OutOfContent::IOutOfContentController;
