/*
 * Draws small scenes offscreen and compares single points of the picture, or the gathered draw
 * list, with what is expected. Tests place squares, sprites and canvas elements, call look to draw
 * and then read colours with seen, whose coordinates are shares of the screen. The camera shows 18
 * by 32 units, so x = 4 lies at (4 + 9) / 18, or 0.72. Later tests turn to damaged files, to the
 * memory textures take, packed and drawn, and to the margins of a wide window.
 */
#include <zstd.h>

#include "engine/canvas/Image.h"
#include "engine/canvas/Text.h"
#include "engine/core/Errors.h"
#include "engine/device/Figures.h"
#include "engine/render/MeshRenderer.h"
#include "engine/render/SpriteRenderer.h"
#include "support/Folder.h"
#include "support/LogCatcher.h"
#include "support/Memory.h"
#include "support/Screen.h"

using namespace engine;

namespace {

constexpr Color black{0, 0, 0, 1}, red{1, 0, 0, 1}, green{0, 1, 0, 1}, blue{0, 0, 1, 1};

// Adds helpers that put a sprite or a plain square into the world. Each square has a mesh of its
// own, so changing one leaves the others as they are.
class RenderTest : public Screen {
 protected:
  SpriteRenderer* sprite(const char* name, Vec3 at) {
    auto* s = Object::create("s")->add<SpriteRenderer>();
    s->sprite = resources::load<Sprite>(name);
    s->place()->setPosition(at);
    return s;
  }
  // A plain square of the world, 4 units wide.
  MeshRenderer* square(Vec3 at, Color color) {
    auto mesh = std::make_shared<Mesh>();
    mesh->setVertices({{-2, -2}, {-2, 2}, {2, 2}, {2, -2}});
    mesh->setTriangles({0, 1, 2, 0, 2, 3});
    auto* r = Object::create("square")->add<MeshRenderer>();
    r->setMesh(mesh);
    r->color = color;
    r->place()->setPosition(at);
    return r;
  }
};

// What is behind, mirrored along the screen.
SHADER(mirrored, "uniform sampler2D _Grabbed;",
       "return texture(_Grabbed, vec2(1.0 - screen.x, screen.y)) * colour.a;")

}  // namespace

TEST_F(RenderTest, SortsByDepthAndDrawsInFewCalls) {
  for (int i = 0; i < 1000; ++i)
    sprite(i % 2 ? "Art/piece-red" : "Art/piece-blue",
           {static_cast<float>(i % 16) - 8, 0, static_cast<float>(i * 37 % 57 + 2)});
  // Labels and pictures by turns, side by side, in front of them all.
  for (int i = 0; i < 4; ++i) {
    float x = static_cast<float>(i * 200 - 300);
    make<Image>("Slot", view, {x, 0})->setSprite(resources::load<Sprite>("Art/slot"));
    make<Text>("Label", view, {x, 0})->setText("12");
  }

  // Nearer than the nearest sprite, which has z = 2, so the canvas comes after them all.
  canvas->setPlaneDistance(1);
  app.step();
  DrawList list;
  Drawing::gather(*camera, list);
  // The sprites, the pictures and the labels. Side by side they don't cover each other, so drawing
  // all pictures before all labels changes nothing.
  EXPECT_EQ(list.batches().size(), 3u);
  // Six for each quad: 1000 sprites, 4 pictures and 4 labels of two digits.
  EXPECT_EQ(list.indices().size(), 1012u * 6);
  float last = 1e9f;
  // The sprites' indices come first; their depth may only fall, from far to near.
  for (std::size_t i = 0; i < 6000; i += 6) {
    float z = list.vertices()[list.indices()[i]].position.z;
    ASSERT_LE(z, last + 0.001f);
    last = z;
  }
}

