/*
 * Runs the tutorial module with lessons of the test's own: showing a view on the stack starts a
 * lesson whose step names that view, a stub loader supplies the content of the step, and the test
 * decides when the step is over. What is checked is which lesson runs, what is loaded, what is
 * recorded as completed and what analytics is told. Further tests look at the input switch, the
 * conditions that end a step, the merging of records and the surface with holes. The fixture
 * borrows the shared lesson database and has to give it back.
 */
#include <gmock/gmock.h>

#include "engine/canvas/Image.h"
#include "engine/resources/Loaders.h"
#include "foundation/boot/Boot.h"
#include "foundation/composition/Container.h"
#include "support/Game.h"
#include "support/PlayerStubs.h"
#include "support/Screen.h"
#include "ui/tutorials/CutoutSurfaces.h"
#include "ui/tutorials/ViewTutorials.h"

using namespace QuellarModules::ViewTutorials;
using QuellarModules::CanvasViews::IInputController;
using testing::ElementsAre;

namespace {

struct Named final : engine::Component, IView {
  Object* gameObject() const override { return object(); }
};
// A view that is not ready when it is shown. It says so itself, when the test calls
// ViewIsReadyForTutorial.
struct Slow final : engine::Component, IView, ITutorialViewReady {
  Object* gameObject() const override { return object(); }
  void ViewIsReadyForTutorial() override { OnViewReady(); }
};
// Ends its step when the test wants it.
struct Wanted final : engine::Component, ITutorialCompleteStep, ITutorialTeardownElement {
  Step WaitForCompleteStepCondition(ITutorialViewQuery&) override { return Wait(this); }
  // Looks at the flag once each time it is resumed, so a step ends some frames after done is set
  // and not at once.
  static Step Wait(Wanted* self) {
    while (!self->done) co_yield nullptr;
  }
  void Teardown() override { ++letGo; }
  bool done = false;
  // Counts over all instances, since each one goes with its content before the test reads the
  // number. The fixture sets it back to 0.
  static inline int letGo = 0;
};
// Hands out one loader for each step shown. The count goes up when a loader is made and down when
// it is destroyed, so shown is the number of loaders alive, and 0 means that the module has let go
// of them.
struct Contents final : ITutorialStepContentLoaderFactory {
  struct Loader final : ITutorialStepContentLoader {
    explicit Loader(Contents& all) : all(all) {}
    ~Loader() override { --all.shown; }
    ITutorialStepContent* LoadTutorialStepContent(const std::string& name, bool) override {
      // The way for a test to make a step fail: it gives the content this name.
      if (name == "missing") throw engine::Error("There is no such content");
      Object* content = Object::create(name);
      // A plain pointer to the newest content, good until that content is destroyed. finishStep
      // relies on it.
      all.last = content->add<Wanted>();
      return content->add<TutorialStepContent>();
    }
    Step UnloadTutorialStepContent(ITutorialStepContent* content) override {
      content->Destroy();
      co_return;
    }
    Contents& all;
  };
  std::unique_ptr<ITutorialStepContentLoader> CreateTutorialStepContentLoader(IView&) override {
    ++shown;
    return std::make_unique<Loader>(*this);
  }
  int shown = 0;
  Wanted* last = nullptr;
};
// The answer is static, so a test can change it without having the instance that was handed to the
// registry.
struct Answer final : ITutorialCondition {
  bool CanRun() const override { return yes; }
  static inline bool yes = true;
};
// Gives the class the id by which a lesson names its condition; without one the registry refuses
// it.
TYPE(Answer, TutorialConditionIdAttribute{"Test/Answer"})
struct Quiet final : ITutorialBlocker {
  bool ShouldBlockTutorials() const override { return on; }
  bool on = false;
};

// The module as the game composes it, with lessons and contents of the test's own.
class ViewLessons : public testing::Test {
 protected:
  ViewLessons() {
    Dunmere::BootStrapping::Boot::Configure(container);
    // The test's loader and analytics are bound before the first Resolve, because an object that
    // is already made would hold the game's own.
    container.Configuration.ForAll().WhenInjecting<ITutorialStepContentLoaderFactory>().UseObject(&contents);
    container.Configuration.ForAll().WhenInjecting<IAnalytics>().UseObject(&analytics);
    database = engine::resources::load<TutorialsDatabase>("TutorialsDatabase");
    // The database is a shared resource, so its lessons are set aside here and put back by the
    // destructor. Otherwise later tests would find these ones in it.
    before = std::exchange(database->tutorialDefinitions, {});
    Answer::yes = true;
    Wanted::letGo = 0;
    container.Resolve<IInputController>();
    record = container.Resolve<ITutorialPersistence>();
    tutorials = container.Resolve<ITutorials>();
    container.Resolve<ITutorialConditionRegistry>()->AddCondition(std::make_shared<Answer>());
    stack = container.Resolve<QuellarModules::ViewFramework::IViewStack>();
  }
  ~ViewLessons() override { database->tutorialDefinitions = std::move(before); }

