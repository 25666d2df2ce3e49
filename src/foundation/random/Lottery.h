/*
 * Picks items at random in proportion to their weights. A pick scales a random number by the full
 * weight, then walks the tickets in the order they were added until their running sum reaches it.
 * Both passes ask ChanceModifier where one is set, so it must answer the same for a ticket
 * throughout one pick. The base class draws from the engine's shared source, SeededLottery from
 * the one it is given.
 */
#pragma once

#include <algorithm>
#include <functional>
#include <vector>

#include "engine/core/Environment.h"
#include "foundation/random/IRandom.h"

// Weighted picks: chances are relative weights and need not add up to anything.
template <class T>
class Lottery {
 public:
  Lottery() = default;
  virtual ~Lottery() = default;
  Lottery(const Lottery& other) : tickets_(other.tickets_) {}  // without its modifier
  explicit Lottery(const std::vector<T>& items) {
    for (const T& item : items) Add(1, item);
  }

  void Add(float weightedChance, T item) { tickets_.push_back({std::move(item), weightedChance}); }
  // Takes out the first equal item only; further copies keep their tickets.
  void Remove(const T& item) {
    auto at = Find(item);
    if (at != tickets_.end()) tickets_.erase(at);
  }
  void Clear() { tickets_.clear(); }
  std::int32_t Count() const { return static_cast<std::int32_t>(tickets_.size()); }
  bool Contains(const T& item) const { return const_cast<Lottery*>(this)->Find(item) != tickets_.end(); }
  // Unlike Add, replaces what was there. This lottery's own ChanceModifier stays.
  void CopyFromOther(const Lottery& other) { tickets_ = std::vector(other.tickets_); }

  float GetFullWeight() const {
    float sum = 0;
    for (const Ticket& t : tickets_) sum += Chance(t);
    return sum;
  }
  // The empty value when there is nothing to pick.
  T PickRandomItem(bool remove = false) {
    // With weights 1 and 3, a draw of 0.5 gives the target 2: the sum is 1 after the first ticket
    // and 4 after the second, which is picked. An empty lottery uses up a draw, too.
    float target = GetNextRandomFloat() * GetFullWeight(), sum = 0;
    for (auto t = tickets_.begin(); t != tickets_.end(); ++t) {
      sum += Chance(*t);
      if (sum < target) continue;
      T picked = t->obj;
      // The item was copied before, and the loop ends here because erasing invalidates `t`.
      if (remove) tickets_.erase(t);
      return picked;
    }
    return T{};
  }

  // Gives the chance to use in place of the stored one.
  std::function<float(const T&, float)> ChanceModifier;

 protected:
  virtual float GetNextRandomFloat() { return engine::environment().random.value(); }

 private:
  struct Ticket {
    T obj;
    float weightedChance;
  };
  float Chance(const Ticket& t) const {
    return ChanceModifier ? ChanceModifier(t.obj, t.weightedChance) : t.weightedChance;
  }
  auto Find(const T& item) {
    return std::find_if(tickets_.begin(), tickets_.end(), [&](const Ticket& t) { return t.obj == item; });
  }

  std::vector<Ticket> tickets_;
};

// Keeps only a reference to the source, which must outlive the lottery. Other users of the same
// source shift the picks.
template <class T>
class SeededLottery final : public Lottery<T> {
 public:
  explicit SeededLottery(QuellarModules::Random::IRandom& random) : random_(random) {}
  SeededLottery(QuellarModules::Random::IRandom& random, const Lottery<T>& other)
      : Lottery<T>(other), random_(random) {}
  SeededLottery(QuellarModules::Random::IRandom& random, const std::vector<T>& items)
      : Lottery<T>(items), random_(random) {}

 protected:
  float GetNextRandomFloat() override { return random_.GetNextFloat(); }

 private:
  QuellarModules::Random::IRandom& random_;
};
