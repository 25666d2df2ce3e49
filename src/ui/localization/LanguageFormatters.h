/*
 * Defines how a text is adapted to its language, with word wrapping for Chinese and Japanese.
 * Formatters are added to a picker, which returns those that accept a language; the caller then
 * passes the text through them. The wrapping algorithm sits in one base class, and its subclasses
 * supply the language test and the character sets.
 */
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/language/LanguageCode.h"

namespace QuellarModules::Localization {

// Runs over every text of the languages that it applies to.
class ILanguageFormatter {
 public:
  virtual ~ILanguageFormatter() = default;
  virtual bool DoesApplyToLanguage(LanguageCode language) const = 0;
  virtual std::string ApplyFormatting(const std::string& text) const = 0;
};

class ILanguageFormatterPicker {
 public:
  virtual ~ILanguageFormatterPicker() = default;
  virtual void AddFormatter(std::shared_ptr<ILanguageFormatter> formatter) = 0;
  virtual std::vector<std::shared_ptr<ILanguageFormatter>> GetFormattersForLanguage(
      LanguageCode language) const = 0;
};

class LanguageFormatterPicker final : public ILanguageFormatterPicker {
 public:
  void AddFormatter(std::shared_ptr<ILanguageFormatter> formatter) override {
    languageFormatters_.push_back(std::move(formatter));
  }
  std::vector<std::shared_ptr<ILanguageFormatter>> GetFormattersForLanguage(
      LanguageCode language) const override;

 private:
  // Shared ownership keeps the formatters in a returned list usable independently of the picker.
  std::vector<std::shared_ptr<ILanguageFormatter>> languageFormatters_;
};

// Languages without blanks: marks with a carriage return where a line may break, at most once in four
// characters.
class EastAsianWordWrapping : public ILanguageFormatter {
 public:
  // A minimum, counted in UTF-16 units: a character stored as a surrogate pair counts as two.
  static constexpr int MIN_EAST_ASIA_CHARACTER_LINE_LENGTH = 4;
  // Also true for ASCII digits, punctuation and blanks, after which no mark is set.
  static bool IsEnglishCharacter(char16_t c) { return c < 128; }
  std::string ApplyFormatting(const std::string& text) const override;

 protected:
  EastAsianWordWrapping(std::u16string_view notAtStart, std::u16string_view notAtEnd,
                        std::u16string_view neverAround = {})
      : notAtStart_(notAtStart), notAtEnd_(notAtEnd), neverAround_(neverAround) {}

 private:
  // Views only: the sets must outlive the formatter, as string literals do.
  std::u16string_view notAtStart_, notAtEnd_, neverAround_;
};

class ChineseWordWrappingFormatter final : public EastAsianWordWrapping {
 public:
  ChineseWordWrappingFormatter();
  bool DoesApplyToLanguage(LanguageCode language) const override {
    return language == LanguageCode::ZH || language == LanguageCode::ZH_HANS ||
           language == LanguageCode::ZH_HANT;
  }
};

class JapaneseWordWrappingFormatter final : public EastAsianWordWrapping {
 public:
  JapaneseWordWrappingFormatter();
  bool DoesApplyToLanguage(LanguageCode language) const override { return language == LanguageCode::JA; }
};

}  // namespace QuellarModules::Localization
