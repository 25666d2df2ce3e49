/*
 * Plays purchases from the tap in the shop to the coins in the inventory, against a local store
 * that keeps its sales in a file in the game's folder. A test scripts the store through
 * storePlan(), for the next purchase screens as well as for queries and consumptions that fail,
 * and then compares the coins gained with what the store has sold. Many tests end or restart the
 * game in between, because a purchase must be paid out once whatever was written down when the
 * game stopped. What a start should meet is put into the plan before start().
 */
#include <gmock/gmock.h>

#include <algorithm>
#include <filesystem>
#include <random>

#include "diagnostics/analytics/QuellarAnalytics.h"
#include "engine/device/NativeDialog.h"
#include "engine/resources/Resources.h"
#include "foundation/configuration/Configuration.h"
#include "foundation/json/MiniJSON.h"
#include "meta/economy/inventory/Inventory.h"
#include "meta/economy/shop/PendingPurchases.h"
#include "service/LocalStore.h"
#include "store/iap/DevelopmentStore.h"
#include "store/iap/Store.h"
#include "support/HomeScreen.h"

namespace {

using service::LocalStore;
using service::storePlan;
using service::StorePlan;
using testing::HasSubstr, testing::Not;

constexpr const char* coins1 = "com.tillowby.dunmere.iap.coins1";

// Steps that the tests share. The ASSERTs in these helpers leave only the helper, so a test goes
// on after one fails.
class Purchases : public HomeScreen {
 protected:
  std::int32_t coins() { return get<IInventoryService>()->GetAmount("Coin"); }
  bool shows(const char* view) { return game->object(view); }
  // Listens only after the start has settled, so that events holds nothing from the start itself.
  void home() {
    startAt(1);
    ASSERT_TRUE(isHome());
    game->step(30);
    listen();
  }
  // Needs the main view in front. It waits for the first offer and not just for the shop, as the
  // offers come once the products are known; the further frames let the view settle before it is
  // tapped.
  void openShop() {
    game->tap("MainView/Coins/Plus");
    ASSERT_TRUE(game->runUntil([&] { return shows("ShopView/Panel/Items/Content/Coins1"); }));
    game->step(40);
  }
  // Each name is followed by a space, so that a test can look for a whole sequence of events as
  // one piece of text.
  void listen() {
    heard_ = get<IAnalytics>()->EventLogged.add(
        [this](const std::string& name, const auto&, const engine::Table&) { events += name + " "; });
  }
  // The first offer of the open shop: 1000 coins. Until the player may tap again.
  void buy() {
    // The progress view has to come and to go again, which shows that the attempt has ended, not
    // how. Tests compare the coins for that.
    game->tap("ShopView/Panel/Items/Content/Coins1");
    ASSERT_TRUE(game->runUntil([&] { return shows("ProgressView"); }));
    ASSERT_TRUE(game->runUntil([&] { return !shows("ProgressView"); }, 2000));
    game->step(40);
  }
  // Read from the store's own file, so it tells what was sold even if the game has not noticed.
  int sold() const { return int(LocalStore::read(folder.path()).sold.size()); }
  int lines(std::string_view text) const {
    return int(std::ranges::count_if(
        game->log, [&](const Game::Line& line) { return line.text.find(text) != line.text.npos; }));
  }

  std::string events;

