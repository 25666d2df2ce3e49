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
// or as the lower-case path with its ending, whatever the case.
class Bundle {
 public:
  // Null when the file is absent, without a log line; null with one when it is broken.
  static std::shared_ptr<Bundle> openFile(const std::string& path);
  ~Bundle() { unload(false); }

  const std::string& name() const { return name_; }
  const std::string& file() const { return file_; }
  bool contains(std::string_view name) const { return find(name) != nullptr; }
  const std::vector<std::string>& scenePaths() const { return scenes_; }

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

 private:
  struct Entry {
    std::string name, path;
    resources::Loaded asset;
    bool tried = false;
  };
  const Entry* find(std::string_view name) const;
  void* loadEntry(Entry& entry, const std::type_info& wanted);
  std::string bytes(const std::string& path) const;
  void listFolder();

  std::string file_, name_;
  std::shared_ptr<const ZipFile> zip_;  // none for a folder
  std::vector<Entry> entries_;
  std::vector<std::string> scenes_;
};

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
