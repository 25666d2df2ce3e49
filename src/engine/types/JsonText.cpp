#include "engine/types/JsonText.h"

#include <fmt/format.h>

#include <algorithm>
#include <charconv>
#include <cmath>
#include <utility>

#include "engine/core/Errors.h"

namespace engine {
namespace {

constexpr int deepest = 256;

class Reader {
 public:
  Reader(std::string_view text, std::string_view file) : text_(text), file_(file) {}

  Value document() {
    if (text_.starts_with("\xEF\xBB\xBF")) at_ = 3;
    Value v = value(0);
    space();
    if (at_ < text_.size()) fail("text after the end of the value");
    return v;
  }

 private:
  [[noreturn]] void fail(std::string_view what) {
    std::size_t end = std::min(at_, text_.size());
    std::size_t line = 1 + std::count(text_.begin(), text_.begin() + end, '\n');
    std::size_t start = text_.substr(0, end).rfind('\n');
    throw InputOutputError(
        fmt::format("{}:{}:{}: {}", file_, line, start == text_.npos ? end + 1 : end - start, what));
  }

  void space() {
    while (at_ < text_.size() &&
           (text_[at_] == ' ' || text_[at_] == '\n' || text_[at_] == '\t' || text_[at_] == '\r'))
      ++at_;
  }
  char peek() {
    space();
    if (at_ >= text_.size()) fail("the text ends too early");
    return text_[at_];
  }
  bool take(char c) {
    if (peek() != c) return false;
    ++at_;
    return true;
  }
  void expect(char c) {
    if (!take(c)) fail(fmt::format("expected '{}'", c));
  }
  bool word(std::string_view w) {
    if (text_.substr(at_, w.size()) != w) return false;
    at_ += w.size();
    return true;
  }

  Value value(int depth) {
    if (depth > deepest) fail("nested too deeply");
    switch (peek()) {
      case '{': {
        ++at_;
        Table table;
        if (take('}')) return table;
        do {
          if (peek() != '"') fail("expected a key");
          std::string key = text();
          if (table.has(key)) fail(fmt::format("the key \"{}\" stands twice", key));
          expect(':');
          table.take(std::move(key), value(depth + 1));
        } while (take(','));
        expect('}');
        return table;
      }
      case '[': {
        ++at_;
        List list;
        if (take(']')) return list;
        do list.push_back(value(depth + 1));
        while (take(','));
        expect(']');
        return list;
      }
      case '"':
        return text();
      case 't':
        if (word("true")) return true;
        break;
      case 'f':
        if (word("false")) return false;
        break;
      case 'n':
        if (word("null")) return {};
        break;
      default:
        return number();
    }
    fail("not a value");
  }

  Value number() {
    std::size_t end = std::min(text_.find_first_not_of("+-.0123456789eE", at_), text_.size());
    const char *from = text_.data() + at_, *to = text_.data() + end;
    std::int64_t whole = 0;
    if (auto [stop, fault] = std::from_chars(from, to, whole);
        fault == std::errc() && stop == to && from != to) {
      at_ = end;
      if (whole > 1ll << 53 || whole < -(1ll << 53)) return whole;
      return whole == 0 && *from == '-' ? -0.0 : static_cast<double>(whole);
    }
    double n = 0;
    auto [stop, fault] = std::from_chars(from, to, n);
    if (fault != std::errc() || stop != to || from == to || !std::isfinite(n)) fail("not a value");
    at_ = end;
    return n;
  }

  std::uint32_t hex4() {
    std::uint32_t n = 0;
    const char* from = text_.data() + std::min(at_, text_.size());
    const char* to = text_.data() + std::min(at_ + 4, text_.size());
    auto [stop, fault] = std::from_chars(from, to, n, 16);
    if (fault != std::errc() || stop != to || to - from != 4) fail("a broken \\u escape");
    at_ += 4;
    return n;
  }

  std::string text() {
    ++at_;
    std::string result;
    for (;;) {
      std::size_t end = text_.find_first_of("\"\\", at_);
      if (end == text_.npos) {
        at_ = text_.size();
        fail("a text without an end");
      }
      result.append(text_, at_, end - at_);
      at_ = end + 1;
      if (text_[end] == '"') return result;
      if (at_ >= text_.size()) fail("a text without an end");
      switch (char c = text_[at_++]) {
        case 'b':
          result += '\b';
          break;
        case 'f':
          result += '\f';
          break;
        case 'n':
          result += '\n';
          break;
        case 'r':
          result += '\r';
          break;
        case 't':
          result += '\t';
          break;
        case '"':
        case '\\':
        case '/':
          result += c;
          break;
        case 'u': {
          std::uint32_t code = hex4();
          if (code >= 0xD800 && code < 0xDC00 && text_.substr(at_, 2) == "\\u") {
            std::size_t before = at_;
            at_ += 2;
            std::uint32_t low = hex4();
            if (low >= 0xDC00 && low < 0xE000)
              code = 0x10000 + ((code - 0xD800) << 10) + (low - 0xDC00);
            else
              at_ = before;
          }
          appendUtf8(result, code);
          break;
        }
        default:
          fail("an unknown escape");
      }
    }
  }

