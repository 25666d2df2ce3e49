#pragma once

#include <any>
#include <string>

// Business records for outside services. Reporters and listeners agree on the names and on what goes with
// each: "in_app_purchase" an InAppPurchaseDTO, "ad_revenue" an AdRevenueDTO, "coins_used" and
// "level_completed" a std::int32_t, "user_registered" a std::string, "mission_started" nothing.
class IExternalAnalyticsListener {
 public:
  virtual ~IExternalAnalyticsListener() = default;
  virtual void Track(const std::string& eventName, const std::any& value) = 0;  // takes any name and value
};

class IExternalAnalytics {
 public:
  virtual ~IExternalAnalytics() = default;
  virtual void RegisterListener(IExternalAnalyticsListener* listener) = 0;
  virtual void Track(const std::string& eventName, const std::any& value = {}) = 0;
};

struct AdRevenueDTO {
  std::string AdPlatform, CurrencyCode;
  double Revenue = 0;
  std::string AdUnitId, AdUnitName, ImpressionId, NetworkName, AdPlacementName, AdType;
};

struct InAppPurchaseDTO {
  std::string Identifier, Title, CurrencyCode;
  double LocalPrice = 0;
  std::string TransactionId, TransactionReceipt, TransactionSignature;
};
