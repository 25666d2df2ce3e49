#include "engine/storage/Storage.h"

#include <fcntl.h>
#include <fmt/format.h>
#include <unistd.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <filesystem>

#include "engine/core/Environment.h"
#include "engine/core/FileError.h"
#include "engine/resources/Resources.h"
#include "engine/types/JsonText.h"

namespace engine::storage {
namespace {

struct Store {
  std::string folder;
  Table entries;  // integers, doubles (floats) and texts
  bool changed = false;
};

Store& store() {
  static Store* s = new Store;
  return *s;
}

std::string file() {
  return store().folder + "/store.json";
}

std::string userFolder() {
  if (const char* data = std::getenv("XDG_DATA_HOME"); data && *data) return std::string(data) + "/dunmere";
  const char* home = std::getenv("HOME");
  return std::string(home && *home ? home : "/tmp") + "/.local/share/dunmere";
}

void set(std::string_view key, Value value) {
  store().entries.set(key, std::move(value));
  store().changed = true;
}

}  // namespace

void open(const std::string& folder) {
  Store& s = store();
  s.folder = folder.empty() ? userFolder() : folder;
  s.entries.clear();
  s.changed = false;
  std::error_code fault;
  std::filesystem::create_directories(s.folder, fault);
  if (!std::filesystem::exists(file(), fault)) return;
  try {
    Value kept = readJson(resources::readFile(file()), file());
    if (Table* t = kept.asTable())
      for (auto& [key, value] : *t) {
        // Texts stand as they are, numbers as {"i": 1} and {"f": 0.5}.
        if (value.isText())
          s.entries.set(key, value);
        else if (value["i"].isNumber())
          s.entries.set(key, static_cast<std::int64_t>(std::clamp(value["i"].number(), -0x1p31, 0x1p31 - 1)));
        else if (value["f"].isNumber())
          s.entries.set(key, value["f"].number());
      }
  } catch (const std::exception& e) {
    logError(e.what());
    std::filesystem::rename(file(), file() + ".broken", fault);  // never overwritten unseen
  }
}

const std::string& persistentFolder() {
  return store().folder;
}

std::int32_t getInt(std::string_view key, std::int32_t otherwise) {
  const Value* v = store().entries.find(key);
  return v && v->asInteger() ? static_cast<std::int32_t>(*v->asInteger()) : otherwise;
}
float getFloat(std::string_view key, float otherwise) {
  const Value* v = store().entries.find(key);
  return v && v->asDouble() ? static_cast<float>(*v->asDouble()) : otherwise;
}
std::string getText(std::string_view key, std::string_view otherwise) {
  const Value* v = store().entries.find(key);
  return v ? v->text(otherwise) : std::string(otherwise);
}
void setInt(std::string_view key, std::int32_t value) {
  set(key, static_cast<std::int64_t>(value));
}
void setFloat(std::string_view key, float value) {
  set(key, static_cast<double>(value));
}
void setText(std::string_view key, std::string value) {
  set(key, std::move(value));
}
bool has(std::string_view key) {
  return store().entries.has(key);
}
void erase(std::string_view key) {
  store().changed |= store().entries.erase(key);
}
void eraseAll() {
  store().changed |= !store().entries.empty();
  store().entries.clear();
}
Value exportAll() {
  return Table(store().entries);
}

bool saveToDisk() {
  Store& s = store();
  if (!s.changed || s.folder.empty()) return true;
  Table out;
  for (const auto& [key, value] : s.entries) {
    if (value.isText())
      out.set(key, value);
    else
      out.set(key, Table{{value.isInteger() ? "i" : "f", value}});
  }
  try {
    replaceFile(file(), writeJson(std::move(out), true, 1));
    s.changed = false;
    return true;
  } catch (const std::exception& e) {
    logError(e.what());
    return false;
  }
}

void replaceFile(const std::string& target, std::string_view bytes) {
  std::string temporary = target + ".new";
  auto fail = [&](const char* what) {
    const int code = errno;
    return FileError(fmt::format("{}: {}: {}", target, what, std::strerror(code)), code);
  };
  int out = ::open(temporary.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0600);
  if (out < 0) throw fail("can't be written");
  while (!bytes.empty()) {
    ssize_t written = ::write(out, bytes.data(), bytes.size());
    if (written < 0 && errno == EINTR) continue;
    if (written < 0) {
      auto error = fail("can't be written");
      ::close(out);
      throw error;
    }
    bytes.remove_prefix(static_cast<std::size_t>(written));
  }
  bool flushed = ::fsync(out) == 0;
  if (::close(out) != 0 || !flushed) throw fail("can't be written whole");
  if (std::rename(temporary.c_str(), target.c_str()) != 0) throw fail("can't be replaced");
  int folder =
      ::open(std::filesystem::path(target).parent_path().c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
  if (folder >= 0) {
    ::fsync(folder);
    ::close(folder);
  }
}

}  // namespace engine::storage
