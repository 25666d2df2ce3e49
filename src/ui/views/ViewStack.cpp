/*
 * Keeps the views of a stack in order and tells listeners what happens to them. Pushing and
 * inserting go through Add, which makes the layer, watches the object, sorts and raises
 * StackChanged; popping and the end of an object meet in Remove. Listeners may take a view off
 * during an event, so the steps hold their entry and test onStack before going on. ViewSwitcher
 * uses a stack to replace one view with another.
 */
#include "ui/views/ViewStack.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/core/Environment.h"
#include "engine/core/Errors.h"
#include "engine/scene/Scene.h"
#include "engine/types/TypeName.h"

namespace QuellarModules::ViewFramework {

namespace {

// On the root of every view that was on a stack: tells when the object ends.
class ViewObjectWatch final : public Component {
 public:
  // The end of one that was never active.
  ~ViewObjectWatch() override {
    // Reports false because the view can no longer be read. If destroyed() came first, the entry
    // has already left its stack and nothing more happens.
    engine::Scene::guarded(nullptr, [this] { Ended(false); });
  }
  void destroyed() override { Ended(true); }
  engine::Event<bool> Ended;  // whether the view can still be looked at
};

}  // namespace

ViewStack::~ViewStack() {
  for (const auto& entry : entries_) {
    // Steps still waiting for an animation hold their entries; this mark keeps them from using the
    // stack's members afterwards.
    entry->onStack = false;
    entry->objectEnded.remove();
  }
}

ViewStack::Entries::const_iterator ViewStack::Find(const IView* view) const {
  return std::ranges::find(entries_, view, &Entry::view);
}

std::string_view ViewStack::TypeName(const IView* view) const {
  // Asked first, because typeid on a view that has left could read a destroyed object.
  if (auto known = left_.find(view); known != left_.end()) return engine::shortTypeName(*known->second);
  return view ? engine::shortTypeName(typeid(*view)) : "none";
}

std::shared_ptr<ViewStack::Entry> ViewStack::Add(IView* view, bool atBottom) {
  if (Find(view) != entries_.end())
    throw engine::ArgumentError(
        fmt::format("View '{}' has already been added to view stack", engine::shortTypeName(typeid(*view))));
  // Throws when no creator knows the view, while the list is still unchanged.
  auto added = std::make_shared<Entry>(view, typeid(*view), factory_.CreateLayerFromView(view));
  Object* root = view->gameObject();
  auto* watch = root->get<ViewObjectWatch>();
  if (!watch) watch = root->add<ViewObjectWatch>();
  // Holds the entry weakly: the entry owns this token, and a shared pointer would let it keep
  // itself alive.
  added->objectEnded = watch->Ended.add([this, entry = std::weak_ptr(added)](bool readable) {
    auto ended = entry.lock();
    if (!ended || !ended->onStack) return;
    // A pop in progress has set hiding already, so ViewWillHide is not raised twice. Its listeners
    // may remove the entry, hence the second test of onStack.
    if (readable && !std::exchange(ended->hiding, true)) events_.ViewWillHide(ended->view);
    if (readable && ended->onStack) events_.ViewDidHide(ended->view);
    Remove(ended);
  });
  // A new view can get the address of a destroyed one and must not be reported under the old type.
  left_.erase(view);
  entries_.insert(atBottom ? entries_.begin() : entries_.end(), added);
  Sort();
  events_.StackChanged(*this);
  return added;
}

void ViewStack::Remove(const std::shared_ptr<Entry>& entry) {
  // Lets only the first caller through, as a pop and the end of the object can both arrive here.
  if (!std::exchange(entry->onStack, false)) return;
  entry->objectEnded.remove();
  left_[entry->view] = &entry->type;
  // The argument has to be the caller's own pointer; a reference into entries_ would change during
  // the erasing.
  std::erase(entries_, entry);
  // Raised before the layer is destroyed, so CameraStackUpdater can drop its camera from the chain
  // first. The sort afterwards gives input back to views it had blocked.
  events_.StackChanged(*this);
  entry->layer->Destroy();
  Sort();
}

void ViewStack::Sort() {
  ViewLayers layers;
  for (const auto& entry : entries_) layers.push_back(entry->layer.get());
  sorter_.Sort(layers);
}

Step ViewStack::PushView(IView* view, bool animate) {
  // Taken before Add, which changes what is on top.
  const std::shared_ptr<Entry> before = entries_.empty() ? nullptr : entries_.back();
  const std::shared_ptr<Entry> added = Add(view, false);
  if (added->onStack) events_.ViewWillShow(view);
  // An overlay on top stays there: pushing B onto [A, Overlay] gives [A, Overlay, B] and then [A,
  // B, Overlay].
  if (added->onStack && before && before->onStack && !dynamic_cast<IOverlayView*>(view) &&
      dynamic_cast<IOverlayView*>(before->view))
    MoveViewToTop(before->view);
  if (added->onStack && animate) co_yield added->layer->AnimateIn();
  if (added->onStack) events_.ViewDidShow(view);
}

Step ViewStack::InsertViewAtBottom(IView* view, bool animate) {
  const std::shared_ptr<Entry> added = Add(view, true);
  if (added->onStack) events_.ViewWillShow(view);
  if (added->onStack && animate) co_yield added->layer->AnimateIn();
}

Step ViewStack::PopView(IView* view, bool animate) {
  auto at = Find(view);
  if (at == entries_.end())
    throw engine::ArgumentError(
        fmt::format("View '{}' cannot be popped, as it doesn't exist in view stack", TypeName(view)));
  const std::shared_ptr<Entry> leaving = *at;
  if (!std::exchange(leaving->hiding, true)) events_.ViewWillHide(view);  // not again when it is hurried
  // If a second pop finishes during this animation, the first finds onStack false when it resumes
  // and does nothing more.
  if (leaving->onStack && animate) co_yield leaving->layer->AnimateOut();
  if (leaving->onStack) events_.ViewDidHide(view);
  if (leaving->onStack) Remove(leaving);
}

void ViewStack::MoveViewToTop(IView* view) {
  auto at = Find(view);
  if (at == entries_.end()) return;
  auto first = entries_.begin() + (at - entries_.begin());
  // Moving A in [A, B, C] gives [B, C, A]; the others keep their order.
  std::rotate(first, first + 1, entries_.end());
  Sort();
  events_.StackChanged(*this);
}

std::vector<IView*> ViewStack::Views() const {
  std::vector<IView*> views;
  for (const auto& entry : entries_) views.push_back(entry->view);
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
  return at == entries_.end() ? nullptr : (*at)->layer.get();
}

std::unique_ptr<IViewLayer> ViewLayerFactory::CreateLayerFromView(IView* view) {
  // Creators are asked in order of registration, and the first to return a layer wins.
  for (IViewLayerCreator* creator : creators_)
    if (auto layer = creator->TryCreateFromSupportedView(view)) return layer;
  throw engine::ArgumentError("Cannot create layer from view " + view->gameObject()->name() +
                              ". No creator supports that object hierarchy.");
}

// The old view is gone before the new one comes: its disappearance is run through at once.
Step ViewSwitcher::Switch(IView* view) {
  // Keeps the new view inactive until the old one is gone.
  if (view) view->gameObject()->setActive(false);
  // Empty when there was no view or its object is already destroyed; such a view has left the
  // stack by itself.
  if (currentObject_) {
    Fiber popping;
    popping.Start(viewStack_.PopView(currentView_, true));
    popping.StepUntilTerminated();
    engine::destroy(currentObject_.get());
  }
  currentView_ = view;
  currentObject_ = view ? view->gameObject() : nullptr;
  // Switching to null only removes the current view.
  if (!view) co_return;
  view->gameObject()->setActive(true);
  co_yield viewStack_.PushView(view, true);
}

}  // namespace QuellarModules::ViewFramework
