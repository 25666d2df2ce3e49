/*
 * Finds the game's resources on disk, loads each on first use and keeps it, and puts scenes into
 * the world. open() indexes the files below "resources" by their path without ending; load() looks
 * into the bundle being read, if there is one, then into that index, and decodes an entry at most
 * once under a shared lock. Loaders register themselves by file ending, and the ones for
 * templates, scenes, settings and text are defined near the end. Scene loading instantiates copies
 * of a scene's objects and records the scene's name until it is unloaded or the game resets.
 */
#include "engine/resources/Resources.h"

#include <fmt/format.h>

#include <algorithm>
#include <atomic>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <map>
#include <mutex>
#include <set>
#include <unordered_map>

#include "engine/core/App.h"
#include "engine/core/FileError.h"
#include "engine/resources/Authored.h"
#include "engine/resources/Bundle.h"
#include "engine/resources/Loaders.h"
#include "engine/scene/Scene.h"
#include "engine/types/JsonText.h"
#include "engine/types/TypeName.h"

namespace engine {

void AssetBase::throwNone() {
  throw NullReferenceError("A resource that is not there was used");
}

namespace resources {
namespace {

namespace fs = std::filesystem;

// A static inside a function, because loaders in other source files register while statics are
// being initialised, in no fixed order.
std::vector<FileKind>& kinds() {
  static std::vector<FileKind> all;
  return all;
}

struct Entry {
  // For a virtual asset this is its path, used only in the message about a circular reference.
  std::string file;
  const FileKind* kind = nullptr;
  std::function<Loaded()> make;  // of a virtual asset
  const std::type_info* makes = nullptr;
  Loaded asset;
  // Atomic because loadEntry reads it before taking the lock.
  std::atomic<bool> tried = false;
  // Read and written only under the loading mutex.
  bool loading = false;
};

struct Store {
  std::string folder;
  std::map<std::string, std::vector<std::unique_ptr<Entry>>, std::less<>> entries;
  std::set<std::string, std::less<>> scenes;  // loaded ones
  std::unordered_map<const void*, std::string> names;
};

// Never freed, so it remains usable while other statics are destroyed at exit.
Store& store() {
  static Store* s = new Store;
  return *s;
}

// Boards on several threads ask for the same resources: who comes second waits.
std::recursive_mutex& loadingMutex() {
  static auto* mutex = new std::recursive_mutex;
  return *mutex;
}

// Climbs from the program's folder, then from the working folder, and takes the first "content" or
// "build/content" that has "resources" in it. An unreadable link gives an empty path, whose loop
// ends at once.
std::string findContent() {
  std::error_code none;
  fs::path program = fs::read_symlink("/proc/self/exe", none).parent_path();
  for (const fs::path& start : {program, fs::current_path(none)})
    for (fs::path at = start; !at.empty(); at = at.parent_path()) {
      for (const char* name : {"content", "build/content"})
        if (fs::exists(at / name / "resources", none)) return (at / name).string();
      // The root is its own parent; without this the climb would never end.
      if (at == at.parent_path()) break;
    }
  return "assets";
}

void* loadEntry(Entry& e, std::string_view path, const std::type_info& wanted) {
  // The quick way without the lock. It relies on `tried` being set last, when the asset is
  // complete.
  if (e.tried) return as(e.asset, wanted);
  std::lock_guard wait(loadingMutex());
  if (!e.tried) {
    // Only the thread that holds the lock can get here during a load, so a set flag means that the
    // entry was reached through its own references. The exception goes to the loader that asked.
    if (e.loading) throw FormatError(fmt::format("{}: refers to itself", e.file));
    e.loading = true;
    ReadingFrom resources(nullptr);
    try {
      e.asset = e.make ? e.make() : e.kind->load(readFile(e.file), e.file, std::string(path));
      remember(e.asset, path);
    } catch (const std::exception&) {
      logError(asAuthored(describe(std::current_exception())));
    }
    e.loading = false;
    // Set after a failure too: the fault is logged once, and later calls get null without reading
    // the file again.
    e.tried = true;
  }
  return as(e.asset, wanted);
}

}  // namespace

thread_local Bundle* ReadingFrom::current_ = nullptr;

// A null `makes` stands for files whose type is known only from their content, as with
// ".asset.json", so they have to be loaded to find out.
bool mayHold(const std::type_info* makes, const std::type_info& wanted) {
  if (!makes || types::isKind(*makes, wanted)) return true;
  return *makes == typeid(Object);  // a template, for one of its components
}

namespace {
std::vector<std::pair<std::string, void (*)()>>& openHooks() {
  static std::vector<std::pair<std::string, void (*)()>> all;
  return all;
}
}  // namespace

// `file` is relative to the resources folder. The hook runs at the end of each open() that indexes
// a new folder containing that file; the result lets a static initialiser make the call.
bool whenOpened(const char* file, void (*then)()) {
  openHooks().emplace_back(file, then);
  return true;
}

// Index entries point into the vector of kinds, which may move when it grows, so loaders have to
// be registered before open().
bool addLoader(const char* ending, const std::type_info* makes, Loader loader) {
  kinds().push_back({ending, makes, std::move(loader)});
  return true;
}

// The longest ending wins whatever the order of registration: "sea.scene.json" fits both ".json"
// and ".scene.json" and is taken as a scene.
const FileKind* kindOf(std::string_view file) {
  const FileKind* best = nullptr;
  for (const FileKind& k : kinds())
    if (file.ends_with(k.ending) && (!best || k.ending.size() > best->ending.size())) best = &k;
  return best;
}

// The result is a bare pointer that the caller casts to the wanted class, so isKind gets the
// address along with the types and may adjust it for a base class.
void* as(const Loaded& asset, const std::type_info& wanted) {
  if (!asset.object) return nullptr;
  void* at = asset.object.get();
  if (types::isKind(*asset.type, wanted, &at)) return at;
  if (*asset.type != typeid(Object)) return nullptr;
  for (Component* c : static_cast<Object*>(asset.object.get())->components()) {
    // The start of the complete object, to go with typeid(*c), which names the complete type; the
    // Component part may lie elsewhere in it.
    void* component = dynamic_cast<void*>(c);
    if (types::isKind(typeid(*c), wanted, &component)) return component;
  }
  return nullptr;
}

void open(const std::string& wanted) {
  Store& s = store();
  std::string folder = wanted.empty() ? findContent() : wanted;
  // Opening the same folder again keeps what is loaded and runs no hooks.
  if (folder == s.folder) return;
  s.folder = folder;
  // Virtual assets go as well, so addVirtual has to be called after open().
  s.entries.clear();
  std::error_code fault;
  fs::path root = fs::path(folder) / "resources";
  for (fs::recursive_directory_iterator at(root, fault), end; !fault && at != end; at.increment(fault)) {
    if (!at->is_regular_file(fault)) continue;
    std::string path = at->path().lexically_relative(root).generic_string();
    const FileKind* kind = kindOf(path);
    if (!kind) continue;
    // Files that differ only in their ending share one name: "Art/sea.png" and "Art/sea.json"
    // would both be listed under "Art/sea", and load() picks by type.
    std::string name = path.substr(0, path.size() - kind->ending.size());
    auto& list = s.entries[name];
    auto e = std::make_unique<Entry>();
    e->file = at->path().string();
    e->kind = kind;
    // Kept in order of file name, so that the choice between several candidates doesn't depend on
    // the order of the directory walk.
    list.insert(
        std::upper_bound(list.begin(), list.end(), e, [](auto& a, auto& b) { return a->file < b->file; }),
        std::move(e));
  }
  // Hooks run when the index is complete, so they can load resources themselves.
  for (const auto& [file, then] : openHooks())
    if (fs::exists(root / file, fault)) {
      try {
        then();
      } catch (const std::exception&) {
        logError(describe(std::current_exception()));
      }
    }
  if (s.entries.empty()) logError(fmt::format("There are no resources in \"{}\"", root.string()));
}

const std::string& folder() {
  return store().folder;
}
std::string streamingFolder() {
  return store().folder + "/streaming";
}

// Appended behind the files of the same path: a file that can give the wanted type is preferred.
void addVirtual(std::string path, const std::type_info& makes, std::function<Loaded()> make) {
  auto e = std::make_unique<Entry>();
  e->file = path;
  e->make = std::move(make);
  e->makes = &makes;
  store().entries[std::move(path)].push_back(std::move(e));
}

// Entries that can't hold the wanted type are skipped unread, and one that fails to load leaves
// the turn to the next of the same name.
void* load(std::string_view path, const std::type_info& wanted) {
  if (Bundle* bundle = ReadingFrom::current())
    if (void* own = bundle->load(path, wanted)) return own;
  auto found = store().entries.find(path);
  if (found == store().entries.end()) return nullptr;
  for (const auto& e : found->second)
    if (mayHold(e->make ? e->makes : e->kind->makes, wanted))
      if (void* asset = loadEntry(*e, path, wanted)) return asset;
  return nullptr;
}

std::vector<std::pair<std::string, void*>> loadAll(std::string_view folder, const std::type_info& wanted) {
  std::vector<std::pair<std::string, void*>> found;
  // The slash keeps "Art" from also matching "Artists/one". As the map is sorted, all paths with
  // the prefix lie side by side from lower_bound on.
  std::string prefix =
      folder.empty() || folder.ends_with('/') ? std::string(folder) : std::string(folder) + "/";
  auto& entries = store().entries;
  for (auto at = entries.lower_bound(prefix); at != entries.end() && at->first.starts_with(prefix); ++at)
    if (void* asset = load(at->first, wanted)) found.emplace_back(at->first, asset);
  return found;
}

// Asks the index only: it says nothing about the type, about whether loading would succeed, or
// about bundles.
bool exists(std::string_view path) {
  return store().entries.contains(path);
}

// Cuts at the first dot of the last part: "Scenes/Sea.scene.json" gives "Sea". Without a slash
// npos + 1 wraps to 0 and the whole path is used.
std::string nameOf(std::string_view path) {
  path = path.substr(path.rfind('/') + 1);
  return std::string(path.substr(0, path.find('.')));
}

void remember(const Loaded& asset, std::string_view path) {
  std::lock_guard wait(loadingMutex());
  if (asset.object) store().names[asset.object.get()] = nameOf(path);
}

void forget(const Loaded& asset) {
  std::lock_guard wait(loadingMutex());
  store().names.erase(asset.object.get());
}

// The reference outlives the lock: it stays valid while other names are added, but not once this
// asset is forgotten.
const std::string& nameOfAsset(const void* asset) {
  static const std::string none;
  std::lock_guard wait(loadingMutex());
  auto found = store().names.find(asset);
  return found == store().names.end() ? none : found->second;
}

std::string asAuthored(std::string message) {
  // The general folder comes last; placed first, it would replace the beginning of the longer
  // paths and they would no longer be found.
  const std::pair<std::string, const char*> origins[] = {
      {store().folder + "/resources/Fonts/", "assets/fonts/"},
      {store().folder + "/resources/Art/", "assets/art/"},
      {store().folder + "/resources/Sounds/", "assets/sounds/"},
      {store().folder + "/", "assets/"}};
  for (const auto& [baked, authored] : origins)
    for (std::size_t at = 0; (at = message.find(baked, at)) != message.npos; at += std::strlen(authored))
      message.replace(at, baked.size(), authored);
  return message;
}

std::string readFile(const std::string& file) {
  std::ifstream in(file, std::ios::binary | std::ios::ate);
  if (!in) throw FileError(file + ": can't be read", errno);
  // On Linux a directory can be opened as a stream, but the size reported for it means nothing.
  if (std::error_code none; fs::is_directory(file, none)) throw FileError(file + ": can't be read", EISDIR);
  const auto size = static_cast<std::size_t>(in.tellg());
  in.seekg(0);
  // In parts: a string made at its full length is filled with zeros first, which takes longer than reading.
  std::string bytes;
  bytes.reserve(size);
  for (char part[1 << 16]; bytes.size() < size;) {
    in.read(part, static_cast<std::streamsize>(std::min(sizeof part, size - bytes.size())));
    // Nothing read before the full size means that the file shrank or the device failed; without
    // this the loop would not end.
    if (!in.gcount()) throw InputOutputError(file + ": can't be read");
    bytes.append(part, static_cast<std::size_t>(in.gcount()));
  }
  return bytes;
}

bool fileExists(const std::string& file) {
  std::error_code fault;
  return fs::is_regular_file(file, fault);
}

// --- kinds that belong to no other module ---------------------------------------------------------------

namespace {

Loaded loadTemplate(const std::string& bytes, const std::string& file, const std::string& path) {
  Value tree = readJson(bytes, file);
  // Only an absent name is filled in from the path; one written in the file stays.
  if (Table* t = tree.asTable(); t && !t->has("name")) t->set("name", nameOf(path));
  Object* made = authored::readTemplate(tree, file);
  // Those of the resources live as long as the program: references into them are never checked.
  if (!ReadingFrom::current()) return {std::shared_ptr<void>(made, [](void*) {}), &typeid(Object)};
  return {std::shared_ptr<void>(made, [made](void*) { destroy(made); }), &typeid(Object)};
}
ASSET_LOADER(template, ".template.json", Object, loadTemplate)

struct SceneAsset {
  std::vector<Object*> objects;
  bool ofBundle = false;
  // Objects of a bundle's scene end with the asset; those of a resource scene are left alone, like
  // resource templates.
  ~SceneAsset() {
    if (ofBundle)
      for (Object* o : objects) destroy(o);
  }
};

Loaded loadSceneFile(const std::string& bytes, const std::string& file, const std::string&) {
  Value scene = readJson(bytes, file);
  if (!scene["objects"].asList()) throw FormatError(file + ": a list \"objects\" is wanted");
  auto asset = std::make_shared<SceneAsset>();
  asset->ofBundle = ReadingFrom::current();
  asset->objects = authored::readScene(*scene["objects"].asList(), file);
  return loaded(asset);
}
ASSET_LOADER(scene, ".scene.json", SceneAsset, loadSceneFile)

Loaded loadSettings(const std::string& bytes, const std::string& file, const std::string&) {
  Value from = readJson(bytes, file);
  const TypeEntry* type = types::find(from["type"].text());
  if (!type || !type->create || !type->record)
    throw FormatError(fmt::format("{}: there is no type \"{}\"", file, from["type"].text()));
  std::shared_ptr<void> asset = types::createShared(*type, *type->info);
  // "type" is named as ignored because it was used above to choose the class and would otherwise
  // be warned about as an unknown key.
  authored::read(asset.get(), type->record().fields, from, file, {"type"});
  // Called once all fields are read, so the asset can derive values from them.
  if (auto* after = types::castTo<IAfterLoad>(*type->info, asset.get())) after->loaded(asAuthored(file));
  return {asset, type->info};
}
// Registered without a type, since the class is named inside the file; mayHold therefore lets
// these files through for any wanted type.
[[maybe_unused]] const bool settingsLoader = addLoader(".asset.json", nullptr, loadSettings);

Loaded loadText(const std::string& bytes, const std::string&, const std::string&) {
  auto asset = std::make_shared<TextAsset>();
  asset->text = bytes;
  return loaded(asset);
}
ASSET_LOADER(json, ".json", TextAsset, loadText)
ASSET_LOADER(txt, ".txt", TextAsset, loadText)
ASSET_LOADER(bytes, ".bytes", TextAsset, loadText)

struct Done final : Operation {
  std::string failure;
  bool done() const override { return true; }
  std::string error() const override { return failure; }
};

void addScene(const SceneAsset& scene, std::string_view name) {
  Scene& live = Scene::current();
  // The former name is put back afterwards, so a scene loaded while another is being built doesn't
  // take over the rest of that one.
  std::string before = std::exchange(live.buildingScene, std::string(name));
  // Entered before the objects are made, so sceneLoaded() already says yes to code that runs
  // during their creation.
  store().scenes.insert(std::string(name));
  Scene::instantiateAll(scene.objects);
  live.buildingScene = before;
}

}  // namespace

void loadScene(std::string_view name) {
  auto* scene = load<SceneAsset>(fmt::format("Scenes/{}", name));
  if (!scene) throw InputOutputError(fmt::format("There is no scene \"{}\"", name));
  addScene(*scene, name);
}

std::shared_ptr<Operation> loadSceneOperation(Bundle& bundle, std::string& name) {
  auto operation = std::make_shared<Done>();
  try {
    // What is shown are copies: the scene's own objects go at once.
    Loaded scene = bundle.readScene(name);
    const std::string wanted = name;
    // The scene was read under its original name; only the name in the world changes. With "Sea"
    // and "Sea 2" loaded, the third becomes "Sea 3", and the caller gets it through `name`.
    for (int i = 2; sceneLoaded(name); ++i) name = fmt::format("{} {}", wanted, i);
    addScene(*static_cast<const SceneAsset*>(scene.object.get()), name);
  } catch (const std::exception& e) {
    // Not logged here, unlike in the overload for resources: the caller has to look at error().
    operation->failure = asAuthored(e.what());
  }
  return operation;
}

std::shared_ptr<Operation> loadSceneOperation(std::string_view name) {
  auto operation = std::make_shared<Done>();
  try {
    loadScene(name);
  } catch (const std::exception& e) {
    operation->failure = e.what();
    logError(e.what());
  }
  return operation;
}

void unloadScene(std::string_view name) {
  for (Object* o : Scene::current().roots(name)) destroy(o);
  // Searched first because erasing by a string_view directly needs a newer standard library; a
  // name that isn't loaded is no error.
  if (auto found = store().scenes.find(name); found != store().scenes.end()) store().scenes.erase(found);
}

bool sceneLoaded(std::string_view name) {
  return store().scenes.contains(name);
}

namespace {
void forgetScenes() {
  store().scenes.clear();
}
LOAD_HOOK(Reset, 0, forgetScenes)
}  // namespace

}  // namespace resources
}  // namespace engine
