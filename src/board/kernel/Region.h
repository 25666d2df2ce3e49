#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <new>
#include <type_traits>
#include <utility>

#include "engine/core/Errors.h"

namespace BoardEngine {

// Memory for everything made during a board's life: pieces, states, cells, systems. All of it stays readable
// until the board is dropped, and no address is used twice, so plain pointers are safe as identities.
class BoardRegion {
 public:
  BoardRegion() = default;
  BoardRegion(const BoardRegion&) = delete;
  ~BoardRegion();

  template <class T, class... A>
  T* make(A&&... arguments) {
    T* made = ::new (Take(sizeof(T), alignof(T))) T(std::forward<A>(arguments)...);
    if constexpr (!std::is_trivially_destructible_v<T>)
      last_ = ::new (Take(sizeof(Ending), alignof(Ending)))
          Ending{[](void* at) { static_cast<T*>(at)->~T(); }, made, last_};
    return made;
  }

 private:
  // What is made last ends first.
  struct Ending {
    void (*run)(void*);
    void* at;
    Ending* before;
  };
  struct Block {
    Block* next;
    std::size_t size;
  };
  friend struct SpareBlocks;

  void* Take(std::size_t size, std::size_t alignment) {
    std::uintptr_t at = (free_ + alignment - 1) & ~(alignment - 1);
    if (at + size > end_) return TakeFromNewBlock(size, alignment);
    free_ = at + size;
    return reinterpret_cast<void*>(at);
  }
  void* TakeFromNewBlock(std::size_t size, std::size_t alignment);

  std::uintptr_t free_ = 0, end_ = 0;  // what is left of the newest block
  Block* blocks_ = nullptr;
  Ending* last_ = nullptr;
};

// A small number for each class of a family that is asked for, in order of first use: an index into look-up
// tables. Differs between runs; never saved, never sorted by.
template <class Family>
std::uint32_t nextKind() {
  static std::atomic<std::uint32_t> next = 0;
  std::uint32_t kind = next++;
  if constexpr (requires { Family::MostClasses; })
    if (kind >= Family::MostClasses)
      throw engine::Error("There are more classes of a kind than its masks have bits");
  return kind;
}
template <class Family, class T>
std::uint32_t kindOf() {
  static const std::uint32_t kind = nextKind<Family>();
  return kind;
}

// The object as a T, which may be an interface. Its class says at once when it is none: casts across the
// class tree are slow, and rules ask for the same few again and again.
template <class T, class Object>
T* castKind(Object* object, std::uint32_t kind) {
  static std::atomic<std::uint64_t> others = 0;  // kinds that are no T
  if (others.load(std::memory_order_relaxed) >> kind & 1) return nullptr;
  T* found = dynamic_cast<T*>(object);
  if (!found) others.fetch_or(1ull << kind, std::memory_order_relaxed);
  return found;
}

}  // namespace BoardEngine
