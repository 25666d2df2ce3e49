/*
 * Lists the endpoints as macros that take another macro, X, and apply it to each row.
 * RequestFactory.h expands the whole list three times: for the forward declarations of the
 * records, for the interface and for the overriding declarations. A family's source file then
 * expands its own part with REQUEST, which defines the requests. In a row, Name is glued into
 * class and method names, Mode must be an enumerator of AuthenticationMode, and both records must
 * be structs in the Api namespace. Rows are joined by backslashes, so a // comment inside a list
 * would swallow the rows after it.
 */
#pragma once

// Everything that the game web service can be asked: name, path, whose credentials it takes, what is sent and
// what comes back. Requests and their factory are made of these lines.

// clang-format off
#define ENDPOINTS_OF_USERS(X) \
  X(BackupSave, "/devices/v1/backup/save", Device, NullParameters, NullResult) \
  X(CreateOrUpdateDevice, "/devices/v1/create-or-update", DeviceRegistration, CreateOrUpdateDeviceParameters, CreateOrUpdateDeviceResult) \
  X(CreateOrUpdateUser, "/users/v4/create-or-update", Device, CreateOrUpdateUserParameters, CreateOrUpdateUserResult) \
  X(GetFriendsData, "/game/v1/user-settings/get-friends", User, NullParameters, GetFriendsDataResult) \
  X(LogoutFromCurrentDevice, "/users/v1/logout-from-current-device", User, NullParameters, NullResult) \
  X(LogoutFromDeviceUser, "/users/v1/logout-from-device", User, NullParameters, NullResult) \
  X(UserDelete, "/users/v1/delete", User, NullParameters, NullResult) \
  X(UserDelete2, "/users/v2/delete", Device, UserDeleteParameters, NullResult) \
  X(UserSettingsCreate, "/game/v1/user-settings/create", User, UserSettingsParameters, UserSettingsResult) \
  X(UserSettingsDelete, "/game/v1/user-settings/delete", User, NullParameters, NullResult) \
  X(UserSettingsGet, "/game/v1/user-settings/get", User, NullParameters, UserSettingsResult) \
  X(UserSettingsPath, "/game/v2/user-settings/patch", User, UserSettingsPatchParameters, UserSettingsResult) \
  X(UserSettingsUpdate, "/game/v1/user-settings/update", User, UserSettingsParameters, UserSettingsResult)

// All of these take the device's credentials. Creating and updating send the same record, and
// together with GetProfile they answer with the same ProfileResult, so a key added to either
// record reaches each endpoint that shares it. GetProfile and GetProfileInbox send NullParameters:
// the caller has no field in which to name a profile. A record may stand in several rows because
// the expansion only forward-declares it, and repeating such a declaration is allowed.
#define ENDPOINTS_OF_PROFILES(X) \
  X(CreateProfile, "/profile/v1/create", Device, CreateOrUpdateProfileParameters, ProfileResult) \
  X(GetProfile, "/profile/v1/get", Device, NullParameters, ProfileResult) \
  X(GetProfileInbox, "/profile/v1/inbox/get", Device, NullParameters, InboxGetResult) \
  X(UpdateProfile, "/profile/v1/update", Device, CreateOrUpdateProfileParameters, ProfileResult) \
  X(UseProfileInboxItem, "/profile/v1/inbox/useItem", Device, InboxUseItemParameters, NullResult)

