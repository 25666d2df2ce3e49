/*
 * Keeps the text of price widgets in step with their purchases: the controller listens to the
 * change event of each widget it is given, asks the formatter for the text and writes it back.
 */
#include "meta/economy/shop/PurchasePriceWidget.h"

#include "foundation/composition/Producer.h"
#include "foundation/lifecycle/LifecycleBroadcasting.h"
#include "meta/economy/shop/Purchasing.h"

TYPE(PurchasePriceWidget, engine::attributes::needs<LifecycleBroadcaster>())

namespace Dunmere::Purchasing {

class PurchasePriceWidgetController final : public ComponentLifecycleHandler<IPurchasePriceWidget> {
 public:
  explicit PurchasePriceWidgetController(IPurchasePriceFormatter& formatter)
      : ComponentLifecycleHandler(InitializationTiming::Creation), purchasePriceFormatter_(formatter) {}
  void InitializeComponent(IPurchasePriceWidget* widget) override {
    widget->Changed.add([this, widget] { Refresh(*widget); });
    // A purchase set before the subscription raised its event unheard, so the first text is
    // written here.
    Refresh(*widget);
  }

 private:
  void Refresh(IPurchasePriceWidget& widget) {
    auto purchase = widget.GetPurchase();
    // The formatter takes a reference, so without a purchase it is not asked and the text becomes
    // empty.
    widget.SetFormattedPrice(purchase ? purchasePriceFormatter_.GetFormattedPrice(*purchase) : "");
  }
  IPurchasePriceFormatter& purchasePriceFormatter_;
};

struct PurchasingSystem {
  explicit PurchasingSystem(IPurchasePriceFormatter* formatter) : controller(*formatter) {}
  PurchasePriceWidgetController controller;
};
SERVICE(PurchasingSystem, IPurchasePriceFormatter)

}  // namespace Dunmere::Purchasing
