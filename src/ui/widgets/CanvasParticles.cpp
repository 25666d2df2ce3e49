/*
 * Draws particle systems into a canvas mesh, and separately fades ordinary ones with a canvas
 * group. The canvas graphic hides its particle system's own drawing and marks itself dirty in each
 * late update, so that build() bakes the particles afresh. The fader remembers each material's
 * first colour and scales its alpha whenever the group changes.
 */
#include "ui/widgets/CanvasParticles.h"

#include <algorithm>

using namespace engine;

namespace QuellarModules::CanvasParticles {

TYPE(CanvasParticleSystem, needs<ParticleSystem>())

void CanvasParticleSystem::fields(Fields& f) {
  Graphic::fields(f);
  f("particleSystem", particleSystem), f("setShapeToRectSize", setShapeToRectSize);
}

const Sprite* CanvasParticleSystem::Picture() const {
  return particleSystem->sprites.empty() ? particleSystem->sprite.get() : particleSystem->sprites[0].get();
}

// The canvas draws the particles now; they would show twice.
void CanvasParticleSystem::EnsureReferences() {
  if (!particleSystem) particleSystem = object()->get<ParticleSystem>();
  // The rest runs once. Until then build() draws nothing, so the particles aren't shown by both
  // ways at the same time.
  if (known_ || !particleSystem) return;
  known_ = true;
  if (const Sprite* picture = Picture()) currentTexture_ = picture->texture;
  // A copy, taken only if this graphic has no material, so the particle system's own stays
  // untouched.
  if (!material() && particleSystem->material()) ownMaterial() = *particleSystem->material();
  particleSystem->visible = false;
}

void CanvasParticleSystem::late() {
  EnsureReferences();
  if (particleSystem && setShapeToRectSize) particleSystem->shapeSize = rect()->size();
  markDirty();
}

void CanvasParticleSystem::build(CanvasMesh& mesh) {
  if (!known_ || !particleSystem) return;
  mesh.texture = currentTexture_;
  particleSystem->bake(mesh.vertices, mesh.indices, false);
  const std::size_t trails = mesh.vertices.size(), behind = mesh.indices.size();
  if (particleSystem->trail.on) particleSystem->bake(mesh.vertices, mesh.indices, true);
  // Only the indices change places, and they still point to the same vertices. With 12 particle
  // indices and 6 of trails, the last 6 move to the front.
  std::rotate(mesh.indices.begin(), mesh.indices.begin() + static_cast<std::ptrdiff_t>(behind),
              mesh.indices.end());  // trails are drawn first, below their particles
  // Trails are plain colour: they show the particle's picture by its middle, and only how opaque that is.
  if (const Sprite* picture = Picture())
    for (std::size_t i = trails; i < mesh.vertices.size(); ++i) {
      mesh.vertices[i].uv = picture->uv().center();
      mesh.vertices[i].effect = 255;
    }
  const bool inWorld = particleSystem->space == ParticleSystem::Space::World;
  // World particles are baked in world positions, but the mesh is in this element's space. Other
  // spaces need no conversion.
  const Mat4 fromWorld = inWorld ? place()->fromWorld() : Mat4{};
  for (Vertex& v : mesh.vertices) {
    if (inWorld) v.position = fromWorld.point(v.position);
    // Colours are packed with red in the lowest byte and alpha in the highest. Each is multiplied
    // by the graphic's colour, which is how tint and fade reach the particles.
    auto channel = [&](int shift) { return static_cast<float>(v.color >> shift & 0xFF) / 255; };
    v.color = toBytes(Color{channel(0), channel(8), channel(16), channel(24)} * color());
  }
}

}  // namespace QuellarModules::CanvasParticles

namespace QuellarModules::CanvasViews {

TYPE(ParticlesFader)

namespace {
constexpr const char* COLOR_PROPERTY = "_TintColor";
}

ParticlesFader::ParticleSystemReference::ParticleSystemReference(ParticleSystem* renderer)
    : renderer(renderer), initialColor(renderer->ownMaterial().properties.color(COLOR_PROPERTY)) {}

void ParticlesFader::ParticleSystemReference::SetAlpha(float alpha) {
  // Starts from the first colour each time, so repeated changes don't add up: an initial alpha of
  // 0.5 under a group at 0.5 gives 0.25, however often it is called.
  if (renderer) renderer->ownMaterial().set(COLOR_PROPERTY, initialColor.withAlpha(initialColor.a * alpha));
}

void ParticlesFader::groupChanged() {
  auto* group = object()->getAbove<CanvasGroup>();
  if (!group) return;
  // Collected on the first change that finds a group. Particle systems added below later are not
  // in the list; destroyed ones are skipped by SetAlpha.
  if (!std::exchange(built_, true))
    for (ParticleSystem* p : object()->getAllBelow<ParticleSystem>()) particles_.emplace_back(p);
  for (ParticleSystemReference& p : particles_) p.SetAlpha(group->alpha());
}

}  // namespace QuellarModules::CanvasViews
