#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "cloud/api/Profiles.h"
#include "engine/types/Fields.h"
#include "engine/types/Types.h"

// Teams and who belongs to them.
namespace QuellarModules::QuellarCloud::Api {

struct TeamUserDTO : ProfileDTO {
  std::int32_t Score = 0, Helps = 0;
  void fields(engine::Fields& f) {
    ProfileDTO::fields(f);
    f("score", Score), f("helps", Helps);
  }
};

struct TeamDTO {
  enum class TypeEnum : std::int32_t { open = 0, closed = 1 };
  TypeEnum Type{};
  std::optional<std::string> Id, Name, Description, Banner;
  std::int32_t RequiredLevel = 0;
  std::optional<std::string> Owner;
  std::optional<std::vector<TeamUserDTO>> Members;
  std::int32_t MembersCount = 0;
  std::optional<std::string> Country;
  std::int32_t Score = 0, Helps = 0;
  void fields(engine::Fields& f) {
    f("type", Type), f("_id", Id), f("name", Name), f("description", Description), f("banner", Banner),
        f("requiredLevel", RequiredLevel), f("owner", Owner), f("members", Members),
        f("membersCount", MembersCount), f("country", Country), f("score", Score), f("helps", Helps);
  }
};
using TeamDTOTypeEnum = TeamDTO::TypeEnum;
ENUM(TeamDTOTypeEnum, open, closed)

struct TeamIdDTO {
  std::optional<std::string> Id;
  void fields(engine::Fields& f) { f("_id", Id); }
};

struct TeamUserWithTeamDTO {
  std::optional<TeamUserDTO> Profile;
  std::optional<TeamDTO> Team;
  void fields(engine::Fields& f) { f("profile", Profile), f("team", Team); }
};

struct CreateTeamParametersTeam {
  std::optional<std::string> Name, Description, Type, Banner;
  std::int32_t RequiredLevel = 0;
  void fields(engine::Fields& f) {
    f("name", Name), f("description", Description), f("type", Type), f("banner", Banner),
        f("requiredLevel", RequiredLevel);
  }
};

struct CreateTeamParameters {
  std::optional<CreateTeamParametersTeam> Team;
  void fields(engine::Fields& f) { f("team", Team); }
};

struct CreateTeamResult {
  std::optional<TeamIdDTO> Team;
  void fields(engine::Fields& f) { f("team", Team); }
};

struct UpdateTeamParameters {
  std::optional<CreateTeamParametersTeam> Team;
  void fields(engine::Fields& f) { f("team", Team); }
};

struct GetTeamParameters {
  std::optional<std::string> TeamId;
  std::optional<std::vector<std::string>> Fields;
  void fields(engine::Fields& f) { f("teamId", TeamId), f("fields", Fields); }
};

struct GetTeamResult {
  std::optional<TeamDTO> Team;
  void fields(engine::Fields& f) { f("team", Team); }
};

struct TeamSearchFilterDTO {
  std::optional<std::string> Country, Name;
  std::optional<std::int32_t> MaxRequiredLevel;
  std::optional<bool> Full;
  std::optional<std::string> Type;
  void fields(engine::Fields& f) {
    f("country", Country), f("name", Name), f("maxRequiredLevel", MaxRequiredLevel), f("full", Full),
        f("type", Type);
  }
};

struct SearchTeamParameters {
  std::optional<TeamSearchFilterDTO> Filters;
  std::optional<std::string> SortField;
  std::optional<bool> Descending;
  std::optional<std::int32_t> MaxResults;
  void fields(engine::Fields& f) {
    f("filters", Filters), f("sortField", SortField), f("descending", Descending),
        f("maxResults", MaxResults);
  }
};

struct SearchTeamResult {
  std::optional<std::vector<TeamDTO>> Teams;
  void fields(engine::Fields& f) { f("teams", Teams); }
};

struct JoinTeamParameters {
  std::optional<std::string> TeamId;
  void fields(engine::Fields& f) { f("teamId", TeamId); }
};

struct JoinTeamRequestParameters {
  std::optional<std::string> TeamId;
  void fields(engine::Fields& f) { f("teamId", TeamId); }
};

struct RespondToTeamJoinRequestParameters {
  std::optional<std::string> RequestId;
  void fields(engine::Fields& f) { f("requestId", RequestId); }
};

struct JoinRequestDTO {
  std::optional<std::string> Id, CreatedAt;
  std::optional<ProfileDTO> Profile;
  void fields(engine::Fields& f) { f("_id", Id), f("createdAt", CreatedAt), f("profile", Profile); }
};

struct GetJoinTeamRequestsResult {
  std::optional<std::vector<JoinRequestDTO>> JoinRequests;
  void fields(engine::Fields& f) { f("joinRequests", JoinRequests); }
};

struct CreateTeamInviteParameters {
  std::optional<std::string> InvitedProfileId;
  void fields(engine::Fields& f) { f("invitedProfileId", InvitedProfileId); }
};

struct RespondToTeamInviteParameters {
  std::optional<std::string> InviteId;
  void fields(engine::Fields& f) { f("inviteId", InviteId); }
};

struct AcceptTeamInviteResult {
  std::optional<std::string> Outcome;
  void fields(engine::Fields& f) { f("outcome", Outcome); }
};

struct TeamInviteDTO {
  std::optional<std::string> Id, CreatedAt;
  std::optional<ProfileDTO> Inviter;
  std::optional<TeamDTO> Team;
  void fields(engine::Fields& f) {
    f("_id", Id), f("createdAt", CreatedAt), f("inviter", Inviter), f("team", Team);
  }
};

struct GetTeamInvitesResult {
  std::optional<std::vector<TeamInviteDTO>> Invites;
  void fields(engine::Fields& f) { f("invites", Invites); }
};

struct RemoveTeamMemberParameters {
  std::optional<std::string> ProfileId;
  void fields(engine::Fields& f) { f("profileId", ProfileId); }
};

struct ChangeTeamOwnerParameters {
  std::optional<std::string> NewOwnerId;
  void fields(engine::Fields& f) { f("newOwnerId", NewOwnerId); }
};

struct GetFriendsInTeamsResult {
  std::optional<std::vector<TeamUserWithTeamDTO>> Friends;
  void fields(engine::Fields& f) { f("friends", Friends); }
};

struct GetTeamLeaderboardParameters {
  std::optional<std::string> Country;
  std::optional<std::int32_t> MaxResults;
  void fields(engine::Fields& f) { f("country", Country), f("maxResults", MaxResults); }
};

struct GetTeamLeaderboardResult {
  std::optional<std::vector<TeamDTO>> Teams;
  void fields(engine::Fields& f) { f("teams", Teams); }
};

struct GetTeamUserLeaderboardParameters {
  std::optional<std::string> Country;
  std::optional<std::int32_t> MaxResults;
  void fields(engine::Fields& f) { f("country", Country), f("maxResults", MaxResults); }
};

struct GetTeamUserLeaderboardResult {
  std::optional<std::vector<TeamUserWithTeamDTO>> Profiles;
  void fields(engine::Fields& f) { f("profiles", Profiles); }
};

struct TeamInboxGetNewCountParameters {
  std::optional<std::string> LastReceivedInboxTimestamp;
  void fields(engine::Fields& f) { f("lastReceivedInboxTimestamp", LastReceivedInboxTimestamp); }
};

struct TeamInboxGetNewCountResult {
  std::int32_t Invites = 0, JoinRequests = 0;
  void fields(engine::Fields& f) { f("invites", Invites), f("joinRequests", JoinRequests); }
};

}  // namespace QuellarModules::QuellarCloud::Api
