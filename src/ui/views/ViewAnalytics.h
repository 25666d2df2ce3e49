/*
 * Reports each new top view of one stack, from construction on; the stack and the analytics are
 * borrowed and must outlive it.
 */
#pragma once

#include "diagnostics/analytics/Analytics.h"
#include "ui/views/ViewStack.h"

namespace QuellarModules::ViewFramework {

struct ViewLayerShownEvent {
  QuellarAnalytics::RequiredParam<std::string> ViewName;
  void fields(Fields& f) { f("ViewName", ViewName); }
};

// Tells which view is on top, once for each change.
class ViewAnalytics final {
 public:
  ViewAnalytics(const IViewStack& viewStack, IViewStackEvents& viewStackEvents, IAnalytics& analytics);

 private:
  void OnStackChanged();
  const IViewStack& viewStack_;
  IAnalytics& analytics_;
  // Only compared, never followed, so the view may be gone by now.
  const IView* lastShownView_ = nullptr;
  engine::ScopedToken changed_;
};

}  // namespace QuellarModules::ViewFramework
