#include "board/kernel/Region.h"

#include <algorithm>

#if defined(__has_feature)
#if __has_feature(address_sanitizer)
#define PLAIN_MEMORY 1  // the sanitizer must see every use after the end
#endif
#endif

namespace BoardEngine {

namespace {
constexpr std::size_t blockSize = 64 << 10;
}

// Whoever plays one level after another needs the same memory again: the blocks of boards that are gone wait
// here for the thread's next one.
struct SpareBlocks {
  static constexpr std::size_t most = 32;
  BoardRegion::Block* first = nullptr;
  std::size_t count = 0;

  BoardRegion::Block* Take(std::size_t size) {
    if (size > blockSize || !first) return static_cast<BoardRegion::Block*>(::operator new(size));
    --count;
    return std::exchange(first, first->next);
  }
  void Give(BoardRegion::Block* block) {
#ifndef PLAIN_MEMORY
    if (block->size == blockSize && count < most) {
      block->next = std::exchange(first, block);
      ++count;
      return;
    }
#endif
    ::operator delete(block);
  }
  ~SpareBlocks() {
    while (first) ::operator delete(std::exchange(first, first->next));
  }
};

namespace {
thread_local SpareBlocks spareBlocks;
}

void* BoardRegion::TakeFromNewBlock(std::size_t size, std::size_t alignment) {
  const std::size_t wanted = std::max(blockSize, sizeof(Block) + size + alignment);
  Block* block = spareBlocks.Take(wanted);
  *block = {std::exchange(blocks_, block), wanted};
  free_ = reinterpret_cast<std::uintptr_t>(block + 1);
  end_ = reinterpret_cast<std::uintptr_t>(block) + wanted;
  return Take(size, alignment);
}

BoardRegion::~BoardRegion() {
  while (last_) {
    Ending* ending = std::exchange(last_, last_->before);
    ending->run(ending->at);
  }
  while (blocks_) spareBlocks.Give(std::exchange(blocks_, blocks_->next));
}

}  // namespace BoardEngine