 private:
  engine::ScopedToken heard_;
};

TEST_F(Purchases, AFingerBuysCancelsAndIsRefused) {
  home();
  openShop();
  EXPECT_EQ(game->object("ShopView/Panel/Items/Content/Coins1/Amount/Label")->get<engine::Text>()->text(),
            "1,000");
  const std::int32_t before = coins();
  const std::string session = QuellarAnalytics::Analytics::Instance()->GetSessionId();
  // paid is the gain since the start of the test, not of the row: 1000 after the first purchase,
  // still 1000 through the three that fail, 2000 after the last.
  struct {
    const char* error;
    std::int32_t paid;
    std::string events;
  } cases[] = {{"", 1000, "purchaseStarted unvalidatedTransaction purchaseSucceeded "},
               {StorePlan::cancelled, 1000, "purchaseStarted purchaseCancelled "},
               {StorePlan::cancelledToo, 1000, "purchaseStarted purchaseCancelled "},
               {"The card is empty", 1000, "purchaseStarted purchaseFailed "},
               {"", 2000, "purchaseStarted unvalidatedTransaction purchaseSucceeded "}};
  for (const auto& c : cases) {
    events.clear();
    // Without an error nothing is scripted, and the store sells as it does by default.
    if (*c.error) storePlan().screens.push_back({.error = c.error});
    buy();
    EXPECT_EQ(coins() - before, c.paid) << c.error;
    EXPECT_THAT(events, HasSubstr(c.events));
    // The event is missing exactly in the rows with an error.
    EXPECT_EQ(events.find("shopPurchaseCompleted") == events.npos, *c.error != 0);
    EXPECT_TRUE(shows("ShopView"));
  }
  EXPECT_EQ(sold(), 2);
  EXPECT_TRUE(get<IStore>()->User().IsPayingUser());
  // Five purchase screens have come and gone without starting a new session, but leaving the game
  // and coming back does start one.
  EXPECT_EQ(QuellarAnalytics::Analytics::Instance()->GetSessionId(), session);
  engine::App::current().setPaused(true);
  engine::App::current().setPaused(false);
  EXPECT_NE(QuellarAnalytics::Analytics::Instance()->GetSessionId(), session) << "a real return";
}

// Killed in any frame of a purchase, the player has what the store has sold, and can buy the same again. The
// game writes the player's state at most every ten seconds: in the later passes it does so in each frame.
TEST_F(Purchases, ArePaidOutExactlyOnceWheneverTheGameEnds) {
  home();
  const std::int32_t before = coins();
  openShop();
  const Folder kept;
  int copies = 0;
  std::string last;
  // A plain purchase, one answered just after the return, and one without any answer.
  const StorePlan::Screen passes[] = {{}, {.framesLate = 0}, {.answers = false}};
  for (const StorePlan::Screen& pass : passes) {
    const int soldBefore = sold();
    storePlan().screens.push_back(pass);
    game->tap("ShopView/Panel/Items/Content/Coins1");
    for (int frame = 0; frame < 90; ++frame) {
      game->step();
      // True for each pass but the first, whose address is that of the array.
      if (&pass != passes) engine::storage::saveToDisk();
      std::string now;
      for (const char* file : {"/store.json", "/local-store.json"})
        if (engine::resources::fileExists(folder.path() + file))
          now += engine::resources::readFile(folder.path() + file);
      // A copy is kept only when one of the two files differs from the frame before, so each copy
      // is a distinct state in which the game could have been killed.
      if (now == last) continue;
      last = now;
      Folder::copy(folder.path(), kept.path() + "/" + std::to_string(copies++));
    }
    EXPECT_EQ(sold(), soldBefore + 1);
  }
  EXPECT_GE(copies, 10);
  for (int i = 0; i < copies; ++i) {
    SCOPED_TRACE(i);
    // The game has to be gone before the folder is replaced, or it could write its later state
    // over the copy.
    game.reset();
    Folder::copy(kept.path() + "/" + std::to_string(i), folder.path());
    start();
    ASSERT_TRUE(isHome());
    // The copy itself says how much is owed: one taken after the third sale has sold() at 3, so
    // the player must have 3000 more than before, and 4000 after buying again.
    const std::int32_t paid = 1000 * sold();
    EXPECT_EQ(coins(), before + paid);
    openShop();
    buy();
    EXPECT_EQ(coins(), before + paid + 1000);
  }
}

// What the store can do to a purchase, and what the player has then: at once, and after the next start.
TEST_F(Purchases, EndAsTheStoreEndsThem) {
  using Screen = StorePlan::Screen;
  // paid is the gain when the shop can be used again, paidAfterStart the gain after a restart. A
  // refund gives 0 and 0, then 1000 for buying the same again, so a purchase that was turned down
  // must not block the product.
  struct {
    const char* what;
    Screen screen;
    std::int32_t paid, paidAfterStart;
  } cases[] = {
      {"no answer, but the store lists it", {.answers = false}, 1000, 1000},
      {"an answer just after the return", {.framesLate = 0}, 1000, 1000},
      {"a refusal just after the return", {.error = "The card is empty", .framesLate = 0}, 0, 0},
      {"an answer in the next frame", {.framesLate = 1}, 1000, 1000},
      {"an answer much later", {.framesLate = 30}, 1000, 1000},
      {"cancelled by its state", {.sale = {.state = service::PurchaseState::Cancelled}}, 0, 0},
      {"refunded", {.sale = {.state = service::PurchaseState::Refunded}}, 0, 0},
      {"the purchase of another session", {.sale = {.payload = "other"}}, 1000, 1000},
      {"a test purchase", {.sale = {.hasOrderId = false}}, 1000, 1000},
      {"forged", {.sale = {.forged = true}}, 0, 0},
  };
  home();
  for (auto& c : cases) {
    SCOPED_TRACE(c.what);
    // Taken anew in each row, because the coins of the earlier rows stay.
    const std::int32_t before = coins();
    openShop();
    storePlan().screens.push_back(c.screen);
    buy();
    EXPECT_EQ(coins() - before, c.paid);
    restart();
    ASSERT_TRUE(isHome());
    EXPECT_EQ(coins() - before, c.paidAfterStart);
    openShop();
    buy();
    EXPECT_EQ(coins() - before, c.paidAfterStart + 1000) << "the same again";
    // The next row opens the shop from the main view, so it must be closed here.
    game->tap("ShopView/Panel/Close");
    game->step(40);
  }
}

// The store sells again only what was consumed.
TEST_F(Purchases, WhatCameLateCanBeBoughtAgainAtOnce) {
  home();
  openShop();
  const std::int32_t before = coins();
  storePlan().screens.push_back({.framesLate = 1});
  buy();
  // No pause and no restart in between: 2000 coins show that the late purchase was already
  // consumed when this one began.
  buy();
  EXPECT_EQ(coins() - before, 2000);
}

// The store refuses what it has sold already; then it is asked what that was.
TEST_F(Purchases, WithoutAnAnswerArePaidOutByTheNextAttempt) {
  home();
  openShop();
  const std::int32_t before = coins();
  storePlan().screens.push_back({.answers = false});
  // The query that could have revealed the unanswered sale fails as well, so the first attempt
  // brings nothing although the store has sold.
  storePlan().failingQueries = 1;
  buy();
  EXPECT_EQ(coins(), before);
  // Pays out the earlier sale instead of making a new one: sold() stays 1 while the coins come.
  // Only the third attempt sells again.
  buy();
  EXPECT_EQ(sold(), 1);
  EXPECT_EQ(coins() - before, 1000);
  buy();
  EXPECT_EQ(coins() - before, 2000);
}

// Bought on another phone, or before the game was installed anew: nobody here has written down what it was.
TEST_F(Purchases, MadeElsewhereArePaidOutAsTheShopSellsThem) {
  home();
  const std::int32_t before = coins();
  engine::storage::saveToDisk();
  game.reset();
  storePlan().elsewhere = {{.product = coins1}, {.product = "com.tillowby.dunmere.iap.pearls"}};
  start();
  // The first turn checks the payout at the start, the second that a restart neither repeats it
  // nor consumes the pearls.
  for (bool isRestarted : {false, true}) {
    if (isRestarted) restart();
    ASSERT_TRUE(game->runUntil([] { return Dunmere::BootStrapping::Boot::Container() != nullptr; }));
    // As soon as there is a container, so that events sent during the payout would be heard too.
    listen();
    ASSERT_TRUE(isHome());
    game->step(30);
    EXPECT_EQ(coins() - before, 1000);
    EXPECT_THAT(events, Not(HasSubstr("unvalidatedTransaction"))) << "no income of this phone";
    const auto sold = LocalStore::read(folder.path()).sold;
    EXPECT_TRUE(sold.at(0).consumed);
    EXPECT_FALSE(sold.at(1).consumed) << "another version of the game may sell it";
  }
  openShop();
  buy();
  EXPECT_EQ(coins() - before, 2000);
}

// A purchase that would bring nothing stays in the store until the game knows its item.
TEST_F(Purchases, WaitForAnItemThatDoesNotExist) {
  const std::string soundOffer = R"("IAPIdentifier": "coins1", "Rewards": {"items": [{"id": "Inventory.Coin)";
  // A record of the game's own that promises an item it doesn't have. The doubled braces are fmt's
  // way of writing single ones.
  const engine::Value written = jsonDecode(fmt::format(
      R"({{"pendingIapPurchases": [{{"iapIdentifier": "{}", "gameItems": {{"items": [{{"id": "Inventory.Pearl",
      "amount": 1000}}]}}, "tag": "Shop"}}]}})",
      coins1));
  home();
  const std::int32_t before = coins();
  // Begins with the packaged configuration each time, so a later call undoes an earlier one. The
  // ASSERT inside requires that the lambda returns nothing.
  auto sells = [&](const char* item) {
    std::string document =
        engine::resources::load<engine::resources::TextAsset>("Configuration/configuration")->text;
    ASSERT_NE(document.find(soundOffer), document.npos);
    // The searched text ends in "Coin", so its last four characters are the item's name; "Pearl"
    // may be longer, as replace moves the rest along.
    document.replace(document.find(soundOffer) + soundOffer.size() - 4, 4, item);
    get<QuellarModules::Configuration::IConfigurationUpdateController>()->UpdateRepository(
        jsonDecode(document));
  };
  sells("Pearl");
  QuellarPlayerPrefs::SetSignedString("QuellarModules.PurchasingPendingIAPPurchases", jsonEncode(written));
  engine::storage::saveToDisk();
  game.reset();
  storePlan().elsewhere = {{.product = coins1}};
  start();
  ASSERT_TRUE(isHome());
  game->step(30);
  // Not paid and not consumed belong together: once consumed, the store would no longer list the
  // purchase, and it would be lost.
  EXPECT_EQ(coins(), before);
  EXPECT_FALSE(LocalStore::read(folder.path()).sold.at(0).consumed);
  EXPECT_EQ(lines("waits for Inventory.Pearl"), 1);

  sells("Coin");
  restart();
  ASSERT_TRUE(isHome());
  game->step(30);
  // The coins of the shop's offer are paid although the written record still named pearls.
  EXPECT_EQ(coins() - before, 1000);
  openShop();
  buy();
  EXPECT_EQ(coins() - before, 2000);
}

