/*
 * Declares the parts that show a lesson step over a view and decide when it ends. Content is a
 * component on an object, and small interfaces mark the components that are found by type around
 * it: some end the step, others are filled with data, set up on the view or torn down. The
 * controller runs a step with a loader made for its view, while the view query gives it and the
 * conditions their access to the view stack and input. The component interfaces have protected
 * destructors, so their objects can't be deleted through them.
 */
#pragma once

#include "boardview/pieces/ExtensibleVisual.h"
#include "foundation/fibers/Fiber.h"
#include "ui/tutorials/TutorialRegistries.h"
#include "ui/views/CanvasViews.h"

// One step of a lesson on a screen: what is shown over the view, and what ends it.
namespace QuellarModules::ViewTutorials {

using CanvasViews::IInputController;
using ViewFramework::IViewStack;
using ViewFramework::IViewStackEvents;

// The screens as lessons see them.
class ITutorialViewQuery {
 public:
  virtual ~ITutorialViewQuery() = default;
  virtual engine::Event<IView*>& ViewChanged() = 0;  // a view has come; it may be on top already
  virtual IView* TopView() const = 0;                // null for none
  virtual Step WaitForStepViewToShowOnTop(std::string viewName, EnumeratorResult<IView*> viewResult) = 0;
  virtual bool IsViewNameOnTop(const std::string& viewName) const = 0;  // does its name begin so?
  virtual Step WaitForAnyInput(bool ignoreInput) = 0;                   // no view hears of that press
};
class TutorialViewQuery final : public ITutorialViewQuery {
 public:
  // Keeps references only, so the stack, its events and the input controller must outlive the
  // query.
  TutorialViewQuery(IViewStack& viewStack, IViewStackEvents& viewStackEvents,
                    IInputController& inputController)
      : viewStack_(viewStack), viewStackEvents_(viewStackEvents), inputController_(inputController) {}
  engine::Event<IView*>& ViewChanged() override { return viewStackEvents_.ViewWillShow; }
  IView* TopView() const override { return viewStack_.TopView(); }
  Step WaitForStepViewToShowOnTop(std::string viewName, EnumeratorResult<IView*> viewResult) override;
  bool IsViewNameOnTop(const std::string& viewName) const override;
  Step WaitForAnyInput(bool ignoreInput) override;

 private:
  IViewStack& viewStack_;
  IViewStackEvents& viewStackEvents_;
  IInputController& inputController_;
};

// --- what stands on a step's content --------------------------------------------------------------------

class ITutorialCompleteStep {
 public:
  virtual Step WaitForCompleteStepCondition(ITutorialViewQuery& tutorialViewQuery) = 0;

 protected:
  ~ITutorialCompleteStep() = default;
};
class ITutorialSetupElement {
 public:
  virtual void SetupElement(IView& stepView) = 0;

 protected:
  ~ITutorialSetupElement() = default;
};
class ITutorialTeardownElement {
 public:
  virtual void Teardown() = 0;

 protected:
  ~ITutorialTeardownElement() = default;
};
class ITutorialDataProviderElement {
 public:
  virtual const std::string& GetID() const = 0;  // of the provider that fills it

 protected:
  ~ITutorialDataProviderElement() = default;
};
class ITutorialElementViewPath {
 public:
  virtual const TutorialViewElementPath& ViewElementPath() const = 0;

 protected:
  ~ITutorialElementViewPath() = default;
};

class ITutorialStepContent {
 public:
  virtual engine::Object* gameObject() const = 0;
  template <class T>
  std::vector<T*> GetTutorialElements() const {
    // Searched anew on each call, so a teardown reaches the elements present at that time, not a
    // list kept from setup.
    return gameObject()->getAllBelow<T>(true);
  }
  virtual Step WaitForStepCompletion(ITutorialViewQuery& tutorialViewQuery) = 0;
  virtual void Destroy() = 0;

 protected:
  ~ITutorialStepContent() = default;
};

// Any ends the step at the first finished condition, All once the number finished equals the
// number gathered.
enum class RequiredCompletedConditions : std::int32_t { Any = 0, All = 1 };
ENUM(RequiredCompletedConditions, Any, All)

class TutorialStepContent final : public engine::Component, public ITutorialStepContent {
 public:
  void fields(Fields& f) override { f("conditionType", conditionType); }
  // Gathers the conditions from the component's own object once; one added later is not waited
  // for.
  void created() override { tutorialCompleteSteps_ = object()->getAll<ITutorialCompleteStep>(); }
  engine::Object* gameObject() const override { return object(); }
  Step WaitForStepCompletion(ITutorialViewQuery& tutorialViewQuery) override;
  // Destroys the whole object and this component with it, so pointers to the content must not be
  // used afterwards.
  void Destroy() override { engine::destroy(object()); }

