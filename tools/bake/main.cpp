// Turns the authored assets into the content folder that the game reads: drawings become texture atlases,
// recipes sounds, profiles meshes; templates, settings, levels and fonts are checked and copied. Makes only
// what changed.
#include <fmt/format.h>

#include <algorithm>
#include <cstdio>
#include <exception>

#include "bake/Atlas.h"
#include "bake/Bundles.h"
#include "bake/Lathe.h"
#include "bake/Output.h"
#include "bake/Synth.h"
#include "engine/storage/Codecs.h"
#include "engine/types/JsonText.h"

namespace {
namespace fs = std::filesystem;
using bake::filesBelow;
using bake::Output;
using engine::List;
using engine::Table;

// Puts each file at the same relative path under to, which is prepended as it stands and so must
// end in a slash: levels/a.json below from becomes resources/levels/a.json. generic_string keeps
// the slashes forward on every platform. Files that inResources turns down are passed over.
void copyAll(const fs::path& from, const std::string& to, Output& output, const bake::Bundles& bundles) {
  for (auto& file : filesBelow(from))
    if (bundles.inResources(file))
      output.attempt([&] { output.copy(to + fs::relative(file, from).generic_string(), file); });
}

// Folders directly inside art that hasAtlas accepts get an atlas each. All the makeAtlas calls
// share the sprites map, which afterwards becomes one sprites.json. Without an art folder the map
// stays empty and the table is still handed to make.
void makeAtlases(const fs::path& art, Output& output, const bake::Bundles& bundles) {
  std::map<std::string, std::string> sprites;
  std::vector<fs::path> folders;
  if (fs::exists(art))
    for (auto& entry : fs::directory_iterator(art))
      if (bundles.hasAtlas(entry.path())) folders.push_back(entry.path());
  // directory_iterator promises no order, so sorting lets the folders reach the shared map in the
  // same order on every run.
  std::sort(folders.begin(), folders.end());
  for (auto& folder : folders)
    output.attempt([&] { bake::makeAtlas(folder, "Art/" + folder.filename().string(), output, sprites); });
  Table table;
  for (auto& [name, atlas] : sprites) table.set(name, atlas);
  std::string text = engine::writeJson(std::move(table), true);
  output.make({"resources/sprites.json"}, text, [&] { output.write("resources/sprites.json", text); });
}

void makeSounds(const fs::path& folder, Output& output) {
  std::vector<fs::path> recipes = filesBelow(folder);
  auto make = [&](const fs::path& from) {
    std::string name = from.filename().string(), recipe = bake::readFile(from);
    if (!name.ends_with(".sound.json")) throw std::runtime_error(from.string() + ": not a sound recipe");
    // The name is cut at its first dot, so step.sound.json becomes step.ogg.
    std::string file = "resources/Sounds/" + name.substr(0, name.find('.')) + ".ogg";
    output.make({file}, recipe, [&] { output.write(file, bake::synthesise(recipe, from)); });
  };
  // Calls may overlap here, so make keeps its strings local and only reads recipes; output is the
  // one object they share and change.
  bake::parallel(recipes.size(), [&](std::size_t i) { output.attempt([&] { make(recipes[i]); }); });
}

void makeMeshes(const fs::path& folder, Output& output) {
  auto make = [&](const fs::path& from) {
    std::string name = from.filename().string(), profile = bake::readFile(from);
    if (!name.ends_with(".profile.json")) throw std::runtime_error(from.string() + ": not a profile");
    std::string mesh = "resources/Meshes/" + name.substr(0, name.find('.')) + ".mesh.json";
    output.make({mesh}, profile, [&] { output.write(mesh, bake::turnProfile(profile, from)); });
  };
  for (auto& file : filesBelow(folder)) output.attempt([&] { make(file); });
}

// A table of source texts and their translations becomes the files the game looks them up in: the keys, and
// for each language its texts in the order of the keys. The key is the digest of context and source text.
void makeTexts(const fs::path& folder, Output& output) {
  for (auto& file : filesBelow(folder)) {
    if (file.extension() != ".tsv") throw std::runtime_error(file.string() + ": not a table of texts");
    std::string source = bake::readFile(file);
    std::vector<std::vector<std::string>> rows;
    std::size_t line = 0;
    for (std::size_t from = 0; from < source.size();) {
      // find returns npos when the last line has no newline; min turns that into the end of the
      // text. from then becomes size + 1, which ends the loop.
      std::size_t end = std::min(source.find('\n', from), source.size());
      std::string row = source.substr(from, end - from);
      from = end + 1;
      // Counted before blank lines and # lines are skipped, so that the number in an error message
      // matches the file.
      line++;
      if (row.empty() || row[0] == '#') continue;
      std::vector<std::string> cells{""};
      for (char c : row) {
        if (c == '\t')
          cells.emplace_back();
        else
          cells.back() += c;
      }
      // The first row sets the width, so it can't be checked itself. Shorter rows are allowed;
      // their missing cells read as empty below.
      if (!rows.empty() && cells.size() > rows[0].size())
        throw std::runtime_error(fmt::format("{}:{}: more columns than languages", file.string(), line));
      rows.push_back(std::move(cells));
    }
    if (rows.empty() || rows[0].size() < 2 || rows[0].back() != "context")
      throw std::runtime_error(file.string() + ": the first row names the languages, then \"context\"");

    // Also the index of the context column: a first row of en, de, context gives 2, with languages
    // in cells 0 and 1 and the context in cell 2.
    std::size_t languages = rows[0].size() - 1;
    // Keys come first, so language i is always files[i + 1].
    std::vector<std::string> files{"resources/Keys.json"};
    for (std::size_t i = 0; i < languages; i++) files.push_back("resources/" + rows[0][i] + ".json");
    output.make(files, source, [&] {
      List keys;
      std::vector<List> texts(languages);
      std::map<std::string, std::size_t> seen;
      for (std::size_t r = 1; r < rows.size(); r++) {
        auto cell = [&](std::size_t i) { return i < rows[r].size() ? rows[r][i] : std::string(); };
        // The context is part of the digest, so one source text can have different translations in
        // different contexts. Column 0 is the source language.
        std::string key = engine::codecs::toHex(engine::codecs::md5(cell(languages) + cell(0)));
        std::transform(key.begin(), key.end(), key.begin(), ::toupper);
        // Throws before the first write below, so a duplicate leaves none of these files half
        // done.
        if (!seen.emplace(key, r).second)
          throw std::runtime_error(fmt::format("{}: \"{}\" stands twice", file.string(), cell(0)));
        keys.push_back(key);
        // Every language gets an entry for each row, even an empty one; otherwise its later texts
        // would slip out of step with the keys.
        for (std::size_t i = 0; i < languages; i++) texts[i].push_back(cell(i));
      }
      output.write(files[0], engine::writeJson(std::move(keys)));
      for (std::size_t i = 0; i < languages; i++)
        output.write(files[i + 1], engine::writeJson(std::move(texts[i])));
    });
  }
}

}  // namespace

