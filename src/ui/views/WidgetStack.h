/*
 * Gives each ViewStackWidget component a view stack of its own, for as long as the component
 * lives. The controller asks the factory for a stack when a widget is initialised, keeps it in a
 * map by widget, and drops it at teardown. Callers get at the stack through TryGetViewStack and
 * don't own it.
 */
#pragma once

#include <map>

#include "ui/views/CanvasViews.h"

// View stacks inside a view: smaller views come and go in an area of it, like pages.
namespace QuellarModules::CanvasViews {

class IWidgetStackFactory {
 public:
  virtual ~IWidgetStackFactory() = default;
  virtual std::unique_ptr<IViewStack> CreateFromRectTransform(RectPlace* parent) = 0;
};
class WidgetStackFactory final : public IWidgetStackFactory {
 public:
  WidgetStackFactory(IViewStack& globalViewStack, ICanvasViewAnimation& canvasViewAnimation)
      : stack_(globalViewStack), animation_(canvasViewAnimation) {}
  std::unique_ptr<IViewStack> CreateFromRectTransform(RectPlace* parent) override;

 private:
  // Held by reference, here and in the stacks created, so both must outlive the factory and its
  // stacks.
  IViewStack& stack_;
  ICanvasViewAnimation& animation_;
};

class ViewStackWidget final : public Component {
 public:
  void fields(engine::Fields& f) override { f("viewLocation", ViewLocation); }
  Ref<RectPlace> ViewLocation;
};
class IViewStackWidgetController {
 public:
  virtual ~IViewStackWidgetController() = default;
  virtual bool TryGetViewStack(const ViewStackWidget* widget, IViewStack*& viewStack) const = 0;
};
class ViewStackWidgetController final : public ComponentLifecycleHandler<ViewStackWidget>,
                                        public IViewStackWidgetController {
 public:
  explicit ViewStackWidgetController(IWidgetStackFactory& factory)
      : ComponentLifecycleHandler(InitializationTiming::Creation), factory_(factory) {}
  void InitializeComponent(ViewStackWidget* widget) override {
    // The factory runs before the map is searched. If it throws, nothing is stored; if the widget
    // is already known, its first stack stays and the new one is discarded.
    stacks_.try_emplace(widget, factory_.CreateFromRectTransform(widget->ViewLocation.get()));
  }
  // Destroys the stack, so pointers handed out by TryGetViewStack end here.
  void TeardownComponent(ViewStackWidget* widget) override { stacks_.erase(widget); }
  bool TryGetViewStack(const ViewStackWidget* widget, IViewStack*& viewStack) const override {
    auto found = stacks_.find(widget);
    // Written in both cases: an unknown widget leaves null in the caller's pointer, not its old
    // value.
    viewStack = found == stacks_.end() ? nullptr : found->second.get();
    return viewStack;
  }

 private:
  IWidgetStackFactory& factory_;
  std::map<const ViewStackWidget*, std::unique_ptr<IViewStack>> stacks_;
};

}  // namespace QuellarModules::CanvasViews
