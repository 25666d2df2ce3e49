/*
 * Draws a frame by letting every shown Drawable add its triangles to a DrawList, once per camera,
 * and handing the sorted list to the Device. frame() goes through drawWindow(), which adds the
 * sides of a wide window, to drawCameras(), which runs masks, render passes and then the camera's
 * own picture. Pictures for files take the same path into a texture and are read back from it.
 * Masks, passes and cameras share one list, so each filling has to be drawn before the next one
 * replaces it.
 */
#include "engine/render/Drawing.h"

#define STB_IMAGE_WRITE_IMPLEMENTATION
#define STB_IMAGE_WRITE_STATIC
#pragma clang diagnostic push
#pragma clang diagnostic ignored "-Wunused-function"
#include <stb/stb_image_write.h>
#pragma clang diagnostic pop

#include <algorithm>
#include <fstream>

#include "engine/core/App.h"
#include "engine/core/Errors.h"
#include "engine/core/Window.h"
#include "engine/render/Device.h"
#include "engine/render/RenderFeature.h"
#include "engine/resources/Resources.h"

namespace engine {

void MaskPass::fields(Fields& f) {
  f("layerMask", layerMask), f("texture", texture);
}

TYPE(MaskPass)
TYPE(GrabPass)

std::optional<Color> Drawing::fill;
Event<> Drawing::frameBegins;
Drawing::Counts Drawing::last;

// --- what there is to draw ------------------------------------------------------------------------------

namespace {

// In the order in which they were shown. Those that left leave gaps until the next picture, or until there
// are many: without a screen there may never be one.
struct Drawables {
  // A drawable's index_ is its place in here; null marks one that left.
  std::vector<Drawable*> all;
  std::size_t gaps = 0;
};
// Never deleted, so drawables that are destroyed while the program exits can still sign off.
Drawables& drawables() {
  static auto* list = new Drawables;
  return *list;
}

}  // namespace

// index_ doubles as the flag for being shown, so a repeated call does nothing. Leaving only writes
// a null, which keeps the indices of all others valid.
void Drawable::setDrawn(bool drawn) {
  if (drawn == (index_ >= 0)) return;
  auto& list = drawables();
  if (drawn) {
    index_ = static_cast<int>(list.all.size());
    list.all.push_back(this);
  } else {
    list.all[static_cast<std::size_t>(index_)] = nullptr;
    index_ = -1;
    // With 1001 gaps, a list of 2000 entries is closed up, while one of 2002 waits for another
    // gap.
    if (++list.gaps > 1000 && list.gaps > list.all.size() / 2) closeGaps();
  }
}
void Drawable::closeGaps() {
  auto& list = drawables();
  if (list.gaps == 0) return;
  std::erase(list.all, nullptr);
  for (std::size_t i = 0; i < list.all.size(); ++i) list.all[i]->index_ = static_cast<int>(i);
  list.gaps = 0;
}

void Drawing::gather(const Camera& camera, DrawList& list) {
  auto& known = drawables();
  Drawable::closeGaps();
  list.clear();
  for (std::size_t i = 0; i < known.all.size(); ++i)
    if (Drawable* d = known.all[i]) d->draw(list, camera);
  Vec3 ahead = camera.place()->forward();
  // Flat sorting needs a view along z; the limit of 0.9999 lets the camera tilt by about 0.8
  // degrees.
  list.sort(camera.orthographic && ahead.z > 0.9999f);
}

// Cameras with a target come first, so their textures are ready when the others draw. Bases follow
// by rising depth, each with its overlays in stack order; an overlay that is in no stack and has
// no target is not drawn.
std::vector<const Camera*> Drawing::order() {
  std::vector<const Camera*> bases, sequence;
  for (const Camera* c : Camera::all())
    if (c->target)
      sequence.push_back(c);
    else if (!c->isOverlay)
      bases.push_back(c);
  std::stable_sort(bases.begin(), bases.end(), [](auto* a, auto* b) { return a->depth < b->depth; });
  for (const Camera* base : bases) {
    sequence.push_back(base);
    for (const Camera::Overlay& o : base->stack)
      if (o.camera && o.camera->activeAndEnabled() && !o.camera->target) sequence.push_back(&*o.camera);
  }
  return sequence;
}

// --- frames ---------------------------------------------------------------------------------------------

bool Drawing::layers(DrawList& list, const Camera& eyes, std::uint32_t layers, Texture& into,
                     const Material* material, const Color* clear) {
  const_cast<Camera&>(eyes).passLayers_ = layers;
  // Has to be set before gathering, because DrawList::begin() reads it for every item.
  list.instead = material;
  gather(eyes, list);
  list.instead = nullptr;
  const_cast<Camera&>(eyes).passLayers_ = 0;
  // Leaves the target untouched, not even cleared, which is why drawMasks() then puts
  // Texture::nothing() in its place.
  if (list.batches().empty()) return false;
  Device& device = Device::current();
  device.begin(&into, into.width(), into.height(), clear != nullptr, clear != nullptr,
               clear ? *clear : Color());
  device.draw(list, eyes.viewProjection());
  return true;
}

void Drawing::copy(DrawList& list, const Texture& from, Texture& into, const Material& through) {
  DrawState state;
  state.texture = &from;
  state.material = &through;
  list.clear();
  list.begin(state);
  list.quad({{-1, -1}, {-1, 1}, {1, 1}, {1, -1}}, {0, 0, 1, 1}, 0xFFFFFFFF);
  list.sort(true);
  Device::current().begin(&into, into.width(), into.height(), true, true, {0, 0, 0, 0});
  Device::current().draw(list, {});
}

void Drawing::drawMasks(const Camera& camera, DrawList& list) {
  for (MaskPass* pass : camera.object()->getAll<MaskPass>()) {
    if (!MaskPass::running || !pass->activeAndEnabled()) continue;
    Vec2 size = camera.pixelSize();
    auto target = Texture::temporary(static_cast<int>(size.x), static_cast<int>(size.y));
    static constexpr Color nothing{0, 0, 0, 0};
    if (!layers(list, camera, pass->layerMask, *target, nullptr, &nothing)) target = Texture::nothing();
    Properties::global().set(pass->texture, target);
  }
}

void Drawing::drawCameras(Texture* screen, int width, int height) {
  Device& device = Device::current();
  device.drawCalls = device.triangles = 0;
  static DrawList list;
  // Listeners run before the cameras are listed, so what they change there counts for this frame.
  frameBegins();
  std::vector<const Camera*> cameras = order();
  device.begin(screen, width, height, true, true, {0, 0, 0, 1});
  static std::vector<RenderPass*> passes;
  for (const Camera* c : cameras) {
    // Masks come before the passes, which can then read them from the global properties.
    drawMasks(*c, list);
    passes.clear();
    for (const auto& feature : RenderPipeline::current()) feature->AddRenderPasses(*c, passes);
    std::stable_sort(passes.begin(), passes.end(),
                     [](auto* a, auto* b) { return a->renderPassEvent < b->renderPassEvent; });
    for (RenderPass* pass : passes) {
      pass->Configure(&list, *c);
      pass->Execute(&list, *c);
    }
    // An overlay that clears nothing itself still gets a fresh depth if any stack entry that holds
    // it asks for that.
    bool clearsDepth = c->clear != Camera::Clear::Nothing;
    for (const Camera* base : cameras)
      for (const Camera::Overlay& o : base->stack)
        if (o.camera.get() == c) clearsDepth |= o.clearsDepth;
    Texture* target = c->target ? c->target.get() : screen;
    // Masks and passes may have switched to other targets and refilled the list, so both are set
    // up only now.
    device.begin(target, target ? target->width() : width, target ? target->height() : height,
                 c->clear == Camera::Clear::Color, clearsDepth, c->clearColor);
    gather(*c, list);
    auto* grab = c->object()->get<GrabPass>();
    device.draw(list, c->viewProjection(), grab && grab->activeAndEnabled());
    for (RenderPass* pass : passes) pass->FrameCleanup(&list);
  }
  // Covers the finished picture with one colour. The depth is cleared so that nothing drawn
  // earlier hides the quad; the colour is kept for blending.
  if (fill && fill->a > 0) {
    list.clear();
    list.begin({});
    list.quad({{-1, -1}, {-1, 1}, {1, 1}, {1, -1}}, {0, 0, 1, 1}, toBytes(*fill));
    list.sort(true);
    device.begin(screen, width, height, false, true, {});
    device.draw(list, {});
  }
  // The masks hold for this frame only.
  for (const Camera* c : cameras)
    for (MaskPass* pass : c->object()->getAll<MaskPass>())
      Properties::global().set(pass->texture, Texture::nothing());
  last = {device.drawCalls, device.triangles};
}

// A window that is wider than the game shows something on both sides of it.
void Drawing::drawWindow(Texture* into) {
  const App& app = App::current();
  const int width = app.windowWidth(), height = app.height();
  if (app.margin() <= 0) return drawCameras(into, width, height);
  auto game = Texture::temporary(app.width(), height);
  drawCameras(game.get(), app.width(), height);
  static DrawList list;
  list.clear();
  auto show = [&](const Texture& texture, float halfWidth, const Rect& uv, Color color) {
    DrawState state;
    state.texture = &texture;
    list.begin(state);
    list.quad({{-halfWidth, -1}, {-halfWidth, 1}, {halfWidth, 1}, {halfWidth, -1}}, uv, toBytes(color));
  };
  if (auto* sea = app.options().beside.empty() ? nullptr : resources::load<Sprite>(app.options().beside)) {
    // A picture of 2000 by 1000 in a window of 1600 by 600 would be 800 high, so `seen` is 2000 *
    // 600 / (1000 * 1600) = 0.75, and an eighth is left off at top and bottom. A picture too low
    // for the window is stretched to its height.
    Rect uv = sea->uv();  // as wide as the window, its middle seen
    const float seen =
        sea->rect.width * static_cast<float>(height) / (sea->rect.height * static_cast<float>(width));
    uv.y += uv.height * (1 - std::min(1.0f, seen)) / 2;
    uv.height *= std::min(1.0f, seen);
    show(*sea->texture, 1, uv, {0.75f, 0.8f, 0.85f, 1});
  }
  // A game 1200 wide in a window of 1600 spans -0.75 to 0.75. It ties with the picture beside it
  // in every sorting key, so the stable sort keeps it on top.
  show(*game, static_cast<float>(app.width()) / static_cast<float>(width), {0, 0, 1, 1}, {});
  list.sort(false);
  Device::current().begin(into, width, height, true, true, {0, 0, 0, 1});
  Device::current().draw(list, {});
}

void Drawing::frame() {
  drawWindow(nullptr);
}

namespace {
void drawFrame() {
  Drawing::frame();
}
FRAME_PART(Draw, 0, drawFrame)

void allowPictures() {
  App::current().takePicture = Drawing::picture;
}
LOAD_HOOK(Start, 0, allowPictures)

void forgetFrame() {
  Drawing::fill = {};
  Drawing::frameBegins.clear();
}
LOAD_HOOK(Reset, 0, forgetFrame)
}  // namespace

std::vector<std::uint8_t> Drawing::pixels(int width, int height) {
  if (!haveDrawingContext()) throw InputOutputError("There is nothing to draw with");
  App& app = App::current();
  int wide = app.windowWidth(), high = app.height();
  app.resize(width, height);
  app.layOut();
  auto target = Texture::target(width, height);
  drawWindow(target.get());
  // Selects the target again without clearing it, since the last camera may have drawn into a
  // texture of its own.
  Device::current().begin(target.get(), width, height, false, false, {});
  std::vector<std::uint8_t> pixels = Device::current().readPixels(width, height);
  app.resize(wide, high);
  // With an unchanged size the layout made above still holds.
  if (wide != width || high != height) app.layOut();
  for (std::size_t i = 3; i < pixels.size(); i += 4) pixels[i] = 255;
  return pixels;
}

void Drawing::picture(const std::string& file, int width, int height) {
  std::vector<std::uint8_t> shown = pixels(width, height);
  // The rows come bottom first, while a PNG starts at the top.
  stbi_flip_vertically_on_write(1);
  std::ofstream out(file, std::ios::binary);
  auto write = [](void* to, void* bytes, int size) {
    static_cast<std::ofstream*>(to)->write(static_cast<const char*>(bytes), size);
  };
  bool made = stbi_write_png_to_func(write, &out, width, height, 4, shown.data(), width * 4);
  // Closing writes out what is still buffered, so a failure there is seen by the check below.
  out.close();
  if (!made || !out) throw InputOutputError(file + ": the picture can't be written");
}

}  // namespace engine
