/*
 * Adapts the device's billing client to the store interfaces of the purchase module. The
 * initializer, the consumables and the factory keep references to the client and own none of what
 * they refer to, so it must outlive them. The purchase token is the id both of a transaction and
 * of its consumable, so the two can be matched.
 */
#pragma once

#include "store/iap/ConsumableQueue.h"
#include "store/iap/DeferredPurchases.h"
#include "store/iap/GoogleIABWrapper.h"
#include "store/iap/ProductUpdater.h"

// The game's one app store.
namespace QuellarModules::InAppPurchase {

class PlayStoreTransactionData final : public ITransactionData {
 public:
  // Holds its own copy, because the events hand out purchases by reference.
  explicit PlayStoreTransactionData(StorePurchase purchase) : purchase_(std::move(purchase)) {}
  std::string Id() const override { return purchase_.PurchaseToken; }
  std::string Receipt() const override { return purchase_.OriginalJson; }
  std::string Signature() const override { return purchase_.Signature; }
  std::optional<std::string> OrderId() const override;  // a test purchase has a new one each time
  std::string Info() const override { return purchase_.ToString(); }

 private:
  StorePurchase purchase_;
};

// Opens the connection, once.
class PlayStoreInitializer final : public IStoreInitializer {
 public:
  PlayStoreInitializer(std::string publicKey, IGoogleIABWrapper& billing, Timeout timeout);
  void Initialize();
  // Ends both subscriptions, so a later answer changes nothing; the flags and the status stay as
  // they are.
  void Destroy() {
    supported_.remove();
    notSupported_.remove();
  }
  bool IsInitialized() const { return isInitialized_; }
  // Differs from IsInitialized after a refusal: that one is then true and this one false.
  bool IsPurchasesEnabled() const { return billingSupported_; }
  const IInitializerStatus& Status() const { return status_; }
  Step WaitForStoreInitialization(float maxWaitTime, EnumeratorResult<IResult> result) override;

 private:
  const std::string publicKey_;
  IGoogleIABWrapper& billing_;
  Timeout timeout_;
  InitializerStatus status_;
  bool billingSupported_ = false, isInitialized_ = false;
  // Declared last and so destroyed first: the handlers are gone before the fields that they write.
  engine::ScopedToken supported_, notSupported_;
};

class PlayStoreEventListener final : public IStoreEventListener {
 public:
  PlayStoreEventListener(IGoogleIABWrapper& billing, const IProducts& products);

 private:
  // Ends the subscription with the listener, whose address the handler holds.
  engine::ScopedToken bought_;
};

// Makes so many attempts in its whole life; a new start of the game brings new ones.
class PlayStoreConsumable final : public IConsumable {
 public:
  PlayStoreConsumable(StorePurchase purchase, IGoogleIABWrapper& billing)
      : purchase_(std::move(purchase)), billing_(billing) {}
  std::string Id() const override { return purchase_.PurchaseToken; }
  Step Consume(EnumeratorResult<IResult> result) override;

 private:
  const StorePurchase purchase_;
  IGoogleIABWrapper& billing_;
  // Lowered by successful, failed and unanswered attempts alike, and never raised again.
  std::int32_t iterations_ = 3;
  // Keeps a second Consume from running beside the first on the same item.
  bool isProcessing_ = false;
};

class PlayStoreRequestFactory final : public IStoreRequestFactory {
 public:
  PlayStoreRequestFactory(IGoogleIABWrapper& billing, ConsumableQueue& queue,
                          ConsumableQueueProcessor& processor,
                          IUnhandledPurchasesNotifier& unhandledPurchases,
                          ConsumeOnPurchaseCompleted& consumeOnCompletion)
      : billing_(billing),
        queue_(queue),
        processor_(processor),
        unhandledPurchases_(unhandledPurchases),
        consumeOnCompletion_(consumeOnCompletion) {}
  // Each call makes a new request with its own answer fields, while the client and the queue are
  // shared.
  std::shared_ptr<IStoreProductsRequest> CreateProductsRequest() override;
  std::shared_ptr<IStorePurchaseRequest> CreatePurchaseRequest() override;

 private:
  IGoogleIABWrapper& billing_;
  ConsumableQueue& queue_;
  ConsumableQueueProcessor& processor_;
  IUnhandledPurchasesNotifier& unhandledPurchases_;
  ConsumeOnPurchaseCompleted& consumeOnCompletion_;
};

}  // namespace QuellarModules::InAppPurchase
