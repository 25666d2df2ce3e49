#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/resources/Resources.h"

namespace engine {

class ZipFile;

// A package of assets: a zip file with a "bundle.json" that lists them, or a folder with or without one. Two
// openings of one bundle are two handles with objects of their own. Names are found short ("LevelDatabase")
// or as the path with or without its endings, whatever the case. References in its files look into the bundle
// first, then into the resources.
class Bundle {
 public:
  // Null when the file is absent, without a log line; null with one when it is broken, or with `fault` in its
  // place.
  static std::shared_ptr<Bundle> openFile(const std::string& path, std::string* fault = nullptr);
  ~Bundle() { unload(false); }

  const std::string& name() const { return name_; }
  const std::string& file() const { return file_; }
  bool contains(std::string_view name) const;
  const std::vector<std::string>& scenePaths() const { return scenes_; }
  // The objects of one of its scenes, for resources::loadSceneOperation; throws when it can't be read.
  resources::Loaded readScene(std::string_view name);

  void* load(std::string_view name, const std::type_info& wanted);
  template <class T>
  T* load(std::string_view name) {
    return static_cast<T*>(load(name, typeid(T)));
  }
  template <class T>
  std::vector<T*> loadAll() {
    std::vector<T*> found;
    for (Entry& e : entries_)
      if (void* asset = loadEntry(e, typeid(T))) found.push_back(static_cast<T*>(asset));
    return found;
  }
  // True destroys everything loaded from it, false keeps it for good.
  void unload(bool withObjects);
  // Destroys everything loaded from it at the end of this frame, when what is destroyed now no longer looks
  // at it.
  static void unloadWithFrame(std::shared_ptr<Bundle> bundle);

 private:
  struct Entry {
    std::string name, path;
    resources::Loaded asset;
    bool tried = false;
  };
  static bool is(const Entry& entry, std::string_view lowerCaseName);
  void* loadEntry(Entry& entry, const std::type_info& wanted);
  std::string bytes(const std::string& path) const;
  void listFolder();

  std::string file_, name_;
  std::shared_ptr<const ZipFile> zip_;  // none for a folder
  std::vector<Entry> entries_;
  std::vector<std::string> scenes_;
};

namespace resources {
// Adds a scene of a bundle, which must stay open as long as the scene is there. `name` becomes the name it
// has in the world: another one while a scene of that name is there already, as when one level follows
// another.
std::shared_ptr<Operation> loadSceneOperation(Bundle& bundle, std::string& name);
}  // namespace resources

// The files of a zip archive, checked against its lengths.
class ZipFile {
 public:
  explicit ZipFile(std::string bytes, std::string file);  // throws an InputOutputError that names the file
  std::vector<std::string> names() const;
  std::string read(std::string_view name) const;

 private:
  struct Entry {
    std::string name;
    std::uint32_t method, packed, size, crc, offset;
  };
  std::string bytes_, file_;
  std::vector<Entry> entries_;
};

}  // namespace engine
