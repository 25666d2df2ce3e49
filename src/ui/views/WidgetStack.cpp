/*
 * Builds view stacks that live inside a view of an outer stack. The factory finds the view above a
 * rectangle and ties the new stack to both. Pushes and pops go to an ordinary ViewStack, which
 * gets its layers from the layer factory here and its placing from the sorter. Those layers own no
 * camera or input state but ask the outer view's layer for both, so the outer view must be on the
 * outer stack when a view is pushed.
 */
#include "ui/views/WidgetStack.h"

#include "engine/canvas/Canvas.h"
#include "engine/canvas/Pointer.h"
#include "engine/core/Errors.h"

namespace QuellarModules::CanvasViews {

TYPE(ViewStackWidget, engine::attributes::needs<LifecycleBroadcaster>())

namespace {

// Drawn by the outer view's camera, as long as that is on its stack.
class WidgetViewLayer final : public IViewLayer {
 public:
  WidgetViewLayer(const IViewStack& stack, const IView* outer, IView* view, ICanvasViewAnimation& animation)
      : stack_(stack), outer_(outer), view_(view), animation_(animation) {}
  IViewCamera* Camera() const override {
    // Looked up anew on each call, because the outer view can leave its stack while this layer is
    // still held. Then there is no camera, and input counts as off.
    const IViewLayer* outer = stack_.TryGetLayerFromView(outer_);
    return outer ? outer->Camera() : nullptr;
  }
  IView* View() const override { return view_; }
  bool InputEnabled() const override {
    const IViewLayer* outer = stack_.TryGetLayerFromView(outer_);
    return outer && outer->InputEnabled();
  }
  // Input follows the outer layer alone, so a value set here is dropped and InputEnabled() doesn't
  // change.
  void SetInputEnabled(bool) override {}
  bool BlocksInput() const override { return true; }
  void SetSortingOrder(std::int32_t) override {}
  Step AnimateIn() override { return animation_.AnimateIn(view_); }
  Step AnimateOut() override { return animation_.AnimateOut(view_); }
  void Destroy() override {}

 private:
  const IViewStack& stack_;
  const IView* outer_;
  IView* view_;
  ICanvasViewAnimation& animation_;
};

class WidgetLayerFactory final : public IViewLayerFactory {
 public:
  WidgetLayerFactory(IViewStack& stack, IView* parentView, ICanvasViewAnimation& animation)
      : stack_(stack), parent_(parentView), animation_(animation) {}
  void RegisterCreator(IViewLayerCreator*) override {
    throw engine::Error("A widget stack takes no creators");
  }
  std::unique_ptr<IViewLayer> CreateLayerFromView(IView* view) override {
    // Throws before a layer exists: without the outer view's layer the new one would have neither
    // camera nor input.
    if (!stack_.TryGetLayerFromView(parent_)) throw engine::Error("Cannot find outer view layer from view");
    return std::make_unique<WidgetViewLayer>(stack_, parent_, view, animation_);
  }

 private:
  IViewStack& stack_;
  IView* parent_;
  ICanvasViewAnimation& animation_;
};

// Makes each view a part of the outer view's canvas.
class WidgetLayerSorter final : public IViewLayerSorter {
 public:
  explicit WidgetLayerSorter(RectPlace* parent) : parent_(parent) {}
  void Sort(const ViewLayers& layers) override {
    // The reference is checked on each call, since the rectangle may be destroyed before the stack
    // is.
    if (!parent_) return;  // the outer view is going
    for (IViewLayer* layer : layers) {
      Object* root = layer->View()->gameObject();
      root->rect()->setParent(parent_.get());
      // Size, position and scale are set after the parent, as they are meant within the new
      // parent's space.
      root->rect()->setSize(parent_->size());
      root->rect()->setPosition({0, 0, 0});
      root->rect()->setScale(1);
      root->setLayer(parent_->object()->layer(), true);
      // A canvas left here would keep the view apart from the outer one. Sorting again is
      // harmless: each component is looked up first and skipped once it is gone.
      if (auto* raycaster = root->get<engine::PointerRaycaster>()) engine::destroy(raycaster);
      if (auto* scaler = root->get<engine::CanvasScaler>()) engine::destroy(scaler);
      if (auto* canvas = root->get<engine::Canvas>()) engine::destroy(canvas);
    }
  }

 private:
  Ref<RectPlace> parent_;
};

// An ordinary stack with everything it stands on.
class WidgetStack final : public IViewStack {
 public:
  // `global` is the stack that holds `outer`, not this one. The layers look for `outer` there.
  WidgetStack(IViewStack& global, IView* outer, RectPlace* parent, ICanvasViewAnimation& animation)
      : layers_(global, outer, animation), sorter_(parent) {}
  Step PushView(IView* view, bool animate) override { return stack_.PushView(view, animate); }
  Step PopView(IView* view, bool animate) override { return stack_.PopView(view, animate); }
  Step InsertViewAtBottom(IView* view, bool animate) override {
    return stack_.InsertViewAtBottom(view, animate);
  }
  std::vector<IView*> Views() const override { return stack_.Views(); }
  std::vector<IView*> ViewsFromTop() const override { return stack_.ViewsFromTop(); }
  IViewLayer* TryGetLayerFromView(const IView* view) const override {
    return stack_.TryGetLayerFromView(view);
  }
  IView* TopView() const override { return stack_.TopView(); }
  std::int32_t Count() const override { return stack_.Count(); }
  IViewLayer* GetLayerAt(std::int32_t index) const override { return stack_.GetLayerAt(index); }
  void MoveViewToTop(IView* view) override { stack_.MoveViewToTop(view); }

 private:
  WidgetLayerFactory layers_;
  WidgetLayerSorter sorter_;
  ViewStackEvents unheard_;
  // Must stay the last member. It is built from the three above, and being declared last it is
  // also destroyed before them.
  ViewStack stack_{layers_, sorter_, unheard_};
};

}  // namespace

std::unique_ptr<IViewStack> WidgetStackFactory::CreateFromRectTransform(RectPlace* parent) {
  IView* outer = parent ? parent->object()->getAbove<IView>() : nullptr;
  // A null rectangle and a rectangle with no view above it end in the same error.
  if (!outer) throw engine::Error("Cannot find outer view");
  return std::make_unique<WidgetStack>(stack_, outer, parent, animation_);
}

}  // namespace QuellarModules::CanvasViews
