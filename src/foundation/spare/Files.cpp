/*
 * Implements file access on std::filesystem, statx and the engine's storage, and on top of it the
 * small classes that name a folder or a file. Operations collect a std::error_code and hand it to
 * check, which turns a failure into an exception that carries the path. Listings share one
 * template, which differs by iterator and by whether folders or files are wanted. FileDirectory
 * and FileWrapper hold only names and go to the disk anew with each operation.
 */
#include "foundation/spare/Files.h"

#include <fcntl.h>
#include <fmt/format.h>
#include <fnmatch.h>
#include <sys/stat.h>

#include <algorithm>
#include <filesystem>

#include "engine/core/FileError.h"
#include "engine/resources/Resources.h"
#include "engine/storage/Storage.h"
#include "foundation/runtime/DateHelper.h"

namespace fs = std::filesystem;

namespace Wrappers {
namespace {

void check(const std::error_code& error, const std::string& path) {
  if (error) throw engine::FileError(fmt::format("{}: {}", path, error.message()), error.value());
}

std::string told(const fs::path& entry, PathMode mode) {
  if (mode == PathMode::NameOnly) return entry.filename().string();
  std::string path = fs::absolute(entry).lexically_normal().string();
  if (mode == PathMode::FullPath) return path;
  if (mode != PathMode::EnginePath)
    throw engine::NotImplementedError(fmt::format("PathMode {} is not supported", static_cast<int>(mode)));
  const std::string data = fs::absolute(engine::resources::folder()).lexically_normal().string();
  // Each search goes on 6 characters further, the length of "Assets", so inserted text is not
  // searched again. With the folder /g/data, the path /g/data/a.txt becomes Assets/a.txt. An empty
  // folder path would match everywhere and never end, hence the test.
  for (std::size_t at = 0; !data.empty() && (at = path.find(data, at)) != std::string::npos; at += 6)
    path.replace(at, data.size(), "Assets");
  return path;
}

// The iterator type decides whether subfolders are entered. The pattern is held against the last
// part of the path only, and a backslash in it is an ordinary character.
template <class Iterator>
std::vector<std::string> list(const std::string& path, const std::string& pattern, PathMode mode,
                              bool folders) {
  std::vector<std::string> found;
  std::error_code error;
  for (Iterator at(path, error), end; !error && at != end; at.increment(error))
    if (at->is_directory(error) == folders &&
        fnmatch(pattern.c_str(), at->path().filename().c_str(), FNM_NOESCAPE) == 0)
      found.push_back(told(at->path(), mode));
  // A failure to open the folder or to advance ends the loop, and this throws instead of returning
  // half a list.
  check(error, path);
  // Directory iterators promise no order.
  std::sort(found.begin(), found.end());
  return found;
}

// Uses statx because plain stat does not tell when a file was created. Links are followed, so the
// times are those of the target.
struct statx timesOf(const std::string& path) {
  struct statx times{};
  if (::statx(AT_FDCWD, path.c_str(), 0, STATX_BTIME | STATX_MTIME, &times) != 0)
    check(std::error_code(errno, std::generic_category()), path);
  return times;
}
engine::DateTime utc(const struct statx_timestamp& time) {
  engine::DateTime at = DateTimeExtensions::ToDateTimeFromEpoch(time.tv_sec);
  // Adds the part below a second in units of 100 nanoseconds: 250,000,000 ns are 2,500,000 ticks.
  at.ticks += time.tv_nsec / 100;
  return at;
}

}  // namespace

std::fstream IFileSystem::CreateFileStream(const std::string& path, std::ios::openmode mode) const {
  std::fstream stream(path, mode | std::ios::binary);
  if (!stream) check(std::error_code(errno, std::generic_category()), path);
  return stream;
}
std::string IFileSystem::ReadAllText(const std::string& path) const {
  return engine::resources::readFile(path);
}
// An empty file gives an empty string and a failed read gives nullopt, so callers can tell them
// apart.
std::optional<std::string> IFileSystem::ReadAllBytesNoThrow(const std::string& path) const {
  try {
    return ReadAllText(path);
  } catch (const std::exception&) {
    return std::nullopt;
  }
}
void IFileSystem::WriteAllText(const std::string& path, std::string_view contents) const {
  // A bare file name has no parent path, and there is no folder to make then.
  if (fs::path folder = fs::path(path).parent_path(); !folder.empty()) CreateDirectory(folder.string());
  engine::storage::replaceFile(path, contents);
}
// Anything that exists and is not a folder counts. An error while asking gives false instead of an
// exception.
bool IFileSystem::FileExists(const std::string& path) const {
  std::error_code none;
  return fs::exists(path, none) && !fs::is_directory(path, none);
}
// fs::remove reports no error for a missing path and would also remove an empty folder. So the
// missing parent and the folder are ruled out first, each with an error code of its own.
void IFileSystem::DeleteFile(const std::string& path) const {
  std::error_code error, none;
  fs::path folder = fs::path(path).parent_path();
  if (!folder.empty() && !fs::exists(folder, none))
    error = std::make_error_code(std::errc::no_such_file_or_directory);
  else if (DirectoryExists(path))
    error = std::make_error_code(std::errc::is_a_directory);
  else
    fs::remove(path, error);
  check(error, path);
}
void IFileSystem::DeleteFileNoThrow(const std::string& path) const {
  try {
    DeleteFile(path);
  } catch (const std::exception&) {
  }
}

bool IFileSystem::DirectoryExists(const std::string& path) const {
  std::error_code none;
  return fs::is_directory(path, none);
}
// Makes missing parents too, and a folder that is already there is no error.
void IFileSystem::CreateDirectory(const std::string& path) const {
  std::error_code error;
  fs::create_directories(path, error);
  check(error, path);
}
// Without `recursive`, a folder that still has entries is refused with an error.
void IFileSystem::DeleteDirectory(const std::string& path, bool recursive) const {
  std::error_code error;
  if (recursive)
    fs::remove_all(path, error);
  else
    fs::remove(path, error);
  check(error, path);
}
std::string IFileSystem::PersistentDataPath() const {
  return engine::storage::persistentFolder();
}

std::vector<std::string> IFileSystem::EnumerateFiles(const std::string& path, const std::string& pattern,
                                                     PathMode mode, bool allDirectories) const {
  return allDirectories ? list<fs::recursive_directory_iterator>(path, pattern, mode, false)
                        : list<fs::directory_iterator>(path, pattern, mode, false);
}
std::vector<std::string> IFileSystem::EnumerateDirectories(const std::string& path,
                                                           const std::string& pattern, PathMode mode) const {
  return list<fs::directory_iterator>(path, pattern, mode, true);
}
engine::DateTime IFileSystem::FileCreationTimeUtc(const std::string& path) const {
  return utc(timesOf(path).stx_btime);
}
engine::DateTime IFileSystem::GetLastWriteTime(const std::string& path) const {
  return DateHelper::ToLocalTime(utc(timesOf(path).stx_mtime));
}

}  // namespace Wrappers

