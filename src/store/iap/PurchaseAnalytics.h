#pragma once

#include "diagnostics/analytics/Analytics.h"
#include "diagnostics/analytics/ExternalAnalytics.h"
#include "foundation/device/SystemInfo.h"
#include "store/iap/PurchaseResults.h"

namespace QuellarModules::InAppPurchase::Analytics {

// Reports each step of a purchase, and what it brought in.
class AnalyticsReporter final {
 public:
  AnalyticsReporter(std::string providerName, IAnalytics& analytics, const IProducts& products,
                    IExternalAnalytics& externalAnalytics, const ISystemInfo& systemInfo)
      : providerName_(std::move(providerName)),
        analytics_(analytics),
        products_(products),
        externalAnalytics_(externalAnalytics),
        systemInfo_(systemInfo) {}
  void LogPurchaseStarted(const std::string& purchaseSessionId, const InAppProduct& product);
  void LogPurchaseFailed(const std::string& purchaseSessionId, const InAppProduct& product,
                         const std::optional<std::string>& errorMessage);
  void LogPurchaseCancelled(const std::string& purchaseSessionId, const InAppProduct& product,
                            const std::string& errorMessage);
  void LogPurchaseSucceeded(const std::string& purchaseSessionId, const InAppProduct& product,
                            const std::string& transactionId);
  // The store has told of a purchase.
  void LogUnvalidatedPurchase(const PurchaseEventData& purchase);
  // One that ended outside its session was offered to those who pay out; so many did.
  void LogDeferredPurchase(const PurchaseEventData& purchase, std::int32_t relevantObservers);

 private:
  InAppProductPtr GetInAppProduct(const PurchaseEventData& purchase);

  const std::string providerName_;
  IAnalytics& analytics_;
  const IProducts& products_;
  IExternalAnalytics& externalAnalytics_;
  const ISystemInfo& systemInfo_;
};
using IAnalyticsReporter = AnalyticsReporter;

}  // namespace QuellarModules::InAppPurchase::Analytics
