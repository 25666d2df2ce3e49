/*
 * Hands each business record to the registered listeners, in the order in which they registered;
 * one that registers late doesn't hear earlier records.
 */
#include "diagnostics/analytics/ExternalAnalytics.h"

#include <algorithm>
#include <memory>
#include <vector>

#include "foundation/composition/Producer.h"

// Passes each record on to everybody who has registered, and keeps nothing.
class ExternalAnalytics final : public IExternalAnalytics {
 public:
  void RegisterListener(IExternalAnalyticsListener* listener) override {
    // A listener that registers twice still gets each record once.
    if (std::find(listeners_.begin(), listeners_.end(), listener) == listeners_.end())
      listeners_.push_back(listener);
  }
  void Track(const std::string& eventName, const std::any& value) override {
    for (IExternalAnalyticsListener* listener : listeners_) listener->Track(eventName, value);
  }

 private:
  // Not owned: a listener must outlive the last Track, as nothing here takes it off the list.
  std::vector<IExternalAnalyticsListener*> listeners_;
};

struct ExternalAnalyticsSystem {
  std::unique_ptr<IExternalAnalytics> externalAnalytics;
};
struct ExternalAnalyticsSystemBuilder {
  static ExternalAnalyticsSystem Build() { return {std::make_unique<ExternalAnalytics>()}; }
};
BUILDER(ExternalAnalyticsSystemBuilder)
