/*
 * Declares the purchase flow, the view it shows, and the factory that passes the store and the
 * view presentation on to each new flow.
 */
#pragma once

#include "store/iap/Store.h"
#include "ui/views/ViewPresentation.h"

// A purchase with a view before it that asks the player to wait.
namespace QuellarModules::InAppPurchase {

class IProgressView : public virtual ViewFramework::IView {
 public:
  virtual void Initialize(const std::string& text) = 0;
};

class IPurchaseFlow {
 public:
  virtual ~IPurchaseFlow() = default;
  // The flow object has to live until this step ends, because the step works on its members;
  // whoever runs it should hold the shared_ptr that long.
  virtual Step DoPurchase(InAppProductPtr product, EnumeratorResult<IPurchaseResult> result) = 0;
};
class IPurchaseFlowFactory {
 public:
  virtual ~IPurchaseFlowFactory() = default;
  virtual std::shared_ptr<IPurchaseFlow> CreatePurchaseFlow() = 0;
};

class PurchaseFlowFactory final : public IPurchaseFlowFactory {
 public:
  PurchaseFlowFactory(IStore& store, ViewFramework::IViewPresentation& viewPresentation)
      : store_(store), viewPresentation_(viewPresentation) {}
  std::shared_ptr<IPurchaseFlow> CreatePurchaseFlow() override;

 private:
  IStore& store_;
  ViewFramework::IViewPresentation& viewPresentation_;
};

}  // namespace QuellarModules::InAppPurchase
