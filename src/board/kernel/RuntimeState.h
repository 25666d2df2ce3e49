#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "board/kernel/Region.h"
#include "engine/core/Event.h"
#include "engine/types/Fields.h"

namespace BoardEngine {

class Piece;

// What one piece remembers while a level runs. Classes derive from State<TheirOwnClass>, which gives them an
// exact look-up, copies and comparisons; those with a JsonId can stand in a level document.
class RuntimeState {
 public:
  virtual ~RuntimeState() = default;
  virtual RuntimeState* CreateCopy(BoardRegion& region) const = 0;  // same values, no owner, no subscribers
  virtual bool CompareValues(const RuntimeState& other) const = 0;
  virtual void fields(engine::Fields&) {}
  virtual void Initialized() {}  // it got its piece

  void Initialized(Piece* owner) {
    piece = owner;
    Initialized();
  }

  static constexpr std::uint32_t MostClasses = 64;
  Piece* piece = nullptr;
  const std::uint8_t stateClass;

 protected:
  explicit RuntimeState(std::uint8_t c) : stateClass(c) {}
  RuntimeState(const RuntimeState& o) : stateClass(o.stateClass) {}
  RuntimeState& operator=(const RuntimeState&) { return *this; }
};

template <class D>
class State : public RuntimeState {
 public:
  static std::uint8_t Class() { return static_cast<std::uint8_t>(kindOf<RuntimeState, D>()); }
  State() : RuntimeState(Class()) {}
  RuntimeState* CreateCopy(BoardRegion& region) const override {
    return region.make<D>(static_cast<const D&>(*this));
  }
  bool CompareValues(const RuntimeState& other) const override {
    if (other.stateClass != stateClass)
      throw engine::InvalidCastError("States of two classes can't be compared");
    return static_cast<const D&>(*this).SameValues(static_cast<const D&>(other));
  }
  bool SameValues(const D&) const { return true; }  // a class with values hides this with its own
};

// The states of one piece, in the order in which they were added. Look-ups by class are exact; only
// GetStateImplementing finds interfaces and base classes.
class PieceStateCollection {
 public:
  PieceStateCollection(Piece* owner, BoardRegion& region) : owner_(owner), region_(region) {}

  template <class T>
  bool HasState() const {
    return has_ >> T::Class() & 1;
  }
  template <class T>
  T* GetState() const {
    return HasState<T>() ? static_cast<T*>(states_[first_[T::Class()]]) : nullptr;
  }
  template <class T>
  T* GetStateImplementing() const {
    for (RuntimeState* s : states_)
      if (auto* found = castKind<T>(s, s->stateClass)) return found;
    return nullptr;
  }
  // The one that is there, or a new one.
  template <class T>
  T* AddState() {
    if (T* has = GetState<T>()) return has;
    T* made = region_.make<T>();
    AddState(made);
    return made;
  }
  // Appends, even when there is one of the class already.
  RuntimeState* AddState(RuntimeState* state);
  // Replaces the first of the same class, in its place.
  void OverwriteState(RuntimeState* state);
  template <class T>
  void RemoveState() {
    if (HasState<T>()) Remove(T::Class());
  }
  const std::vector<RuntimeState*>& IterateStates() const { return states_; }

 private:
  void Remove(std::uint8_t stateClass);
  void Index();

  std::vector<RuntimeState*> states_;
  // Rules ask every piece on every tick: a bit for each class, and where its first state stands.
  std::uint64_t has_ = 0;
  std::array<std::uint16_t, RuntimeState::MostClasses> first_;
  Piece* owner_;
  BoardRegion& region_;
};

}  // namespace BoardEngine
