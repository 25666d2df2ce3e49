/*
 * Defines the events told about main levels, the decorator that completes them and the logger that
 * sends them. The events form a chain: the basic one has the player's progress, the next adds the
 * level's identity, and the one after that the state of the attempt. The two counting events
 * branch off from the basic one and name the result instead. Each struct lists its fields under
 * their reported names, its base's first. An event is filled by its constructor, except for the
 * progress, which the decorator writes.
 */
#pragma once

#include "diagnostics/analytics/Analytics.h"
#include "diagnostics/analytics/ExternalAnalytics.h"
#include "play/mainlevels/MainLevels.h"
#include "play/sessions/LevelSessions.h"
#include "player/progress/MainProgression.h"

// What is told of every attempt at a level.
namespace Dunmere::MainLevelsAnalytics {

using MainLevels::IMainLevelAttemptMetrics;
using QuellarAnalytics::OptionalParam;
using QuellarAnalytics::RequiredParam;
using namespace QuellarModules::LevelSessionRunner;

using Number = RequiredParam<std::int32_t>;
using Text = RequiredParam<std::string>;

// The common root, which is also the type that the decorator is registered for. An event not
// derived from it would get no progress.
struct BasicEvent {
  Number UserProgression;  // the number of the present main level; the decorator fills it in
  void fields(Fields& f) { f("UserProgression", UserProgression); }
};

struct LevelEventBase : BasicEvent {
  LevelEventBase() = default;
  explicit LevelEventBase(const IMainLevelAttemptMetrics& metrics);
  Text LevelSessionId, Difficulty;
  RequiredParam<bool> IsTutorial;
  // One entry for each stage, parted by commas, beginning with the level itself; an entry may be
  // empty.
  Text StageTypes;
  // The number of the level that the session was about. It can differ from UserProgression, which
  // follows the progress at the time of decorating.
  Number LevelNumber;
  Text LevelFilename;
  void fields(Fields& f) {
    // The base's fields are hidden by this method and not virtual, so they have to be called by
    // name. Without this line the progress would be missing from the list.
    BasicEvent::fields(f);
    f("LevelSessionId", LevelSessionId), f("Difficulty", Difficulty), f("IsTutorial", IsTutorial);
    f("StageTypes", StageTypes), f("LevelNumber", LevelNumber), f("LevelFilename", LevelFilename);
  }
};
// Has no fields of its own. As a separate type it can have its own event name, and it needs no
// session, since there is nothing played to report yet.
struct LevelStartedEvent : LevelEventBase {
  using LevelEventBase::LevelEventBase;
};

// What has been played up to now. Continuing a level shares it with the three ways of ending one,
// so their figures can be compared field by field.
struct LevelEndStateEventBase : LevelEventBase {
  LevelEndStateEventBase() = default;
  LevelEndStateEventBase(const IMainLevelAttemptMetrics& metrics, const ILevelSessionData& session);
  // All of these are set on both paths of the constructor; a new one needs a value for the case
  // without an attempt too.
  Number MovesLeft, MovesUsed, LevelSecondsPlayed, PreGameBoostersUsed, InGameBoostersUsed, ContinuesUsed,
      LevelGoalPiecesCollected;
  // Set only if there was an attempt.
  OptionalParam<std::string> CustomLevelData;
  void fields(Fields& f) {
    LevelEventBase::fields(f);
    f("MovesLeft", MovesLeft), f("MovesUsed", MovesUsed), f("LevelSecondsPlayed", LevelSecondsPlayed);
    f("PreGameBoostersUsed", PreGameBoostersUsed), f("InGameBoostersUsed", InGameBoostersUsed);
    f("ContinuesUsed", ContinuesUsed), f("LevelGoalPiecesCollected", LevelGoalPiecesCollected);
    f("CustomLevelData", CustomLevelData);
  }
};
// Sent in the middle of an attempt, so a later event of the same session reports the same moves
// again with those that followed.
struct LevelContinuedEvent : LevelEndStateEventBase {
  using LevelEndStateEventBase::LevelEndStateEventBase;
};
struct LevelCompletedEvent : LevelEndStateEventBase {
  using LevelEndStateEventBase::LevelEndStateEventBase;
};
struct LevelFailedEvent : LevelEndStateEventBase {
  using LevelEndStateEventBase::LevelEndStateEventBase;
};
struct LevelAbandonedEvent : LevelEndStateEventBase {
  using LevelEndStateEventBase::LevelEndStateEventBase;
};

// Derives from the basic event, so it carries the player's progress but not the level's identity.
// It needs an attempt, which is why the logger checks for one first.
struct PowerPiecesActivatedEvent : BasicEvent {
  PowerPiecesActivatedEvent() = default;
  PowerPiecesActivatedEvent(const play::ILevelAttempt& attempt, LevelSessionResult result);
  // "level" and the name of the result, such as "levelWon". This isn't the name of the event sent
  // beside it, which is "levelCompleted" for a win.
  Text LevelEvent;
  Number TotalAmount, CombosAmount, UniqueCombosAmount;
  // One number for each pair of the four kinds, a kind with itself included: four kinds make ten
  // pairs.
  Number RocketRocketCombo, RocketSeekerCombo, RocketBombCombo, RocketMagicCombo, BombBombCombo,
      BombSeekerCombo, BombMagicCombo, MagicMagicCombo, MagicSeekerCombo, SeekerSeekerCombo;
  Number RocketsInSoloTotal, SeerkersInSoloTotal, BombsInSoloTotal, MagicsInSoloTotal;
  // A count has to be both assigned in the constructor and listed here to be reported.
  void fields(Fields& f) {
    BasicEvent::fields(f);
    f("LevelEvent", LevelEvent), f("TotalAmount", TotalAmount), f("CombosAmount", CombosAmount);
    f("UniqueCombosAmount", UniqueCombosAmount);
    f("RocketRocketCombo", RocketRocketCombo), f("RocketSeekerCombo", RocketSeekerCombo);
    f("RocketBombCombo", RocketBombCombo), f("RocketMagicCombo", RocketMagicCombo);
    f("BombBombCombo", BombBombCombo), f("BombSeekerCombo", BombSeekerCombo);
    f("BombMagicCombo", BombMagicCombo), f("MagicMagicCombo", MagicMagicCombo);
    f("MagicSeekerCombo", MagicSeekerCombo), f("SeekerSeekerCombo", SeekerSeekerCombo);
    f("RocketsInSoloTotal", RocketsInSoloTotal), f("SeerkersInSoloTotal", SeerkersInSoloTotal);
    f("BombsInSoloTotal", BombsInSoloTotal), f("MagicsInSoloTotal", MagicsInSoloTotal);
  }
};

// Taps and swaps that the board didn't accept, split by the pieces concerned. The logger sends it
// for early levels only.
struct InvalidInputEvent : BasicEvent {
  InvalidInputEvent() = default;
  InvalidInputEvent(const play::ILevelAttempt& attempt, LevelSessionResult result);
  Text LevelEvent;
  Number InvalidTapsNormalPieces, InvalidTapsOtherPieces, InvalidSwapsNormalSameColor,
      InvalidSwapsNormalDifferentColor, InvalidSwapsIncludingOtherPieces;
  void fields(Fields& f) {
    BasicEvent::fields(f);
    f("LevelEvent", LevelEvent), f("InvalidTapsNormalPieces", InvalidTapsNormalPieces);
    f("InvalidTapsOtherPieces", InvalidTapsOtherPieces);
    f("InvalidSwapsNormalSameColor", InvalidSwapsNormalSameColor);
    f("InvalidSwapsNormalDifferentColor", InvalidSwapsNormalDifferentColor);
    f("InvalidSwapsIncludingOtherPieces", InvalidSwapsIncludingOtherPieces);
  }
};

// Writes the progress into events in one place, so their constructors need no access to the
// progress model.
class MainLevelsEventDecorator final : public IEventDecorator<BasicEvent> {
 public:
  explicit MainLevelsEventDecorator(const IMainProgressionModel& mainProgression)
      : mainProgression_(mainProgression) {}
  // Progress is zero-based, so a new player at 0 is reported as 1.
  void Decorate(BasicEvent& event) override { event.UserProgression = mainProgression_.Progress() + 1; }

