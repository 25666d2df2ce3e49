/*
 * Turns picture files and baked files into textures, and parts of textures into sprites, while one
 * shared total follows the bytes that textures hold. A texture keeps its pixels here, plain or
 * packed with zstd, until the device takes them, and unpack() gives out the packed ones once.
 * After any change to what it holds, count() has to run, or the total drifts. The loaders take the
 * sampling from a .json file beside the picture, and makeSprite() loads the texture first because
 * it checks the rectangle against its size.
 */
#include "engine/render/Texture.h"

#define STB_IMAGE_IMPLEMENTATION
#define STB_IMAGE_STATIC
#define STBI_ONLY_PNG
#define STBI_ONLY_JPEG
#pragma clang diagnostic push
#pragma clang diagnostic ignored "-Wunused-function"
#include <stb/stb_image.h>
#pragma clang diagnostic pop

#include <zstd.h>

#include <algorithm>
#include <atomic>
#include <bit>

#include "engine/core/Errors.h"
#include "engine/device/Figures.h"
#include "engine/render/Device.h"
#include "engine/resources/Loaders.h"
#include "engine/resources/Resources.h"
#include "engine/types/JsonText.h"

namespace engine {
namespace {

constexpr int largest = 16384;
constexpr int largestPacked = 4096;  // a small file must not ask for a gigabyte

// Textures add and take away only differences, so the total needs no list of them.
std::atomic<std::int64_t> bytesOfAll = 0;

// Of all levels; 0: down to a single pixel.
std::size_t countPixels(int width, int height, int levels) {
  // The longer side decides: 256 has a bit width of 9, for the levels 256, 128 and so on down to
  // 1.
  if (levels == 0) levels = std::bit_width(static_cast<unsigned>(std::max(width, height)));
  std::size_t pixels = 0;
  for (int level = 0; level < levels; ++level) {
    pixels += static_cast<std::size_t>(width) * static_cast<std::size_t>(height);
    // A side that has reached 1 stays there while the other goes on halving: 4 by 1 has 4 + 2 + 1
    // = 7 pixels.
    width = std::max(1, width / 2);
    height = std::max(1, height / 2);
  }
  return pixels;
}

struct Picture {
  int width = 0, height = 0;
  std::vector<std::uint8_t> pixels;  // premultiplied, first row at the bottom
};

bool readPicture(std::string_view bytes, Picture& picture) {
  int width = 0, height = 0, channels = 0;
  auto* data = reinterpret_cast<const stbi_uc*>(bytes.data());
  // stb_image takes the length as an int, so a larger one is capped before the cast.
  auto size = static_cast<int>(std::min<std::size_t>(bytes.size(), INT32_MAX));
  // The size is read from the header alone, so a picture over the limit is refused before memory
  // for its pixels is taken.
  if (!stbi_info_from_memory(data, size, &width, &height, &channels) || width > largest || height > largest)
    return false;
  // Four channels are asked for whatever the file has; one without alpha comes out opaque. The
  // pointer frees the rows on each way out.
  std::unique_ptr<stbi_uc, void (*)(void*)> rows(
      stbi_load_from_memory(data, size, &width, &height, &channels, 4), stbi_image_free);
  if (!rows) return false;
  picture.width = width;
  picture.height = height;
  std::size_t row = static_cast<std::size_t>(width) * 4;
  picture.pixels.resize(row * static_cast<std::size_t>(height));
  for (std::size_t y = 0; y < static_cast<std::size_t>(height); ++y) {
    const stbi_uc* from = rows.get() + y * row;
    // stb_image gives the top row first, so the rows are written in reverse order.
    std::uint8_t* to = &picture.pixels[(static_cast<std::size_t>(height) - 1 - y) * row];
    for (std::size_t x = 0; x < row; x += 4) {
      // Adding 127 rounds to the nearest: 201 at alpha 128 is 25728 / 255, about 100.9, and
      // becomes 101 where plain division would give 100. Alpha itself is copied as it is.
      for (std::size_t c = 0; c < 3; ++c)
        to[x + c] = static_cast<std::uint8_t>((from[x + c] * from[x + 3] + 127) / 255);
      to[x + 3] = from[x + 3];
    }
  }
  return true;
}

}  // namespace

Texture::Texture(int width, int height, std::vector<std::uint8_t> pixels, int levels, Format format)
    : width_(width), height_(height), levels_(levels), format_(format), pixels_(std::move(pixels)) {
  count();
}
Texture::~Texture() {
  if (gpu_) Device::current().release(*this);
  // held_ is what this texture last added to the total, so exactly that goes away again.
  bytesOfAll -= held_;
}

std::size_t Texture::size() const {
  return countPixels(width_, height_, levels_) * (format_ == Format::Color ? 4 : 1);
}

void Texture::count() {
  std::size_t bytes = pixels_.size() + packed_.size();
  if (gpu_) bytes += size();
  // Depth takes four bytes a pixel and has one level, whatever the number of colour levels.
  if (depth_) bytes += 4 * countPixels(width_, height_, 1);
  const auto held = static_cast<std::int64_t>(bytes);
  // Only the change is added: going from 100 bytes to 40 adds -60, and a second call in a row adds
  // 0.
  bytesOfAll += held - std::exchange(held_, held);
}

std::int64_t device::textureMemory() {
  return bytesOfAll;
}

std::shared_ptr<Texture> Texture::fromPicture(std::string_view bytes) {
  Picture p;
  if (!readPicture(bytes, p)) throw FormatError("not a picture");
  return std::make_shared<Texture>(p.width, p.height, std::move(p.pixels), 0);
}

std::shared_ptr<Texture> Texture::target(int width, int height, bool withDepth) {
  auto texture = std::make_shared<Texture>(width, height, std::vector<std::uint8_t>());
  texture->withDepth_ = withDepth;
  return texture;
}

std::shared_ptr<Texture> Texture::temporary(int width, int height, bool withDepth, bool smooth) {
  // The pool is never destroyed, so the textures still in it are not released while the program's
  // statics go down at exit.
  static auto* pool = new std::vector<std::shared_ptr<Texture>>;
  constexpr std::size_t most = 8;
  // A use count of 1 means that only the pool holds the texture. Size, depth and smoothness must
  // all match, since a texture is handed out again as it is.
  for (const auto& t : *pool)
    if (t.use_count() == 1 && t->width_ == width && t->height_ == height && t->withDepth_ == withDepth &&
        t->smooth == smooth)
      return t;
  // Idle ones of other kinds are dropped once eight are there. Those in use stay, so the pool can
  // grow beyond eight.
  if (pool->size() >= most) std::erase_if(*pool, [](const auto& t) { return t.use_count() == 1; });
  const auto& made = pool->emplace_back(target(width, height, withDepth));
  made->smooth = smooth;
  return made;
}

Texture& Texture::white() {
  static Texture* white = new Texture(1, 1, {255, 255, 255, 255});
  return *white;
}
const std::shared_ptr<Texture>& Texture::nothing() {
  static auto* nothing =
      new std::shared_ptr<Texture>(std::make_shared<Texture>(1, 1, std::vector<std::uint8_t>(4)));
  return *nothing;
}

void Texture::replace(int width, int height, std::vector<std::uint8_t> pixels) {
  // The device lets go while the fields still describe the old picture; they change only after
  // that.
  if (gpu_) Device::current().release(*this);
  width_ = width;
  height_ = height;
  pixels_ = std::move(pixels);
  // Assigning a new vector gives the memory back, which clear() would not.
  packed_ = std::vector<std::uint8_t>();
  levels_ = 0;
  // Waiting changes were meant for the old picture and might not even fit into the new one.
  changes_.clear();
  count();
}
bool Texture::replaceByPicture(std::string_view bytes) {
  Picture p;
  if (!readPicture(bytes, p)) return false;
  replace(p.width, p.height, std::move(p.pixels));
  return true;
}

void Texture::update(int x, int y, int width, int height, std::vector<std::uint8_t> pixels) {
  // Packed pixels can't be changed in place and drawn ones are no longer here, so in both cases
  // the change waits in the list.
  if (gpu_ || pixels_.empty()) {
    changes_.push_back({x, y, width, height, std::move(pixels)});
    return;
  }
  // Not there yet: into what will go there.
  std::size_t bytes = format_ == Format::Color ? 4 : 1, row = static_cast<std::size_t>(width) * bytes;
  // The rectangle has to lie within the picture, and `pixels` has to hold width times height of
  // them in the texture's format. Rows count from the bottom, as in the texture.
  for (int line = 0; line < height; ++line)
    std::copy_n(&pixels[static_cast<std::size_t>(line) * row], row,
                &pixels_[static_cast<std::size_t>((y + line) * width_ + x) * bytes]);
}

// --- files ----------------------------------------------------------------------------------------------

namespace {

std::uint32_t number(const std::string& bytes, std::size_t at) {
  // The lowest byte comes first: the bytes 0, 1, 0, 0 make 256. Four bytes must be there from `at`
  // on.
  std::uint32_t n = 0;
  for (int i = 3; i >= 0; --i)
    n = n << 8 | static_cast<unsigned char>(bytes[at + static_cast<std::size_t>(i)]);
  return n;
}

}  // namespace

// "DTX1" is followed by plain pixels, "DTX2" by packed ones.
std::shared_ptr<Texture> Texture::fromBaked(const std::string& bytes, const std::string& file) {
  // The mark and three numbers fill 16 bytes; the last four of the head are not read.
  constexpr std::size_t head = 20;
  const bool isPacked = bytes.starts_with("DTX2");
  if (bytes.size() < head || (!isPacked && !bytes.starts_with("DTX1")))
    throw FormatError(file + ": not a texture");
  const std::uint32_t width = number(bytes, 4), height = number(bytes, 8), levels = number(bytes, 12);
  const std::uint32_t most = isPacked ? largestPacked : largest;
  // 15 levels are what a side of 16384 has down to one pixel. 0 is refused, since to the
  // constructor it means that the smaller levels are still to be made.
  if (!width || !height || width > most || height > most || !levels || levels > 15)
    throw FormatError(file + ": a texture of impossible size");
  // Made without pixels first, so that size() can tell how many bytes the levels need.
  auto texture = std::make_shared<Texture>(static_cast<int>(width), static_cast<int>(height),
                                           std::vector<std::uint8_t>(), static_cast<int>(levels));
  const char* rest = bytes.data() + head;
  const std::size_t length = bytes.size() - head, size = texture->size();
  // Nothing is unpacked here: the frame must announce the right size and fill the rest of the file
  // to its end. Plain pixels must simply have the right length.
  if (isPacked ? ZSTD_getFrameContentSize(rest, length) != size ||
                     ZSTD_findFrameCompressedSize(rest, length) != length
               : length != size)
    throw FormatError(file + ": a texture that is cut short");
  (isPacked ? texture->packed_ : texture->pixels_).assign(rest, rest + length);
  texture->file_ = file;
  // The constructor counted an empty texture, so the bytes just put in are counted now.
  texture->count();
  return texture;
}

std::unique_ptr<std::uint8_t[]> Texture::unpack() {
  if (packed_.empty()) return nullptr;
  // Moving them out empties the member, so a second call finds nothing, and the packed bytes are
  // freed on return.
  const std::vector<std::uint8_t> packed = std::move(packed_);
  auto pixels = std::make_unique_for_overwrite<std::uint8_t[]>(size());
  // zstd reports an error as a very large number, so one comparison catches both a failure and a
  // wrong length. The buffer starts out unset and must be filled with zeros then.
  if (ZSTD_decompress(pixels.get(), size(), packed.data(), packed.size()) != size()) {
    std::fill_n(pixels.get(), size(), std::uint8_t{0});
    logError(resources::asAuthored(file_ + ": a texture that is damaged"));
  }
  return pixels;
}

namespace {

// How it is sampled, and its sprites, stand in a text file beside it.
std::string besideOf(const std::string& file) {
  // "Shop/Icon.png" becomes "Shop/Icon.json".
  return file.substr(0, file.rfind('.')) + ".json";
}
Value beside(const std::string& file) {
  std::string name = besideOf(file);
  return resources::fileExists(name) ? readJson(resources::readFile(name), name) : Value();
}
void sampled(Texture& texture, const Value& settings) {
  // Only the exact words count: anything but "repeat" leaves it off, and anything but "point" is
  // smooth.
  texture.repeat = settings["wrap"].text() == "repeat";
  texture.smooth = settings["filter"].text() != "point";
}

resources::Loaded loadBaked(const std::string& bytes, const std::string& file, const std::string&) {
  auto texture = Texture::fromBaked(bytes, file);
  sampled(*texture, beside(file));
  return resources::loaded(texture);
}
ASSET_LOADER(texture, ".texture", Texture, loadBaked)

resources::Loaded loadPicture(const std::string& bytes, const std::string& file, const std::string&) {
  Picture p;
  if (!readPicture(bytes, p)) throw FormatError(file + ": not a picture that can be read");
  auto texture = std::make_shared<Texture>(p.width, p.height, std::move(p.pixels), 0);
  sampled(*texture, beside(file));
  return resources::loaded(texture);
}
ASSET_LOADER(png, ".png", Texture, loadPicture)
ASSET_LOADER(jpg, ".jpg", Texture, loadPicture)

std::shared_ptr<Sprite> makeSprite(const std::string& name, const std::string& atlas, const Value& entry,
                                   const Value& pixelsPerUnit, const std::string& file) {
  auto sprite = std::make_shared<Sprite>();
  sprite->name = name;
  sprite->texture = resources::load<Texture>(atlas);
  Vec4 rect;
  if (!sprite->texture || !fromValue(entry["rect"], rect))
    throw FormatError(file + ": has no picture \"" + name + "\"");
  auto width = static_cast<float>(sprite->texture->width()),
       height = static_cast<float>(sprite->texture->height());
  // Written as what must hold and then negated, so that a NaN is refused too. On a texture 128
  // wide, x 100 with a width of 29 ends at 129 and fails.
  if (!(rect.x >= 0 && rect.y >= 0 && rect.z > 0 && rect.w > 0 && rect.x + rect.z <= width &&
        rect.y + rect.w <= height))
    throw FormatError(file + ": \"" + name + "\" lies outside its texture");
  sprite->rect = {rect.x, rect.y, rect.z, rect.w};
  fromValue(entry["pivot"], sprite->pivot);
  fromValue(entry["border"], sprite->border);
  sprite->pixelsPerUnit = static_cast<float>(pixelsPerUnit.number(256));
  if (!(sprite->pixelsPerUnit > 0)) throw FormatError(file + ": \"pixelsPerUnit\" must be more than 0");
  return sprite;
}

std::shared_ptr<Sprite> readSprite(const std::string& path, const std::string& atlas) {
  // The atlas's own .json lists all of its sprites by name and has one pixelsPerUnit for them.
  std::string file = resources::folder() + "/resources/" + atlas + ".json", name = resources::nameOf(path);
  Value list = readJson(resources::readFile(file), file);
  return makeSprite(name, atlas, list["sprites"][name], list["pixelsPerUnit"], file);
}

// In bundles each picture has a file that tells its place in a texture.
resources::Loaded loadSprite(const std::string& bytes, const std::string& file, const std::string& path) {
  // The entry is the whole file here, so pixelsPerUnit stands beside the rectangle instead of
  // above a list.
  Value entry = readJson(bytes, file);
  return resources::loaded(
      makeSprite(resources::nameOf(path), entry["texture"].text(), entry, entry["pixelsPerUnit"], file));
}
ASSET_LOADER(sprite, ".sprite.json", Sprite, loadSprite)

// Every picture of every atlas is an asset of its own.
void listSprites() {
  std::string file = resources::folder() + "/resources/sprites.json";
  Value list = readJson(resources::readFile(file), file);
  // Only the names are entered now; a sprite is read when its function is called. The function
  // copies path and atlas, because the table is gone by then.
  if (const Table* table = list.asTable())
    for (const auto& [path, atlas] : *table)
      resources::addVirtual(path, typeid(Sprite), [path = path, atlas = atlas.text()] {
        return resources::loaded(readSprite(path, atlas));
      });
}
// The variable exists for its initializer, which registers the function when the program starts.
[[maybe_unused]] const bool listed = resources::whenOpened("sprites.json", listSprites);

}  // namespace
}  // namespace engine
