#include "ui/views/ViewStack.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/core/Environment.h"
#include "engine/core/Errors.h"
#include "engine/types/TypeName.h"

namespace QuellarModules::ViewFramework {

ViewLayers::const_iterator ViewStack::Find(const IView* view) const {
  return std::find_if(layers_.begin(), layers_.end(), [view](const auto& l) { return l->View() == view; });
}

IViewLayer* ViewStack::Add(IView* view, bool atBottom) {
  if (Find(view) != layers_.end())
    throw engine::ArgumentError(
        fmt::format("View '{}' has already been added to view stack", engine::shortTypeName(typeid(*view))));
  auto layer = factory_.CreateLayerFromView(view);
  IViewLayer* added = layer.get();
  layers_.insert(atBottom ? layers_.begin() : layers_.end(), std::move(layer));
  Changed();
  return added;
}
void ViewStack::Changed() {
  sorter_.Sort(layers_);
  events_.StackChanged(*this);
}

Step ViewStack::PushView(IView* view, bool animate) {
  IView* before = TopView();
  IViewLayer* layer = Add(view, false);
  events_.ViewWillShow(view);
  if (before && !dynamic_cast<IOverlayView*>(view) && dynamic_cast<IOverlayView*>(before))
    MoveViewToTop(before);
  if (animate) co_yield layer->AnimateIn();
  events_.ViewDidShow(view);
}

Step ViewStack::InsertViewAtBottom(IView* view, bool animate) {
  IViewLayer* layer = Add(view, true);
  events_.ViewWillShow(view);
  if (animate) co_yield layer->AnimateIn();
}

Step ViewStack::PopView(IView* view, bool animate) {
  auto at = Find(view);
  if (at == layers_.end())
    throw engine::ArgumentError(fmt::format("View '{}' cannot be popped, as it doesn't exist in view stack",
                                            engine::shortTypeName(typeid(*view))));
  events_.ViewWillHide(view);
  if (animate) co_yield (*at)->AnimateOut();
  events_.ViewDidHide(view);
  at = Find(view);
  if (at == layers_.end()) co_return;  // popped twice at once
  auto layer = std::move(const_cast<std::unique_ptr<IViewLayer>&>(*at));
  layers_.erase(at);
  events_.StackChanged(*this);
  layer->Destroy();
  sorter_.Sort(layers_);
}

void ViewStack::MoveViewToTop(IView* view) {
  auto at = Find(view);
  if (at == layers_.end()) return;
  auto first = layers_.begin() + (at - layers_.begin());
  std::rotate(first, first + 1, layers_.end());
  Changed();
}

std::vector<IView*> ViewStack::Views() const {
  std::vector<IView*> views;
  for (const auto& layer : layers_) views.push_back(layer->View());
  return views;
}
std::vector<IView*> ViewStack::ViewsFromTop() const {
  std::vector<IView*> views = Views();
  std::reverse(views.begin(), views.end());
  return views;
}
IViewLayer* ViewStack::TryGetLayerFromView(const IView* view) const {
  if (!view) {
    engine::logError("TryGetLayerFromView null view");
    return nullptr;
  }
  auto at = Find(view);
  return at == layers_.end() ? nullptr : at->get();
}

std::unique_ptr<IViewLayer> ViewLayerFactory::CreateLayerFromView(IView* view) {
  for (IViewLayerCreator* creator : creators_)
    if (auto layer = creator->TryCreateFromSupportedView(view)) return layer;
  throw engine::ArgumentError("Cannot create layer from view " + view->gameObject()->name() +
                              ". No creator supports that object hierarchy.");
}

// The old view is gone before the new one comes: its disappearance is run through at once.
Step ViewSwitcher::Switch(IView* view) {
  if (view) view->gameObject()->setActive(false);
  if (currentView_) {
    Fiber popping;
    popping.Start(viewStack_.PopView(currentView_, true));
    popping.StepUntilTerminated();
    engine::destroy(currentView_->gameObject());
  }
  currentView_ = view;
  if (!view) co_return;
  view->gameObject()->setActive(true);
  co_yield viewStack_.PushView(view, true);
}

}  // namespace QuellarModules::ViewFramework
