/*
 * Turns reports of ad revenue into ad_impression events for Firebase Analytics. The composer
 * registers a listener with the external analytics; its Track lets only "ad_revenue" through, puts
 * the revenue into a parameter struct and has that serialized to a table. LogEvent then copies the
 * texts and doubles of the table into a bundle and hands it to the Android plug-in. Where the
 * plug-in was not found, events are dropped without an error.
 */
#include <fmt/format.h>

#include <variant>

#include "diagnostics/analytics/ExternalAnalytics.h"
#include "foundation/composition/Producer.h"
#include "foundation/device/AndroidPluginManager.h"
#include "foundation/json/JsonSerializer.h"
#include "foundation/logging/Logger.h"

// Tells the mobile-analytics service what advertisements bring in.
namespace QuellarModules::FirebaseAnalytics {

namespace {

constexpr QuellarLogging::LogCategory category{"FirebaseAnalytics"};

struct AdImpressionParameters {
  std::string ad_platform, ad_source, ad_unit_name, ad_format;
  double value = 0;
  std::string currency;
  void fields(Fields& f) {
    f("ad_platform", ad_platform), f("ad_source", ad_source), f("ad_unit_name", ad_unit_name);
    f("ad_format", ad_format), f("value", value), f("currency", currency);
  }
};

// The game's plug-in for the service. It takes a name and a bundle of texts and numbers.
class FirebaseAnalyticsAndroid final {
 public:
  void LogEvent(const std::string& name, const engine::Value& parameters) {
    if (!plugin_) return;
    engine::Table bundle;
    // The parameters must hold a table, because the result of asTable is dereferenced as it is.
    for (const auto& [key, value] : *parameters.asTable()) {
      const bool isText = value.isText();
      // A value of another type costs only itself: the loop goes on and the event is still sent
      // without it.
      if (!isText && !value.isDouble()) {
        QuellarLogging::Log::Info(
            category, [&key = key] { return "Ignoring parameter " + key + " due to unhandled type"; });
        continue;
      }
      QuellarLogging::Log::Info(category, [&, &key = key, &value = value] {
        return fmt::format("Setting parameter {} of type {} to {}", key, isText ? "STRING" : "DOUBLE",
                           isText ? value.text() : fmt::format("{}", value.number()));
      });
      bundle.set(key, value);
    }
    plugin_->call("logEvent", {name, bundle});
  }

 private:
  const std::shared_ptr<engine::device::Plugin> plugin_ =
      AndroidPluginManager::GetPlugin("com.tillowby.dunmere.AnalyticsPlugin");
};

class FirebaseExternalAnalyticsListener final : public IExternalAnalyticsListener {
 public:
  void Track(const std::string& eventName, const std::any& value) override {
    if (eventName != "ad_revenue") return;
    // The cast throws if the value holds another type, so "ad_revenue" must come with an
    // AdRevenueDTO.
    const auto revenue = std::any_cast<AdRevenueDTO>(value);
    QuellarLogging::Log::Info(category, [] { return "Sending ad_impression event to Firebase Analytics"; });
    // The members are filled by position and the first four are all strings, so a swapped pair
    // would still compile. NetworkName lands in ad_source and AdType in ad_format.
    service_.LogEvent("ad_impression", JsonSerializer::ObjectToHashtable(AdImpressionParameters{
                                           revenue.AdPlatform, revenue.NetworkName, revenue.AdUnitName,
                                           revenue.AdType, revenue.Revenue, revenue.CurrencyCode}));
  }

 private:
  FirebaseAnalyticsAndroid service_;
};

}  // namespace

struct FirebaseAnalyticsSystem {
  std::shared_ptr<void> listener;
};
struct FirebaseAnalyticsSystemComposer {
  static FirebaseAnalyticsSystem Build(IExternalAnalytics* externalAnalytics) {
    auto listener = std::make_shared<FirebaseExternalAnalyticsListener>();
    // Only a bare pointer is registered. The returned system owns the listener and must live as
    // long as it can be called.
    externalAnalytics->RegisterListener(listener.get());
    return {listener};
  }
};
BUILDER(FirebaseAnalyticsSystemComposer)

}  // namespace QuellarModules::FirebaseAnalytics
