#pragma once

#include <coroutine>
#include <exception>
#include <functional>
#include <memory>
#include <source_location>
#include <string>
#include <typeinfo>
#include <utility>
#include <variant>

namespace engine {
class Operation;
}

namespace Fibers {

struct Yield;

// Work that spans frames: a coroutine that a fiber advances. What it yields tells its fiber how to go on.
//
//   Step Shop::Run() {
//     co_yield Fiber::OnExit{[this] { view->Close(); }};  // installs the hook, goes on at once
//     EnumeratorResult<bool> bought;
//     co_yield Purchase(item, bought);                    // nested step, runs in this same call
//     co_yield nullptr;                                   // waits for the next step call
//   }
//
// Parameters are taken by value; a lambda with captures is never a coroutine. Making a step runs nothing.
class Step {
 public:
  struct promise_type {
    Yield* yielded = nullptr;  // lives in the suspended coroutine
    std::exception_ptr error;
    int users = 0;
    bool running = false;
    std::source_location place;  // of the last yield: what a failure report shows

    Step get_return_object() { return Step(std::coroutine_handle<promise_type>::from_promise(*this)); }
    std::suspend_always initial_suspend() noexcept { return {}; }
    std::suspend_always final_suspend() noexcept { return {}; }
    std::suspend_always yield_value(std::nullptr_t,
                                    std::source_location where = std::source_location::current()) noexcept {
      yielded = nullptr;
      place = where;
      return std::suspend_always{};
    }
    std::suspend_always yield_value(Yield&& y,
                                    std::source_location where = std::source_location::current()) noexcept {
      yielded = &y;
      place = where;
      return std::suspend_always{};
    }
    void return_void() noexcept {}
    void unhandled_exception() noexcept { error = std::current_exception(); }
    void* operator new(std::size_t size);
    void operator delete(void* memory, std::size_t size);
  };

  Step() = default;
  Step(const Step& o) : frame_(o.frame_) {
    if (frame_) ++frame_.promise().users;
  }
  Step(Step&& o) noexcept : frame_(std::exchange(o.frame_, nullptr)) {}
  Step& operator=(Step o) noexcept {
    std::swap(frame_, o.frame_);
    return *this;
  }
  ~Step() {
    if (frame_ && --frame_.promise().users == 0) frame_.destroy();
  }

  // One piece of work; false once the step has finished. Rethrows what the step threw.
  bool advance() const;
  // What the last advance yielded; null for nothing.
  Yield* yielded() const { return frame_ ? frame_.promise().yielded : nullptr; }
  bool running() const { return frame_ && frame_.promise().running; }
  std::string ToString() const;  // where it stands
  explicit operator bool() const { return static_cast<bool>(frame_); }
  friend bool operator==(const Step& a, const Step& b) { return a.frame_ == b.frame_; }

 private:
  explicit Step(std::coroutine_handle<promise_type> frame) : frame_(frame) { ++frame_.promise().users; }
  std::coroutine_handle<promise_type> frame_;
};

// An object with a step to run and something to do when that step has ended.
class IFiberRunnable {
 public:
  virtual ~IFiberRunnable() = default;
  virtual Step Run() = 0;
  virtual void OnExit() {}
};

// Through this a step hands a result to the step that waits for it. Copies share the value.
template <class T>
class EnumeratorResult {
 public:
  EnumeratorResult() : value_(std::make_shared<T>()) {}
  T& value() const { return *value_; }
  void set(T v) const { *value_ = std::move(v); }
  operator const T&() const { return *value_; }

 private:
  std::shared_ptr<T> value_;
};

}  // namespace Fibers

using Fibers::EnumeratorResult;
using Fibers::IFiberRunnable;
using Fibers::Step;
