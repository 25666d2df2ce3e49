/*
 * Decides when a lesson starts on a view, runs its steps and reports what happened. A view change
 * reaches the auto invoker, which picks the first startable definition that passes the checker,
 * and Tutorials plays a lesson on its fiber through a fresh runner. The runner starts the next
 * step when that step's view is on top and tells the events object, which passes the moment on to
 * registered handlers, analytics among them. When the run exits, a completion callback clears the
 * running lesson so that another can begin. One shared owner holds the built parts, and the
 * composer hands out pointers into it.
 */
#include "ui/tutorials/ViewTutorials.h"

#include "diagnostics/analytics/EventDefinitions.h"
#include "engine/core/Environment.h"
#include "engine/core/Errors.h"
#include "foundation/composition/Producer.h"
#include "foundation/fibers/FiberHelper.h"

namespace QuellarModules::ViewTutorials {

using QuellarAnalytics::EventAttribute;
using QuellarAnalytics::EventCategoryAttribute;
using QuellarAnalytics::EventDescriptionAttribute;

TYPE(TutorialStartedAnalyticsEvent, EventAttribute("tutorialStarted"),
     EventCategoryAttribute{"ViewTutorials"},
     EventDescriptionAttribute{"Sent when a lesson starts on a screen"})
TYPE(TutorialEndedAnalyticsEvent, EventAttribute("tutorialEnded"), EventCategoryAttribute{"ViewTutorials"},
     EventDescriptionAttribute{"Sent when a lesson on a screen has ended or was cut off"})
TYPE(TutorialStepAnalyticsEvent, EventAttribute("tutorialStep"), EventCategoryAttribute{"ViewTutorials"},
     EventDescriptionAttribute{"Sent when a step of such a lesson starts and when it ends"})

// --- one lesson -----------------------------------------------------------------------------------------

Step TutorialRunner::RunStep(const ITutorialStep* step) {
  // StepEnded is told only when the content controller finishes normally. An exception or a
  // terminated fiber skips it, so a started step may have no matching end.
  tutorialEvents_.StepStarted(*step);
  co_yield tutorialStepContentController_.Run(*step);
  tutorialEvents_.StepEnded(*step);
}

// Called on each ViewChanged event and once by Run. currentStepIndex_ is the next step to start,
// not the one running: with two steps it goes 0, 1, 2, and at 2 nothing is left. A call starts at
// most one step, and an earlier one may still be running beside it in fiberRunner_.
void TutorialRunner::OnViewChanged() {
  if (currentStepIndex_ == definition_->steps.size()) return;
  const TutorialStep& next = definition_->steps[currentStepIndex_];
  if (!tutorialViewQuery_.IsViewNameOnTop(next.viewName)) return;
  // Moved on before the fiber runs, so a view change raised from within that step can't start it
  // twice.
  ++currentStepIndex_;
  fiberRunner_.Run(RunStep(&next));
}

Step TutorialRunner::Run(const TutorialDefinition* definition) {
  tutorialEvents_.TutorialStarted(*definition);
  definition_ = definition;
  currentStepIndex_ = 0;
  viewChanged_ = tutorialViewQuery_.ViewChanged().add([this](IView*) { OnViewChanged(); });
  // Shared by the coroutine and its exit action. It turns true only after the loop, so a lesson
  // that is terminated or throws reports false and FinalizeRanTutorial does not store it as
  // finished.
  auto completed = std::make_shared<bool>(false);
  co_yield Fiber::OnExit{[this, completed] {
    fiberRunner_.Terminate();  // its steps leave the screen as they found it
    // Comes before TutorialEnded, so Tutorials no longer counts the lesson as running when the
    // handlers hear of its end.
    OnTutorialCompleted(*definition_, *completed);
    viewChanged_.remove();
    tutorialEvents_.TutorialEnded(*definition_);
  }};
  // The checker wants the first step's view on top already, so no event need come for it; this
  // call starts that step.
  OnViewChanged();
  // Steps may be left while no fiber runs, and fibers may run on after the last step has started,
  // so both must be over. With two steps and the second view not yet shown, the index is 1 and the
  // loop keeps waiting.
  while (currentStepIndex_ < definition->steps.size() || !fiberRunner_.IsDone()) {
    fiberRunner_.Step();
    co_yield nullptr;
  }
  *completed = true;
}

// --- whether and when -----------------------------------------------------------------------------------

bool TutorialCanRunChecker::CanRunTutorialDefinition(const TutorialDefinition& definition) const {
  if (tutorialBlacklistedChecker_.IsTutorialBlacklisted(definition.Name()) ||
      tutorialPersistence_.HasCompletedTutorial(definition.persistId))
    return false;
  // The emptiness test must stand before front(), which is undefined on an empty list.
  if (definition.steps.empty() || !tutorialViewQuery_.IsViewNameOnTop(definition.steps.front().viewName))
    return false;
  const std::string& id = definition.tutorialConditionId;
  if (id.empty()) return true;
  const ITutorialCondition* condition = tutorialConditionRegistry_.GetConditionById(id);
  // An unknown condition id is an error, not a refusal, and surfaces only for a lesson that passed
  // the earlier tests.
  if (!condition) throw engine::Error("No TutorialCondition could be found for tutorialConditionId " + id);
  return condition->CanRun();
}

// A lesson that fails ends alone: the view that brought it goes on.
Step Tutorials::Play(std::shared_ptr<ITutorialRunner> runner, const TutorialDefinition* definition) {
  // This coroutine holds runner, which keeps it alive as long as the fiber that plays it.
  EnumeratorResult<std::exception_ptr> error;
  co_yield FiberHelper::RunAndCatch(runner->Run(*definition), error);
  if (error.value())
    engine::logError("The lesson " + definition->Name() + " ends early: " + engine::describe(error.value()));
}

void Tutorials::RunTutorialDefinition(const TutorialDefinition& definition) {
  auto runner = tutorialRunnerFactory_.CreateTutorialRunner();
  runner->OnTutorialCompleted.add(
      [this](const TutorialDefinition& ended, bool completed) { FinalizeRanTutorial(ended, completed); });
  if (ITutorialModel* model = tutorialModelRegistry_.GetModelById(definition.tutorialModelId))
    model->OnTutorialWillStart(tutorialEventViewHandlerRegistry_, tutorialDataProviderRegistry_);
  // Set before Start: were it set after, a lesson that ended within Start would stay marked as
  // running, and TryStartTutorialOnView would start no other.
  runningTutorial_ = &definition;
  fiber_->Start(Play(std::move(runner), &definition));
  // Stored without waiting for the outcome, so an OnStart lesson counts as done even when it is
  // cut off later.
  if (definition.persistBehaviour == TutorialPersistBehaviour::OnStart)
    tutorialPersistence_.AddCompletedTutorial(definition.persistId);
}
void Tutorials::FinalizeRanTutorial(const TutorialDefinition& definition, bool completed) {
  // An OnFinish lesson that was cut off is not stored, so it may be offered again. The running
  // mark is cleared either way.
  if (completed && definition.persistBehaviour == TutorialPersistBehaviour::OnFinish)
    tutorialPersistence_.AddCompletedTutorial(definition.persistId);
  runningTutorial_ = nullptr;
}

void TutorialAutoInvoker::OnViewChanged(IView* view) {
  if (!tutorialsEnabledState_.IsEnabled()) return;
  if (auto* later = dynamic_cast<ITutorialViewReady*>(view)) {
    // Removing first keeps a single subscription when the same view comes again; otherwise one
    // ready signal would call the method twice.
    later->OnViewReady.remove<&TutorialAutoInvoker::TryStartTutorialOnView>(this);
    later->OnViewReady.add<&TutorialAutoInvoker::TryStartTutorialOnView>(this);
  } else {
    TryStartTutorialOnView();
  }
}
void TutorialAutoInvoker::TryStartTutorialOnView() {
  // One lesson at a time. The loop below returns after the first definition that passes the
  // checker, so the registry's order decides between several.
  if (tutorials_.RunningTutorial()) return;
  for (const TutorialDefinition* definition : tutorialRegistry_.GetTutorialsThatCanStart())
    if (tutorials_.CanRunTutorialDefinition(*definition))
      return tutorials_.TryToRunTutorialDefinition(*definition);
}

// --- what is told ---------------------------------------------------------------------------------------

const char* TutorialAnalyticsReporter::GetTutorialStepAction(TutorialStepAction action) {
  switch (action) {
    case TutorialStepAction::StepStarted:
      return "Started";
    case TutorialStepAction::StepEnded:
      return "Ended";
  }
  // Reached by a value outside the two cases, so the caller still gets a text.
  return "Unknown";
}

namespace {

class TutorialDefinitionAnalytics final : public ITutorialEventHandler<TutorialDefinition> {
 public:
  explicit TutorialDefinitionAnalytics(IAnalyticsReporter& reporter) : tutorialAnalyticsReporter_(reporter) {}
  void OnStarted(const TutorialDefinition& data) override {
    tutorialAnalyticsReporter_.ReportTutorialStarted(data);
  }
  void OnEnded(const TutorialDefinition& data) override {
    tutorialAnalyticsReporter_.ReportTutorialEnded(data);
  }

