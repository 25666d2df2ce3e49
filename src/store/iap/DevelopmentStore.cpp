/*
 * Answers store requests from the configured products alone, with no device behind them. Each step
 * sets its result before it first yields or returns, so a waiting caller has the answer after one
 * step.
 */
#include "store/iap/DevelopmentStore.h"

#include <fmt/format.h>

#include "engine/storage/Codecs.h"
#include "store/iap/IAPLogger.h"

namespace QuellarModules::InAppPurchase::DevelopmentStore {

Step DevelopmentStoreInitializer::WaitForStoreInitialization(float, EnumeratorResult<IResult> result) {
  result.set({true, ""});
  co_yield nullptr;
}

Step DevelopmentProductsRequest::Execute(std::vector<std::string>,
                                         EnumeratorResult<IRequestProductsResult> result) {
  // The expected identifiers are not read: the answer lists every product of the configuration,
  // whichever were asked for.
  IRequestProductsResult answer{{true, ""}, {}};
  for (const InAppProductPtr& product : products_.GetConfigDefinedProducts())
    answer.StoreProductsReceived.push_back({product->Identifier(), product->Title(), product->Description(),
                                            fmt::format("{}", product->QuellarInfo.Price), "",
                                            product->QuellarInfo.CurrencyCode, product->FormattedPrice()});
  result.set(std::move(answer));
  co_yield nullptr;
}

Step DevelopmentPurchaseRequest::Execute(IPurchaseSession, EnumeratorResult<IPurchaseResult> result) {
  const std::string id = engine::codecs::randomGuid();
  IAPLogger::Log([&] { return "[Editor Purchase Request] with id: " + id; });
  // The status is what SetReturnPurchaseStatus last set, or Succeeded if it was never called.
  result.set({status_, "", id});
  co_return;
}

void DevelopmentStoreEventListener::TriggerPurchaseSucceededEvent(const InAppProduct& product) {
  // The second field, where the Play Store puts the developer payload, is a fresh guid here.
  PurchaseSucceededEvent({product.Identifier(), engine::codecs::randomGuid(),
                          std::make_shared<DevelopmentStoreTransactionData>(), PurchaseStatus::Succeeded});
}

}  // namespace QuellarModules::InAppPurchase::DevelopmentStore
