/*
 * Tests services that depend on the device and its player: the install id and time kept in the
 * prefs, the order of consent questions, and alerts shown by the platform or drawn by the engine.
 * Stored values are written before a container is built, and a new container plays the part of a
 * later start. Whatever waits for the player is a fiber: some tests step it directly, others let
 * the game run frames until it ends.
 */
#include "diagnostics/crash/PlatformAlertView.h"
#include "diagnostics/crash/PlatformAlertViewEngineGUI.h"
#include "diagnostics/device/InstallId.h"
#include "diagnostics/device/PlayerConsent.h"
#include "engine/device/NativeDialog.h"
#include "foundation/boot/GameStart.h"
#include "foundation/composition/Container.h"
#include "foundation/fibers/Fiber.h"
#include "foundation/prefs/LocalStorage.h"
#include "foundation/runtime/DateHelper.h"
#include "support/Game.h"

namespace DeviceServiceTests {

TEST(InstallId, IsKeptUntilItIsDeleted) {
  Game game;
  DIContainer first;
  auto* id = first.Resolve<IInstallId>();
  int told = 0;
  id->ValueSet.add([&] { ++told; });
  EXPECT_FALSE(id->IsSet() || id->Get());
  id->Set("abc");
  id->Set("abc");
  // Setting the same value again is told as well, so listeners cannot take the signal for a
  // change.
  EXPECT_EQ(told, 2);
  // A second container resolves a service of its own, so the id has to come from what Set saved.
  DIContainer later;
  EXPECT_EQ(later.Resolve<IInstallId>()->Get(), "abc");
  id->Delete();
  EXPECT_FALSE(id->Get());
  PlayerPrefsSignedString("installId", "persistedInstallId").Save("{\"installId\":\"\"}");
  DIContainer last;
  EXPECT_FALSE(last.Resolve<IInstallId>()->IsSet());
}

TEST(InstallTime, IsTheEarliestThatIsKnown) {
  struct Case {
    const char *feature, *ads, *stored;
    int seconds;
  };
  // The clock stands at 12:00:00 on 2026-05-01. Of 11:59:00 and 11:58:00 the earlier counts,
  // giving 120 seconds. A time in 2030 lies ahead, so now is used and gives 0. The unreadable
  // "yesterday" is passed over for 11:59:50, which gives 10. A time stored by the service itself
  // beats even an earlier one from 2020, and is not clamped: 12:01:00 gives -60.
  for (const Case& c :
       {Case{"", "", "", 0}, Case{"2026-05-01 11:59:00", "2026-05-01 11:58:00", "", 120},
        Case{"2030-01-01 00:00:00", "", "", 0}, Case{"yesterday", "2026-05-01 11:59:50", "", 10},
        Case{"2020-01-01 00:00:00", "", "2026-05-01 12:01:00", -60}}) {
    SCOPED_TRACE(c.feature);
    Game game;
    game.setUtc({DateHelper::Date(2026, 5, 1).ticks + 12 * DateHelper::ticksPerHour});
    PlayerPrefsSignedString("", "FeatureManagerFirstInstallTime").Save(c.feature);
    PlayerPrefsSignedString("", "AdProviderManagerFirstInstallTime").Save(c.ads);
    PlayerPrefsSignedString("", "InstallTimeTrackingFirstInstallTime").Save(c.stored);
    DIContainer container;
    EXPECT_EQ(container.Resolve<IInstallTime>()->GetSecondsSinceFirstInstall(), c.seconds);
  }
}

// Writes down how it is treated: "?" when asked whether to show, its name when shown, and "." one
// step later when finished. A missing "." before the next "?" would therefore reveal two questions
// overlapping. The story is held by reference and must outlive the question.
struct Question final : IPlayerConsent {
  Question(std::string& s, std::string n, int p, bool needed = true)
      : story(s), name(std::move(n)), priority(p), should(needed) {}
  std::int32_t GetPriority() const override { return priority; }
  bool ShouldShow() override {
    story += "?";
    return should;
  }
  Step Show() override {
    story += name;
    co_yield nullptr;
    story += ".";
  }
  std::string& story;
  std::string name;
  int priority;
  bool should;
};

TEST(PlayerConsents, AreAskedOneAfterTheOtherByPriority) {
  DIContainer container;
  auto* registry = container.Resolve<IPlayerConsentRegistry>();
  auto* presenter = container.Resolve<Dunmere::IPlayerConsentsPresenter>();
  std::string story;
  auto show = [&] {
    story.clear();
    Fiber fiber;
    fiber.Start(presenter->Show());
    fiber.StepUntilTerminated();
    return story;
  };
  EXPECT_EQ(show(), "");
  registry->AddConsent(std::make_shared<Question>(story, "a", 1));
  registry->AddConsent(std::make_shared<Question>(story, "b", 5));
  registry->AddConsent(std::make_shared<Question>(story, "c", 3, false));
  registry->AddConsent(std::make_shared<Question>(story, "d", 3));
  registry->AddConsent(std::make_shared<Question>(story, "e", 5));
  // Higher priorities come first and equal ones in the order they were added, hence b before e. c
  // declines and leaves just its "?" before d is asked. Each is asked only when its turn comes,
  // after the one before has finished.
  EXPECT_EQ(show(), "?b.?e.??d.?a.");
}

TEST(PlatformAlertView, WaitsForTheAnswer) {
  Game game;
  auto& dialog = engine::device::nativeDialog();
  int answer = -1;
  auto ask = [&](const std::string& no, const std::string& yes) {
    answer = -1;
    auto fiber = Fiber::Create(PlatformAlertView::Show("Title", "Text", no, yes, [&](int a) { answer = a; }));
    EXPECT_EQ(answer, -1);
    EXPECT_TRUE(game.runUntil([&] { return fiber->IsTerminated(); }, 10));
    // Both handlers must be gone once the answer is in, so that a later alert does not reach the
    // listener of an earlier one.
    EXPECT_TRUE(dialog.buttonClicked.empty() && dialog.cancelled.empty());
    return answer;
  };
  EXPECT_EQ(ask("No", "Yes"), 1);
  dialog.show = [&](const auto& alert) {
    // Posted so that the click arrives after show has returned, as a real one would. The alert is
    // copied because the reference is no longer valid by then.
    engine::App::current().post([&, alert] { dialog.buttonClicked(alert.negativeButton); });
  };
  EXPECT_EQ(ask("No", "Yes"), 0);
  // The dialog reports the button's text and not its place. With two equal texts the click on the
  // negative one therefore counts as yes.
  EXPECT_EQ(ask("Ok", "Ok"), 1);
  // Closing the dialog without a button counts as no.
  dialog.show = [&](const auto&) { engine::App::current().post([&] { dialog.cancelled(); }); };
  EXPECT_EQ(ask("No", "Yes"), 0);
  auto one = Fiber::Create(PlatformAlertView::Show("The game crashed", "Sorry", "Ok"));
  EXPECT_TRUE(game.runUntil([&] { return one->IsTerminated(); }, 10));
}

TEST(PlatformAlertView, CanBeDrawnByTheEngine) {
  engine::App::Options options;
  options.content = "build/content";
  Game game(options);
  auto* view = Object::create("Alert")->add<PlatformAlertViewEngineGUI>();
  auto two =
      Fiber::Create(view->Show("The game crashed", "The game crashed and will now close", "No", "Yes"));
  game.step(2);
  if (const char* folder = std::getenv("DUNMERE_PICTURES")) game.picture(std::string(folder) + "/alert.png");
  EXPECT_FALSE(two->IsTerminated());
  // The number in a button's name is the result it gives, so this tap has to end the fiber with 1.
  game.tap("PlatformAlertView/Screen/Window/Button1");
  game.step(2);
  EXPECT_TRUE(two->IsTerminated());
  EXPECT_EQ(view->ClosingResult, 1);
  auto one = Fiber::Create(view->Show("Title", "Text", "Ok"));
  game.step(2);
  // A single button is number 0, and no second one may be left over from the alert before.
  EXPECT_FALSE(game.object("PlatformAlertView/Screen/Window/Button1"));
  game.tap("PlatformAlertView/Screen/Window/Button0");
  game.step(2);
  EXPECT_EQ(view->ClosingResult, 0);
  EXPECT_FALSE(game.object("PlatformAlertView"));
}

}  // namespace DeviceServiceTests