TEST_F(RenderTest, NearerCoversFartherWhateverTheOrderOfCreation) {
  square({0, 0, 10}, green);
  square({2, 0, 20}, red);
  square({-6, 0, 200}, blue);  // another view's
  auto* child = square({}, blue);
  child->place()->setParent(camera->place());
  child->place()->setPosition({6, 8, 250});  // far away, but the camera's own
  look();
  expectColor(seen(0.5f, 0.5f), green);
  // At x = 3.6 only the red square reaches, from 0 to 4; the green one ends at 2.
  expectColor(seen(0.7f, 0.5f), red);
  expectColor(seen(0.17f, 0.5f), black);
  expectColor(seen(0.83f, 0.75f), blue);
  // The squares aren't on layer 5, so nothing is left to see.
  camera->layerMask = 1u << 5;
  look();
  expectColor(seen(0.5f, 0.5f), black);
}

TEST_F(RenderTest, OverlaysAndTargetsDrawInTheirOrder) {
  auto* over = Object::create("Over")->add<Camera>();
  // Comes first, so that what it copies can't undo the settings below.
  over->copyFrom(*camera);
  over->isOverlay = true;
  over->place()->setPosition({0, 0, 120});
  square({0, 0, 150}, red);
  auto* low = square({0, 0, 30}, green);
  look();
  expectColor(seen(0.5f, 0.5f), green);
  camera->stack.push_back({over});
  look();
  // The overlay stands at z = 120 and sees the red square at 150; it draws later and so covers the
  // nearer green.
  expectColor(seen(0.5f, 0.5f), red);

  // What one camera draws into a texture another shows.
  over->target = Texture::target(32, 32);
  over->clear = Camera::Clear::Color;
  over->clearColor = blue;
  over->size = 2;
  destroy(low->object());
  make<RawImage>("Shown", view, {}, {200, 200})->setTexture(over->target);
  square({0, 0, 150}, red)->place()->setScale(0.5f);
  look();
  expectColor(seen(0.5f, 0.5f), red);
  // Beside the picture it stays black: the blue that the second camera clears with goes into its
  // texture, not onto the screen.
  expectColor(seen(0.2f, 0.5f), black);
}

TEST_F(RenderTest, OpaqueThingsHideByDepth) {
  Material solid, over;
  // This queue comes before that of ordinary materials, and its depth is written, so it still
  // hides what is drawn later but lies behind.
  solid.queue = 2000;
  // Drawn first, yet it stays in front of what comes later and lies behind it.
  square({0, 0, 10}, green)->setMaterials({&solid});
  auto* behind = square({1, 0, 20}, red);
  look();
  expectColor(seen(0.5f, 0.5f), green);
  // Without the depth test the order of drawing alone decides, and red comes later.
  over.depth = false;
  behind->setMaterials({&over});
  look();
  expectColor(seen(0.5f, 0.5f), red);
}

TEST_F(RenderTest, PropertiesOfTheRendererWinOverTheMaterial) {
  Material material;
  material.shader = "tinted";
  auto *a = square({-4, 0, 10}, {1, 1, 1, 1}), *b = square({4, 0, 10}, {1, 1, 1, 1});
  a->setMaterials({&material});
  b->setMaterials({&material});
  // Set after the renderers were given the material, and both still see it.
  material.set("_TintColor", red);
  material.set("_Unknown", 5.0f);
  // A name the shader doesn't declare is dropped rather than kept.
  EXPECT_FALSE(material.has("_Unknown"));
  b->properties.set("_TintColor", green);
  look();
  expectColor(seen(0.28f, 0.5f), red);
  expectColor(seen(0.72f, 0.5f), green);
  // From here b has a copy of its own; a keeps the shared one and stays fully red.
  b->ownMaterial().set("_AlphaMultiplier", 0.5f);
  look();
  expectColor(seen(0.28f, 0.5f), red);
  // Half of the green over black.
  expectColor(seen(0.72f, 0.5f), {0, 0.5f, 0, 1});
}

