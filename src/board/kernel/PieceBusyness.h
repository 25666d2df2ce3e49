#pragma once

#include <string>
#include <type_traits>
#include <typeinfo>
#include <vector>

#include "board/kernel/Coord.h"
#include "engine/core/Event.h"

namespace BoardEngine {

class Cells;
class Piece;

// Says what a piece is busy with. Made in the board's region, so it stays readable after it is cleared.
class IBusyState {
 public:
  virtual ~IBusyState() = default;
};
// Markers beside a busy state: for rules that care only about its kind.
class IMovementBusyState {
 public:
  virtual ~IMovementBusyState() = default;
  virtual Coord ComingFrom() const = 0;
  virtual Coord Destination() const = 0;
  virtual float PositionNormalized() const = 0;  // 0 where it comes from, 1 at its destination
};
class IMatchClusterBlockingBusyState {
 public:
  virtual ~IMatchClusterBlockingBusyState() = default;
};
// Says itself in which row and layer its piece is drawn.
class ICustomDepthSortBusyState {
 public:
  virtual ~ICustomDepthSortBusyState() = default;
  virtual float GetHeight() const = 0;
  virtual std::int32_t GetDepthBoardLayer() const = 0;
};

// Whoever may claim a piece; compared by identity.
class LockOwner {
 public:
  virtual ~LockOwner() = default;
};

// While a piece is busy, with a state or a lock but never both, other rules leave it alone.
class PieceBusyness {
 public:
  explicit PieceBusyness(std::uint64_t& changes) : changes_(changes) {}
  bool IsBusy() const { return state_ || owner_; }
  std::string GetBusyReason() const;

  template <class T>
  T* Set(T* state) {
    if (IsBusy()) FailBusy();
    state_ = state;
    if constexpr (std::is_final_v<T>)
      blocksClusters_ = std::is_base_of_v<IMatchClusterBlockingBusyState, T>;
    else
      blocksClusters_ = dynamic_cast<IMatchClusterBlockingBusyState*>(state) != nullptr;
    ++changes_;
    BusyStateChanged();
    return state;
  }
  template <class T>
  void Clear() {
    if (!state_ || !dynamic_cast<T*>(state_)) FailClear(typeid(T));
    state_ = nullptr;
    ++changes_;
    BusyStateChanged();
  }
  template <class T>
  T* Get() const {
    return state_ ? dynamic_cast<T*>(state_) : nullptr;
  }
  IBusyState* Get() const { return state_; }
  template <class T>
  bool IsBusyWithOtherThan() const {
    return state_ && !Get<T>();
  }

  // Is its state an IMatchClusterBlockingBusyState? Matching asks every piece.
  bool BlocksClusters() const { return state_ && blocksClusters_; }

  bool TryAcquireLock(LockOwner* owner);
  bool TryReleaseLock(LockOwner* owner);

  engine::Event<> BusyStateChanged;
  engine::Event<LockOwner*> BusyLockAcquired, BusyLockReleased;

 private:
  [[noreturn]] void FailBusy() const;
  [[noreturn]] void FailClear(const std::type_info& wanted) const;

  std::uint64_t& changes_;  // the board's, see Cells::Changes
  IBusyState* state_ = nullptr;
  LockOwner* owner_ = nullptr;
  bool blocksClusters_ = false;
};

// Remembers which pieces one action has claimed and releases them together. Made in the board's region; its
// end releases nothing.
class PieceLocks final : public LockOwner {
 public:
  void LockPiece(Piece* piece);
  void UnlockPiece(Piece* piece);
  void UnlockPiecesAt(Coord location, const Cells& cells);
  void ReleaseAllLockedPieces();
  const std::vector<Piece*>& IterateLockedPieces() const { return locked_; }

 private:
  std::vector<Piece*> locked_;  // in order of locking
};

}  // namespace BoardEngine