 private:
  IAnalyticsReporter& tutorialAnalyticsReporter_;
};
class TutorialStepAnalytics final : public ITutorialEventHandler<ITutorialStep> {
 public:
  explicit TutorialStepAnalytics(IAnalyticsReporter& reporter) : tutorialAnalyticsReporter_(reporter) {}
  void OnStarted(const ITutorialStep& data) override {
    tutorialAnalyticsReporter_.ReportTutorialStepAction(data, TutorialStepAction::StepStarted);
  }
  void OnEnded(const ITutorialStep& data) override {
    tutorialAnalyticsReporter_.ReportTutorialStepAction(data, TutorialStepAction::StepEnded);
  }

 private:
  IAnalyticsReporter& tutorialAnalyticsReporter_;
};

// Tells the handler that a lesson names, with the view on which it began.
class TutorialViewEvents final : public ITutorialEventHandler<TutorialDefinition> {
 public:
  TutorialViewEvents(const ITutorialViewEventHandlerRegistry& handlers, const ITutorialViewQuery& query)
      : tutorialEventViewHandlerRegistry_(handlers), tutorialViewQuery_(query) {}
  void OnStarted(const TutorialDefinition& data) override {
    // Remembered for the end, when another view may be on top. tutorialView_ is a raw pointer, so
    // OnEnded passes it on only while object_ still holds, and null otherwise.
    tutorialView_ = tutorialViewQuery_.TopView();
    object_ = tutorialView_ ? tutorialView_->gameObject() : nullptr;
    if (auto* handler = tutorialEventViewHandlerRegistry_.GetEventHandlerById(data.tutorialEventsId))
      handler->OnTutorialStarted(tutorialView_);
  }
  void OnEnded(const TutorialDefinition& data) override {
    if (auto* handler = tutorialEventViewHandlerRegistry_.GetEventHandlerById(data.tutorialEventsId))
      handler->OnTutorialEnded(object_ ? tutorialView_ : nullptr);
  }

