/*
 * Opens bundles from a folder or from a zip archive held in memory, and hands out the assets and
 * scenes in them. openFile fills the lists of entries and scenes; assets are decoded when load or
 * loadAll asks, and the result then stays in its entry until unload. While an entry or a scene is
 * decoded, a ReadingFrom guard makes its references look into the same bundle first. Bundles given
 * to unloadWithFrame wait in a shared list that two hooks empty. The zip reader indexes its
 * archive once and checks a file's contents when that file is read.
 */
#include "engine/resources/Bundle.h"

#include <fmt/format.h>
#include <zlib.h>

#include <algorithm>
#include <filesystem>

#include "engine/core/App.h"
#include "engine/core/Errors.h"
#include "engine/resources/Loaders.h"
#include "engine/types/JsonText.h"

namespace engine {
namespace {

// Changes ASCII letters only, so the result does not depend on the locale; other bytes pass as
// they are.
std::string lower(std::string_view text) {
  std::string result(text);
  for (char& c : result)
    if (c >= 'A' && c <= 'Z') c = static_cast<char>(c + 32);
  return result;
}

}  // namespace

// Parts between slashes are compared whole: "a/../b" gives "a", then ".." and is refused, while
// "a..b" is a single part and passes.
bool resources::staysInside(std::string_view path) {
  if (path.empty() || path[0] == '/' || path.find('\\') != path.npos || path.find('\0') != path.npos)
    return false;
  // After a trailing slash `at` equals the size, which substr still accepts and answers with an
  // empty part.
  for (std::size_t at = 0; at <= path.size();) {
    std::size_t end = std::min(path.find('/', at), path.size());
    if (path.substr(at, end - at) == "..") return false;
    at = end + 1;
  }
  return true;
}

std::shared_ptr<Bundle> Bundle::openFile(const std::string& path, std::string* fault) {
  std::error_code none;
  if (!std::filesystem::exists(path, none)) return nullptr;
  try {
    auto bundle = std::make_shared<Bundle>();
    bundle->file_ = path;
    if (!std::filesystem::is_directory(path, none))
      bundle->zip_ = std::make_shared<ZipFile>(resources::readFile(path), path);
    // For a zip this path serves only for messages; the list itself is read through bytes().
    std::string listFile = path + "/bundle.json";
    if (!bundle->zip_ && !std::filesystem::exists(listFile, none)) {
      bundle->name_ = resources::nameOf(path);
      bundle->listFolder();
      return bundle;
    }
    Value list = readJson(bundle->bytes("bundle.json"), listFile);
    bundle->name_ = list["name"].text(resources::nameOf(path));
    if (const List* assets = list["assets"].asList())
      for (const Value& a : *assets) {
        Entry e{a["name"].text(), a["path"].text(), {}, false};
        // One bad entry refuses the whole bundle. Scene paths are not checked here but in
        // readScene.
        if (e.name.empty() || !resources::staysInside(e.path))
          throw FormatError(
              fmt::format("{}: \"{}\" at \"{}\" is no asset of a bundle", listFile, e.name, e.path));
        bundle->entries_.push_back(std::move(e));
      }
    if (const List* scenes = list["scenes"].asList())
      for (const Value& s : *scenes) bundle->scenes_.push_back(s.text());
    return bundle;
  } catch (const std::exception&) {
    std::string what = resources::asAuthored(describe(std::current_exception()));
    if (fault)
      *fault = std::move(what);
    else
      logError(what);
    return nullptr;
  }
}

// A folder without a list holds all its files, each under its own name.
void Bundle::listFolder() {
  for (const auto& at : std::filesystem::recursive_directory_iterator(file_))
    if (at.is_regular_file()) {
      std::string path = at.path().lexically_relative(file_).generic_string();
      if (path.ends_with(".scene.json"))
        scenes_.push_back(path);
      else
        entries_.push_back({resources::nameOf(path), path, {}, false});
    }
  // The order of a directory walk is unspecified; sorting fixes which of several matching entries
  // load tries first.
  std::sort(scenes_.begin(), scenes_.end());
  std::sort(entries_.begin(), entries_.end(), [](const Entry& a, const Entry& b) { return a.path < b.path; });
}

std::string Bundle::bytes(const std::string& path) const {
  if (zip_) return zip_->read(path);
  return resources::readFile(file_ + "/" + path);
}

// Expects `name` in lower case already. For the path "art/sea.png" both "art/sea" and
// "art/sea.png" match, but "art" does not, since a shortened path has to reach past the last
// slash. Without a slash, npos + 1 wraps to 0.
bool Bundle::is(const Entry& entry, std::string_view name) {
  if (lower(entry.name) == name) return true;
  const std::string path = lower(entry.path);
  return path == name ||
         (name.size() > path.rfind('/') + 1 && path.starts_with(name) && path[name.size()] == '.');
}

bool Bundle::contains(std::string_view name) const {
  const std::string wanted = lower(name);
  return std::any_of(entries_.begin(), entries_.end(), [&](const Entry& e) { return is(e, wanted); });
}

// An entry that fits by name but can't hold the wanted type, or fails to load, does not end the
// search: a later one may still answer.
void* Bundle::load(std::string_view name, const std::type_info& wanted) {
  const std::string lowerCase = lower(name);
  for (Entry& e : entries_) {
    if (!is(e, lowerCase)) continue;
    const resources::FileKind* kind = resources::kindOf(e.path);
    if (!kind || !resources::mayHold(kind->makes, wanted)) continue;
    if (void* asset = loadEntry(e, wanted)) return asset;
  }
  return nullptr;
}

// Decodes the file anew on each call and keeps nothing, so the result belongs to the caller.
// Unlike asset names, scene names must match in case. Only the first path of that name counts: if
// it is refused, the scene is reported as absent.
resources::Loaded Bundle::readScene(std::string_view name) {
  for (const std::string& path : scenes_) {
    if (resources::nameOf(path) != name) continue;
    const resources::FileKind* kind = resources::kindOf(path);
    if (!path.ends_with(".scene.json") || !kind || !resources::staysInside(path)) break;
    resources::ReadingFrom self(this);
    return kind->load(bytes(path), file_ + "/" + path, std::string(name));
  }
  throw FormatError(fmt::format("{}: there is no scene \"{}\"", file_, name));
}

void* Bundle::loadEntry(Entry& entry, const std::type_info& wanted) {
  if (!entry.tried) {
    // Set before loading, so that an asset which leads back to itself gets null instead of
    // recursing without end, and a broken file is logged once rather than at each request.
    entry.tried = true;
    resources::ReadingFrom self(this);
    try {
      std::string file = file_ + "/" + entry.path;
      const resources::FileKind* kind = resources::kindOf(entry.path);
      if (kind) entry.asset = kind->load(bytes(entry.path), file, entry.name);
      resources::remember(entry.asset, entry.name);
    } catch (const std::exception&) {
      logError(resources::asAuthored(describe(std::current_exception())));
    }
  }
  return resources::as(entry.asset, wanted);
}

// Afterwards the entries are as if never tried, so a later load decodes them again and makes new
// objects. The destructor's own call then finds nothing left to keep.
void Bundle::unload(bool withObjects) {
  // Their users hold plain pointers to them.
  static auto* kept = new std::vector<std::shared_ptr<void>>;
  for (Entry& e : entries_) {
    // The name is stored under the object's address, so it has to be forgotten before the asset is
    // released below.
    if (withObjects)
      resources::forget(e.asset);
    else if (e.asset.object)
      kept->push_back(e.asset.object);
    e.asset = {};
    e.tried = false;
  }
}

namespace {

std::vector<std::shared_ptr<Bundle>>& leaving() {
  static auto* all = new std::vector<std::shared_ptr<Bundle>>;
  return *all;
}
void unloadLeaving() {
  // The list is emptied before the walk: a bundle queued while objects are being destroyed lands
  // in the fresh list and waits for the next run.
  for (const auto& bundle : std::exchange(leaving(), {})) bundle->unload(true);
}
FRAME_PART(Layout, -100, unloadLeaving)
LOAD_HOOK(Reset, 1000, unloadLeaving)

}  // namespace

void Bundle::unloadWithFrame(std::shared_ptr<Bundle> bundle) {
  if (bundle) leaving().push_back(std::move(bundle));
}

// --- zip ------------------------------------------------------------------------------------------------

namespace {

// Lowest byte first, as zip stores its numbers: the bytes 34 12 give 0x1234. It checks no bounds;
// callers make sure that at + size lies within the bytes.
std::uint32_t number(const std::string& bytes, std::size_t at, int size) {
  std::uint32_t n = 0;
  for (int i = 0; i < size; ++i)
    n |= static_cast<std::uint32_t>(static_cast<unsigned char>(bytes[at + i])) << (8 * i);
  return n;
}

constexpr std::uint32_t mostUnpacked = 512u << 20, mostRatio = 1032;  // of the packing method

}  // namespace

ZipFile::ZipFile(std::string bytes, std::string file) : bytes_(std::move(bytes)), file_(std::move(file)) {
  auto wrong = [&] { return InputOutputError(file_ + ": not a whole zip file"); };
  constexpr std::size_t endSize = 22, entrySize = 46;
  if (bytes_.size() < endSize) throw wrong();
  // The end record may be followed by a comment of up to 65535 bytes, so its signature is sought
  // backwards from the last place it can start. With 100 bytes the search runs from 78 down to 0.
  std::size_t end = bytes_.size() - endSize, least = end > 65535 ? end - 65535 : 0;
  while (number(bytes_, end, 4) != 0x06054B50) {
    if (end == least) throw wrong();
    --end;
  }
  std::size_t count = number(bytes_, end + 10, 2), at = number(bytes_, end + 16, 4);
  for (std::size_t i = 0; i < count; ++i) {
    if (at + entrySize > bytes_.size() || number(bytes_, at, 4) != 0x02014B50) throw wrong();
    std::size_t nameSize = number(bytes_, at + 28, 2);
    std::size_t next = at + entrySize + nameSize + number(bytes_, at + 30, 2) + number(bytes_, at + 32, 2);
    if (next > bytes_.size()) throw wrong();
    entries_.push_back({bytes_.substr(at + entrySize, nameSize), number(bytes_, at + 10, 2),
                        number(bytes_, at + 20, 4), number(bytes_, at + 24, 4), number(bytes_, at + 16, 4),
                        number(bytes_, at + 42, 4)});
    at = next;
  }
}

std::vector<std::string> ZipFile::names() const {
  std::vector<std::string> names;
  for (const Entry& e : entries_) names.push_back(e.name);
  return names;
}

std::string ZipFile::read(std::string_view name) const {
  auto e = std::find_if(entries_.begin(), entries_.end(), [&](const Entry& x) { return x.name == name; });
  if (e == entries_.end()) throw InputOutputError(fmt::format("{}: holds no \"{}\"", file_, name));
  auto wrong = [&] { return InputOutputError(fmt::format("{}: \"{}\" is broken", file_, name)); };
  std::size_t at = e->offset;
  if (at + 30 > bytes_.size() || number(bytes_, at, 4) != 0x04034B50) throw wrong();
  // The local header has its own name and extra lengths, which may differ from those in the
  // directory, so the data's start is computed from these.
  at += 30 + number(bytes_, at + 26, 2) + number(bytes_, at + 28, 2);
  // `at` is checked first, so the subtraction can't wrap below zero.
  if (at > bytes_.size() || e->packed > bytes_.size() - at || e->size > mostUnpacked) throw wrong();
  std::string result;
  if (e->method == 0) {
    if (e->size != e->packed) throw wrong();
    result = bytes_.substr(at, e->size);
  } else if (e->method == 8) {
    // Refuses an impossible size before memory is set aside for it: 10 packed bytes may claim up
    // to 11351, since 11351 / 1032 is still 10.
    if (e->size / mostRatio > e->packed) throw wrong();
    result.resize(e->size);
    z_stream z{};
    // Negative window bits mean raw deflate data without a zlib header, which is how zip stores
    // it.
    if (inflateInit2(&z, -MAX_WBITS) != Z_OK) throw wrong();
    z.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(bytes_.data() + at));
    z.avail_in = e->packed;
    z.next_out = reinterpret_cast<Bytef*>(result.data());
    z.avail_out = e->size;
    int outcome = inflate(&z, Z_FINISH);
    // Both are needed: the stream must have ended, and with exactly the promised length.
    bool whole = outcome == Z_STREAM_END && z.total_out == e->size;
    inflateEnd(&z);
    if (!whole) throw wrong();
  } else {
    throw wrong();
  }
  if (crc32(0, reinterpret_cast<const Bytef*>(result.data()), static_cast<uInt>(result.size())) != e->crc)
    throw wrong();
  return result;
}

}  // namespace engine
