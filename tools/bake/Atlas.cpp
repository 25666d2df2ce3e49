#include "bake/Atlas.h"

#include <fcntl.h>
#include <fmt/format.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>
#include <zstd.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <memory>
#include <regex>
#include <stdexcept>

#include "engine/types/JsonText.h"

#define STB_IMAGE_IMPLEMENTATION
#define STBI_ONLY_PNG
#define STB_RECT_PACK_IMPLEMENTATION
#pragma clang diagnostic push
#pragma clang diagnostic ignored "-Wunused-function"
#include <stb/stb_image.h>
#include <stb/stb_rect_pack.h>
#pragma clang diagnostic pop

extern char** environ;

namespace bake {
namespace fs = std::filesystem;
using engine::List;
using engine::Table;
using engine::Value;
namespace {

// Room around a sprite, filled with its edge: keeps neighbours apart down to the fourth mip level.
constexpr int padding = 8;
// The largest texture that every phone takes, and what the sides of a texture are multiples of.
constexpr int largest = 2048, step = 32;
constexpr std::uint32_t premultiplied = 1;

struct Picture {
  int width = 0, height = 0;
  std::vector<std::uint8_t> rgba;  // premultiplied, first row on top

  Picture() = default;
  Picture(int w, int h) : width(w), height(h), rgba(static_cast<std::size_t>(w) * h * 4) {}
  std::uint8_t* at(int x, int y) { return &rgba[(static_cast<std::size_t>(y) * width + x) * 4]; }
  const std::uint8_t* at(int x, int y) const { return const_cast<Picture*>(this)->at(x, y); }
};

struct Sprite {
  fs::path file;
  std::string name, svg;
  Picture picture;
  int x = 0, y = 0;  // in the atlas, from the upper left
};

// Runs the renderer; its complaint becomes the error.
Picture draw(const Sprite& sprite, double pixelsPerUnit) {
  std::smatch box;
  static const std::regex viewBox(
      R"re(viewBox\s*=\s*["']\s*[-\d.]+[\s,]+[-\d.]+[\s,]+([\d.]+)[\s,]+([\d.]+)\s*["'])re");
  if (!std::regex_search(sprite.svg, box, viewBox))
    throw std::runtime_error(fmt::format("{}: has no viewBox", sprite.file.string()));
  auto pixels = [&](int i) {
    return std::max(1, static_cast<int>(std::lround(std::stod(box[i]) / 100 * pixelsPerUnit)));
  };
  int width = pixels(1), height = pixels(2);

  char png[] = "/tmp/dunmere-bake-XXXXXX";
  close(mkstemp(png));
  std::string complaint = std::string(png) + ".txt";
  std::vector<std::string> words = {
      "rsvg-convert", "--width", std::to_string(width), "--height", std::to_string(height),
      "--output",     png,       sprite.file.string()};
  std::vector<char*> arguments;
  for (auto& word : words) arguments.push_back(word.data());
  arguments.push_back(nullptr);
  posix_spawn_file_actions_t files;
  posix_spawn_file_actions_init(&files);
  posix_spawn_file_actions_addopen(&files, 2, complaint.c_str(), O_WRONLY | O_CREAT | O_TRUNC, 0600);
  pid_t child = 0;
  int status = posix_spawnp(&child, "rsvg-convert", &files, nullptr, arguments.data(), environ);
  posix_spawn_file_actions_destroy(&files);
  if (status == 0) waitpid(child, &status, 0);
  std::string said = fs::exists(complaint) ? readFile(complaint) : "rsvg-convert cannot be started";
  fs::remove(complaint);
  int w = 0, h = 0, channels = 0;
  std::unique_ptr<stbi_uc, void (*)(void*)> bytes(status ? nullptr : stbi_load(png, &w, &h, &channels, 4),
                                                  stbi_image_free);
  fs::remove(png);
  if (!bytes || w != width || h != height) {
    std::replace(said.begin(), said.end(), '\n', ' ');
    throw std::runtime_error(fmt::format("{}: cannot be drawn: {}", sprite.file.string(), said));
  }

