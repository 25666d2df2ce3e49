#include "foundation/json/MiniJSON.h"

#include <fmt/format.h>

#include <charconv>
#include <cmath>
#include <cstdlib>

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
    while (at_ < end_ && (*at_ == ' ' || *at_ == '\n' || *at_ == '\t' || *at_ == '\r')) ++at_;
    if (at_ == end_) return 0;
    switch (char c = *at_) {
      case '{':
      case '}':
      case '[':
      case ']':
      case ':':
      case ',':
      case '"':
        return c;
      case '-':
      case '0':
      case '1':
      case '2':
      case '3':
      case '4':
      case '5':
      case '6':
      case '7':
      case '8':
      case '9':
        return '0';
      case 't':
        return rest().starts_with("true") ? c : 0;
      case 'f':
        return rest().starts_with("false") ? c : 0;
      case 'n':
        return rest().starts_with("null") ? c : 0;
      default:
        return 0;
    }
  }
  std::string_view rest() const { return {at_, static_cast<std::size_t>(end_ - at_)}; }

  bool colon() {
    char token = lookAhead();
    if (token) at_ += token == 'f' ? 5 : token == 't' || token == 'n' ? 4 : 1;
    return token == ':';
  }

  Value object(int depth) {
    ++at_;
    auto table = std::make_shared<Table>();
    for (;;) {
      switch (lookAhead()) {
        case 0:
          return {};
        case ',':
          ++at_;
          continue;
        case '}':
          ++at_;
          return table;
        default:
          break;
      }
      std::string key;
      if (!string(key) || !colon()) return {};
      bool success = true;
      Value member = value(success, depth + 1);
      if (!success) return {};
      table->take(std::move(key), std::move(member));
    }
  }

  Value array(int depth) {
    ++at_;
    auto list = std::make_shared<List>();
    for (;;) {
      switch (lookAhead()) {
        case 0:
          return {};
        case ',':
          ++at_;
          continue;
        case ']':
          ++at_;
          return list;
        default:
          break;
      }
      bool success = true;
      Value element = value(success, depth + 1);
      if (!success) return {};
      list->push_back(std::move(element));
    }
  }

  Value number() {
    const char* from = at_;
    while (at_ < end_ && ((*at_ >= '0' && *at_ <= '9') || *at_ == '.' || *at_ == '-' || *at_ == '+' ||
                          *at_ == 'e' || *at_ == 'E'))
      ++at_;
    std::int64_t whole = 0;
    auto [wholeEnd, wholeFault] = std::from_chars(from, at_, whole);
    if (wholeFault == std::errc() && wholeEnd == at_) {
      // A double keeps 15 digits when it is written again: longer numbers stay whole.
      if (whole > 999999999999999 || whole < -999999999999999) return whole;
      return static_cast<double>(whole);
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
      while (at_ < end_ && *at_ != '"' && *at_ != '\\') ++at_;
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
    if (end_ - at_ < 4) return at_ = end_, false;
    auto [stop, fault] = std::from_chars(at_, at_ + 4, code, 16);
    if (fault != std::errc() || stop != at_ + 4)
      throw engine::FormatError(fmt::format("Not a hexadecimal number: {}", std::string_view(at_, 4)));
    at_ += 4;
    return true;
  }

  const char *begin_, *at_, *end_;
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
