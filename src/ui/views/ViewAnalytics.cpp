/*
 * Logs the name of the top view's object when the top of the watched stack changes. The events may
 * concern several stacks, so others are filtered out, and changes beneath the top send nothing.
 */
#include "ui/views/ViewAnalytics.h"

#include "diagnostics/analytics/EventDefinitions.h"
#include "engine/scene/Object.h"

namespace QuellarModules::ViewFramework {

TYPE(ViewLayerShownEvent, QuellarAnalytics::EventAttribute("viewLayerShown"),
     QuellarAnalytics::EventDescriptionAttribute{"This event is sent whenever a view layer is shown."})

ViewAnalytics::ViewAnalytics(const IViewStack& viewStack, IViewStackEvents& viewStackEvents,
                             IAnalytics& analytics)
    : viewStack_(viewStack), analytics_(analytics) {
  changed_ = viewStackEvents.StackChanged.add([this](IViewStack& stack) {
    if (&stack == &this->viewStack_) OnStackChanged();
  });
}

void ViewAnalytics::OnStackChanged() {
  const IView* top = viewStack_.TopView();
  if (top == lastShownView_) return;
  // Remembered even when null: after the stack was empty, the same view is logged again.
  lastShownView_ = top;
  if (const engine::Object* shown = top ? top->gameObject() : nullptr)
    analytics_.LogEvent(ViewLayerShownEvent{shown->name()});
}

}  // namespace QuellarModules::ViewFramework
