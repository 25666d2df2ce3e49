#include "engine/canvas/Text.h"
#include "store/iap/PurchaseFlow.h"

namespace Dunmere::InAppPurchase {

// Stands before the game while the store is asked.
class ProgressView final : public engine::Component, public QuellarModules::InAppPurchase::IProgressView {
 public:
  void fields(Fields& f) override { f("label", label); }
  engine::Object* gameObject() const override { return object(); }
  void Initialize(const std::string& text) override { label->setText(text); }

  engine::Ref<engine::Text> label;
};
TYPE(ProgressView)

}  // namespace Dunmere::InAppPurchase
