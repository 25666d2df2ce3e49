/*
 * Decides when a tutorial may start, runs one at a time and reports on it. TutorialAutoInvoker
 * listens for view changes and holds ITutorials, through which a definition is started. Tutorials
 * refuses while another one runs, then asks ITutorialCanRunChecker; what it accepts is played by a
 * runner. TutorialRunner keeps the definition and the index of its next step, and listens for view
 * changes on its own account. Definitions travel by reference or bare pointer throughout, so their
 * owner must keep them alive while they are in use.
 */
#pragma once

#include "diagnostics/analytics/Analytics.h"
#include "ui/tutorials/TutorialStepContent.h"

// When a lesson starts on a screen, and how it goes from view to view. One runs at a time.
namespace QuellarModules::ViewTutorials {

class ITutorials {
 public:
  virtual ~ITutorials() = default;
  virtual const TutorialDefinition* RunningTutorial() const = 0;  // null for none
  virtual void TryToRunTutorialDefinition(const TutorialDefinition& definition) = 0;
  virtual bool CanRunTutorialDefinition(const TutorialDefinition& definition) const = 0;
};
class ITutorialCanRunChecker {
 public:
  virtual ~ITutorialCanRunChecker() = default;
  virtual bool CanRunTutorialDefinition(const TutorialDefinition& definition) const = 0;
};
class ITutorialRunner {
 public:
  virtual ~ITutorialRunner() = default;
  // Whether its last step has ended; it may also have been cut off.
  engine::Event<const TutorialDefinition&, bool> OnTutorialCompleted;
  // The result is a Step, so the tutorial goes on after this call has returned, and the definition
  // has to live until the Step has ended.
  virtual Step Run(const TutorialDefinition& definition) = 0;
};
class ITutorialRunnerFactory {
 public:
  virtual ~ITutorialRunnerFactory() = default;
  virtual std::shared_ptr<ITutorialRunner> CreateTutorialRunner() = 0;
};
// Starts and ends come in pairs, for the whole tutorial and for each of its steps.
class ITutorialEvents {
 public:
  virtual ~ITutorialEvents() = default;
  virtual void TutorialStarted(const TutorialDefinition& definition) = 0;
  virtual void TutorialEnded(const TutorialDefinition& definition) = 0;
  virtual void StepStarted(const ITutorialStep& step) = 0;
  virtual void StepEnded(const ITutorialStep& step) = 0;
};
// A view that needs a while before a lesson may look at it.
class ITutorialViewReady {
 public:
  engine::Event<> OnViewReady;
  virtual void ViewIsReadyForTutorial() = 0;

 protected:
  // Neither public nor virtual: nobody can delete a view through this interface, so a holder of it
  // only borrows the view.
  ~ITutorialViewReady() = default;
};

enum class TutorialStepAction : std::int32_t { StepStarted = 0, StepEnded = 1 };
class IAnalyticsReporter {
 public:
  virtual ~IAnalyticsReporter() = default;
  virtual void ReportTutorialStarted(const TutorialDefinition& definition) = 0;
  virtual void ReportTutorialEnded(const TutorialDefinition& definition) = 0;
  virtual void ReportTutorialStepAction(const ITutorialStep& step, TutorialStepAction action) = 0;
};

// --- as the game has them -------------------------------------------------------------------------------

class TutorialRunner final : public ITutorialRunner {
 public:
  // All three are kept as references and have to outlive the runner.
  TutorialRunner(ITutorialStepContentController& content, ITutorialEvents& events, ITutorialViewQuery& query)
      : tutorialStepContentController_(content), tutorialEvents_(events), tutorialViewQuery_(query) {}
  // Hands on the address and copies nothing; the private overload works with the caller's own
  // definition.
  Step Run(const TutorialDefinition& definition) override { return Run(&definition); }

 private:
  Step Run(const TutorialDefinition* definition);
  void OnViewChanged();  // a step starts when its view has come
  Step RunStep(const ITutorialStep* step);

