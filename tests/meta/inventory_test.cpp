/*
 * Runs the inventory against stubs for time, analytics and cloud, and checks that counts, change
 * events, measured events and saved state agree. A change goes through the service or the manager,
 * lands in the persisted state and is told to listeners; regeneration and unlimited items add
 * timers that the tests move by hand. Other tests cover merging with the cloud, packages of items
 * and the rules for free lives. The last one boots the whole game twice on one folder to see that
 * counts survive.
 */
#include <gtest/gtest.h>

#include <set>

#include "engine/storage/Storage.h"
#include "foundation/boot/Boot.h"
#include "foundation/console/Console.h"
#include "meta/economy/inventory/ClientInventory.h"
#include "meta/economy/inventory/InventoryService.h"
#include "meta/economy/inventory/InventorySystem.h"
#include "meta/economy/items/GameItemDistribution.h"
#include "meta/economy/items/GameItemInfos.h"
#include "meta/economy/lives/FreeLives.h"
#include "play/boosters/BoosterModel.h"
#include "play/boosters/FreeBoosters.h"
#include "support/Folder.h"
#include "support/Game.h"
#include "support/PlayerStubs.h"

using namespace QuellarModules::Inventory;

namespace {

// Passes the end of booting on as an event, for services that wait for it.
struct LifeCycleStub final : QuellarModules::Foundation::IApplicationLifeCycleEvents {
  void BootWasCompleted() override { BootCompleted(); }
  bool DidCompleteBootstrappingPreviousSession() const override { return true; }
};

class InventoryTest : public ::testing::Test {
 protected:
  // Comes first because the settings below read and write its store. The members after it are in
  // the order in which they need one another, and the system is built last from their addresses.
  Game game{{.scene = "Boot"}};  // for the content and a store of its own
  NoFriendsStub friends;
  CloudStub cloud;
  Quellar::UserSettingsManager settings{0, friends, cloud};
  AnalyticsStub analytics;
  UserDataStub userData;
  TimersStub timers;
  LifeCycleStub lifeCycle;
  InventorySystem system =
      InventorySystemBuilder::Build(&analytics, &timers, &settings, &lifeCycle, &analytics, &userData);
  IInventoryService& inventory = *system.inventoryService;
};

}  // namespace

TEST_F(InventoryTest, CountsAreChangedToldAndMeasured) {
  std::vector<std::pair<std::string, std::int32_t>> told;
  inventory.InventoryChanged.add(
      [&](const ItemChangeInfo& info) { told.emplace_back(info.Item, info.ChangeByAmount); });
  inventory.Add("Coin", 50, "Console");
  inventory.Consume("Coin", 30, "Continue");
  // Only 20 are left, so the 21 are refused as a whole instead of taking the count down to zero.
  inventory.Consume("Coin", 21, "Continue");  // more than there are: nothing
  inventory.Add("Unheard", 5, "Console");     // without a definition: nothing
  inventory.Add("Life", 2, std::nullopt);     // untagged: not measured
  inventory.Add("Life", 0, "");
  inventory.Set("Life", 4, "");
  EXPECT_EQ(inventory.GetAmount("Coin"), 20);
  EXPECT_THROW(inventory.Add("Coin", -1, ""), engine::ArgumentError);
  using Told = std::vector<std::pair<std::string, std::int32_t>>;
  // Refused calls tell nothing, but adding 0 does. Set tells the amount it was given: the count
  // went from 2 to 4, yet the event says 4.
  EXPECT_EQ(told, (Told{{"Coin", 50}, {"Coin", -30}, {"Life", 2}, {"Life", 0}, {"Life", 4}}));
  EXPECT_EQ(analytics.names(), "coinsReceived coinsUsed itemsReceived ");
  EXPECT_EQ(analytics.logged[1].parameters["AmountUsed"]["required"].number(), 30);
  // Using coins is both logged and tracked, receiving them just logged.
  EXPECT_EQ(analytics.tracked, (std::vector<std::string>{"coins_used"}));
  // 20 more than the largest 32-bit number would overflow; the count stops at that largest number.
  inventory.Add("Coin", 2147483647, "");
  EXPECT_EQ(inventory.GetAmount("Coin"), 2147483647);

  // A second manager over the same store shows that the changes were persisted, not just held by
  // the first.
  Quellar::UserSettingsManager next(0, friends, cloud);  // the next start
  EXPECT_EQ(next.GetSettings<PersistableState>()->Get("Life"), 4);
}

