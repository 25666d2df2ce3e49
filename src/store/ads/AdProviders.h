/*
 * Keeps the registered providers of one kind in order of priority, so that a presenter walking the
 * list from the front tries the preferred one first. Add does all the ordering; lookups and loops
 * only read.
 */
#pragma once

#include <algorithm>
#include <memory>
#include <vector>

#include "engine/core/Errors.h"
#include "engine/types/TypeName.h"
#include "foundation/logging/Logger.h"

namespace QuellarModules::Ads {

// Those that a game has registered, the highest priority first.
template <class Provider>
class AdProviders {
 public:
  void Add(std::shared_ptr<Provider> provider) {
    // The same object twice is refused before the list changes; two objects of one class may both
    // be in it.
    if (std::ranges::find(list_, provider) != list_.end())
      throw engine::Error("Provider " + NameOf(*provider) + " already registered");
    list_.push_back(std::move(provider));
    // Priority is read here and not again until the next Add. Equal ones keep their order of
    // registration: 5, 10, 5 becomes 10, first 5, second 5.
    std::ranges::stable_sort(list_, std::greater(), &Provider::Priority);
  }
  const Provider* Find(const std::string& displayName) const {
    auto found = std::ranges::find(list_, displayName, &Provider::AdProviderDisplayName);
    return found == list_.end() ? nullptr : found->get();
  }
  template <class Condition>
  bool Any(Condition condition) const {
    return std::ranges::any_of(list_, [&](const auto& provider) { return condition(*provider); });
  }
  auto begin() const { return list_.begin(); }
  auto end() const { return list_.end(); }

  static std::string NameOf(const Provider& provider) { return engine::typeName(typeid(provider)); }

 private:
  std::vector<std::shared_ptr<Provider>> list_;
};

// "Showing interstitial for Game.SeaAds."
template <class Provider>
void LogAd(const char* text, const Provider& provider, const char* end = "") {
  QuellarLogger::Log::Info(QuellarLogger::Category::Ads,
                           [&] { return text + AdProviders<Provider>::NameOf(provider) + end; });
}

}  // namespace QuellarModules::Ads
