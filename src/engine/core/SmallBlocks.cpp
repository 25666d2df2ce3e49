#include "engine/core/SmallBlocks.h"

#include <new>
#include <utility>

#if defined(__has_feature)
#if __has_feature(address_sanitizer)
#define PLAIN_MEMORY 1  // the sanitizer must see every use after the end
#endif
#endif

namespace engine {

#ifndef PLAIN_MEMORY
namespace {

constexpr std::size_t step = 16, classes = 129;  // up to 2 KB
// What a list holds at most. Blocks that one thread takes and another gives back would pile up without end.
constexpr std::size_t mostBytes = 256 << 10;
struct Link {
  Link* next;
};
struct FreeList {
  Link* first = nullptr;
  std::size_t bytes = 0;
};
struct FreeLists {
  FreeList of[classes];
  ~FreeLists() {
    for (FreeList& list : of)
      while (list.first) ::operator delete(std::exchange(list.first, list.first->next));
  }
};
thread_local FreeLists freeLists;

}  // namespace
#endif

void* takeBlock(std::size_t size) {
#ifndef PLAIN_MEMORY
  std::size_t place = (size + step - 1) / step;
  if (place < classes) {
    FreeList& list = freeLists.of[place];
    if (!list.first) return ::operator new(place * step);
    list.bytes -= place * step;
    return std::exchange(list.first, list.first->next);
  }
#endif
  return ::operator new(size);
}

void giveBlock(void* block, std::size_t size) {
#ifndef PLAIN_MEMORY
  std::size_t place = (size + step - 1) / step;
  if (place < classes && freeLists.of[place].bytes < mostBytes) {
    FreeList& list = freeLists.of[place];
    auto* link = static_cast<Link*>(block);
    link->next = std::exchange(list.first, link);
    list.bytes += place * step;
    return;
  }
#endif
  ::operator delete(block);
}

}  // namespace engine