TEST_F(Purchases, WrittenDownWithoutAnAmountArePaidOutAsTheShopSellsThem) {
  home();
  const std::int32_t before = coins();
  QuellarPlayerPrefs::SetSignedString("QuellarModules.PurchasingPendingIAPPurchases",
                                      R"({"pendingIapPurchases": [
      {"iapIdentifier": "com.tillowby.dunmere.iap.coins1", "gameItems": {"items": [{"id": "Inventory.Coin"}]}},
      {"iapIdentifier": "com.tillowby.dunmere.iap.coins2", "gameItems": {"items": [
        {"id": "Inventory.Coin", "amount": 5}, {"id": "Inventory.Coin", "amount": -500}]}}]})");
  engine::storage::saveToDisk();
  game.reset();
  storePlan().elsewhere = {{.product = coins1}, {.product = "com.tillowby.dunmere.iap.coins2"}};
  start();
  ASSERT_TRUE(isHome());
  game->step(30);
  // The offers' own amounts, 1000 and 2750. The record of coins2 would have added up to 5 - 500 =
  // -495, and that of coins1 has no amount at all.
  EXPECT_EQ(coins() - before, 1000 + 2750);
}

// Nothing is sold that could not be kept; what was sold before the storage was full is paid out in the end.
TEST_F(Purchases, SurviveAFullStorage) {
  const std::string full = folder.path() + "/store.json.new";
  home();
  const std::int32_t before = coins();
  openShop();
  // A directory with the name of the file that a save writes first makes each save fail, as a full
  // disk would.
  std::filesystem::create_directory(full);
  // Tapped directly instead of with buy(), which insists on a progress view. The second attempt
  // shows that the first refusal leaves nothing sold behind.
  for (int attempt = 0; attempt < 2; ++attempt) {
    game->tap("ShopView/Panel/Items/Content/Coins1");
    game->step(90);
    EXPECT_EQ(sold(), 0);
  }
  std::filesystem::remove(full);
  buy();
  EXPECT_EQ(coins() - before, 1000);

  game->tap("ShopView/Panel/Items/Content/Coins1");
  // The storage fills up at the worst moment: the store has sold, and the game can no longer write
  // that down.
  ASSERT_TRUE(game->runUntil([&] { return sold() == 2; }));
  std::filesystem::create_directory(full);
  game->step(90);
  EXPECT_EQ(coins() - before, 2000);
  // Dropped while saving is still impossible, so that the payout just seen is not saved on the way
  // out.
  game.reset();
  std::filesystem::remove(full);
  // The first start has to pay the second purchase from what the store knows; the other shows that
  // it is not paid once more.
  for (int i = 0; i < 2; ++i) {
    start();
    ASSERT_TRUE(isHome());
    EXPECT_EQ(coins() - before, 2000);
    engine::storage::saveToDisk();
    game.reset();
  }
}

