#pragma once

#include <optional>
#include <typeinfo>

#include "diagnostics/analytics/Analytics.h"
#include "foundation/fibers/Step.h"
#include "meta/economy/shop/Purchase.h"

// The one door through which the game sells anything. Each way of paying is a class of purchases with a
// handler that takes the payment; the goods are handed out here.
namespace QuellarModules::Purchasing {

using PurchaseClass = const std::type_info&;  // exactly this class, not those derived from it

// What became of a payment.
struct CompletedPurchaseResult {
  bool Success = false;
  std::optional<std::string> IAPIdentifier, SessionId, TransactionDataId;
  static CompletedPurchaseResult FailedPurchaseResult() { return {}; }
  static CompletedPurchaseResult SuccessfulPurchaseResult() { return {true, {}, {}, {}}; }
};
struct PurchaseResult {
  bool Success = false;
};
// A completed purchase, for analytics.
struct PurchaseInfoDto {
  std::string AnalyticsTag;
  std::optional<std::string> SessionId, TransactionDataId;
};
struct PurchaseInfo {
  std::string TransactionDataId, SessionId;
  bool IsDeferred = false;
  std::string AnalyticsTag;
};

class IPurchaseHandler {
 public:
  virtual ~IPurchaseHandler() = default;
  virtual PurchaseClass PurchaseType() const = 0;
  // Takes the payment, and nothing else.
  virtual Step Purchase(std::shared_ptr<Purchasing::Purchase> purchase, std::string analyticsTag,
                        EnumeratorResult<CompletedPurchaseResult> result) = 0;
};
class IPurchaseHandlersRegistry {
 public:
  virtual ~IPurchaseHandlersRegistry() = default;
  virtual void RegisterPurchaseHandler(std::shared_ptr<IPurchaseHandler> purchaseHandler) = 0;
  virtual IPurchaseHandler& GetPurchaseHandler(PurchaseClass purchaseType) const = 0;
};

class IPurchasePriceFormatterSource {
 public:
  virtual ~IPurchasePriceFormatterSource() = default;
  virtual PurchaseClass PurchaseType() const = 0;
  virtual std::string GetFormattedPrice(const Purchase* purchase) const = 0;
  virtual float GetPrice(const Purchase* purchase) const = 0;
  virtual float GetPricePerItem(const Purchase* purchase) const = 0;
};
class IPurchasePriceFormatter {
 public:
  virtual ~IPurchasePriceFormatter() = default;
  virtual void RegisterPriceFormatter(std::shared_ptr<IPurchasePriceFormatterSource> source) = 0;
  // Without a source for the class: no text, and 0.
  virtual std::string GetFormattedPrice(const Purchase& purchase) const = 0;
  virtual float GetPrice(const Purchase& purchase) const = 0;
  virtual float GetPricePerItem(const Purchase& purchase) const = 0;
};
// A price for each thing that the purchase gives, all counted alike.
float PricePerItem(float price, const Purchase* purchase);

class IShop {
 public:
  virtual ~IShop() = default;
  virtual Step Purchase(std::shared_ptr<Purchasing::Purchase> purchase, std::string analyticsTag,
                        EnumeratorResult<PurchaseResult> result) = 0;
};

namespace Analytics {

class IAnalyticsReporter {
 public:
  virtual ~IAnalyticsReporter() = default;
  virtual void LogPurchaseStarted(const Purchase& purchase, const std::string& analyticsTag) = 0;
  virtual void LogPurchaseCompleted(const Purchase& purchase, const PurchaseInfoDto& purchaseInfoDto,
                                    bool isDeferred) = 0;
};

}  // namespace Analytics

struct PurchasingSystem {
  std::shared_ptr<void> parts;  // owns the rest
  IShop* shop;
  IPurchasePriceFormatter* purchasePriceFormatter;
  IPurchaseHandlersRegistry* purchaseHandlersRegistry;
  Analytics::IAnalyticsReporter* analyticsReporter;
};
struct PurchasingSystemBuilder {
  static PurchasingSystem Build(IGameItemsDistributor* gameItemsDistributor, IAnalytics* analytics);
};

}  // namespace QuellarModules::Purchasing

using QuellarModules::Purchasing::CompletedPurchaseResult;
using QuellarModules::Purchasing::IPurchaseHandler;
using QuellarModules::Purchasing::IPurchaseHandlersRegistry;
using QuellarModules::Purchasing::IPurchasePriceFormatter;
using QuellarModules::Purchasing::IPurchasePriceFormatterSource;
using QuellarModules::Purchasing::IShop;
using QuellarModules::Purchasing::PurchaseResult;
