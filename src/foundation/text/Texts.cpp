/*
 * Converts and checks texts: scene and asset paths, URLs, numbers, Base64 and joined lists. The
 * functions keep no state between calls, and several build on two local helpers, trimmed and
 * split, whose results are views into the text they were given. Bad input is answered in two ways:
 * text that is no number or no Base64 gives none, while a broken structure, such as a repeated
 * key, throws an ArgumentError.
 */
#include "foundation/text/Texts.h"

#include <fmt/format.h>

#include <algorithm>
#include <charconv>

#include "engine/core/Environment.h"
#include "engine/core/Errors.h"
#include "engine/device/Facts.h"
#include "engine/scene/Object.h"
#include "engine/storage/Codecs.h"

namespace {

constexpr std::string_view spaces = " \t\r\n\v\f";

std::string_view trimmed(std::string_view text, std::string_view characters = spaces) {
  std::size_t from = text.find_first_not_of(characters);
  return from == text.npos ? std::string_view()
                           : text.substr(from, text.find_last_not_of(characters) - from + 1);
}

// Gives one piece more than there are separators, empty ones included: "a;;b" becomes a, an empty
// piece and b, and an empty text becomes one empty piece.
std::vector<std::string_view> split(std::string_view text, char separator) {
  std::vector<std::string_view> pieces;
  for (std::size_t end; (end = text.find(separator)) != text.npos; text.remove_prefix(end + 1))
    pieces.push_back(text.substr(0, end));
  pieces.push_back(text);
  return pieces;
}

}  // namespace

std::string GameObjectExtensions::GetHierarchyPath(const engine::Object& object) {
  return '"' + object.path() + '"';
}

std::string GameObjectHierarchy::GetPathFromComponent(const engine::Component& component) {
  return component.object()->path();
}

std::string AssetPathUtility::AssetPathToResourcePath(std::string_view assetPath) {
  constexpr std::string_view folder = "Resources/";
  if (std::size_t at = assetPath.find(folder); at != assetPath.npos)
    assetPath.remove_prefix(at + folder.size());
  return std::string(assetPath.substr(0, assetPath.rfind('.')));
}

std::string AssetPathUtility::AssetPathToUniqueIdentifier(std::string_view assetPath) {
  std::size_t end = assetPath.rfind('.');
  if (end == assetPath.npos) throw engine::ArgumentError(fmt::format("{} has no ending", assetPath));
  std::string identifier(assetPath.substr(0, end));
  for (char& c : identifier)
    if (c == '/' || c == '\\' || c == ':') c = '_';
  return identifier;
}

void URLHelper::OpenURL(const std::string& url) {
  engine::device::facts().openUrl(url);
}

std::string URLHelper::UrlDecode(std::string_view s) {
  std::string text;
  for (std::size_t i = 0; i < s.size(); ++i) {
    const char* digits = s.data() + i + 1;
    unsigned char byte = 0;
    // Both digits must be there and be hexadecimal; otherwise the percent sign stays as written,
    // so "%41" gives A but "%4G" is kept.
    if (s[i] == '%' && i + 2 < s.size() && std::from_chars(digits, digits + 2, byte, 16).ptr == digits + 2) {
      text += static_cast<char>(byte);
      i += 2;
    } else
      text += s[i] == '+' ? ' ' : s[i];
  }
  return text;
}

engine::Table URLHelper::ParseQueryParams(std::string_view s) {
  if (std::size_t at = s.find('?'); at != s.npos) s.remove_prefix(at + 1);
  engine::Table parameters;
  // Split before decoding, so an encoded & or = inside a key or value separates nothing.
  for (std::string_view piece : split(s, '&')) {
    // Without an equals sign the whole piece is the key and the value is empty; the two min calls
    // keep the offsets within the piece.
    std::size_t equals = std::min(piece.find('='), piece.size());
    std::string key = UrlDecode(piece.substr(0, equals));
    if (parameters.has(key))
      throw engine::ArgumentError(fmt::format("The parameter \"{}\" stands twice", key));
    parameters.set(key, UrlDecode(piece.substr(std::min(equals + 1, piece.size()))));
  }
  return parameters;
}

std::string StringUtils::StripEmojis(std::string_view input) {
  std::u16string units = engine::codecs::toUtf16(input);
  // UTF-16 writes a character beyond the basic plane as two units from this range, so both halves
  // go together; emojis within the plane, such as U+2764, stay.
  std::erase_if(units, [](char16_t unit) { return unit >= 0xD800 && unit <= 0xDFFF; });
  return engine::codecs::toUtf8(units);
}

std::optional<std::int32_t> StringExtensions::ParseInt32(std::string_view s) {
  s = trimmed(s);
  // from_chars takes no plus sign, so one is removed; "+-5" keeps it and fails instead of being
  // read as -5.
  if (s.starts_with('+') && !s.starts_with("+-")) s.remove_prefix(1);
  std::int32_t number = 0;
  auto [end, fault] = std::from_chars(s.data(), s.data() + s.size(), number);
  // The end check turns away "12a", the fault check an empty text or 2147483648.
  if (fault != std::errc() || end != s.data() + s.size()) return {};
  return number;
}

std::string StringExtensions::ToUpper(std::string text) {
  std::transform(text.begin(), text.end(), text.begin(), ::toupper);
  return text;
}

bool StringExtensions::IsBase64String(std::string_view s) {
  s = trimmed(s);
  if (s.size() % 4 != 0) return false;
  std::size_t padding = 0;
  while (padding < 3 && s.ends_with('=')) {
    s.remove_suffix(1);
    ++padding;
  }
  return std::all_of(s.begin(), s.end(), [](char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '+' || c == '/';
  });
}

std::optional<std::map<std::string, std::string>> StringExtensions::Base64StringToDictionary(
    const std::string& data) {
  auto decoded = IsBase64String(data) ? engine::codecs::fromBase64(trimmed(data)) : std::nullopt;
  if (!decoded) {
    engine::logError(
        fmt::format("StringExtensions::Base64StringToDictionary - Failed to Convert String. It looks like "
                    "the string is not Base64 format. Length {}",
                    data.size()));
    return std::nullopt;
  }
  // Blanks, quotes and braces go everywhere, within values as well: {"a"="1"; "b"="2"} becomes
  // a=1;b=2.
  std::erase_if(*decoded,
                [](char c) { return c == '{' || c == '}' || c == '"' || spaces.find(c) != spaces.npos; });
  std::map<std::string, std::string> pairs;
  for (std::string_view piece : split(*decoded, ';')) {
    if (piece.empty()) continue;
    std::size_t equals = piece.find('=');
    // The first equals sign divides, so "a=b=c" gives a the value b=c.
    if (equals == piece.npos || !pairs.emplace(piece.substr(0, equals), piece.substr(equals + 1)).second)
      throw engine::ArgumentError(fmt::format("\"{}\" is no pair of a new key and a value", piece));
  }
  return pairs;
}

std::string StringExtensions::ToConcatenatedString(const std::vector<std::string>& parameters,
                                                   std::size_t maxLength) {
  std::string text = fmt::format("{}", fmt::join(parameters, ","));
  // 0 means no limit.
  if (maxLength == 0 || maxLength >= text.size()) return text;
  // maxLength is unsigned, so below 4 the subtraction would wrap around to a huge length.
  if (maxLength < 4) throw engine::ArgumentError("No text fits before the dots");
  return text.substr(0, maxLength - 4) + "...";
}
