/*
 * Plays the economy through its screens and checks that coins, lives, gifts and chests add up. The
 * fixture tests start a game, set the purse through the inventory service, tap objects by their
 * path, let frames pass and then compare the inventory with what the views show. Time moves when a
 * test says so: frames by stepping, hours by setting the clock, so an effect has to be waited for
 * before it is looked at. The tests after the fixture's own need less of the game: one opens the
 * widget gallery, one boots for the real chest configuration, and the others build chests and
 * split rewards directly.
 */
#include <fmt/format.h>
#include <gmock/gmock.h>

#include <algorithm>

#include "board/rules/Goals.h"
#include "engine/resources/Resources.h"
#include "foundation/boot/BootLoadingScreen.h"
#include "foundation/configuration/Configuration.h"
#include "foundation/json/JsonSerializer.h"
#include "foundation/sound/SoundWhenShown.h"
#include "meta/economy/chests/ChestViews.h"
#include "meta/economy/chests/ChestsModel.h"
#include "meta/economy/inventory/Inventory.h"
#include "meta/economy/items/GameItemInfos.h"
#include "meta/economy/lives/Lives.h"
#include "meta/economy/lives/LivesViews.h"
#include "meta/economy/rewards/TransactionEffects.h"
#include "meta/economy/rewards/VisualRewards.h"
#include "meta/economy/shop/GameShop.h"
#include "meta/economy/shop/IAPPurchase.h"
#include "meta/economy/shop/Purchasing.h"
#include "meta/economy/shop/Shop.h"
#include "player/progress/MainProgressionModel.h"
#include "service/LocalStore.h"
#include "store/iap/Products.h"
#include "support/HomeScreen.h"
#include "support/LogCatcher.h"

