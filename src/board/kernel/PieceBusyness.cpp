/*
 * Keeps the claim on a piece, either a busy state or a lock, and tells listeners about each change
 * of a lock. PieceLocks gathers the pieces that one action claims and hands them back through
 * TryReleaseLock. Each successful change also raises the counter shared with the board's cells.
 */
#include "board/kernel/PieceBusyness.h"

#include <fmt/format.h>

#include <algorithm>

#include "board/kernel/Piece.h"
#include "engine/core/Errors.h"
#include "engine/types/TypeName.h"

namespace BoardEngine {

std::string PieceBusyness::GetBusyReason() const {
  if (state_) return fmt::format("BusyState:{}", engine::shortTypeName(typeid(*state_)));
  if (owner_) return fmt::format("Lock:{}", engine::shortTypeName(typeid(*owner_)));
  return {};
}

void PieceBusyness::FailBusy() const {
  throw engine::Error("Already busy with " + GetBusyReason());
}

void PieceBusyness::FailClear(const std::type_info& wanted) const {
  if (!state_) throw engine::Error("Busy state already cleared");
  throw engine::Error(fmt::format("Cannot clear busy state {0} with current busy state {1}",
                                  engine::typeName(wanted), engine::shortTypeName(typeid(*state_))));
}

bool PieceBusyness::TryAcquireLock(LockOwner* owner) {
  if (IsBusy()) return false;
  owner_ = owner;
  ++changes_;
  BusyLockAcquired(owner);
  return true;
}

bool PieceBusyness::TryReleaseLock(LockOwner* owner) {
  // Only the holder can release: a null owner or another one changes nothing and raises no event.
  if (!owner || owner_ != owner) return false;
  owner_ = nullptr;
  ++changes_;
  BusyLockReleased(owner);
  return true;
}

void PieceLocks::LockPiece(Piece* piece) {
  if (!piece || std::find(locked_.begin(), locked_.end(), piece) != locked_.end()) return;
  piece->Busyness.TryAcquireLock(this);
  locked_.push_back(piece);
}

void PieceLocks::UnlockPiece(Piece* piece) {
  auto at = std::find(locked_.begin(), locked_.end(), piece);
  if (!piece || at == locked_.end()) return;
  // Taken off the list first, so a BusyLockReleased handler no longer finds the piece among the
  // locked ones.
  locked_.erase(at);
  piece->Busyness.TryReleaseLock(this);
}

void PieceLocks::UnlockPiecesAt(Coord location, const Cells& cells) {
  if (Cell* cell = cells.Get(location, OnlyEnabledCells))
    cell->IteratePieces([this](Piece* p) { UnlockPiece(p); });
}

void PieceLocks::ReleaseAllLockedPieces() {
  // The list is emptied before the first release, so handlers that lock or unlock through this
  // object can't disturb the loop.
  for (Piece* piece : std::exchange(locked_, {})) piece->Busyness.TryReleaseLock(this);
}

}  // namespace BoardEngine