namespace {
// The classes below go through this one object, so overriding IFileSystem elsewhere does not
// change what they do.
const Wrappers::FileSystem files;
}

FileDirectory::FileDirectory(std::string path) : path_(std::move(path)) {
  // An empty path would turn every name into one relative to the working directory.
  if (path_.empty()) throw engine::ArgumentError("path cannot be null or empty");
}
std::string FileDirectory::GetPath(const std::string& name) const {
  return (fs::path(path_) / name).string();
}
void FileDirectory::Ensure() const {
  files.CreateDirectory(path_);
}
void FileDirectory::Delete() const {
  // A folder that is not there counts as deleted.
  if (!files.DirectoryExists(path_)) return;
  try {
    files.DeleteDirectory(path_, true);
  } catch (const engine::InputOutputError&) {  // something was still held for a moment
    // There is just one more attempt; if it fails too, the exception reaches the caller.
    files.DeleteDirectory(path_, true);
  }
}
FileWrapper FileDirectory::GetFile(const std::string& name) const {
  return FileWrapper(name, *this);
}
std::vector<FileWrapper> FileDirectory::IterateFiles(const std::string& searchPattern) const {
  std::vector<FileWrapper> found;
  // Takes bare names from this folder alone, since each FileWrapper joins its name to the
  // directory again.
  for (std::string& name : files.EnumerateFiles(path_, searchPattern, Wrappers::PathMode::NameOnly))
    found.emplace_back(std::move(name), *this);
  return found;
}

std::string FileWrapper::ReadAllBytes() const {
  return files.ReadAllText(Directory.GetPath(Name));
}
void FileWrapper::WriteAllBytes(std::string_view bytes) const {
  // Goes past WriteAllText, which would create the folder.
  engine::storage::replaceFile(Directory.GetPath(Name), bytes);
}
FileWrapper FileWrapper::Rename(const std::string& newName) const {
  std::string from = Directory.GetPath(Name), to = Directory.GetPath(newName);
  std::error_code error;
  // fs::rename would silently replace an existing file, so a taken name is refused beforehand.
  if (fs::exists(to))
    error = std::make_error_code(std::errc::file_exists);
  else
    fs::rename(from, to, error);
  Wrappers::check(error, to);
  // This object keeps the old name; only the returned one refers to the renamed file.
  return FileWrapper(newName, Directory);
}
void FileWrapper::Delete() const {
  files.DeleteFile(Directory.GetPath(Name));
}
bool FileWrapper::Exists() const {
  return files.FileExists(Directory.GetPath(Name));
}
