/*
 * Inserts carriage returns into Chinese and Japanese text as places where a line may break. The
 * text becomes UTF-16, is walked once while a counter tracks the distance from the last break, and
 * goes back to UTF-8. The character sets below veto a break by what stands before or after it;
 * only membership counts, so their order has no meaning. The two constructors differ only in the
 * sets they pass.
 */
#include "ui/localization/LanguageFormatters.h"

#include "engine/storage/Codecs.h"

namespace QuellarModules::Localization {
namespace {

// clang-format off
constexpr std::u16string_view chineseForbiddenLineStartChars =
    u"!%),.:;?]}\u00A2\u00B0\u00B7\u2019'\"\"\u2020\u2021\u203A\u2103\u2236\u3001\u3002\u3003\u3006"
    u"\u3015\u3017\u301E\uFE5A\uFE5C\uFF01\uFF02\uFF05\uFF07\uFF09\uFF0C\uFF0E\uFF1A\uFF1B\uFF1F\uFF01"
    u"\uFF3D\uFF5D\uFF5E";
constexpr std::u16string_view chineseForbiddenLineEndChars =
    u"$(\u00A3\u00A5\u00B7\u2018\"\u3008\u300A\u300C\u300E\u3010\u3014\u3016\u301D\uFE59\uFE5B\uFF04"
    u"\uFF08\uFF0E\uFF3B\uFF5B\uFFE1\uFFE5";
constexpr std::u16string_view japaneseForbiddenLineStartChars =
    u")]\uFF5D\u3015\u3009\u300B\u300D\u300F\u3011\u3019\u3017\u301F\u2019\"\uFF60\u00BB\u30FD\u30FE"
    u"\u30FC\u30A1\u30A3\u30A5\u30A7\u30A9\u30C3\u30E3\u30E5\u30E7\u30EE\u30F5\u30F6\u3041\u3043\u3045"
    u"\u3047\u3049\u3063\u3083\u3085\u3087\u308E\u3095\u3096\u31F0\u31F1\u31F2\u31F3\u31F4\u31F5\u31F6"
    u"\u31F7\u31F8\u31F9\u31FA\u31FB\u31FC\u31FD\u31FE\u31FF\u3005\u303B\u2010\u30A0\u2013\u301C?\uFF1F!"
    u"\uFF01\u203C\u2047\u2048\u2049\u30FB\u3001:;,\u3002.";
constexpr std::u16string_view japaneseForbiddenLineEndChars =
    u"([\uFF5B\u3014\u3008\u300A\u300C\u300E\u3010\u3018\u3016\u301D\u2018\"\uFF5F\u00AB";
// No break is placed before or after one of these.
constexpr std::u16string_view japaneseForbiddenSplitChars =
    u"\u2014\u30FC\u2026\u2025\u3033\u3034\u3035";
// clang-format on

bool isBlank(char16_t c) {
  return c == ' ' || (c >= 9 && c <= 13) || c == 0x85 || c == 0xA0 || c == 0x1680 ||
         (c >= 0x2000 && c <= 0x200A) || c == 0x2028 || c == 0x2029 || c == 0x202F || c == 0x205F ||
         c == 0x3000;
}

}  // namespace

std::vector<std::shared_ptr<ILanguageFormatter>> LanguageFormatterPicker::GetFormattersForLanguage(
    LanguageCode language) const {
  std::vector<std::shared_ptr<ILanguageFormatter>> found;
  // Keeps the order in which formatters were added, so a caller that applies them in turn follows
  // that order.
  for (const auto& formatter : languageFormatters_)
    if (formatter->DoesApplyToLanguage(language)) found.push_back(formatter);
  return found;
}

std::string EastAsianWordWrapping::ApplyFormatting(const std::string& text) const {
  auto isOneOf = [](std::u16string_view set, char16_t c) { return set.find(c) != set.npos; };
  std::u16string from = engine::codecs::toUtf16(text), to;
  int sinceBreak = 0;
  for (std::size_t p = 0; p < from.size(); p++) {
    char16_t c = from[p];
    to += c;
    // A refused break leaves the count running, so the next character that permits one gets it.
    // Eight characters without a veto get marks after the fourth and the eighth.
    if (++sinceBreak < MIN_EAST_ASIA_CHARACTER_LINE_LENGTH || isOneOf(notAtEnd_, c)) continue;
    if (p + 1 < from.size()) {
      char16_t next = from[p + 1];
      if (isOneOf(notAtStart_, next) || isOneOf(neverAround_, c) || isOneOf(neverAround_, next)) continue;
    }
    // Covers ASCII too, so a run of Latin letters or digits is not cut; the second test keeps a
    // surrogate pair together.
    if (IsEnglishCharacter(c) || (c >= 0xD800 && c < 0xDC00)) continue;  // never within one character
    // A blank outside ASCII gets no mark but still restarts the count; an ASCII blank was already
    // skipped above.
    if (!isBlank(c)) to += u'\r';
    sinceBreak = 0;
  }
  return engine::codecs::toUtf8(to);
}

ChineseWordWrappingFormatter::ChineseWordWrappingFormatter()
    : EastAsianWordWrapping(chineseForbiddenLineStartChars, chineseForbiddenLineEndChars) {}

JapaneseWordWrappingFormatter::JapaneseWordWrappingFormatter()
    : EastAsianWordWrapping(japaneseForbiddenLineStartChars, japaneseForbiddenLineEndChars,
                            japaneseForbiddenSplitChars) {}

}  // namespace QuellarModules::Localization