namespace {

constexpr const char* lives = "MainView/Lives";
constexpr const char* buyLives = "OutOfLivesView/Panel/Buy";

class Economy : public HomeScreen {
 protected:
  std::int32_t amount(const char* item) { return get<IInventoryService>()->GetAmount(item); }
  // Sets absolute amounts rather than adding, so a test doesn't depend on what came before. The
  // parameter hides the constant of the same name, which is the path of the counter at home.
  void own(std::int32_t coins, std::int32_t lives) {
    get<IInventoryService>()->Set("Coin", coins, std::nullopt);
    get<IInventoryService>()->Set("Life", lives, std::nullopt);
  }
  void tap(const std::string& what) {
    game->tap(what);
    // Views open and close over several frames. Without these steps a check right after a tap
    // would see the screen as it was.
    game->step(40);
  }
  // Tells that the object exists, not that it can be seen; where that matters a test asks for
  // active() as well.
  bool shows(const char* view) { return game->object(view); }
  std::size_t offersShown() {
    return game->object("ShopView")->getAllBelow<Dunmere::Shop::VisualShopItem>().size();
  }
  void buy(const char* offer) {
    tap(std::string("ShopView/Panel/Items/Content/") + offer);
    // The store answers after some frames and ProgressView stands until then. Amounts are worth
    // checking once it is gone; the steps after that let the shop close or stay.
    EXPECT_TRUE(game->runUntil([&] { return !shows("ProgressView"); }));
    game->step(30);
  }
  std::string timeLeft() { return game->object("MainView/Lives/Time")->get<engine::Text>()->text(); }
  // The game is closed for a while.
  void closeFor(double seconds) {
    // The time is read before the game goes, because the new clock is set relative to it. Saving
    // comes before the reset, so that the next game finds the present state. Negative seconds turn
    // the clock back.
    const engine::DateTime now = engine::environment().utc();
    engine::storage::saveToDisk();
    game.reset();
    start();
    game->setUtc(now + engine::TimeSpan::fromSeconds(seconds));
  }
};

TEST_F(Economy, ARefillTakesItsPriceAndTheShopOpensForWhoHasTooLittle) {
  startAt(1);
  ASSERT_TRUE(isHome());
  // Exactly the price: 900 coins become 0 and the lives go from 0 to 5. One coin less, further
  // down, leads to the shop instead.
  own(900, 0);
  tap(lives);
  EXPECT_EQ(Game::centreOf("OutOfLivesView/Coins"), Game::centreOf("MainView/Coins"));
  tap(buyLives);
  EXPECT_FALSE(shows("OutOfLivesView"));
  EXPECT_EQ(amount("Coin"), 0);
  EXPECT_EQ(amount("Life"), 5);

  own(899, 0);
  tap(lives);
  tap(buyLives);
  ASSERT_TRUE(shows("ShopView"));
  // The shop has a coin counter of its own. Had the tap on it opened another shop, the one tap on
  // Close would leave a ShopView behind.
  tap("ShopView/Coins");
  tap("ShopView/Panel/Close");
  EXPECT_FALSE(shows("ShopView")) << "its counter opens no second one";
  EXPECT_TRUE(shows("OutOfLivesView"));
  EXPECT_EQ(amount("Coin"), 899);

  tap(buyLives);
  // The plan holds one failing screen, which the first purchase uses up. The second one goes
  // through, and with it the refill that was waiting: 899 + 1000 - 900 = 999 coins and 5 lives,
  // without another tap on the refill button.
  service::storePlan().screens.push_back({.error = "The card is empty"});
  buy("Coins1");
  EXPECT_TRUE(shows("ShopView")) << "a purchase that failed";
  EXPECT_EQ(amount("Coin"), 899);
  buy("Coins1");
  EXPECT_FALSE(shows("ShopView"));
  EXPECT_FALSE(shows("OutOfLivesView"));
  EXPECT_EQ(amount("Coin"), 999);
  EXPECT_EQ(amount("Life"), 5);

  // No purchase is waiting this time, so the shop has no reason to close: 999 + 1000 = 1999 and it
  // stays open.
  tap("MainView/Coins/Plus");
  buy("Coins1");
  EXPECT_TRUE(shows("ShopView")) << "opened for its own sake";
  EXPECT_EQ(amount("Coin"), 1999);
  // Removes the view without its Close button. Opening the shop again must not depend on having
  // seen it closed.
  engine::destroy(game->object("ShopView"));
  game->step(2);
  tap("MainView/Coins/Plus");
  EXPECT_TRUE(shows("ShopView")) << "its view was gone";
}

// One comes back while the player waits for it, in the shop or not.
TEST_F(Economy, ALifeThatComesBackEndsTheWait) {
  startAt(1);
  ASSERT_TRUE(isHome());
  // A life takes 1800 seconds to come back, so 1801 brings exactly one. The amount is checked in
  // here, before the caller looks at the views.
  auto wait = [&] {
    game->setUtc(engine::environment().utc() + engine::TimeSpan::fromSeconds(1801));
    game->step(70);  // timers are looked at once a second
    EXPECT_EQ(amount("Life"), 1);
  };
  own(0, 0);
  tap(lives);
  wait();
  EXPECT_FALSE(shows("OutOfLivesView"));

  own(0, 0);
  tap(lives);
  tap(buyLives);
  wait();
  EXPECT_TRUE(shows("ShopView"));
  // The life came while the shop lay above the view about lives. Closing the shop must not bring
  // back a view whose reason has gone.
  tap("ShopView/Panel/Close");
  EXPECT_FALSE(shows("OutOfLivesView"));

  own(0, 0);
  tap(lives);
  tap(buyLives);
  wait();
  // A single life has come back, yet the refill asked for earlier is still carried out: 0 + 1000 -
  // 900 = 100 coins, and 5 lives.
  buy("Coins1");
  EXPECT_FALSE(shows("OutOfLivesView"));
  EXPECT_EQ(amount("Coin"), 100) << "what was wanted is bought all the same";
  EXPECT_EQ(amount("Life"), 5);

  own(900, 0);
  tap(lives);
  own(900, 3);  // from another phone
  // The view was opened at 0 lives and the amount changed beneath it. The tap has to go by the
  // present 3 lives, so it closes the view and takes no coins.
  tap(buyLives);
  EXPECT_FALSE(shows("OutOfLivesView"));
  EXPECT_EQ(amount("Coin"), 900);
}

// A newer configuration comes while the game runs.
TEST_F(Economy, ARefillCostsWhatItSays) {
  startAt(1);
  ASSERT_TRUE(isHome());
  std::string document =
      engine::resources::load<engine::resources::TextAsset>("Configuration/configuration")->text;
  // The price alone could stand in several places of the document; together with the reward after
  // it, it names the refill.
  const std::string before = R"("CoinPrice": 900, "Rewards": {"items": [{"id": "Lives.ExtraLives")";
  // Must hold before the replacement: npos + 13 wraps round to 12, and the text would be changed
  // near its start without a word.
  ASSERT_NE(document.find(before), document.npos);
  // The quoted key, the colon and the space are 13 characters, so the three digits of 900 begin
  // there. The label and the amount taken must both follow the new price: 1000 - 700 = 300.
  document.replace(document.find(before) + 13, 3, "700");
  get<QuellarModules::Configuration::IConfigurationUpdateController>()->UpdateRepository(
      jsonDecode(document));
  own(1000, 0);
  tap(lives);
  auto* view = game->object("OutOfLivesView");
  ASSERT_TRUE(view);
  EXPECT_EQ(view->get<Dunmere::Lives::OutOfLivesView>()->priceLabel->text(), "700");
  tap(buyLives);
  EXPECT_EQ(amount("Coin"), 300);
}

TEST_F(Economy, LivesComeBackWhileTheGameIsClosed) {
  startAt(1);
  ASSERT_TRUE(isHome());
  own(0, 0);
  game->step(2);
  // 7260 seconds are four lives of 1800 and 60 seconds towards the fifth. That leaves 29:00, and
  // the steps below take it into the 28th minute.
  closeFor(2 * 3600 + 60);
  ASSERT_TRUE(isHome());
  game->step(70);  // timers are looked at once a second
  EXPECT_EQ(amount("Life"), 4);
  EXPECT_THAT(timeLeft(), testing::StartsWith("28:"));

  // An hour back must neither take lives away nor give new ones.
  closeFor(-3600);
  ASSERT_TRUE(isHome());
  EXPECT_EQ(amount("Life"), 4) << "the clock was set back";

  // The item is turned into time at once, so its own amount reads 0 while the lives are full. The
  // prefix checked below fits both 00:15:00 and 00:14:59.
  get<IInventoryService>()->Add("UnlimitedLives", 900, "Test");
  game->step(2);
  EXPECT_EQ(amount("UnlimitedLives"), 0) << "it only carries the time";
  EXPECT_EQ(amount("Life"), 5);
  EXPECT_THAT(timeLeft(), testing::StartsWith("00:1"));
  // While lives are unlimited an attempt costs none, and the consumer says so by returning false.
  EXPECT_FALSE(get<IUncompletedLevelAttemptLivesConsumer>()->TryConsume(10));
  // The clock stands an hour behind where it once was. 4501 seconds take it 901 past that earlier
  // time, so the 900 seconds are over by either reckoning.
  closeFor(3600 + 901);
  ASSERT_TRUE(isHome());
  game->step(70);
  EXPECT_FALSE(get<IUnlimitedLives>()->IsEnabled());
  // The attempt began 600 seconds ago, and the new life is counted from then: 1800 - 600 = 1200
  // seconds, shown as 20:00, or 19:59 if a second has passed during the steps.
  EXPECT_TRUE(get<IUncompletedLevelAttemptLivesConsumer>()->TryConsume(600));
  EXPECT_EQ(amount("Life"), 4);
  game->step(2);
  EXPECT_THAT(timeLeft(), testing::AnyOf("20:00", "19:59"))
      << "as if it had been spent when the attempt began";
}

TEST_F(Economy, TheViewAboutLivesTellsWhenTheirEndHasCome) {
  startAt(1);
  ASSERT_TRUE(isHome());
  get<IInventoryService>()->Add("UnlimitedLives", 900, "Test");
  tap(lives);
  // Looks the view up anew at each call, so the same open view can be read before and after the
  // time runs out.
  const auto title = [this] {
    return game->object("HasLivesView")->get<Dunmere::Lives::HasLivesView>()->title->text();
  };
  EXPECT_EQ(title(), "Unlimited Lives");
  game->setUtc(engine::environment().utc() + TimeSpan::fromSeconds(900));
  game->step(70);
  EXPECT_EQ(title(), "Lives Full");
}

TEST_F(Economy, WhoRunsOutBuysCoinsMovesAndLivesAndPlaysOn) {
  startAt(1);
  ASSERT_TRUE(isHome());
  own(899, 1);
  tap("MainView/ContentLocation/HomeTabContent/Interface/PlayLevel");
  ASSERT_TRUE(levelscreen::enter(*game));
  auto& moves = levelscreen::board()->MovesTracker;
  // Adding the negative of what is left brings the moves to 0, as playing them would. A failed
  // ASSERT leaves just this lambda, not the test around it.
  auto spendAllMoves = [&] {
    moves.AddMoves(-moves.CurrentMoves());
    ASSERT_TRUE(game->runUntil([&] { return shows("ContinueViewCollectGoal"); }));
    game->step(60);
  };
  spendAllMoves();
  // Compares centres, with the smaller y taken as the lower one.
  auto isBelow = [](const char* purse, const char* button) {
    return Game::centreOf(purse).y < Game::centreOf(button).y;
  };
  EXPECT_TRUE(isBelow("ContinueViewCollectGoal/Coins", "ContinueViewCollectGoal/Board/Continue"))
      << "the goals stay in sight";
  // 899 coins are one short of the price, so this tap opens the shop. Unlike the refill at home,
  // the purchase isn't finished by itself: 1899 coins remain until Continue is tapped again, which
  // leaves 999 and gives 5 moves.
  tap("ContinueViewCollectGoal/Board/Continue");
  buy("Coins1");
  EXPECT_EQ(amount("Coin"), 1899);
  EXPECT_FALSE(shows("ShopView")) << "there are coins enough now";
  tap("ContinueViewCollectGoal/Board/Continue");
  EXPECT_EQ(amount("Coin"), 999);
  EXPECT_EQ(moves.CurrentMoves(), 5);

  spendAllMoves();
  // Giving up is what costs the life, and it was the last one. The refill then takes 999 - 900 =
  // 99 coins and leads straight back into a level.
  tap("ContinueViewCollectGoal/Board/Close");
  ASSERT_TRUE(game->runUntil([&] { return shows("OutOfLivesView"); }));
  EXPECT_EQ(amount("Life"), 0);
  game->step(60);
  EXPECT_TRUE(isBelow("OutOfLivesView/Coins", buyLives)) << "here, too";
  tap(buyLives);
  EXPECT_EQ(amount("Coin"), 99);
  EXPECT_TRUE(levelscreen::enter(*game));
  // Still all five inside the level: entering it takes none.
  EXPECT_EQ(amount("Life"), 5);
}

// The first level begins by itself; without a life for it there is the home screen to wait at.
TEST_F(Economy, SomebodyNewWithoutALifeIsHome) {
  start();
  ASSERT_TRUE(game->runUntil(levelscreen::idle, 3000));
  // One life for the level that is already running. Giving up in the first pass spends it, so the
  // second pass restarts with none and has to reach the same view without a level before it.
  own(0, 1);
  for (bool isRestarted : {false, true}) {
    if (isRestarted) {
      restart();
    } else {
      auto& moves = levelscreen::board()->MovesTracker;
      moves.AddMoves(-moves.CurrentMoves());
      ASSERT_TRUE(game->runUntil([&] { return shows("ContinueViewCollectGoal"); }));
      game->step(60);
      tap("ContinueViewCollectGoal/Board/Close");
    }
    ASSERT_TRUE(game->runUntil([&] { return shows("OutOfLivesView"); }, 1200));
    game->step(60);
    EXPECT_FALSE(BootLoadingScreen::IsShowing()) << "which would hide it";
    tap("OutOfLivesView/Panel/Close");
    ASSERT_TRUE(isHome());
  }
  // With a life again the level can be entered from home, so neither way of getting here has left
  // the button blocked.
  own(0, 1);
  tap("MainView/ContentLocation/HomeTabContent/Interface/PlayLevel");
  EXPECT_TRUE(game->runUntil([] { return levelscreen::board() != nullptr; }, 1200));
}

// Closed at any moment, a player has the coins or the goods. A second press buys nothing more.
TEST_F(Economy, APurchaseIsWholeInEveryFrame) {
  startAt(1);
  ASSERT_TRUE(isHome());
  // Enough for two refills, so that a second one would go through and show as 0 coins.
  own(1800, 0);
  tap(lives);
  // A position, not a path: the later presses land on the same spot even if the button has gone by
  // then.
  const engine::Vec2 buy = Game::centreOf(buyLives);
  for (int frame = 0; frame < 40; ++frame) {
    // Even frames press and odd ones release, which makes four taps in frames 0 to 7. The other 32
    // frames watch the rest of the purchase.
    if (frame < 8) frame % 2 ? game->release() : game->press(buy);
    game->step();
    // Five lives decide which of two states is expected: 1800 coins and 0 lives, or 900 and 5. A
    // frame with the coins gone and the lives not yet there, or the other way round, fails.
    const bool bought = amount("Life") == 5;
    EXPECT_EQ(amount("Coin"), bought ? 900 : 1800) << frame;
    EXPECT_EQ(amount("Life"), bought ? 5 : 0) << frame;
  }
  EXPECT_FALSE(shows("OutOfLivesView"));

  // A hasty finger buys once.
  tap("MainView/Coins/Plus");
  const engine::Vec2 offer = Game::centreOf("ShopView/Panel/Items/Content/Coins1");
  for (int i = 0; i < 20; ++i) game->tap(offer);
  ASSERT_TRUE(game->runUntil([&] { return amount("Coin") != 900; }));
  // Time for a second purchase to arrive, if the 20 taps had started one. 900 + 1000 = 1900 shows
  // that they didn't, and the restart shows that the purchase was saved.
  game->step(120);
  EXPECT_EQ(amount("Coin"), 1900);
  restart();
  ASSERT_TRUE(isHome());
  EXPECT_EQ(amount("Coin"), 1900);
  EXPECT_EQ(amount("Life"), 5);
}

// What the game has understood of a document is all of it, and every item in it exists.
void expectSound(const engine::Value& written, const engine::Value& read, const std::string& where) {
  if (const engine::List* list = written.asList()) {
    // The sizes must agree before the loop uses one index for both lists. When they don't, the
    // ASSERT ends this call and the callers go on with their other keys.
    ASSERT_TRUE(read.isList() && read.asList()->size() == list->size()) << where;
    for (std::size_t i = 0; i < list->size(); ++i)
      expectSound((*list)[i], (*read.asList())[i], fmt::format("{}[{}]", where, i));
  }
  if (const engine::Table* table = written.asTable())
    for (const auto& [key, value] : *table) {
      const std::string place = where + "." + key;
      EXPECT_TRUE(read.isTable() && read.asTable()->has(key)) << place << " means nothing";
      if ((key == "id" || key == "currency") && value.isText())
        EXPECT_TRUE(Exists(GameItemIdSerializer::Deserialize(*value.asText()))) << place;
      // An id stands beside its amount in the same table, so a missing or misspelled amount is
      // found here too.
      if (key == "id") EXPECT_GT(written["amount"].number(), 0) << place << " brings nothing";
      expectSound(value, read[key], place);
    }
}

TEST_F(Economy, TheConfigurationHasNoSlipOfThePen) {
  startAt(1);
  ASSERT_TRUE(isHome());
  // Maps a section's name, taken from the attribute, to the type that reads it. A section without
  // such a type fails below, except Version, which is passed over.
  std::map<std::string, const engine::TypeEntry*> sections;
  for (const engine::TypeEntry* type : engine::types::withAttribute<ConfigProvider>())
    sections[type->attribute<ConfigProvider>()->Name] = type;
  const engine::Value document =
      jsonDecode(engine::resources::load<engine::resources::TextAsset>("Configuration/configuration")->text);
  for (const auto& [name, section] : *document.asTable()) {
    if (name == "Version") continue;
    ASSERT_TRUE(sections.contains(name)) << name;
    const engine::ValueType& type = sections[name]->record();
    // Decoding drops what the type doesn't know; encoding the result gives the tree that is
    // compared with the section.
    const std::shared_ptr<void> config = JsonSerializer::DecodeRecord(type, section);
    expectSound(section, JsonSerializer::EncodeRecord(config.get(), *type.info, &type, false), name);
  }

  // Equal sets mean that no product lacks an offer and no offer names an unknown product. Being
  // sets, they don't notice a product that is sold twice.
  std::set<std::string> products, sold;
  for (const auto& product :
       get<IConfigurationManager>()->GetConfig<QuellarModules::InAppPurchase::IAPConfig>()->InAppProducts)
    products.insert(product.Identifier);
  const auto offers = get<IConfigurationManager>()->GetConfig<QuellarModules::Shop::ShopConfig>()->Entries;
  for (const auto& offer : offers)
    if (auto* purchase = dynamic_cast<IAPPurchase*>(offer.Purchase.get()))
      sold.insert(purchase->IAPIdentifier);
  EXPECT_EQ(sold, products);
  tap("MainView/Coins/Plus");
  // Also finds an offer that the configuration has but the shop can't show.
  EXPECT_EQ(offersShown(), offers.size());
}

// The home screen comes up whatever the document says, with a line for what is wrong.
TEST_F(Economy, ABadConfigurationIsToldAndLeftOut) {
  struct {
    // The section to replace, what to put there, and a part of the line expected in the log.
    const char *section, *document, *line;
  } cases[] = {
      {"LivesConfig", "null", "lives will not come back"},
      {"LivesConfig", R"({"LifeRegenerationTime": 0, "NotLoggedInMaxlives": 5})", "lives will not come back"},
      {"ShopCatalogConfig", "{}", "No lives are for sale"},
      {"ShopCatalogConfig", R"({"CatalogItems": [{"Identifier": "ShopItemExtraLives", "Purchase":
        {"_type_": "CoinPurchase", "Rewards": {"items": [{"id": "Lives.ExtraLives"}]}}}]})",
       "No lives are for sale"},
      {"Shop", R"({"entries": [{"styleId": "Coins1"}]})", "offer 'Coins1' sells nothing"},
      {"Shop", R"({"entries": [{"styleId": "Coins1", "purchase": {"_type_": "IAPPurchase",
        "IAPIdentifier": "coins1", "Rewards": {"items": [{"id": "Inventory.Coin", "amonut": 1000}]}}}]})",
       "offer 'Coins1' sells nothing"},
      {"Shop", R"({"entries": [{"styleId": "Pearls", "purchase": {"_type_": "FreePurchase", "Rewards":
        {"items": [{"id": "Inventory.Coin", "amount": 1}]}}}]})",
       "no look for its offer Pearls"},
      {"Shop", R"({"entries": [{"styleId": "Coins1", "purchase": {"_type_": "IAPPurchase",
        "IAPIdentifier": "coins1", "Rewards": {"items": [{"id": "Inventory.Coin", "amount": 1000},
        {"id": "Inventory.Hammer", "amount": 1}]}}}]})",
       "offer 'Coins1' sells Inventory.Hammer, which"},
      {"ShopCatalogConfig", R"({"CatalogItems": [{"Identifier": "ShopItemExtraLives", "Purchase":
        {"_type_": "CoinPurchase", "Rewards": {"items": [{"id": "Lives.ExtraLive", "amount": 1}]}}}]})",
       "can't sell Lives.ExtraLive, which"},
      {"ChestRewards", R"({"chests": [{"openAtProgression": 9, "rewards": [{"location": 1, "Rewards":
        {"_type_": "PresentsRewardPackage", "Reward": {"items": [{"id": "Inventory.Hammer", "amount": 1}]}}}]}]})",
       "chest at level 9 holds Inventory.Hammer, which"},
      {"ChestRewards", R"({"chests": [{"openAtProgression": 9, "rewards": [{"location": 1}]}]})", "is empty"},
      {"ChestRewards", R"({"chests": [{"openAtProgression": 9, "rewards": [{"location": 2}]}]})",
       "lies at 2"},
  };
  startAt(1);
  ASSERT_TRUE(isHome());
  const engine::Value packaged =
      jsonDecode(engine::resources::load<engine::resources::TextAsset>("Configuration/configuration")->text);
  for (const auto& c : cases) {
    SCOPED_TRACE(std::string(c.section) + c.document);
    // A fresh copy of the packaged document for each case, so just one section is wrong at a time.
    engine::Table document = *packaged.asTable();
    document.set(c.section, jsonDecode(c.document));
    get<QuellarModules::Configuration::IConfigurationUpdateController>()->UpdateRepository(document);
    // The changed section has to be met from the start of the game, since home itself is what must
    // still come up.
    restart();
    ASSERT_TRUE(isHome());
    // Without coins and lives the taps lead past the view about lives, the refill and the shop,
    // the places where a bad section would be felt.
    own(0, 0);
    tap(lives);
    tap(buyLives);
    if (shows("ShopView")) tap("ShopView/Panel/Close");
    tap("OutOfLivesView/Panel/Close");
    tap("MainView/Coins/Plus");
    EXPECT_TRUE(shows("ShopView"));
    // Compared as a string, because two const char pointers would compare addresses. The Shop
    // cases hold a single offer that can't be sold or shown, so none may be left, not even the one
    // whose coins are fine but whose hammer doesn't exist.
    if (c.section == std::string("Shop")) EXPECT_EQ(offersShown(), 0u);
    auto complains = [&](const Game::Line& line) { return line.text.find(c.line) != std::string::npos; };
    EXPECT_GE(std::ranges::count_if(game->log, complains), 1);
    EXPECT_LE(std::ranges::count_if(game->log, complains), 2) << "each time it is asked for";
  }
  // The same rule for a gift: the item that doesn't exist is left out and the coins are still
  // shown.
  auto gift = std::make_shared<PresentsRewardPackage>();
  gift->GameItemsPackage = std::make_shared<GameItemsPackage>();
  gift->GameItemsPackage->Items = {{{"Inventory", "Coin"}, 5}, {{"Inventory", "Hammer"}, 1}};
  EXPECT_EQ(get<IVisualRewardFactory>()->CreateVisualReward(gift)->Items.size(), 1u) << "only what is given";
}