TEST_F(InventoryTest, EveryItemHasAPicture) {
  Larkspire::ClientInventory::InventoryIconCollection icons(inventory);
  for (const auto* item : inventory.GetAllItemsMetaData<InventoryItemMetaData>())
    EXPECT_TRUE(icons.FindIcon(item->Id())) << item->Id();
}

// As modules see it that know nothing of the service.
TEST_F(InventoryTest, TheManagerHasTheSameCounts) {
  // The instance works on the inventory built by the fixture, so a change through either one shows
  // in both.
  IInventoryManager& manager = *InventoryManager::Instance();
  int told = 0;
  const auto token =
      manager.InventoryChanged.add([&](const ItemChangeInfo& info) { told += info.ChangeByAmount; });
  inventory.Add("Coin", 50, std::nullopt);
  manager.Add("Coin", 10, std::nullopt, "session", "transaction");
  manager.ConsumeCoins(25, "Continue");
  manager.SetAmount("Life", 4, std::nullopt);
  EXPECT_EQ(manager.Coins(), 35);
  EXPECT_EQ(manager.Lives(), 4);
  // 50 + 10 - 25 coins and 4 lives, so changes made through the service reach the manager's
  // listeners too.
  EXPECT_EQ(told, 39);
  EXPECT_TRUE(manager.GetMetaData("Coin"));
  EXPECT_FALSE(manager.GetMetaData("Unheard"));
}

TEST_F(InventoryTest, EveryItemIsListedWithItsDomain) {
  std::set<std::string> listed;
  for (const GameItemIdInfo& one :
       GameItemIdInfoExtractor{AssemblyGameItemIdProviderRegistryFactory().Create()}.Extract())
    EXPECT_TRUE(listed.insert(one.Id.Domain() + "/" + one.Id.Item()).second) << one.Name;
  for (const auto* item : inventory.GetAllItemsMetaData<InventoryItemMetaData>())
    EXPECT_TRUE(listed.contains("Inventory/" + item->Id())) << item->Id();
  EXPECT_TRUE(listed.contains("Lives/UnlimitedLives"));
  // A booster needs three listed items: itself, its free token and its unlimited form.
  for (const PlayFlow::BoosterMetaData& booster : PlayFlow::BoostersMetaData::Load().GetAll())
    for (const char* kind : {"", PlayFlow::BoosterFreeTokens::FREE_TAG, "_Unlimited"})
      EXPECT_TRUE(listed.contains("Inventory/" + booster.id.ToString() + kind));
}

// Each way to them has its own rules, which must all agree.
TEST(FreeLives, AreOfferedWhereNothingForbidsThem) {
  using namespace QuellarModules::Lives;
  struct Rule final : IFreeLivesFlowAvailability {
    explicit Rule(bool agrees) : agrees(agrees) {}
    bool CouldBeShown() const override { return agrees; }
    bool agrees;
  } yes(true), no(false);
  // A flow that is its own reporter and ends at once when run; what the test is after is its
  // registry of rules.
  struct Way final : IFreeLivesFlow, IFreeLivesAnalyticsReporter {
    explicit Way(std::string id) : id(std::move(id)) {}
    std::string Id() const override { return id; }
    Step Run(EnumeratorResult<bool>) override { co_return; }
    const IFreeLivesFlowAvailabilityRegistry& GetFlowAvailabilityRegistry() const override { return rules; }
    IFreeLivesAnalyticsReporter& GetAnalyticsReporter() override { return *this; }
    void LogLivesViewWithFreeLivesShown(bool) override {}
    void LogLivesViewWithFreeLivesClicked(bool) override {}
    std::string id;
    FreeLivesFlowAvailabilityRegistry rules;
  } video("video"), friends("friends");
  // The registries are given plain pointers, so the flows and rules are declared before and
  // outlive this one.
  FreeLivesFlowRegistry ways;
  for (Way* way : {&video, &friends}) {
    ways.RegisterFreeLivesFlow(way);
    way->rules.RegisterFreeLivesFlowAvailabilityProvider(&yes);
  }
  // The first rule still agrees, but a single refusal is enough to withhold the flow.
  friends.rules.RegisterFreeLivesFlowAvailabilityProvider(&no);
  std::string offered;
  // Flows that may not be shown are returned too, marked by the flag, so a caller has to look at
  // it.
  for (const auto& one : ways.CouldBeShownAllFlows()) offered += one.shouldShowFreeLives ? one.id : "";
  EXPECT_EQ(offered, "video");
  EXPECT_EQ(ways.GetFreeLivesFlowByID("friends"), &friends);
  EXPECT_FALSE(ways.GetFreeLivesFlowByID("unheard of"));
}

