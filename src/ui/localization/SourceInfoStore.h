/*
 * Keeps two independent collections under the keys of source texts: information gathered from
 * where the texts are used, and descriptions set by hand. AddSourceInfo derives the key from text
 * and context and returns it, and the same key can then be used with ManualInfoStore. Removing an
 * entry from one store leaves the other untouched.
 */
#pragma once

#include <algorithm>
#include <map>
#include <string>
#include <vector>

#include "ui/localization/TranslationStore.h"

// What translators know of the source texts: where each stands and what it is about.
namespace QuellarModules::Localization {

struct SourceInfo {
  std::string Text, Context, SortingValue;
  std::vector<std::string> Sources;  // the authored objects that use the text
  std::map<std::string, std::string> Tags;
};

class SourceInfoStore final {
 public:
  // Gives the text's key. Where it is known already, sources and tags are joined.
  std::string AddSourceInfo(const SourceInfo& info) {
    std::string key = SourceInfoKeyGenerator::GenerateKey(info.Text, info.Context);
    // The info is copied in just when the key is new. For a known key the first SortingValue
    // stays, whatever the later info says.
    auto [known, added] = sourceInfosByKey_.try_emplace(key, info);
    if (added) return key;
    std::vector<std::string>& sources = known->second.Sources;
    // Sources keep the order in which they were first seen: joining B, C to A, B gives A, B, C.
    for (const std::string& source : info.Sources)
      if (std::find(sources.begin(), sources.end(), source) == sources.end()) sources.push_back(source);
    // For a tag that both have, the later value wins.
    for (const auto& [name, value] : info.Tags) known->second.Tags[name] = value;
    return key;
  }
  // Throws std::out_of_range for an unknown key, so ask HasSourceInfo first when in doubt.
  const SourceInfo& GetSourceInfo(const std::string& key) const { return sourceInfosByKey_.at(key); }
  bool HasSourceInfo(const std::string& key) const { return sourceInfosByKey_.contains(key); }
  void RemoveEntry(const std::string& key) { sourceInfosByKey_.erase(key); }
  // The keys come in ascending order, because the map is sorted by key.
  std::vector<std::string> GetAllKeys() const {
    std::vector<std::string> keys;
    for (const auto& [key, info] : sourceInfosByKey_) keys.push_back(key);
    return keys;
  }
  auto begin() const { return sourceInfosByKey_.begin(); }
  auto end() const { return sourceInfosByKey_.end(); }

 private:
  std::map<std::string, SourceInfo> sourceInfosByKey_;
};

struct ManualInfo {
  std::string Description;
};

class ManualInfoStore final {
 public:
  // Replaces an earlier info for the key as a whole.
  void SetManualInfo(const std::string& key, ManualInfo info) { manualInfosByKey_[key] = std::move(info); }
  // Null for an unknown key. The pointer stays valid until that entry is removed, even if others
  // are added.
  const ManualInfo* GetManualInfo(const std::string& key) const {
    auto found = manualInfosByKey_.find(key);
    return found == manualInfosByKey_.end() ? nullptr : &found->second;
  }
  bool HasManualInfo(const std::string& key) const { return manualInfosByKey_.contains(key); }
  void RemoveManualInfo(const std::string& key) { manualInfosByKey_.erase(key); }
  auto begin() const { return manualInfosByKey_.begin(); }
  auto end() const { return manualInfosByKey_.end(); }

 private:
  std::map<std::string, ManualInfo> manualInfosByKey_;
};

}  // namespace QuellarModules::Localization
