/*
 * Tests the canvas: where elements are placed, what is drawn, and what a pointer hits. The Screen
 * fixture supplies a view of 1080 by 1920 units; make() puts elements into it, and look() draws it
 * so that seen() can pick a colour at a fraction of the screen. Expected places are worked out by
 * hand from the centre of the parent, where elements lie by default. Layouts and sizes can be
 * asked for at once, while changes of screen or camera take a step.
 */
#include "engine/canvas/Button.h"
#include "engine/canvas/Layout.h"
#include "engine/canvas/Text.h"
#include "support/Screen.h"

using namespace engine;

namespace {
constexpr Color black{0, 0, 0, 1}, red{1, 0, 0, 1};
using CanvasTest = Screen;
}  // namespace

TEST_F(CanvasTest, FillsTheScreenAndFollowsIt) {
  EXPECT_EQ(view->rect()->size(), (Vec2{1080, 1920}));
  EXPECT_FLOAT_EQ(view->place()->worldPosition().z, 30);
  auto* image = make<Image>("Corner", view, {}, {100, 50});
  image->rect()->setAnchors({1, 1}, {1, 1});
  image->rect()->setPivot({1, 1});
  EXPECT_FLOAT_EQ(image->place()->worldPosition().x, 9);  // half of 32 * 9 / 16
  EXPECT_FLOAT_EQ(image->place()->worldPosition().y, 16);
  app.resize(1536, 2048);
  app.step();
  // The height stays at 1920 units and 32 in the world, and the width follows the screen: 3 to 4
  // gives 1440 units, with the right edge at 16 * 3 / 4 = 12.
  EXPECT_EQ(view->rect()->size(), (Vec2{1440, 1920}));
  EXPECT_FLOAT_EQ(image->place()->worldPosition().x, 12);
  camera->place()->setPosition({0, 0, 120});
  app.step();
  // The canvas keeps its 30 in front of the camera, which now stands at 120.
  EXPECT_FLOAT_EQ(view->place()->worldPosition().z, 150);
}

TEST_F(CanvasTest, RowsShareOutTheirRoom) {
  struct Case {
    const char* what;
    bool control, expand;
    float flexible;  // of the second
    LayoutGroup::Align align;
    float left[2], width[2];
  };
  // 400 wide, spacing 20, elements of 50 and 70; controlled they want 60 and 100, and 30 at least.
  constexpr Case cases[] = {
      {"own sizes", false, false, -1, LayoutGroup::Align::MiddleCenter, {130, 200}, {50, 70}},
      {"own sizes at the end", false, false, -1, LayoutGroup::Align::MiddleRight, {260, 330}, {50, 70}},
      {"spread", false, true, -1, LayoutGroup::Align::MiddleCenter, {65, 265}, {50, 70}},
      {"preferred", true, false, -1, LayoutGroup::Align::UpperLeft, {0, 80}, {60, 100}},
      {"spare room for one", true, false, 1, LayoutGroup::Align::MiddleCenter, {0, 80}, {60, 320}},
      {"spare room for all", true, true, -1, LayoutGroup::Align::MiddleCenter, {0, 190}, {170, 210}},
  };
  // With own sizes 50 + 20 + 70 = 140, which leaves 260: centred, the row begins at 130, and to
  // the right at 260. Spread, each place grows by 130 to 180 and 200, with its element in the
  // middle, so at 65 and 265. Controlled, 60 + 20 + 100 leaves 220: all for the flexible second,
  // or 110 for each.
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    auto* row = make<HorizontalLayoutGroup>("Row", view, {}, {400, 100});
    row->align = c.align;
    row->spacing = {20, 0};
    row->controlWidth = c.control;
    row->expandWidth = c.expand;
    RectPlace* elements[2];
    for (int i = 0; i < 2; ++i) {
      auto* e = make<LayoutElement>("E", row->object(), {}, {i ? 70.0f : 50.0f, 40});
      e->preferred = {i ? 100.0f : 60.0f, -1};
      e->minimum = {30, -1};
      e->flexible = {i ? c.flexible : -1, -1};
      elements[i] = e->object()->rect();
    }
    // Called only when the fields of the row and its elements are all set, so that the layout uses
    // the new values.
    row->changed();
    for (int i = 0; i < 2; ++i) {
      EXPECT_FLOAT_EQ(elements[i]->size().x, c.width[i]);
      // Positions count from the centre of the row and rect().x from the element's pivot; adding
      // 200 gives the left edge from the row's left edge.
      EXPECT_FLOAT_EQ(elements[i]->position().x + elements[i]->rect().x + 200, c.left[i]);
    }
    row->object()->rect()->setWidth(100);  // 80 for 160: the same share of what lies above the minimum
    // 20 are left above the minimum of 60, a fifth of the 100 wanted, so the widths come to 36 and
    // 44.
    if (c.control) EXPECT_FLOAT_EQ(elements[0]->size().x + elements[1]->size().x, 80);
    // An inactive element takes no room, nor does the spacing beside it. The other, 70 wide in a
    // row of 100, then has its centre at 0, or at 50 - 35 = 15 on the right.
    elements[0]->object()->setActive(false);
    if (!c.control)
      EXPECT_FLOAT_EQ(elements[1]->position().x, c.align == LayoutGroup::Align::MiddleRight ? 15 : 0);
  }
}

