/*
 * Defines the parameters and results exchanged with the competition endpoints as plain structs.
 * Each struct has a fields method that passes its members, with their wire names, to an
 * engine::Fields visitor, so one method describes the whole layout. Structs that extend another
 * call the base's fields first and then add their own. Members that may be absent are
 * std::optional, while plain numbers and enums start at zero or the value given here.
 */
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "cloud/api/Users.h"
#include "engine/types/Fields.h"
#include "engine/types/Types.h"

// Tournaments, level dashes, social challenges and leaderboards.
namespace QuellarModules::QuellarCloud::Api {

struct TournamentReferenceParameters {
  std::int32_t PeriodId = 0;
  // Tournament ids are 64 bits wide and period ids 32. An id such as 3000000000 would not fit in
  // an int32, whose maximum is 2147483647.
  std::int64_t TournamentId = 0;
  void fields(engine::Fields& f) { f("periodId", PeriodId), f("tournamentId", TournamentId); }
};

struct TournamentJoinParameters {
  enum class TournamentTypeEnum : std::int32_t { Unknown = 0, Bronze = 1, Silver = 2, Gold = 3 };
  // Value-initialised to 0, which is Unknown in this enum.
  TournamentTypeEnum TournamentType{};
  void fields(engine::Fields& f) { f("tournamentType", TournamentType); }
};
using TournamentJoinParametersTournamentTypeEnum = TournamentJoinParameters::TournamentTypeEnum;
// Repeats the enumerators by hand, so a new one has to be added in both places.
ENUM(TournamentJoinParametersTournamentTypeEnum, Unknown, Bronze, Silver, Gold)

struct LeaderboardSubmitDTO {
  std::int32_t Score = 0, Leaderboard = 0;
  void fields(engine::Fields& f) { f("score", Score), f("leaderboard", Leaderboard); }
};

// The reference to the tournament together with the score to hand in.
struct TournamentSubmitParameters {
  std::int32_t PeriodId = 0;
  std::int64_t TournamentId = 0;
  std::optional<LeaderboardSubmitDTO> Score;
  void fields(engine::Fields& f) {
    // The name "score" occurs on two levels: here it holds a LeaderboardSubmitDTO, whose own
    // "score" is the number.
    f("periodId", PeriodId), f("tournamentId", TournamentId), f("score", Score);
  }
};

struct TournamentEntryDTO {
  // The two ids are optional independently of each other, so an entry can carry either, both or
  // neither. Test before dereferencing.
  std::optional<std::string> UserId, DeviceId;
  std::optional<std::map<std::string, std::int32_t>> Scores;
  void fields(engine::Fields& f) { f("userId", UserId), f("deviceId", DeviceId), f("scores", Scores); }
};

struct TournamentResult {
  // An optional list tells an absent list from an empty one; both cases need handling before the
  // entries are read.
  std::optional<std::vector<TournamentEntryDTO>> Entries;
  std::optional<std::vector<BasicCloudUserDTO>> Users;
  std::int32_t PeriodId = 0;
  std::int64_t TournamentId = 0;
  std::int32_t Ends = 0, Closes = 0;
  void fields(engine::Fields& f) {
    f("entries", Entries), f("users", Users), f("periodId", PeriodId), f("tournamentId", TournamentId),
        f("ends", Ends), f("closes", Closes);
  }
};

// The tournament data plus the outcome of presenting it, laid out as one flat set of fields.
struct TournamentPresentResult : TournamentResult {
  enum class PresentResultEnum : std::int32_t {
    Unknown = -2,
    NoValidEntry = -1,
    TournamentActive = 0,
    Presented = 1,
    PreviouslyPresented = 2
  };
  // Starts as 0, which is TournamentActive and not Unknown, since Unknown is -2 here. A result
  // that was never filled in therefore looks like a running tournament.
  PresentResultEnum PresentResult{};
  void fields(engine::Fields& f) {
    // Needed because this fields hides the base's version; without the call the inherited members
    // would be left out. The method isn't virtual, so a call through a TournamentResult reference
    // would skip presentResult.
    TournamentResult::fields(f);
    f("presentResult", PresentResult);
  }
};
using TournamentPresentResultPresentResultEnum = TournamentPresentResult::PresentResultEnum;
ENUM(TournamentPresentResultPresentResultEnum, Unknown, NoValidEntry, TournamentActive, Presented,
     PreviouslyPresented)

struct LeaderboardsGetParameters {
  std::int32_t Leaderboard = 0;
  void fields(engine::Fields& f) { f("leaderboard", Leaderboard); }
};

// What LeaderboardSubmitDTO holds, plus the user the score belongs to.
struct LeaderboardScoreDTO {
  std::int32_t Score = 0;
  std::optional<std::string> UserId;
  std::int32_t Leaderboard = 0;
  void fields(engine::Fields& f) { f("score", Score), f("userId", UserId), f("leaderboard", Leaderboard); }
};

struct LeaderboardsGetResult {
  // Keyed by string, although a leaderboard is an int32 in the other structs, so a lookup needs
  // the number as text. Each key has a list of scores.
  std::optional<std::map<std::string, std::vector<LeaderboardScoreDTO>>> Scores;
  void fields(engine::Fields& f) { f("scores", Scores); }
};

struct LeaderboardSubmitParameters {
  std::optional<LeaderboardSubmitDTO> Score;
  void fields(engine::Fields& f) { f("score", Score); }
};

struct LeaderboardSubmitResult {
  // Optional, so a reply can come without a score; test it before use.
  std::optional<LeaderboardScoreDTO> Score;
  void fields(engine::Fields& f) { f("score", Score); }
};

// Also the base of the join and submit parameters, so a field added here is sent with those too.
struct StarTournamentStatusParameters {
  std::optional<std::string> FeatureId;
  void fields(engine::Fields& f) { f("featureId", FeatureId); }
};

// As an aggregate it takes the base first: {{"x"}, 5} sets FeatureId to "x" and Level to 5.
struct StarTournamentJoinParameters : StarTournamentStatusParameters {
  std::int32_t Level = 0;
  void fields(engine::Fields& f) {
    StarTournamentStatusParameters::fields(f);
    f("level", Level);
  }
};

struct StarTournamentSubmitParameters : StarTournamentStatusParameters {
  std::int32_t Stars = 0, LevelId = 0;
  void fields(engine::Fields& f) {
    StarTournamentStatusParameters::fields(f);
    f("stars", Stars), f("levelId", LevelId);
  }
};

struct StarTournamentEntryDTO {
  std::optional<std::string> UserId, DeviceId;
  std::int32_t Stars = 0, MaxLevel = 0;
  void fields(engine::Fields& f) {
    f("userId", UserId), f("deviceId", DeviceId), f("stars", Stars), f("maxLevel", MaxLevel);
  }
};

// A competitor's entry extended by the tournament id, which the entries in
// StarTournamentCompetitorsDTO don't carry.
struct StarTournamentPlayerEntryDTO : StarTournamentEntryDTO {
  std::int64_t TournamentId = 0;
  void fields(engine::Fields& f) {
    StarTournamentEntryDTO::fields(f);
    f("tournamentId", TournamentId);
  }
};

struct StarTournamentCompetitorsDTO {
  std::optional<std::vector<StarTournamentEntryDTO>> Entries;
  // These are BasicCloudUserDTO, while the level dash lists CloudUserDTO, so code for one doesn't
  // take the other.
  std::optional<std::vector<BasicCloudUserDTO>> Users;
  void fields(engine::Fields& f) { f("entries", Entries), f("users", Users); }
};

struct StarTournamentStatusResult {
  // Entry and Competitors are optional separately; having one doesn't imply having the other.
  std::optional<StarTournamentPlayerEntryDTO> Entry;
  std::optional<StarTournamentCompetitorsDTO> Competitors;
  std::optional<std::string> FeatureId;
  // 64 bits wide, unlike Ends and Closes in TournamentResult, so it must not be narrowed to their
  // type.
  std::int64_t EndAt = 0;
  void fields(engine::Fields& f) {
    f("entry", Entry), f("competitors", Competitors), f("featureId", FeatureId), f("endAt", EndAt);
  }
};

struct StarTournamentPresentResult {
  // The same names and numbers as in TournamentPresentResult, but a distinct type: converting
  // between them takes a cast.
  enum class PresentResultEnum : std::int32_t {
    Unknown = -2,
    NoValidEntry = -1,
    TournamentActive = 0,
    Presented = 1,
    PreviouslyPresented = 2
  };
  // Zero again means TournamentActive, not Unknown.
  PresentResultEnum PresentResult{};
  std::optional<StarTournamentCompetitorsDTO> Competitors;
  void fields(engine::Fields& f) { f("presentResult", PresentResult), f("competitors", Competitors); }
};
using StarTournamentPresentResultPresentResultEnum = StarTournamentPresentResult::PresentResultEnum;
ENUM(StarTournamentPresentResultPresentResultEnum, Unknown, NoValidEntry, TournamentActive, Presented,
     PreviouslyPresented)

struct LevelDashStatusParameters {
  std::optional<std::string> FeatureId;
  void fields(engine::Fields& f) { f("featureId", FeatureId); }
};

struct LevelDashJoinParameters : LevelDashStatusParameters {
  std::int32_t Level = 0;
  void fields(engine::Fields& f) {
    LevelDashStatusParameters::fields(f);
    f("level", Level);
  }
};

struct LevelDashSubmitParameters : LevelDashStatusParameters {
  std::int32_t LevelId = 0;
  void fields(engine::Fields& f) {
    LevelDashStatusParameters::fields(f);
    f("levelId", LevelId);
  }
};

// Carries the tournament id in every entry, unlike the star tournament's competitor entries.
struct LevelDashEntryDTO {
  std::optional<std::string> UserId, DeviceId;
  std::int32_t MaxLevel = 0;
  std::int64_t TournamentId = 0;
  void fields(engine::Fields& f) {
    f("userId", UserId), f("deviceId", DeviceId), f("maxLevel", MaxLevel), f("tournamentId", TournamentId);
  }
};

struct LevelDashCompetitorsDTO {
  std::optional<std::vector<LevelDashEntryDTO>> Entries;
  std::optional<std::vector<CloudUserDTO>> Users;
  void fields(engine::Fields& f) { f("entries", Entries), f("users", Users); }
};

struct LevelDashResult {
  enum class RewardStatusEnum : std::int32_t {
    // Present only in this enum. Despite its name it isn't the initial value.
    Default = -100,
    Unknown = -2,
    NoValidEntry = -1,
    TournamentActive = 0,
    Presented = 1,
    PreviouslyPresented = 2
  };
  // Value-initialised to 0, so it starts as TournamentActive and not as Default, which is -100.
  RewardStatusEnum RewardStatus{};
  std::optional<LevelDashEntryDTO> Entry;
  std::optional<std::string> FeatureId;
  std::int64_t EndAt = 0;
  std::optional<LevelDashCompetitorsDTO> Competitors;
  void fields(engine::Fields& f) {
    f("rewardStatus", RewardStatus), f("entry", Entry), f("featureId", FeatureId), f("endAt", EndAt),
        f("competitors", Competitors);
  }
};
using LevelDashResultRewardStatusEnum = LevelDashResult::RewardStatusEnum;
// The order follows the enum above, and a value added there has to be added here as well.
ENUM(LevelDashResultRewardStatusEnum, Default, Unknown, NoValidEntry, TournamentActive, Presented,
     PreviouslyPresented)

struct SocialChallengeVersionParameters {
  std::int32_t ChallengeVersion = 0;
  void fields(engine::Fields& f) { f("challengeVersion", ChallengeVersion); }
};

struct SocialChallengeStatusParameters : SocialChallengeVersionParameters {
  bool IsPlaying = false;
  // A date in text form, passed on as it is; nothing here parses or checks it.
  std::optional<std::string> ExpirationDate;
  void fields(engine::Fields& f) {
    SocialChallengeVersionParameters::fields(f);
    f("isPlaying", IsPlaying), f("expirationDate", ExpirationDate);
  }
};

struct SocialChallengeSubmitChestParameters : SocialChallengeVersionParameters {
  std::int32_t ChestRank = 0;
  void fields(engine::Fields& f) {
    SocialChallengeVersionParameters::fields(f);
    f("chestRank", ChestRank);
  }
};

// Differs from the chest variant in just one field: "levelId" in place of "chestRank".
struct SocialChallengeSubmitLevelParameters : SocialChallengeVersionParameters {
  std::int32_t LevelId = 0;
  void fields(engine::Fields& f) {
    SocialChallengeVersionParameters::fields(f);
    f("levelId", LevelId);
  }
};

struct SocialChallengePlayerDTO {
  std::optional<std::string> UserId;
  std::int32_t HighestLevelCompleted = 0;
  void fields(engine::Fields& f) { f("userId", UserId), f("highestLevelCompleted", HighestLevelCompleted); }
};

struct SocialChallengeGetResult {
  std::optional<std::vector<CloudUserDTO>> Users;
  std::optional<std::vector<SocialChallengePlayerDTO>> Entries;
  void fields(engine::Fields& f) { f("users", Users), f("entries", Entries); }
};

struct SocialChallengeUserEntryDTO {
  // All four start at 0, so a zero here can't be told from a value that was never set. Whether
  // there is an entry at all is shown by the optional that holds it.
  std::int32_t ChallengeId = 0, ChallengeEntryId = 0, HighestLevelCompleted = 0, HighestChestOpened = 0;
  void fields(engine::Fields& f) {
    f("challengeId", ChallengeId), f("challengeEntryId", ChallengeEntryId),
        f("highestLevelCompleted", HighestLevelCompleted), f("highestChestOpened", HighestChestOpened);
  }
};

struct SocialChallengeStatusResult {
  std::int32_t SecondsLeft = 0;
  // Empty when the reply has no entry for the user, so check it before reading any progress.
  std::optional<SocialChallengeUserEntryDTO> UserEntry;
  void fields(engine::Fields& f) { f("secondsLeft", SecondsLeft), f("userEntry", UserEntry); }
};

struct SocialChallengeReseatResult {
  std::optional<SocialChallengeUserEntryDTO> UserEntry;
  void fields(engine::Fields& f) { f("userEntry", UserEntry); }
};

struct SocialChallengeSubmitResult {
  // False until set, so a result that was not filled in reads as not submitted.
  bool Submitted = false;
  void fields(engine::Fields& f) { f("submitted", Submitted); }
};

}  // namespace QuellarModules::QuellarCloud::Api