 private:
  const IMainProgressionModel& mainProgression_;
};

// Listens to the level sessions and turns three of their steps into events: the start of an
// attempt, a continue and the final result. It keeps nothing between the calls; what it needs
// comes with the session data.
class MainLevelEventsLogger final : public ILevelSessionAnalyticsObserver {
 public:
  MainLevelEventsLogger(IAnalytics& analytics, IExternalAnalytics& externalAnalytics,
                        const IMainProgressionModel& mainProgression)
      : analytics_(analytics), externalAnalytics_(externalAnalytics), mainProgression_(mainProgression) {}
  // Takes sessions of any context. The choice is made later, by whether the session data has main
  // level metrics.
  bool IsObservingContext(const LevelPlayingContext&) const override { return true; }
  void ReceivedSessionStarted(const ILevelSessionData&) override {}
  // Leaving before the attempt sends nothing from this call.
  void ReceivedAbandonedPreAttempt(const ILevelSessionData&) override {}
  void ReceivedAttemptStarted(const ILevelSessionData& data) override;
  void ReceivedContinue(const ILevelSessionData& data) override;
  void ReceivedFinalResult(const ILevelSessionData& data) override;
  void ReceivedSessionEnded(const ILevelSessionData&) override {}

 private:
  // Kept as references, so the services must live at least as long as the logger.
  IAnalytics& analytics_;
  IExternalAnalytics& externalAnalytics_;
  const IMainProgressionModel& mainProgression_;
};

}  // namespace Dunmere::MainLevelsAnalytics
