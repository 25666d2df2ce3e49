/*
 * Connects the game to the Singular attribution service in two ways. The partner's BuildUrl makes
 * tracking links from a token, the campaign and the device. The listener passes purchases, ad
 * revenue and other named events to the SDK, and conversion values that the SDK announces go back
 * into the game's analytics. Build registers the partner first, then looks for an SDK type, starts
 * it and registers the listener. The console commands reach the running parts through a weak
 * pointer.
 */
#include "store/attribution/Singular.h"

#include <fmt/format.h>

#include "diagnostics/analytics/CommonEvents.h"
#include "engine/core/App.h"
#include "foundation/composition/Producer.h"
#include "foundation/console/Console.h"
#include "foundation/logging/Logger.h"
#include "store/attribution/SingularSDK.h"

namespace QuellarModules::Singular {

TYPE(AttributionConstants, Foundation::ConstantsType{&AttributionConstants::All})

struct SKAdNetworkConversionValueUpdatedEvent : BasicEvent {
  QuellarAnalytics::RequiredParam<std::int32_t> ConversionValue;
  QuellarAnalytics::RequiredParam<std::string> Provider;
  void fields(Fields& f) {
    BasicEvent::fields(f);
    f("ConversionValue", ConversionValue), f("Provider", Provider);
  }
};
TYPE(SKAdNetworkConversionValueUpdatedEvent,
     QuellarAnalytics::EventAttribute("sKAdNetworkConversionValueUpdated"))

SingularMobileMeasurementPartner::Text SingularMobileMeasurementPartner::BuildUrl(
    const std::string& endpoint, const std::string& gameId, const std::string& trackerToken,
    const AdvertisingInfo& advertisingInfo) const {
  if (trackerToken.empty()) {
    QuellarLogging::Log::Debug(QuellarLogging::LogCategory{"SingularMobileMeasurementPartner"}, [&] {
      return fmt::format(
          "Singular track token was not configured for {}. You need to go to Quellar Dashboard and configure "
          "it.",
          gameId);
    });
    return {};
  }
  // The token is cut at its first slash, and the link part ends at the next one, if there is one.
  // So "app/link/more" gives "endpoint/app/link?_smtype=3", and "app/link" gives the same. A token
  // without a slash, or a missing endpoint, gives no link.
  const std::size_t slash = trackerToken.find('/');
  if (slash == trackerToken.npos || endpoint.empty()) return {};
  const std::string link = trackerToken.substr(slash + 1);
  std::string url = fmt::format("{}/{}/{}?_smtype=3", endpoint, trackerToken.substr(0, slash),
                                link.substr(0, link.find('/')));
  // The address already has its question mark from _smtype, so each further parameter can start
  // with an ampersand. Missing and empty values are left out entirely instead of being sent as
  // blank parameters.
  auto add = [&url](const char* name, const Text& value) {
    if (value && !value->empty()) url += fmt::format("&{}={}", name, *value);
  };
  add("pcn", gameId);
  add("pcid", advertisingInfo.CampaignId());
  add("pscn", advertisingInfo.GroupContext);
  add("pcrn", advertisingInfo.CampaignCreativeName());
  add("p", systemInfo_.GetDeviceType());
  add("ve", systemInfo_.GetOperatingSystemVersion().ToString());
  add("aifa", systemInfo_.GetAdvertisingId());
  add("cl", advertisingInfo.CampaignRequestId());
  add("pssid", systemInfo_.GetPackageName());
  add("andi", systemInfo_.GetDeviceId());
  return url;
}

namespace {

class SingularExternalAnalyticsListener final : public IExternalAnalyticsListener {
 public:
  explicit SingularExternalAnalyticsListener(SingularSDK& sdk) : sdk_(sdk) {}
  void Track(const std::string& eventName, const std::any& value) override {
    // These two events have SDK calls of their own and return before the general path. Their casts
    // throw if the value is not the expected DTO.
    if (eventName == "in_app_purchase")
      return sdk_.QuellarInAppPurchase(std::any_cast<InAppPurchaseDTO>(value));
    if (eventName == "ad_revenue") return sdk_.AdRevenue(std::any_cast<AdRevenueDTO>(value));
    if (eventName.empty()) return;
    engine::Table attributes;
    // The pointer form of any_cast gives null on a mismatch instead of throwing. A value that is
    // neither a string nor a 32-bit integer therefore still sends the event, with an empty table.
    if (auto* text = std::any_cast<std::string>(&value)) attributes.set("value", *text);
    if (auto* number = std::any_cast<std::int32_t>(&value)) attributes.set("value", std::int64_t{*number});
    sdk_.Event(eventName, attributes);
  }

