/*
 * Puts a tutorial step on screen and takes it off again. Loading first switches off what reacts in
 * the view, then creates the overlay and the step's content, pushes the overlay onto the view
 * stack and hands one cutout surface to the elements that cut holes. The elements find their
 * targets in the step's view by path: one wakes buttons and waits for a click, one moves along,
 * one measures a hole. Unloading waits for the push, pops the overlay and restores the view.
 * Buttons have to be woken after loading, or the loader would switch them off again.
 */
#include "ui/tutorials/StepPresentation.h"

#include <algorithm>

#include "foundation/assets/AssetModel.h"
#include "foundation/composition/Producer.h"
#include "foundation/text/Texts.h"
#include "ui/screens/TabArea.h"

namespace Dunmere::ViewTutorials {

using engine::Button;
using engine::Graphic;
using engine::Place;
using engine::Vec3;

TYPE(TutorialOverlayView)
TYPE(TutorialElementButtonClick)
TYPE(TutorialElementFollower)
TYPE(TutorialElementHighlight)

void ViewInteractablesDisabler::DisableView(const IView& view) {
  // The lists start over with each call, so a second call before Restore would forget what the
  // first switched off.
  disabledButtons_.clear();
  disabledGraphics_.clear();
  for (auto* button : view.gameObject()->getAllBelow<Button>())
    if (button->enabled()) {
      // Only what was on is noted, here and for the graphics below, where exchange returns the old
      // value. Restore thus leaves off what was off before the lesson.
      button->setEnabled(false);
      disabledButtons_.push_back(button);
    }
  for (auto* graphic : view.gameObject()->getAllBelow<Graphic>())
    if (std::exchange(graphic->takesHits, false)) disabledGraphics_.push_back(graphic);
}
void ViewInteractablesDisabler::Restore() {
  for (const auto& button : disabledButtons_)
    if (button) button->setEnabled(true);
  for (const auto& graphic : disabledGraphics_)
    if (graphic) graphic->takesHits = true;
}

// --- coming and going -----------------------------------------------------------------------------------

ITutorialStepContent* TutorialStepContentLoader::LoadTutorialStepContent(const std::string& contentName,
                                                                         bool) {
  viewInteractablesDisabler_.DisableView(stepContentView_);
  overlayView_ = assetModel_.CreateTutorialOverlayView();
  auto* content = AssetModels::Create<ITutorialStepContent>(contentName);
  MainScreen::TabAreaController::AlignRect(*content->gameObject()->rect(), *overlayView_->object()->rect());
  viewStackPushFiber_->Start(viewStack_.PushView(overlayView_.get(), true));
  // The first step is taken by hand, so the push is under way before the layer is looked up in
  // this same call.
  viewStackPushFiber_->Step();
  if (auto* layer = viewStack_.TryGetLayerFromView(overlayView_.get())) {
    cutoutSurface_ = cutoutSurfaceFactory_.Create(*layer->Camera()->Camera());
    overlayView_->CutoutSurface().setTexture(cutoutSurface_->Texture());
  }
  for (auto* element : overlayView_->object()->getAllBelow<ITutorialElementCutout>())
    element->SetupSurface(cutoutSurface_);
  return content;
}

// Runs over several steps of its caller. The push has to end before the pop is asked for, and
// Leave comes last because it destroys the overlay that PopView is given.
Step TutorialStepContentLoader::UnloadTutorialStepContent(ITutorialStepContent*) {
  while (!viewStackPushFiber_->IsTerminated()) co_yield nullptr;
  if (overlayView_) co_yield viewStack_.PopView(overlayView_.get(), true);
  Leave();
}
TutorialStepContentLoader::~TutorialStepContentLoader() {
  // The push works on the overlay view, so it is stopped before Leave destroys that object.
  Fiber::TerminateIfAble(viewStackPushFiber_);
  Leave();
}
void TutorialStepContentLoader::Leave() {
  if (overlayView_) engine::destroy(overlayView_->object());  // which leaves the stack with that
  if (cutoutSurface_) cutoutSurface_->Destroy();
  // Unloading and the destructor both come through here; the emptied pointer keeps a second pass
  // from calling Destroy again.
  cutoutSurface_.reset();
  viewInteractablesDisabler_.Restore();
}

// --- elements -------------------------------------------------------------------------------------------

Place* ViewElement::Find(const TutorialViewElementPath& path) const {
  return root_ && !path.elementPath.empty() ? root_->place()->find(path.elementPath) : nullptr;
}

void TutorialElementButtonClick::SetupElement(IView& stepView) {
  ViewElement view;
  view.SetView(&stepView);
  // When the view has no such element, uiButtons_ stays empty, and the step waits for any input
  // instead of a click that nobody could make.
  if (!view.Find(triggerStepCompleteViewElementPath)) return;
  for (auto* button : stepView.gameObject()->getAllBelow<Button>()) {
    const std::string path = GameObjectExtensions::GetHierarchyPath(*button->object());
    // The path may stand anywhere in the button's own, so buttons below the named element count
    // too: "Panel/Buy" takes "Root/Panel/Buy/Icon" but not "Root/Panel/Sell".
    if (path.find(triggerStepCompleteViewElementPath.elementPath) == path.npos) continue;
    button->setEnabled(true);
    // The loader took hits from graphics separately from buttons, so enabling the button is not
    // enough: its own graphic and those below it need them back.
    if (button->graphic) button->graphic->takesHits = true;
    for (auto* graphic : button->object()->getAllBelow<Graphic>()) graphic->takesHits = true;
    uiButtons_.push_back(button->clicked.add([this] { MarkButtonAsClicked(); }));
  }
}
Step TutorialElementButtonClick::WaitForCompleteStepCondition(ITutorialViewQuery& query) {
  return uiButtons_.empty() ? query.WaitForAnyInput(true) : WaitForClick();
}
Step TutorialElementButtonClick::WaitForClick() {
  while (!buttonClicked_) co_yield nullptr;
}

void TutorialElementFollower::SetupElement(IView& stepView) {
  storedView_.SetView(&stepView);
  transformToFollow_ = storedView_.Find(followTutorialViewElementPath);
  Follow();
}
void TutorialElementFollower::Follow() {
  if (!storedView_.Root()) return;
  // Looked up again on each frame until it is found, so the target may be made after the step has
  // started.
  if (!transformToFollow_) transformToFollow_ = storedView_.Find(followTutorialViewElementPath);
  if (!transformToFollow_) return;
  const Vec3 to = transformToFollow_->worldPosition();
  const auto* canvas = object()->getAbove<engine::Canvas>();
  if (!canvas) return place()->setWorldPosition(to);
  const Vec3 inside = canvas->place()->pointFromWorld(to);
  // Under a canvas only x and y are taken over; the follower keeps its own depth.
  place()->setPosition({inside.x, inside.y, place()->position().z});
}

void TutorialElementHighlight::SetupSurface(const std::shared_ptr<ICutoutSurface>& surface) {
  cutoutSurface_ = surface;
  if (surface) surface->Cutouts.push_back(this);
}
void TutorialElementHighlight::late() {
  Place* element = cutoutSurface_.expired() ? nullptr : stepView_.Find(elementPathToHighlight);
  // Position and size keep their last values when the surface or the element is gone.
  if (!element) return;
  position_ = element->worldPosition() + Vec3{offset.x, offset.y, 0};
  const auto* rect = element->object()->rect();
  const engine::Vec2 half = rect ? rect->size() * sizeMultipliers * 0.5f : engine::Vec2();
  // Subtracting two corners in world space cancels the position and leaves the scaled extent, of
  // which half is kept. An unrotated 200 by 100 rect at a world scale of 0.01 has half (100, 50),
  // across (2, 1) and size_ (1, 0.5).
  const Vec3 across =
      element->pointToWorld({half.x, half.y, 0}) - element->pointToWorld({-half.x, -half.y, 0});
  size_ = across.xy() * 0.5f;
}
void TutorialElementHighlight::destroyed() {
  if (auto surface = cutoutSurface_.lock()) std::erase(surface->Cutouts, this);
}

// --- for the game ---------------------------------------------------------------------------------------

namespace {

class AssetModel final : public IAssetModel {
 public:
  TutorialOverlayView* CreateTutorialOverlayView() override {
    return AssetModels::Create<TutorialOverlayView>("ViewTutorials/TutorialOverlayView");
  }
};

class TutorialStepContentLoaderFactory final : public ITutorialStepContentLoaderFactory {
 public:
  TutorialStepContentLoaderFactory(IViewStack& viewStack, std::unique_ptr<IAssetModel> assetModel,
                                   ICutoutSurfaceFactory& cutoutSurfaceFactory)
      : viewStack_(viewStack),
        assetModel_(std::move(assetModel)),
        cutoutSurfaceFactory_(cutoutSurfaceFactory) {}
  std::unique_ptr<ITutorialStepContentLoader> CreateTutorialStepContentLoader(IView& view) override {
    return std::make_unique<TutorialStepContentLoader>(view, viewStack_, *assetModel_, cutoutSurfaceFactory_);
  }

 private:
  IViewStack& viewStack_;
  std::unique_ptr<IAssetModel> assetModel_;
  ICutoutSurfaceFactory& cutoutSurfaceFactory_;
};

}  // namespace

struct ViewTutorialsSystem {
  std::unique_ptr<ITutorialViewQuery> TutorialViewQuery;
  std::unique_ptr<ITutorialStepContentLoaderFactory> TutorialStepContentLoaderFactory;

  static ViewTutorialsSystem Build(IViewStack* viewStack, IViewStackEvents* viewStackEvents,
                                   IInputController* inputController, ICutoutSurfaceFactory* cutoutSurfaces) {
    // All four pointers are dereferenced here, so none may be null.
    return {std::make_unique<QuellarModules::ViewTutorials::TutorialViewQuery>(*viewStack, *viewStackEvents,
                                                                               *inputController),
            std::make_unique<ViewTutorials::TutorialStepContentLoaderFactory>(
                *viewStack, std::make_unique<AssetModel>(), *cutoutSurfaces)};
  }
};
BUILDER(ViewTutorialsSystem)

}  // namespace Dunmere::ViewTutorials
