#pragma once

#include <functional>
#include <memory>

#include "foundation/fibers/Step.h"

// Work off the main thread while a fiber waits for it. The work owns what it writes: it runs to its end even
// when the fiber has ended.
class IThreadEnumerator {
 public:
  virtual ~IThreadEnumerator() = default;
  // Ends when `code` has; a failure of it reaches the waiting fiber.
  virtual Step Run(std::function<void()> code) = 0;
};

class ThreadEnumerator final : public IThreadEnumerator {
 public:
  Step Run(std::function<void()> code) override;
};

// The same without a thread, for tests.
class ThreadEnumeratorMainThread final : public IThreadEnumerator {
 public:
  Step Run(std::function<void()> code) override;
};

class IThreadEnumeratorFactory {
 public:
  virtual ~IThreadEnumeratorFactory() = default;
  virtual std::unique_ptr<IThreadEnumerator> CreateThreadEnumerator() const {
    return std::make_unique<ThreadEnumerator>();
  }
};
using ThreadEnumeratorFactory = IThreadEnumeratorFactory;