TEST_F(RenderTest, MasksByStencilAndByPass) {
  Material shape, inside;
  shape.shader = "mask";
  shape.stencil = Material::Stencil::Write;
  inside.stencil = Material::Stencil::Inside;
  square({0, 0, 20}, blue)->setMaterials({&shape});
  auto* wide = square({0, 0, 10}, green);
  wide->place()->setScale(2);
  wide->setMaterials({&inside});
  look();
  expectColor(seen(0.5f, 0.5f), green);
  // At x = 3.24 the green square, now 8 wide, would reach, but the shape that writes the stencil
  // ends at 2.
  expectColor(seen(0.68f, 0.5f), black);
  destroy(wide->object());

  // A dark sheet over everything leaves a highlighted element of the interface clear.
  auto* pass = camera->object()->add<MaskPass>();
  pass->layerMask = 1u << 7;
  pass->texture = "_TutorialHighlights";
  make<Image>("Everything", view, {}, {3000, 3000})->setColor(green);
  auto* goal = make<Image>("Goal", view, {300, 0});
  goal->setColor(blue);
  goal->object()->setLayer(7);
  auto* sheet = make<Image>("Sheet", view, {}, {3000, 3000});
  sheet->setColor(black);
  sheet->ownMaterial().shader = "highlightOverlay";
  look();
  expectColor(seen(0.5f, 0.5f), black);
  expectColor(seen(0.78f, 0.5f), blue);
  MaskPass::running = false;
  look();
  expectColor(seen(0.78f, 0.5f), black);
  // Shared by all passes, so it has to be set back for the tests that follow.
  MaskPass::running = true;
}

TEST_F(RenderTest, WhatIsSeenThroughGetsWhatWasDrawnBeforeIt) {
  square({-4, 0, 20}, red);
  Material mirror;
  mirror.shader = "mirrored";
  square({4, 0, 10}, {})->setMaterials({&mirror});
  square({4, 6, 5}, blue);
  look();
  expectColor(seen(0.72f, 0.5f), black);  // nobody grabs
  auto* pass = camera->object()->add<GrabPass>();
  look();
  expectColor(seen(0.28f, 0.5f), red);
  // The mirror at 0.72 shows what was at 1 - 0.72 = 0.28, where the red square is.
  expectColor(seen(0.72f, 0.5f), red);
  // Nearer than the mirror and so drawn after the grab, yet it must still reach the screen.
  expectColor(seen(0.72f, 0.69f), blue);
  pass->setEnabled(false);
  look();
  expectColor(seen(0.72f, 0.5f), black);
}

TEST_F(RenderTest, ScreenAndWorld) {
  camera->place()->setPosition({3, -2, 5});
  Vec3 corner = camera->screenToWorld({1080, 1920, 30});
  // Half of 18 by 32 units added to the camera: 3 + 9, -2 + 16 and, in depth, 5 + 30.
  EXPECT_EQ(corner, Vec3(12, 14, 35));
  EXPECT_EQ(camera->worldToScreen(corner), Vec3(1080, 1920, 30));
  Vec3 front = camera->worldToCamera().point({3, -2, 15});
  // In the camera's own space, what lies ahead has a negative z.
  EXPECT_EQ(front, Vec3(0, 0, -10));
  camera->orthographic = false;
  for (bool turned : {false, true}) {
    if (turned) camera->place()->setEuler({20, 30, 0});
    Vec3 world = camera->viewportToWorld({0.2f, 0.7f, 12});
    Vec3 back = camera->worldToViewport(world);
    EXPECT_NEAR(back.x, 0.2f, 1e-4f);
    EXPECT_NEAR(back.y, 0.7f, 1e-4f);
    EXPECT_NEAR(back.z, 12, 1e-3f);
    float along = 0;
    // The plane faces the camera and passes through the point, so the ray must meet it exactly
    // there.
    ASSERT_TRUE(camera->viewportRay({0.2f, 0.7f}).meetsPlane(camera->place()->forward(), world, along));
    EXPECT_LT(distance(camera->viewportRay({0.2f, 0.7f}).at(along), world), 1e-3f);
  }
}