TEST_F(Economy, AnyGiftAndAnyWaitIsShownRight) {
  startAt(1);
  ASSERT_TRUE(isHome());
  own(100, 0);
  auto gift = std::make_shared<PresentsRewardPackage>();
  gift->GameItemsPackage = std::make_shared<GameItemsPackage>();
  const GameItemId coin{"Inventory", "Coin"};
  // Coins come twice with another item between them. They are joined at their first place, 50 + 30
  // = 80, and the counter ends at the 100 owned before plus 80.
  gift->GameItemsPackage->Items = {{coin, 50}, {{"Inventory", "Amber"}, 1}, {coin, 30}};
  const auto reward = get<IVisualRewardFactory>()->CreateVisualReward(gift);
  ASSERT_EQ(reward->Items.size(), 2u) << "coins are named twice";
  EXPECT_EQ(reward->Items[0].ItemAmount.Amount, 80);
  EXPECT_EQ(reward->Items[0].EndAmount, 180);

  auto& texts = *get<QuellarModules::VisualRewards::IRewardIconAmountTextProviderRegistry>();
  // An item that stands for time is written as such, 900 seconds as 15m. Where no text is returned
  // the plain number is shown.
  EXPECT_EQ(texts.TryGetAmountText({{"Lives", "UnlimitedLives"}, 900}), "15m");
  EXPECT_FALSE(texts.TryGetAmountText({{"Lives", "ExtraLives"}, 1})) << "a number as it is";

  auto* wait = game->object("MainView/Lives")->getBelow<Dunmere::Lives::TimeLeftLabel>();
  for (const auto& [seconds, text] : {std::pair(3599, "59:59"), {5400, "01:30:00"}}) {
    // Sets the label directly instead of waiting for the clock. Below an hour it has minutes and
    // seconds; 5400 seconds need the hours as well.
    wait->Refresh({false, 0, seconds});
    EXPECT_EQ(timeLeft(), text);
  }
}