  RequiredCompletedConditions conditionType = RequiredCompletedConditions::Any;

 private:
  Step WaitFor(ITutorialCompleteStep* condition, ITutorialViewQuery* tutorialViewQuery);
  std::vector<ITutorialCompleteStep*> tutorialCompleteSteps_;
  // Raised by WaitFor and compared with the required count in WaitForStepCompletion. Nothing sets
  // it back, so a content object serves one run.
  std::size_t stepConditionsFinished_ = 0;
};

class TutorialCompleteStepOnAnyPress final : public engine::Component, public ITutorialCompleteStep {
 public:
  void fields(Fields& f) override { f("shouldIgnoreInput", shouldIgnoreInput); }
  Step WaitForCompleteStepCondition(ITutorialViewQuery& tutorialViewQuery) override {
    // Returns the query's own fiber; the watch for the press and the hold on input live there.
    return tutorialViewQuery.WaitForAnyInput(shouldIgnoreInput);
  }
  bool shouldIgnoreInput = true;
};

// Beside a time-out: another time than the authored one.
class ITutorialTimeoutExtension {
 public:
  virtual float GetWaitTime() const = 0;

 protected:
  ~ITutorialTimeoutExtension() = default;
};
class TutorialCompleteStepOnTimeout final
    : public DunmereGameBoard::ExtensibleVisual<ITutorialTimeoutExtension>,
      public ITutorialCompleteStep {
 public:
  using IExtension = ITutorialTimeoutExtension;
  void fields(Fields& f) override { f("waitTime", waitTime); }
  Step WaitForCompleteStepCondition(ITutorialViewQuery&) override {
    // Chosen once, as the wait begins: with waitTime 5 and an extension that answers 8 the wait is
    // 8 seconds, and with no extension it is 5.
    return Wait(Extension() ? Extension()->GetWaitTime() : waitTime);
  }
  float waitTime = 0;  // seconds

 private:
  // Static and given a plain float, so the waiting fiber needs no pointer to the component.
  static Step Wait(float seconds) { co_yield Fiber::Wait(seconds); }
};

// --- how a step is run ----------------------------------------------------------------------------------

// Puts a step's content over its view and takes it away. One that goes with its content still shown leaves
// the view as it was.
class ITutorialStepContentLoader {
 public:
  virtual ~ITutorialStepContentLoader() = default;
  // The result is a plain pointer that the caller doesn't own; it goes back to the same loader
  // through UnloadTutorialStepContent.
  virtual ITutorialStepContent* LoadTutorialStepContent(const std::string& tutorialStepContentName,
                                                        bool hasDarkOverlay) = 0;
  virtual Step UnloadTutorialStepContent(ITutorialStepContent* tutorialStepContent) = 0;
};
class ITutorialStepContentLoaderFactory {
 public:
  virtual ~ITutorialStepContentLoaderFactory() = default;
  // The caller owns the loader. The controller keeps it in its coroutine, so it goes when the step
  // ends or is cut off.
  virtual std::unique_ptr<ITutorialStepContentLoader> CreateTutorialStepContentLoader(IView& view) = 0;
};

class ITutorialStepContentController {
 public:
  virtual ~ITutorialStepContentController() = default;
  virtual Step Run(const ITutorialStep& step) = 0;
};
class TutorialStepContentController final : public ITutorialStepContentController {
 public:
  TutorialStepContentController(ITutorialViewQuery& query, ITutorialStepContentLoaderFactory& loaders,
                                ITutorialDataProviderRegistry& dataProviders)
      : tutorialViewQuery_(query),
        tutorialStepContentLoaderFactory_(loaders),
        tutorialDataProviderRegistry_(dataProviders) {}
  // The caller must keep step alive until the fiber ends, since only a pointer to it is carried
  // into the coroutine.
  Step Run(const ITutorialStep& step) override { return Run(&step); }

 private:
  Step Run(const ITutorialStep* step);
  ITutorialViewQuery& tutorialViewQuery_;
  ITutorialStepContentLoaderFactory& tutorialStepContentLoaderFactory_;
  ITutorialDataProviderRegistry& tutorialDataProviderRegistry_;
};

}  // namespace QuellarModules::ViewTutorials
