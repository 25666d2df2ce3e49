/*
 * Derives a validity check, a hash and a file name from an id and its tags.
 */
#include "bundles/AssetIdentifier.h"

#include <fmt/ranges.h>

#include <algorithm>

#include "engine/canvas/Font.h"
#include "engine/storage/Codecs.h"

namespace QuellarModules::AutomaticAssetBundles::RunTime {
namespace {

std::string FilenameFriendly(const std::string& text) {
  std::u16string units = engine::codecs::toUtf16(text);
  for (char16_t& unit : units)
    if (!engine::isWordCharacter(unit)) unit = u'_';
  return engine::codecs::toUtf8(units);
}

}  // namespace

bool AssetIdentifier::IsValid() const {
  // No tags at all is valid, but an empty tag among them isn't.
  return !id_.empty() && std::ranges::none_of(tags_, &std::string::empty);
}

std::int32_t AssetIdentifier::GetHashCode() const {
  std::int32_t hash = engine::codecs::textHash(id_);
  // XOR ignores order, so the tags {a, b} and {b, a} hash alike; a tag given twice cancels itself
  // out.
  for (const std::string& tag : tags_) hash ^= engine::codecs::textHash(tag);
  return hash;
}

std::string AssetIdentifier::GetFilenameId() const {
  std::vector<std::string> tags;
  for (const std::string& tag : tags_) tags.push_back(FilenameFriendly(tag));
  // Sorted after the replacement, so {b, a} and {a, b} both end in "-a-b".
  std::ranges::sort(tags);
  return FilenameFriendly(id_) + (tags.empty() ? "" : fmt::format("-{}", fmt::join(tags, "-")));
}

}  // namespace QuellarModules::AutomaticAssetBundles::RunTime
