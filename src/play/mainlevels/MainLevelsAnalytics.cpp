/*
 * Builds the analytics events of a main level and sends them as the session reports its steps. The
 * logger finds the main level's metrics in the session data, and each event copies what it needs
 * from them in its constructor, so it holds the state of the moment in which it was made. At the
 * end, one event is chosen by the result, followed by the counts of power pieces and, for early
 * levels, of invalid input. The system at the bottom registers the decorator and the logger and
 * keeps the logger alive.
 */
#include "play/mainlevels/MainLevelsAnalytics.h"

#include "board/tutorials/TutorialSteps.h"
#include "diagnostics/analytics/EventDefinitions.h"
#include "foundation/composition/Producer.h"
#include "play/stages/AttemptMetrics.h"

namespace Dunmere::MainLevelsAnalytics {

using BoardEngine::LevelData;
using QuellarAnalytics::EventAttribute;
using QuellarAnalytics::EventCategoryAttribute;
using QuellarAnalytics::EventDescriptionAttribute;

// Ties each event type to its event name, category and description. The fields themselves are
// listed in the header.
TYPE(LevelStartedEvent, EventAttribute("levelStarted"), EventCategoryAttribute{"LevelPlaying"},
     EventDescriptionAttribute{
         "The level has been started with a fresh board by clicking one of the play or retry button"})
TYPE(LevelContinuedEvent, EventAttribute("levelContinued"), EventCategoryAttribute{"LevelPlaying"},
     EventDescriptionAttribute{
         "The player continued the level after reaching zero moves by paying to add more moves"})
TYPE(LevelCompletedEvent, EventAttribute("levelCompleted"), EventCategoryAttribute{"LevelPlaying"},
     EventDescriptionAttribute{"The level has been successfully completed"})
TYPE(LevelFailedEvent, EventAttribute("levelFailed"), EventCategoryAttribute{"LevelPlaying"},
     EventDescriptionAttribute{"The level attempt failed"})
TYPE(LevelAbandonedEvent, EventAttribute("levelAbandoned"), EventCategoryAttribute{"LevelPlaying"},
     EventDescriptionAttribute{"The level was abandoned by the player before reaching zero moves."})
TYPE(PowerPiecesActivatedEvent, EventAttribute("powerPiecesActivated", false),
     EventDescriptionAttribute{
         "Sent with every failed, abandoned, and completed level. It holds information about how many power "
         "pieces that was activated through merges during a level attempt."})
TYPE(InvalidInputEvent, EventAttribute("invalidBoardInput", false),
     EventDescriptionAttribute{"Sent with every level attempt. Tracks invalid taps and swaps"})

namespace {

// A difficulty without a name is reported as its number, so 7 would become "7" and the event is
// still sent.
std::string nameOf(DunmereGameBoard::LevelDifficulty difficulty) {
  const auto value = static_cast<std::int64_t>(difficulty);
  const std::string* name = enumNames(difficulty)->find(value);
  return name ? *name : std::to_string(value);
}

std::string levelEvent(LevelSessionResult result) {
  // Read by the enum's value: 4 gives "levelFailed". The order has to follow LevelSessionResult,
  // and a result added there needs a name in this list, or the read goes past its end.
  constexpr const char* names[] = {"Invalid", "LeftPreAttempt", "Abandoned", "Won", "Failed"};
  return std::string("level") + names[static_cast<std::size_t>(result)];
}

const std::string& stageTypeOf(const LevelData& level) {
  // Static because a reference is returned; a local string would be gone by the time the caller
  // reads it.
  static const std::string none;
  auto* type = level.GetData<DunmereGameBoard::StageTypeFeatureData>();
  return type ? type->StageTypeId : none;
}
// A tutorial without steps doesn't count as a lesson.
bool hasLesson(const LevelData& level) {
  auto* tutorial = level.GetData<DunmereGameBoard::TutorialDefinition>();
  return tutorial && !tutorial->Steps.empty();
}

}  // namespace

LevelEventBase::LevelEventBase(const IMainLevelAttemptMetrics& metrics)
    : LevelSessionId(metrics.SessionId()),
      LevelNumber(metrics.LevelNumber()),
      LevelFilename(metrics.LevelFilename()) {
  const LevelData& level = *metrics.LevelData();
  auto* basic = level.GetData<DunmereGameBoard::LevelBasicData>();
  // A level without basic data is reported as normal, which is also how its reward is reckoned.
  Difficulty = nameOf(basic ? basic->Difficulty : DunmereGameBoard::LevelDifficulty::Normal);
  bool isTutorial = hasLesson(level);
  // The level itself is the first stage; the list below holds only the later ones.
  std::string stageTypes = stageTypeOf(level);
  if (auto* later = level.GetData<play::LevelStagesData>())
    for (const play::LevelStageInfo& stage : later->Stages) {
      // The comma comes before the check, so a stage without data keeps its place: types "a", none
      // and "b" give "a,,b".
      stageTypes += ",";
      if (!stage.Data) continue;
      stageTypes += stageTypeOf(*stage.Data);
      // One stage with a lesson is enough to make the whole level a tutorial.
      isTutorial = isTutorial || hasLesson(*stage.Data);
    }
  IsTutorial = isTutorial;
  StageTypes = stageTypes;
}

LevelEndStateEventBase::LevelEndStateEventBase(const IMainLevelAttemptMetrics& metrics,
                                               const ILevelSessionData& session)
    : LevelEventBase(metrics), ContinuesUsed(metrics.ContinuesUsed()) {
  auto* clock = session.GetCustomData<AttemptTimeClock>();
  // Without a clock the time is reported as 0 seconds.
  LevelSecondsPlayed = clock ? clock->GetSecondsPlayed() : 0;
  play::ILevelAttempt* attempt = metrics.LevelAttempt();
  if (!attempt) {  // it ended before the level was entered
    // The required numbers get a value on this path too. CustomLevelData is optional and stays
    // unset.
    MovesLeft = MovesUsed = PreGameBoostersUsed = InGameBoostersUsed = LevelGoalPiecesCollected = 0;
    return;
  }
  const play::ILevelAttemptMetrics& counted = attempt->AttemptMetrics();
  // Moves come from the attempt's move counter, the boosters and goal pieces from its metrics. For
  // a continue these are the figures so far, not the final ones.
  MovesLeft = attempt->Moves().CurrentMoves();
  MovesUsed = attempt->Moves().MovesUsed();
  PreGameBoostersUsed = counted.PreGameBoostersUsed();
  InGameBoostersUsed = counted.IngameBoostersUsed();
  LevelGoalPiecesCollected = counted.GoalPiecesCollected();
  CustomLevelData = counted.CustomLevelMetrics().GetMetricsAsString();
}

PowerPiecesActivatedEvent::PowerPiecesActivatedEvent(const play::ILevelAttempt& attempt,
                                                     LevelSessionResult result)
    : LevelEvent(levelEvent(result)) {
  using Combo = DunmereGameBoard::PowerPieceComboType;
  using Piece = DunmereGameBoard::PowerPieceType;
  const play::IPowerPieceMetrics& counted = attempt.AttemptMetrics().PowerPieces();
  TotalAmount = counted.GetTotalCountOfPiecesMergedAndCombos();
  CombosAmount = counted.GetTotalCountOfCombos();
  UniqueCombosAmount = counted.GetUniqueCombos();
  // Field and enumerator may name a pair in opposite order: RocketBombCombo is read from
  // Bomb2Rocket. A pair is counted once, whichever piece comes first in the name.
  RocketRocketCombo = counted.GetPowerPieceCombos(Combo::Rocket2Rocket);
  RocketSeekerCombo = counted.GetPowerPieceCombos(Combo::Seeker2Rocket);
  RocketBombCombo = counted.GetPowerPieceCombos(Combo::Bomb2Rocket);
  RocketMagicCombo = counted.GetPowerPieceCombos(Combo::Magic2Rocket);
  BombBombCombo = counted.GetPowerPieceCombos(Combo::Bomb2Bomb);
  BombSeekerCombo = counted.GetPowerPieceCombos(Combo::Bomb2Seeker);
  BombMagicCombo = counted.GetPowerPieceCombos(Combo::Magic2Bomb);
  MagicMagicCombo = counted.GetPowerPieceCombos(Combo::Magic2Magic);
  MagicSeekerCombo = counted.GetPowerPieceCombos(Combo::Magic2Seeker);
  SeekerSeekerCombo = counted.GetPowerPieceCombos(Combo::Seeker2Seeker);
  // These count the pieces from normal merges, apart from the combos above.
  RocketsInSoloTotal = counted.GetPowerPiecesFromNormalMerge(Piece::Rocket);
  SeerkersInSoloTotal = counted.GetPowerPiecesFromNormalMerge(Piece::Seeker);
  BombsInSoloTotal = counted.GetPowerPiecesFromNormalMerge(Piece::Bomb);
  MagicsInSoloTotal = counted.GetPowerPiecesFromNormalMerge(Piece::Magic);
}

// Like the power piece event, it notes the result by name, because the counts alone don't tell how
// the attempt ended.
InvalidInputEvent::InvalidInputEvent(const play::ILevelAttempt& attempt, LevelSessionResult result)
    : LevelEvent(levelEvent(result)) {
  const play::IUserInputMetrics& counted = attempt.AttemptMetrics().UserInput();
  InvalidTapsNormalPieces = counted.InvalidTapsNormalPieces();
  InvalidTapsOtherPieces = counted.InvalidTapsOtherPieces();
  InvalidSwapsNormalSameColor = counted.InvalidSwapsNormalSameColor();
  InvalidSwapsNormalDifferentColor = counted.InvalidSwapsNormalDifferentColor();
  InvalidSwapsIncludingOtherPieces = counted.InvalidSwapsIncludingOtherPieces();
}

// --- when they are told -----------------------------------------------------------------------------------

void MainLevelEventsLogger::ReceivedAttemptStarted(const ILevelSessionData& data) {
  auto* metrics = data.GetCustomData<IMainLevelAttemptMetrics>();
  // The logger observes every context, so this check is what keeps out sessions that have no main
  // level metrics.
  if (!metrics) return;
  analytics_.LogEvent(LevelStartedEvent(*metrics));
  // The external service is told of starts and wins only; continues, failures and abandoned levels
  // stay with the internal analytics.
  externalAnalytics_.Track("mission_started");
}

void MainLevelEventsLogger::ReceivedContinue(const ILevelSessionData& data) {
  // The session is passed along as well, since the seconds played come from its clock and not from
  // the metrics.
  if (auto* metrics = data.GetCustomData<IMainLevelAttemptMetrics>())
    analytics_.LogEvent(LevelContinuedEvent(*metrics, data));
}

void MainLevelEventsLogger::ReceivedFinalResult(const ILevelSessionData& data) {
  auto* metrics = data.GetCustomData<IMainLevelAttemptMetrics>();
  if (!metrics) return;
  // A session without a result counts as Invalid, for which none of the three events below is
  // sent.
  const LevelSessionResult result =
      metrics->Result() ? metrics->Result()->SessionResult() : LevelSessionResult::Invalid;
  if (result == LevelSessionResult::Abandoned) {
    analytics_.LogEvent(LevelAbandonedEvent(*metrics, data));
  } else if (result == LevelSessionResult::Failed) {
    analytics_.LogEvent(LevelFailedEvent(*metrics, data));
  } else if (result == LevelSessionResult::Won) {
    analytics_.LogEvent(LevelCompletedEvent(*metrics, data));
    // Taken from the progress at this moment and not from the metrics: progress 4 is told as 5. It
    // names the level just won only as long as the progress hasn't moved on.
    externalAnalytics_.Track("level_completed", mainProgression_.Progress() + 1);
  }
  const play::ILevelAttempt* attempt = metrics->LevelAttempt();
  // Without an attempt nothing was counted. With one, the counts are sent whatever the result is,
  // even for Invalid.
  if (!attempt) return;
  analytics_.LogEvent(PowerPiecesActivatedEvent(*attempt, result));
  // Progress 20 is level 21, the last for which invalid input is reported.
  if (mainProgression_.Progress() <= 20) analytics_.LogEvent(InvalidInputEvent(*attempt, result));
}

// Owns the logger, while the observers get only a plain pointer to it. It has to live as long as
// they may call the logger.
struct MainLevelsAnalyticsSystem {
  std::unique_ptr<MainLevelEventsLogger> logger;
  static MainLevelsAnalyticsSystem Build(IAnalytics* analytics, IExternalAnalytics* externalAnalytics,
                                         IMainProgressionModel* mainProgression,
                                         ILevelSessionAnalyticsObservers* observers) {
    // Without the decorator no event would get its UserProgression, as the constructors don't set
    // it.
    analytics->RegisterDecorator(std::make_shared<MainLevelsEventDecorator>(*mainProgression));
    auto logger = std::make_unique<MainLevelEventsLogger>(*analytics, *externalAnalytics, *mainProgression);
    // Registering before the move below is fine for the pointer: moving a unique_ptr doesn't move
    // the logger that it holds.
    observers->Register(logger.get());
    return {std::move(logger)};
  }
};
BUILDER(MainLevelsAnalyticsSystem)

}  // namespace Dunmere::MainLevelsAnalytics