// Returns 2 for wrong usage, 1 if anything failed and 0 otherwise.
int main(int count, char** arguments) {
  if (count < 3) {
    fmt::print(stderr, "usage: bake ASSETS CONTENT [SOURCES OF THIS PROGRAM]\n");
    return 2;
  }
  try {
    fs::path assets = arguments[1];
    if (!fs::is_directory(assets)) throw std::runtime_error(assets.string() + ": no such folder");
    std::string program;
    // Stays empty when no source folders are given. It has to be complete before Output is
    // constructed with it.
    for (int i = 3; i < count; i++)
      for (auto& file : filesBelow(arguments[i])) program += bake::readFile(file);
    Output output(arguments[2], program);
    const bake::Bundles bundles(assets);
    copyAll(assets / "resources", "resources/", output, bundles);
    copyAll(assets / "fonts", "resources/Fonts/", output, bundles);
    bundles.make(output);
    makeAtlases(assets / "art", output, bundles);
    makeSounds(assets / "sounds", output);
    makeMeshes(assets / "meshes", output);
    // One attempt covers all the tables, so an exception from one skips those after it, whereas
    // sounds and meshes are attempted file by file.
    output.attempt([&] { makeTexts(assets / "texts", output); });
    output.finish();
    if (!output.flawless()) return 1;
    if (output.made()) fmt::print("Baked {} files\n", output.made());
  } catch (const std::exception& error) {
    fmt::print(stderr, "bake: {}\n", error.what());
    return 1;
  }
}
