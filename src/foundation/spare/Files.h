#pragma once

#include <cstdint>
#include <fstream>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/Environment.h"

// Files outside the game's content. What the system refuses is an InputOutputError that names the path.
namespace Wrappers {

// How a listing tells its entries: by name, by absolute path, or by path below "Assets".
enum class PathMode : std::int32_t { NameOnly = 0, FullPath = 1, EnginePath = 2 };

class IFileSystem {
 public:
  virtual ~IFileSystem() = default;

  virtual std::fstream CreateFileStream(const std::string& path, std::ios::openmode mode) const;
  virtual std::string ReadAllText(const std::string& path) const;  // or bytes
  virtual std::optional<std::string> ReadAllBytesNoThrow(const std::string& path) const;
  // Replaces the file as a whole; a missing folder is made.
  virtual void WriteAllText(const std::string& path, std::string_view contents) const;
  virtual bool FileExists(const std::string& path) const;
  virtual void DeleteFile(const std::string& path) const;  // a missing file is no error, a missing folder is
  virtual void DeleteFileNoThrow(const std::string& path) const;

  virtual bool DirectoryExists(const std::string& path) const;
  virtual void CreateDirectory(const std::string& path) const;
  virtual void DeleteDirectory(const std::string& path, bool recursive) const;
  virtual std::string PersistentDataPath() const;

  // Sorted; `pattern` knows * and ?.
  virtual std::vector<std::string> EnumerateFiles(const std::string& path, const std::string& pattern,
                                                  PathMode mode, bool allDirectories = false) const;
  virtual std::vector<std::string> EnumerateDirectories(const std::string& path, const std::string& pattern,
                                                        PathMode mode) const;
  virtual engine::DateTime FileCreationTimeUtc(const std::string& path) const;
  virtual engine::DateTime GetLastWriteTime(const std::string& path) const;  // local time
};
using FileSystem = IFileSystem;

}  // namespace Wrappers

class FileWrapper;

// Names a folder; nothing is touched before an operation asks for it.
class FileDirectory {
 public:
  explicit FileDirectory(std::string path);
  const std::string& Path() const { return path_; }
  std::string GetPath(const std::string& name) const;  // a rooted name stands for itself
  void Ensure() const;
  void Delete() const;  // with everything in it; links are not followed
  FileDirectory GetSubDirectory(const std::string& name) const { return FileDirectory(GetPath(name)); }
  FileWrapper GetFile(const std::string& name) const;
  std::vector<FileWrapper> IterateFiles(const std::string& searchPattern) const;

 private:
  std::string path_;
};

// Names a file of a folder.
class FileWrapper {
 public:
  FileWrapper(std::string name, FileDirectory directory)
      : Name(std::move(name)), Directory(std::move(directory)) {}
  std::string ReadAllBytes() const;
  void WriteAllBytes(std::string_view bytes) const;  // the folder must exist
  FileWrapper Rename(const std::string& newName) const;
  void Delete() const;
  bool Exists() const;

  std::string Name;
  FileDirectory Directory;
};