TEST_F(CanvasTest, GridsFillRowByRow) {
  auto* grid = make<GridLayoutGroup>("Grid", view, {}, {250, 300});
  grid->cellSize = {100, 50};
  grid->spacing = {10, 10};
  grid->align = LayoutGroup::Align::UpperCenter;
  RectPlace* last = nullptr;
  // Two cells and their gap take 210 of 250, a third would not fit, so four make two rows. The
  // last one spans 130 to 230 from the left and 60 to 110 from the top; its centre is 55 right of
  // and 65 above the middle of the grid.
  for (int i = 0; i < 4; ++i) last = make<Image>("E", grid->object())->rect();
  EXPECT_EQ(last->size(), (Vec2{100, 50}));
  EXPECT_EQ(last->position().xy(), (Vec2{55, 65}));
  EXPECT_EQ(grid->preferredSize(), (Vec2{210, 110}));
}

TEST_F(CanvasTest, MasksAndGroupsHoldForAllBelow) {
  auto* window = make<RectMask>("Window", view, {}, {400, 400});
  // The window spans 340 to 740 across; 200 off its right side leave 340 to 540. So 0.4 of the
  // screen, at 432, shows the image, and 0.6, at 648, does not.
  window->padding = {0, 0, 200, 0};
  auto* group = make<CanvasGroup>("Group", window->object());
  auto* image = make<Image>("Wide", group->object(), {}, {1000, 1000});
  image->setColor(red);
  look();
  expectColor(seen(0.4f, 0.5f), red);
  expectColor(seen(0.6f, 0.5f), black);  // padded away
  expectColor(seen(0.4f, 0.7f), black);
  group->setAlpha(0.5f);
  look();
  expectColor(seen(0.4f, 0.5f), {0.5f, 0, 0, 1});
  EXPECT_EQ(pointer::hit({500, 960}), image->object());
  // The mask holds for hits as well: 700 is inside the window but in its padding.
  EXPECT_EQ(pointer::hit({700, 960}), nullptr);
  group->blocksHits = false;
  EXPECT_EQ(pointer::hit({500, 960}), nullptr);
}

TEST_F(CanvasTest, TextBreaksShrinksAndCanBeEdited) {
  auto* text = make<Text>("T", view, {}, {300, 300});
  text->setSize(50);
  text->setText("one two three four");
  EXPECT_GT(text->textBounds().width, 300);
  text->setWrap(true);
  EXPECT_LE(text->textBounds().width, 300);
  EXPECT_GT(text->textBounds().height, 60);
  EXPECT_EQ(text->characters().size(), 18u);
  // Breaks only where it may, and the mark takes no room.
  text->setText("unbreak\rable");
  float whole = text->textBounds().width;
  text->setText("unbreakable");
  EXPECT_NEAR(text->textBounds().width, whole, 3);
  // Too wide for one line, the word breaks at the mark and fills two.
  text->setText("unbreak\rableunbreakable");
  EXPECT_GT(text->textBounds().height, 60);
  text->setWrap(false);
  text->setShrink(true);
  text->setText("a rather long line of text");
  EXPECT_LE(text->textBounds().width, 300);

  int told = 0;
  // The event is shared by all texts, so only calls for this one count.
  auto token = Text::textChanged.add([&](Text& t) { told += &t == text; });
  text->setText("III");
  text->setSize(200);
  text->characters()[1].visible = false;
  text->pushCharacters();
  look();
  expectColor(seen(0.5f, 0.5f), black);
  EXPECT_GE(told, 1);
  token.remove();
}

