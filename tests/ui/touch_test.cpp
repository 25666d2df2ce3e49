/*
 * Feeds made-up input events to the engine, steps frames so that they are worked off, and checks
 * what scroll lists, buttons and text fields have become. The fixture's helpers step the frames
 * themselves, so an assertion after them sees the result. Two tests build their elements by hand
 * around the centre of the screen; the last one drives the Widgets scene through Game and reads
 * its log as well. State carries on within a test, so its steps depend on their order.
 */
#include "engine/canvas/Button.h"
#include "engine/canvas/Layout.h"
#include "engine/canvas/ScrollView.h"
#include "engine/canvas/TextInput.h"
#include "support/Game.h"
#include "support/Screen.h"
#include "ui/views/DisabledMultiTouchInputModule.h"

// What a finger and a keyboard do to elements of the canvas, through the input module of the game.

using namespace engine;

namespace {

using K = input::Happening::Kind;

class TouchTest : public Screen {
 protected:
  TouchTest() {
    Object* system = Object::create("EventSystem");
    system->add<EventDispatcher>();
    system->add<QuellarModules::CanvasViews::DisabledMultiTouchInputModule>();
  }
  void happen(K kind, Vec2 at) {
    input::happen({kind, at, 0, {}});
    app.step();
  }
  // Press, repeats and release all go in before the two frames, so a held key is worked off as one
  // batch: four repeats of Backspace make five deletions.
  void key(const char* name, int repeats = 0) {
    input::happen({K::KeyDown, {}, 0, name});
    for (int i = 0; i < repeats; ++i) input::happen({K::KeyRepeat, {}, 0, name});
    input::happen({K::KeyUp, {}, 0, name});
    app.step(2);
  }
  void type(const char* text, K kind = K::Type) {
    input::happen({kind, {}, 0, text});
    app.step();
  }
  static constexpr Vec2 middle{540, 960};
};

}  // namespace

TEST_F(TouchTest, ListsScrollAndStopAtTheirEnds) {
  auto* list = make<ScrollView>("List", view, {}, {400, 500});
  list->object()->add<RectMask>();
  auto* column = make<VerticalLayoutGroup>("Content", list->object(), {}, {400, 10});
  column->spacing = {0, 100};  // a press on the gaps counts as well
  column->object()->rect()->setPivot({0.5f, 1});
  list->content = column->object()->rect();
  int clicks = 0;
  for (int i = 0; i < 10; ++i)
    make<Image>("Row", column->object(), {}, {400, 100})->object()->add<Button>()->clicked.add([&] {
      ++clicks;
    });
  app.step();
  auto top = [&] { return column->place()->position().y; };
  // Ten rows of 100 and nine gaps of 100. The view is 500 high, which leaves 1400 to scroll, and
  // the content's top pivot rests at the view's upper edge, 250 above the centre.
  EXPECT_EQ(column->object()->rect()->size().y, 1900);
  EXPECT_FLOAT_EQ(top(), 250);

  happen(K::Press, middle);
  happen(K::Release, middle);
  EXPECT_EQ(clicks, 1);
  // Dragged, and thrown when let go.
  happen(K::Press, middle);
  // Six moves of 30 make 180, yet the content follows by 150: the first 30 go into turning the
  // press into a drag.
  for (int i = 1; i <= 6; ++i) happen(K::Move, middle + Vec2{0, i * 30.0f});
  EXPECT_NEAR(top(), 250 + 150, 1);  // from where the drag began
  happen(K::Release, middle + Vec2{0, 180});
  app.step(10);
  EXPECT_GT(top(), 500);
  happen(K::Press, middle);  // caught: no button takes this one
  const float caught = top();
  happen(K::Release, middle);
  app.step(10);
  EXPECT_EQ(top(), caught);
  EXPECT_EQ(clicks, 1);
  // A finger that rests before it lets go throws nothing.
  happen(K::Press, middle);
  happen(K::Move, middle - Vec2{0, 30});
  happen(K::Move, middle - Vec2{0, 60});
  app.step(60);
  const float held = top();
  happen(K::Release, middle - Vec2{0, 60});
  app.step(30);
  EXPECT_NEAR(top(), held, 1);

  // position() tells the same way as a share from 0 to 1, so the end at 1400 reads 1 and a share
  // of 0.5 lies at 700.
  for (int i = 0; i < 30; ++i) happen(K::Scroll, {0, -1});
  EXPECT_FLOAT_EQ(top(), 250 + 1400);
  EXPECT_FLOAT_EQ(list->position().y, 1);
  list->setPosition({0, 0.5f});
  EXPECT_FLOAT_EQ(top(), 250 + 700);
  // Less than fills the view rests where its pivot says.
  for (int i = 9; i > 1; --i) column->place()->child(i)->object()->setActive(false);
  // Two rows and one gap are left, 300 in a view of 500, once the layout has run.
  app.step();
  EXPECT_FLOAT_EQ(top(), 250);
  happen(K::Scroll, {0, -1});
  EXPECT_FLOAT_EQ(top(), 250);
}

