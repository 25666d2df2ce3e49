#pragma once

#include <algorithm>
#include <cstdint>
#include <functional>
#include <vector>

#include "engine/core/Errors.h"

namespace QuellarModules::CollectionUtilities {

// A list whose storage survives being emptied, for what is filled anew in every frame. Storage and count are
// open: items lie at the front of `buffer`.
template <class T>
class BetterList {
 public:
  std::vector<T> buffer;
  std::int32_t size = 0;

  T& operator[](std::int32_t index) { return buffer.at(static_cast<std::size_t>(index)); }
  const T& operator[](std::int32_t index) const { return buffer.at(static_cast<std::size_t>(index)); }
  void Add(T item) {
    if (size == Capacity()) buffer.resize(std::max<std::size_t>(32, 2 * buffer.size()));
    buffer[static_cast<std::size_t>(size++)] = std::move(item);
  }
  void Push(T item) { Add(std::move(item)); }
  template <class Items>
  void AddRange(const Items& items) {
    for (const T& item : items) Add(item);
  }
  // The new items come first, whatever the place.
  template <class Items>
  void InsertRange(const Items& items, std::int32_t) {
    const std::vector<T> before(begin(), end());
    Clear();
    AddRange(items);
    AddRange(before);
  }
  T& Last() {
    if (size == 0) throw engine::IndexError("The list is empty");
    return (*this)[size - 1];
  }
  const T& Peek() { return Last(); }
  T Pop() {
    T last = Last();
    RemoveAt(size - 1);
    return last;
  }
  // Nothing for an index behind the end.
  void RemoveAt(std::int32_t index) {
    if (index < 0) throw engine::IndexError("There is no item before the first");
    if (index >= size) return;
    std::move(begin() + index + 1, end(), begin() + index);
    buffer[static_cast<std::size_t>(--size)] = T();
  }
  void Remove(const T& item) {
    if (auto found = std::find(begin(), end(), item); found != end())
      RemoveAt(static_cast<std::int32_t>(found - begin()));
  }
  template <class Comparer = std::equal_to<T>>
  bool Contains(const T& item, Comparer comparer = {}) const {
    return std::any_of(begin(), end(), [&](const T& one) { return comparer(one, item); });
  }
  void Clear() { size = 0; }
  void Release() {
    size = 0;
    buffer = {};
  }
  // The list's own storage, cut to what is in use.
  std::vector<T>& ToArray() {
    buffer.resize(static_cast<std::size_t>(size));
    buffer.shrink_to_fit();
    return buffer;
  }

  auto begin() { return buffer.begin(); }
  auto end() { return buffer.begin() + size; }
  auto begin() const { return buffer.begin(); }
  auto end() const { return buffer.begin() + size; }

 private:
  std::int32_t Capacity() const { return static_cast<std::int32_t>(buffer.size()); }
};

// For maps by whole numbers.
struct IntComparer {
  static const IntComparer Instance;
  bool operator()(std::int32_t a, std::int32_t b) const { return a == b; }
  std::size_t operator()(std::int32_t value) const { return static_cast<std::size_t>(value); }
};
inline const IntComparer IntComparer::Instance;

}  // namespace QuellarModules::CollectionUtilities
