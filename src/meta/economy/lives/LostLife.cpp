/*
 * Shows the loss of a life on a widget: first the count before the loss, then, after a delay, the
 * new count with an animation and perhaps a sound. The system below notes when the inventory last
 * lost a life, and a widget created just after that is told to show it.
 */
#include "engine/animation/ClipPlayer.h"
#include "engine/canvas/Text.h"
#include "engine/core/Environment.h"
#include "foundation/composition/Producer.h"
#include "foundation/lifecycle/LifecycleBroadcasting.h"
#include "foundation/sound/SoundWhenShown.h"
#include "meta/economy/inventory/Inventory.h"

namespace Dunmere::Lives {

// The heart on a level's pop-up that shows what the attempt before it has cost. Else it is not to be seen.
class LostLifeWidget final : public engine::Component {
 public:
  void fields(Fields& f) override {
    f("pivot", pivot), f("label", label), f("animation", animation), f("sound", sound), f("delay", delay);
  }
  // Takes the count after the loss. With 3 left the label first reads 4, and frame later changes
  // it to 3.
  void Show(std::int32_t livesLeft) {
    livesLeft_ = livesLeft;
    label->setText(std::to_string(livesLeft + 1));
    pivot->setActive(true);
  }
  void frame() override {
    // The test for a negative count comes first, so the delay does not run before Show. With a
    // delay of 1 and frames of 0.5 seconds, the second frame gets past this line.
    if (livesLeft_ < 0 || (delay -= engine::environment().delta) > 0) return;
    // Puts -1 back while reading the count, so the change happens once per Show.
    label->setText(std::to_string(std::exchange(livesLeft_, -1)));
    animation->play();
    if (sound) DunmereGameBoard::SoundWhenShown::Appeared(*sound);
  }

  engine::Ref<engine::Object> pivot;
  engine::Ref<engine::Text> label;
  engine::Ref<engine::ClipPlayer> animation;
  engine::Asset<DunmereGameBoard::SoundEffectAsset> sound;
  float delay = 0;  // seconds until the life goes

 private:
  // Negative means nothing to show; 0 is a real count, after the last life is lost.
  std::int32_t livesLeft_ = -1;
};
TYPE(LostLifeWidget, engine::attributes::needs<LifecycleBroadcaster>())

class LostLifeSystem final : public ComponentLifecycleHandler<LostLifeWidget> {
 public:
  explicit LostLifeSystem(IInventoryService* inventory)
      : ComponentLifecycleHandler(InitializationTiming::Creation), inventory_(*inventory) {
    changed_ = inventory->InventoryChanged.add([this](const QuellarModules::Inventory::ItemChangeInfo& info) {
      // Gains are ignored, and only the time of the loss is kept; the count is read when a widget
      // appears.
      if (info.Item == InventoryItem::Life && info.ChangeByAmount < 0) lostAt_ = engine::environment().now;
    });
  }
  // The home screen has shown older losses.
  void InitializeComponent(LostLifeWidget* widget) override {
    // Only a loss less than half a second old is shown.
    if (engine::environment().now - lostAt_ < 0.5) widget->Show(inventory_.GetAmount(InventoryItem::Life));
  }

 private:
  IInventoryService& inventory_;
  // Before any loss, even a clock at 0 gives a difference of 1, which is over the limit.
  double lostAt_ = -1;
  engine::ScopedToken changed_;
};
SERVICE(LostLifeSystem, IInventoryService)

}  // namespace Dunmere::Lives
