/*
 * Plays the creation and editing of a player's profile through the screen, with taps and typed
 * text, against a local service. The console's Level command brings up the question for a name,
 * and scripted answers make the service fail or stay silent. Results are checked in three places:
 * what the views show, what the account holds and what the service has stored. Restarts in between
 * show what outlasts a session.
 */
#include <gtest/gtest.h>

#include "engine/canvas/Image.h"
#include "foundation/assets/AssetModel.h"
#include "foundation/console/Console.h"
#include "player/account/Account.h"
#include "player/profiles/UserImageWidget.h"
#include "service/LocalService.h"
#include "support/HomeScreen.h"

namespace {

using QuellarModules::RuntimeConsole::Console;

class ProfileTest : public HomeScreen {
 protected:
  ProfileTest() { service.keepRequests(); }
  // The extra steps let the view settle before it is tapped. A failed ASSERT leaves only this
  // helper, not the test that called it.
  void waitFor(const std::string& path) {
    ASSERT_TRUE(game->runUntil([&] { return game->object(path); })) << path;
    game->step(40);
  }
  // The place is worked out once, because the first tap may already remove the object. The second
  // tap must have no effect of its own.
  void tapTwice(const std::string& path) {
    const engine::Vec2 at = Game::centreOf(path);
    game->tap(at);
    game->tap(at);
  }
  IAccount& account() { return *get<IAccount>(); }
  // What the settings show of the player.
  void openSettings() {
    game->tap("MainView/TabBar/Buttons/SettingsTabButton");
    game->step(30);
  }
  // Needs the settings to be open, or the object is not found.
  std::string face() {
    const engine::Object* shown = game->object(profile + "/UserImage/Face");
    return shown->activeInScene() ? shown->get<engine::Image>()->sprite()->name : "none";
  }

  const std::string profile = "MainView/ContentLocation/SettingsTabContent/Profile";
  service::LocalService service{folder.path()};
};

// Without a registered device the question for a profile is left out; after a restart with a
// working service it comes.
TEST_F(ProfileTest, IsNotAskedForInVain) {
  service.always("/devices/v1/create-or-update", service::Outgoing{.status = 500});
  startAt(20);
  for (bool isKnown : {false, true}) {
    if (isKnown) restart();
    ASSERT_TRUE(isHome());
    // Too late for the start that has just failed, so it first helps the restart in the second
    // round.
    service.always("/devices/v1/create-or-update", {});  // asked once a start
    Console().Execute(isKnown ? "Level 23" : "Level 22");
    game->step(60);
    EXPECT_EQ(game->object("ProfileCreateNameView") != nullptr, isKnown);
  }
}

TEST_F(ProfileTest, IsAskedForAtTheTenthLevelAndChangedInTheSettings) {
  startAt(2);
  ASSERT_TRUE(isHome());
  auto& reachability = engine::device::facts().reachability;
  // exchange() puts in the offline answer and returns the former one, which is put back below.
  const auto online = std::exchange(reachability, [] { return engine::device::Reachability::NotReachable; });
  Console().Execute("Level 10");
  game->step(60);
  EXPECT_FALSE(game->object("ProfileCreateNameView")) << "without a connection it would ask in vain";
  reachability = online;

  const engine::Place* faces = nullptr;
  // In the first round the service stays silent and no profile comes of it, so the same level asks
  // again in the second.
  for (bool answers : {false, true}) {
    Console().Execute("Level 11");
    waitFor("ProfileCreateNameView");
    tapTwice("ProfileCreateNameView/Panel/Confirm");  // grey: no name yet
    game->type("Anna");
    tapTwice("ProfileCreateNameView/Panel/Confirm");
    waitFor("ProfileCreateAvatarView");
    faces = game->object("ProfileCreateAvatarView/Panel/Grid")->place();
    ASSERT_EQ(faces->childCount(), 13);
    // Renamed so that a path names exactly this child.
    faces->child(2)->object()->setName("Seal");
    tapTwice("ProfileCreateAvatarView/Panel/Grid/Seal");
    if (!answers) service.next("/profile/v1/get", {.silent = true});
    tapTwice("ProfileCreateAvatarView/Panel/Confirm");
    if (!answers) {
      game->step(30);
      // Turns the clock back an hour during the wait, which must end all the same.
      game->setUtc(engine::environment().utc() + TimeSpan::fromSeconds(-3600));
      game->tap(Game::centreOf(faces->child(1)->object()->path()));
      EXPECT_TRUE(faces->child(2)->object()->get<Dunmere::ProfileViews::AvatarSelectorWidget>()->IsSelected())
          << "the choice stands while the service is waited for";
    }
    ASSERT_TRUE(game->runUntil([&] { return !game->object("ProfileCreateAvatarView"); }, 2400));
    game->step(40);
    // The bool counts as a number: 0 requests after the silent round, 1 after the other, despite
    // the double taps.
    EXPECT_EQ(service.received("/profile/v1/create").size(), answers) << "a silent one is not asked twice";
  }
  ASSERT_TRUE(account().HasValidProfile());
  EXPECT_EQ(account().GetProfile()->Name(), "Anna");
  game->step(60);
  openSettings();
  EXPECT_EQ(face(), "avatar-seal");

  restart();
  ASSERT_TRUE(isHome());
  openSettings();
  EXPECT_EQ(face(), "avatar-seal");
  auto* banner = AssetModels::Create<engine::Object>("Pvp/StartView/PvpStartView");
  game->step(5);
  EXPECT_EQ(banner->place()->find("Player/Name")->object()->get<engine::Text>()->text(), "Anna");
  engine::destroy(banner);
  tapTwice(profile + "/Edit");
  waitFor("ProfileEditView");
  game->tap("ProfileEditView/Panel/Name");
  // Moves the cursor behind "Anna", so that typing "belle" makes "Annabelle".
  game->key("End");
  game->type("belle");
  faces = game->object("ProfileEditView/Panel/Grid")->place();
  faces->child(3)->object()->setName("Other");
  tapTwice("ProfileEditView/Panel/Grid/Other");
  tapTwice("ProfileEditView/Panel/Confirm");
  EXPECT_TRUE(game->runUntil([&] { return account().GetProfile()->Name() == "Annabelle"; }));
  // The account can have the new name before the view and the spinner are gone, so these are
  // waited for separately.
  EXPECT_TRUE(
      game->runUntil([&] { return !game->object("ProfileEditView") && !game->object("SpinnerView"); }));
  EXPECT_NE(face(), "avatar-seal") << "the new one is seen at once";
  // Two rounds, a restart and an edit still leave one device and one profile: the entries were
  // changed, not added to.
  for (const char* kind : {"devices", "profiles"})
    EXPECT_EQ(service.data()[kind].asTable()->size(), 1u) << kind;
}

}  // namespace
