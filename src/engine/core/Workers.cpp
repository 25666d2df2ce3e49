#include "engine/core/Workers.h"

#include <atomic>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>
#include <vector>

#include "engine/core/App.h"

namespace engine::workers {
namespace {

struct Work final : Item {
  std::function<void()> work;
  std::exception_ptr failure;
  std::atomic<bool> finished = false;

  mutable std::atomic<bool> asked = false;

  // Nobody waits for it any more, so its failure ends nothing. It is told where the game's own are.
  ~Work() override {
    if (failure && !asked) App::current().post([text = describe(failure)] { logError(text); });
  }
  bool done() const override { return finished.load(std::memory_order_acquire); }
  std::string error() const override {
    asked = true;
    return done() && failure ? describe(failure) : std::string();
  }
  void check() const override {
    asked = true;
    if (done() && failure) std::rethrow_exception(failure);
  }
};

class Pool {
 public:
  void add(std::shared_ptr<Work> item) {
    std::lock_guard lock(guard_);
    // A thread that waits may already have been woken for what stands in the queue.
    if (threads_ < 3 && waiting_ <= queue_.size()) {
      ++threads_;
      std::thread([this] { loop(); }).detach();
    }
    queue_.push_back(item);
    std::erase_if(fresh_, [](const auto& f) { return f->done(); });
    fresh_.push_back(std::move(item));
    changed_.notify_all();
  }

  void waitForNew() {
    std::unique_lock lock(guard_);
    for (const auto& item : std::exchange(fresh_, {}))
      changed_.wait_for(lock, std::chrono::seconds(5), [&] { return item->done(); });
  }

 private:
  void loop() {
    Environment own;  // its log lines go to the system's output alone
    Environment::Use use(own);
    std::unique_lock lock(guard_);
    for (;;) {
      ++waiting_;
      changed_.wait(lock, [this] { return !queue_.empty(); });
      --waiting_;
      std::shared_ptr<Work> item = std::move(queue_.front());
      queue_.pop_front();
      lock.unlock();
      try {
        item->work();
      } catch (...) {
        item->failure = std::current_exception();
      }
      item->work = nullptr;
      item->finished.store(true, std::memory_order_release);
      item.reset();
      lock.lock();
      changed_.notify_all();
    }
  }

  std::mutex guard_;
  std::condition_variable changed_;
  std::deque<std::shared_ptr<Work>> queue_;
  std::vector<std::shared_ptr<Work>> fresh_;
  int threads_ = 0;
  std::size_t waiting_ = 0;
};

Pool& pool() {
  static Pool* p = new Pool;  // its threads run until the process ends
  return *p;
}

}  // namespace

std::shared_ptr<Item> run(std::function<void()> work) {
  auto item = std::make_shared<Work>();
  item->work = std::move(work);
  pool().add(item);
  return item;
}

void waitForNew() {
  pool().waitForNew();
}

}  // namespace engine::workers
