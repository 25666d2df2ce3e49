/*
 * Tests the profiler from the counting in one sample to the events it sends, and the parts that
 * run or report beside it. The fixture configures a container and listens both to finished samples
 * and to logged events, so a test can compare the two. Samples are opened and closed by the static
 * hooks while the game steps frames in between. Task runner and content loader are checked by the
 * letters their coroutines append, which show the order of steps; the overlay is checked by its
 * texts.
 */
#include <algorithm>

#include "bundles/BackgroundTasks.h"
#include "diagnostics/analytics/Analytics.h"
#include "diagnostics/profiling/FPSOverlay.h"
#include "diagnostics/profiling/LiveProfiler.h"
#include "foundation/boot/Boot.h"
#include "foundation/composition/Container.h"
#include "foundation/console/Console.h"
#include "foundation/fibers/FiberHelper.h"
#include "support/Game.h"

using namespace QuellarModules::LiveProfiling;
using namespace QuellarModules::SystemContentLoader;

namespace {

class ProfilerTest : public testing::Test, public ILiveProfilerListener {
 protected:
  ProfilerTest() { Dunmere::BootStrapping::Boot::Configure(container); }
  void OnSample(const LiveProfilerSample& sample) override { ended.push_back(sample); }
  // Pastes the given JSON into a configuration and hands it to the repository. It can be called
  // repeatedly to change the settings, but listens only the first time, or each event would be
  // recorded once per call.
  void setUp(const std::string& config) {
    container.Resolve<QuellarModules::Configuration::IConfigurationUpdateController>()->UpdateRepository(
        jsonDecode(R"({"Version": 2, "LiveProfilerConfig": )" + config + "}"));
    if (heard++) return;
    container.Resolve<IAnalytics>()->EventLogged.add(
        [this](const std::string& name, const QuellarAnalytics::EventDefinition&,
               const engine::Table& record) { told.emplace_back(name, record); });
    container.Resolve<ILiveProfiler>()->AddListener(this);
    // Added a second time on purpose: a sample must still reach the listener once.
    container.Resolve<ILiveProfiler>()->AddListener(this);
  }
  // Keeps only the two kinds these tests count, so that other events sent along the way do not
  // disturb them.
  std::vector<std::string> names() const {
    std::vector<std::string> all;
    for (const auto& [name, record] : told)
      if (name == "liveProfilerSample" || name == "clientError") all.push_back(name);
    return all;
  }
  bool warned(std::string_view part) const {
    return std::ranges::any_of(game.log, [&](const Game::Line& line) {
      return line.type == engine::LogType::Warning && line.text.find(part) != std::string::npos;
    });
  }
  Game game;
  DIContainer container;
  std::vector<std::pair<std::string, engine::Value>> told;
  std::vector<LiveProfilerSample> ended;
  int heard = 0;
};

// Appends its letter before each yield, so three steps write three letters and a fourth is needed
// to end it. The string is held by pointer and must outlive the task.
Step threeFrames(std::string* order, char name) {
  for (int i = 0; i < 3; ++i) {
    *order += name;
    co_yield nullptr;
  }
}

}  // namespace

TEST(LiveProfilerSample, CountsFramesByTheirRate) {
  const struct {
    std::int32_t fps;
    std::array<std::int32_t, 4> counted;  // above 55; below 30, 20 and 10
  } cases[] = {{60, {1, 0, 0, 0}}, {55, {1, 0, 0, 0}}, {54, {0, 0, 0, 0}}, {30, {0, 1, 0, 0}},
               {20, {0, 1, 1, 0}}, {11, {0, 1, 1, 0}}, {10, {0, 1, 1, 1}}};
  // The bounds themselves count: 55 is in the first group, and 30, 20 and 10 are in theirs. The
  // lower groups overlap, so 10 is counted in three of them.
  for (const auto& c : cases) {
    LiveProfilerSample s;
    s.OnFrame(1, c.fps, 5, 4);
    EXPECT_EQ((std::array{s.FramesAbove55FPS, s.FramesBelow30FPS, s.FramesBelow20FPS, s.FramesBelow10FPS}),
              c.counted)
        << c.fps;
  }
  // A touch makes the next five frames count, one of them at most.
  LiveProfilerSample s;
  // A fresh sample already counts one spike without a touch, and the second slow frame adds none.
  for (int fps : {60, 5, 5}) s.OnFrame(1, fps, 0, 0);
  EXPECT_EQ(s.UserInteractionSpikeCount, 1);
  s.OnUserInteraction();
  // Five good frames use up what the touch opened, so the slow sixth comes too late and the count
  // stays at 1.
  for (int fps : {60, 60, 60, 60, 60, 5}) s.OnFrame(1, fps, 0, 0);
  EXPECT_EQ(s.UserInteractionSpikeCount, 1);
}

