#pragma once

#include <any>
#include <map>

#include "engine/core/Event.h"
#include "engine/render/Camera.h"
#include "foundation/fibers/Fiber.h"

// Every screen, pop-up and overlay of the game is a view, and every view on screen is on a view stack.
namespace QuellarModules::ViewFramework {

using engine::Camera;
using engine::Ref;

class IView {
 public:
  virtual Object* gameObject() const = 0;  // all that is needed of a view is found from it

 protected:
  ~IView() = default;
};
// Stays above ordinary views.
class IOverlayView : public virtual IView {
 protected:
  ~IOverlayView() = default;
};
class IViewWithResult : public virtual IView {
 public:
  virtual void Close(std::any result) = 0;
  virtual const std::any& ClosingResult() const = 0;

 protected:
  ~IViewWithResult() = default;
};

class IViewCamera {
 public:
  virtual ~IViewCamera() = default;
  virtual engine::Camera* Camera() const = 0;
  virtual void Destroy() = 0;
};

// What belongs to one view on a stack: its camera, its input, its appearance.
class IViewLayer {
 public:
  virtual ~IViewLayer() = default;
  virtual IViewCamera* Camera() const = 0;  // may be none
  virtual IView* View() const = 0;
  virtual bool InputEnabled() const = 0;
  virtual void SetInputEnabled(bool enabled) = 0;
  virtual bool BlocksInput() const = 0;
  virtual void SetSortingOrder(std::int32_t sortingOrder) = 0;
  virtual Step AnimateIn() = 0;
  virtual Step AnimateOut() = 0;
  virtual void Destroy() = 0;
};
using ViewLayers = std::vector<IViewLayer*>;  // bottom first

class IViewLayerCreator {
 public:
  virtual std::unique_ptr<IViewLayer> TryCreateFromSupportedView(
      IView* view) = 0;  // none when it does not know such views

 protected:
  ~IViewLayerCreator() = default;
};
class IViewLayerFactory {
 public:
  virtual ~IViewLayerFactory() = default;
  virtual void RegisterCreator(IViewLayerCreator* creator) = 0;
  virtual std::unique_ptr<IViewLayer> CreateLayerFromView(IView* view) = 0;
};
class IViewLayerSorter {
 public:
  virtual ~IViewLayerSorter() = default;
  virtual void Sort(const ViewLayers& layers) = 0;
};

class IViewStack;
class IViewPresentationEvents {
 public:
  engine::Event<IView*> ViewWillShow, ViewDidShow, ViewWillHide, ViewDidHide;

 protected:
  ~IViewPresentationEvents() = default;
};
class IViewStackEvents : public IViewPresentationEvents {
 public:
  virtual ~IViewStackEvents() = default;
  engine::Event<IViewStack&> StackChanged;
};
class ViewStackEvents final : public IViewStackEvents {};

class IViewLayerQuery {
 public:
  virtual IView* TopView() const = 0;

 protected:
  ~IViewLayerQuery() = default;
};
// Steps: everything up to an animation happens in their first advance. A view whose object is destroyed
// leaves its stack by itself.
class IViewStack : public IViewLayerQuery {
 public:
  virtual ~IViewStack() = default;
  virtual Step PushView(IView* view, bool animate) = 0;
  virtual Step PopView(IView* view, bool animate) = 0;
  virtual Step InsertViewAtBottom(IView* view, bool animate) = 0;
  virtual std::vector<IView*> Views() const = 0;  // bottom first
  virtual std::vector<IView*> ViewsFromTop() const = 0;
  virtual IViewLayer* TryGetLayerFromView(const IView* view) const = 0;
  virtual std::int32_t Count() const = 0;
  virtual IViewLayer* GetLayerAt(std::int32_t index) const = 0;
  virtual void MoveViewToTop(IView* view) = 0;
};

class ViewStack final : public IViewStack {
 public:
  ViewStack(IViewLayerFactory& viewLayerFactory, IViewLayerSorter& viewLayerSorter, IViewStackEvents& events)
      : factory_(viewLayerFactory), sorter_(viewLayerSorter), events_(events) {}
  ~ViewStack() override;
  Step PushView(IView* view, bool animate) override;
  Step PopView(IView* view, bool animate) override;
  Step InsertViewAtBottom(IView* view, bool animate) override;
  std::vector<IView*> Views() const override;
  std::vector<IView*> ViewsFromTop() const override;
  IViewLayer* TryGetLayerFromView(const IView* view) const override;
  IView* TopView() const override { return entries_.empty() ? nullptr : entries_.back()->view; }
  std::int32_t Count() const override { return static_cast<std::int32_t>(entries_.size()); }
  IViewLayer* GetLayerAt(std::int32_t index) const override {
    return entries_.at(static_cast<std::size_t>(index))->layer.get();
  }
  void MoveViewToTop(IView* view) override;

 private:
  // One view on the stack. Steps that wait for its animation hold it too: listeners, the end of its object
  // and that of the stack may take it off meanwhile.
  struct Entry {
    IView* view;
    const std::type_info& type;
    std::unique_ptr<IViewLayer> layer;
    engine::ScopedToken objectEnded;
    bool onStack = true, hiding = false;
  };
  using Entries = std::vector<std::shared_ptr<Entry>>;

  Entries::const_iterator Find(const IView* view) const;
  std::shared_ptr<Entry> Add(IView* view, bool atBottom);
  void Remove(const std::shared_ptr<Entry>& entry);
  void Sort();
  std::string_view TypeName(const IView* view) const;

  IViewLayerFactory& factory_;
  IViewLayerSorter& sorter_;
  IViewStackEvents& events_;
  Entries entries_;                                     // bottom first
  std::map<const IView*, const std::type_info*> left_;  // may be destroyed by now: only their names are asked
};

class ViewLayerFactory final : public IViewLayerFactory {
 public:
  void RegisterCreator(IViewLayerCreator* creator) override { creators_.push_back(creator); }
  std::unique_ptr<IViewLayer> CreateLayerFromView(IView* view) override;

 private:
  std::vector<IViewLayerCreator*> creators_;
};

class IViewStackFactory {
 public:
  virtual ~IViewStackFactory() = default;
  virtual std::unique_ptr<IViewStack> Create() = 0;
};
class ViewStackFactory final : public IViewStackFactory {
 public:
  ViewStackFactory(IViewLayerFactory& factory, IViewLayerSorter& sorter, IViewStackEvents& events)
      : factory_(factory), sorter_(sorter), events_(events) {}
  std::unique_ptr<IViewStack> Create() override {
    return std::make_unique<ViewStack>(factory_, sorter_, events_);
  }

 private:
  IViewLayerFactory& factory_;
  IViewLayerSorter& sorter_;
  IViewStackEvents& events_;
};

// Exchanges one view for another.
class IViewSwitcher {
 public:
  virtual ~IViewSwitcher() = default;
  virtual Step Switch(IView* view) = 0;
};
class ViewSwitcher final : public IViewSwitcher {
 public:
  explicit ViewSwitcher(IViewStack& viewStack) : viewStack_(viewStack) {}
  Step Switch(IView* view) override;

 private:
  IViewStack& viewStack_;
  IView* currentView_ = nullptr;
  Ref<Object> currentObject_;
};

}  // namespace QuellarModules::ViewFramework
