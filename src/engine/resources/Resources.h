#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <typeinfo>
#include <vector>

#include "engine/core/Environment.h"
#include "engine/resources/Asset.h"
#include "engine/types/Types.h"

// The game's own content by path: relative to the resources folder, without an ending. The same path gives
// the same object every time. What is missing or broken is told in one line that names the file, and gives
// none.
namespace engine::resources {

// `folder` holds `resources` and `streaming`; empty: found beside the program or in the project.
void open(const std::string& folder);
const std::string& folder();
std::string streamingFolder();

struct TextAsset {
  std::string text;  // or bytes
};

// A settings asset that has something to do once its fields are read.
class IAfterLoad {
 public:
  virtual ~IAfterLoad() = default;
  virtual void loaded(const std::string& file) = 0;  // as it is authored, for messages
};

// The asset as an object of the wanted class; null when there is none. `wanted` may be a component or
// interface that a template carries.
void* load(std::string_view path, const std::type_info& wanted);
template <class T>
T* load(std::string_view path) {
  return static_cast<T*>(load(path, typeid(T)));
}
// Everything below a folder that is a T, sorted by path.
std::vector<std::pair<std::string, void*>> loadAll(std::string_view folder, const std::type_info& wanted);
template <class T>
std::vector<T*> loadAll(std::string_view folder) {
  std::vector<T*> found;
  for (auto& [path, asset] : loadAll(folder, typeid(T))) found.push_back(static_cast<T*>(asset));
  return found;
}
bool exists(std::string_view path);
std::string nameOf(std::string_view path);  // file name without folders and endings
// The name of a loaded asset, which is data: ids of items are such names. Empty for anything else.
const std::string& nameOfAsset(const void* mostDerived);
template <class T>
const std::string& nameOf(const T* asset) {
  if constexpr (std::is_polymorphic_v<T>)
    return nameOfAsset(dynamic_cast<const void*>(asset));
  else
    return nameOfAsset(asset);
}

// --- scenes -------------------------------------------------------------------------------------------
// Adds the objects of an authored scene; their creation callbacks have run when this returns.
void loadScene(std::string_view name);
std::shared_ptr<Operation> loadSceneOperation(std::string_view name);
void unloadScene(std::string_view name);
bool sceneLoaded(std::string_view name);

// --- kinds of files, registered by the modules that know them ------------------------------------------
struct Loaded {
  std::shared_ptr<void> object;  // most derived
  const std::type_info* type = nullptr;
};
template <class T>
Loaded loaded(std::shared_ptr<T> object) {
  const std::type_info* type = object ? &typeid(*object) : nullptr;
  void* at = nullptr;
  if constexpr (std::is_polymorphic_v<T>)
    at = dynamic_cast<void*>(object.get());
  else
    at = object.get();
  return {std::shared_ptr<void>(object, at), type};
}
// Gives the object made of a file's bytes; throws an Error that tells what is wrong with it.
using Loader =
    std::function<Loaded(const std::string& bytes, const std::string& file, const std::string& path)>;
// `makes`: the class the loader gives, null when that depends on the file.
bool addLoader(const char* ending, const std::type_info* makes, Loader loader);
// Called whenever a content folder with that file is opened.
bool whenOpened(const char* file, void (*then)());
// An asset that is no file of its own, such as a sprite of an atlas.
void addVirtual(std::string path, const std::type_info& makes, std::function<Loaded()> make);

std::string readFile(const std::string& file);  // throws an InputOutputError that names it
bool fileExists(const std::string& file);

}  // namespace engine::resources

// ASSET_LOADER(wav, ".wav", SoundClip, loadWave)
#define ASSET_LOADER(name, ending, Class, function) \
  [[maybe_unused]] static const bool name##Loader = \
      ::engine::resources::addLoader(ending, &typeid(Class), function);