// It is then as it was a save before, and what was consumed is not sold again.
TEST_F(Purchases, SurviveADamagedStorage) {
  home();
  const std::int32_t before = coins();
  openShop();
  game->tap("ShopView/Panel/Items/Content/Coins1");
  // Waits for the consumption, after which the store can't help: the coins must be found in the
  // game's own files.
  ASSERT_TRUE(
      game->runUntil([&] { return sold() == 1 && LocalStore::read(folder.path()).sold[0].consumed; }));
  const Folder killed;
  // The state at this moment is put back after the game has gone, so that anything written while
  // it ends doesn't count.
  Folder::copy(folder.path(), killed.path());
  game.reset();
  Folder::copy(killed.path(), folder.path());
  std::string stored = engine::resources::readFile(folder.path() + "/store.json");
  // One flipped bit in the middle; the length stays the same.
  stored[stored.size() / 2] ^= 1;
  folder.write("store.json", stored);
  start();
  ASSERT_TRUE(isHome());
  EXPECT_EQ(coins() - before, 1000);
}

// Whatever the store does, the player has in the end what it sold. GTEST_SHUFFLE=1 brings other days.
TEST_F(Purchases, AddUpAfterAnyDays) {
  // Seeded by GoogleTest, so a run with the same seed plays the same days.
  std::mt19937 chance(static_cast<unsigned>(testing::UnitTest::GetInstance()->random_seed()));
  auto below = [&](int end) { return std::uniform_int_distribution(0, end - 1)(chance); };
  home();
  const std::int32_t before = coins();
  for (int day = 0; day < 5; ++day) {
    openShop();
    for (int i = 0; i < 6; ++i) {
      // One screen in four is refused and one in three gives no answer; half of them have a delay
      // of 0 to 89 frames.
      StorePlan::Screen screen{.error = below(4) ? "" : "The card is empty", .answers = below(3) != 0};
      if (below(2)) screen.framesLate = below(90);
      // Replaces the list instead of adding to it, because an attempt that only pays out an older
      // sale may leave its screen unused.
      storePlan().screens = {screen};
      storePlan().failingConsumptions = below(3);
      buy();
    }
    restart();
    ASSERT_TRUE(isHome());
    // Compared after the restart, when open purchases have been settled, and over all days so far:
    // 7 sales in two days make 7000.
    EXPECT_EQ(coins() - before, 1000 * sold()) << day;
  }
}

