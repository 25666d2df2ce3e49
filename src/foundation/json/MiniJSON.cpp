#include "foundation/json/MiniJSON.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <cstdlib>
#include <cstring>

#include "engine/core/Errors.h"
#include "engine/types/JsonText.h"

namespace QuellarModules::JSON {
namespace MiniJSON {
namespace {

struct LastRead {
  std::string around;  // the text around the fault
  int errorIndex = -1;
};
thread_local LastRead lastRead;

// Text from outside must not overflow the stack of the thread that reads it.
constexpr int deepest = 256;
struct TooDeep {};

// Kinds of first characters: a space, a mark of its own, '0' for a number, a letter for a word.
constexpr std::array<char, 256> kinds = [] {
  std::array<char, 256> k{};
  for (unsigned char c : {' ', '\n', '\t', '\r'}) k[c] = ' ';
  for (unsigned char c : {'{', '}', '[', ']', ':', ',', '"', 't', 'f', 'n'}) k[c] = static_cast<char>(c);
  for (unsigned char c : {'-', '0', '1', '2', '3', '4', '5', '6', '7', '8', '9'}) k[c] = '0';
  return k;
}();

// Eight characters at a time.
const char* quoteOrEscape(const char* at, const char* end) {
  constexpr std::uint64_t ones = 0x0101010101010101, tops = 0x8080808080808080;
  auto has = [](std::uint64_t word, char c) {
    word ^= ones * static_cast<unsigned char>(c);
    return (word - ones) & ~word & tops;
  };
  for (; end - at >= 8; at += 8) {
    std::uint64_t word;
    std::memcpy(&word, at, 8);
    if (has(word, '"') | has(word, '\\')) break;
  }
  while (at < end && *at != '"' && *at != '\\') ++at;
  return at;
}

class Parser {
 public:
  explicit Parser(std::string_view text) : begin_(text.data()), at_(begin_), end_(begin_ + text.size()) {}

  int index() const { return static_cast<int>(at_ - begin_); }

  // Clears `success` only when there is no value at all at this place; a value that breaks off inside is
  // null.
  Value value(bool& success, int depth = 0) {
    if (depth > deepest) throw TooDeep{};
    const char* before = at_;
    switch (lookAhead()) {
      case '{':
        return object(depth);
      case '[':
        return array(depth);
      case '"': {
        std::string text;
        return string(text) ? Value(std::move(text)) : Value();
      }
      case '0':
        return number();
      case 't':
        at_ += 4;
        return true;
      case 'f':
        at_ += 5;
        return false;
      case 'n':
        at_ += 4;
        return {};
      default:
        at_ = before;
        success = false;
        return {};
    }
  }

 private:
  // The next token by its first character, '0' for any number, 0 for none. Consumes only the space before it.
  char lookAhead() {
    while (at_ < end_ && kinds[static_cast<unsigned char>(*at_)] == ' ') ++at_;
    if (at_ == end_) return 0;
    char kind = kinds[static_cast<unsigned char>(*at_)];
    if (kind < 'a' || kind > 'z') return kind;
    return rest().starts_with(kind == 't' ? "true" : kind == 'f' ? "false" : "null") ? kind : 0;
  }
  bool next(char c) {
    if (at_ == end_ || *at_ != c) return false;
    ++at_;
    return true;
  }
  std::string_view rest() const { return {at_, static_cast<std::size_t>(end_ - at_)}; }

  bool colon() {
    if (next(':')) return true;
    char token = lookAhead();
    if (token) at_ += token == 'f' ? 5 : token == 't' || token == 'n' ? 4 : 1;
    return token == ':';
  }

  // Neighbours are mostly alike: the next table or list of this depth is made as large as the last.
  void remember(int depth, std::size_t size) {
    sizes_[static_cast<std::size_t>(depth)] = static_cast<std::uint8_t>(std::min<std::size_t>(size, 16));
  }

  Value object(int depth) {
    ++at_;
    Table table;
    table.reserve(sizes_[static_cast<std::size_t>(depth)]);
    for (;;) {
      switch (lookAhead()) {
        case 0:
          return {};
        case ',':
          ++at_;
          continue;
        case '}':
          ++at_;
          remember(depth, table.size());
          return table;
        default:
          break;
      }
      std::string key;
      if (!string(key) || !colon()) return {};
      bool success = true;
      Value member = value(success, depth + 1);
      if (!success) return {};
      table.take(std::move(key), std::move(member));
    }
  }

  Value array(int depth) {
    ++at_;
    List list;
    list.reserve(sizes_[static_cast<std::size_t>(depth)]);
    for (;;) {
      switch (lookAhead()) {
        case 0:
          return {};
        case ',':
          ++at_;
          continue;
        case ']':
          ++at_;
          remember(depth, list.size());
          return list;
        default:
          break;
      }
      bool success = true;
      Value element = value(success, depth + 1);
      if (!success) return {};
      list.push_back(std::move(element));
    }
  }

