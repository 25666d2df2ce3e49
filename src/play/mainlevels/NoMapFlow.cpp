/*
 * Plays the game without a map: the main view is pushed, a level flow is run again and again until
 * the provider has no current level, and then the celebration view is pushed. Both views use the
 * same base controller, which creates its view when it gets the screen, and pops and destroys it
 * when it loses the screen.
 */
#include "play/mainlevels/NoMapFlow.h"

#include "foundation/assets/AssetModel.h"
#include "foundation/composition/Producer.h"

namespace Dunmere::NoMap {

using MainScreen::MainView;

BUILDER(NoMapSystem)

namespace NoMapViewAssets {
MainView* CreateMainView() {
  return AssetModels::Create<MainView>("MainScreen/NoMapMainView");
}
MainView* CreateCelebrationView() {
  return AssetModels::Create<MainView>("MainScreen/NoMapCelebrationView");
}
}  // namespace NoMapViewAssets

namespace {

// One view for as long as it has the screen.
class ViewController : public Controllers::IPresentationController, public IFullScreenOwner {
 public:
  ViewController(IViewStack& viewStack, MainView* (*create)()) : viewStack_(viewStack), create_(create) {}
  void OnPushed() override {}
  Step OnPopped() override { co_return; }
  Step ScreenAcquired() override {
    mainView_ = create_();
    co_yield viewStack_.PushView(mainView_.get(), true);
    // The layer is looked up after the push; if there is none, the camera settings are left alone.
    if (auto* layer = viewStack_.TryGetLayerFromView(mainView_.get()))
      layer->Camera()->Camera()->clear = engine::Camera::Clear::Color;
  }
  Step ScreenLost() override {
    // Without a view there is nothing to take off the stack.
    if (!mainView_) co_return;
    co_yield viewStack_.PopView(mainView_.get(), true);
    // The view may have gone while it was being popped, so the reference is tested again.
    if (mainView_) engine::destroy(mainView_->object());
  }

 private:
  IViewStack& viewStack_;
  MainView* (*create_)();
  engine::Ref<MainView> mainView_;
};
class NoMapMainViewController final : public ViewController, public INoMapMainViewController {
 public:
  explicit NoMapMainViewController(IViewStack& viewStack)
      : ViewController(viewStack, NoMapViewAssets::CreateMainView) {}
};
class NoMapCelebrationViewController final : public ViewController {
 public:
  explicit NoMapCelebrationViewController(IViewStack& viewStack)
      : ViewController(viewStack, NoMapViewAssets::CreateCelebrationView) {}
};

}  // namespace

Step NoMapFlow::Run() {
  co_yield presentationControllerStack_.Push(std::make_shared<NoMapMainViewController>(viewStack_));
  // One flow object serves for all the levels; Run is called on it anew for each.
  const std::shared_ptr<IFiberRunnable> levels = mainLevelFlowFactory_.Create();
  do {
    co_yield levels->Run();
    // Gives up a step between two runs, so that a run which ends at once does not keep the loop
    // spinning.
    co_yield nullptr;
  } while (mainLevelProvider_.TryGetCurrentLevel());
  co_yield presentationControllerStack_.Push(std::make_shared<NoMapCelebrationViewController>(viewStack_));
}

}  // namespace Dunmere::NoMap