 private:
  const ITutorialViewEventHandlerRegistry& tutorialEventViewHandlerRegistry_;
  const ITutorialViewQuery& tutorialViewQuery_;
  IView* tutorialView_ = nullptr;
  engine::Ref<engine::Object> object_;
};

class TutorialEvents final : public ITutorialEvents {
 public:
  TutorialEvents(const ITutorialEventHandlerRegistry<TutorialDefinition>& definitions,
                 const ITutorialEventHandlerRegistry<ITutorialStep>& steps)
      : tutorialDefinitionEventHandlerRegistry_(definitions), tutorialStepEventHandlerRegistry_(steps) {}
  void TutorialStarted(const TutorialDefinition& definition) override {
    Tell(tutorialDefinitionEventHandlerRegistry_, &ITutorialEventHandler<TutorialDefinition>::OnStarted,
         definition);
  }
  void TutorialEnded(const TutorialDefinition& definition) override {
    Tell(tutorialDefinitionEventHandlerRegistry_, &ITutorialEventHandler<TutorialDefinition>::OnEnded,
         definition);
  }
  void StepStarted(const ITutorialStep& step) override {
    Tell(tutorialStepEventHandlerRegistry_, &ITutorialEventHandler<ITutorialStep>::OnStarted, step);
  }
  void StepEnded(const ITutorialStep& step) override {
    Tell(tutorialStepEventHandlerRegistry_, &ITutorialEventHandler<ITutorialStep>::OnEnded, step);
  }

 private:
  template <class T>
  static void Tell(const ITutorialEventHandlerRegistry<T>& registry,
                   void (ITutorialEventHandler<T>::*moment)(const T&), const T& data) {
    // Walks a copy of the list, so a handler may add or remove handlers without upsetting the
    // loop; one added now is first told of the next moment. The member pointer picks OnStarted or
    // OnEnded.
    for (const auto& handler : std::vector(registry.GetRegisteredTutorialEventHandlers()))
      ((*handler).*moment)(data);
  }
  const ITutorialEventHandlerRegistry<TutorialDefinition>& tutorialDefinitionEventHandlerRegistry_;
  const ITutorialEventHandlerRegistry<ITutorialStep>& tutorialStepEventHandlerRegistry_;
};

// Makes a new runner for each lesson, since a runner keeps the definition, step index and fibers
// of one run.
class TutorialRunnerFactory final : public ITutorialRunnerFactory {
 public:
  TutorialRunnerFactory(ITutorialStepContentController& content, ITutorialEvents& events,
                        ITutorialViewQuery& query)
      : stepContentController_(content), tutorialEvents_(events), tutorialViewQuery_(query) {}
  std::shared_ptr<ITutorialRunner> CreateTutorialRunner() override {
    return std::make_shared<TutorialRunner>(stepContentController_, tutorialEvents_, tutorialViewQuery_);
  }