  Picture picture(w, h);
  for (std::size_t i = 0; i < picture.rgba.size(); i += 4) {
    int alpha = bytes.get()[i + 3];
    for (int c = 0; c < 3; c++)
      picture.rgba[i + c] = static_cast<std::uint8_t>((bytes.get()[i + c] * alpha + 127) / 255);
    picture.rgba[i + 3] = static_cast<std::uint8_t>(alpha);
  }
  return picture;
}

// Finds the smallest texture that holds all sprites and places them in it.
Picture pack(std::vector<Sprite>& sprites, const std::string& folder) {
  if (sprites.size() == 1) return sprites[0].picture;
  std::vector<stbrp_rect> rects, best;
  for (auto& s : sprites) {
    stbrp_rect rect{};
    rect.id = static_cast<int>(rects.size());
    rect.w = s.picture.width + 2 * padding;
    rect.h = s.picture.height + 2 * padding;
    rects.push_back(rect);
  }
  int width = 0, height = 0;
  for (int w = step; w <= largest; w += step) {
    std::vector<stbrp_node> nodes(w);
    std::vector<stbrp_rect> tried = rects;
    stbrp_context context;
    stbrp_init_target(&context, w, largest, nodes.data(), w);
    if (!stbrp_pack_rects(&context, tried.data(), static_cast<int>(tried.size()))) continue;
    int h = 0;
    for (auto& rect : tried) h = std::max(h, rect.y + rect.h);
    h = (h + step - 1) / step * step;
    if (best.empty() || w * h < width * height) {
      best = std::move(tried);
      width = w;
      height = h;
    }
  }
  if (best.empty()) throw std::runtime_error(fmt::format("{}: more than one texture can hold", folder));

  Picture atlas(width, height);
  for (auto& rect : best) {
    Sprite& s = sprites[rect.id];
    s.x = rect.x + padding;
    s.y = rect.y + padding;
    for (int y = -padding; y < s.picture.height + padding; y++)
      for (int x = -padding; x < s.picture.width + padding; x++)
        std::memcpy(
            atlas.at(s.x + x, s.y + y),
            s.picture.at(std::clamp(x, 0, s.picture.width - 1), std::clamp(y, 0, s.picture.height - 1)), 4);
  }
  return atlas;
}

Picture half(const Picture& from) {
  Picture to(std::max(1, from.width / 2), std::max(1, from.height / 2));
  for (int y = 0; y < to.height; y++)
    for (int x = 0; x < to.width; x++) {
      int x1 = std::min(2 * x + 1, from.width - 1), y1 = std::min(2 * y + 1, from.height - 1);
      for (int c = 0; c < 4; c++)
        to.at(x, y)[c] = static_cast<std::uint8_t>((from.at(2 * x, 2 * y)[c] + from.at(x1, 2 * y)[c] +
                                                    from.at(2 * x, y1)[c] + from.at(x1, y1)[c] + 2) /
                                                   4);
    }
  return to;
}

// "DTX2", width, height, levels, flags, then packed in one the rows of every level from the bottom up.
std::string textureFile(Picture picture) {
  std::vector<Picture> levels;
  levels.push_back(std::move(picture));
  while (levels.back().width > 1 || levels.back().height > 1) levels.push_back(half(levels.back()));
  std::string bytes = "DTX2", rows;
  for (std::uint32_t number :
       {static_cast<std::uint32_t>(levels[0].width), static_cast<std::uint32_t>(levels[0].height),
        static_cast<std::uint32_t>(levels.size()), premultiplied})
    for (int shift = 0; shift < 32; shift += 8) bytes += static_cast<char>(number >> shift);
  for (auto& level : levels)
    for (int y = level.height; y-- > 0;)
      rows.append(reinterpret_cast<const char*>(level.at(0, y)), static_cast<std::size_t>(level.width) * 4);

  const std::unique_ptr<ZSTD_CCtx, decltype(&ZSTD_freeCCtx)> packer(ZSTD_createCCtx(), ZSTD_freeCCtx);
  ZSTD_CCtx_setParameter(packer.get(), ZSTD_c_compressionLevel, 9);  // 19 saves a tenth and takes a minute
  ZSTD_CCtx_setParameter(packer.get(), ZSTD_c_checksumFlag, 1);
  std::string packed(ZSTD_compressBound(rows.size()), '\0');
  const std::size_t size =
      ZSTD_compress2(packer.get(), packed.data(), packed.size(), rows.data(), rows.size());
  if (ZSTD_isError(size)) throw std::runtime_error("A texture cannot be packed");
  return bytes.append(packed, 0, size);
}

List numbers(const Value& from, std::size_t count, const Value& otherwise, const std::string& where) {
  const Value& list = from.isNull() ? otherwise : from;
  if (!list.isList() || list.asList()->size() != count ||
      !std::all_of(list.asList()->begin(), list.asList()->end(), [](auto& v) { return v.isNumber(); }))
    throw std::runtime_error(fmt::format("{}: must be {} numbers", where, count));
  return *list.asList();
}

// `only`: for a bundle, which gets these alone, each with a file of its own.
std::vector<std::string> make(const fs::path& folder, const std::string& root, const std::string& to,
                              const std::set<std::string>* only, Output& output,
                              std::map<std::string, std::string>& names) {
  std::vector<Sprite> sprites;
  Value settings = Table{};
  std::string settingsFile = (folder / "atlas.json").string(), source;
  for (auto& entry : fs::directory_iterator(folder)) {
    if (entry.path().extension() == ".svg")
      sprites.push_back({entry.path(), entry.path().stem().string(), readFile(entry.path()), {}});
    else if (entry.path().filename() == "atlas.json")
      source = readFile(entry.path());
    else
      output.tell(fmt::format("{}: neither a drawing nor atlas.json", entry.path().string()));
  }
  if (sprites.empty()) throw std::runtime_error(fmt::format("{}: holds no drawing", folder.string()));
  std::sort(sprites.begin(), sprites.end(), [](auto& a, auto& b) { return a.name < b.name; });
  // First of all: whatever is wrong below, the texture that was made before is still found.
  std::erase_if(sprites, [&](const Sprite& s) {
    if (only && !only->contains(s.name)) return true;
    auto [other, fresh] = names.emplace("Art/" + s.name, to);
    if (!fresh)
      output.tell(fmt::format("{}: a picture of this name is in {} too", s.file.string(), other->second));
    return !fresh;
  });
  if (sprites.empty()) return {};
  if (!source.empty()) settings = engine::readJson(source, settingsFile);
  checkKeys(settings, settingsFile, {"pixelsPerUnit", "filter", "wrap", "sprites"});
  double pixelsPerUnit = settings["pixelsPerUnit"].number(256);
  for (auto& s : sprites) source += '\n' + s.name + '\n' + s.svg;
  if (auto* known = settings["sprites"].asTable())
    for (auto& [name, entry] : *known) {
      checkKeys(entry, settingsFile + ", " + name, {"pivot", "border"});
      if (!fs::exists(folder / (name + ".svg")))
        throw std::runtime_error(fmt::format("{}: there is no {}.svg", settingsFile, name));
    }

  source += fmt::format("\n{} {} {}", padding, largest, step);
  const std::string base = root + "/" + to;
  std::vector<std::string> assets{base + ".texture"};
  auto fileOf = [&](const Sprite& s) { return root + "/Art/" + s.name + ".sprite.json"; };
  if (only)
    for (auto& s : sprites) assets.push_back(fileOf(s));
  std::vector<std::string> files = assets;
  files.push_back(base + ".json");
  output.make(files, source, [&] {
    parallel(sprites.size(), [&](std::size_t i) { sprites[i].picture = draw(sprites[i], pixelsPerUnit); });
    Picture atlas = pack(sprites, folder.string());
    Table entries;
    for (auto& s : sprites) {
      const Value& own = settings["sprites"][s.name];
      List border = numbers(own["border"], 4, List{0, 0, 0, 0}, settingsFile + ", " + s.name + ", border");
      for (Value& side : border) side = std::round(side.number() * pixelsPerUnit);
      Table entry{
          {"rect", List{s.x, atlas.height - s.y - s.picture.height, s.picture.width, s.picture.height}},
          {"pivot", numbers(own["pivot"], 2, List{0.5, 0.5}, settingsFile + ", " + s.name + ", pivot")},
          {"border", border}};
      if (only) {
        entry.set("texture", to);
        entry.set("pixelsPerUnit", pixelsPerUnit);
        output.write(fileOf(s), engine::writeJson(std::move(entry)));
      } else {
        entries.set(s.name, std::move(entry));
      }
    }
    output.write(base + ".json", engine::writeJson(Table{{"pixelsPerUnit", pixelsPerUnit},
                                                         {"filter", settings["filter"].text("linear")},
                                                         {"wrap", settings["wrap"].text("clamp")},
                                                         {"sprites", std::move(entries)}},
                                                   true));
    output.write(base + ".texture", textureFile(std::move(atlas)));
  });
  return assets;
}

}  // namespace

void makeAtlas(const fs::path& folder, const std::string& to, Output& output,
               std::map<std::string, std::string>& names) {
  make(folder, "resources", to, nullptr, output, names);
}

std::vector<std::string> makeBundleAtlas(const fs::path& folder, const std::string& bundle,
                                         const std::set<std::string>& drawings, Output& output) {
  std::map<std::string, std::string> names;
  return make(folder, bundle, "Art/" + folder.filename().string(), &drawings, output, names);
}

}  // namespace bake
