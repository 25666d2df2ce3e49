#pragma once

#include <cstddef>

namespace engine {

// Memory for small things that are made and dropped all the time: free lists by size, one set per thread. A
// block may be given back by another thread than the one that took it.
void* takeBlock(std::size_t size);
void giveBlock(void* block, std::size_t size);

// For standard containers.
template <class T>
struct SmallBlocks {
  using value_type = T;
  SmallBlocks() = default;
  template <class U>
  SmallBlocks(const SmallBlocks<U>&) {}
  T* allocate(std::size_t n) { return static_cast<T*>(takeBlock(n * sizeof(T))); }
  void deallocate(T* p, std::size_t n) { giveBlock(p, n * sizeof(T)); }
  friend bool operator==(const SmallBlocks&, const SmallBlocks&) { return true; }
};

}  // namespace engine
