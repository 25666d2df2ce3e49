#include "bake/Bundles.h"

#include <fmt/format.h>

#include <algorithm>

#include "bake/Atlas.h"
#include "engine/storage/Codecs.h"
#include "engine/types/JsonText.h"

namespace bake {
namespace fs = std::filesystem;
using engine::List;
using engine::Table;
namespace {

// The folders of the resources that hold parts of scenes.
constexpr const char* partFolders[] = {"Skeletons", "Animations", "Props"};

// "@Skeletons/Kelp" or "@Props/Lamp:Prop" in a file's text, without the sign.
void addReferences(const fs::path& file, std::set<std::string>& names) {
  if (file.extension() != ".json") return;
  const std::string text = readFile(file);
  for (std::size_t at = 0; (at = text.find("\"@", at)) != text.npos;) {
    at += 2;
    names.insert(text.substr(at, text.find_first_of("\":", at) - at));
  }
}

// How references name a file: its path without endings.
std::string nameOf(const fs::path& file, const fs::path& root) {
  const std::string name = file.filename().string();
  return (fs::relative(file.parent_path(), root) / name.substr(0, name.find('.'))).generic_string();
}

using Parts = std::multimap<std::string, fs::path>;

// Adds the parts that are named, and what those name.
void follow(const Parts& parts, std::set<std::string>& names, std::set<fs::path>& found) {
  std::vector<std::string> open(names.begin(), names.end());
  while (!open.empty()) {
    const std::string name = std::move(open.back());
    open.pop_back();
    for (auto [at, end] = parts.equal_range(name); at != end; ++at) {
      if (!found.insert(at->second).second) continue;
      std::set<std::string> more;
      addReferences(at->second, more);
      for (const std::string& other : more)
        if (names.insert(other).second) open.push_back(other);
    }
  }
}

}  // namespace

std::vector<fs::path> filesBelow(const fs::path& folder) {
  if (fs::is_regular_file(folder)) return {folder};
  std::vector<fs::path> files;
  if (fs::exists(folder))
    for (auto& entry : fs::recursive_directory_iterator(folder))
      if (entry.is_regular_file() && entry.path().filename().string()[0] != '.')
        files.push_back(entry.path());
  std::sort(files.begin(), files.end());
  return files;
}

Bundles::Bundles(const fs::path& assets) : assets_(assets) {
  const fs::path resources = assets / "resources", streaming = assets / "streaming";
  Parts parts;
  for (const char* folder : partFolders)
    for (auto& file : filesBelow(resources / folder)) parts.emplace(nameOf(file, resources), file);

  std::set<std::string> namedByBundles, namedByResources;
  std::set<fs::path> partsOfBundles, partsOfResources;
  if (fs::exists(streaming))
    for (auto& entry : fs::recursive_directory_iterator(streaming)) {
      if (!entry.is_directory() || entry.path().extension() != ".assetbundle") continue;
      Bundle bundle{entry.path(), filesBelow(entry.path()), {}, {}};
      for (auto& file : bundle.files) addReferences(file, bundle.names);
      follow(parts, bundle.names, bundle.parts);
      namedByBundles.insert(bundle.names.begin(), bundle.names.end());
      partsOfBundles.insert(bundle.parts.begin(), bundle.parts.end());
      bundles_.push_back(std::move(bundle));
    }
  // Parts that nobody names may be named by the program: they stay.
  for (auto& file : filesBelow(resources))
    if (!partsOfBundles.contains(file)) addReferences(file, namedByResources);
  follow(parts, namedByResources, partsOfResources);
  std::set_difference(partsOfBundles.begin(), partsOfBundles.end(), partsOfResources.begin(),
                      partsOfResources.end(), std::inserter(onlyInBundles_, onlyInBundles_.end()));

  if (!fs::exists(assets / "art")) return;
  for (auto& folder : fs::directory_iterator(assets / "art")) {
    auto named = [&](const std::set<std::string>& names) {
      for (auto& drawing : fs::directory_iterator(folder.path()))
        if (drawing.path().extension() == ".svg" && names.contains("Art/" + drawing.path().stem().string()))
          return true;
      return false;
    };
    if (folder.is_directory() && named(namedByBundles) && !named(namedByResources))
      onlyInBundles_.insert(folder.path());
  }
}

void Bundles::make(Output& output) const {
  for (const Bundle& bundle : bundles_) output.attempt([&] { make(bundle, output); });
  output.attempt([&] { makeDatabases(output); });
}

// Where the game finds each bundle. All come with it: whoever takes one out of the package and hosts it
// elsewhere strikes it off the list of local ones.
void Bundles::makeDatabases(Output& output) const {
  std::map<std::string, std::string> files;  // by path
  std::map<std::int32_t, std::string> ids;
  for (const Bundle& bundle : bundles_) {
    const std::string file = fs::relative(bundle.folder, assets_ / "streaming").generic_string();
    files[file] = bundle.folder.stem().string();
    const auto [other, isNew] = ids.emplace(engine::codecs::textHash(files[file]), file);
    if (!isNew)
      throw std::runtime_error(fmt::format("{}: rename it, {} has the same id", file, other->second));
  }
  List entries, local;
  for (const auto& [file, name] : files) {
    entries.push_back(
        Table{{"AssetId", engine::codecs::textHash(name)}, {"Filename", file}, {"IsLocal", true}});
    local.push_back(file);
  }
  auto write = [&](const char* file, Table table) {
    const std::string text = engine::writeJson(std::move(table), true);
    output.make({file}, text, [&] { output.write(file, text); });
  };
  write("resources/AutomaticAssetBundleUrlDatabase.asset.json",
        {{"type", "AssetBundleUrlDatabase"}, {"entries", std::move(entries)}});
  write("resources/LocalBundlesDatabase.json", {{"filenames", std::move(local)}});
}

void Bundles::make(const Bundle& bundle, Output& output) const {
  const std::string root = "streaming/" + fs::relative(bundle.folder, assets_ / "streaming").generic_string();
  List assets, scenes;
  auto add = [&](const std::string& path) {
    const std::string name = path.substr(path.rfind('/') + 1);
    if (name.ends_with(".scene.json"))
      scenes.push_back(path);
    else
      assets.push_back(Table{{"name", name.substr(0, name.find('.'))}, {"path", path}});
  };
  auto copy = [&](const fs::path& file, const fs::path& from) {
    const std::string path = fs::relative(file, from).generic_string();
    output.attempt([&] { output.copy(root + "/" + path, file); });
    add(path);
  };
  for (auto& file : bundle.files) copy(file, bundle.folder);
  for (auto& part : bundle.parts)
    if (!inResources(part)) copy(part, assets_ / "resources");
  for (auto& folder : onlyInBundles_) {
    if (!fs::is_directory(folder)) continue;
    std::set<std::string> drawings;
    for (auto& drawing : filesBelow(folder))
      if (bundle.names.contains("Art/" + drawing.stem().string())) drawings.insert(drawing.stem().string());
    if (drawings.empty()) continue;
    for (auto& file : makeBundleAtlas(folder, root, drawings, output)) add(file.substr(root.size() + 1));
  }
  std::string text = engine::writeJson(Table{{"name", bundle.folder.stem().string()},
                                             {"assets", std::move(assets)},
                                             {"scenes", std::move(scenes)}},
                                       true);
  output.make({root + "/bundle.json"}, text, [&] { output.write(root + "/bundle.json", text); });
}

}  // namespace bake