// What could not be consumed is listed again, and must not pay for the next attempt to buy it.
TEST_F(Purchases, ArePaidOutOnceThoughTheStoreListsThemAgain) {
  home();
  openShop();
  const std::int32_t before = coins();
  // The coins are paid, but the store goes on listing the purchase as unconsumed.
  storePlan().failingConsumptions = 3;
  buy();
  EXPECT_EQ(coins() - before, 1000);
  game->tap("ShopView/Panel/Items/Content/Coins1");
  // Ends the game in the middle of the second attempt. With one sale and 1000 coins, neither that
  // attempt nor the new start may pay for it again.
  game->step(34);
  restart();
  ASSERT_TRUE(isHome());
  EXPECT_EQ(coins() - before, 1000);
  EXPECT_EQ(sold(), 1);
  openShop();
  buy();
  EXPECT_EQ(coins() - before, 2000);
}

// The store consumes by product: with two of one it may answer for the other.
TEST_F(Purchases, AreNotHeldUpByAnEarlierOneWithoutAnAnswer) {
  home();
  engine::storage::saveToDisk();
  game.reset();
  // The same product twice, told apart only by the payload.
  storePlan().elsewhere = {{.product = coins1, .payload = "a"}, {.product = coins1, .payload = "b"}};
  storePlan().failingConsumptions = 3;
  start();
  ASSERT_TRUE(isHome());
  openShop();
  // No amount is compared here; the check is in buy(), whose progress view must go away in time.
  buy();
}