// Closed at any moment while a chest shows its key or opens: what was in it is the player's.
TEST_F(Economy, AWonLevelPaysAtOnceAndTheChestOpens) {
  start();
  ASSERT_TRUE(levelscreen::enter(*game));
  forgoScreenLessons();
  // Taken inside the level, so that the difference is what winning pays: 100 for the level and 500
  // from the first chest. The second win below, with no chest, brings 300 to 400.
  const std::int32_t before = amount("Coin");
  levelscreen::win();
  ASSERT_TRUE(game->runUntil([&] { return amount("Coin") != before; }, 1500));
  EXPECT_EQ(amount("Coin"), before + 100 + 500);
  ASSERT_TRUE(game->runUntil([&] { return shows("ChestKeyRewardView"); }, 1500));
  EXPECT_TRUE(shows("MainLevelRewardView")) << "the town doesn't flash up between them";
  EXPECT_EQ(amount("Amber"), 100);
  EXPECT_EQ(game->object("MainView/ContentLocation/HomeTabContent/Interface/TaskCorner/Amber/Amount")
                ->get<engine::Text>()
                ->text(),
            "0")
      << "it counts up once the chest is open";
  // Ends the game while the key is still shown. The coins must be there afterwards, and the next
  // chest must have taken the place of the one that was never seen to open.
  restart();
  ASSERT_TRUE(isHome());
  EXPECT_EQ(amount("Coin"), before + 600);
  EXPECT_EQ(get<IChestsModel>()->Chest()->VisualId, "Chest2");

  own(300, 5);
  tap("MainView/ContentLocation/HomeTabContent/Interface/PlayLevel");
  ASSERT_TRUE(levelscreen::enter(*game));
  levelscreen::win();
  ASSERT_TRUE(isHome());
  // Another tab is chosen while the reward flies and the track moves.
  for (int i = 0; i < 300 && get<IChestsModel>()->ChestProgression() != 3; ++i) {
    game->tap(std::string("MainView/TabBar/Buttons/") + (i % 2 ? "Home" : "Shop") + "TabButton");
    game->step(5);
  }
  EXPECT_TRUE(game->runUntil([&] { return get<IChestsModel>()->ChestProgression() == 3; }, 1500));
  EXPECT_EQ(amount("Coin"), 400);
  game->step(60);
  EXPECT_EQ(game->object("MainView/Coins/Count")->get<engine::Text>()->text(), "400");
}

