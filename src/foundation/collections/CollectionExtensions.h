#pragma once

#include <algorithm>
#include <utility>
#include <vector>

#include "engine/core/Environment.h"
#include "engine/core/Errors.h"
#include "foundation/random/Random.h"

// What the standard library has not: operations on lists and maps that many modules share.
namespace CollectionExtensions {

using QuellarModules::Random::EngineRandom;
using QuellarModules::Random::IRandom;

template <class T>
void Shuffle(std::vector<T>& list, IRandom& random) {
  for (std::int32_t i = 0; i + 1 < static_cast<std::int32_t>(list.size()); ++i)
    std::swap(list[static_cast<std::size_t>(i)],
              list[static_cast<std::size_t>(random.Range(i, static_cast<std::int32_t>(list.size())))]);
}
// Every item changes its place.
template <class T>
void ShuffleNoSameIndices(std::vector<T>& list, IRandom& random) {
  for (std::int32_t i = 0; i + 1 < static_cast<std::int32_t>(list.size()); ++i)
    std::swap(list[static_cast<std::size_t>(i)],
              list[static_cast<std::size_t>(random.Range(i + 1, static_cast<std::int32_t>(list.size())))]);
}
template <class T>
void Shuffle(std::vector<T>& list) {
  EngineRandom random;
  Shuffle(list, random);
}
template <class T>
void ShuffleNoSameIndices(std::vector<T>& list) {
  EngineRandom random;
  ShuffleNoSameIndices(list, random);
}

template <class List>
auto& Last(List& list) {
  if (list.empty()) throw engine::Error("Trying to call Last on an empty collection.");
  return list.back();
}

template <class Map, class Key>
typename Map::mapped_type GetValueOrDefault(const Map& map, const Key& key) {
  auto found = map.find(key);
  return found == map.end() ? typename Map::mapped_type() : found->second;
}

// Exchanges the places of two items.
template <class T>
void Swap(std::vector<T>& list, const T& element0, const T& element1) {
  auto a = std::find(list.begin(), list.end(), element0), b = std::find(list.begin(), list.end(), element1);
  if (a == list.end() || b == list.end())
    engine::logError("The provided elements does not exist in the this list!");
  else
    std::iter_swap(a, b);
}

// Brings `current` in line with `newList`: items that match a new one stay as they are, new ones go last.
template <class T, class U, class Compare>
void AddNewAndPruneOld(std::vector<T>& current, const std::vector<U>& newList, Compare compare) {
  std::vector<T> old = current;
  for (const U& item : newList) {
    auto same = std::find_if(current.begin(), current.end(), [&](const T& c) { return compare(c, item); });
    if (same == current.end())
      current.push_back(item);
    else if (auto kept = std::find(old.begin(), old.end(), *same); kept != old.end())
      old.erase(kept);
  }
  for (const T& item : old) current.erase(std::find(current.begin(), current.end(), item));
}

template <class T, class U, class Compare>
std::vector<T> GetItemsNotIn(const std::vector<T>& superset, const std::vector<U>& subset, Compare compare) {
  std::vector<T> found;
  for (const T& item : superset)
    if (std::none_of(subset.begin(), subset.end(), [&](const U& s) { return compare(item, s); }))
      found.push_back(item);
  return found;
}

}  // namespace CollectionExtensions

namespace ListExtensions {

// The empty value when there is nothing to pick.
template <class T>
T GetRandom(const std::vector<T>& list, QuellarModules::Random::IRandom& random) {
  return list.empty()
             ? T()
             : list[static_cast<std::size_t>(random.Range(0, static_cast<std::int32_t>(list.size())))];
}
template <class T>
T GetRandom(const std::vector<T>& list) {
  QuellarModules::Random::EngineRandom random;
  return GetRandom(list, random);
}

// One place towards the front, or the back; nothing when the item is there already, or not in the list.
template <class T>
void MoveUp(std::vector<T>& list, const T& item) {
  auto at = std::find(list.begin(), list.end(), item);
  if (at != list.end() && at != list.begin()) std::iter_swap(at, at - 1);
}
template <class T>
void MoveDown(std::vector<T>& list, const T& item) {
  auto at = std::find(list.begin(), list.end(), item);
  if (at != list.end() && at + 1 != list.end()) std::iter_swap(at, at + 1);
}

}  // namespace ListExtensions
