#include <gtest/gtest.h>

#include "engine/canvas/Layout.h"
#include "engine/canvas/Pointer.h"
#include "engine/canvas/Text.h"
#include "engine/core/App.h"
#include "engine/core/Errors.h"
#include "engine/resources/Resources.h"
#include "support/Folder.h"
#include "support/LogCatcher.h"

using namespace engine;

namespace {

class RenderTest : public testing::Test {
 protected:
  RenderTest() {
    App::Options options;
    options.offscreen = true;
    options.content = "build/content";
    app.start(options);
    camera = Object::create("Camera")->add<Camera>();
    camera->size = 16, camera->near = 1, camera->far = 60;
    view = Object::createRect("View");
    canvas = view->add<Canvas>();
    view->add<CanvasScaler>();
    view->add<PointerRaycaster>();
    canvas->setCamera(camera);
    canvas->setPlaneDistance(30);
  }
  ~RenderTest() override { app.reset(); }
  template <class T>
  T* make(const char* name, Object* parent) {
    return Object::createRect(name, parent->place())->add<T>();
  }

  App& app = App::current();
  Camera* camera;
  Object* view;
  Canvas* canvas;
};

}  // namespace

TEST_F(RenderTest, CanvasFillsTheScreenAndLaysItselfOutAtOnce) {
  EXPECT_EQ(view->rect()->size(), (Vec2{1080, 1920}));
  EXPECT_FLOAT_EQ(view->place()->worldPosition().z, 30);
  auto* image = make<Image>("Corner", view);
  image->rect()->setAnchors({1, 1}, {1, 1});
  image->rect()->setPivot({1, 1});
  image->rect()->setSize({100, 50});
  EXPECT_FLOAT_EQ(image->place()->worldPosition().x, 9);  // half of 32 * 9 / 16
  EXPECT_FLOAT_EQ(image->place()->worldPosition().y, 16);
  app.resize(1536, 2048);
  app.step();
  EXPECT_EQ(view->rect()->size(), (Vec2{1440, 1920}));
  EXPECT_FLOAT_EQ(image->place()->worldPosition().x, 12);

  auto* row = make<HorizontalLayoutGroup>("Row", view);
  row->object()->rect()->setSize({400, 100});
  row->align = LayoutGroup::Align::MiddleCenter, row->spacing = {20, 0}, row->changed();
  auto *a = make<Image>("A", row->object()), *b = make<Image>("B", row->object());
  a->rect()->setSize({50, 50}), b->rect()->setSize({70, 50});
  EXPECT_FLOAT_EQ(a->rect()->position().x, -70 + 25);
  EXPECT_FLOAT_EQ(b->rect()->position().x, 35);
  a->object()->setActive(false);
  EXPECT_FLOAT_EQ(b->rect()->position().x, 0);
}

TEST_F(RenderTest, SortsByDepthAndDrawsInFewCalls) {
  auto add = [&](const char* sprite, float x, float z) {
    auto* s = Object::create("s", view->place())->add<SpriteRenderer>();
    s->sprite = resources::load<Sprite>(sprite);
    s->place()->setPosition({x, 0, z});
    return s;
  };
  for (int i = 0; i < 1000; ++i) add(i % 2 ? "Art/piece-red" : "Art/piece-blue", static_cast<float>(i % 40), static_cast<float>(i * 37 % 100));
  auto* text = make<Text>("T", view);
  text->setText("12");
  text->place()->setPosition({0, 0, -200});
  DrawList list;
  Drawing::gather(*camera, list);
  EXPECT_EQ(list.batches().size(), 2u);  // all pieces, then the text in front
  EXPECT_EQ(list.indices().size(), 1002u * 6);
  float last = 1e9f;
  for (std::size_t i = 0; i < 6000; i += 6) {
    float z = list.vertices()[list.indices()[i]].position.z;
    EXPECT_LE(z, last + 0.001f);
    last = z;
  }
}

TEST_F(RenderTest, ButtonUnderThePointer) {
  auto* low = make<Image>("Low", view);
  auto* button = make<Button>("Button", view);
  auto* image = button->object()->add<Image>();
  for (auto* g : {low, image}) g->rect()->setSize({200, 100});
  EXPECT_EQ(pointer::hit({540, 960}), button->object());
  button->place()->setPosition({0, 0, 5});  // behind
  EXPECT_EQ(pointer::hit({540, 960}), low->object());
  low->takesHits = false;
  EXPECT_EQ(pointer::hit({540, 960}), button->object());
  EXPECT_EQ(pointer::hit({540, 1400}), nullptr);
  int clicks = 0;
  button->clicked.add([&] { ++clicks; });
  PointerEvent event;
  pointer::sendUp(pointer::hit({540, 960}), &IPointerClick::pointerClick, event);
  button->setEnabled(false);
  pointer::sendUp(button->object(), &IPointerClick::pointerClick, event);
  EXPECT_EQ(clicks, 1);
}

TEST_F(RenderTest, TextBreaksAndShrinks) {
  auto* text = make<Text>("T", view);
  text->rect()->setSize({300, 300});
  text->setSize(50);
  text->setText("one two three four");
  float wide = text->textBounds().width;
  EXPECT_GT(wide, 300);
  text->setWrap(true);
  EXPECT_LE(text->textBounds().width, 300);
  EXPECT_GT(text->textBounds().height, 60);
  EXPECT_EQ(text->characters().size(), 18u);
}

TEST_F(RenderTest, PictureShowsWhatIsThere) {
  Folder folder;
  auto* image = make<Image>("I", view);
  image->rect()->stretch();
  image->setColor({1, 0, 0, 1});
  std::string file = folder.path() + "/p.png";
  Drawing::picture(file, 64, 96);
  EXPECT_EQ(resources::readFile(file).substr(1, 3), "PNG");
  EXPECT_EQ(Drawing::last.drawCalls, 1);
  EXPECT_THROW(Drawing::picture("/none/p.png", 8, 8), engine::InputOutputError);
}
