#include "engine/types/JsonText.h"

#include <fmt/format.h>

#include <algorithm>
#include <charconv>
#include <cmath>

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
    while (at_ < text_.size() && (text_[at_] == ' ' || text_[at_] == '\n' || text_[at_] == '\t' || text_[at_] == '\r'))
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
        auto table = std::make_shared<Table>();
        if (take('}')) return table;
        do {
          if (peek() != '"') fail("expected a key");
          std::string key = text();
          if (table->has(key)) fail(fmt::format("the key \"{}\" stands twice", key));
          expect(':');
          table->set(std::move(key), value(depth + 1));
        } while (take(','));
        expect('}');
        return table;
      }
      case '[': {
        ++at_;
        auto list = std::make_shared<List>();
        if (take(']')) return list;
        do list->push_back(value(depth + 1));
        while (take(','));
        expect(']');
        return list;
      }
      case '"': return text();
      case 't':
        if (word("true")) return true;
        break;
      case 'f':
        if (word("false")) return false;
        break;
      case 'n':
        if (word("null")) return {};
        break;
      default: return number();
    }
    fail("not a value");
  }

  Value number() {
    std::size_t end = std::min(text_.find_first_not_of("+-.0123456789eE", at_), text_.size());
    const char *from = text_.data() + at_, *to = text_.data() + end;
    std::int64_t whole = 0;
    if (auto [stop, fault] = std::from_chars(from, to, whole); fault == std::errc() && stop == to && from != to) {
      at_ = end;
      if (std::abs(whole) > 1ll << 53) return whole;
      return static_cast<double>(whole);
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
      if (end == text_.npos) at_ = text_.size(), fail("a text without an end");
      result.append(text_, at_, end - at_);
      at_ = end + 1;
      if (text_[end] == '"') return result;
      if (at_ >= text_.size()) fail("a text without an end");
      switch (char c = text_[at_++]) {
        case 'b': result += '\b'; break;
        case 'f': result += '\f'; break;
        case 'n': result += '\n'; break;
        case 'r': result += '\r'; break;
        case 't': result += '\t'; break;
        case '"': case '\\': case '/': result += c; break;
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
        default: fail("an unknown escape");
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

Value readJson(std::string_view text, std::string_view file) { return Reader(text, file).document(); }

}  // namespace engine
