/*
 * Stands in for the attribution and mobile analytics services by writing down what the game tells
 * them. Both classes pass their calls to keep, which stores a report in the shared
 * outsideReports() only while its kept flag is set. The reset hook puts back a fresh object, which
 * also turns that flag off.
 */
#include "service/OutsideServices.h"

#include "engine/core/App.h"
#include "engine/device/Phone.h"
#include "engine/device/Plugins.h"
#include "engine/types/Types.h"
#include "store/attribution/SingularSDK.h"

namespace service {

OutsideReports& outsideReports() {
  static OutsideReports one;
  return one;
}

namespace {

void forgetReports() {
  outsideReports() = {};
}
LOAD_HOOK(Reset, 200, forgetReports)

void keep(std::vector<OutsideReports::Report>& reports, const std::string& name, engine::Table values) {
  if (outsideReports().kept) reports.push_back({name, std::move(values)});
}

class LocalAttribution final : public SingularSDK {
 public:
  void SetGlobalProperty(const std::string& key, const std::string& value, bool) override {
    keep(outsideReports().attribution, "global property", {{key, value}});
  }
  void Start(const std::string& apiKey, const std::string&) override {
    keep(outsideReports().attribution, "start", {{"key", apiKey}});
  }
  void Event(const std::string& name, const engine::Table& attributes) override {
    keep(outsideReports().attribution, name, attributes);
  }
  void AdRevenue(const AdRevenueDTO& revenue) override {
    keep(
        outsideReports().attribution, "ad revenue",
        {{"platform", revenue.AdPlatform}, {"revenue", revenue.Revenue}, {"currency", revenue.CurrencyCode}});
  }
  // Comes from the phone's data, whether or not reports are kept.
  std::string GetAdvertisingIdentifier() const override { return engine::device::phone().advertisingId; }
};
TYPE(LocalAttribution)

class MobileAnalytics final : public engine::device::Plugin {
 public:
  engine::Value call(std::string_view method, const engine::List& arguments) override {
    // Expects a name and then a table; other methods are ignored, and each call returns an empty
    // value.
    if (method == "logEvent")
      keep(outsideReports().mobileAnalytics, arguments.at(0).text(), *arguments.at(1).asTable());
    return {};
  }
};
// The comma expression registers the plugin while static objects are initialized; the variable
// exists only to run it.
[[maybe_unused]] const bool added =
    (engine::device::addPlugin("com.tillowby.dunmere.AnalyticsPlugin", std::make_shared<MobileAnalytics>()),
     true);

}  // namespace
}  // namespace service
