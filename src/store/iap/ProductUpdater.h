#pragma once

#include "foundation/configuration/Configuration.h"
#include "foundation/fibers/Fiber.h"
#include "foundation/runtime/Platform.h"
#include "store/iap/StoreSpecifics.h"

// Keeps the products in step with the store and the configuration.
namespace QuellarModules::InAppPurchase {

class IStore;

namespace Utils {

// Each user has its own.
class Timeout {
 public:
  explicit Timeout(const IQuellarDateTime& clock) : clock(clock) {}
  void CountDownSeconds(float seconds);
  bool TimedOut() const;  // also before the first start, and once the clock was set back

 private:
  const IQuellarDateTime& clock;
  std::int32_t milliseconds = 0;
  engine::DateTime started;
  bool running = false;
};
using ITimeout = Timeout;

}  // namespace Utils
using Utils::Timeout;

class IProductUpdater {
 public:
  virtual ~IProductUpdater() = default;
  virtual Step UpdateProducts(EnumeratorResult<IResult> result) = 0;  // refused while another one runs
  virtual Step WaitForRunningUpdate(float maxWaitTime) = 0;
  virtual Step EnsureStoreProductsIsReceived(float maxWaitTime, EnumeratorResult<IResult> result) = 0;
};

// Asks the store for the configured products, once at a time.
class ProductUpdater final : public IProductUpdater {
 public:
  ProductUpdater(IStoreRequestFactory& requests, IProducts& products, Timeout timeout)
      : requests(requests), products(products), timeout(timeout) {}
  Step UpdateProducts(EnumeratorResult<IResult> result) override;
  Step WaitForRunningUpdate(float maxWaitTime) override;
  Step EnsureStoreProductsIsReceived(float maxWaitTime, EnumeratorResult<IResult> result) override;

 private:
  IStoreRequestFactory& requests;
  IProducts& products;
  Timeout timeout;
  bool InProgress = false;
};

// A new configuration may sell other products: asks the store for them, and again when it fails.
class ConfigProductUpdater final {
 public:
  static constexpr std::int32_t RETRIES = 3;
  static constexpr float SECONDS_BETWEEN_TRIES = 2;
  ConfigProductUpdater(IConfigurationManager& configuration, IStore& store, IProducts& products,
                       Timeout timeout);
  ~ConfigProductUpdater() { Fiber::TerminateIfAble(fiber); }

 private:
  Step Update();

  IStore& store;
  Timeout timeout;
  std::shared_ptr<Fiber> fiber = Fiber::Create(FiberBucket::Update);
  engine::ScopedToken updated_;
};

}  // namespace QuellarModules::InAppPurchase