TEST_F(TouchTest, ANameIsWritten) {
  auto* field = make<Image>("Name", view, {}, {600, 100});
  auto* label = make<Text>("Text", field->object(), {}, {560, 90});
  label->takesHits = false;
  auto* name = field->object()->add<TextInput>();
  name->label = label;
  name->limit = 8;
  name->hint = make<Text>("Hint", field->object())->object();
  name->caret = make<Image>("Caret", field->object(), {}, {4, 70})->rect();
  int changes = 0;
  std::string selections;
  name->changed.add([&] { ++changes; });
  name->selectedChanged.add([&](bool on) { selections += on ? '+' : '-'; });
  app.step();
  type("x");  // nobody listens
  EXPECT_EQ(name->text(), "");
  EXPECT_TRUE(name->hint->active());

  happen(K::Press, middle);
  happen(K::Release, middle);
  EXPECT_TRUE(input::takesText());
  EXPECT_TRUE(name->caret->object()->active());
  type("Jörg\n");
  type("海");  // one line, and only letters that the typeface has
  EXPECT_EQ(name->text(), "Jörg");
  EXPECT_FALSE(name->hint->active());
  EXPECT_NEAR(name->caret->position().x, label->textBounds().max().x, 5);
  // Letters still being composed appear in the label but are no part of text() until they are
  // typed.
  type("´", K::Compose);
  EXPECT_EQ(label->text(), "Jörg´");
  EXPECT_EQ(name->text(), "Jörg");
  type("é");
  EXPECT_EQ(label->text(), "Jörgé");
  key("Left");
  key("Left");
  key("Left");
  // The caret stands after "Jö" and five letters are there, so the limit of 8 lets in 123 and
  // drops 45.
  type("12345");
  EXPECT_EQ(name->text(), "Jö123rgé");
  key("Backspace", 4);  // held: it goes on, and stops at the beginning
  EXPECT_EQ(name->text(), "rgé");
  // Nothing is left of the caret, so this one does nothing. Delete then takes the r, and the last
  // Backspace the é.
  key("Backspace");
  key("Delete");
  key("End");
  key("Backspace");
  EXPECT_EQ(name->text(), "g");
  // Jörg, é, 123, the held Backspace as a whole, Delete and the last Backspace.
  EXPECT_EQ(changes, 6);

  happen(K::Press, middle + Vec2{0, 500});
  EXPECT_EQ(selections, "+-");
  EXPECT_FALSE(input::takesText());
  name->select();
  key("Return");
  EXPECT_EQ(selections, "+-+-");
  name->setText("Anna\tMaria Luise");
  EXPECT_EQ(name->text(), "AnnaMari");
  name->select();
  // Destroyed while selected: the field has to let go of the keyboard.
  destroy(name->object());
  app.step();
  EXPECT_FALSE(input::takesText());
}

TEST(WidgetsScene, ShowsEveryPartAndAnswersTheFinger) {
  App::Options options;
  options.scene = "Widgets";
  Game game(options);
  game.step(330);
  game.tap("WidgetGallery/Name");
  game.type("Anna");
  EXPECT_EQ(game.object("WidgetGallery/Name")->get<TextInput>()->text(), "Anna");
  auto* list = game.object("WidgetGallery/List")->get<ScrollView>();
  game.drag({540, 1000}, {540, 1300});
  EXPECT_GT(list->position().y, 0.1f);
  for (const Game::Line& line : game.log) EXPECT_EQ(line.type, LogType::Plain) << line.text;
}
