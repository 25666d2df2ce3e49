#include "store/iap/ProductUpdater.h"

#include "foundation/fibers/FiberCtrl.h"
#include "store/iap/IAPLogger.h"
#include "store/iap/Store.h"

namespace QuellarModules::InAppPurchase {

void Timeout::CountDownSeconds(float seconds) {
  milliseconds = std::int32_t(seconds * 1000);
  started = clock.UtcNow();
  running = true;
}
bool Timeout::TimedOut() const {
  const std::int64_t elapsed = (clock.UtcNow().ticks - started.ticks) / 10'000;
  return !running || elapsed > milliseconds || elapsed < 0;
}

Step ProductUpdater::UpdateProducts(EnumeratorResult<IResult> result) {
  if (InProgress) {
    IAPLogger::Log([] {
      return "[ProductUpdater::UpdateProducts] Is already in progress of updating products => Break.";
    });
    result.set({false, "Is already in progress of updating products."});
    co_return;
  }
  InProgress = true;
  co_yield Fiber::OnExit{[this] { InProgress = false; }};
  std::vector<std::string> expected;
  for (const InAppProductPtr& product : products.GetConfigDefinedProducts())
    expected.push_back(product->Identifier());
  EnumeratorResult<IRequestProductsResult> answer;
  std::shared_ptr<IStoreProductsRequest> request = requests.CreateProductsRequest();
  co_yield request->Execute(std::move(expected), answer);
  if (answer.value().Succeeded) products.UpdateFromStoreInfo(answer.value().StoreProductsReceived);
  result.set(answer.value().Succeeded ? IResult{true, ""} : IResult{false, answer.value().Error});
}

Step ProductUpdater::WaitForRunningUpdate(float maxWaitTime) {
  Timeout waiting = timeout;
  waiting.CountDownSeconds(maxWaitTime);
  while (InProgress && !waiting.TimedOut()) co_yield nullptr;
}

Step ProductUpdater::EnsureStoreProductsIsReceived(float maxWaitTime, EnumeratorResult<IResult> result) {
  if (!products.HasStoreReadyProducts() && !InProgress) {
    FiberCtrl::Pool().Run(UpdateProducts({}), true);
    timeout.CountDownSeconds(maxWaitTime);
    while (InProgress && !timeout.TimedOut()) co_yield nullptr;
  }
  if (products.HasStoreReadyProducts())
    result.set({true, ""});
  else
    result.set({false, "Timed out. Failed to request product data from In App Purchase provider."});
}

ConfigProductUpdater::ConfigProductUpdater(IConfigurationManager& configuration, IStore& store,
                                           IProducts& products, Timeout timeout)
    : store(store), timeout(timeout) {
  updated_ = configuration.ConfigurationUpdated.add([this, &configuration, &products] {
    products.UpdateFromConfig(*configuration.GetConfig<IAPConfig>());
    if (fiber->IsTerminated()) fiber->Start(Update());
  });
}

Step ConfigProductUpdater::Update() {
  for (std::int32_t i = 0; i < RETRIES; ++i) {
    EnumeratorResult<IResult> result;
    co_yield store.UpdateStoreProducts(result);
    if (result.value().Succeeded) co_return;
    timeout.CountDownSeconds(SECONDS_BETWEEN_TRIES);
    while (!timeout.TimedOut()) co_yield nullptr;
  }
}

}  // namespace QuellarModules::InAppPurchase
