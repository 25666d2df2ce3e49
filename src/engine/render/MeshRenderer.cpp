/*
 * Turns the separate lists of a mesh into the vertices that a draw list takes, and keeps them
 * between frames. Each setter of a list raises the mesh's version; `draw` goes through `convert`,
 * which builds anew only when the mesh, its version, the colour or, for meshes with normals, the
 * place has changed. Positions stay in the mesh's own space and travel with the world matrix,
 * while normals are turned here. The loader at the end fills a mesh through the same setters.
 */
#include "engine/render/MeshRenderer.h"

#include <algorithm>

#include "engine/core/Errors.h"
#include "engine/resources/Authored.h"
#include "engine/resources/Resources.h"
#include "engine/types/JsonText.h"

namespace engine {

TYPE(MeshRenderer)

void Mesh::setTriangles(std::vector<std::uint32_t>&& triangles) {
  triangles_ = std::move(triangles);
  ++version_;
  recalculateBounds();
}
void Mesh::setTriangles(const std::vector<std::uint32_t>& triangles) {
  triangles_ = triangles;
  ++version_;
  recalculateBounds();
}

void Mesh::clear() {
  std::uint32_t version = version_;
  *this = Mesh();
  // A new mesh starts at version 1, which a renderer may already have drawn. Counting on from the
  // old one, 7 to 8, makes it notice the change.
  version_ = version + 1;
}

void Mesh::recalculateBounds() {
  // Starts from a real vertex, as starting from zero would stretch the box to the origin. Vertices
  // that no triangle uses count too.
  min_ = max_ = vertices_.empty() ? Vec3{} : vertices_[0];
  for (Vec3 v : vertices_) {
    min_ = {std::min(min_.x, v.x), std::min(min_.y, v.y), std::min(min_.z, v.z)};
    max_ = {std::max(max_.x, v.x), std::max(max_.y, v.y), std::max(max_.z, v.z)};
  }
}

void Mesh::recalculateNormals() {
  normals_.assign(vertices_.size(), {});
  // An unfinished triangle at the end is left out: of 7 indices the first 6 are used.
  for (std::size_t i = 0; i + 2 < triangles_.size(); i += 3) {
    std::uint32_t a = triangles_[i], b = triangles_[i + 1], c = triangles_[i + 2];
    if (std::max({a, b, c}) >= vertices_.size()) continue;
    // Not normalized yet: its length is twice the triangle's area, so large triangles weigh more
    // in the sum. The order of the corners decides the side it points to.
    Vec3 across = cross(vertices_[b] - vertices_[a], vertices_[c] - vertices_[a]);
    for (std::uint32_t v : {a, b, c}) normals_[v] += across;
  }
  for (Vec3& n : normals_) n = normalized(n);
  ++version_;
}

// False when the lists don't fit together.
bool MeshRenderer::convert(const Mesh& mesh) {
  std::uint32_t tint = toBytes(color);
  // Only turned normals depend on the place, so a mesh without them can move without being
  // converted again.
  std::uint32_t turned = mesh.normals().empty() ? 0 : place()->version();
  if (drawn_ == &mesh && drawnVersion_ == mesh.version() && drawnColor_ == tint && drawnPlace_ == turned)
    return !vertices_.empty();
  // Noted before the check below, so a broken mesh is reported once and not in every frame: the
  // empty vertices then stand for the failure until something changes.
  drawn_ = &mesh;
  drawnVersion_ = mesh.version();
  drawnColor_ = tint;
  drawnPlace_ = turned;
  std::size_t count = mesh.vertices().size();
  vertices_.clear();
  if (std::any_of(mesh.triangles().begin(), mesh.triangles().end(),
                  [count](std::uint32_t i) { return i >= count; })) {
    logError("A mesh of \"" + object()->path() + "\" has a triangle beyond its vertices");
    return false;
  }
  vertices_.resize(count);
  for (std::size_t i = 0; i < count; ++i) {
    Vertex& v = vertices_[i];
    v.position = mesh.vertices()[i];
    v.uv = i < mesh.uv().size() ? mesh.uv()[i] : Vec2{};
    // The renderer's colour multiplies that of the vertex; a vertex beyond the end of the colours
    // counts as white and gets the plain tint.
    v.color = i < mesh.colors().size() ? toBytes(mesh.colors()[i] * color) : tint;
    v.effect = 0;
  }
  // Normals of any other number are ignored, and `effect` stays 0.
  if (mesh.normals().size() == count) turnNormals(mesh);
  return !vertices_.empty();
}

// Into the world, x and y in a byte each: what is lit faces the camera, so z follows from them.
void MeshRenderer::turnNormals(const Mesh& mesh) {
  // These are columns of the inverse matrix, so the dot products multiply by its transpose. That
  // keeps normals upright on their surface under uneven scaling, where the world matrix itself
  // would tilt them.
  const Mat4 back = place()->fromWorld();
  const Vec3 x{back.m[0][0], back.m[0][1], back.m[0][2]}, y{back.m[1][0], back.m[1][1], back.m[1][2]},
      z{back.m[2][0], back.m[2][1], back.m[2][2]};
  // -1, 0 and 1 become 1, 128 and 255. No component in that range gives 0, so a normal differs
  // from the 0 that `convert` leaves without one.
  auto byte = [](float n) { return static_cast<std::uint32_t>(n * 127 + 128.5f); };
  for (std::size_t i = 0; i < vertices_.size(); ++i) {
    const Vec3 n = mesh.normals()[i], world = normalized(Vec3{dot(x, n), dot(y, n), dot(z, n)});
    vertices_[i].effect = byte(world.x) << 16 | byte(world.y) << 24;
  }
}

void MeshRenderer::draw(DrawList& list, const Camera& camera) {
  const Mesh* m = mesh();
  // `convert` comes last, so that nothing is built for a mesh that this camera does not see.
  if (!m || m->triangles().empty() || color.a <= 0 || !camera.sees(*object()) || !convert(*m)) return;
  DrawState state = stateFor(camera);
  state.texture = texture.get();
  // Where its triangles are, not its origin.
  state.depth = camera.depthOf(place()->pointToWorld((m->min() + m->max()) / 2));
  eachMaterial(list, state, [&] {
    // Rounded down to whole triangles, 7 indices to 6.
    list.triangles(vertices_.data(), vertices_.size(), m->triangles().data(), m->triangles().size() / 3 * 3,
                   &place()->toWorld());
  });
}

bool MeshRenderer::worldBox(Vec3& min, Vec3& max) const {
  const Mesh* m = mesh();
  if (!m || m->vertices().empty()) return false;
  worldBoxOf(place()->toWorld(), m->min(), m->max(), min, max);
  return true;
}

// --- files ----------------------------------------------------------------------------------------------

namespace {

struct MeshLists {
  std::vector<Vec3> vertices, normals;
  std::vector<Color> colors;
  std::vector<Vec2> uv;
  std::vector<std::uint32_t> triangles;
  void fields(Fields& f) {
    f("vertices", vertices), f("normals", normals), f("colors", colors), f("uv", uv),
        f("triangles", triangles);
  }
};

resources::Loaded loadMesh(const std::string& bytes, const std::string& file, const std::string&) {
  MeshLists lists;
  authored::read(lists, readJson(bytes, file), file);
  auto mesh = std::make_shared<Mesh>();
  mesh->setVertices(std::move(lists.vertices));
  mesh->setNormals(std::move(lists.normals));
  mesh->setColors(std::move(lists.colors));
  mesh->setUv(std::move(lists.uv));
  // Last, because this measures the bounds and needs the vertices in place.
  mesh->setTriangles(std::move(lists.triangles));
  return resources::loaded(mesh);
}
ASSET_LOADER(mesh, ".mesh.json", Mesh, loadMesh)

}  // namespace
}  // namespace engine
