#pragma once

#include "foundation/fibers/Step.h"
#include "store/iap/PurchaseResults.h"

// What one app store brings: how it is reached, asked and bought from.
namespace QuellarModules::InAppPurchase {

class IStoreInitializer {
 public:
  virtual ~IStoreInitializer() = default;
  // For so many seconds at the most.
  virtual Step WaitForStoreInitialization(float maxWaitTime, EnumeratorResult<IResult> result) = 0;
};

class IStoreProductsRequest {
 public:
  virtual ~IStoreProductsRequest() = default;
  virtual Step Execute(std::vector<std::string> expectedProductIds,
                       EnumeratorResult<IRequestProductsResult> result) = 0;
};
class IStorePurchaseRequest {
 public:
  virtual ~IStorePurchaseRequest() = default;
  virtual Step Execute(IPurchaseSession session, EnumeratorResult<IPurchaseResult> result) = 0;
};
class IStoreRequestFactory {
 public:
  virtual ~IStoreRequestFactory() = default;
  virtual std::shared_ptr<IStoreProductsRequest> CreateProductsRequest() = 0;
  virtual std::shared_ptr<IStorePurchaseRequest> CreatePurchaseRequest() = 0;
};

class IStoreEventListener {
 public:
  virtual ~IStoreEventListener() = default;
  engine::Event<const PurchaseEventData&> PurchaseSucceededEvent;  // whatever led to it
};

struct PlatformSpecifics {
  std::string AnalyticsId;
  IStoreRequestFactory& StoreRequestFactory;
  IStoreEventListener& StoreEventListener;
  IStoreInitializer& StoreInitializer;
};
using IPlatformSpecifics = PlatformSpecifics;

// The state of the connection to a store.
struct InitializerStatus {
  bool IsReady = false;
  std::optional<std::string> Error;
  void SetReadyState() {
    IsReady = true;
    Error = "";
  }
  void SetErrorState(std::string error) {
    IsReady = false;
    Error = std::move(error);
  }
};
using IInitializerStatus = InitializerStatus;

}  // namespace QuellarModules::InAppPurchase