// What is bought is seen to arrive, and heard once; small change is simply there.
TEST_F(Economy, ManyCoinsCountUp) {
  startAt(1);
  ASSERT_TRUE(isHome());
  own(300, 5);
  game->step(2);
  auto count = [&] { return std::stoi(game->object("MainView/Coins/Count")->get<engine::Text>()->text()); };
  int heard = 0;
  // Declared after the counter it adds to, so it is destroyed first and the lambda can't outlive
  // what it refers to.
  const engine::ScopedToken listening = DunmereGameBoard::SoundWhenShown::Appeared.add(
      [&](const auto& sound) { heard += sound.EffectName() == "coins"; });
  EXPECT_EQ(count(), 300);
  get<IInventoryService>()->Add("Coin", 1000, "Shop");
  // Twenty frames in, the number must be on its way between 300 and 1300; after forty more it has
  // arrived.
  game->step(20);
  EXPECT_GT(count(), 300);
  EXPECT_LT(count(), 1300);
  game->step(40);
  EXPECT_EQ(count(), 1300);
  // Two changes within one frame come to 1300 + 100 - 900 = 500. The number is right after a
  // single step, and the sound isn't heard again.
  get<IInventoryService>()->Add("Coin", 100, "Shop");
  get<IInventoryService>()->Consume("Coin", 900, "Shop");
  game->step(1);
  EXPECT_EQ(count(), 500);
  EXPECT_EQ(heard, 1);
}

