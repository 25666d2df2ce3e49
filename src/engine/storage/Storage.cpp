#include "engine/storage/Storage.h"

#include <fcntl.h>
#include <fmt/format.h>
#include <unistd.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <vector>

#include "engine/core/Environment.h"
#include "engine/core/FileError.h"
#include "engine/resources/Resources.h"
#include "engine/storage/Codecs.h"
#include "engine/types/JsonText.h"

namespace engine::storage {
namespace {

struct Store {
  std::string folder;
  Table entries;  // integers, doubles (floats) and texts
  Table before;   // those of the version before the one that was opened
  bool changed = false;
  bool standsTwice = false;  // the newest version is also the one before
};

Store& store() {
  static Store* s = new Store;
  return *s;
}

std::string file() {
  return store().folder + "/store.json";
}
// The version that the newest one replaced.
std::string fileBefore() {
  return store().folder + "/store.before.json";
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

// --- reading ------------------------------------------------------------------------------------------

// Texts stand as they are, numbers as {"i": 1} and {"f": 0.5}.
void takeEntry(const std::string& key, const Value& value, Table& to) {
  if (value.isText())
    to.set(key, value);
  else if (value["i"].isNumber())
    to.set(key, static_cast<std::int64_t>(std::clamp(value["i"].number(), -0x1p31, 0x1p31 - 1)));
  else if (value["f"].isNumber())
    to.set(key, value["f"].number());
  else
    throw FormatError(fmt::format("\"{}\" is no entry", key));
}

// The last entry of the file is a digest of the others.
constexpr const char* digestKey = "digest";

std::string digestOf(const Table& document) {
  return codecs::toHex(codecs::sha256(writeJson(document)));
}

// Takes the digest out. False when it, its name or another entry was changed since. A store without one, as
// older games have written it, is sound when it reads well.
bool takeDigest(Table& document) {
  if (document.size() == 0) return true;
  const auto [name, value] = *std::prev(document.end());
  document.erase(name);
  const bool isDigest = value == Value(digestOf(document));
  if (name != digestKey && !isDigest) document.set(name, value);
  return isDigest == (name == digestKey);
}

// The entries of a damaged document as texts. Each begins a line, which no damage inside another one hides.
// False when the document's end is missing.
bool cutEntries(std::string_view text, std::vector<std::string_view>& parts) {
  constexpr std::string_view start = "\n \"", end = "\n}";
  const std::size_t last = text.rfind(end);
  const bool whole = last != text.npos && text.find_first_not_of("\n", last + end.size()) == text.npos;
  if (whole) text = text.substr(0, last);
  for (std::size_t at = text.find(start), next; at != text.npos; at = next) {
    next = text.find(start, at + 1);
    std::string_view part = text.substr(at, next - at);
    if (part.ends_with(',')) part.remove_suffix(1);
    parts.push_back(part);
  }
  return whole;
}

struct Reading {
  Table entries;
  std::string fault;  // the first one; empty for a sound document
  bool whole = true;
};

// One that can't be read just now is not damaged: this throws.
Reading readEntries(const std::string& name) {
  std::string text = resources::readFile(name);
  Reading result;
  try {
    Value document = readJson(text, name);
    if (!document.isTable()) throw FormatError(name + ": this is no store");
    if (!takeDigest(*document.asTable())) result.fault = name + ": something in it was changed";
    for (const auto& [key, value] : *document.asTable()) takeEntry(key, value, result.entries);
    return result;
  } catch (const std::exception& e) {
    result.fault = e.what();
  }
  result.entries.clear();
  std::vector<std::string_view> parts;
  result.whole = cutEntries(text, parts);
  for (std::string_view part : parts) {
    try {
      Value entry = readJson(fmt::format("{{{}}}", part), name);
      for (const auto& [key, value] : *entry.asTable())
        if (key != digestKey) takeEntry(key, value, result.entries);
    } catch (const std::exception&) {  // told with the first fault
    }
  }
  return result;
}

// Never over one that was set aside before.
std::string setAside(const std::string& name) {
  std::string aside = name + ".broken";
  std::error_code fault;
  for (int n = 2; std::filesystem::exists(aside, fault); ++n) aside = fmt::format("{}.broken{}", name, n);
  std::filesystem::rename(name, aside, fault);
  return aside;
}

void readStore(Store& s) {
  const bool stands = std::filesystem::exists(file());
  Reading newest, before;
  if (stands) newest = readEntries(file());
  const bool sound = stands && newest.fault.empty();
  try {
    if (std::filesystem::exists(fileBefore())) before = readEntries(fileBefore());
  } catch (const InputOutputError&) {
    if (!sound) throw;
  }
  s.before = std::move(before.entries);
  s.entries = std::move(newest.entries);
  if (sound) return;
  const bool anyBefore = !s.before.empty();
  if (!stands || (anyBefore && (before.fault.empty() || !newest.whole)))
    s.entries = s.before;
  else  // one that was erased just then returns too: the damage may have taken any name
    for (const auto& [key, value] : s.before)
      if (!s.entries.has(key)) s.entries.set(key, value);
  if (!stands) return;  // nothing yet, or a save that ended before its last step
  logError(fmt::format("{}. The damaged store is kept as {}; {} entries{} go on", newest.fault,
                       setAside(file()), s.entries.size(),
                       anyBefore && before.fault.empty() ? " of the version before" : ""));
  s.changed = true;
}

}  // namespace

void open(const std::string& folder) {
  Store& s = store();
  s.folder = folder.empty() ? userFolder() : folder;
  s.entries.clear();
  s.before.clear();
  s.changed = s.standsTwice = false;
  std::error_code fault;
  std::filesystem::create_directories(s.folder, fault);
  try {
    readStore(s);
  } catch (...) {
    s.folder.clear();  // nothing may be written over what stands there
    throw;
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
std::string textBefore(std::string_view key) {
  const Value* v = store().before.find(key);
  return v ? v->text() : std::string();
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
  out.set(digestKey, digestOf(out));
  try {
    replaceFile(file(), writeJson(std::move(out), true, 1), fileBefore());
    s.changed = s.standsTwice = false;
    return true;
  } catch (const std::exception& e) {
    logError(e.what());
    return false;
  }
}

bool saveTwiceToDisk() {
  Store& s = store();
  if (!saveToDisk()) return false;
  if (s.standsTwice) return true;
  s.changed = true;
  return s.standsTwice = saveToDisk();
}

void replaceFile(const std::string& target, std::string_view bytes, const std::string& keepOldAs) {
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
  if (!keepOldAs.empty() && std::rename(target.c_str(), keepOldAs.c_str()) != 0 && errno != ENOENT)
    throw fail("can't be kept");
  if (std::rename(temporary.c_str(), target.c_str()) != 0) throw fail("can't be replaced");
  int folder =
      ::open(std::filesystem::path(target).parent_path().c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
  if (folder >= 0) {
    ::fsync(folder);
    ::close(folder);
  }
}

}  // namespace engine::storage
