/*
 * Runs each showing or closing of a view as a fiber of its own, with at most one listed per view.
 * Run ends the older fiber before it starts the next, and exit handlers do the cleaning up whether
 * a request finishes or is cut off. The last part records view events in a static list for
 * diagnostics.
 */
#include "ui/views/ViewPresentation.h"

#include <algorithm>

#include "engine/core/App.h"
#include "engine/core/Errors.h"

namespace QuellarModules::ViewFramework {

ViewPresentation::~ViewPresentation() {
  // The list is emptied first, since the exit handlers of the ended fibers erase from it and would
  // disturb this loop.
  for (const auto& [view, fiber] : std::exchange(animatingViews_, {})) Fiber::TerminateIfAble(fiber);
}

bool ViewPresentation::Run(IView* view, Step request) {
  if (!view) throw engine::NullReferenceError("view is null");
  auto entry = std::ranges::find(animatingViews_, view, &std::pair<IView*, std::shared_ptr<Fiber>>::first);
  if (entry != animatingViews_.end()) {
    // Kept alive here while it is terminated, as its entry is already gone from the list.
    std::shared_ptr<Fiber> older = std::move(entry->second);
    animatingViews_.erase(entry);
    Fiber::TerminateIfAble(older);
    // If the older request was a close, its exit handler has just destroyed the object, and
    // nothing may be started for it.
    if (view->gameObject()->dying()) return false;
  }
  auto fiber = Fiber::Create(FiberBucket::Update);
  // Entered before the start, because Request looks up its own fiber in this list.
  animatingViews_.emplace_back(view, fiber);
  fiber->Start(Request(view, std::move(request)));
  return true;
}

// The entry goes with the request, also when that fails: nobody waits for it then.
Step ViewPresentation::Request(IView* view, Step request) {
  std::shared_ptr<Fiber> own;
  for (const auto& [known, fiber] : animatingViews_)
    if (known == view) own = fiber;
  // Compares the fiber and not the view, so a request that ends late cannot remove the entry of
  // its successor.
  co_yield Fiber::OnExit{[this, fiber = own.get()] {
    std::erase_if(animatingViews_, [fiber](const auto& entry) { return entry.second.get() == fiber; });
  }};
  // Otherwise the step would own the fiber that runs it, and neither would be freed.
  own.reset();
  co_yield std::move(request);
}

void ViewPresentation::ShowView(IView* view) {
  if (!Run(view, view ? viewStack_.PushView(view, true) : Step()))
    throw engine::ArgumentError("A view that is being closed cannot be shown");
}
void ViewPresentation::CloseAndDestroyView(IView* view, bool animate) {
  // The result can be ignored: a second close cuts off the animation of the first, whose handler
  // then removes and destroys the view.
  Run(view, view ? Close(view, animate) : Step());
}
// Cut off, the view leaves the stack at once: nothing on a stack may outlive its object.
Step ViewPresentation::Close(IView* view, bool animate) {
  // Set up before the pop, so it runs after a full animation too; then the view is off the stack
  // and only the object is left to destroy.
  co_yield Fiber::OnExit{[this, view, root = Ref<Object>(view->gameObject())] {
    if (!root) return;
    if (viewStack_.TryGetLayerFromView(view)) {
      Fiber leaving;
      leaving.Start(viewStack_.PopView(view, false));
      leaving.StepUntilTerminated();
    }
    engine::destroy(root.get());
  }};
  co_yield viewStack_.PopView(view, animate);
}
// Looks at the list anew on each advance, so requests that begin meanwhile are waited for as well.
Step ViewPresentation::WaitForAnimatingViews() {
  while (!animatingViews_.empty()) co_yield nullptr;
}

// --- diagnostics -----------------------------------------------------------------------------------------

void ViewFrameworkDebug::InjectDependencies(IViewStackEvents& events) {
  events.ViewDidHide.add([](IView* view) { AddViewEvent(view, "ViewDidHide"); });
  events.ViewDidShow.add([](IView* view) { AddViewEvent(view, "ViewDidShow"); });
  events.ViewWillHide.add([](IView* view) { AddViewEvent(view, "ViewWillHide"); });
  events.ViewWillShow.add([](IView* view) { AddViewEvent(view, "ViewWillShow"); });
}
void ViewFrameworkDebug::AddViewEvent(const IView* view, std::string_view eventName) {
  const Object* root = view ? view->gameObject() : nullptr;
  AddViewEvent(std::string(eventName) + ":" + (root ? root->name() : "null view object"));
}
void ViewFrameworkDebug::AddViewEvent(std::string data) {
  viewEvents_.push_back(std::move(data));
  // The 101st event pushes out the oldest.
  if (viewEvents_.size() > maxViewEvents) viewEvents_.pop_front();
}
std::string ViewFrameworkDebug::GetViewEvents() {
  std::string all;
  for (auto entry = viewEvents_.rbegin(); entry != viewEvents_.rend(); ++entry) all += *entry + "\n";
  return all;
}
namespace {
void forgetViewEvents() {
  ViewFrameworkDebug::Reset();
}
}  // namespace
LOAD_HOOK(Reset, 0, forgetViewEvents)

}  // namespace QuellarModules::ViewFramework
