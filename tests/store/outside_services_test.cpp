#include "service/OutsideServices.h"

#include <gmock/gmock.h>

#include "diagnostics/analytics/Analytics.h"
#include "diagnostics/analytics/ExternalAnalytics.h"
#include "engine/device/Phone.h"
#include "engine/device/Plugins.h"
#include "foundation/boot/Boot.h"
#include "foundation/composition/Container.h"
#include "foundation/configuration/Configuration.h"
#include "foundation/console/Console.h"
#include "foundation/device/ActivityManager.h"
#include "foundation/json/MiniJSON.h"
#include "player/account/Account.h"
#include "store/attribution/Singular.h"
#include "diagnostics/privacy/TrackingStatus.h"
#include "support/HomeScreen.h"

namespace {

using namespace QuellarModules;
using service::outsideReports;

class OutsideServices : public HomeScreen {
 protected:
  // Names and parameters of the events that match.
  void listen(std::string name) {
    // The container must exist by now. A new game has a new IAnalytics, so a test that starts
    // again has to call this again; the caught events stay in the fixture and add up over the
    // starts.
    heard_ = get<IAnalytics>()->EventLogged.add(
        [this, name = std::move(name)](const std::string& event, const auto&, const engine::Table& record) {
          if (event == name) events.push_back(jsonEncode(record));
        });
  }
  // Returns as soon as the container is there, which can be before the home screen, so that a test
  // can listen to the rest of the start. A failed ASSERT leaves only this method, not the test
  // that called it.
  void boot() {
    start();
    ASSERT_TRUE(game->runUntil([] { return Dunmere::BootStrapping::Boot::Container() != nullptr; }));
  }
  std::vector<std::string> events;

