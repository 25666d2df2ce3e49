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
      : create(std::move(create)), enable(std::move(enable)), disable(std::move(disable)) {}

  // A new object is not told `enable`.
  T Acquire() {
    if (inactive.empty()) return *active.insert(create()).first;
    T instance = std::move(inactive.back());
    inactive.pop_back();
    enable(instance);
    return *active.insert(std::move(instance)).first;
  }
  // Only what is in use comes back.
  void Release(const T& instance) {
    auto at = active.find(instance);
    if (at == active.end()) return;
    T back = std::move(active.extract(at).value());
    disable(back);
    inactive.push_back(std::move(back));
  }

 private:
  std::function<T()> create;
  std::function<void(const T&)> enable, disable;
  std::set<T> active;
  std::vector<T> inactive;
};
