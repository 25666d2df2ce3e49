#pragma once

#include <functional>
#include <set>
#include <vector>

// Reuses objects of any kind: the last one given back is the first taken again.
template <class T>
class ObjectPool {
 public:
  ObjectPool(std::function<T()> create, std::function<void(const T&)> enable,
             std::function<void(const T&)> disable)
      : create_(std::move(create)), enable_(std::move(enable)), disable_(std::move(disable)) {}

  // A new object is not told `enable`.
  T Acquire() {
    if (inactive_.empty()) return *active_.insert(create_()).first;
    T instance = std::move(inactive_.back());
    inactive_.pop_back();
    enable_(instance);
    return *active_.insert(std::move(instance)).first;
  }
  // Only what is in use comes back.
  void Release(const T& instance) {
    auto at = active_.find(instance);
    if (at == active_.end()) return;
    T back = std::move(active_.extract(at).value());
    disable_(back);
    inactive_.push_back(std::move(back));
  }

 private:
  std::function<T()> create_;
  std::function<void(const T&)> enable_, disable_;
  std::set<T> active_;
  std::vector<T> inactive_;
};