TEST(InventoryMerge, KeepsWhatBothSidesGained) {
  struct {
    // With a last common count, the gains of both sides are added to it: 100 + 120 - 90 = 130.
    // Without one, 100 and 120 are not added up, since the shared part is unknown, and 120 stands.
    // Life would come to 3 + 5 - 2 = 6, but 5 is expected. 10 + 0 - 50 would be negative and ends
    // at 0.
    const char* item;
    int own, cloud, last, merged;  // last -1: there was none
  } cases[] = {{"Coin", 100, 120, 90, 130},
               {"Coin", 100, 120, -1, 120},
               {"Life", 3, 5, 2, 5},
               {"Coin", 10, 0, 50, 0},
               {"Coin", 0, 7, -1, 7}};
  for (const auto& c : cases) {
    PersistableState own, cloud, last;
    own.Set(c.item, c.own);
    cloud.Set(c.item, c.cloud);
    last.Set(c.item, c.last);
    // An item the cloud has not heard of must survive the merge.
    own.Set("Amber", 1);
    own.MergeFromOther(cloud, c.last < 0 ? nullptr : &last);
    EXPECT_EQ(own.Get(c.item), c.merged);
    EXPECT_EQ(own.Get("Amber"), 1);
  }
}

// Whoever hears of a merged count may use it up at once, as refills are.
TEST_F(InventoryTest, EveryMergedCountIsTold) {
  std::string told;
  inventory.InventoryChanged.add([&](const ItemChangeInfo& info) {
    // Consuming below raises this event again from inside itself; that change has another cause
    // and is passed over here.
    if (info.ProductOrCause != "merge") return;
    told += info.Item + " ";
    // Uses the item up while the merge is still being told; Coin, which comes after it, must be
    // told nevertheless.
    if (info.Item == "BoosterBomb") inventory.Consume(info.Item, info.ChangeByAmount, std::nullopt);
  });
  // Changes the record behind the service's back, as a merge does, so no event is raised until the
  // sync.
  auto& record = *settings.GetSettings<PersistableState>();
  record.Add("BoosterBomb", 1);
  record.Add("Coin", 30);
  settings.SettingsSynced();
  EXPECT_EQ(told, "BoosterBomb Coin ");
  // Nothing differs any more, and the bomb used up in the handler must not be told as a change
  // either.
  settings.SettingsSynced();
  EXPECT_EQ(told, "BoosterBomb Coin ");
}

TEST_F(InventoryTest, LivesComeBack) {
  IRegenerationItemService& lives = *system.regenerationItemService;
  lives.Register("Life", 5, TimeSpan::fromSeconds(1800));
  EXPECT_THROW(lives.Register("Life", 5, TimeSpan::fromSeconds(1800)), RegenerationDuplicatedException);
  // A duration under one second is refused, and Coin stays unregistered, which the last throw of
  // this block relies on.
  EXPECT_THROW(lives.Register("Coin", 5, TimeSpan::fromSeconds(0.5)), engine::ArgumentError);
  inventory.Set("Life", 1, std::nullopt);
  EXPECT_EQ(lives.GetTimeLeft("Life").wholeSeconds(), 1800);
  // 5000 s hold two whole periods of 1800, so 1 becomes 3; the 1400 left over count towards the
  // next, due in 400.
  timers.pass(5000);  // the game was closed meanwhile
  EXPECT_EQ(inventory.GetAmount("Life"), 3);
  EXPECT_EQ(lives.GetTimeLeft("Life").wholeSeconds(), 400);
  // Replaces the 400 s still to run, so the next life is there after 60.
  lives.OverrideDuration("Life", 60);
  timers.pass(60);
  EXPECT_EQ(inventory.GetAmount("Life"), 4);
  // Far more time than one life needs; the count stops at the maximum of 5, and then no timer is
  // left running.
  timers.pass(90000);
  EXPECT_EQ(inventory.GetAmount("Life"), 5);
  EXPECT_TRUE(timers.timers.empty());
  // Raising the maximum makes 5 fall short again, so a timer starts. It has the registered 1800 s,
  // as the override ended with the life it brought.
  lives.SetMaxItems("Life", 8);
  EXPECT_EQ(lives.GetTimeLeft("Life").wholeSeconds(), 1800);
  EXPECT_THROW(lives.GetMaxItems("Coin"), engine::Error);

  lives.OverrideDuration("Life", 600);
  // Filling up stops the timer but does not use up the override, which applies once lives are
  // missing again.
  inventory.Set("Life", 8, std::nullopt);
  EXPECT_TRUE(timers.timers.empty());
  inventory.Consume("Life", 2, std::nullopt);
  EXPECT_EQ(lives.GetTimeLeft("Life").wholeSeconds(), 600) << "until one has come back";
  timers.pass(600);
  EXPECT_EQ(lives.GetTimeLeft("Life").wholeSeconds(), 1800);
}

