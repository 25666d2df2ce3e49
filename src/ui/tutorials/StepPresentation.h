/*
 * Declares the loader that lays a step over a view and the components that a step's content may
 * carry. The loader holds the cutout surface through a shared pointer, while a highlight holds it
 * weakly and enters itself in its list of cutouts. The components get the step's view in
 * SetupElement, look for their target by path and let go in Teardown. A target that is not found
 * is no error: the follower and the highlight stay idle, and the click element falls back to any
 * input.
 */
#pragma once

#include "engine/canvas/Button.h"
#include "ui/tutorials/CutoutSurfaces.h"
#include "ui/tutorials/TutorialStepContent.h"

// How the game shows a step: its content lies over the dimmed view, and only what it names can be pressed.
namespace Dunmere::ViewTutorials {

using namespace QuellarModules::ViewTutorials;
using engine::Object;
using engine::Ref;
using QuellarModules::CutoutSurfaces::ICutout;
using QuellarModules::CutoutSurfaces::ICutoutSurface;
using QuellarModules::CutoutSurfaces::ICutoutSurfaceFactory;

class TutorialOverlayView final : public engine::Component, public IView {
 public:
  void fields(Fields& f) override { f("cutoutSurface", cutoutSurface); }
  Object* gameObject() const override { return object(); }
  // Dereferenced without a test, so the field has to be set before the loader asks for it.
  engine::RawImage& CutoutSurface() const { return *cutoutSurface; }
  Ref<engine::RawImage> cutoutSurface;
};
class IAssetModel {
 public:
  virtual ~IAssetModel() = default;
  // The loader destroys the object of the view it gets here when the step ends.
  virtual TutorialOverlayView* CreateTutorialOverlayView() = 0;
};

// Nothing of a view reacts until it is restored.
class ViewInteractablesDisabler final {
 public:
  void DisableView(const IView& view);
  void Restore();

 private:
  std::vector<Ref<engine::Button>> disabledButtons_;
  std::vector<Ref<engine::Graphic>> disabledGraphics_;
};

class TutorialStepContentLoader final : public ITutorialStepContentLoader {
 public:
  TutorialStepContentLoader(IView& view, IViewStack& viewStack, IAssetModel& assetModel,
                            ICutoutSurfaceFactory& cutoutSurfaceFactory)
      : stepContentView_(view),
        viewStack_(viewStack),
        assetModel_(assetModel),
        cutoutSurfaceFactory_(cutoutSurfaceFactory) {}
  ~TutorialStepContentLoader() override;
  ITutorialStepContent* LoadTutorialStepContent(const std::string& tutorialStepContentName,
                                                bool hasDarkOverlay) override;
  Step UnloadTutorialStepContent(ITutorialStepContent* tutorialStepContent) override;

 private:
  void Leave();
  // These four are borrowed and have to outlive the loader. The factory that makes loaders owns
  // the asset model, so it has to stay as well.
  IView& stepContentView_;
  IViewStack& viewStack_;
  IAssetModel& assetModel_;
  ICutoutSurfaceFactory& cutoutSurfaceFactory_;
  ViewInteractablesDisabler viewInteractablesDisabler_;
  // Made with the loader and started by each load. Unloading and the destructor both look at it,
  // so it exists even when nothing was loaded.
  std::shared_ptr<Fiber> viewStackPushFiber_ = Fiber::Create();
  Ref<TutorialOverlayView> overlayView_;
  std::shared_ptr<ICutoutSurface> cutoutSurface_;
};

// --- what a content may carry ---------------------------------------------------------------------------

class ITutorialElementCutout {
 public:
  // May be called with an empty pointer, when the overlay got no layer in the stack.
  virtual void SetupSurface(const std::shared_ptr<ICutoutSurface>& cutoutSurface) = 0;

 protected:
  ~ITutorialElementCutout() = default;
};

// An element of the view under the lesson.
class ViewElement final {
 public:
  // Null lets go of the view; Root and Find then both return null.
  void SetView(const IView* view) { root_ = view ? view->gameObject() : nullptr; }
  Object* Root() const { return root_ ? root_.get() : nullptr; }
  engine::Place* Find(const TutorialViewElementPath& path) const;  // null for none