// The version in a path belongs to that endpoint and not to the family: configuration and
// scheduled features are at v3 while the other four are at v1. Changing a version therefore means
// editing one row, and its records too if the format differs. Each row here has a parameters
// record and a result record of its own, all of them defined in Content.h, which is why
// Content.cpp needs no other header of records.
#define ENDPOINTS_OF_CONTENT(X) \
  X(AbTestsGet, "/game/v1/ab-tests/get", Device, AbTestsGetParameters, AbTestsGetResult) \
  X(AbTestsInfo, "/game/v1/ab-tests/info", Device, AbTestsGetInfoParameters, AbTestsInfoResult) \
  X(AssetBundlesGet, "/game/v1/asset-bundles/get", Device, AssetBundlesGetParameters, AssetBundlesGetResult) \
  X(ConfigurationGet, "/game/v3/configuration/get", Device, ConfigurationGetParameters, ConfigurationGetResult) \
  X(FeaturesGet, "/game/v1/features/get", Device, FeaturesGetParameters, FeaturesGetResult) \
  X(ScheduledFeaturesGet, "/game/v3/scheduled-features/get", Device, ScheduledFeaturesGetParameters, ScheduledFeaturesGetResult)

// Accepting and rejecting share one parameters record, both for invites and for join requests, but
// only AcceptInviteToTeam answers with data of its own; the other three give NullResult. Mind how
// names grow: the row JoinTeam makes the class JoinTeamRequest and the method
// CreateJoinTeamRequest, while the row JoinTeamRequest makes JoinTeamRequestRequest and
// CreateJoinTeamRequestRequest. The two methods differ by one word but call different paths,
// /team/v1/join and /team/v1/join/request. GetTeamUserLeaderboard likewise has a path that speaks
// of profiles, so search by path as well as by name.
#define ENDPOINTS_OF_TEAMS(X) \
  X(AcceptInviteToTeam, "/team/v1/invite/accept", Device, RespondToTeamInviteParameters, AcceptTeamInviteResult) \
  X(AcceptTeamJoinRequest, "/team/v1/join/accept", Device, RespondToTeamJoinRequestParameters, NullResult) \
  X(ChangeTeamOwner, "/team/v1/change-owner", Device, ChangeTeamOwnerParameters, NullResult) \
  X(CreateInviteToTeam, "/team/v1/invite/create", Device, CreateTeamInviteParameters, NullResult) \
  X(CreateTeam, "/team/v1/create", Device, CreateTeamParameters, CreateTeamResult) \
  X(GetFriendsInTeams, "/team/v1/get-friends", Device, NullParameters, GetFriendsInTeamsResult) \
  X(GetInboxNewItemsCount, "/team/v1/inbox/get-new-count", Device, TeamInboxGetNewCountParameters, TeamInboxGetNewCountResult) \
  X(GetInvitesToTeam, "/team/v1/invite/get", Device, NullParameters, GetTeamInvitesResult) \
  X(GetJoinTeamRequests, "/team/v1/join/get", Device, NullParameters, GetJoinTeamRequestsResult) \
  X(GetTeam, "/team/v1/get", Device, GetTeamParameters, GetTeamResult) \
  X(GetTeamLeaderboard, "/team/v1/leaderboard/get", Device, GetTeamLeaderboardParameters, GetTeamLeaderboardResult) \
  X(GetTeamUserLeaderboard, "/team/v1/profile-leaderboard/get", Device, GetTeamUserLeaderboardParameters, GetTeamUserLeaderboardResult) \
  X(JoinTeam, "/team/v1/join", Device, JoinTeamParameters, NullResult) \
  X(JoinTeamRequest, "/team/v1/join/request", Device, JoinTeamRequestParameters, NullResult) \
  X(LeaveTeam, "/team/v1/leave", Device, NullParameters, NullResult) \
  X(RejectInviteToTeam, "/team/v1/invite/reject", Device, RespondToTeamInviteParameters, NullResult) \
  X(RejectTeamJoinRequest, "/team/v1/join/reject", Device, RespondToTeamJoinRequestParameters, NullResult) \
  X(RemoveTeamMember, "/team/v1/remove-member", Device, RemoveTeamMemberParameters, NullResult) \
  X(SearchTeam, "/team/v1/search", Device, SearchTeamParameters, SearchTeamResult) \
  X(UpdateTeam, "/team/v1/update", Device, UpdateTeamParameters, NullResult)