  // Makes a lesson with one step for each view name and enters it in the database. The reference
  // leads to the very object that the database points to, so what a test changes afterwards still
  // counts, as long as it does so before the view is shown.
  TutorialDefinition& lesson(const char* name, const std::vector<const char*>& views) {
    auto made = std::make_shared<TutorialDefinition>();
    made->persistId = name;
    made->tutorialModelId = TutorialModelIdAttribute::DefaultId;
    made->persistBehaviour = TutorialPersistBehaviour::OnFinish;
    for (const char* view : views) {
      TutorialStep step;
      step.SetStepName(std::string("on ") + view);
      step.viewName = view;
      step.tutorialStepContentName = "content";
      made->steps.push_back(step);
    }
    engine::resources::remember(engine::resources::loaded(made), name);
    kept.push_back(made);
    database->tutorialDefinitions.emplace_back(made.get());
    return *made;
  }
  // Pushes a new view and gives the module two frames to notice it. Views of earlier calls stay in
  // the stack beneath.
  template <class V = Named>
  V* show(const char* name) {
    Object* o = Object::createRect(name);
    o->add<engine::Canvas>();
    o->add<engine::PointerRaycaster>();
    auto* view = o->add<V>();
    fibers.Run(stack->PushView(view, true));
    game.step(2);
    return view;
  }
  std::string running() { return tutorials->RunningTutorial() ? tutorials->RunningTutorial()->Name() : ""; }
  // Valid while a step is on show. The four frames let the step notice, tear down its content and
  // move on.
  void finishStep() {
    contents.last->done = true;
    game.step(4);
  }