 private:
  engine::ScopedToken heard_;
};

TEST_F(OutsideServices, HearWhatTheGameBringsIn) {
  // Set before the boot because the two reports checked first are made during it.
  outsideReports().kept = true;
  boot();
  auto& told = outsideReports().attribution;
  ASSERT_EQ(told.size(), 2u);
  EXPECT_EQ(told[0].values["analytics_user_id"].text(), get<ISystemInfo>()->GetDeviceId());
  EXPECT_EQ(told[1].name, "start");
  // Cleared so that the text compared below holds just what the calls from here on bring.
  told.clear();

  auto* external = get<IExternalAnalytics>();
  // Price and currency arrive as "r":1.5 and "pcc":"EUR", with receipt and signature; the
  // product's identifier and title are not passed on.
  external->Track("in_app_purchase", InAppPurchaseDTO{"coins1", "Coins", "EUR", 1.5, "id", "{}", "signed"});
  external->Track("ad_revenue", AdRevenueDTO{"sea", "EUR", .25, "", "top", "", "net", "", "video"});
  external->Track("mission_started");
  external->Track("user_registered", std::string("google"));
  // An event without a name is dropped: the expected text has no line between user_registered and
  // the one from the console command.
  external->Track("");
  QuellarModules::RuntimeConsole::Console().Execute("Singular.TrackEventWithIntValue");
  std::string all;
  for (const auto& one : told) all += one.name + jsonEncode(one.values) + "\n";
  EXPECT_EQ(
      all,
      R"(__iap__{"receipt_signature":"signed","receipt":"{}","is_revenue_event":true,"r":1.5,"pcc":"EUR"}
ad revenue{"platform":"sea","revenue":0.25,"currency":"EUR"}
mission_started{}
user_registered{"value":"google"}
test_event_with_string_value{"value":777}
)");
  // Of everything tracked above, only the ad revenue reaches this second service, under another
  // name and with more of its fields.
  ASSERT_EQ(outsideReports().mobileAnalytics.size(), 1u);
  EXPECT_EQ(outsideReports().mobileAnalytics[0].name, "ad_impression");
  EXPECT_EQ(
      jsonEncode(outsideReports().mobileAnalytics[0].values),
      R"({"ad_platform":"sea","ad_source":"net","ad_unit_name":"top","ad_format":"video","value":0.25,"currency":"EUR"})");
}

TEST_F(OutsideServices, LinksNameOnlyWhatIsKnown) {
  boot();
  auto& url = Singular::AttributionConstants::ATTRIBUTION_CLICK_URL;
  const Singular::SingularMobileMeasurementPartner partner(*get<ISystemInfo>());
  const std::string device = get<ISystemInfo>()->GetDeviceId();
  EXPECT_FALSE(partner.GetClickTrackingUrl("sea", "app/link", {"a"})) << "the service is off";
  folder.write("secrets.json", R"({"ATTRIBUTION_CLICK_URL": "https://click.example"})");
  Constants::ReadSecrets(folder.path() + "/secrets.json");
  // A token needs both parts, as in "app/link"; an empty one or "app" alone gives no link. The
  // campaign's "7", "r" and "crab" become pcid, cl and pcrn, and without a campaign these
  // parameters are left out instead of being sent empty.
  struct {
    const char* token;
    MobileMeasurementPartner::AdvertisingInfo info;
    std::optional<std::string> link;
  } cases[] = {
      {"", {"a"}, {}},
      {"app", {"a"}, {}},
      {"app/link",
       {"a"},
       "https://click.example/app/"
       "link?_smtype=3&pcn=sea&pscn=a&p=Android&ve=13.0.0&pssid=com.tillowby.dunmere&"
       "andi=" +
           device},
      {"app/link",
       {"a", MobileMeasurementPartner::CampaignInfo{"7", "r", "crab"}},
       "https://click.example/app/link?_smtype=3&pcn=sea&pcid=7&pscn=a&pcrn=crab&p=Android&ve=13.0.0&cl=r&"
       "pssid=com.tillowby.dunmere&andi=" +
           device}};
  for (const auto& c : cases) EXPECT_EQ(partner.GetClickTrackingUrl("sea", c.token, c.info), c.link);
  // The address outlives this test, and the next one must find the service off again.
  url.clear();
}

// A system that asks: it answers a frame later.
struct TrackingPrompt final : engine::device::Plugin {
  // Any call of the plugin counts as asking. The status is set before the message goes out, so
  // that its receiver already finds the answer on the phone.
  engine::Value call(std::string_view, const engine::List&) override {
    ++asked;
    engine::device::phone().trackingStatus = answer;
    engine::device::sendMessage("TrackingAuthorizationBinding", "TrackingAuthorizationCompleted");
    return {};
  }
  int asked = 0, answer = 0;
};

TEST_F(OutsideServices, MayTrackOnlyWhoWasAskedOnce) {
  auto prompt = std::make_shared<TrackingPrompt>();
  engine::device::addPlugin("com.tillowby.dunmere.TrackingPlugin", prompt);
  startAt(1);
  ASSERT_TRUE(isHome());
  get<Configuration::IConfigurationUpdateController>()->UpdateRepository(
      jsonDecode(R"({"Version": 2, "AppTracking": {"EnableFromIOSVersion": "14.5.0"}})"));
  // One row after the other on the same phone, with asked as the running total. Neither Android
  // nor 14.4, which is below 14.5.0, asks. 14.5 asks and stays undetermined, so the next start
  // asks again and is denied. The last row would be granted, but an answer exists by then and the
  // total stays 2.
  struct {
    const char *type, *system;
    TrackingAuthorizationStatus answer;
    int asked;
  } cases[] = {{"", "Android OS 14.5 / API-33", TrackingAuthorizationStatus::Authorized, 0},
               {"iOS", "OS 14.4 / ", TrackingAuthorizationStatus::Authorized, 0},
               {"iOS", "OS 14.5 / ", TrackingAuthorizationStatus::NotDetermined, 1},
               {"iOS", "OS 15.0 / ", TrackingAuthorizationStatus::Denied, 2},
               {"iOS", "OS 15.0 / ", TrackingAuthorizationStatus::Authorized, 2}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.system);
    // Saved before the game is dropped, so that the next start has the configuration given above.
    engine::storage::saveToDisk();
    game.reset();
    engine::device::phone().type = c.type;
    engine::device::phone().operatingSystem = c.system;
    prompt->answer = int(c.answer);
    boot();
    listen("trackingAuthorizationCompleted");
    ASSERT_TRUE(isHome());
    EXPECT_EQ(prompt->asked, c.asked);
  }
  // Two askings, but one event over the five starts.
  EXPECT_EQ(events.size(), 1u);
}

TEST_F(OutsideServices, PersonalDataIsReportedWhenItHasChanged) {
  startAt(1);
  ASSERT_TRUE(isHome());
  listen("personalData");
  auto* account = get<IAccount>();
  ActivityManager::onResumeEvent()();
  account->LoggedIn();
  account->ProfileSynced();
  EXPECT_EQ(events.size(), 0u) << "the first start has told it";
  EnumeratorResult<bool> named;
  FiberRunner fibers;
  fibers.Run(account->SetProfileInformation("Ahab", nullptr, named));
  ASSERT_TRUE(game->runUntil([&] { return named.value(); }));
  // The first sync after the change reports the new name; the second finds nothing new and must
  // stay silent.
  account->ProfileSynced();
  account->ProfileSynced();
  ASSERT_EQ(events.size(), 1u);
  EXPECT_THAT(events[0], testing::HasSubstr("Ahab"));
}

}  // namespace