// The rows with Tier in their names use the v2 paths of helps, and the plain booster rows use v1.
// The two sets partly share records: both claims send ClaimBoostersInTeamParameters but get
// different results, and both requests get RequestBoostersInTeamResult but send different records.
// Sending differs as well, since SendTierBoosterInTeam answers with RequestBoostersInTeamResult
// and SendBoosterInTeam with NullResult. A change to a shared record thus touches v1 and v2
// together.
#define ENDPOINTS_OF_TEAM_HELP(X) \
  X(ClaimBoostersInTeam, "/team/v1/helps/claim", Device, ClaimBoostersInTeamParameters, ClaimBoostersInTeamResult) \
  X(ClaimLevelHelpReward, "/team/v1/level-help/claim", Device, ClaimLevelHelpParameters, ClaimLevelHelpResult) \
  X(ClaimTierBoostersInTeam, "/team/v2/helps/claim", Device, ClaimBoostersInTeamParameters, ClaimTierBoostersInTeamResult) \
  X(CreateLevelHelpRequest, "/team/v1/level-help/request", Device, CreateLevelHelpRequestParameters, CreateLevelHelpRequestResult) \
  X(GetLevelHelpRequestByProfile, "/team/v1/level-help/get-by-profile", Device, NullParameters, GetLevelHelpRequestByProfileResult) \
  X(GetTeamChat, "/team/v1/chat/get", Device, GetTeamChatParameters, GetTeamChatResult) \
  X(RequestBoostersInTeam, "/team/v1/helps/request", Device, RequestBoostersInTeamParameters, RequestBoostersInTeamResult) \
  X(RequestLivesInTeam, "/team/v1/lives/request", Device, RequestLivesInTeamParameters, RequestLivesInTeamResult) \
  X(RequestTierBoostersInTeam, "/team/v2/helps/request", Device, RequestTierBoostersInTeamParameters, RequestBoostersInTeamResult) \
  X(SendBoosterInTeam, "/team/v1/helps/send", Device, SendBoosterInTeamParameters, NullResult) \
  X(SendLifeInTeam, "/team/v1/lives/send", Device, SendLifeInTeamParameters, NullResult) \
  X(SendTeamChatMessage, "/team/v1/chat/send", Device, SendTeamChatMessageParameters, NullResult) \
  X(SendTierBoosterInTeam, "/team/v2/helps/send", Device, SendTierBoosterInTeamParameters, RequestBoostersInTeamResult) \
  X(UpdateLevelHelpRequestAttempt, "/team/v1/level-help/attempt-update", Device, UpdateLevelHelpRequestParameters, UpdateLevelHelpRequestResult)

