#include "engine/render/Renderer.h"

#include <algorithm>
#include <cmath>

#include "engine/core/Errors.h"
#include "engine/resources/Resources.h"
#include "engine/types/JsonText.h"

namespace engine {

TYPE(SpriteRenderer)
TYPE(MeshRenderer)

Material& Renderer::ownMaterial() {
  if (!own_) {
    own_ = material() ? std::make_unique<Material>(*material()) : std::make_unique<Material>();
    if (materials_.empty()) materials_.push_back(own_.get());
    else materials_[0] = own_.get();
  }
  return *own_;
}

DrawState Renderer::stateFor(const Camera& camera) const {
  DrawState state;
  state.material = material();
  state.properties = &properties;
  state.order = sortingOrder;
  state.depth = place()->worldPosition().z - camera.place()->worldPosition().z;
  state.sceneOrder = place()->sceneOrder();
  return state;
}

// --- sprites --------------------------------------------------------------------------------------------

void slicePatches(const Sprite& sprite, const Rect& box, float borderScale, bool centre, std::vector<SpritePatch>& patches) {
  Rect uv = sprite.uv();
  float left = sprite.border.x * borderScale, bottom = sprite.border.y * borderScale;
  float right = sprite.border.z * borderScale, top = sprite.border.w * borderScale;
  // Borders that don't fit share what room there is.
  float across = left + right > box.width && left + right > 0 ? box.width / (left + right) : 1;
  float upwards = bottom + top > box.height && bottom + top > 0 ? box.height / (bottom + top) : 1;
  float x[4] = {0, left * across, box.width - right * across, box.width}, y[4] = {0, bottom * upwards, box.height - top * upwards, box.height};
  float u[4] = {0, sprite.border.x / sprite.rect.width, 1 - sprite.border.z / sprite.rect.width, 1};
  float v[4] = {0, sprite.border.y / sprite.rect.height, 1 - sprite.border.w / sprite.rect.height, 1};
  for (int row = 0; row < 3; ++row)
    for (int column = 0; column < 3; ++column) {
      Rect part{box.x + x[column], box.y + y[row], x[column + 1] - x[column], y[row + 1] - y[row]};
      if (part.width <= 0 || part.height <= 0 || (row == 1 && column == 1 && !centre)) continue;
      patches.push_back({part, {uv.x + u[column] * uv.width, uv.y + v[row] * uv.height, (u[column + 1] - u[column]) * uv.width, (v[row + 1] - v[row]) * uv.height}});
    }
}

void tilePatches(const Sprite& sprite, const Rect& box, std::vector<SpritePatch>& patches) {
  Rect uv = sprite.uv();
  Vec2 tile = sprite.size();
  if (tile.x <= 0 || tile.y <= 0 || box.width / tile.x * box.height / tile.y > 20000) return;
  for (float y = 0; y < box.height; y += tile.y)
    for (float x = 0; x < box.width; x += tile.x) {
      float w = std::min(tile.x, box.width - x), h = std::min(tile.y, box.height - y);
      patches.push_back({{box.x + x, box.y + y, w, h}, {uv.x, uv.y, uv.width * w / tile.x, uv.height * h / tile.y}});
    }
}

Rect SpriteRenderer::box() const {
  Vec2 size = mode == Mode::Simple ? sprite->size() : drawnSize;
  return {-sprite->pivot.x * size.x, -sprite->pivot.y * size.y, size.x, size.y};
}

void SpriteRenderer::draw(DrawList& list, const Camera& camera) {
  if (!sprite || color.a <= 0 || !camera.sees(*object())) return;
  DrawState state = stateFor(camera);
  state.texture = sprite->texture;
  const Mat4& world = place()->toWorld();
  std::uint32_t tint = toBytes(color), effect = static_cast<std::uint32_t>(clamp01(flat) * 255);
  auto quad = [&](const Rect& r, const Rect& uv) {
    list.quad({world.point({r.x, r.y}), world.point({r.x, r.y + r.height}), world.point({r.x + r.width, r.y + r.height}), world.point({r.x + r.width, r.y})},
              uv, tint, effect);
  };
  std::size_t passes = std::max<std::size_t>(1, materials().size());
  for (std::size_t pass = 0; pass < passes; ++pass) {
    if (pass < materials().size()) state.material = materials()[pass];
    list.begin(state);
    if (mode == Mode::Simple) {
      quad(box(), sprite->uv());
    } else {
      std::vector<SpritePatch> patches;
      mode == Mode::Sliced ? slicePatches(*sprite, box(), 1 / sprite->pixelsPerUnit, true, patches) : tilePatches(*sprite, box(), patches);
      for (const SpritePatch& p : patches) quad(p.box, p.uv);
    }
  }
}

namespace {
void worldBoxOf(const Mat4& world, Vec3 low, Vec3 high, Vec3& min, Vec3& max) {
  for (int i = 0; i < 8; ++i) {
    Vec3 p = world.point({i & 1 ? high.x : low.x, i & 2 ? high.y : low.y, i & 4 ? high.z : low.z});
    if (i == 0) min = max = p;
    min = {std::min(min.x, p.x), std::min(min.y, p.y), std::min(min.z, p.z)};
    max = {std::max(max.x, p.x), std::max(max.y, p.y), std::max(max.z, p.z)};
  }
}
}  // namespace

bool SpriteRenderer::worldBox(Vec3& min, Vec3& max) const {
  if (!sprite) return false;
  Rect b = box();
  worldBoxOf(place()->toWorld(), {b.x, b.y}, {b.x + b.width, b.y + b.height}, min, max);
  return true;
}

// --- meshes ---------------------------------------------------------------------------------------------

void Mesh::setVertices(std::vector<Vec3> v) { vertices = std::move(v); }
void Mesh::setTriangles(std::vector<std::uint32_t> t) {
  triangles = std::move(t);
  measure();
}
void Mesh::measure() {
  min = max = vertices.empty() ? Vec3{} : vertices[0];
  for (Vec3 v : vertices) {
    min = {std::min(min.x, v.x), std::min(min.y, v.y), std::min(min.z, v.z)};
    max = {std::max(max.x, v.x), std::max(max.y, v.y), std::max(max.z, v.z)};
  }
}

void MeshRenderer::draw(DrawList& list, const Camera& camera) {
  if (!mesh || mesh->triangles.empty() || color.a <= 0 || !camera.sees(*object())) return;
  std::size_t count = mesh->vertices.size();
  for (std::uint32_t i : mesh->triangles)
    if (i >= count) {
      logError("A mesh of \"" + object()->path() + "\" has a triangle beyond its vertices");
      mesh->triangles.clear();
      return;
    }
  vertices_.resize(count);
  for (std::size_t i = 0; i < count; ++i)
    vertices_[i] = {mesh->vertices[i], i < mesh->uv.size() ? mesh->uv[i] : Vec2{}, toBytes(i < mesh->colors.size() ? mesh->colors[i] * color : color), 0};
  DrawState state = stateFor(camera);
  state.texture = texture.get();
  std::size_t passes = std::max<std::size_t>(1, materials().size());
  for (std::size_t pass = 0; pass < passes; ++pass) {
    if (pass < materials().size()) state.material = materials()[pass];
    list.begin(state);
    list.triangles(vertices_.data(), count, mesh->triangles.data(), mesh->triangles.size(), &place()->toWorld());
  }
}

bool MeshRenderer::worldBox(Vec3& min, Vec3& max) const {
  if (!mesh || mesh->vertices.empty()) return false;
  worldBoxOf(place()->toWorld(), mesh->min, mesh->max, min, max);
  return true;
}

bool boxBelow(const Object& object, Vec3& min, Vec3& max) {
  bool any = false;
  for (Renderer* r : object.getAllBelow<Renderer>()) {
    Vec3 low, high;
    if (!r->worldBox(low, high) || distance(low, high) < 0.00001f) continue;
    min = any ? Vec3{std::min(min.x, low.x), std::min(min.y, low.y), std::min(min.z, low.z)} : low;
    max = any ? Vec3{std::max(max.x, high.x), std::max(max.y, high.y), std::max(max.z, high.z)} : high;
    any = true;
  }
  return any;
}

// --- files ----------------------------------------------------------------------------------------------

namespace {

std::uint32_t number(const std::string& bytes, std::size_t at) {
  std::uint32_t n = 0;
  for (int i = 3; i >= 0; --i) n = n << 8 | static_cast<unsigned char>(bytes[at + static_cast<std::size_t>(i)]);
  return n;
}

resources::Loaded loadTexture(const std::string& bytes, const std::string& file, const std::string&) {
  constexpr std::size_t head = 20;
  if (bytes.size() < head || bytes.compare(0, 4, "DTX1") != 0) throw FormatError(file + ": not a texture");
  std::uint32_t width = number(bytes, 4), height = number(bytes, 8), levels = number(bytes, 12);
  constexpr std::uint32_t most = 16384;
  if (!width || !height || width > most || height > most || !levels || levels > 15) throw FormatError(file + ": a texture of impossible size");
  std::size_t size = 0;
  for (std::uint32_t l = 0, w = width, h = height; l < levels; ++l, w = std::max(1u, w / 2), h = std::max(1u, h / 2)) size += std::size_t{4} * w * h;
  if (bytes.size() != head + size) throw FormatError(file + ": a texture that is cut short");
  std::vector<std::uint8_t> pixels(bytes.begin() + head, bytes.end());
  return resources::loaded(std::make_shared<Texture>(static_cast<int>(width), static_cast<int>(height), std::move(pixels), static_cast<int>(levels)));
}
ASSET_LOADER(texture, ".texture", Texture, loadTexture)

std::shared_ptr<Sprite> readSprite(const std::string& path, const std::string& atlas) {
  std::string file = resources::folder() + "/resources/" + atlas + ".json", name = resources::nameOf(path);
  Value list = readJson(resources::readFile(file), file);
  const Value& entry = list["sprites"][name];
  auto sprite = std::make_shared<Sprite>();
  sprite->name = name;
  sprite->texture = resources::load<Texture>(atlas);
  Vec4 rect;
  if (!sprite->texture || !fromValue(entry["rect"], rect)) throw FormatError(file + ": has no picture \"" + name + "\"");
  sprite->rect = {rect.x, rect.y, rect.z, rect.w};
  fromValue(entry["pivot"], sprite->pivot);
  fromValue(entry["border"], sprite->border);
  sprite->pixelsPerUnit = static_cast<float>(list["pixelsPerUnit"].number(100));
  return sprite;
}

// Every picture of every atlas is an asset of its own.
void listSprites() {
  std::string file = resources::folder() + "/resources/sprites.json";
  Value list = readJson(resources::readFile(file), file);
  if (const Table* table = list.asTable())
    for (const auto& [path, atlas] : *table)
      resources::addVirtual(path, typeid(Sprite), [path = path, atlas = atlas.text()] { return resources::loaded(readSprite(path, atlas)); });
}
[[maybe_unused]] const bool listed = resources::whenOpened("sprites.json", listSprites);

}  // namespace
}  // namespace engine