  Game game;
  static inline std::vector<std::shared_ptr<TutorialDefinition>> kept;  // as long as their names
  AnalyticsStub analytics;
  Contents contents;
  DIContainer container;
  TutorialsDatabase* database;
  std::vector<Asset<TutorialDefinition>> before;
  ITutorialPersistence* record;
  ITutorials* tutorials;
  QuellarModules::ViewFramework::IViewStack* stack;
  FiberRunner fibers{FiberBucket::Update};
};

TEST_F(ViewLessons, GoFromViewToViewOneLessonAtATime) {
  lesson("First", {"Home", "Shop"});
  lesson("Second", {"Home"});
  show("Away");
  EXPECT_EQ(running(), "");
  // The name matches the step's "Home" in spite of its ending.
  show("Home(Clone)");
  EXPECT_EQ(running(), "First");
  finishStep();
  // Second could start on this view too, but First is still under way and just one lesson runs at
  // a time.
  show("Home");
  EXPECT_EQ(contents.shown, 0) << "its second step waits for another view";
  EXPECT_EQ(running(), "First");
  show("Shop");
  EXPECT_EQ(contents.shown, 1);
  EXPECT_FALSE(record->HasCompletedTutorial("First"));
  finishStep();
  EXPECT_EQ(running(), "");
  EXPECT_TRUE(record->HasCompletedTutorial("First"));
  // Once for the content of each of the two steps.
  EXPECT_EQ(Wanted::letGo, 2);
  std::vector<std::string> told;
  // Reduces the log to one line for each event: steps by their name and action, the rest by event
  // and lesson. Views being shown are logged in between and are left out.
  for (const auto& [name, event] : analytics.logged)
    if (name == "tutorialStep")
      told.push_back(event["TutorialStepName"]["required"].text() + event["StepAction"]["required"].text());
    else if (name != "viewLayerShown")
      told.push_back(name + event["TutorialName"]["required"].text());
  EXPECT_THAT(told, ElementsAre("tutorialStartedFirst", "on HomeStarted", "on HomeEnded", "on ShopStarted",
                                "on ShopEnded", "tutorialEndedFirst"));
  // First is on record by now, so the same view brings the next lesson.
  show("Home");
  EXPECT_EQ(running(), "Second");
}

TEST_F(ViewLessons, AreRememberedAsTheyAskFor) {
  using enum TutorialPersistBehaviour;
  enum End { Finished, Failed, CutOff, ContentGone };
  // OnStart is remembered however the lesson ends, OnFinish just when its last step is done, Never
  // not even then. A lesson with an unknown model runs to its end like the others but isn't
  // remembered.
  const struct {
    TutorialPersistBehaviour behaviour;
    End end;
    bool remembered;
    std::string model = TutorialModelIdAttribute::DefaultId;
  } cases[] = {{Never, Finished, false},   {OnStart, Failed, true},
               {OnStart, CutOff, true},    {OnFinish, Failed, false},
               {OnFinish, CutOff, false},  {OnFinish, ContentGone, false},
               {OnFinish, Finished, true}, {OnFinish, Finished, false, "unknown"}};
  for (int number = 0; const auto& c : cases) {
    SCOPED_TRACE(++number);
    const std::string name = "Lesson" + std::to_string(number);
    TutorialDefinition& made = lesson(name.c_str(), {name.c_str()});
    made.persistBehaviour = c.behaviour;
    made.tutorialModelId = c.model;
    if (c.end == Failed) made.steps.front().tutorialStepContentName = "missing";
    Named* view = show(name.c_str());
    // Content that can't be loaded ends the lesson while the view is being shown, so nothing runs
    // any more when show returns.
    EXPECT_EQ(running(), c.end == Failed ? "" : name);
    if (c.end == CutOff) {
      engine::destroy(view->object());
      game.step(4);
    }
    if (c.end == ContentGone) {
      engine::destroy(contents.last->object());
      game.step(4);
    }
    if (c.end == Finished) finishStep();
    EXPECT_EQ(running(), "");
    EXPECT_EQ(contents.shown, 0);
    EXPECT_EQ(record->HasCompletedTutorial(name), c.remembered);
    // The next case starts with its own lesson alone.
    database->tutorialDefinitions.clear();
  }
}

TEST_F(ViewLessons, StayAwayForManyReasons) {
  auto quiet = std::make_shared<Quiet>();
  container.Resolve<ITutorialBlockerRegistry>()->RegisterTutorialBlocker(quiet);
  TutorialDefinition& made = lesson("Shy", {"Home"});
  made.tutorialConditionId = "Test/Answer";
  // Shows a new view and tells whether the lesson came. If it did, it is played to its end and
  // struck from the record, so that it may come again.
  auto comes = [&] {
    show("Home");
    const bool came = running() == "Shy";
    if (came) {
      finishStep();
      record->RemoveCompletedTutorial("Shy");
    }
    return came;
  };
  EXPECT_TRUE(comes());
  // From here one reason at a time is switched on and taken back before the next, so each refusal
  // has a single cause.
  Answer::yes = false;
  EXPECT_FALSE(comes());
  Answer::yes = true;
  quiet->on = true;
  EXPECT_FALSE(comes());
  quiet->on = false;
  record->AddCompletedTutorial("Shy");
  EXPECT_FALSE(comes());
  record->RemoveCompletedTutorial("Shy");
  auto* configuration = container.Resolve<QuellarModules::Configuration::IConfigurationUpdateController>();
  configuration->UpdateRepository(
      jsonDecode(R"({"version": 99, "ViewTutorialsConfiguration": {"BlacklistedTutorials": ["Shy"]}})"));
  EXPECT_FALSE(comes());
  // Taking the blacklist back brings the lesson again, which shows that nothing else was holding
  // it off.
  configuration->ResetRepository();
  EXPECT_TRUE(comes());
  made.tutorialConditionId = "ViewTutorials/DisableTutorial";
  EXPECT_FALSE(comes());
  made.tutorialConditionId = "nobody's";
  // An id that nobody registered is an error, not a plain no.
  EXPECT_THROW(tutorials->CanRunTutorialDefinition(made), engine::Error);
  made.steps.clear();
  EXPECT_FALSE(comes());
}

TEST_F(ViewLessons, KnowWhatTheyNeedByTheIdOfItsClass) {
  struct Nameless final : ITutorialCondition {
    bool CanRun() const override { return true; }
  };
  auto& conditions = *container.Resolve<ITutorialConditionRegistry>();
  // Turns the error into its text, or into an empty one if the condition was taken.
  auto refusal = [&](std::shared_ptr<ITutorialCondition> condition) -> std::string {
    try {
      conditions.AddCondition(std::move(condition));
      return "";
    } catch (const engine::Error& error) {
      return error.what();
    }
  };
  // The fixture has already added one Answer. The id decides, so a second instance is refused as
  // well.
  EXPECT_EQ(refusal(std::make_shared<Answer>()), "Test/Answer already added to TutorialConditionRegistry");
  EXPECT_EQ(refusal(std::make_shared<Nameless>()), "Could not get conditionId attribute from Nameless");
  EXPECT_FALSE(conditions.GetConditionById("Nameless"));
}

TEST_F(ViewLessons, WaitForAViewThatNeedsAWhile) {
  lesson("Patient", {"Slow"});
  auto* view = show<Slow>("Slow");
  EXPECT_EQ(running(), "");
  // The lesson starts within this call; no frame is stepped before the check.
  view->ViewIsReadyForTutorial();
  EXPECT_EQ(running(), "Patient");
}

TEST_F(ViewLessons, APressThatTheyWaitForReachesNoView) {
  auto& input = *container.Resolve<IInputController>();
  auto& query = *container.Resolve<ITutorialViewQuery>();
  show("Home");
  fibers.Run(query.WaitForAnyInput(true));
  // Input is off for the views while the wait lasts, so the press that ends it doesn't work a
  // button as well. It stays off until the finger is up again.
  EXPECT_FALSE(input.InputEnabled());
  game.press({10, 10});
  game.step();
  EXPECT_FALSE(input.InputEnabled()) << "still being told";
  game.release();
  game.step(2);
  EXPECT_TRUE(input.InputEnabled());

  // Another one holds the same switch: it is on once both have let go.
  for (bool otherFirst : {true, false}) {
    // Input is now held off twice, by the wait and by the call below. The two rounds let go in
    // opposite order, and the first release alone must not turn it on.
    fibers.Run(query.WaitForAnyInput(true));
    input.SetInputEnabled(false);
    auto press = [&] {
      game.tap({10, 10});
      game.step(2);
    };
    otherFirst ? input.SetInputEnabled(true) : press();
    EXPECT_FALSE(input.InputEnabled());
    otherFirst ? press() : input.SetInputEnabled(true);
    EXPECT_TRUE(input.InputEnabled());
  }
  fibers.Run(query.WaitForAnyInput(true));
  // A wait that is broken off has to give back its hold too, or input would stay off for good.
  fibers.Terminate();
  EXPECT_TRUE(input.InputEnabled());
}

struct Longer final : engine::Component, ITutorialTimeoutExtension {
  float GetWaitTime() const override { return 1; }
};
TEST_F(ViewLessons, AStepEndsWithAnyOrAllOfItsConditions) {
  auto& query = *container.Resolve<ITutorialViewQuery>();
  // Counts the frames until a step with a timeout of 0.5 s and a condition on any press is over.
  // The press comes in the given frame and the release in the one after it. At 120 frames the loop
  // gives up.
  auto framesOf = [&](RequiredCompletedConditions type, bool longer, int pressAt) {
    Object* o = Object::create("Step");
    o->add<TutorialCompleteStepOnTimeout>()->waitTime = 0.5f;
    if (longer) o->add<Longer>();
    o->add<TutorialCompleteStepOnAnyPress>();
    auto* content = o->add<TutorialStepContent>();
    content->conditionType = type;
    fibers.Run(content->WaitForStepCompletion(query));
    int frames = 0;
    for (; !fibers.IsDone() && frames < 120; ++frames) {
      if (frames == pressAt) game.press({10, 10});
      if (frames == pressAt + 1) game.release();
      game.step();
    }
    fibers.Terminate();
    return frames;
  };
  using enum RequiredCompletedConditions;
  // With 200 the press never comes, since the loop ends before it. The timeout alone takes 30
  // frames; the extension's 1 s counts in its place and not on top of it, which makes 60.
  EXPECT_NEAR(framesOf(Any, false, 200), 30, 3);
  EXPECT_NEAR(framesOf(Any, true, 200), 60, 3);
  // Any ends with the press at frame 10. All waits for the later of the two: the timeout at 30
  // although the press came first, then the press at 60.
  EXPECT_NEAR(framesOf(Any, false, 10), 12, 3);
  EXPECT_NEAR(framesOf(All, false, 10), 30, 3);
  EXPECT_NEAR(framesOf(All, false, 60), 62, 3);
}

TEST(ViewLessonsRecord, KnowsEachLessonOnceAndForgetsNoneInAMerge) {
  TutorialPersistableState here, cloud;
  // The empty id and the second "a" are not taken in. The other list is filled directly, past that
  // check, so the merge has to drop its empty id and its "b" by itself.
  for (const char* id : {"a", "", "b", "a"}) here.AddCompletedTutorial(id);
  cloud.CompletedTutorials = {"b", "", "c"};
  here.MergeFromOther(cloud, nullptr);
  EXPECT_THAT(here.CompletedTutorials, ElementsAre("a", "b", "c"));
  here.RemoveCompletedTutorial("b");
  EXPECT_THAT(here.CompletedTutorials, ElementsAre("a", "c"));
}

// Size is measured from the centre to the edge, so it is half of the hole's width and height.
struct Hole final : QuellarModules::CutoutSurfaces::ICutout {
  engine::Vec3 Position() const override { return at; }
  engine::Vec2 Size() const override { return half; }
  bool Oval() const override { return oval; }
  engine::Vec3 at;
  engine::Vec2 half;
  bool oval = false;
};
TEST_F(Screen, ShowsHolesWhereTheyLie) {
  DIContainer container;
  auto surface = container.Resolve<QuellarModules::CutoutSurfaces::ICutoutSurfaceFactory>()->Create(*camera);
  auto* picture = make<engine::RawImage>("Surface", view, {}, {1080, 1920});
  picture->setTexture(surface->Texture());
  const engine::Color grey{0.5f, 0.5f, 0.5f, 1}, white{1, 1, 1, 1};
  look();
  for (float at : {0.1f, 0.5f, 0.9f}) expectColor(seen(at, at), grey);
  // 18 by 32 units are in view: one in the middle, half as wide and high, and an oval above it to the right.
  Hole middle, corner;
  // 4.5 of 18 and 8 of 32 are a quarter each way, so this hole covers 0.25 to 0.75 of the picture.
  // 0.27 and 0.73 are inside up to the corners, 0.23 and 0.77 outside.
  middle.half = {4.5f, 8};
  // 6.75 of 18 and 12 of 32 put the centre at 0.875 both ways. The point (0.78, 0.795) lies about
  // 0.85 of the half size away on both axes: inside the box around the oval, but outside the oval
  // itself.
  corner.at = {6.75f, 12, 0};
  corner.half = {2, 3};
  corner.oval = true;
  // The surface gets the addresses of the two locals, so they have to last as long as it draws
  // them.
  surface->Cutouts = {&middle, &corner};
  look();
  for (auto [x, y, wanted] : {std::tuple{0.5f, 0.5f, white},
                              {0.27f, 0.27f, white},
                              {0.73f, 0.73f, white},
                              {0.23f, 0.5f, grey},
                              {0.5f, 0.77f, grey},
                              {0.875f, 0.875f, white},
                              {0.78f, 0.795f, grey}})
    expectColor(seen(x, y), wanted);
  surface->Destroy();
  EXPECT_FALSE(surface->Texture());
  // Draws once more while the picture is still there but the texture of the surface is gone.
  look();
  EXPECT_EQ(QuellarModules::CutoutSurfaces::MeshFactory().GetBlobTexture()->width(), 64);
}

}  // namespace
