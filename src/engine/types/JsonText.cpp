/*
 * Reads JSON text into a Value and writes a Value as JSON text. Reader moves one cursor over the
 * text: value() looks at the next token and hands over to table(), list(), string() or number(),
 * and the first two call value() again one level deeper. readJson runs it strictly and throws with
 * file, line and column; readJsonForgiving puts null for what breaks off and reports an index. The
 * writers append to one string and emit only ASCII. Both directions replace what is no Unicode
 * character with U+FFFD.
 */
#include "engine/types/JsonText.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <utility>

#include "engine/core/Errors.h"

namespace engine {
namespace {

// Text from outside must not overflow the stack of the thread that reads it.
constexpr int deepest = 256;
// Thrown by the forgiving reader alone; readJsonForgiving turns it into an index.
struct TooDeep {};

// What follows a backslash, and what it stands for.
constexpr std::string_view escapes = "\"\\/bfnrt", escaped = "\"\\/\b\f\n\r\t";

// Kinds of first characters: a space, a mark of its own, '0' for a number, a letter for a word.
constexpr std::array<char, 256> kinds = [] {
  // Characters not named below stay 0, which next() also gives at the end of the text: no token
  // begins there.
  std::array<char, 256> k{};
  for (unsigned char c : {' ', '\n', '\t', '\r'}) k[c] = ' ';
  for (unsigned char c : {'{', '}', '[', ']', ':', ',', '"', 't', 'f', 'n'}) k[c] = static_cast<char>(c);
  for (unsigned char c : {'-', '0', '1', '2', '3', '4', '5', '6', '7', '8', '9'}) k[c] = '0';
  return k;
}();

// Eight characters at a time.
const char* quoteOrEscape(const char* at, const char* end) {
  // The XOR turns a byte equal to c into 0, and 0 - 1 borrows and sets its top bit; ~word rules
  // out bytes whose top bit was set before. The borrow can also mark the byte after a real hit, so
  // the result only tells that there is one, and the loop below finds its place.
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

// A strict reading ends at the first fault. A forgiving one takes what breaks off inside as null, needs no
// commas, and lets a key open with anything.
template <bool strict>
class Reader {
 public:
  // Holds only pointers and views: text and file must outlive the reader.
  explicit Reader(std::string_view text, std::string_view file = {})
      : begin_(text.data()), at_(begin_), end_(begin_ + text.size()), file_(file) {}

  int index() const { return static_cast<int>(at_ - begin_); }

  // Clears `found`, and reads nothing, where no value begins.
  Value value(bool& found, int depth = 0) {
    // Must come before table() and list(), which use depth as an index into sizes_: 256 still
    // passes and takes the last of its 257 places.
    if (depth > deepest) {
      if (strict) fail("nested too deeply");
      throw TooDeep{};
    }
    const char* before = at_;
    switch (next()) {
      case '{':
        return table(depth);
      case '[':
        return list(depth);
      case '"': {
        std::string text;
        // Only the forgiving reader gets false here; the strict one has thrown by then.
        return string(text) ? Value(std::move(text)) : Value();
      }
      case '0':
        return number();
      case 't':
        // next() has compared the whole word, so the jump stays inside the text.
        at_ += 4;
        return true;
      case 'f':
        at_ += 5;
        return false;
      case 'n':
        at_ += 4;
        return {};
      default:
        if (strict) failHere("not a value");
        // Steps back over the space that next() skipped, so index() gives the place where this
        // value was looked for.
        at_ = before;
        found = false;
        return {};
    }
  }
  void expectEnd() {
    next();
    if (at_ != end_) fail("text after the end of the value");
  }

 private:
  [[noreturn]] void fail(std::string_view what) const {
    if (!strict) throw FormatError(std::string(what));
    const std::string_view before(begin_, static_cast<std::size_t>(at_ - begin_));
    throw InputOutputError(fmt::format("{}:{}:{}: {}", file_, 1 + std::ranges::count(before, '\n'),
                                       before.size() - (before.rfind('\n') + 1) + 1, what));
  }

  [[noreturn]] void failHere(std::string_view what) const {
    fail(at_ == end_ ? "the text ends too early" : what);
  }

  // The next token by its first character, '0' for any number, 0 for none. Consumes only the space before it.
  char next() {
    while (at_ < end_ && kinds[static_cast<unsigned char>(*at_)] == ' ') ++at_;
    if (at_ == end_) return 0;
    char kind = kinds[static_cast<unsigned char>(*at_)];
    if (kind < 'a' || kind > 'z') return kind;
    // Compares only the beginning: of "truex" the word is taken, and the x is met as the next
    // token.
    return rest().starts_with(kind == 't' ? "true" : kind == 'f' ? "false" : "null") ? kind : 0;
  }
  std::string_view rest() const { return {at_, static_cast<std::size_t>(end_ - at_)}; }

  // What the next member or element begins with, behind its comma; `end` when there is none.
  char another(char end, bool first) {
    // The forgiving reader skips any run of commas, even before the first member. The strict one
    // wants just one between two members: in "[1,]" it steps over the comma, sees the end and
    // fails.
    char c;
    while ((c = next()) == ',' && !strict) ++at_;
    if (strict && !first && c != end) {
      if (c != ',') failHere(fmt::format("expected '{}'", end));
      ++at_;
      c = next();
      if (c == end) fail(end == '}' ? "expected a key" : "not a value");
    }
    return c;
  }
  bool colon() {
    if (at_ < end_ && *at_ == ':') {
      ++at_;
      return true;
    }
    const char c = next();
    if (strict && c != ':') failHere("expected ':'");
    // Steps over the stray token, a word as a whole and anything else by one character, so that
    // the reading goes on behind it.
    if (c) at_ += c == 'f' ? 5 : c == 't' || c == 'n' ? 4 : 1;
    return c == ':';
  }

  // Neighbours are mostly alike: the next table or list of this depth is made as large as the last.
  std::uint8_t& usualSize(int depth) { return sizes_[static_cast<std::size_t>(depth)]; }
  // The limit of 16 keeps one long list from making each later one of its depth reserve as much,
  // and fits the byte.
  static std::uint8_t sizeOf(const auto& container) {
    return static_cast<std::uint8_t>(std::min<std::size_t>(container.size(), 16));
  }

  Value table(int depth) {
    ++at_;
    Table table;
    table.reserve(usualSize(depth));
    for (char c; (c = another('}', table.empty())) != '}';) {
      if (strict && c != '"') failHere("expected a key");
      std::string key;
      // A forgiving key may open with any token, whose first character string() then drops: {1ab":
      // 2} has the key "ab". Where no token begins, the table becomes null.
      if (!c || !string(key)) return {};
      if (strict && table.has(key)) fail(fmt::format("the key \"{}\" stands twice", key));
      if (!colon()) return {};
      // A flag of its own: a missing member makes this table null, while the caller's flag stays
      // set and the caller goes on reading.
      bool found = true;
      Value member = value(found, depth + 1);
      if (!found) return {};
      table.take(std::move(key), std::move(member));
    }
    ++at_;
    usualSize(depth) = sizeOf(table);
    return table;
  }

  Value list(int depth) {
    ++at_;
    List list;
    list.reserve(usualSize(depth));
    while (another(']', list.empty()) != ']') {
      bool found = true;
      Value element = value(found, depth + 1);
      if (!found) return {};
      list.push_back(std::move(element));
    }
    ++at_;
    usualSize(depth) = sizeOf(list);
    return list;
  }

  static bool inNumber(char c) {
    return (c >= '0' && c <= '9') || c == '.' || c == '-' || c == '+' || c == 'e' || c == 'E';
  }

  Value number() {
    const char* from = at_;
    // Most numbers are short and whole.
    std::int64_t digits = 0;
    // At most 15 digits, which neither overflow the integer nor lose anything as a double. "42,"
    // ends here as 42; a sign, point or exponent, or the end of the text, leads on to the general
    // way below.
    const char* last = std::min(end_, at_ + 15);
    while (at_ < last && *at_ >= '0' && *at_ <= '9') digits = digits * 10 + (*at_++ - '0');
    if (at_ < last && !inNumber(*at_)) return static_cast<double>(digits);
    while (at_ < end_ && inNumber(*at_)) ++at_;
    std::int64_t whole = 0;
    // Fails for a point or exponent, and for whole numbers beyond 64 bits, which then become
    // doubles: 1234567890123456 stays an integer, 99999999999999999999 turns into 1E+20.
    auto [wholeEnd, wholeFault] = std::from_chars(from, at_, whole);
    if (wholeFault == std::errc() && wholeEnd == at_) {
      // A double keeps 15 digits when it is written again: longer numbers stay whole.
      if (whole > 999999999999999 || whole < -999999999999999) return whole;
      // The integer 0 has lost its sign, so "-0" gets it back here.
      return whole == 0 && *from == '-' ? -0.0 : static_cast<double>(whole);
    }
    double n = 0;
    auto [stop, fault] = std::from_chars(from, at_, n);
    if (fault == std::errc::result_out_of_range)
      n = std::strtod(std::string(from, at_).c_str(), nullptr);  // 0 or infinity
    // 1e400 has become infinity and is refused, while 1e-400 passes as 0. The stop also catches
    // runs such as "1-2", which inNumber gathers as one.
    if (fault == std::errc::invalid_argument || stop != at_ || !std::isfinite(n)) {
      const std::string_view text(from, static_cast<std::size_t>(at_ - from));
      // Back to the start, so that the strict message points at the number and not behind it.
      at_ = from;
      fail(fmt::format("{} is no number", text));
    }
    return n;
  }

  // The first character is taken as the opening quote, whatever it is. False for a text without an end.
  bool string(std::string& to) {
    ++at_;
    for (;;) {
      const char* from = at_;
      at_ = quoteOrEscape(at_, end_);
      // The run up to the next quote or backslash is copied in one piece; most of the loop's work
      // is for escapes.
      if (to.empty())
        to = std::string(from, at_);
      else
        to.append(from, at_);
      if (at_ == end_) return endless();
      if (*at_++ == '"') return true;
      if (at_ == end_) return endless();
      const char c = *at_++;
      if (c == 'u') {
        if (!escapedCharacter(to)) return false;
      } else if (std::size_t i = escapes.find(c); i != escapes.npos) {
        to += escaped[i];
      } else if (strict) {
        fail("an unknown escape");
      }  // else dropped with its backslash
    }
  }

  bool endless() const {
    if (strict) fail("a text without an end");
    return false;
  }

  bool escapedCharacter(std::string& to) {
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
    appendUtf8(to, code);
    return true;
  }

  bool unit(std::uint32_t& code) {
    const std::string_view digits = rest().substr(0, 4);
    auto [stop, fault] = std::from_chars(at_, at_ + digits.size(), code, 16);
    // The text breaks off inside the escape. Four characters that aren't all hexadecimal throw in
    // a forgiving reading too.
    if (digits.size() < 4 && !strict) {
      at_ = end_;
      return false;
    }
    if (fault != std::errc() || stop != at_ + 4) fail(fmt::format("\\u{} is no character", digits));
    at_ += 4;
    return true;
  }

  const char *begin_, *at_, *end_;
  std::string_view file_;
  std::array<std::uint8_t, deepest + 1> sizes_{};
};

}  // namespace

Value readJson(std::string_view text, std::string_view file) {
  // The UTF-8 byte order mark is no part of the value; columns in messages count without it.
  if (text.starts_with("\xEF\xBB\xBF")) text.remove_prefix(3);
  Reader<true> reader(text, file);
  bool found = true;
  Value value = reader.value(found);
  reader.expectEnd();
  return value;
}

// `fault` becomes -1 when a value was found, even if parts of it turned to null, and otherwise the
// index where reading stopped. What follows the value isn't looked at: "12 x" gives 12 and -1. A
// malformed number still throws a FormatError.
Value readJsonForgiving(std::string_view text, int& fault) {
  Reader<false> reader(text);
  bool found = true;
  Value value;
  try {
    value = reader.value(found);
  } catch (const TooDeep&) {
    found = false;
  }
  fault = found ? -1 : reader.index();
  return value;
}

void appendUtf8(std::string& text, std::uint32_t code) {
  if (code > 0x10FFFF || (code >= 0xD800 && code < 0xE000)) code = 0xFFFD;
  if (code < 0x80) {
    text += static_cast<char>(code);
  } else if (code < 0x800) {
    text += static_cast<char>(0xC0 | code >> 6);
    text += static_cast<char>(0x80 | (code & 63));
  } else if (code < 0x10000) {
    // U+20AC becomes E2 82 AC: its upper 4 bits, then twice 6 bits.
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

// Fifteen digits write 0.1 as 0.1, but a double that needs more comes back slightly different. The
// digest of the store is taken over this text, so another number format would make stores already
// written look changed.
void writeNumber(double n, std::string& to) {
  if (!std::isfinite(n)) n = 0;  // no reader takes anything else back
  char digits[40];
  auto end = std::to_chars(digits, digits + sizeof digits, n, std::chars_format::general, 15).ptr;
  for (char* c = digits; c != end; ++c) to += *c == 'e' ? 'E' : *c;
}

// Takes at most 16 bits; writeText splits larger codes first.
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
    // Quote and backslash were handled above, so this finds only the control characters with a
    // short escape.
    if (std::size_t known = escaped.find(text[i]); known != escaped.npos) {
      to += {'\\', escapes[known]};
      ++i;
      continue;
    }
    // Moves i on by at least one byte even for broken input, so the loop ends.
    std::uint32_t code = takeUtf8(text, i);
    if (code >= 0x10000) {
      // The reverse of escapedCharacter: 0x1F600 less 0x10000 is 0xF600, whose upper bits 0x3D
      // give d83d and whose lower ten, 0x200, give de00.
      writeEscaped(0xD800 + ((code - 0x10000) >> 10), to);
      writeEscaped(0xDC00 + ((code - 0x10000) & 1023), to);
    } else {
      writeEscaped(code, to);
    }
  }
  to += '"';
}

}  // namespace

// `at` must lie inside the text, and moves behind what was taken.
std::uint32_t takeUtf8(std::string_view text, std::size_t& at) {
  auto c = static_cast<unsigned char>(text[at++]);
  if (c < 0x80) return c;
  int more = c >= 0xF0 && c < 0xF5 ? 3 : c >= 0xE0 && c < 0xF0 ? 2 : c >= 0xC2 && c < 0xE0 ? 1 : 0;
  if (!more) return 0xFFFD;
  // Keeps the payload of the first byte: 5, 4 or 3 bits for one, two or three bytes more.
  std::uint32_t code = c & (0x3F >> more);
  for (int i = 0; i < more; ++i) {
    // The byte that doesn't fit isn't taken: E2 41 gives U+FFFD, and then the A on its own.
    if (at >= text.size() || (static_cast<unsigned char>(text[at]) & 0xC0) != 0x80) return 0xFFFD;
    code = code << 6 | (static_cast<unsigned char>(text[at++]) & 0x3F);
  }
  static constexpr std::uint32_t least[] = {0, 0x80, 0x800, 0x10000};
  // Refuses longer forms than needed: E0 80 80 decodes to 0, below the 0x800 that three bytes must
  // reach.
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
      // Storage saves with an indent of 1, and its cutEntries finds the entries of a damaged store
      // by this layout: a line break, one space and a quote. Members of inner tables stand deeper
      // and don't match.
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
    // An empty list stays "[]" on one line.
    if (!first) line(level);
    to += ']';
  }
}

std::string writeJson(const Value& value, bool pretty, int indent) {
  std::string text;
  writeJson(value, text, pretty, indent, 0);
  return text;
}

}  // namespace engine
