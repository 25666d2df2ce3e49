#pragma once

#include <memory>
#include <optional>
#include <string>

#include "store/iap/Products.h"

// What the parts of a purchase tell one another.
namespace QuellarModules::InAppPurchase {

enum class PurchaseStatus : std::int32_t {
  Succeeded = 0,
  Initiated = 1,
  Failed = 2,
  Cancelled = 3,
  AnotherPurchaseInProgress = 4,
  Deferred = 5
};

// What the store says of a purchase.
class ITransactionData {
 public:
  virtual ~ITransactionData() = default;
  virtual std::string Id() const { return {}; }  // tells purchases apart
  virtual std::string Receipt() const { return {}; }
  virtual std::string Signature() const { return {}; }
  virtual std::optional<std::string> OrderId() const { return ""; }
  virtual std::string Info() const { return {}; }
};
using EmptyTransactionData = ITransactionData;
using TransactionDataPtr = std::shared_ptr<const ITransactionData>;

namespace Results {

struct Result {
  bool Succeeded = false;
  std::optional<std::string> Error;  // none: nobody answered in time
};
using IResult = Result;

struct RequestProductsResult : Result {
  std::vector<Data::IProductStoreInfo> StoreProductsReceived;
};
using IRequestProductsResult = RequestProductsResult;

struct PurchaseResult {
  PurchaseStatus Status = PurchaseStatus::Failed;
  std::optional<std::string> Error;
  std::string SessionId;
  TransactionDataPtr TransactionData = std::make_shared<EmptyTransactionData>();
  bool IsUnanswered = false;  // the player came back before the store said anything: it may still sell
};
using IPurchaseResult = PurchaseResult;

struct SucceededPurchase {
  std::string FullIdentifer;
  float Price = 0;
  std::string SessionId;
};

}  // namespace Results
using Results::IPurchaseResult;
using Results::IRequestProductsResult;
using Results::IResult;

namespace Data {

// A purchase that has ended, in a session or outside one.
struct PurchaseEventData {
  std::string ProductIdentifier, SessionId;
  TransactionDataPtr TransactionData;
  PurchaseStatus Status = PurchaseStatus::Succeeded;
};

// One attempt to buy a product. The store keeps the identifier with the purchase.
struct PurchaseSession {
  explicit PurchaseSession(InAppProductPtr product);
  std::string Id;
  InAppProductPtr Product;
};
using IPurchaseSession = PurchaseSession;

}  // namespace Data
using Data::IPurchaseSession;
using Data::PurchaseEventData;

}  // namespace QuellarModules::InAppPurchase