 private:
  ITutorialStepContentController& stepContentController_;
  ITutorialEvents& tutorialEvents_;
  ITutorialViewQuery& tutorialViewQuery_;
};

// Members are built in the order declared and destroyed in reverse, and many take references to
// earlier ones: runners needs content and events, canRunChecker needs conditions and persistence.
// Moving a declaration can hand a constructor a member that is not yet built. autoInvoker stands
// last, so it is the first to go.
struct Parts {
  Parts(ITutorialStepContentLoaderFactory& loaders, ITutorialViewQuery& query,
        Configuration::IConfigurationRepository& configuration, IConfigurationGetterFactory& getters,
        IUserSettings& userSettings, IAnalytics& analytics)
      : reporter(analytics),
        content(query, loaders, dataProviders),
        events(definitionHandlers, stepHandlers),
        runners(content, events, query),
        persistence(UserSettingsGetterFactory(&userSettings).GetUserSettings<TutorialPersistableState>(),
                    userSettings, std::make_unique<TutorialDatabase>(), models),
        registry(persistence, std::make_unique<TutorialDatabase>()),
        blacklist(getters.GetConfiguration<ViewTutorialsConfiguration>(), configuration),
        canRunChecker(conditions, persistence, query, blacklist),
        tutorials(Fiber::Create(), persistence, runners, canRunChecker, models, viewEventHandlers,
                  dataProviders),
        autoInvoker(tutorials, registry, query, enabledState) {
    definitionHandlers.AddEventHandler(std::make_shared<TutorialDefinitionAnalytics>(reporter));
    definitionHandlers.AddEventHandler(std::make_shared<TutorialViewEvents>(viewEventHandlers, query));
    stepHandlers.AddEventHandler(std::make_shared<TutorialStepAnalytics>(reporter));
    models.AddModel(std::make_shared<DefaultTutorialModel>());
    conditions.AddCondition(std::make_shared<TutorialDisableCondition>());
    // Comes last, so the handlers, the default model and the condition are registered before the
    // invoker begins its work.
    autoInvoker.Initialize();
  }

  TutorialAnalyticsReporter reporter;
  TutorialDataProviderRegistry dataProviders;
  TutorialStepContentController content;
  TutorialViewEventHandlerRegistry viewEventHandlers;
  TutorialDefinitionEventHandlerRegistry definitionHandlers;
  TutorialStepEventHandlerRegistry stepHandlers;
  TutorialEvents events;
  TutorialRunnerFactory runners;
  TutorialModelRegistry models;
  TutorialPersistence persistence;
  TutorialRegistry registry;
  TutorialBlacklistedChecker blacklist;
  TutorialConditionRegistry conditions;
  TutorialCanRunChecker canRunChecker;
  Tutorials tutorials;
  TutorialsEnabledState enabledState;
  TutorialAutoInvoker autoInvoker;
};

}  // namespace

// The raw pointers reach into parts and are valid only while some copy of that shared pointer is
// held.
struct ViewTutorialsSystemComposer {
  std::shared_ptr<void> parts;  // owns the rest
  ITutorialEventHandlerRegistry<TutorialDefinition>* tutorialDefinitionEventHandlerRegistry;
  ITutorialConditionRegistry* tutorialConditionRegistry;
  ITutorialBlockerRegistry* tutorialBlockerRegistry;
  ITutorialModelRegistry* tutorialModelRegistry;
  ITutorialPersistence* tutorialPersistence;
  ITutorials* tutorials;

  static ViewTutorialsSystemComposer Build(ITutorialStepContentLoaderFactory* loaders,
                                           ITutorialViewQuery* viewQuery,
                                           Configuration::IConfigurationRepository* configuration,
                                           IConfigurationGetterFactory* configurationGetters,
                                           IUserSettings* userSettings, IAnalytics* analytics) {
    // Every argument is dereferenced here, so none may be null.
    auto parts = std::make_shared<Parts>(*loaders, *viewQuery, *configuration, *configurationGetters,
                                         *userSettings, *analytics);
    // Filled by position, so the order must follow the fields above. enabledState goes out as
    // tutorialBlockerRegistry and is the same object that autoInvoker asks whether lessons are
    // enabled.
    return {parts,          &parts->definitionHandlers, &parts->conditions, &parts->enabledState,
            &parts->models, &parts->persistence,        &parts->tutorials};
  }
};
BUILDER(ViewTutorialsSystemComposer)

}  // namespace QuellarModules::ViewTutorials
