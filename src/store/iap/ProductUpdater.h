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
  explicit Timeout(const IQuellarDateTime& clock) : clock_(clock) {}
  void CountDownSeconds(float seconds);
  bool TimedOut() const;  // also before the first start, and once the clock was set back

 private:
  const IQuellarDateTime& clock_;
  std::int32_t milliseconds_ = 0;
  engine::DateTime started_;
  bool running_ = false;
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
      : requests_(requests), products_(products), timeout_(timeout) {}
  Step UpdateProducts(EnumeratorResult<IResult> result) override;
  Step WaitForRunningUpdate(float maxWaitTime) override;
  Step EnsureStoreProductsIsReceived(float maxWaitTime, EnumeratorResult<IResult> result) override;

 private:
  IStoreRequestFactory& requests_;
  IProducts& products_;
  Timeout timeout_;
  bool inProgress_ = false;
};

// A new configuration may sell other products: asks the store for them, and again when it fails.
class ConfigProductUpdater final {
 public:
  static constexpr std::int32_t RETRIES = 3;
  static constexpr float SECONDS_BETWEEN_TRIES = 2;
  ConfigProductUpdater(IConfigurationManager& configuration, IStore& store, IProducts& products,
                       Timeout timeout);
  ~ConfigProductUpdater() { Fiber::TerminateIfAble(fiber_); }

 private:
  Step Update();

  IStore& store_;
  Timeout timeout_;
  std::shared_ptr<Fiber> fiber_ = Fiber::Create(FiberBucket::Update);
  engine::ScopedToken updated_;
};

}  // namespace QuellarModules::InAppPurchase
