/*
 * Puts a mark on the portal cells of a board and spawns an effect at each passage.
 * OnGameBoardChange subscribes to PortalUsed and fills marks_; OnGameBoardLeaving undoes both. It
 * has to run between two boards, or the marks of the first would stay beside those of the second.
 */
#include "boardview/stage/VisualPortalSystem.h"

#include "board/rules/PortalSystem.h"
#include "boardview/core/BoardEffect.h"
#include "boardview/core/VisualBoard.h"

namespace DunmereGameBoard {

TYPE(VisualPortalSystem)

void VisualPortalSystem::OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) {
  visualBoard_ = &visualBoard;
  // The marks below depend on the cells' traits alone; without this system only the effects are
  // missing.
  if (auto* portals = gameBoard.GetSystem<PortalSystem>())
    used_ = portals->PortalUsed.add(Ref<Component>(this),
                                    [this](Coord at, bool isExit) { OnPortalUsed(at, isExit); });
  gameBoard.Cells.Iterate(AllCells, [&](const Cell* cell) {
    const auto* portal = cell->Traits.Get<CellTraitPortal>();
    if (!portal) return;
    const auto& mark = portal->Type == PortalType::Source ? sourcePortal : destinationPortal;
    if (!mark) return;
    // Cells live below the board's root.
    Object* made = engine::instantiate(mark.get(), visualBoard.BoardRoot());
    made->place()->setPosition(cell->coord.ToVector2());
    made->place()->setScale(1);
    made->setLayer(object()->layer(), true);
    marks_.emplace_back(made);
  });
}

void VisualPortalSystem::OnGameBoardLeaving(GameBoard&, VisualBoard&) {
  used_.remove();
  // The list is emptied before the first object is destroyed, and marks already gone are skipped.
  for (const auto& mark : std::exchange(marks_, {}))
    if (mark) engine::destroy(mark.get());
}

void VisualPortalSystem::OnPortalUsed(Coord at, bool isExit) {
  visualBoard_->Pool().SpawnEffectInstance((isExit ? PortalExitEffect : PortalEntryEffect).get(),
                                           Vec3{at.ToVector2(), -2}, object()->layer());
}

}  // namespace DunmereGameBoard
