/*
 * Puts a waiting view around a store purchase. The view opens first, stays for at least half a
 * second unless the step is cut off, and closes when the step ends, whatever the outcome.
 */
#include "store/iap/PurchaseFlow.h"

#include "foundation/assets/AssetModel.h"
#include "foundation/fibers/FiberHelper.h"
#include "ui/localization/L.h"
#include "ui/views/ShownView.h"

namespace QuellarModules::InAppPurchase {

namespace {

class PurchaseFlow final : public IPurchaseFlow {
 public:
  static constexpr float MIN_AMOUNT_OF_PROGRESS_VIEW_TIME = 0.5f;
  PurchaseFlow(IStore& store, ViewFramework::IViewPresentation& presentation)
      : store_(store), progressView_(presentation) {}

  Step DoPurchase(InAppProductPtr product, EnumeratorResult<IPurchaseResult> result) override {
    if (store_.IsSessionActive()) {
      result.set(Store::AnotherPurchaseInProgress());
      co_return;
    }
    // A purchase that is cut off takes its view along.
    co_yield Fiber::OnExit{[this] { progressView_.Close(true); }};
    auto* view = AssetModels::Create<IProgressView>("InAppPurchase/ProgressView");
    view->Initialize(L::Get("Please wait..."));
    progressView_.Show(view);
    co_yield FiberHelper::Wait(MIN_AMOUNT_OF_PROGRESS_VIEW_TIME);
    // Another purchase may have begun during the wait above; the store checks again and then
    // answers AnotherPurchaseInProgress. Waiting here keeps the view open until the result is in.
    co_yield store_.Purchase(product, result);
  }

 private:
  IStore& store_;
  ViewFramework::ShownView<IProgressView> progressView_;
};

}  // namespace

std::shared_ptr<IPurchaseFlow> PurchaseFlowFactory::CreatePurchaseFlow() {
  return std::make_shared<PurchaseFlow>(store_, viewPresentation_);
}

}  // namespace QuellarModules::InAppPurchase