  ITutorialStepContentController& tutorialStepContentController_;
  ITutorialEvents& tutorialEvents_;
  ITutorialViewQuery& tutorialViewQuery_;
  FiberRunner fiberRunner_{FiberBucket::Manual};
  // Borrowed, and null until there is a definition to run.
  const TutorialDefinition* definition_ = nullptr;
  std::size_t currentStepIndex_ = 0;  // of the next one
  engine::ScopedToken viewChanged_;
};

class TutorialCanRunChecker final : public ITutorialCanRunChecker {
 public:
  // The collaborators are const references: asking whether a tutorial can run is meant to change
  // nothing in them, so the question may be repeated freely.
  TutorialCanRunChecker(const ITutorialConditionRegistry& conditions, const ITutorialPersistence& persistence,
                        const ITutorialViewQuery& query, const ITutorialBlacklistedChecker& blacklist)
      : tutorialConditionRegistry_(conditions),
        tutorialPersistence_(persistence),
        tutorialViewQuery_(query),
        tutorialBlacklistedChecker_(blacklist) {}
  bool CanRunTutorialDefinition(const TutorialDefinition& definition) const override;

 private:
  const ITutorialConditionRegistry& tutorialConditionRegistry_;
  const ITutorialPersistence& tutorialPersistence_;
  const ITutorialViewQuery& tutorialViewQuery_;
  const ITutorialBlacklistedChecker& tutorialBlacklistedChecker_;
};

class Tutorials final : public ITutorials {
 public:
  // Only the fiber is shared in ownership; the other collaborators are references that must
  // outlive this object.
  Tutorials(std::shared_ptr<Fiber> fiber, ITutorialPersistence& persistence, ITutorialRunnerFactory& runners,
            const ITutorialCanRunChecker& canRunChecker, ITutorialModelRegistry& models,
            ITutorialViewEventHandlerRegistry& viewEventHandlers,
            ITutorialDataProviderRegistry& dataProviders)
      : fiber_(std::move(fiber)),
        tutorialPersistence_(persistence),
        tutorialRunnerFactory_(runners),
        tutorialCanRunChecker_(canRunChecker),
        tutorialModelRegistry_(models),
        tutorialEventViewHandlerRegistry_(viewEventHandlers),
        tutorialDataProviderRegistry_(dataProviders) {}
  // A tutorial may still be playing on the fiber, which others can hold too, so it is ended here
  // and does not merely lose one owner.
  ~Tutorials() override { Fiber::TerminateIfAble(fiber_); }
  const TutorialDefinition* RunningTutorial() const override { return runningTutorial_; }
  // A refusal is silent. A caller that has to know asks CanRunTutorialDefinition before or looks
  // at RunningTutorial after.
  void TryToRunTutorialDefinition(const TutorialDefinition& definition) override {
    if (CanRunTutorialDefinition(definition)) RunTutorialDefinition(definition);
  }
  bool CanRunTutorialDefinition(const TutorialDefinition& definition) const override {
    // The running tutorial is tested first, so the checker is not even asked while one plays. That
    // holds for the same definition too: a tutorial cannot be started again from within itself.
    return !runningTutorial_ && tutorialCanRunChecker_.CanRunTutorialDefinition(definition);
  }

 private:
  // Expects that CanRunTutorialDefinition has just said yes, as TryToRunTutorialDefinition makes
  // sure; calling it directly would pass over the rule of one at a time.
  void RunTutorialDefinition(const TutorialDefinition& definition);
  // Takes the same pair that OnTutorialCompleted carries: the definition, and whether its last
  // step has ended.
  void FinalizeRanTutorial(const TutorialDefinition& definition, bool completed);
  // Static, so it reaches nothing of this object. The runner comes by value as a shared pointer,
  // which gives the call its own share in it, while the definition is only borrowed.
  static Step Play(std::shared_ptr<ITutorialRunner> runner, const TutorialDefinition* definition);