 private:
  Ref<Object> root_;
};

// These buttons stay alive, and pressing one ends the step. Without any, every press does.
class TutorialElementButtonClick final : public engine::Component,
                                         public ITutorialCompleteStep,
                                         public ITutorialSetupElement,
                                         public ITutorialTeardownElement,
                                         public ITutorialElementViewPath {
 public:
  void fields(Fields& f) override {
    f("triggerStepCompleteViewElementPath", triggerStepCompleteViewElementPath);
  }
  const TutorialViewElementPath& ViewElementPath() const override {
    return triggerStepCompleteViewElementPath;
  }
  void SetupElement(IView& stepView) override;
  Step WaitForCompleteStepCondition(ITutorialViewQuery& tutorialViewQuery) override;
  // An empty list also means that any input ends the step, so the wait has to be asked for before
  // this, not after.
  void Teardown() override { uiButtons_.clear(); }
  // Sets a flag only; the waiting step sees it when it is next resumed.
  void MarkButtonAsClicked() { buttonClicked_ = true; }

  TutorialViewElementPath triggerStepCompleteViewElementPath;

 private:
  Step WaitForClick();
  // A click is kept once made, so one that comes before the wait begins still ends the step.
  bool buttonClicked_ = false;
  std::vector<engine::ScopedToken> uiButtons_;  // one for each that it listens to
};

// Stays over an element, wherever that goes.
class TutorialElementFollower final : public engine::Component,
                                      public ITutorialSetupElement,
                                      public ITutorialElementViewPath,
                                      public ITutorialTeardownElement {
 public:
  void fields(Fields& f) override { f("followTutorialViewElementPath", followTutorialViewElementPath); }
  const TutorialViewElementPath& ViewElementPath() const override { return followTutorialViewElementPath; }
  void SetupElement(IView& stepView) override;
  // With the root gone Follow returns at its first line, though the target it found is still held.
  void Teardown() override { storedView_.SetView(nullptr); }
  void frame() override { Follow(); }

  TutorialViewElementPath followTutorialViewElementPath;

 private:
  void Follow();
  Ref<engine::Place> transformToFollow_;
  ViewElement storedView_;
};

// Cuts a hole around an element.
class TutorialElementHighlight final : public engine::Component,
                                       public ITutorialSetupElement,
                                       public ITutorialElementViewPath,
                                       public ITutorialElementCutout,
                                       public ITutorialTeardownElement,
                                       public ICutout {
 public:
  void fields(Fields& f) override {
    f("elementPathToHighlight", elementPathToHighlight), f("offset", offset);
    f("sizeMultipliers", sizeMultipliers), f("oval", oval);
  }
  const TutorialViewElementPath& ViewElementPath() const override { return elementPathToHighlight; }
  void SetupElement(IView& stepView) override { this->stepView_.SetView(&stepView); }
  void SetupSurface(const std::shared_ptr<ICutoutSurface>& surface) override;
  void Teardown() override { stepView_.SetView(nullptr); }
  void late() override;
  // Takes this highlight out of the surface's list, which holds bare pointers and would otherwise
  // keep one to a component that is gone.
  void destroyed() override;
  engine::Vec3 Position() const override { return position_; }
  // Half the width and height in world units, as late() last measured them.
  engine::Vec2 Size() const override { return size_; }
  bool Oval() const override { return oval; }

  TutorialViewElementPath elementPathToHighlight;
  // The offset is added in world units, while the multipliers scale the rect before it is turned
  // into world size: 1.5 makes a width of 200 into 300.
  engine::Vec2 offset, sizeMultipliers{1, 1};
  bool oval = false;

 private:
  // Weak, so a highlight does not keep the surface alive after the loader has dropped it.
  std::weak_ptr<ICutoutSurface> cutoutSurface_;
  ViewElement stepView_;
  engine::Vec3 position_;
  engine::Vec2 size_;
};

}  // namespace Dunmere::ViewTutorials