// Credentials are mixed in this family: the leaderboard and social challenge rows take the user's,
// while level dash, star tournament and tournament rows take the device's. A new row should follow
// the endpoint it calls and not its neighbour. The four level dash rows all answer with
// LevelDashResult, and four of the five tournament rows with TournamentResult. Star tournaments
// mix versions, with join and submit-score at v2 and present and status at v1. TournamentStatus
// sends no record, whereas TournamentGet needs a TournamentReferenceParameters.
#define ENDPOINTS_OF_COMPETITIONS(X) \
  X(LeaderboardsGet, "/game/v1/leaderboards/get", User, LeaderboardsGetParameters, LeaderboardsGetResult) \
  X(LeaderboardsSubmit, "/game/v1/leaderboards/submit", User, LeaderboardSubmitParameters, LeaderboardSubmitResult) \
  X(LevelDashJoin, "/game/v1/level-dash/join", Device, LevelDashJoinParameters, LevelDashResult) \
  X(LevelDashRewardStatus, "/game/v1/level-dash/reward-status", Device, LevelDashStatusParameters, LevelDashResult) \
  X(LevelDashStatus, "/game/v1/level-dash/status", Device, LevelDashStatusParameters, LevelDashResult) \
  X(LevelDashSubmitScore, "/game/v1/level-dash/submit-score", Device, LevelDashSubmitParameters, LevelDashResult) \
  X(SocialChallengeGet, "/game/v1/social-challenge/get", User, SocialChallengeVersionParameters, SocialChallengeGetResult) \
  X(SocialChallengeReseat, "/game/v1/social-challenge/reseat", User, SocialChallengeVersionParameters, SocialChallengeReseatResult) \
  X(SocialChallengeStatus, "/game/v1/social-challenge/status", User, SocialChallengeStatusParameters, SocialChallengeStatusResult) \
  X(SocialChallengeSubmitChest, "/game/v1/social-challenge/submitChest", User, SocialChallengeSubmitChestParameters, SocialChallengeSubmitResult) \
  X(SocialChallengeSubmitLevel, "/game/v1/social-challenge/submitLevel", User, SocialChallengeSubmitLevelParameters, SocialChallengeSubmitResult) \
  X(StarTournamentJoin, "/game/v2/star-tournament/join", Device, StarTournamentJoinParameters, StarTournamentStatusResult) \
  X(StarTournamentPresent, "/game/v1/star-tournament/present", Device, StarTournamentStatusParameters, StarTournamentPresentResult) \
  X(StarTournamentStatus, "/game/v1/star-tournament/status", Device, StarTournamentStatusParameters, StarTournamentStatusResult) \
  X(StarTournamentSubmitScore, "/game/v2/star-tournament/submit-score", Device, StarTournamentSubmitParameters, NullResult) \
  X(TournamentGet, "/game/v1/tournament/get", Device, TournamentReferenceParameters, TournamentResult) \
  X(TournamentJoin, "/game/v1/tournament/join", Device, TournamentJoinParameters, TournamentResult) \
  X(TournamentPresent, "/game/v1/tournament/present", Device, TournamentReferenceParameters, TournamentPresentResult) \
  X(TournamentStatus, "/game/v1/tournament/status", Device, NullParameters, TournamentResult) \
  X(TournamentSubmit, "/game/v1/tournament/submit", Device, TournamentSubmitParameters, TournamentResult)

// Two parallel sets stand here. Rows with Profile in their names use the v3 paths and answer with
// the GenericTournamentProfile records, in which an entry belongs to a profile; the others answer
// with records whose entries name a user and a device. Both sets send the same parameters records,
// so moving a caller from one to the other changes the type of its answer but not what it fills
// in. GenericTournamentPresentV2 differs from GenericTournamentPresent in its path alone. Both
// submits give NullResult, so new standings have to be asked for with a status request.
#define ENDPOINTS_OF_GENERIC_TOURNAMENTS(X) \
  X(GenericTournamentGetPastUnclaimed, "/game/v1/generic-tournament/get-past-unclaimed", Device, GenericTournamentGetPastUnclaimedParameters, GenericTournamentStatusResult) \
  X(GenericTournamentJoin, "/game/v1/generic-tournament/join", Device, GenericTournamentJoinParameters, GenericTournamentStatusResult) \
  X(GenericTournamentPresent, "/game/v1/generic-tournament/present", Device, GenericTournamentIdParameters, GenericTournamentPresentResult) \
  X(GenericTournamentPresentV2, "/game/v2/generic-tournament/present", Device, GenericTournamentIdParameters, GenericTournamentPresentResult) \
  X(GenericTournamentProfileGetPastUnclaimed, "/game/v3/generic-tournament/get-past-unclaimed", Device, GenericTournamentGetPastUnclaimedParameters, GenericTournamentProfileStatusResult) \
  X(GenericTournamentProfileJoin, "/game/v3/generic-tournament/join", Device, GenericTournamentJoinParameters, GenericTournamentProfileStatusResult) \
  X(GenericTournamentProfilePresent, "/game/v3/generic-tournament/present", Device, GenericTournamentIdParameters, GenericTournamentProfilePresentResult) \
  X(GenericTournamentProfileStatus, "/game/v3/generic-tournament/status", Device, GenericTournamentIdParameters, GenericTournamentProfileStatusResult) \
  X(GenericTournamentProfileSubmit, "/game/v3/generic-tournament/submit", Device, GenericTournamentSubmitParameters, NullResult) \
  X(GenericTournamentStatus, "/game/v1/generic-tournament/status", Device, GenericTournamentIdParameters, GenericTournamentStatusResult) \
  X(GenericTournamentSubmit, "/game/v1/generic-tournament/submit", Device, GenericTournamentSubmitParameters, NullResult)

