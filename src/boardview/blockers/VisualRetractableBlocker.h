#pragma once

#include "board/blockers/RetractableBlocker.h"
#include "boardview/core/VisualComponent.h"

namespace DunmereGameBoard::Visuals {

struct DirectionPivot {
  Ref<Object> pivot;
  RetractableBlockerDirection direction = RetractableBlockerDirection::End;
  Vec3 scaleMask{1, 1, 1};  // the sides that shrink
  void fields(engine::Fields& f) { f("pivot", pivot), f("direction", direction), f("scaleMask", scaleMask); }
};

// A link of a chain that is seen by itself: one picture for each direction. It shrinks while it draws back.
class DirectionPivots : public VisualBusyState<RetractableBlockerBusyState> {
 public:
  void fields(engine::Fields& f) override { f("directionPivots", directionPivots); }
  void OnInitialized() override;
  std::vector<DirectionPivot> directionPivots;

 protected:
  Step VisualizeBusyState(RetractableBlockerBusyState* state) override;
};
// Rope: all its links are seen.
class VisualRetractableBlocker final : public DirectionPivots {};
class VisualMultiDirectionRetractableBlocker final : public DirectionPivots {};

}  // namespace DunmereGameBoard::Visuals
