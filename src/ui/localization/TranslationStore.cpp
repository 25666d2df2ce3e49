/*
 * Looks up and removes stored translations, derives the keys they are filed under, and fills
 * stores from JSON. Both JSON forms end in SetTranslation, so a later text replaces an earlier one
 * with the same language and key. Input that can't be read is logged and passed over, and the
 * remaining languages are still loaded.
 */
#include "ui/localization/TranslationStore.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/core/Environment.h"
#include "engine/storage/Codecs.h"
#include "foundation/json/MiniJSON.h"

namespace QuellarModules::Localization {

// Tells a missing entry, which gives null, from an empty one, which gives a pointer to an empty
// string. The pointer refers into the store and must not be used after the entry is removed.
const std::string* TranslationStore::Find(LanguageCode language, const std::string& key) const {
  auto translations = translationsByLanguage_.find(language);
  if (translations == translationsByLanguage_.end()) return nullptr;
  auto found = translations->second.find(key);
  return found == translations->second.end() ? nullptr : &found->second;
}

const std::string* TranslationStore::Translated(LanguageCode language, const std::string& key) const {
  const std::string* text = Find(language, key);
  // A text of nothing but white space counts as untranslated, though HasTranslationEntry still
  // reports it.
  return text && text->find_first_not_of(" \t\r\n\v\f") != std::string::npos ? text : nullptr;
}

void TranslationStore::RemoveTranslation(LanguageCode language, const std::string& key) {
  auto translations = translationsByLanguage_.find(language);
  // The language itself stays, even with no entries left, so GetAllLanguages goes on listing it.
  if (translations != translationsByLanguage_.end()) translations->second.erase(key);
}

void TranslationStore::RemoveAllTranslations(const std::string& key) {
  for (auto& [language, translations] : translationsByLanguage_) translations.erase(key);
}

std::vector<LanguageCode> TranslationStore::GetAllLanguages() const {
  std::vector<LanguageCode> languages;
  for (const auto& [language, translations] : translationsByLanguage_) languages.push_back(language);
  return languages;
}

std::string SourceInfoKeyGenerator::GenerateKey(std::string_view text, std::string_view context) {
  // The key depends on the context as well, so one text can have different translations in
  // different contexts. Changing how the two are joined would change the keys of texts with a
  // context, and tables filed under the old keys would no longer match.
  return GetTextHash(std::string(context).append(text));
}

std::string SourceInfoKeyGenerator::GetTextHash(std::string_view text) {
  std::string key = engine::codecs::toHex(engine::codecs::md5(text));
  for (char& c : key)
    if (c >= 'a') c -= 'a' - 'A';
  return key;
}

namespace TranslationStoreDeserializer {

TranslationStore DeserializeTranslationsWithKeyMap(const TextsByLanguage& byLanguage,
                                                   const std::string& serialisedKeyMap) {
  TranslationStore store;
  const engine::Value keyList = JSON::MiniJSON::jsonDecode(serialisedKeyMap);
  const engine::List* keys = keyList.asList();
  for (const auto& [name, serialised] : byLanguage) {
    const engine::Value textList = JSON::MiniJSON::jsonDecode(serialised);
    const engine::List* texts = textList.asList();
    std::size_t keyCount = keys ? keys->size() : 0, textCount = texts ? texts->size() : 0;
    // The null checks catch the case where neither list can be read and both counts are 0.
    if (keyCount != textCount || !keys || !texts)
      engine::logWarning(
          fmt::format("Localization: {} has {} translations for {} keys", name, textCount, keyCount));
    LanguageCode language = LanguageCodeParser::ParseLanguageCodeString(name);
    // Stops at the shorter list: with 3 keys and 2 texts the first 2 pairs are stored. An
    // unreadable list counts as empty, so nothing is stored.
    for (std::size_t i = 0; i < std::min(keyCount, textCount); i++) {
      const std::string *key = (*keys)[i].asText(), *text = (*texts)[i].asText();
      // A pair in which either side isn't text is skipped without shifting those after it.
      if (key && text) store.SetTranslation(language, *key, *text);
    }
  }
  return store;
}

TranslationStore DeserializeTranslations(const TextsByLanguage& byLanguage) {
  TranslationStore store;
  DeserializeTranslationsToExistingStore(byLanguage, store);
  return store;
}

// Adds to what the store holds: entries with the same key are replaced, others stay.
void DeserializeTranslationsToExistingStore(const TextsByLanguage& byLanguage, TranslationStore& store) {
  for (const auto& [name, serialised] : byLanguage) {
    LanguageCode language = LanguageCodeParser::ParseLanguageCodeString(name);
    const engine::Value decoded = JSON::MiniJSON::jsonDecode(serialised);
    const engine::Table* translations = decoded.asTable();
    if (!translations) {
      engine::logWarning(fmt::format("Localization: the translations of {} can't be read", name));
      continue;
    }
    for (const auto& [key, text] : *translations)
      if (const std::string* words = text.asText()) store.SetTranslation(language, std::string(key), *words);
  }
}

}  // namespace TranslationStoreDeserializer
}  // namespace QuellarModules::Localization
