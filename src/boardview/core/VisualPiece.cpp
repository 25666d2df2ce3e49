/*
 * Ties one piece of the board's logic to its scene object. Created must come first: it stores the
 * piece and board that everything else dereferences, and listens for busy-state changes, which
 * become the StartedFalling and Landed events. UpdateVisuals then computes the position for a
 * board step, and DrawBetweenSteps blends from the previous position to it on frames in between.
 * The piece's other visual components are updated and told of the exit through a list gathered
 * once in Created.
 */
#include "boardview/core/VisualPiece.h"

#include "board/rules/GravityFallLogic.h"
#include "boardview/core/VisualBoard.h"
#include "boardview/core/VisualLanding.h"

namespace DunmereGameBoard {

void VisualPiece::fields(engine::Fields& f) {
  f("pieceDefinition", pieceDefinition);
}

TYPE(VisualPiece)

VisualBoard& VisualComponent::VisualBoard() const {
  return VisualPiece->VisualBoard();
}
Piece& VisualComponent::Piece() const {
  return VisualPiece->Piece();
}

void VisualPiece::Created(DunmereGameBoard::Piece& piece, DunmereGameBoard::VisualBoard& board) {
  piece_ = &piece;
  board_ = &board;
  piece.Busyness.BusyStateChanged.add(Ref<VisualPiece>(this), [this] { OnBusyStateChanged(); });
  for (VisualComponent* c : object()->getAll<VisualComponent>()) c->VisualPieceCreated(this);
  SetUpLanding();
  // Gathered only after SetUpLanding, which may add a landing component; an earlier list would
  // leave that one without updates.
  components_ = object()->getAll<VisualComponent>();
}

// Every piece lands alike unless its template says otherwise.
void VisualPiece::SetUpLanding() {
  auto* settings = board_->object()->get<VisualMovementSettings>();
  if (!settings || !settings->defaultLandAnimatorTemplate) return;
  auto* own = object()->get<VisualLandingHandler>();
  if (own && own->OverridesDefaultAnimations()) return;
  // Only the template's dynamic type is used, to add a fresh component of that class; no field
  // values are copied from it here.
  auto* added = dynamic_cast<VisualComponent*>(
      object()->add(*engine::types::find(typeid(*settings->defaultLandAnimatorTemplate))));
  // The loop in Created has already run by now, so the new component has to be told separately.
  if (added) added->VisualPieceCreated(this);
}

void VisualPiece::OnBusyStateChanged() {
  auto* fall = piece_->Busyness.Get<GravityBusyState>();
  // The isFalling_ test lets only the first change into a fall subscribe and raise StartedFalling;
  // later changes during the same fall pass by.
  if (fall && !isFalling_) {
    fall->WasForceStopped.add(Ref<VisualPiece>(this), [this](GravityBusyState* state) {
      place()->setPosition(board_->PieceOffset() +
                           Vec3{state->Destination().ToVector2(), place()->position().z});
    });
    StartedFalling();
  } else if (!fall && isFalling_) {
    isFalling_ = false;
    Landed();
  }
  isFalling_ = fall != nullptr;
}

void VisualPiece::UpdateVisuals() {
  auto* moving = piece_->Busyness.Get<IMovementBusyState>();
  Cell* cell = piece_->GetCell();
  if (moving || cell) {
    Vec2 at = cell ? cell->coord.ToVector2() : Vec2{};
    if (moving) {
      Vec2 from = moving->ComingFrom().ToVector2(), to = moving->Destination().ToVector2();
      // Moving from (2, 5) to (2, 4) at 0.25 gives (2, 4.75). This also replaces the zero
      // placeholder used when the piece has no cell.
      at = engine::lerp(from, to, moving->PositionNormalized());
    }
    Vec3 position = board_->PieceOffset() + Vec3{at};
    auto* own = piece_->Busyness.Get<ICustomDepthSortBusyState>();
    position.z = own ? board_->GetDepth({position.x, own->GetHeight(), position.z}, own->GetDepthBoardLayer())
                     : board_->GetDepth(position, piece_->Definition().boardLayer);
    // A piece already moving starts from its last position, one that just set out from the cell it
    // left, and a resting one from where it is.
    const Vec3 from = glides_  ? thisStep_
                      : moving ? board_->PieceOffset() + Vec3{moving->ComingFrom().ToVector2()}
                               : position;
    // Only x and y are blended; the new depth applies at once, so sorting doesn't lag behind.
    lastStep_ = {from.xy(), position.z};
    thisStep_ = position;
    // Through a portal it jumps.
    isBetweenSteps_ = (glides_ || moving) && engine::distance(lastStep_.xy(), position.xy()) < 1;
    // Set after its use above, so the step after a movement ends still blends the last stretch.
    glides_ = moving != nullptr;
    place()->setPosition(position);
  }
  for (VisualComponent* c : components_) c->UpdateVisuals();
}

// A share of 0 shows the last step's place, 0.5 the middle and 1 this step's place.
void VisualPiece::DrawBetweenSteps(float share) {
  if (isBetweenSteps_) place()->setPosition(engine::lerp(lastStep_, thisStep_, share));
}

void VisualPiece::Exit() {
  for (VisualComponent* c : components_) c->Exit();
}

}  // namespace DunmereGameBoard
