/*
 * Declares the account constants of the attribution service and the partner that builds its
 * tracking links. Click and impression links share BuildUrl and differ only in the endpoint, which
 * is taken from the constants at each call. The device's share of a link comes from the system
 * info.
 */
#pragma once

#include "foundation/boot/Constants.h"
#include "foundation/device/SystemInfo.h"
#include "store/attribution/MeasurementPartners.h"

// Tells the attribution service of the install, of what players bring in and of some events.
namespace QuellarModules::Singular {

// Of the game's account there; all empty: the service is off.
struct AttributionConstants {
  inline static std::string ATTRIBUTION_API_KEY, ATTRIBUTION_API_SECRET, ATTRIBUTION_CLICK_URL,
      ATTRIBUTION_IMPRESSION_URL;
  // Hands out pointers to the strings, not copies, so a value written through the list is what the
  // rest of the code reads.
  static Constants::Named All() {
    return {{"ATTRIBUTION_API_KEY", &ATTRIBUTION_API_KEY},
            {"ATTRIBUTION_API_SECRET", &ATTRIBUTION_API_SECRET},
            {"ATTRIBUTION_CLICK_URL", &ATTRIBUTION_CLICK_URL},
            {"ATTRIBUTION_IMPRESSION_URL", &ATTRIBUTION_IMPRESSION_URL}};
  }
};

class SingularMobileMeasurementPartner final : public MobileMeasurementPartner::IMobileMeasurementPartner {
 public:
  using Text = MobileMeasurementPartner::Text;
  using AdvertisingInfo = MobileMeasurementPartner::AdvertisingInfo;
  explicit SingularMobileMeasurementPartner(const ISystemInfo& systemInfo) : systemInfo_(systemInfo) {}
  std::string Name() const override { return "singular"; }
  Text GetClickTrackingUrl(const std::string& gameId, const std::string& trackerToken,
                           const AdvertisingInfo& advertisingInfo) const override {
    // The endpoint is read here and not in the constructor, so a constant filled in after the
    // partner was made still counts.
    return BuildUrl(AttributionConstants::ATTRIBUTION_CLICK_URL, gameId, trackerToken, advertisingInfo);
  }
  Text GetImpressionTrackingUrl(const std::string& gameId, const std::string& trackerToken,
                                const AdvertisingInfo& advertisingInfo) const override {
    return BuildUrl(AttributionConstants::ATTRIBUTION_IMPRESSION_URL, gameId, trackerToken, advertisingInfo);
  }

 private:
  Text BuildUrl(const std::string& endpoint, const std::string& gameId, const std::string& trackerToken,
                const AdvertisingInfo& advertisingInfo) const;

  // Only referred to, so it must outlive the partner, which the registry shares.
  const ISystemInfo& systemInfo_;
};

}  // namespace QuellarModules::Singular