// Levels won on another phone are merged at any moment, even between a win and its chest.
TEST_F(Economy, HomeFollowsThePlayerFromAnotherPhone) {
  startAt(1);
  ASSERT_TRUE(isHome());
  auto* settings = get<IUserSettings>();
  // Writes into the stored state, as a merge would, and then announces it. With 29 levels won the
  // track stands at level 30.
  settings->GetSettings<QuellarModules::GameCore::MainProgression::MainProgressionModel::PersistableState>()
      ->Progress = 29;
  settings->SettingsSynced();
  EXPECT_EQ(get<IChestsModel>()->ChestProgression(), 30);
  game->step(2);
  EXPECT_EQ(game->object("MainView")
                ->getBelow<Dunmere::Chests::ChestProgressionWidget>()
                ->anchor->children()
                .size(),
            get<IChestsModel>()->Chest()->Rewards.size());
  const std::string play = "MainView/ContentLocation/HomeTabContent/Interface/PlayLevel";
  EXPECT_EQ(game->object(play)->getBelow<engine::Text>()->text(), "Level 30");
  game->press(Game::centreOf(play));
  game->step();
  // Comes between press and release. If home were built anew for it, the button would lose its
  // press and the level wouldn't start.
  settings->SettingsSynced();  // brings nothing new
  game->step();
  game->release();
  game->step(40);
  ASSERT_TRUE(levelscreen::enter(*game));
  levelscreen::board()->GetSystem<DunmereGameBoard::IGoalsTracker>()->ForceGoalsComplete();
  ASSERT_TRUE(
      levelscreen::collectUntil(*game, [&] { return get<IMainProgressionModel>()->Progress() == 30; }, 3000));
  // The level is won but its chest hasn't been shown. This sync and the one after the key appears
  // must not move the track on, or the chest would be skipped; it goes to 31 once the chest is
  // done.
  settings->SettingsSynced();
  EXPECT_TRUE(levelscreen::collectUntil(*game, [&] { return shows("ChestKeyRewardView"); }, 3000));
  settings->SettingsSynced();
  EXPECT_EQ(get<IChestsModel>()->Chest()->EndLevel, 30) << "it is being opened";
  EXPECT_TRUE(
      levelscreen::collectUntil(*game, [&] { return get<IChestsModel>()->ChestProgression() == 31; }, 3000));
}

