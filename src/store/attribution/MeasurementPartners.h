/*
 * Defines what a measurement partner offers and where its findings are kept. A partner builds
 * tracking links from an AdvertisingInfo and raises AttributionReceived when it learns what
 * brought the player. The registry holds the partners and connects that event to the cache, which
 * holds the attribution in memory and in local storage.
 */
#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "engine/core/Event.h"
#include "foundation/prefs/LocalStorage.h"

// Outside services that tell which advertisement brought a player.
namespace QuellarModules::MobileMeasurementPartner {

using Text = std::optional<std::string>;

struct CampaignInfo {
  std::string ID, RequestId, CreativeName;
};
// The advertisement that a link stands for.
struct AdvertisingInfo {
  std::string GroupContext;
  std::optional<CampaignInfo> Campaign = {};
  // Without a campaign the getters below return none. With one they return its text even if that
  // is empty, so a caller who wants to leave out blanks must check for both.
  bool HasCampaign() const { return Campaign.has_value(); }
  Text CampaignId() const { return Campaign ? Text(Campaign->ID) : Text(); }
  Text CampaignRequestId() const { return Campaign ? Text(Campaign->RequestId) : Text(); }
  Text CampaignCreativeName() const { return Campaign ? Text(Campaign->CreativeName) : Text(); }
};

// What brought this player here.
struct PersistableAttribution {
  Text Network, Adgroup, Campaign, Creative, ClickLabel;
  void fields(Fields& f) {
    f("network", Network), f("adgroup", Adgroup), f("campaign", Campaign), f("creative", Creative);
    f("clickLabel", ClickLabel);
  }
};

class IMobileMeasurementPartner {
 public:
  virtual ~IMobileMeasurementPartner() = default;
  virtual std::string Name() const = 0;
  // Raised by the partner itself; the registry subscribes the cache to it in Register.
  engine::Event<const PersistableAttribution&> AttributionReceived;
  // None without a token, "app/link", that says whose link it is.
  virtual Text GetClickTrackingUrl(const std::string& gameId, const std::string& trackerToken,
                                   const AdvertisingInfo& advertisingInfo) const = 0;
  virtual Text GetImpressionTrackingUrl(const std::string& gameId, const std::string& trackerToken,
                                        const AdvertisingInfo& advertisingInfo) const = 0;
};

class PersistableAttributionCache final {
 public:
  engine::Event<> AttributionChanged;
  // The reference shows the cache's own object, so its contents change with the next
  // SetAttribution. Copy it to compare old and new.
  const PersistableAttribution& GetAttribution() const { return attribution_; }
  void SetAttribution(PersistableAttribution newAttribution);

 private:
  const std::shared_ptr<ILocalStorageObject<PersistableAttribution>> storage_ =
      SignedStorageObject<PersistableAttribution>("MobileMeasurementPartner", "Attribution");
  // Loaded through storage_, which therefore has to stay declared above it: members are
  // initialized in the order of declaration.
  PersistableAttribution attribution_ = storage_->Load();
};
using IPersistableAttributionCache = PersistableAttributionCache;

class MobileMeasurementPartnerRegistry final {
 public:
  explicit MobileMeasurementPartnerRegistry(IPersistableAttributionCache& cache) : cache_(cache) {}
  void Register(std::shared_ptr<IMobileMeasurementPartner> partner);
  const std::vector<std::shared_ptr<IMobileMeasurementPartner>>& GetMeasurementPartners() const {
    return partners_;
  }

 private:
  // Must outlive the registry, which only refers to it.
  IPersistableAttributionCache& cache_;
  std::vector<std::shared_ptr<IMobileMeasurementPartner>> partners_;
};
using IMobileMeasurementPartnerRegistry = MobileMeasurementPartnerRegistry;

}  // namespace QuellarModules::MobileMeasurementPartner