// Centred text spreads over as many lines as it needs anyway; where lines begin at one edge they are filled.
TEST_F(CanvasTest, NoLastWordOfACentredTextStandsAlone) {
  auto* text = make<Text>("T", view, {}, {0, 300});
  text->setWrap(true);
  const struct {
    const char* text;
    float room;  // of what one line would take
    Text::Align align;
    const char* lastLine;
  } cases[] = {{"Line up three, and I am free!", 0.95f, Text::Align::Center, "and I am free!"},
               {"Line up three, and I am free!", 0.95f, Text::Align::Left, "free!"},
               {"Line up three, and I am free!", 0.95f, Text::Align::Right, "free!"},
               {"Line up three, and I am free!", 1.01f, Text::Align::Center, "Line up three, and I am free!"},
               {"one two three four five six", 0.45f, Text::Align::Center, "five six"},
               {"It wants to get to the bottom. Clear the way!", 0.8f, Text::Align::Center, "Clear the way!"},
               {"Nimm einen mit. Der erste ist geschenkt!", 0.45f, Text::Align::Center, "ist geschenkt!"},
               {"a unbreakableunbreakable b", 0.5f, Text::Align::Center, "b"},
               {"Ahoy!\nLine up three, and I am free!", 0.95f, Text::Align::Center, "and I am free!"}};
  for (const auto& c : cases) {
    // The text is first laid out with room to spare to measure its lines; the width is then set to
    // a share of that.
    text->rect()->setWidth(10000);
    text->setAlign(c.align, Text::Vertical::Middle);
    text->setText(c.text);
    text->rect()->setWidth(text->textBounds().width * c.room);
    // A letter further left than the one before it begins a new line. With a single line this
    // stays 0, and the whole text is compared.
    std::size_t lastLine = 0;
    const auto& letters = text->characters();
    for (std::size_t i = 1; i < letters.size(); ++i)
      if (letters[i].left < letters[i - 1].left) lastLine = letters[i].byte;
    EXPECT_EQ(text->text().substr(lastLine), c.lastLine) << c.text << " " << c.room;
  }
}

// Each size of a letter takes its room in the font's texture, and time.
TEST_F(CanvasTest, TextThatGrowsIsDrawnAnewFewTimes) {
  auto* text = make<Text>("T", view, {}, {900, 100});
  text->setText("Well done!");
  app.step(2);
  int times = 0;
  // Counting starts after the first drawing. The token ends with the test, as its listener refers
  // to a local variable.
  ScopedToken counting = Text::textChanged.add([&times](Text&) { ++times; });
  for (int frame = 0; frame < 60; ++frame) {
    const float scale = 1 + 0.01f * static_cast<float>(frame);
    text->place()->setScale({scale, scale, 1});
    app.step();
  }
  EXPECT_LE(times, 2);
  app.step();
  EXPECT_EQ(times, 2) << "sharp where it rests";
}

TEST_F(CanvasTest, SizesAreToldOnceAndAtOnceWhenAsked) {
  struct Listener final : Component {
    int told = 0;
    void sizeChanged() override { ++told; }
  };
  auto* panel = make<Image>("Panel", view);
  auto* listener = panel->object()->add<Listener>();
  app.step(3);
  EXPECT_EQ(listener->told, 1);
  panel->rect()->setWidth(300);
  // rebuildLayout() tells the new size at once, and the next step must not tell it again.
  rebuildLayout(*view->rect());
  EXPECT_EQ(listener->told, 2);
  app.step();
  EXPECT_EQ(listener->told, 2);
}

TEST_F(CanvasTest, ButtonUnderThePointer) {
  auto* low = make<Image>("Low", view, {}, {200, 100});
  auto* image = make<Image>("Button", view, {}, {200, 100});
  auto* button = image->object()->add<Button>();
  EXPECT_EQ(pointer::hit({540, 960}), button->object());
  // Of two images at the same place the later one is on top until its depth moves it behind. Once
  // Low takes no hits, the pointer reaches through it to the button.
  button->place()->setPosition({0, 0, 5});  // behind
  EXPECT_EQ(pointer::hit({540, 960}), low->object());
  low->takesHits = false;
  EXPECT_EQ(pointer::hit({540, 960}), button->object());
  // This is 440 units above the centre, while the button reaches only 50.
  EXPECT_EQ(pointer::hit({540, 1400}), nullptr);

  button->object()->setActive(false);
  EXPECT_EQ(pointer::hit({540, 960}), nullptr);
}
