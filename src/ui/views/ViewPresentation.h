#pragma once

#include <deque>

#include "ui/views/ViewStack.h"

namespace QuellarModules::ViewFramework {

class IViewPresentation {
 public:
  virtual ~IViewPresentation() = default;
  virtual void ShowView(IView* view) = 0;
  virtual void CloseAndDestroyView(IView* view, bool animate) = 0;
  virtual Step WaitForAnimatingViews() = 0;
};

// Shows and closes views on its own: a newer request for a view cuts off the older one.
class ViewPresentation final : public IViewPresentation {
 public:
  explicit ViewPresentation(IViewStack& viewStack) : viewStack_(viewStack) {}
  ~ViewPresentation() override;
  void ShowView(IView* view) override;
  void CloseAndDestroyView(IView* view, bool animate) override;
  Step WaitForAnimatingViews() override;

 private:
  bool Run(IView* view, Step request);  // false: the older request was the view's end
  Step Request(IView* view, Step request);
  Step Close(IView* view, bool animate);
  IViewStack& viewStack_;
  std::vector<std::pair<IView*, std::shared_ptr<Fiber>>> animatingViews_;
};

// What happened to the last views, for diagnostics.
class ViewFrameworkDebug {
 public:
  static constexpr std::size_t maxViewEvents = 100;
  static void InjectDependencies(IViewStackEvents& events);
  static void AddViewEvent(const IView* view, std::string_view eventName);
  static void AddViewEvent(std::string data);
  static std::string GetViewEvents();  // newest first
  static void Reset() { viewEvents_.clear(); }

 private:
  static inline std::deque<std::string> viewEvents_;
};

}  // namespace QuellarModules::ViewFramework
