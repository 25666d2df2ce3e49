#pragma once

#include "store/iap/ConsumableQueue.h"
#include "store/iap/DeferredPurchases.h"
#include "store/iap/GoogleIABWrapper.h"
#include "store/iap/ProductUpdater.h"

// The game's one app store.
namespace QuellarModules::InAppPurchase {

class PlayStoreTransactionData final : public ITransactionData {
 public:
  explicit PlayStoreTransactionData(StorePurchase purchase) : purchase(std::move(purchase)) {}
  std::string Id() const override { return purchase.PurchaseToken; }
  std::string Receipt() const override { return purchase.OriginalJson; }
  std::string Signature() const override { return purchase.Signature; }
  std::optional<std::string> OrderId() const override;  // a test purchase has a new one each time
  std::string Info() const override { return purchase.ToString(); }

 private:
  StorePurchase purchase;
};

// Opens the connection, once.
class PlayStoreInitializer final : public IStoreInitializer {
 public:
  PlayStoreInitializer(std::string publicKey, IGoogleIABWrapper& billing, Timeout timeout);
  void Initialize();
  void Destroy() { supported_.remove(), notSupported_.remove(); }
  bool IsInitialized() const { return isInitialized; }
  bool IsPurchasesEnabled() const { return billingSupported; }
  const IInitializerStatus& Status() const { return status; }
  Step WaitForStoreInitialization(float maxWaitTime, EnumeratorResult<IResult> result) override;

 private:
  const std::string publicKey;
  IGoogleIABWrapper& billing;
  Timeout timeout;
  InitializerStatus status;
  bool billingSupported = false, isInitialized = false;
  engine::ScopedToken supported_, notSupported_;
};

class PlayStoreEventListener final : public IStoreEventListener {
 public:
  PlayStoreEventListener(IGoogleIABWrapper& billing, const IProducts& products);

 private:
  engine::ScopedToken bought_;
};

// Makes so many attempts in its whole life; a new start of the game brings new ones.
class PlayStoreConsumable final : public IConsumable {
 public:
  PlayStoreConsumable(StorePurchase purchase, IGoogleIABWrapper& billing)
      : purchase(std::move(purchase)), billing(billing) {}
  std::string Id() const override { return purchase.PurchaseToken; }
  Step Consume(EnumeratorResult<IResult> result) override;

 private:
  const StorePurchase purchase;
  IGoogleIABWrapper& billing;
  std::int32_t iterations = 3;
  bool isProcessing = false;
};

class PlayStoreRequestFactory final : public IStoreRequestFactory {
 public:
  PlayStoreRequestFactory(IGoogleIABWrapper& billing, ConsumableQueue& queue,
                          ConsumableQueueProcessor& processor,
                          IUnhandledPurchasesNotifier& unhandledPurchases,
                          ConsumeOnPurchaseCompleted& consumeOnCompletion)
      : billing(billing),
        queue(queue),
        processor(processor),
        unhandledPurchases(unhandledPurchases),
        consumeOnCompletion(consumeOnCompletion) {}
  std::shared_ptr<IStoreProductsRequest> CreateProductsRequest() override;
  std::shared_ptr<IStorePurchaseRequest> CreatePurchaseRequest() override;

 private:
  IGoogleIABWrapper& billing;
  ConsumableQueue& queue;
  ConsumableQueueProcessor& processor;
  IUnhandledPurchasesNotifier& unhandledPurchases;
  ConsumeOnPurchaseCompleted& consumeOnCompletion;
};

}  // namespace QuellarModules::InAppPurchase