// Who has no name yet is asked for it at home, but not above a chest that opens.
TEST_F(Economy, NothingCoversAnOpeningChest) {
  std::vector<std::string> heard;
  engine::ScopedToken listening = DunmereGameBoard::SoundWhenShown::Appeared.add(
      [&](const auto& sound) { heard.push_back(sound.EffectName()); });
  startAt(29);
  ASSERT_TRUE(isHome());
  tap("MainView/ContentLocation/HomeTabContent/Interface/PlayLevel");
  ASSERT_TRUE(levelscreen::enter(*game));
  levelscreen::win();
  auto asked = [&] { return shows("ProfileCreateNameView"); };
  // The view may exist before it is shown, so its being active is asked for as well.
  auto treasure = [&] { return shows("ChestRewardView") && game->object("ChestRewardView")->active(); };
  // Stops at whichever comes first, and the next line says that it wasn't the question for the
  // name.
  EXPECT_TRUE(levelscreen::collectUntil(*game, [&] { return asked() || treasure(); }, 3000));
  EXPECT_FALSE(asked());
  EXPECT_TRUE(levelscreen::collectUntil(*game, asked, 3000));
  EXPECT_FALSE(treasure());

  EXPECT_THAT(heard, testing::IsSupersetOf({"popup-open", "popup-close", "won", "reward", "coin"}));
  const auto key = std::ranges::find(heard, "chest-key");
  // Three sounds have to follow, counting the key's own. This also covers a sound that was never
  // heard, where find returns the end and the distance is 0; the copy below would otherwise read
  // past the list.
  ASSERT_GE(heard.end() - key, 3);
  EXPECT_THAT(std::vector(key, key + 3), testing::ElementsAre("chest-key", "chest-open", "reward"));
}

// The page of the gallery: what is in a present is listed by a tap; it is opened and collected by two more.
TEST(Presents, AreOpenedAndCollected) {
  Game game({.scene = "Widgets"});
  const std::string cell = "WidgetGallery/List/Content/Presents/Button", page = "PresentsPage/Panel";
  ASSERT_TRUE(game.runUntil([&] { return game.object(cell) != nullptr; }));
  game.step(30);
  game.tap(cell);
  game.step(30);
  ASSERT_TRUE(game.object(page));
  // Counts what hangs above the present: one list after the first tap, nothing after the second.
  auto listed = [&] { return game.object(page + "/Present/Above")->place()->childCount(); };
  game.tap(page + "/Present");
  game.step(30);
  EXPECT_EQ(listed(), 1);
  game.tap(page + "/Present");
  game.step(30);
  EXPECT_EQ(listed(), 0);
  game.tap(page + "/Open");
  game.step(120);
  ASSERT_TRUE(game.object("RewardView"));
  // A fixed point on the screen rather than an object, as the first tap anywhere there opens the
  // present and the next one collects it.
  game.tap(engine::Vec2{540, 600});
  game.step(90);
  EXPECT_TRUE(game.object("RewardView")) << "open, not yet collected";
  game.tap(engine::Vec2{540, 600});
  game.step(50);
  EXPECT_TRUE(game.runUntil([&] { return !game.object("RewardView"); }));
  game.tap(page + "/Close");
  game.step(30);
  EXPECT_FALSE(game.object(page));
}

}  // namespace

// Gifts lie three levels apart at most, and the last chest opens at the last level.
TEST(Chests, ReachFromTheFirstLevelToTheLast) {
  Game game({.scene = "Boot"});
  // The container exists only some frames into booting, and the configuration is resolved from it.
  ASSERT_TRUE(game.runUntil([] { return Dunmere::BootStrapping::Boot::Container() != nullptr; }));
  auto& container = *Dunmere::BootStrapping::Boot::Container();
  auto config = container.Resolve<QuellarModules::Configuration::IConfigurationGetterFactory>()
                    ->GetConfiguration<Dunmere::Chests::ChestRewardsConfig>();
  Dunmere::Chests::ChestDefinitionRetriever definitions([&] { return config.Get(); });
  Dunmere::Chests::ChestRetriever chests(definitions,
                                         *container.Resolve<Dunmere::Chests::IChestRewardIconProvider>());
  // Kept across chests, so the distance of three also holds from the last gift of one to the first
  // of the next, and from 0 to the very first.
  std::int32_t last = 0;
  for (auto chest = chests.CreateFromProgression(1); chest;
       chest = chests.CreateFromProgression(chest->EndLevel + 1)) {
    ASSERT_FALSE(chest->Rewards.empty());
    for (const auto& reward : chest->Rewards) {
      EXPECT_GT(reward.LevelNumber, last);
      EXPECT_LE(reward.LevelNumber, last + 3);
      last = reward.LevelNumber;
    }
    EXPECT_TRUE(chest->Rewards.back().IsLastReward);
  }
  EXPECT_EQ(last, 100);
}

// A short track for tests.
struct DebugChestsConfigGetter {
  std::shared_ptr<const Dunmere::Chests::ChestRewardsConfig> operator()() const {
    using Items = std::vector<GameItemAmount>;
    auto gift = [](Items items) {
      auto package = std::make_shared<PresentsRewardPackage>();
      package->GameItemsPackage = std::make_shared<GameItemsPackage>();
      package->GameItemsPackage->Items = std::move(items);
      return package;
    };
    const GameItemAmount quarter{{"Lives", "UnlimitedLives"}, 900}, coins{{"Inventory", "Coin"}, 250};
    auto config = std::make_shared<Dunmere::Chests::ChestRewardsConfig>();
    config->Chests = {{"Chest1", 1, {{1, gift({{{"Inventory", "Coin"}, 500}})}}},
                      {"Chest2",
                       20,
                       {{.5f, gift({quarter, {{"Inventory", "BoosterRocket"}, 1}})},
                        {1, gift({quarter, {{"Inventory", "BoosterBomb"}, 1}, coins})}}},
                      {"Chest3", 30, {{1, gift({quarter, {{"Inventory", "BoosterMagic"}, 1}, coins})}}}};
    return config;
  }
};

