#pragma once

#include <optional>
#include <string>
#include <string_view>

// Credentials lie on the device unreadable: encrypted under a random key that stands in a file of its own,
// outside the store, which only the player's account may read.
namespace engine::storage {

std::string protect(std::string_view text);
// None: made with another key, or changed since. A text that was never protected is given as it is.
std::optional<std::string> unprotect(std::string_view text);

}  // namespace engine::storage

namespace engine {

// A field of a record that is kept so.
struct ProtectedText {
  ProtectedText() = default;
  ProtectedText(std::string plain) : text(std::move(plain)) {}
  operator const std::string&() const { return text; }
  bool empty() const { return text.empty(); }
  friend bool operator==(const ProtectedText&, const ProtectedText&) = default;

  std::string text;
  bool lost = false;  // there was one, and it can't be read any more
};
class Value;
Value toValue(const ProtectedText& text);
bool fromValue(const Value& from, ProtectedText& to);

}  // namespace engine