TEST_F(RenderTest, MeshesKeepWhatIsNotSetAgain) {
  Mesh mesh;
  mesh.setVertices({{0, 0}, {0, 1}, {1, 1}});
  mesh.setColors({red});
  mesh.setTriangles({0, 1, 2});
  mesh.recalculateNormals();
  // This order of corners faces -z, towards a camera that looks along z.
  EXPECT_EQ(mesh.normals()[2], Vec3(0, 0, -1));
  mesh.setVertices({{0, 0}, {0, 5}, {5, 5}});
  // New vertices alone don't move the box; it is still that of the first triangle.
  EXPECT_EQ(mesh.max(), Vec3(1, 1, 0));
  EXPECT_EQ(mesh.colors().size(), 1u);

  LogCatcher log;
  auto* r = square({0, 0, 10}, red);
  // The square has four corners, so 9 points past them. The mesh is left out and told of once in
  // two frames; valid triangles bring it back.
  r->mesh()->setTriangles({0, 1, 9});
  look();
  look();
  EXPECT_EQ(log.count(LogType::Error), 1);
  r->mesh()->setTriangles({0, 1, 2, 0, 2, 3});
  look();
  expectColor(seen(0.5f, 0.5f), red);
}

TEST_F(RenderTest, BrokenPicturesAreNamed) {
  Folder folder;
  std::string whole = resources::readFile("build/content/resources/Art/loading.texture");
  // Half a file: the header is there, but the data ends too early.
  folder.write("resources/Cut.texture", whole.substr(0, whole.size() / 2));
  folder.write("resources/Wrong.png", "no picture at all");
  folder.write("resources/Odd.material.json", R"({"shader": "nowhere", "properties": {"_A": [1]}})");
  Drawing::picture(folder.path() + "/resources/Right.png", 8, 12);
  resources::open(folder.path());
  for (const char* name : {"Cut", "Wrong"}) {
    // A new one for each name, so that a message about the first can't count for the second.
    LogCatcher log;
    EXPECT_EQ(resources::load<Texture>(name), nullptr);
    EXPECT_TRUE(log.has(std::string("resources/") + name)) << name;
  }
  LogCatcher log;
  // Unlike a broken picture, a material with an unknown shader and an unreadable property still
  // loads.
  EXPECT_NE(resources::load<Material>("Odd"), nullptr);
  EXPECT_TRUE(log.has("nowhere") && log.has("_A"));
  auto* right = resources::load<Texture>("Right");
  ASSERT_NE(right, nullptr);
  EXPECT_EQ(right->height(), 12);
  EXPECT_FALSE(right->replaceByPicture("nothing"));
  // The content goes back to its place before the folder of this test ends.
  resources::open("build/content");
  EXPECT_THROW(Drawing::picture("/none/p.png", 8, 8), engine::InputOutputError);
}

TEST_F(RenderTest, WhatTheDeviceHoldsIsNotKept) {
  // 2048 * 2048 pixels of four bytes are 16 MiB. They count in before already, so a second copy
  // that stayed after drawing would break the limit below.
  auto large = std::make_shared<Texture>(2048, 2048, std::vector<std::uint8_t>(16 << 20));
  look();  // the device itself needs memory
  make<RawImage>("Large", view, {}, {200, 200})->setTexture(large);
  const double before = memoryInUse();
  look();
  EXPECT_LT(memoryInUse(), before + 16);
}

class BakedTextureTest : public RenderTest {
 protected:
  static std::shared_ptr<Texture> read(const std::string& bytes) {
    return Texture::fromBaked(bytes, "Odd.texture");
  }
  void show(const std::shared_ptr<Texture>& texture) {
    make<RawImage>("Shown", view, {}, {200, 200})->setTexture(texture);
    look();
  }
  // One row of pixels, not packed.
  static std::string row(std::uint32_t width, const std::string& pixels) {
    std::string bytes = "DTX1";
    for (std::uint32_t number : {width, 1u, 1u, 1u})
      for (int shift = 0; shift < 32; shift += 8) bytes += static_cast<char>(number >> shift);
    return bytes + pixels;
  }
  const std::string baked = resources::readFile("build/content/resources/Art/loading.texture");
};

