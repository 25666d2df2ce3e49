/*
 * Runs one tutorial step from the arrival of its view to the removal of its content. The
 * controller waits for the view, loads the content over it, fills and sets up the elements found
 * there, and then waits on the content's own completion conditions, which turn to the view query
 * to learn of presses. The waits are coroutines that hand back control between turns, so a view
 * may vanish meanwhile; the controller holds references that notice this and checks them after the
 * long wait.
 */
#include "ui/tutorials/TutorialStepContent.h"

#include "engine/core/Errors.h"
#include "engine/input/Input.h"
#include "foundation/fibers/FiberHelper.h"

namespace QuellarModules::ViewTutorials {

TYPE(TutorialStepContent)
TYPE(TutorialCompleteStepOnAnyPress)
TYPE(TutorialCompleteStepOnTimeout)

// --- the screens ----------------------------------------------------------------------------------------

bool TutorialViewQuery::IsViewNameOnTop(const std::string& viewName) const {
  const IView* top = TopView();
  return top && top->gameObject()->name().starts_with(viewName);
}
Step TutorialViewQuery::WaitForStepViewToShowOnTop(std::string viewName, EnumeratorResult<IView*> result) {
  for (;; co_yield nullptr) {
    // Stored before the name test with no yield between, so on return the result holds the view
    // that matched.
    result.set(TopView());
    if (IsViewNameOnTop(viewName)) co_return;
  }
}

namespace {

// Keeps the input of all views off. Others use the same switch: what they turned off stays off after this,
// and what they turn on meanwhile waits for its end.
class InputHold final {
 public:
  explicit InputHold(IInputController& input) : input_(input) {
    changed_ = input.InputEnabledChanged.add([this] {
      // Take's own SetInputEnabled(false) can raise this event. Without switching_, a nested Take
      // would find input off, clear ours_, and the destructor would never turn input back on.
      if (!switching_) Take();
    });
    Take();
  }
  ~InputHold() {
    // Unsubscribing comes first, or turning input on here would make the listener take it again.
    changed_.remove();
    if (ours_) input_.SetInputEnabled(true);
  }
  InputHold(const InputHold&) = delete;

 private:
  void Take() {
    ours_ = input_.InputEnabled();
    if (!ours_) return;
    switching_ = true;
    input_.SetInputEnabled(false);
    switching_ = false;
  }
  IInputController& input_;
  bool ours_ = false, switching_ = false;
  engine::ScopedToken changed_;
};

}  // namespace

Step TutorialViewQuery::WaitForAnyInput(bool) {
  const InputHold hold(inputController_);
  while (!engine::input::anythingWentDown()) co_yield nullptr;
  co_yield nullptr;  // the press is still being told
}

// --- the content ----------------------------------------------------------------------------------------

Step TutorialStepContent::WaitFor(ITutorialCompleteStep* condition, ITutorialViewQuery* query) {
  co_yield condition->WaitForCompleteStepCondition(*query);
  ++stepConditionsFinished_;
}
Step TutorialStepContent::WaitForStepCompletion(ITutorialViewQuery& query) {
  const bool all = conditionType == RequiredCompletedConditions::All;
  // With three conditions All needs 3 and Any needs 1: the first WaitFor to finish makes the count
  // 1, 1 < 1 fails and the rest are dropped. All with no conditions needs 0, so nothing holds the
  // step.
  const std::size_t required = all ? tutorialCompleteSteps_.size() : 1;
  std::vector<Step> conditions;
  for (ITutorialCompleteStep* condition : tutorialCompleteSteps_)
    conditions.push_back(WaitFor(condition, &query));
  return FiberHelper::RunWhile(FiberHelper::RunParallel(std::move(conditions)),
                               [this, required] { return stepConditionsFinished_ < required; });
}

namespace {

// Elements let go of the view however their step ends.
class Attached final {
 public:
  explicit Attached(ITutorialStepContent& content) : content_(content), object_(content.gameObject()) {}
  ~Attached() { Teardown(); }
  Attached(const Attached&) = delete;
  void Teardown() {
    if (object_)
      for (auto* element : content_.GetTutorialElements<ITutorialTeardownElement>()) element->Teardown();
    // Clearing makes a second call do nothing, so the destructor may follow an explicit Teardown.
    object_.clear();
  }

 private:
  ITutorialStepContent& content_;
  engine::Ref<engine::Object> object_;
};

}  // namespace

Step TutorialStepContentController::Run(const ITutorialStep* step) {
  EnumeratorResult<IView*> view;
  co_yield tutorialViewQuery_.WaitForStepViewToShowOnTop(step->ViewName(), view);
  auto loader = tutorialStepContentLoaderFactory_.CreateTutorialStepContentLoader(*view.value());
  ITutorialStepContent* content =
      loader->LoadTutorialStepContent(step->TutorialStepContentName(), step->HasDarkOverlay());
  // Declared after loader, so on an exception the elements are torn down before the loader goes.
  Attached elements(*content);
  for (auto* element : content->GetTutorialElements<ITutorialDataProviderElement>()) {
    ITutorialDataProvider* provider = tutorialDataProviderRegistry_.GetDataProviderById(element->GetID());
    if (!provider) throw engine::Error("There is no tutorial data provider " + element->GetID());
    provider->InitializeElement(*element);
  }
  for (auto* element : content->GetTutorialElements<ITutorialSetupElement>())
    element->SetupElement(*view.value());
  const engine::Ref<engine::Object> under(view.value()->gameObject()), shown(content->gameObject());
  co_yield FiberHelper::RunWhile(content->WaitForStepCompletion(tutorialViewQuery_),
                                 [under, shown] { return under && shown; });
  // RunWhile also returns when either object is gone; this test tells a finished step from a lost
  // view.
  if (!under || !shown) throw engine::Error("the view " + step->ViewName() + " has gone");
  // Elements let go first, while the content they stand on still exists.
  elements.Teardown();
  co_yield loader->UnloadTutorialStepContent(content);
}

}  // namespace QuellarModules::ViewTutorials
