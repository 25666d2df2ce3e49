/*
 * Looks through asset files and sources for texts that players see and collects a fault for those
 * the translation table does not cover. Texts reads the table first, since the search compares
 * against its first column. Faults are reported together at the end, so one run shows them all.
 * The paths are relative, so the test has to run from the folder that holds assets and src.
 */
#include <gtest/gtest.h>

#include <filesystem>
#include <regex>
#include <set>
#include <sstream>

#include "engine/resources/Resources.h"
#include "engine/types/JsonText.h"

namespace {

namespace fs = std::filesystem;

std::vector<fs::path> filesBelow(const char* folder, std::initializer_list<std::string_view> endings) {
  std::vector<fs::path> files;
  for (auto& entry : fs::recursive_directory_iterator(folder))
    for (std::string_view ending : endings)
      if (entry.path().string().ends_with(ending)) files.push_back(entry.path());
  return files;
}

// Where data holds what players read: the king's words, cards (h, st, d), tasks (t), items, dialogs, praise.
const std::regex shownFields("txt|h|st|d|t|.*([Mm]essages?|[Tt]itle|[Bb]ody|[Dd]escription|Names|Text)");

struct Texts {
  std::set<std::string> known;
  std::vector<std::string> faults;

  Texts() {
    std::istringstream table(engine::resources::readFile("assets/texts/texts.tsv"));
    std::string row;
    // Drops the heading row.
    std::getline(table, row);
    while (std::getline(table, row)) {
      if (row.empty() || row[0] == '#') continue;
      std::vector<std::string> cells;
      std::istringstream columns(row);
      // getline yields no cell after a final tab: "Play", tab, "Spielen", tab gives two cells and
      // not three. Hence the check of the size before cells[2] is read.
      for (std::string cell; std::getline(columns, cell, '\t');) cells.push_back(cell);
      known.insert(cells[0]);
      if (cells.size() < 3 || cells[1].empty() || cells[2].empty())
        faults.push_back("texts.tsv: \"" + cells[0] + "\" lacks a translation");
    }
  }

  // `shown`: the value stands in one of `shownFields`.
  void lookThrough(const engine::Value& value, const std::string& file, bool shown = false) {
    // A Text and its LocalizedText are neighbours in one list, so both are gathered before
    // judging. A Text that is neither in the table nor localized passes, as nothing claims that it
    // should be translated.
    if (const engine::List* list = value.asList()) {
      const std::string* text = nullptr;
      bool localized = false;
      for (const engine::Value& one : *list) {
        lookThrough(one, file, shown);
        if (!one.asTable()) continue;
        const std::string* type = one["type"].asText();
        if (type && *type == "Text") text = one["text"].asText();
        if (type && *type == "LocalizedText") localized = true;
      }
      if (text && known.contains(*text) && !localized)
        faults.push_back(file + ": \"" + *text + "\" is shown untranslated: it needs a LocalizedText");
      if (text && !known.contains(*text) && localized)
        faults.push_back(file + ": \"" + *text + "\" has no row in texts.tsv");
    } else if (const engine::Table* table = value.asTable()) {
      // Most names are for authors only, but not those of boosters and opponents.
      const bool named = table->has("inGameDescription") || table->has("avatarId");
      // The whole key has to match: "subtitle" does by its ending, but "id" does not match "d".
      // Lists pass `shown` on to their entries, while a table decides anew for each key.
      for (const auto& [key, one] : *table)
        lookThrough(one, file, (named && key == "name") || std::regex_match(key, shownFields));
    } else if (shown && value.isText() && !value.text().starts_with('#') && !known.contains(value.text())) {
      faults.push_back(file + ": \"" + value.text() + "\" has no row in texts.tsv");
    }
  }
};

}  // namespace

TEST(Texts, EveryShownTextIsTranslated) {
  Texts texts;
  for (const fs::path& file :
       filesBelow("assets", {".template.json", ".scene.json", ".level.json", ".asset.json"}))
    texts.lookThrough(engine::readJson(engine::resources::readFile(file), file.string()), file.string());

  // Finds only calls whose first argument is a literal. The group keeps its escapes, which are
  // undone below: \" becomes a plain quote before the text is looked up.
  const std::regex call(R"re(\bL::(?:_|Get)\(\s*"((?:[^"\\]|\\.)*)")re");
  for (const fs::path& file : filesBelow("src", {".cpp", ".h"})) {
    const std::string code = engine::resources::readFile(file);
    for (std::sregex_iterator one(code.begin(), code.end(), call), end; one != end; ++one)
      if (std::string text = std::regex_replace((*one)[1].str(), std::regex(R"(\\(.))"), "$1");
          !texts.known.contains(text))
        texts.faults.push_back(file.string() + ": \"" + text + "\" has no row in texts.tsv");
  }
  for (const std::string& fault : texts.faults) ADD_FAILURE() << fault;
}
