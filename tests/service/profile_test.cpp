#include <gtest/gtest.h>

#include "engine/storage/Storage.h"
#include "foundation/boot/Boot.h"
#include "foundation/composition/Container.h"
#include "play/mainlevels/MainProgression.h"
#include "player/account/Account.h"
#include "player/profiles/ProfileViews.h"
#include "service/LocalService.h"
#include "support/Folder.h"
#include "support/Game.h"

namespace {

using QuellarModules::ProfileViews::IProfileViews;

class ProfileTest : public testing::Test {
 protected:
  ProfileTest() {
    service.keepRequests();
    game.step(5);
    account = container().Resolve<IAccount>();
  }
  static DIContainer& container() { return *Dunmere::BootStrapping::Boot::Container(); }
  void waitFor(const std::string& path) {
    ASSERT_TRUE(game.runUntil([&] { return game.object(path); })) << path;
    game.step(40);
  }
  void tapTwice(const std::string& path) {
    const engine::Vec2 at = game.centreOf(path);
    game.tap(at), game.tap(at);
  }
  // Somebody new would be in the first level.
  static engine::App::Options playedBefore(const Folder& folder) {
    engine::App::Options options;
    options.scene = "Boot", options.storage = folder.path();
    Game game(options);
    game.step(5);
    container().Resolve<IMainProgressionModelWriter>()->SetProgress(2);
    engine::storage::saveToDisk();
    return options;
  }
  Folder folder;
  service::LocalService service{folder.path()};
  Game game{playedBefore(folder)};
  IAccount* account;
  FiberRunner fibers;
};

TEST_F(ProfileTest, IsMadeInTwoStepsAndChangedLater) {
  EnumeratorResult<bool> made;
  fibers.Run(container().Resolve<IProfileViews>()->ShowCreateView(made));
  waitFor("ProfileCreateNameView");
  tapTwice("ProfileCreateNameView/Panel/Confirm");  // grey: no name yet
  game.type("Anna");
  tapTwice("ProfileCreateNameView/Panel/Confirm");
  waitFor("ProfileCreateAvatarView");
  const engine::Place* faces = game.object("ProfileCreateAvatarView/Panel/Grid")->place();
  ASSERT_EQ(faces->childCount(), 13);
  faces->child(2)->object()->setName("Seal");
  game.tap("ProfileCreateAvatarView/Panel/Grid/Seal");
  tapTwice("ProfileCreateAvatarView/Panel/Confirm");
  ASSERT_TRUE(game.runUntil([&] { return made.value(); }));
  EXPECT_EQ(account->GetProfile()->Name(), "Anna");
  EXPECT_EQ(account->GetProfile()->Avatar().Id, "seal");
  EXPECT_EQ(service.received("/profile/v1/create").size(), 1u);
  EXPECT_EQ(service.data()["devices"].asTable()->size(), 1u);

  fibers.Run(container().Resolve<IProfileViews>()->ShowEditView(made));
  waitFor("ProfileEditView");
  game.tap("ProfileEditView/Panel/Name");
  game.key("End");
  game.type("belle");
  tapTwice("ProfileEditView/Panel/Confirm");
  ASSERT_TRUE(game.runUntil([&] { return account->GetProfile()->Name() == "Annabelle"; }));
}

}  // namespace