// One line tells of each, and the game plays on.
TEST_F(Purchases, BadDataIsToldAndLeftOut) {
  // Replaces the whole IAPConfig section, or removes it if there is none to put in.
  auto configure = [this](const char* section) {
    engine::Value packaged = jsonDecode(
        engine::resources::load<engine::resources::TextAsset>("Configuration/configuration")->text);
    if (section)
      packaged.asTable()->set("IAPConfig", jsonDecode(section));
    else
      packaged.asTable()->erase("IAPConfig");
    get<QuellarModules::Configuration::IConfigurationUpdateController>()->UpdateRepository(packaged);
  };
  // The text breaks off in the middle but is signed like any other, so it passes as the game's own
  // and fails only when it is parsed.
  auto store = [](const char* entry) {
    QuellarPlayerPrefs::SetSignedString(entry, R"({"pendingIapPurchases": [{"iapIdent)");
  };
  using Sale = StorePlan::Sale;
  using std::optional;
  // line must be in the log exactly once after the start. before prepares the stored data while
  // the old game still runs, elsewhere is what the store has sold already. An empty before is
  // skipped.
  struct {
    const char* line;
    std::function<void()> before;
    optional<Sale> elsewhere;
    bool sells = true;
  } cases[] = {
      {"IAPConfig lists nothing", [&] { configure(nullptr); }, {}, false},
      {"'Pearls' has no Identifier",
       [&] {
         // The entry without an identifier comes first, so coins1 can be bought only if reading
         // goes on after it.
         configure(
             R"({"InAppProducts": [{"Title": "Pearls"}, {"Identifier": "coins1", "FormattedPrice": "1"}]})");
       },
       {}},
      {"which the game does not sell", [&] { configure(R"({"InAppProducts": [{"Identifier": "coins1"}]})"); },
       Sale{"com.tillowby.dunmere.iap.pearls"}},
      {"which was taken back", {}, Sale{.product = coins1, .state = service::PurchaseState::Refunded}},
      {"has not signed", {}, Sale{.product = coins1, .forged = true}},
      {"A stored record can't be read", [&] { store("QuellarModules.PurchasingPendingIAPPurchases"); }, {}},
      {"A stored record can't be read",
       [&] { store("QuellarModules.InAppPurchase.DataCurrentActivePurchases"); },
       {}},
      {"A stored record can't be read", [&] { store("QuellarModules.PurchasingCompletedIAPPurchases"); }, {}},
  };
  home();
  for (auto& c : cases) {
    SCOPED_TRACE(c.line);
    if (c.before) c.before();
    engine::storage::saveToDisk();
    game.reset();
    if (c.elsewhere) storePlan().elsewhere = {*c.elsewhere};
    start();
    ASSERT_TRUE(isHome());
    EXPECT_EQ(lines(c.line), 1);
    // Read after the start, so that only the purchase below counts.
    const std::int32_t before = coins();
    openShop();
    if (c.sells)
      buy();
    else {
      // buy() would wait for a progress view; here the tap must simply bring nothing.
      game->tap("ShopView/Panel/Items/Content/Coins1");
      game->step(40);
    }
    EXPECT_EQ(coins() - before, c.sells ? 1000 : 0);
  }
}

// Where the system can show no alert, the game draws the store's question.
TEST_F(Purchases, AreAnsweredInTheGamesOwnAlert) {
  home();
  auto& dialog = engine::device::nativeDialog();
  dialog.show = dialog.showDrawn;
  const std::int32_t before = coins();
  openShop();
  // Button0 declines and Button1 buys, so the gain is 1000 * 0 and then 1000 * 1.
  for (int pressed : {0, 1}) {
    game->tap("ShopView/Panel/Items/Content/Coins1");
    const std::string button = "PlatformAlertView/Screen/Window/Button" + std::to_string(pressed);
    ASSERT_TRUE(game->runUntil([&] { return game->object(button) != nullptr; }));
    game->step(30);
    picture("purchase-alert");
    // Nothing is paid while the question is still open.
    EXPECT_EQ(coins(), before);
    game->tap(button);
    ASSERT_TRUE(game->runUntil([&] { return !shows("ProgressView"); }));
    game->step(40);
    EXPECT_FALSE(shows("PlatformAlertView"));
    EXPECT_EQ(coins() - before, 1000 * pressed);
  }
}