 private:
  SingularSDK& sdk_;
};

// The order of the members matters: the listener and the subscription are built from sdk, so it
// comes first. Destruction runs backwards, which ends the subscription while the SDK is still
// held.
struct Parts {
  Parts(std::shared_ptr<SingularSDK> found, IAnalytics& analytics)
      : sdk(std::move(found)),
        listener(*sdk),
        converted_(sdk->ConversionValueUpdated.add([&](std::int32_t value) {
          // The empty braces stand for the BasicEvent base; the value and the provider follow in
          // the order of the fields.
          analytics.LogEvent(SKAdNetworkConversionValueUpdatedEvent{{}, value, "Singular"});
        })) {}
  const std::shared_ptr<SingularSDK> sdk;
  SingularExternalAnalyticsListener listener;

 private:
  engine::ScopedToken converted_;
};

// For the console.
std::weak_ptr<Parts> present;
Parts& Present() {
  // The lock is given up on return, so the reference holds only while the built system keeps the
  // parts. Use it at once and do not store it.
  if (auto parts = present.lock()) return *parts;
  throw engine::Error("The attribution service is not there");
}

void GetIDFA() {
  engine::logInfo("idfa=" + Present().sdk->GetAdvertisingIdentifier());
}
void TrackEventWithNoValue() {
  engine::logInfo("Track Event With No Value");
  Present().listener.Track("test_event_no_value", {});
}
void TrackEventWithStringValue() {
  engine::logInfo("Track Event With String Value");
  // The explicit std::string matters: a bare literal would be stored as a char pointer, and Track
  // would not find a text in it.
  Present().listener.Track("test_event_with_string_value", std::string("string-value"));
}
void TrackEventWithIntValue() {
  engine::logInfo("Track Event With Int Value.");
  Present().listener.Track("test_event_with_string_value", std::int32_t{777});
}
void SendConversionValueUpdatedEvent() {
  engine::logInfo("Call SingularConversionValueUpdatedHandler.OnConversionValueUpdated(10)");
  // Raises the event by hand, so the handler in Parts logs an analytics event with the value 10
  // without the SDK having reported one.
  Present().sdk->ConversionValueUpdated(10);
}
CONSOLE_COMMAND("Singular.GetIDFA", "Gets the IDFA", GetIDFA)
CONSOLE_COMMAND("Singular.TrackEventWithNoValue", "Track Event With No Value", TrackEventWithNoValue)
CONSOLE_COMMAND("Singular.TrackEventWithStringValue", "Track Event With String Value",
                TrackEventWithStringValue)
CONSOLE_COMMAND("Singular.TrackEventWithIntValue", "Track Event With Int Value", TrackEventWithIntValue)
CONSOLE_COMMAND("Singular.SendConversionValueUpdatedEvent", "Send Conversion Value Updated Event",
                SendConversionValueUpdatedEvent)

}  // namespace

struct SingularSystem {
  std::shared_ptr<void> parts;
};
struct SingularSystemBuilder {
  static SingularSystem Build(IExternalAnalytics* externalAnalytics, IAnalytics* analytics,
                              ISystemInfo* systemInfo,
                              MobileMeasurementPartner::IMobileMeasurementPartnerRegistry* partners) {
    // Done before the search for an SDK, so tracking links can be built even where no SDK type
    // exists and the returned system is empty.
    partners->Register(std::make_shared<SingularMobileMeasurementPartner>(*systemInfo));
    const auto found = engine::types::derivedFrom<SingularSDK>();
    if (found.empty()) return {};
    auto parts = std::make_shared<Parts>(engine::types::create<SingularSDK>(*found.front()), *analytics);
    // Set before Start, so the user id is in place when the service begins.
    parts->sdk->SetGlobalProperty("analytics_user_id", systemInfo->GetDeviceId(), true);
    parts->sdk->Start(AttributionConstants::ATTRIBUTION_API_KEY,
                      AttributionConstants::ATTRIBUTION_API_SECRET);
    // Registered after Start, so events from the listener reach an SDK that has been started. The
    // pointer leads into parts, which the returned system keeps alive.
    externalAnalytics->RegisterListener(&parts->listener);
    present = parts;
    return {parts};
  }
};
BUILDER(SingularSystemBuilder)

}  // namespace QuellarModules::Singular
