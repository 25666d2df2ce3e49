/*
 * Connects canvas views with cameras, animations and input. A view takes input only while two
 * switches are on: the shared one in IInputController and the one of its CanvasViewLayer. A layer
 * owns its camera but borrows the view, the animation and the input controller, which have to
 * outlive it.
 */
#pragma once

#include "engine/canvas/Canvas.h"
#include "ui/views/ViewCameras.h"

// Views whose root carries a canvas: all of the game's.
namespace QuellarModules::CanvasViews {

using namespace QuellarModules::ViewFramework;

class IInputController {
 public:
  virtual ~IInputController() = default;
  virtual bool InputEnabled() const = 0;
  virtual void SetInputEnabled(bool enabled) = 0;
  engine::Event<> InputEnabledChanged;  // after every setting
};
// Turns the input of all views off and on at once.
class InputController final : public IInputController {
 public:
  bool InputEnabled() const override { return inputEnabled_; }
  void SetInputEnabled(bool enabled) override {
    // Stored before the event is raised, because the event carries no value and listeners read
    // InputEnabled back. Setting the same value again raises it too.
    inputEnabled_ = enabled;
    InputEnabledChanged();
  }

 private:
  bool inputEnabled_ = true;
};

// Plays the appearance and disappearance of a view.
class ICanvasViewAnimation {
 public:
  virtual ~ICanvasViewAnimation() = default;
  virtual Step AnimateIn(IView* view) = 0;
  virtual Step AnimateOut(IView* view) = 0;
};

class CanvasViewCamera final : public IViewCamera {
 public:
  CanvasViewCamera(float orthographicSize, float viewDistance, Place* parent);
  // Null once Destroy has run.
  engine::Camera* Camera() const override { return camera_.get(); }
  void Destroy() override;

 private:
  Ref<engine::Camera> camera_;
};

class CanvasViewLayer final : public IViewLayer {
 public:
  CanvasViewLayer(std::unique_ptr<IViewCamera> camera, IView* view, ICanvasViewAnimation* animation,
                  IInputController& inputController);
  IViewCamera* Camera() const override { return camera_.get(); }
  IView* View() const override { return view_; }
  bool InputEnabled() const override { return inputEnabled_; }
  void SetInputEnabled(bool enabled) override {
    inputEnabled_ = enabled;
    UpdateInput();
  }
  // Settled when the layer is made, by a DisableViewBlocking on the view's root; adding one later
  // changes nothing.
  bool BlocksInput() const override { return !disableViewBlocking_; }
  // The order is ignored by these layers.
  void SetSortingOrder(std::int32_t) override {}
  Step AnimateIn() override;
  Step AnimateOut() override;
  void Destroy() override;

 private:
  void UpdateInput();
  std::unique_ptr<IViewCamera> camera_;
  IView* view_;
  // Must stay declared before disableViewBlocking_, whose initializer reads it; members are
  // initialized in the order of their declaration.
  Ref<Object> root_;
  // May be null; AnimateIn and AnimateOut then end without playing anything.
  ICanvasViewAnimation* animation_;
  IInputController& inputController_;
  bool disableViewBlocking_, inputEnabled_ = true;
  engine::ScopedToken inputChanged_;
};

class CanvasViewLayerCreator final : public IViewLayerCreator {
 public:
  CanvasViewLayerCreator(float orthographicSize, float viewDistance, Place* parentTransform,
                         ICanvasViewAnimation* animation, IInputController& input)
      : orthographicSize_(orthographicSize),
        viewDistance_(viewDistance),
        parent_(parentTransform),
        animation_(animation),
        input_(input) {}
  std::unique_ptr<IViewLayer> TryCreateFromSupportedView(IView* view) override;

 private:
  float orthographicSize_, viewDistance_;
  Place* parent_;
  // One animation and one input controller serve all layers made here, while each layer gets a
  // camera of its own.
  ICanvasViewAnimation* animation_;
  IInputController& input_;
};

// The one object that takes the player's input for the interface.
void MakeEventSystem();

}  // namespace QuellarModules::CanvasViews
