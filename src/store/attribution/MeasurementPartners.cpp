/*
 * Keeps the last attribution that a measurement partner reported. Registering a partner ties its
 * AttributionReceived event to the cache, which stores the news and tells its own listeners.
 */
#include "store/attribution/MeasurementPartners.h"

#include <algorithm>

#include "foundation/composition/Producer.h"

namespace QuellarModules::MobileMeasurementPartner {

void PersistableAttributionCache::SetAttribution(PersistableAttribution newAttribution) {
  // Memory and storage are updated before the event, so a handler that calls GetAttribution sees
  // the new value.
  attribution_ = std::move(newAttribution);
  storage_->Save(attribution_);
  AttributionChanged();
}

void MobileMeasurementPartnerRegistry::Register(std::shared_ptr<IMobileMeasurementPartner> partner) {
  // The same partner registered twice would save and announce each attribution twice.
  if (std::ranges::find(partners_, partner) != partners_.end()) return;
  partner->AttributionReceived.add<&IPersistableAttributionCache::SetAttribution>(&cache_);
  partners_.push_back(std::move(partner));
}

struct MobileMeasurementPartnerSystem {
  std::shared_ptr<IPersistableAttributionCache> persistableAttributionCache;
  std::shared_ptr<IMobileMeasurementPartnerRegistry> mobileMeasurementPartnerRegistry;
};
struct MobileMeasurementPartnerSystemBuilder {
  static MobileMeasurementPartnerSystem Build() {
    auto cache = std::make_shared<IPersistableAttributionCache>();
    // The registry refers to the cache. As the later member of the system it is released first.
    return {cache, std::make_shared<IMobileMeasurementPartnerRegistry>(*cache)};
  }
};
BUILDER(MobileMeasurementPartnerSystemBuilder)

}  // namespace QuellarModules::MobileMeasurementPartner