// Claiming attachments comes in two forms: the row with All sends no record, and the other sends
// UserSupportConversationsClaimAttachmentsParameters; each has its own result. Applying and
// dismissing a backup send the same record, so only the path tells the service which is meant, and
// swapping the two rows' paths would still compile. The same holds for the whole list: the
// compiler checks names, modes and records, but a path is just text.
#define ENDPOINTS_OF_SUPPORT(X) \
  X(EmailSubscriptionsSubscribe, "/email-subscriptions/v1/subscribe", Device, EmailSubscriptionsSubscribeParameters, NullResult) \
  X(EngagementRewardClaim, "/game/v1/engagement-reward/claim", Device, EngagementRewardClaimParameters, EngagementRewardClaimResult) \
  X(EngagementRewardGet, "/game/v1/engagement-reward/get", Device, EngagementRewardGetParameters, EngagementRewardGetResult) \
  X(LevelRatingGet, "/game/v1/level-rating/get", Device, LevelRatingGetParameters, LevelRatingGetResult) \
  X(UserSupportConversationCheckUnread, "/game/v1/user-support-conversations/check-unread", Device, NullParameters, UserSupportConversationCheckUnreadResult) \
  X(UserSupportConversationsApplyBackup, "/game/v1/user-support-conversations/apply-backup", Device, UserSupportBackupParameters, NullResult) \
  X(UserSupportConversationsClaimAllAttachments, "/game/v1/user-support-conversations/claim-all-attachments", Device, NullParameters, UserSupportConversationsClaimAllAttachmentsResult) \
  X(UserSupportConversationsClaimAttachments, "/game/v1/user-support-conversations/claim-attachments", Device, UserSupportConversationsClaimAttachmentsParameters, UserSupportConversationsClaimAttachmentsResult) \
  X(UserSupportConversationsDismissBackup, "/game/v1/user-support-conversations/dismiss-backup", Device, UserSupportBackupParameters, NullResult) \
  X(UserSupportConversationsGeneratePartialUploadRequest, "/game/v1/user-support-conversations/generate-partial-upload-request", Device, NullParameters, UserSupportConversationsGeneratePartialUploadRequestResult) \
  X(UserSupportConversationsGetAll, "/game/v1/user-support-conversations/get-all", Device, NullParameters, UserSupportMessagesResult) \
  X(UserSupportConversationsSetConversationsRead, "/game/v1/user-support-conversations/set-conversation-read", Device, UserSupportConversationsSetConversationsReadParameters, NullResult) \
  X(UserSupportConversationsSubmit, "/game/v1/user-support-conversations/submit", Device, UserSupportConversationsSubmitParameters, UserSupportConversationsSubmitResult)

// Joins the families for RequestFactory.h. A family that is missing here but expanded with REQUEST
// does not compile, because RequestFactory then has no such method to define. One that is added
// here but expanded nowhere fails when linking, because the override is declared without a body.
// Expanding a family in two source files defines its methods twice, which the linker rejects too.
// The order of families and rows is also the order of the interface's virtual methods, so whatever
// uses the factory must be rebuilt after a change.
#define ENDPOINTS(X) \
  ENDPOINTS_OF_USERS(X) \
  ENDPOINTS_OF_PROFILES(X) \
  ENDPOINTS_OF_CONTENT(X) \
  ENDPOINTS_OF_TEAMS(X) \
  ENDPOINTS_OF_TEAM_HELP(X) \
  ENDPOINTS_OF_COMPETITIONS(X) \
  ENDPOINTS_OF_GENERIC_TOURNAMENTS(X) \
  ENDPOINTS_OF_SUPPORT(X)
// clang-format on