  std::shared_ptr<Fiber> fiber_;
  ITutorialPersistence& tutorialPersistence_;
  ITutorialRunnerFactory& tutorialRunnerFactory_;
  const ITutorialCanRunChecker& tutorialCanRunChecker_;
  ITutorialModelRegistry& tutorialModelRegistry_;
  ITutorialViewEventHandlerRegistry& tutorialEventViewHandlerRegistry_;
  ITutorialDataProviderRegistry& tutorialDataProviderRegistry_;
  // Null means that nothing runs. This one pointer is what keeps a second tutorial from starting,
  // so it must be null again before the next can be accepted.
  const TutorialDefinition* runningTutorial_ = nullptr;
};

// Looks for a lesson whenever a view comes.
class TutorialAutoInvoker final {
 public:
  // Only stores its collaborators; no view change is heard before Initialize is called.
  TutorialAutoInvoker(ITutorials& tutorials, const ITutorialRegistry& registry, ITutorialViewQuery& query,
                      const ITutorialsEnabledStateReader& enabledState)
      : tutorials_(tutorials),
        tutorialRegistry_(registry),
        tutorialViewQuery_(query),
        tutorialsEnabledState_(enabledState) {}
  void Initialize() {
    // The callback captures this object, so the object must not go or move while the subscription
    // lasts. The token is kept in a member for that reason.
    viewChanged_ = tutorialViewQuery_.ViewChanged().add([this](IView* view) { OnViewChanged(view); });
  }

 private:
  void OnViewChanged(IView* view);
  void TryStartTutorialOnView();
  ITutorials& tutorials_;
  const ITutorialRegistry& tutorialRegistry_;
  ITutorialViewQuery& tutorialViewQuery_;
  const ITutorialsEnabledStateReader& tutorialsEnabledState_;
  engine::ScopedToken viewChanged_;
};

// --- what is told of them -------------------------------------------------------------------------------

struct TutorialEventBase {
  // A definition may come without a condition, hence optional; its folder and name are required.
  QuellarAnalytics::OptionalParam<std::string> ConditionId;
  QuellarAnalytics::RequiredParam<std::string> FolderId, TutorialName;
  // Declaring the constructor below takes away the implicit default one, which the derived events
  // need for their own.
  TutorialEventBase() = default;
  explicit TutorialEventBase(const TutorialDefinition& definition)
      : ConditionId(definition.tutorialConditionId),
        FolderId(definition.stepsFolderGuid),
        TutorialName(definition.Name()) {}
  void fields(Fields& f) {
    // The strings are the names that the visitor sees. Renaming a member does not change them, and
    // changing a string changes the event.
    f("ConditionId", ConditionId), f("FolderId", FolderId), f("TutorialName", TutorialName);
  }
};
// Carries the same parameters as the ended event; the type alone tells the two apart.
struct TutorialStartedAnalyticsEvent : TutorialEventBase {
  using TutorialEventBase::TutorialEventBase;
};
struct TutorialEndedAnalyticsEvent : TutorialEventBase {
  using TutorialEventBase::TutorialEventBase;
};
struct TutorialStepAnalyticsEvent {
  // The order counts: ReportTutorialStepAction fills the members by position, with action, step
  // and view. All three have one type, so swapping them here would still compile and send the
  // values under the wrong names.
  QuellarAnalytics::RequiredParam<std::string> StepAction, TutorialStepName, ViewName;
  void fields(Fields& f) {
    f("StepAction", StepAction), f("TutorialStepName", TutorialStepName), f("ViewName", ViewName);
  }
};

class TutorialAnalyticsReporter final : public IAnalyticsReporter {
 public:
  explicit TutorialAnalyticsReporter(IAnalytics& analytics) : analytics_(analytics) {}
  void ReportTutorialStarted(const TutorialDefinition& definition) override {
    analytics_.LogEvent(TutorialStartedAnalyticsEvent(definition));
  }
  void ReportTutorialEnded(const TutorialDefinition& definition) override {
    analytics_.LogEvent(TutorialEndedAnalyticsEvent(definition));
  }
  void ReportTutorialStepAction(const ITutorialStep& step, TutorialStepAction action) override {
    analytics_.LogEvent(
        TutorialStepAnalyticsEvent{GetTutorialStepAction(action), step.StepName(), step.ViewName()});
  }
  // Returns a bare pointer, so the text has to outlive the call, as a string literal does.
  static const char* GetTutorialStepAction(TutorialStepAction action);

 private:
  IAnalytics& analytics_;
};

}  // namespace QuellarModules::ViewTutorials
