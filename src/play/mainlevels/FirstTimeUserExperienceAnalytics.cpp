/*
 * Reports a new player's first steps as numbered analytics events. The logger listens to the boot
 * and to level sessions, turns the current main progress into a step number and passes it to the
 * funnel, which adds the description and sends the event. Build() wires both together and starts
 * the listening at once, so the progression must be readable by then. Levels after the third
 * produce no event.
 */
#include "play/mainlevels/FirstTimeUserExperienceAnalytics.h"

#include "diagnostics/analytics/Analytics.h"
#include "diagnostics/analytics/EventDefinitions.h"
#include "engine/types/Types.h"
#include "foundation/composition/Producer.h"
#include "foundation/lifecycle/ApplicationLifeCycle.h"
#include "player/progress/LevelAbstractions.h"
#include "player/progress/MainProgression.h"

namespace Dunmere::FirstTimeUserExperienceAnalytics {

struct FirstTimeUserExperienceEvent {
  QuellarAnalytics::RequiredParam<std::int32_t> StepNumber;
  QuellarAnalytics::RequiredParam<std::string> StepDesc;
  void fields(Fields& f) { f("StepNumber", StepNumber), f("StepDesc", StepDesc); }
};
TYPE(FirstTimeUserExperienceEvent, QuellarAnalytics::EventAttribute("ftueFunnel"),
     QuellarAnalytics::EventDescriptionAttribute{"This event is tracking First Time User Experience"})

class FirstTimeUserExperienceAnalytics final : public IFirstTimeUserExperienceAnalytics {
 public:
  explicit FirstTimeUserExperienceAnalytics(IAnalytics& analytics) : analytics_(analytics) {}
  void Log(FirstTimeUserExperienceStep step) override {
    // In the order of the step numbers, with step 1 at index 0. A step added to the enum needs its
    // text at the matching place here.
    static constexpr const char* descriptions[] = {
        "Boot finished",     "Level 1 started", "Level 1 completed", "Level 2 started",
        "Level 2 completed", "Level 3 started", "Level 3 completed"};
    const auto number = static_cast<std::int32_t>(step);
    // Numbers without a description are dropped, not sent. Step 7 reads index 6, the last one; 0
    // and 8 would read outside the array.
    if (number < 1 || number > static_cast<std::int32_t>(std::size(descriptions))) return;
    analytics_.LogEvent(FirstTimeUserExperienceEvent{number, descriptions[number - 1]});
  }

 private:
  IAnalytics& analytics_;
};

class FirstTimeUserExperienceLogger final {
 public:
  using LifeCycle = QuellarModules::Foundation::IApplicationLifeCycleEvents;
  FirstTimeUserExperienceLogger(IFirstTimeUserExperienceAnalytics& funnel, ILevelSessionEvents& sessions,
                                LifeCycle& lifeCycle, const IMainProgressionModel& mainProgression)
      : funnel_(funnel), sessions_(sessions), lifeCycle_(lifeCycle), mainProgression_(mainProgression) {}

  void StartListening() {
    // Checked once, when listening starts. At progress 10 or less the boot is still logged, though
    // LogLevel() lets through just the first three levels; at 11 nothing is subscribed.
    if (mainProgression_.Progress() > 10) return;
    using Step = FirstTimeUserExperienceStep;
    bootCompleted_ = lifeCycle_.BootCompleted.add([this] { funnel_.Log(Step::BootFinished); });
    finalResult_ = sessions_.FinalResult.add([this](const ILevelSessionData& data) {
      // Counts on the progress having moved past the won level already. After the first level it
      // is 1, which gives index 0 and step 3; were it still 0, the index would be -1 and
      // LogLevel() would drop the win.
      if (data.CompletedLevel()) LogLevel(mainProgression_.Progress() - 1, Step::Level1End);
    });
    // Here the progress is itself the index of the level being played. Repeats are not filtered,
    // so a second attempt at the same level logs its start again.
    attemptStarted_ = sessions_.AttemptStarted.add(
        [this](const ILevelSessionData&) { LogLevel(mainProgression_.Progress(), Step::Level1Start); });
  }

 private:
  // `levelIndex` from 0; the steps of a level follow those of the one before it.
  void LogLevel(std::int32_t levelIndex, FirstTimeUserExperienceStep ofTheFirst) {
    if (levelIndex < 0 || levelIndex > 2) return;
    // Start and end alternate, so the same step of the next level is two numbers on. For index 2,
    // Level1Start gives 2 + 4 = 6, which is Level3Start, and Level1End gives 3 + 4 = 7.
    funnel_.Log(
        static_cast<FirstTimeUserExperienceStep>(static_cast<std::int32_t>(ofTheFirst) + 2 * levelIndex));
  }
  IFirstTimeUserExperienceAnalytics& funnel_;
  ILevelSessionEvents& sessions_;
  LifeCycle& lifeCycle_;
  const IMainProgressionModel& mainProgression_;
  // The callbacks capture `this`, so the subscriptions are held here and end with the logger.
  engine::ScopedToken bootCompleted_, finalResult_, attemptStarted_;
};

struct FirstTimeUserExperienceAnalyticsSystem {
  std::unique_ptr<IFirstTimeUserExperienceAnalytics> analytics;
  // Declared after `analytics` because it refers to it: members are destroyed in reverse order, so
  // the logger goes first.
  std::unique_ptr<FirstTimeUserExperienceLogger> logger;
  static FirstTimeUserExperienceAnalyticsSystem Build(
      IAnalytics* analytics, ILevelSessionEvents* sessions,
      QuellarModules::Foundation::IApplicationLifeCycleEvents* lifeCycle,
      IMainProgressionModel* mainProgression) {
    auto funnel = std::make_unique<FirstTimeUserExperienceAnalytics>(*analytics);
    auto logger =
        std::make_unique<FirstTimeUserExperienceLogger>(*funnel, *sessions, *lifeCycle, *mainProgression);
    logger->StartListening();
    return {std::move(funnel), std::move(logger)};
  }
};
BUILDER(FirstTimeUserExperienceAnalyticsSystem)

}  // namespace Dunmere::FirstTimeUserExperienceAnalytics