TEST(Chests, FollowTheMainProgression) {
  struct Icons final : Dunmere::Chests::IChestRewardIconProvider {
    std::string GetIconId(std::int32_t) const override { return "Pvp"; }
  } icons;
  struct Progression final : IMainProgressionModel {
    std::int32_t Progress() const override { return progress; }
    std::int32_t progress = 0;
  } progression;
  const LogCatcher log;  // without content no item exists
  Dunmere::Chests::ChestDefinitionRetriever definitions{DebugChestsConfigGetter()};
  Dunmere::Chests::ChestRetriever chests(definitions, icons);
  // The model keeps its own place on the track, apart from the main progression, and catches up
  // when told to. A chest is being opened while the two differ by its last level.
  Dunmere::Chests::ChestsModel model(progression, chests);
  EXPECT_EQ(model.Chest()->VisualId, "Chest1");
  struct {
    std::int32_t progress;
    bool opens;  // while the level is won and the track still stands at it
    // The chest after catching up. The cases build on one another and must stay in this order: 19
    // is short of the end of Chest2, 20 reaches it and leads to Chest3, and after 30 there is
    // none, written as an empty name.
    std::string chest;
  } cases[] = {{1, true, "Chest2"},
               {19, false, "Chest2"},
               {20, true, "Chest3"},
               {29, false, "Chest3"},
               {30, true, ""}};
  for (const auto& c : cases) {
    progression.progress = c.progress;
    EXPECT_EQ(model.IsChestBeingOpened(), c.opens) << c.progress;
    model.SyncProgression();
    EXPECT_FALSE(model.IsChestBeingOpened()) << c.progress;
    EXPECT_EQ(model.Chest() ? model.Chest()->VisualId : "", c.chest) << c.progress;
  }
}

TEST(Chests, LeaveOutWhatCantBePaid) {
  struct Icons final : Dunmere::Chests::IChestRewardIconProvider {
    std::string GetIconId(std::int32_t) const override { return "Pvp"; }
  } icons;
  auto config = std::make_shared<Dunmere::Chests::ChestRewardsConfig>();
  auto gift = std::make_shared<PresentsRewardPackage>();
  gift->GameItemsPackage = std::make_shared<GameItemsPackage>();
  // Both lists are out of order on purpose. Of the six gifts in B two remain, at .5 and 1: a
  // location must lie above 0 and not beyond 1, a gift must exist, and .52 falls on level 10 like
  // .5.
  config->Chests = {{"B", 20, {{1, gift}, {.5f, gift}, {.52f, gift}, {0, gift}, {2, gift}, {.3f, nullptr}}},
                    {"A", 1, {{1, gift}}}};
  Dunmere::Chests::ChestDefinitionRetriever definitions([&] { return config; });
  Dunmere::Chests::ChestRetriever chests(definitions, icons);
  LogCatcher log;
  auto chest = chests.CreateFromProgression(2);
  // Asked for a second time to show that the four complaints aren't repeated.
  chests.CreateFromProgression(3);
  ASSERT_EQ(chest->Rewards.size(), 2u);
  EXPECT_EQ(chest->Id, 1);
  EXPECT_EQ(chest->Rewards[0].LevelNumber, 10);
  EXPECT_FALSE(chest->Rewards[0].IsLastReward);
  EXPECT_TRUE(chest->Rewards[1].IsLastReward);
  EXPECT_EQ(log.lines.size(), 4u) << "one for each";
  EXPECT_EQ(chests.GetPreviousChest(chest.get())->VisualId, "A");
  // The last chest opens at 20, so nothing is left for level 21.
  EXPECT_FALSE(chests.CreateFromProgression(21));
}

// Each piece carries a share, the last one the rest.
TEST(Rewards, LargeAmountsFlyInPieces) {
  using QuellarModules::VisualRewards::GameItemTransactionData;
  struct {
    std::int32_t from, to;
    // Where each piece ends. 7 in five pieces is 1 each, and the last takes the remaining 3; a
    // difference of 3 gives just three pieces; no gain gives none. In the last case a share is 647
    // / 5 = 129, and the sums come up to the largest 32-bit number without passing it.
    std::vector<std::int32_t> ends;
  } cases[] = {{0, 7, {1, 2, 3, 4, 7}},
               {10, 13, {11, 12, 13}},
               {5, 5, {}},
               {5, 2, {}},
               {2147483000, 2147483647, {2147483129, 2147483258, 2147483387, 2147483516, 2147483647}}};
  for (const auto& c : cases) {
    GameItemTransactionData whole;
    whole.StartValue = c.from;
    whole.EndValue = c.to;
    whole.Delay = 1;
    std::vector<std::int32_t> ends;
    for (const GameItemTransactionData& piece : whole.Split(5, 0.4f)) {
      EXPECT_EQ(piece.StartValue, ends.empty() ? c.from : ends.back());
      // The 0.4 seconds are spread over the pieces there really are: with five they start at 1,
      // 1.08, 1.16 and so on, with three at 1, 1.133 and 1.267.
      EXPECT_FLOAT_EQ(piece.Delay, 1 + 0.4f / float(c.ends.size()) * float(ends.size()));
      // Counts down to 1, so the earlier pieces have the higher number.
      EXPECT_EQ(piece.Sorting, std::int32_t(c.ends.size() - ends.size()));
      ends.push_back(piece.EndValue);
    }
    EXPECT_EQ(ends, c.ends);
  }
}