// Nobody is kept waiting for ever.
TEST_F(Purchases, TheShopStaysClosedWithoutAStore) {
  startAt(1);
  for (const char* noBilling : {"No account", ""}) {
    game.reset();
    storePlan().noBilling = noBilling;
    // Set anew in each turn, since the game before has used them up. After the loop the shop must
    // open in the same game that has just shown the error.
    storePlan().failingQueries = 2;
    start();
    ASSERT_TRUE(isHome());
    game->tap("MainView/Coins/Plus");
    game->step(20);
    EXPECT_TRUE(shows("ShopSpinnerView"));
    ASSERT_TRUE(game->runUntil([&] { return shows("ShopErrorView"); }, 1200));
    game->step(40);
    game->tap("ShopErrorView/Panel/Continue");
    game->step(40);
    EXPECT_FALSE(shows("ShopSpinnerView"));
    EXPECT_FALSE(shows("ShopErrorView"));
  }
  openShop();  // it only did not answer
}

// What the start of the game has asked is not answered yet.
TEST_F(Purchases, TheShopOpensWhileTheStoreTakesItsTime) {
  startAt(1);
  game.reset();
  // Long enough for the home screen to come first; the ASSERT_FALSE below makes sure of it.
  storePlan().queryFrames = 400;
  start();
  ASSERT_TRUE(isHome());
  ASSERT_FALSE(get<IProducts>()->HasStoreReadyProducts());
  // Applies to queries made from now on. The shop must ask again instead of waiting for the slow
  // first one.
  storePlan().queryFrames = 1;
  openShop();
}

// Where there is no device it has all that is configured, and sells it as it was told.
TEST_F(Purchases, TheDevelopmentStoreSellsWhatIsConfigured) {
  using namespace QuellarModules::InAppPurchase;
  home();
  Products products;
  products.UpdateFromConfig(*get<IConfigurationManager>()->GetConfig<IAPConfig>());
  auto purchases = std::make_shared<DevelopmentStore::DevelopmentPurchaseRequest>();
  DevelopmentStore::DevelopmentRequestFactory requests(
      std::make_shared<DevelopmentStore::DevelopmentProductsRequest>(products), purchases);
  // Steps a fiber to its end on the spot, without frames of the game in between.
  auto run = [](Step step) {
    Fiber fiber;
    fiber.Start(std::move(step));
    fiber.StepUntilTerminated();
  };
  EnumeratorResult<IResult> ready;
  run(DevelopmentStore::DevelopmentStoreInitializer().WaitForStoreInitialization(1, ready));
  EXPECT_TRUE(ready.value().Succeeded);
  EnumeratorResult<IRequestProductsResult> listed;
  run(requests.CreateProductsRequest()->Execute({}, listed));
  // Gives the products what the store knows of them; the price checked below is read after this.
  products.UpdateFromStoreInfo(listed.value().StoreProductsReceived);
  const InAppProductPtr product = products.GetProductFromIdentifier(coins1);
  ASSERT_TRUE(product);
  EXPECT_GT(product->GetParsedLocalPrice(), 0);

  for (PurchaseStatus status : {PurchaseStatus::Succeeded, PurchaseStatus::Cancelled}) {
    // The factory holds the same object, so the status set here decides the request it creates
    // next.
    purchases->SetReturnPurchaseStatus(status);
    EnumeratorResult<IPurchaseResult> result;
    run(requests.CreatePurchaseRequest()->Execute(IPurchaseSession(product), result));
    EXPECT_EQ(result.value().Status, status);
  }
  DevelopmentStore::DevelopmentStoreEventListener listener;
  std::string sold;
  // The token has to live until the event is triggered, as it holds the subscription.
  const auto token = listener.PurchaseSucceededEvent.add(
      [&](const PurchaseEventData& purchase) { sold = purchase.ProductIdentifier; });
  listener.TriggerPurchaseSucceededEvent(*product);
  EXPECT_EQ(sold, coins1);
}

}  // namespace
