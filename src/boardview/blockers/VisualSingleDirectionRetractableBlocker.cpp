/*
 * Draws a squid arm along a chain of retractable blockers by moving an offset along its spline.
 * The piece whose direction is End draws the whole arm, and the other links switch their objects
 * off. In each frame ReflectState turns the length of the chain into the spline's offset and the
 * state of the shadow. A link that gets an invalid tap looks up the tip's figure and lets that one
 * shake.
 */
#include "boardview/blockers/VisualSingleDirectionRetractableBlocker.h"

#include "boardview/blockers/RetractableChain.h"

namespace DunmereGameBoard::Visuals {

TYPE(VisualSingleDirectionRetractableBlocker)

void VisualSingleDirectionRetractableBlocker::OnInitialized() {
  retractableBlockerState_ = Piece().States.GetState<RetractableBlockerState>();
  const bool isTip =
      retractableBlockerState_ && retractableBlockerState_->Direction == RetractableBlockerDirection::End;
  arm->object()->setActive(isTip);
  if (!isTip) return object()->setActive(false);
  arm->Rebuild();
  if (retractableBlockerState_->Parent) TurnToChain(*pivot, retractableBlockerState_->Parent->Direction);
  hitOffsetAnimator->SetPiece(*retractableBlockerState_, VisualBoard());
  isOnEdge_ = IsOnEdge();
  if (isOnEdge_) animator->play("OnEdge", "Edge");
}

bool VisualSingleDirectionRetractableBlocker::IsOnEdge() const {
  const auto* parent = retractableBlockerState_->Parent;
  const Cell* cell = Piece().GetCell();
  // Looks one cell further from the tip, the way its parent points. Without a parent or a cell the
  // arm does not count as on the edge.
  return parent && cell && !cell->GetNeighbor(DirectionCoord(parent->Direction), OnlyEnabledCells);
}

std::int32_t VisualSingleDirectionRetractableBlocker::GetChainLength() const {
  std::int32_t links = 0;
  for (const auto* parent = retractableBlockerState_->Parent; parent; parent = parent->Parent) ++links;
  return links;
}

void VisualSingleDirectionRetractableBlocker::ReflectState() {
  if (!retractableBlockerState_ || retractableBlockerState_->Direction != RetractableBlockerDirection::End)
    return;
  // Zero means that no links were found yet, so the search is repeated in each frame until the tip
  // has a parent. The reveal then plays once: two parents give "Reveal_2".
  if (chainLength_ == 0) {
    chainLength_ = GetChainLength();
    if (chainLength_ == 0) return;
    animator->play("Reveal_" + std::to_string(chainLength_), "Reveal");
  }
  const float extension = LengthOfChain(*retractableBlockerState_) - 1;
  // The curve is chosen by what OnInitialized found; the edge is not looked up again later.
  arm->SplineOffset = (isOnEdge_ ? lengthToOffsetCurveOnEdge : lengthToOffsetCurve).evaluate(extension);
  // An extension of 5.5 gives 0.5, and anything from 11 up stays at 1.
  animator->play("Shadow", "Shadow", engine::clamp01(extension / 11));
}

// Follows the children down to the tip. The result is null when the given state is null or the
// chain stops before a link with End.
RetractableBlockerState* VisualSingleDirectionRetractableBlocker::GetEnd(RetractableBlockerState* state) {
  while (state && state->Direction != RetractableBlockerDirection::End) state = state->Child;
  return state;
}

// Wherever the arm is tapped, it is the tip that shakes it.
void VisualSingleDirectionRetractableBlocker::VisualizeInvalidTap(const InvalidTapVisualsInfo& info) {
  const auto* tip = GetEnd(Piece().States.GetState<RetractableBlockerState>());
  const auto* visual = tip ? info.VisualBoard->GetVisualPiece(tip->piece) : nullptr;
  if (!visual) return;
  // The hidden links have this component too, but only the tip's was given its piece in
  // OnInitialized, so the tap goes to that one.
  if (auto* drawn = visual->object()->get<VisualSingleDirectionRetractableBlocker>())
    drawn->hitOffsetAnimator->Tap(info.Coord);
}

}  // namespace DunmereGameBoard::Visuals