TEST_F(ProfilerTest, ASampleIsReportedWithItsFrames) {
  setUp(R"({"Enabled": true, "EnabledForEveryNthDevice": 1})");
  LiveProfilerHooks::BeginSample("Harbour", "", "storm", "");
  game.step(3);
  LiveProfilerHooks::TrackUserInteraction();
  // The last argument tells samples of the same name apart. This one runs beside the first and
  // stays open when the first is ended.
  LiveProfilerHooks::BeginSample("Harbour", "b", "b", "second");
  LiveProfilerHooks::EndSample("Harbour", "");
  ASSERT_EQ(ended.size(), 1u) << "it listens once";
  EXPECT_EQ(ended[0].DurationFrames(), 3);
  EXPECT_EQ(ended[0].FramesAbove55FPS, 3);
  // A frame of 1/60 s is 16.67 ms, given here as whole milliseconds.
  EXPECT_EQ(ended[0].LongestFrameMS, 17);
  EXPECT_EQ(ended[0].UserInteractionCount, 1);
  ASSERT_EQ(names(), std::vector<std::string>{"liveProfilerSample"});
  EXPECT_EQ(told.back().second["s_param2"].text(), "storm");
  EXPECT_EQ(told.back().second["s_param3"].text() + told.back().second["s_param4"].text(), "HarbourHarbour");
  EXPECT_EQ(told.back().second["i_param7"].number(), 3);

  // Twice without an end is a mistake of ours, and the first one is lost.
  LiveProfilerHooks::BeginSample("Harbour", "c", "c", "second");
  EXPECT_TRUE(warned("Overlapping LiveProfilerSamples second"));
  EXPECT_EQ(names().back(), "clientError");
  // So is all that was measured while somebody else had the screen.
  container.Resolve<QuellarModules::Foundation::IApplicationLifeCycleEvents>()->BootWasCompleted();
  // The pause discards the sample still open, so ending it finds no match: there is a warning, and
  // the listener still has just the one from before.
  engine::App::current().setPaused(true);
  engine::App::current().setPaused(false);
  LiveProfilerHooks::EndSample("Harbour", "second");
  EXPECT_TRUE(warned("mismatch"));
  EXPECT_EQ(ended.size(), 1u);
}

TEST_F(ProfilerTest, OnlyItsShareOfDevicesIsMeasured) {
  // Each text lacks one of the two settings, and neither is enough alone. With both, as in the
  // other tests, a value of 1 lets every device take part.
  for (const char* off : {R"({"Enabled": true})", R"({"EnabledForEveryNthDevice": 1})"}) {
    setUp(off);
    LiveProfilerHooks::BeginSample("Harbour", "", "", "");
    LiveProfilerHooks::EndSample("Harbour", "");
    EXPECT_TRUE(ended.empty()) << off;
  }
  EXPECT_TRUE(names().empty());
  LiveProfilerHooks::LogBootComplete();
  EXPECT_EQ(names().size(), 1u) << "that one is always told";
}

TEST_F(ProfilerTest, TasksRunBesideTheGame) {
  struct Control final : IBackgroundTaskControl {
    bool IsPaused() const override { return paused; }
    bool paused = false;
  } control;
  BackgroundTaskRunner runner(control);
  std::string order;
  runner.AddTask("a", threeFrames(&order, 'a'));
  EXPECT_EQ(order, "a") << "its first step comes at once";
  runner.AddTask("b", threeFrames(&order, 'b'));
  game.step();
  // The second task did not step when it was added, since the first was still running. One frame
  // then moves both, in the order of adding: "a" becomes "aab".
  EXPECT_EQ(order, "aab");
  control.paused = true;
  game.step(2);
  // While paused, two frames give one round, in which a and b each add a letter.
  EXPECT_EQ(order, "aabab") << "half the pace";
  game.step(8);
  // a has written its three letters, so only b goes on, and the spare frames add nothing more.
  EXPECT_EQ(order, "aababb");
  runner.AddTask("c", threeFrames(&order, 'c'));
  game.step(2);
  EXPECT_EQ(order, "aababbc") << "it had nothing to do and begins anew";
}

TEST_F(ProfilerTest, ContentIsLoadedAsConfigured) {
  setUp(R"({"Enabled": true, "EnabledForEveryNthDevice": 1})");
  for (bool parallel : {false, true}) {
    const SystemContentLoaderConfiguration configuration(parallel);
    SystemContentLoader loader(configuration);
    std::string order;
    loader.RegisterInitializer("maps", threeFrames(&order, 'm'));
    loader.RegisterInitializer("bells", threeFrames(&order, 'b'));
    FiberRunner fibers;
    fibers.Run(loader.Run());
    ASSERT_TRUE(game.runUntil([&] { return fibers.IsDone(); }));
    // One after the other, maps finishes before bells begins; in parallel they take turns step by
    // step.
    EXPECT_EQ(order, parallel ? "mbmbmb" : "mmmbbb");
  }
  // Each of the two runs gives three samples: one for either initializer, named in its Trigger,
  // and one for the whole, which ends last.
  ASSERT_EQ(ended.size(), 6u);
  EXPECT_EQ(ended[0].Trigger + ended[1].Trigger + ended[2].Id, "mapsbellsSystemContentLoader");
  // The report is the last line logged, so it belongs to the second, parallel run; it lists the
  // initializers in the order they were registered.
  const std::string& report = game.log.back().text;
  EXPECT_TRUE(report.starts_with("-- System Content Loader Report --\nTotal duration: ")) << report;
  EXPECT_LT(report.find("\nmaps Took "), report.find("\nbells Took "));
}

TEST_F(ProfilerTest, TheOverlayIsShownByACommand) {
  auto& console = QuellarModules::RuntimeConsole::Console();
  console.Execute("FPSOverlay.Toggle");
  FPSOverlay::Instance().SetInfoText("Calm sea");
  game.step(20);
  std::string texts;
  for (const engine::Text* text : FPSOverlay::Instance().object()->getAllBelow<engine::Text>())
    texts += text->text() + "\n";
  EXPECT_TRUE(texts.starts_with(" FPS:60.0 Frame Time 0.017\nTexture Memory (MB) ")) << texts;
  EXPECT_EQ(texts.find("Mono"), std::string::npos);
  EXPECT_NE(texts.find("App Memory (MB) "), std::string::npos);
  EXPECT_TRUE(texts.ends_with("Calm sea\n"));
  console.Execute("FPSOverlay.Toggle");
  // Switching it off takes the texts away, but the instance stays and can still be asked.
  EXPECT_TRUE(FPSOverlay::Instance().object()->getAllBelow<engine::Text>().empty());
}
