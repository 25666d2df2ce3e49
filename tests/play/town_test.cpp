#include <gmock/gmock.h>

#include "meta/economy/inventory/Inventory.h"
#include "meta/world/customisation/Customization.h"
#include "meta/world/map/MapCamera.h"
#include "support/HomeScreen.h"

namespace {

// The town behind the home tab.
class Town : public HomeScreen {};

TEST_F(Town, StandsBehindTheHomeTabAndMovesUnderTheFinger) {
  startAt(12);
  ASSERT_TRUE(isHome());
  game->step(60);
  picture("town");
  auto& cameras = *get<Dunmere::Map::IMapCameraFactory>();
  ASSERT_TRUE(game->runUntil([&] { return cameras.TryGetCurrentCamera() != nullptr; }));
  game->step(30);
  const auto before = cameras.TryGetCurrentCamera()->Position();
  game->drag({540, 900}, {240, 800}, 12);
  game->step(60);
  picture("town-moved");
  EXPECT_NE(cameras.TryGetCurrentCamera()->Position(), before);
}

TEST_F(Town, ATaskIsBoughtWithAFingerAndChangesTheTown) {
  startAt(12);
  ASSERT_TRUE(isHome());
  get<IInventoryService>()->Set("Amber", 500, "");
  auto look = [this](const char* prop) {
    return get<QuellarModules::RemodraCustomization::ICustomizationModel>()->TryGetVariation(prop).value_or(
        "");
  };
  const std::string corner = "MainView/ContentLocation/HomeTabContent/Interface/TaskCorner/TaskButton";
  for (const auto& [prop, changed] : {std::pair{"lamp", "lit"}, {"gate", "raised"}}) {
    ASSERT_TRUE(game->runUntil([&] { return isHome() && game->object(corner); }));
    game->step(60);
    picture(std::string("town-before-") + prop);
    game->tap(corner);
    ASSERT_TRUE(game->runUntil([this] { return game->object("ChooseTaskView/Panel/Tasks/0") != nullptr; }));
    game->step(60);
    picture(std::string("choose-") + prop);
    game->tap("ChooseTaskView/Panel/Tasks/0");
    ASSERT_TRUE(game->runUntil([&] { return look(prop) == changed; }, 1200)) << prop;
    game->step(20);
    picture(std::string("town-changes-") + prop);
    game->step(200);
    picture(std::string("town-after-") + prop);
  }
  EXPECT_EQ(get<IInventoryService>()->GetAmount("Amber"), 400) << "the lamp is free, the gate costs 100";
  restart();
  ASSERT_TRUE(isHome());
  EXPECT_EQ(look("gate"), "raised");
  EXPECT_EQ(get<IInventoryService>()->GetAmount("Amber"), 400);
}

}  // namespace
