/*
 * Tests how a phone's model decides its tier and what follows from that. The fixture writes a
 * configuration, two score lists and a plain model list into a folder, then starts a game on it.
 * Each call for a tier builds a new container, which acts as the next start of the app while the
 * stored choice stays. The last test plays a real level to see the tier switch the ripples on or
 * off.
 */
#include "boardview/effects/VisualRippleSystem.h"
#include "diagnostics/analytics/Analytics.h"
#include "diagnostics/tiers/DeviceTier.h"
#include "engine/device/Phone.h"
#include "engine/storage/Storage.h"
#include "foundation/boot/Boot.h"
#include "foundation/composition/Container.h"
#include "support/Folder.h"
#include "support/Game.h"
#include "support/LevelScreen.h"

using namespace QuellarModules::TieredPerformance;
using enum Tier::TierType;

namespace {

// Phones of two lists of scores, and some that are simply listed.
class TiersTest : public testing::Test {
 protected:
  // The files must all be there before the game starts with this folder as its content. New sets
  // no thresholds and gets the defaults, Gone is named but not written and must be passed over,
  // and Old brings 0 and 10.
  TiersTest() {
    folder.write("resources/Configuration/configuration.json", R"({"Version": 1, "tieredPerformanceConfig": {
      "passmarkDatabaseConfigurationAndroid": [{"file": "New"}, {"file": "Gone"},
        {"file": "Old", "thresholdLowToNormal": 0, "thresholdNormalToHigh": 10}]}})");
    folder.write(
        "resources/New.json",
        R"({"fast": 9000, "middling": 8999.9, "better": 5501, "weak": 5500, "odd": "9000", "gone": -1})");
    folder.write("resources/Old.json", R"({"fast": 1, "odd": 10, "gone": 9, "none": 0})");
    folder.write("resources/RawModelToTier.json",
                 R"({"listed": "HIGH", "none": "low", "usual": "normal", "wrong": 3, "weak": "high"})");
    options.content = folder.path();
    game.emplace(options);
  }
  // Replaces the container, so a reference from an earlier call must not be used any more. The
  // model is set first and the listener added before the tier is asked for, since that is when the
  // event is sent. What was told adds up over the calls.
  const Tier& tierOf(const std::string& model) {
    engine::device::phone().model = model;
    container.emplace();
    Dunmere::BootStrapping::Boot::Configure(*container);
    container->Resolve<IAnalytics>()->EventLogged.add([this](const std::string& name,
                                                             const QuellarAnalytics::EventDefinition&,
                                                             const engine::Table& record) {
      if (name == "deviceTierSelected") told.push_back(engine::Value(record));
    });
    return container->Resolve<IDeviceTier>()->GetTier();
  }
  // Members are destroyed in reverse, so the container goes before the game, and the folder
  // outlasts both.
  Folder folder;
  engine::App::Options options;
  std::optional<Game> game;
  std::optional<DIContainer> container;
  std::vector<engine::Value> told;
};

}  // namespace

TEST_F(TiersTest, AModelsScoreCountsThenTheListThenTheDefault) {
  using enum DeviceToTierMappingInfo;
  // With the defaults, 9000 is High, 8999.9 and 5501 are Normal, and 5500 is Low. The first list
  // with a usable score wins: "9000" as text and -1 are none, so odd and gone are looked up in
  // Old, where 10 is High and 9 Normal. A score of 0 does not count either and leaves none to the
  // plain list.
  const struct {
    const char* model;
    Tier::TierType tier;
    DeviceToTierMappingInfo how;
    const char* from;
  } cases[] = {
      {"fast", High, PassmarkMapping, "New"},
      {"middling", Normal, PassmarkMapping, "New"},
      {"better", Normal, PassmarkMapping, "New"},
      {"weak", Low, PassmarkMapping, "New"},
      {"odd", High, PassmarkMapping, "Old"},
      {"gone", Normal, PassmarkMapping, "Old"},
      {"listed", High, FallbackMapping, "Fallback"},
      {"none", Low, FallbackMapping, "Fallback"},
      {"usual", Low, NoMapping, "None"},
      {"wrong", Low, NoMapping, "None"},
      {"Fast", Low, NoMapping, "None"},
  };
  // A score beats the plain list: weak is "high" there and still Low. That list accepts "HIGH" and
  // "low", but neither "normal" nor a number, so usual and wrong end at the default, Low. Model
  // names must match in case, which is why "Fast" is unknown.
  for (const auto& c : cases) {
    const Tier& tier = tierOf(c.model);
    EXPECT_EQ(tier.CurrentTier, c.tier) << c.model;
    EXPECT_EQ(tier.MappingInfo, c.how) << c.model;
    EXPECT_EQ(tier.DatabaseName, c.from) << c.model;
  }
}

TEST_F(TiersTest, AChosenTierHoldsFromTheNextStartOn) {
  tierOf("better");
  auto* device = container->Resolve<IDeviceTier>();
  device->GetTier();
  // The tier was asked for twice, but a container reports it once.
  ASSERT_EQ(told.size(), 1u);
  EXPECT_EQ(told[0]["s_param1"].text() + told[0]["s_param2"].text() + told[0]["s_param3"].text(),
            "NewPassmarkMappingbetter");
  // These are the default thresholds, as New has none of its own.
  EXPECT_EQ(told[0]["s_param4"].text(), "5500, 9000");
  EXPECT_EQ(told[0]["s_param5"].text(), "Normal");
  device->SetTierAndQuit(Normal);
  EXPECT_FALSE(engine::App::current().quitting()) << "it is that one";
  device->SetTierAndQuit(High);
  EXPECT_TRUE(engine::App::current().quitting());
  // The choice is only stored; until the next start the old tier stays in force, so nothing
  // changes its tier in mid-game.
  EXPECT_EQ(device->GetTier().CurrentTier, Normal);
  EXPECT_EQ(told.size(), 2u);

  EXPECT_EQ(tierOf("better").CurrentTier, High);
  EXPECT_EQ(told.back()["s_param2"].text(), "UserMapping");
  container->Resolve<IDeviceTier>()->UseDefaultTierAndQuit();
  // With the choice taken back, the score of 5501 decides again.
  EXPECT_EQ(tierOf("better").CurrentTier, Normal);
}

// PICTURES=folder keeps what it sees.
TEST(Tiers, OnlyAFastPhoneShowsRipples) {
  for (const char* model : {"Desktop", "Nobody knows it"}) {
    engine::App::Options options;
    options.scene = "PlayTest";
    options.level = 12;
    options.seed = 3;
    Game game(options);
    // Set before the level is entered, so that it is in place when the board and its ripples are
    // built.
    engine::device::phone().model = model;
    ASSERT_TRUE(levelscreen::enter(game));
    auto& board = *levelscreen::visuals();
    auto& ripples = *board.object()->get<DunmereGameBoard::VisualRippleSystem>();
    // Drops are added for both models, so adding one must also work while the ripples are switched
    // off.
    for (float x : {1.5f, 4.5f, 7.5f})
      ripples.AddDrop(engine::Vec3{board.BoardPosToWorldPos({x, 4})}, -3, 0.6f);
    game.step(8);
    const bool fast = std::string_view(model) == "Desktop";
    EXPECT_EQ(ripples.rippleWaterPlane->object()->active(), fast) << model;
    if (const char* to = std::getenv("PICTURES"))
      game.picture(std::string(to) + (fast ? "/fast.png" : "/unknown.png"));
  }
}
