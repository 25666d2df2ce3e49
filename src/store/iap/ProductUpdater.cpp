/*
 * Asks the store to describe the configured products and lets callers wait for the answer within a
 * time limit. The update holds inProgress_ while it runs, and the waiting steps poll that flag. A
 * configuration change refreshes the products first, then starts a request through the store and
 * repeats it after a failure.
 */
#include "store/iap/ProductUpdater.h"

#include "foundation/fibers/FiberCtrl.h"
#include "store/iap/IAPLogger.h"
#include "store/iap/Store.h"

namespace QuellarModules::InAppPurchase {

void Timeout::CountDownSeconds(float seconds) {
  milliseconds_ = std::int32_t(seconds * 1000);
  started_ = clock_.UtcNow();
  running_ = true;
}
bool Timeout::TimedOut() const {
  // Ticks are 100 ns, so 10,000 make a millisecond. After CountDownSeconds(2), 20,009,999 ticks
  // give 2000 and still wait; 20,010,000 give 2001 and time out.
  const std::int64_t elapsed = (clock_.UtcNow().ticks - started_.ticks) / 10'000;
  return !running_ || elapsed > milliseconds_ || elapsed < 0;
}

Step ProductUpdater::UpdateProducts(EnumeratorResult<IResult> result) {
  if (inProgress_) {
    IAPLogger::Log([] {
      return "[ProductUpdater::UpdateProducts] Is already in progress of updating products => Break.";
    });
    result.set({false, "Is already in progress of updating products."});
    co_return;
  }
  inProgress_ = true;
  // Clears the flag however the step ends; left set, it would refuse each later update. It comes
  // after the refusal above, so a refused call can't clear the flag of the running one.
  co_yield Fiber::OnExit{[this] { inProgress_ = false; }};
  std::vector<std::string> expected;
  for (const InAppProductPtr& product : products_.GetConfigDefinedProducts())
    expected.push_back(product->Identifier());
  EnumeratorResult<IRequestProductsResult> answer;
  std::shared_ptr<IStoreProductsRequest> request = requests_.CreateProductsRequest();
  co_yield request->Execute(std::move(expected), answer);
  if (answer.value().Succeeded) products_.UpdateFromStoreInfo(answer.value().StoreProductsReceived);
  result.set(answer.value().Succeeded ? IResult{true, ""} : IResult{false, answer.value().Error});
}

Step ProductUpdater::WaitForRunningUpdate(float maxWaitTime) {
  // A copy keeps this deadline apart from the one that EnsureStoreProductsIsReceived sets in
  // timeout_.
  Timeout waiting = timeout_;
  waiting.CountDownSeconds(maxWaitTime);
  while (inProgress_ && !waiting.TimedOut()) co_yield nullptr;
}

Step ProductUpdater::EnsureStoreProductsIsReceived(float maxWaitTime, EnumeratorResult<IResult> result) {
  if (!products_.HasStoreReadyProducts() && !inProgress_) {
    FiberCtrl::Pool().Run(UpdateProducts({}), true);
    timeout_.CountDownSeconds(maxWaitTime);
    while (inProgress_ && !timeout_.TimedOut()) co_yield nullptr;
  }
  // The products decide, not the request's own result: an answer that matched no configured
  // product counts as a failure too.
  if (products_.HasStoreReadyProducts())
    result.set({true, ""});
  else
    result.set({false, "Timed out. Failed to request product data from In App Purchase provider."});
}

ConfigProductUpdater::ConfigProductUpdater(IConfigurationManager& configuration, IStore& store,
                                           IProducts& products, Timeout timeout)
    : store_(store), timeout_(timeout) {
  updated_ = configuration.ConfigurationUpdated.add([this, &configuration, &products] {
    products.UpdateFromConfig(*configuration.GetConfig<IAPConfig>());
    if (fiber_->IsTerminated()) fiber_->Start(Update());
  });
}

Step ConfigProductUpdater::Update() {
  // Three tries in all, with two seconds after each failed one.
  for (std::int32_t i = 0; i < RETRIES; ++i) {
    EnumeratorResult<IResult> result;
    co_yield store_.UpdateStoreProducts(result);
    if (result.value().Succeeded) co_return;
    timeout_.CountDownSeconds(SECONDS_BETWEEN_TRIES);
    while (!timeout_.TimedOut()) co_yield nullptr;
  }
}

}  // namespace QuellarModules::InAppPurchase
