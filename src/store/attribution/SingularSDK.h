#pragma once

#include <memory>
#include <string>

#include "diagnostics/analytics/ExternalAnalytics.h"
#include "engine/core/Event.h"
#include "engine/types/Value.h"

// The attribution service's own client on the device. It has a TYPE line, by which the game finds it; without
// one nothing is reported.
class SingularSDK {
 public:
  virtual ~SingularSDK() = default;
  engine::Event<std::int32_t> ConversionValueUpdated;

  virtual void SetGlobalProperty(const std::string& key, const std::string& value, bool overrideExisting) = 0;
  // Without a key the service is off, whatever is reported.
  virtual void Start(const std::string& apiKey, const std::string& apiSecret) = 0;
  virtual void Event(const std::string& name, const engine::Table& attributes) = 0;
  virtual void AdRevenue(const AdRevenueDTO& revenue) = 0;
  virtual std::string GetAdvertisingIdentifier() const = 0;

  void QuellarInAppPurchase(const InAppPurchaseDTO& purchase) {
    Event("__iap__",
          QuellarBuildAndroidPurchaseAttributes(purchase.TransactionSignature, purchase.TransactionReceipt,
                                                purchase.LocalPrice, purchase.CurrencyCode));
  }
  static engine::Table QuellarBuildAndroidPurchaseAttributes(const std::string& signature,
                                                             const std::string& receipt, double localPrice,
                                                             const std::string& currencyCode) {
    return {{"receipt_signature", signature},
            {"receipt", receipt},
            {"is_revenue_event", true},
            {"r", localPrice},
            {"pcc", currencyCode}};
  }
};
