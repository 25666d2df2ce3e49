/*
 * Implements the store's initializer, requests, request factory and event listener behind the same
 * interfaces as the Play Store classes. The factory hands out the two request objects it was built
 * with, so whoever keeps the purchase request can set the status that later purchases report.
 */
#pragma once

#include "store/iap/DeferredPurchases.h"

// A store without a device: it has all that is configured, and every purchase ends as it was told before.
// Nothing chooses it.
namespace QuellarModules::InAppPurchase::DevelopmentStore {

using DevelopmentStoreTransactionData = EmptyTransactionData;

class DevelopmentStoreInitializer final : public IStoreInitializer {
 public:
  void Initialize() {}
  void Destroy() {}
  // True from the start: nothing has to call Initialize first.
  bool IsInitialized() const { return true; }
  bool IsPurchasesEnabled() const { return true; }
  const IInitializerStatus& Status() const { return status_; }
  Step WaitForStoreInitialization(float maxWaitTime, EnumeratorResult<IResult> result) override;

 private:
  InitializerStatus status_;
};

class DevelopmentProductsRequest final : public IStoreProductsRequest, public IUnhandledPurchasesNotifier {
 public:
  // Keeps only a reference, so the products must outlive the request.
  explicit DevelopmentProductsRequest(const IProducts& products) : products_(products) {}
  Step Execute(std::vector<std::string> expectedProductIds,
               EnumeratorResult<IRequestProductsResult> result) override;
  void Notify(const PurchaseEventData&) override {}

 private:
  const IProducts& products_;
};

class DevelopmentPurchaseRequest final : public IStorePurchaseRequest {
 public:
  // Read when Execute runs: after Cancelled is set, each purchase reports Cancelled until another
  // status is set.
  void SetReturnPurchaseStatus(PurchaseStatus newStatus) { status_ = newStatus; }
  Step Execute(IPurchaseSession session, EnumeratorResult<IPurchaseResult> result) override;

 private:
  PurchaseStatus status_ = PurchaseStatus::Succeeded;
};

class DevelopmentRequestFactory final : public IStoreRequestFactory {
 public:
  DevelopmentRequestFactory(std::shared_ptr<IStoreProductsRequest> productsRequest,
                            std::shared_ptr<IStorePurchaseRequest> purchaseRequest)
      : productsRequest_(std::move(productsRequest)), purchaseRequest_(std::move(purchaseRequest)) {}
  std::shared_ptr<IStoreProductsRequest> CreateProductsRequest() override { return productsRequest_; }
  // The same object on each call, unlike the Play Store's factory, which makes a new one; a status
  // set on it therefore holds for all callers.
  std::shared_ptr<IStorePurchaseRequest> CreatePurchaseRequest() override { return purchaseRequest_; }

 private:
  const std::shared_ptr<IStoreProductsRequest> productsRequest_;
  const std::shared_ptr<IStorePurchaseRequest> purchaseRequest_;
};

class DevelopmentStoreEventListener final : public IStoreEventListener {
 public:
  // Raises the event directly; no purchase request takes part.
  void TriggerPurchaseSucceededEvent(const InAppProduct& product);
};

}  // namespace QuellarModules::InAppPurchase::DevelopmentStore
