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
  ViewController(IViewStack& viewStack, MainView* (*create)()) : viewStack(viewStack), create_(create) {}
  void OnPushed() override {}
  Step OnPopped() override { co_return; }
  Step ScreenAcquired() override {
    mainView = create_();
    co_yield viewStack.PushView(mainView.get(), true);
    if (auto* layer = viewStack.TryGetLayerFromView(mainView.get()))
      layer->Camera()->Camera()->clear = engine::Camera::Clear::Color;
  }
  Step ScreenLost() override {
    if (!mainView) co_return;
    co_yield viewStack.PopView(mainView.get(), true);
    if (mainView) engine::destroy(mainView->object());
  }

 private:
  IViewStack& viewStack;
  MainView* (*create_)();
  engine::Ref<MainView> mainView;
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
  co_yield presentationControllerStack.Push(std::make_shared<NoMapMainViewController>(viewStack));
  const std::shared_ptr<IFiberRunnable> levels = mainLevelFlowFactory.Create();
  do {
    co_yield levels->Run();
    co_yield nullptr;
  } while (mainLevelProvider.TryGetCurrentLevel());
  co_yield presentationControllerStack.Push(std::make_shared<NoMapCelebrationViewController>(viewStack));
}

}  // namespace Dunmere::NoMap