  static bool inNumber(char c) {
    return (c >= '0' && c <= '9') || c == '.' || c == '-' || c == '+' || c == 'e' || c == 'E';
  }

  Value number() {
    const char* from = at_;
    // Most numbers are short and whole.
    std::int64_t digits = 0;
    const char* last = std::min(end_, at_ + 15);
    while (at_ < last && *at_ >= '0' && *at_ <= '9') digits = digits * 10 + (*at_++ - '0');
    if (at_ < last && !inNumber(*at_)) return static_cast<double>(digits);
    while (at_ < end_ && inNumber(*at_)) ++at_;
    std::int64_t whole = 0;
    auto [wholeEnd, wholeFault] = std::from_chars(from, at_, whole);
    if (wholeFault == std::errc() && wholeEnd == at_) {
      // A double keeps 15 digits when it is written again: longer numbers stay whole.
      if (whole > 999999999999999 || whole < -999999999999999) return whole;
      return whole == 0 && *from == '-' ? -0.0 : static_cast<double>(whole);
    }
    double n = 0;
    auto [stop, fault] = std::from_chars(from, at_, n);
    if (fault == std::errc::result_out_of_range)
      n = std::strtod(std::string(from, at_).c_str(), nullptr);  // 0 or infinity
    if (fault == std::errc::invalid_argument || stop != at_ || !std::isfinite(n))
      throw engine::FormatError(
          fmt::format("Not a number: {}", std::string_view(from, static_cast<std::size_t>(at_ - from))));
    return n;
  }

  // The first character is taken as the opening quote, whatever it is. False for a text without an end.
  bool string(std::string& to) {
    ++at_;
    for (;;) {
      const char* from = at_;
      at_ = quoteOrEscape(at_, end_);
      if (to.empty())
        to = std::string(from, at_);
      else
        to.append(from, at_);
      if (at_ == end_) return false;
      if (*at_++ == '"') return true;
      if (at_ == end_) return false;
      switch (char c = *at_++) {
        case '"':
        case '\\':
        case '/':
          to += c;
          break;
        case 'b':
          to += '\b';
          break;
        case 'f':
          to += '\f';
          break;
        case 'n':
          to += '\n';
          break;
        case 'r':
          to += '\r';
          break;
        case 't':
          to += '\t';
          break;
        case 'u': {
          std::uint32_t code = 0;
          if (!unit(code)) return false;
          if (code >= 0xD800 && code < 0xDC00 && rest().starts_with("\\u")) {
            const char* before = at_;
            at_ += 2;
            std::uint32_t low = 0;
            if (!unit(low)) return false;
            if (low >= 0xDC00 && low < 0xE000)
              code = 0x10000 + ((code - 0xD800) << 10) + (low - 0xDC00);
            else
              at_ = before;
          }
          engine::appendUtf8(to, code);
          break;
        }
        default:
          break;  // dropped with its backslash
      }
    }
  }

  bool unit(std::uint32_t& code) {
    if (end_ - at_ < 4) {
      at_ = end_;
      return false;
    }
    auto [stop, fault] = std::from_chars(at_, at_ + 4, code, 16);
    if (fault != std::errc() || stop != at_ + 4)
      throw engine::FormatError(fmt::format("Not a hexadecimal number: {}", std::string_view(at_, 4)));
    at_ += 4;
    return true;
  }

  const char *begin_, *at_, *end_;
  std::array<std::uint8_t, deepest + 1> sizes_{};
};

}  // namespace

Value jsonDecode(std::string_view text) {
  Parser parser(text);
  bool success = true;
  Value value;
  try {
    value = parser.value(success);
  } catch (const TooDeep&) {
    success = false;
  }
  lastRead.errorIndex = success ? -1 : parser.index();
  if (!success) {
    auto index = static_cast<std::size_t>(lastRead.errorIndex);
    std::size_t from = index < 5 ? 0 : index - 5;
    lastRead.around = text.substr(from, index + 16 - from);
  }
  return value;
}

std::string jsonEncode(const Value& value, bool prettyPrint, int indent) {
  return engine::writeJson(value, prettyPrint, indent);
}

bool lastDecodeSuccessful() {
  return lastRead.errorIndex == -1;
}
int getLastErrorIndex() {
  return lastRead.errorIndex;
}
std::string getLastErrorSnippet() {
  return lastDecodeSuccessful() ? std::string() : lastRead.around;
}

bool serializeObjectOrArray(const Value& value, std::string& builder) {
  if (!value.isTable() && !value.isList()) return false;
  engine::writeJson(value, builder, false, 0, 0);
  return true;
}

}  // namespace MiniJSON

Value MiniJsonExtensions::hashtableFromJson(std::string_view text) {
  Value v = MiniJSON::jsonDecode(text);
  return v.isTable() ? v : Value();
}
Value MiniJsonExtensions::arrayListFromJson(std::string_view text) {
  Value v = MiniJSON::jsonDecode(text);
  return v.isList() ? v : Value();
}

}  // namespace QuellarModules::JSON