TEST_F(BakedTextureTest, StaysPackedUntilItIsDrawn) {
  look();
  const std::int64_t before = device::textureMemory();
  const auto texture = read(baked);
  // Reading may take no more than the packed bytes.
  EXPECT_LE(device::textureMemory() - before, static_cast<std::int64_t>(baked.size()));
  show(texture);
  // Four bytes a pixel, and a third more for the smaller levels: 1 + 1/4 + 1/16 and so on come to
  // 4/3.
  EXPECT_NEAR(static_cast<double>(device::textureMemory() - before),
              texture->width() * texture->height() * 4 * 4 / 3.0, 1000);
}

TEST_F(BakedTextureTest, WithAWrongByteIsToldOnceAndClear) {
  std::string damaged = baked;
  damaged.back() ^= 1;
  // Reading doesn't unpack, so the fault only shows when the texture is drawn. It then leaves the
  // red behind it visible and is told once, not in each frame.
  const auto texture = read(damaged);  // seems whole
  square({0, 0, 40}, red);
  LogCatcher log;
  show(texture);
  look();
  expectColor(seen(0.5f, 0.5f), red);
  EXPECT_EQ(log.lines.size(), 1u);
  EXPECT_TRUE(log.has("Odd.texture"));
}

// Bundles that were downloaded earlier hold such files.
TEST_F(BakedTextureTest, MayBePlain) {
  show(read(row(1, {'\0', '\xFF', '\0', '\xFF'})));
  expectColor(seen(0.5f, 0.5f), green);
  // Two pixels need eight bytes, and there are seven.
  EXPECT_THROW(read(row(2, std::string(7, '\0'))), FormatError);
}

TEST_F(BakedTextureTest, MustNotAskForAGigabyte) {
  auto packed = [](std::uint32_t width) {
    const std::string pixels(std::size_t{width} * 4, '\0');
    std::string frame(ZSTD_compressBound(pixels.size()), '\0');
    // The bound is only the room zstd may need at worst; the frame is cut to what it wrote.
    frame.resize(ZSTD_compress(frame.data(), frame.size(), pixels.data(), pixels.size(), 1));
    // Turns the mark DTX1 into DTX2, which stands for packed pixels.
    return row(width, frame).replace(3, 1, "2");
  };
  EXPECT_EQ(read(packed(4096))->width(), 4096);
  // Width and pixels agree here, so the size alone is the reason to refuse it.
  EXPECT_THROW(read(packed(4097)), FormatError);
}

TEST(Drawing, AWideWindowShowsTheGameInItsMiddle) {
  App::Options options;
  options.offscreen = true;
  options.content = "build/content";
  options.widest = 0.75f;
  options.beside = "Art/white";
  App& app = App::current();
  app.start(options);
  auto* camera = Object::create("Camera")->add<Camera>();
  camera->clear = Camera::Clear::Color;
  camera->clearColor = red;
  const auto pixels = Drawing::pixels(160, 80);
  auto row = [&](int from, int to) {  // of the lowest row: is it red?
    int reds = 0;
    for (int x = from; x < to; ++x)
      reds += pixels[std::size_t(x) * 4] == 255 && pixels[std::size_t(x) * 4 + 1] == 0;
    return reds;
  };
  // The game may be 0.75 * 80 = 60 wide, which leaves 50 on either side of 160.
  EXPECT_EQ(row(50, 110), 60);
  EXPECT_EQ(row(0, 50) + row(110, 160), 0);
  EXPECT_GT(pixels[1], 150) << "the picture beside it";
  app.resize(160, 80);
  EXPECT_EQ(app.width(), 60);
  EXPECT_EQ(app.margin(), 50);
  app.resize(161, 80);
  // 161 - 60 = 101 can't be halved, so the game's width has to give way by a pixel.
  EXPECT_EQ(app.width() + 2 * app.margin(), 161) << "else the game stands between pixels";
  app.resize(90, 160);
  EXPECT_EQ(app.width(), 90) << "a phone has no sides";
  app.reset();
}
