#pragma once

#include <map>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "foundation/language/LanguageCode.h"

namespace QuellarModules::Localization {

// Translations by language and by the key of their source text.
class TranslationStore final {
 public:
  using Translations = std::unordered_map<std::string, std::string>;

  void SetTranslation(LanguageCode language, std::string key, std::string text) {
    translationsByLanguage_[language][std::move(key)] = std::move(text);
  }
  std::string GetTranslation(LanguageCode language, const std::string& key) const {
    const std::string* text = Find(language, key);
    return text ? *text : "";
  }
  bool IsTranslated(LanguageCode language, const std::string& key) const { return Translated(language, key); }
  bool HasTranslationEntry(LanguageCode language, const std::string& key) const {
    return Find(language, key);
  }
  void RemoveTranslation(LanguageCode language, const std::string& key);
  void RemoveAllTranslations(const std::string& key);
  std::vector<LanguageCode> GetAllLanguages() const;

  // The translation, null when it is missing or blank.
  const std::string* Translated(LanguageCode language, const std::string& key) const;

  auto begin() const { return translationsByLanguage_.begin(); }
  auto end() const { return translationsByLanguage_.end(); }

 private:
  const std::string* Find(LanguageCode language, const std::string& key) const;

  std::map<LanguageCode, Translations> translationsByLanguage_;
};

namespace SourceInfoKeyGenerator {
std::string GenerateKey(std::string_view text, std::string_view context = {});
std::string GetTextHash(std::string_view text);
}  // namespace SourceInfoKeyGenerator

// Reads translations from JSON texts, each under the name of its language.
namespace TranslationStoreDeserializer {

using TextsByLanguage = std::map<std::string, std::string>;
// The key map and each language are lists of equal length and order. Of lists that differ in length what
// matches counts.
TranslationStore DeserializeTranslationsWithKeyMap(const TextsByLanguage& byLanguage,
                                                   const std::string& serialisedKeyMap);
// Each language is a table of its own.
TranslationStore DeserializeTranslations(const TextsByLanguage& byLanguage);
void DeserializeTranslationsToExistingStore(const TextsByLanguage& byLanguage, TranslationStore& store);

}  // namespace TranslationStoreDeserializer
}  // namespace QuellarModules::Localization
