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
struct Link {
  Link* next;
};
struct FreeLists {
  Link* first[classes] = {};
  ~FreeLists() {
    for (Link*& list : first)
      while (list) ::operator delete(std::exchange(list, list->next));
  }
};
thread_local FreeLists freeLists;

}  // namespace
#endif

void* takeBlock(std::size_t size) {
#ifndef PLAIN_MEMORY
  std::size_t place = (size + step - 1) / step;
  if (place < classes) {
    Link*& list = freeLists.first[place];
    return list ? std::exchange(list, list->next) : ::operator new(place * step);
  }
#endif
  return ::operator new(size);
}

void giveBlock(void* block, std::size_t size) {
#ifndef PLAIN_MEMORY
  std::size_t place = (size + step - 1) / step;
  if (place < classes) {
    auto* link = static_cast<Link*>(block);
    link->next = std::exchange(freeLists.first[place], link);
    return;
  }
#endif
  ::operator delete(block);
}

}  // namespace engine
