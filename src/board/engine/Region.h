#pragma once

#include <atomic>
#include <cstdint>
#include <memory_resource>
#include <new>
#include <type_traits>
#include <utility>
#include <vector>

#include "engine/core/Errors.h"

namespace BoardEngine {

// Memory for everything made during a board's life: pieces, states, cells, systems. All of it stays readable
// until the board is dropped, and no address is used twice, so plain pointers are safe as identities.
class BoardRegion {
 public:
  BoardRegion() = default;
  BoardRegion(const BoardRegion&) = delete;
  ~BoardRegion() {
    for (std::size_t i = endings_.size(); i-- > 0;) endings_[i].run(endings_[i].at);
  }

  template <class T, class... A>
  T* make(A&&... arguments) {
    T* made = ::new (memory_.allocate(sizeof(T), alignof(T))) T(std::forward<A>(arguments)...);
    if constexpr (!std::is_trivially_destructible_v<T>)
      endings_.push_back({[](void* at) { static_cast<T*>(at)->~T(); }, made});
    return made;
  }

 private:
  struct Ending {
    void (*run)(void*);
    void* at;
  };
  std::pmr::monotonic_buffer_resource memory_{64 * 1024};
  std::vector<Ending> endings_;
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

}  // namespace BoardEngine
