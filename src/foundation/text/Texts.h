#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/types/Value.h"

namespace engine {
class Component;
class Object;
}  // namespace engine

namespace GameObjectExtensions {
std::string GetHierarchyPath(const engine::Object& object);  // names from the root, within double quotes
}
namespace GameObjectHierarchy {
std::string GetPathFromComponent(const engine::Component& component);  // the same without the quotes
}

// Paths of authored assets, as editors write them: "Assets/Resources/Shop/Icons.asset".
namespace AssetPathUtility {
std::string AssetPathToResourcePath(std::string_view assetPath);  // "Shop/Icons"
std::string AssetPathToUniqueIdentifier(std::string_view assetPath);
}  // namespace AssetPathUtility

namespace URLHelper {

void OpenURL(const std::string& url);
std::string UrlDecode(std::string_view s);
// In their order; a key that stands twice is an ArgumentError.
engine::Table ParseQueryParams(std::string_view s);

}  // namespace URLHelper

namespace StringUtils {
std::string StripEmojis(std::string_view input);  // and all else beyond the basic plane
}

namespace StringExtensions {

// A decimal number with blanks around it, perhaps; none for anything else and for what is too large.
std::optional<std::int32_t> ParseInt32(std::string_view s);
std::string ToUpper(std::string text);  // of the letters a to z
bool IsBase64String(std::string_view s);
// Of "key=value;key=value"; none, and a log line, for anything but Base64.
std::optional<std::map<std::string, std::string>> Base64StringToDictionary(const std::string& data);
// Joined by commas; what is longer than `maxLength` ends with dots.
std::string ToConcatenatedString(const std::vector<std::string>& parameters, std::size_t maxLength = 0);

}  // namespace StringExtensions

// How two numbers lie to each other: below 0 where the first comes first.
namespace SortUtils {
inline std::int32_t AscendingSort(std::int32_t a, std::int32_t b) {
  return a - b;
}
inline std::int32_t DescendingSort(std::int32_t a, std::int32_t b) {
  return b - a;
}
}  // namespace SortUtils