  std::string_view text_, file_;
  std::size_t at_ = 0;
};

}  // namespace

void appendUtf8(std::string& text, std::uint32_t code) {
  if (code > 0x10FFFF || (code >= 0xD800 && code < 0xE000)) code = 0xFFFD;
  if (code < 0x80) {
    text += static_cast<char>(code);
  } else if (code < 0x800) {
    text += static_cast<char>(0xC0 | code >> 6);
    text += static_cast<char>(0x80 | (code & 63));
  } else if (code < 0x10000) {
    text += static_cast<char>(0xE0 | code >> 12);
    text += static_cast<char>(0x80 | (code >> 6 & 63));
    text += static_cast<char>(0x80 | (code & 63));
  } else {
    text += static_cast<char>(0xF0 | code >> 18);
    text += static_cast<char>(0x80 | (code >> 12 & 63));
    text += static_cast<char>(0x80 | (code >> 6 & 63));
    text += static_cast<char>(0x80 | (code & 63));
  }
}

namespace {

void writeNumber(double n, std::string& to) {
  if (!std::isfinite(n)) n = 0;  // no reader takes anything else back
  char digits[40];
  auto end = std::to_chars(digits, digits + sizeof digits, n, std::chars_format::general, 15).ptr;
  for (char* c = digits; c != end; ++c) to += *c == 'e' ? 'E' : *c;
}

void writeEscaped(std::uint32_t unit, std::string& to) {
  static constexpr char hex[] = "0123456789abcdef";
  to += "\\u";
  for (int shift = 12; shift >= 0; shift -= 4) to += hex[unit >> shift & 15];
}

void writeText(std::string_view text, std::string& to) {
  to += '"';
  for (std::size_t i = 0; i < text.size();) {
    auto c = static_cast<unsigned char>(text[i]);
    if (c >= 0x20 && c < 0x7F) {
      if (c == '"' || c == '\\') to += '\\';
      to += text[i++];
      continue;
    }
    if (c < 0x80) {
      ++i;
      switch (c) {
        case '\b':
          to += "\\b";
          break;
        case '\t':
          to += "\\t";
          break;
        case '\n':
          to += "\\n";
          break;
        case '\f':
          to += "\\f";
          break;
        case '\r':
          to += "\\r";
          break;
        default:
          writeEscaped(c, to);
      }
      continue;
    }
    std::uint32_t code = takeUtf8(text, i);
    if (code >= 0x10000) {
      writeEscaped(0xD800 + ((code - 0x10000) >> 10), to);
      writeEscaped(0xDC00 + ((code - 0x10000) & 1023), to);
    } else {
      writeEscaped(code, to);
    }
  }
  to += '"';
}

}  // namespace

std::uint32_t takeUtf8(std::string_view text, std::size_t& at) {
  auto c = static_cast<unsigned char>(text[at++]);
  if (c < 0x80) return c;
  int more = c >= 0xF0 && c < 0xF5 ? 3 : c >= 0xE0 && c < 0xF0 ? 2 : c >= 0xC2 && c < 0xE0 ? 1 : 0;
  if (!more) return 0xFFFD;
  std::uint32_t code = c & (0x3F >> more);
  for (int i = 0; i < more; ++i) {
    if (at >= text.size() || (static_cast<unsigned char>(text[at]) & 0xC0) != 0x80) return 0xFFFD;
    code = code << 6 | (static_cast<unsigned char>(text[at++]) & 0x3F);
  }
  static constexpr std::uint32_t least[] = {0, 0x80, 0x800, 0x10000};
  return code < least[more] || code > 0x10FFFF || (code >= 0xD800 && code < 0xE000) ? 0xFFFD : code;
}

void writeJson(const Value& value, std::string& to, bool pretty, int indent, int level) {
  auto line = [&](int at) {
    if (pretty) {
      to += '\n';
      to.append(static_cast<std::size_t>(at * indent), ' ');
    }
  };
  if (value.isNull()) {
    to += "null";
  } else if (const bool* b = value.asBool()) {
    to += *b ? "true" : "false";
  } else if (const std::int64_t* i = value.asInteger()) {
    to += std::to_string(*i);
  } else if (const double* d = value.asDouble()) {
    writeNumber(*d, to);
  } else if (const std::string* text = value.asText()) {
    writeText(*text, to);
  } else if (const Table* table = value.asTable()) {
    to += '{';
    bool first = true;
    for (const auto& [key, member] : *table) {
      if (!std::exchange(first, false)) to += ',';
      line(level + 1);
      writeText(key, to);
      to += pretty ? ": " : ":";
      writeJson(member, to, pretty, indent, level + 1);
    }
    line(level);
    to += '}';
  } else if (const List* list = value.asList()) {
    to += '[';
    bool first = true;
    for (const Value& element : *list) {
      if (!std::exchange(first, false)) to += ',';
      line(level + 1);
      writeJson(element, to, pretty, indent, level + 1);
    }
    if (!first) line(level);
    to += ']';
  }
}

std::string writeJson(const Value& value, bool pretty, int indent) {
  std::string text;
  writeJson(value, text, pretty, indent, 0);
  return text;
}

Value readJson(std::string_view text, std::string_view file) {
  return Reader(text, file).document();
}

}  // namespace engine