TEST_F(InventoryTest, UnlimitedItemsRunOut) {
  IUnlimitedItemsService& unlimited = *system.unlimitedItemsService;
  std::vector<std::string> expired;
  unlimited.UnlimitedItemExpired.add([&](const std::string& item) { expired.push_back(item); });
  // The fraction is dropped. 3600 - 3000 leaves 600, and 1800 on top make 2400; had the 0.9 been
  // kept, the item would still exist after the 2400 s below.
  unlimited.Add("UnlimitedLives", TimeSpan::fromSeconds(3600.9));
  timers.pass(3000);
  unlimited.Add("UnlimitedLives", TimeSpan::fromSeconds(1800));
  EXPECT_EQ(unlimited.GetTimeLeft("UnlimitedLives").wholeSeconds(), 2400);
  // Measured is the whole time now left, not the 1800 s just added.
  EXPECT_EQ(analytics.logged.back().parameters["TotalTimeUnlimited"]["required"].number(), 2400);
  EXPECT_THROW(unlimited.Add("UnlimitedLives", TimeSpan::fromSeconds(-1)), engine::ArgumentError);
  EXPECT_THROW(unlimited.Add("Unheard", TimeSpan()), engine::ArgumentError);
  timers.pass(2400);
  EXPECT_FALSE(unlimited.Exists("UnlimitedLives"));
  // More time after the end must not raise the event again.
  timers.pass(5);
  EXPECT_EQ(expired, (std::vector<std::string>{"UnlimitedLives"}));  // once
}

TEST_F(InventoryTest, PackagesReachTheirDomains) {
  GameItemsSystem items = GameItemsSystem::Build(&analytics);
  GameItemAmountsSystem amounts = GameItemAmountsSystemBuilder::Build();
  items.gameItemConsumerRegistry->Register(
      std::make_shared<Larkspire::ClientInventory::InventoryGameItemConsumer>(inventory));
  // A domain takes one consumer, so a second for the same one is refused.
  EXPECT_THROW(items.gameItemConsumerRegistry->Register(
                   std::make_shared<Larkspire::ClientInventory::InventoryGameItemConsumer>(inventory)),
               engine::ArgumentError);
  amounts.gameItemAmountGetterRegistry->Register(
      std::make_shared<Larkspire::ClientInventory::InventoryGameItemAmountGetter>(inventory));
  auto package = std::make_shared<GameItemsPackage>();
  package->Items = {{{"Inventory", "Coin"}, 50}, {{"Nowhere", "Thing"}, 1}, {{"Inventory", "Coin"}, -20}};
  // The unknown domain is reported as a client error and does not stop the entries after it. The
  // negative amount is consumed, so 50 - 20 leaves 30.
  items.gameItemsDistributor->Distribute({package, "ChestRewards"});
  EXPECT_EQ(amounts.gameItemAmountGetter->TryGetAmount({"Inventory", "Coin"}), 30);
  // A domain without a getter gives no amount at all, which is not the same as 0.
  EXPECT_EQ(amounts.gameItemAmountGetter->TryGetAmount({"Lives", "Life"}), std::nullopt);
  // Each entry is handled first, then one gameItemsReceived follows for each of the three, the
  // failed one included.
  EXPECT_EQ(analytics.names(),
            "coinsReceived clientError coinsUsed gameItemsReceived gameItemsReceived gameItemsReceived ");
}

TEST(InventoryStart, TheNextStartKnowsWhatWasOwned) {
  Folder folder;
  // One session of the game: checks the counts it starts with, then runs a console command and
  // saves. The game ends with the call, so what the next one finds comes from the folder.
  auto owns = [&](int coins, int lives, const char* then) {
    Game game({.scene = "Boot", .storage = folder.path()});
    // Gives the boot time to finish, since the inventory is resolved from its container.
    game.step(5);
    auto* inventory = Dunmere::BootStrapping::Boot::Container()->Resolve<IInventoryService>();
    EXPECT_EQ(inventory->GetAmount("Coin"), coins);
    EXPECT_EQ(inventory->GetAmount("Life"), lives);
    QuellarModules::RuntimeConsole::Console().Execute(then);
    // Has to happen while the game is still alive.
    engine::storage::saveToDisk();
  };
  owns(2000, 5, "Inventory.Give Coin 100");
  // The 2100 are the starting 2000 and the 100 given in the session before.
  owns(2100, 5, "Inventory.Give Life 1");
}
