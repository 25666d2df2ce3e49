#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "cloud/api/Profiles.h"
#include "engine/types/Fields.h"

// What members of a team write, give and ask for.
namespace QuellarModules::QuellarCloud::Api {

struct GetTeamChatParameters {
  std::optional<std::string> LastReceivedMessageId, LastReceivedMessageTimestamp;
  std::optional<std::int32_t> Limit;
  void fields(engine::Fields& f) {
    f("lastReceivedMessageId", LastReceivedMessageId),
        f("lastReceivedMessageTimestamp", LastReceivedMessageTimestamp), f("limit", Limit);
  }
};

struct ChatMessageDTO {
  std::optional<std::string> Id, Text;
  engine::Value Meta;
  std::optional<ProfileDTO> Sender;
  std::optional<std::string> Team, Type, CreatedAt;
  void fields(engine::Fields& f) {
    f("_id", Id), f("text", Text), f("meta", Meta), f("sender", Sender), f("team", Team), f("type", Type),
        f("createdAt", CreatedAt);
  }
};

struct ReceivedItemsDTO {
  std::optional<std::string> Sender, SendDate;
  void fields(engine::Fields& f) { f("sender", Sender), f("sendDate", SendDate); }
};

struct LivesRequestDTO {
  std::optional<std::string> Id;
  std::optional<ProfileDTO> Profile;
  std::int32_t Amount = 0;
  std::optional<std::vector<ReceivedItemsDTO>> ReceivedLives;
  std::optional<std::string> CreatedAt;
  void fields(engine::Fields& f) {
    f("_id", Id), f("profile", Profile), f("amount", Amount), f("receivedLives", ReceivedLives),
        f("createdAt", CreatedAt);
  }
};

struct BoostersRequestDTO {
  std::optional<std::string> Id;
  std::optional<ProfileDTO> Profile;
  std::int32_t Amount = 0;
  std::optional<std::vector<ReceivedItemsDTO>> ReceivedItems;
  std::optional<std::string> CreatedAt;
  void fields(engine::Fields& f) {
    f("_id", Id), f("profile", Profile), f("amount", Amount), f("receivedItems", ReceivedItems),
        f("createdAt", CreatedAt);
  }
};

struct RequestTierBoosterDTO {
  std::int32_t Helps = 0, Reward = 0;
  void fields(engine::Fields& f) { f("helps", Helps), f("reward", Reward); }
};

struct TierBoostersRequestDTO {
  std::optional<std::string> Id;
  std::optional<ProfileDTO> Profile;
  std::int32_t Amount = 0;
  std::optional<std::vector<ReceivedItemsDTO>> ReceivedItems;
  std::optional<std::string> CreatedAt, Type;
  std::optional<std::vector<RequestTierBoosterDTO>> Tiers;
  void fields(engine::Fields& f) {
    f("_id", Id), f("profile", Profile), f("amount", Amount), f("receivedItems", ReceivedItems),
        f("createdAt", CreatedAt), f("type", Type), f("tiers", Tiers);
  }
};

struct LevelHelpAttemptDTO {
  std::optional<ProfileDTO> Profile;
  std::optional<std::string> AttemptedAt;
  bool PassedLevel = false;
  void fields(engine::Fields& f) {
    f("profile", Profile), f("attemptedAt", AttemptedAt), f("passedLevel", PassedLevel);
  }
};

struct LevelHelpRequestDTO {
  std::optional<std::string> Id;
  std::int32_t Attempts = 0;
  std::optional<std::string> LevelDatabaseId;
  std::int32_t LevelId = 0;
  std::optional<std::string> Team;
  bool Claimed = false;
  std::optional<ProfileDTO> Profile;
  std::optional<std::vector<LevelHelpAttemptDTO>> Helpers;
  std::optional<std::string> CreatedAt, UpdatedAt;
  void fields(engine::Fields& f) {
    f("_id", Id), f("attempts", Attempts), f("levelDatabaseId", LevelDatabaseId), f("levelId", LevelId),
        f("team", Team), f("claimed", Claimed), f("profile", Profile), f("helpers", Helpers),
        f("createdAt", CreatedAt), f("updatedAt", UpdatedAt);
  }
};

struct GetTeamChatResult {
  std::optional<std::vector<ChatMessageDTO>> Messages;
  std::optional<std::vector<LivesRequestDTO>> LifeRequests;
  std::optional<std::vector<BoostersRequestDTO>> HelpRequests;
  std::optional<std::vector<TierBoostersRequestDTO>> TierHelpRequests;
  std::optional<std::vector<LevelHelpRequestDTO>> LevelHelpRequests;
  bool FullRefresh = false;
  std::int32_t OnlineMembersCount = 0;
  void fields(engine::Fields& f) {
    f("messages", Messages), f("lifeRequests", LifeRequests), f("helpRequests", HelpRequests),
        f("tierHelpRequests", TierHelpRequests), f("levelHelpRequests", LevelHelpRequests),
        f("fullRefresh", FullRefresh), f("onlineMembersCount", OnlineMembersCount);
  }
};

struct SendTeamChatMessageParameters {
  std::optional<std::string> Text;
  void fields(engine::Fields& f) { f("text", Text); }
};

struct RequestLivesInTeamParameters {
  std::optional<std::int32_t> Amount;
  std::optional<bool> KeepInventoryItemRequests;
  void fields(engine::Fields& f) {
    f("amount", Amount), f("keepInventoryItemRequests", KeepInventoryItemRequests);
  }
};

struct CreatedItemRequestDTO {
  std::optional<std::string> Id;
  void fields(engine::Fields& f) { f("_id", Id); }
};

struct RequestLivesInTeamResult {
  std::optional<CreatedItemRequestDTO> LivesRequest;
  void fields(engine::Fields& f) { f("livesRequest", LivesRequest); }
};

struct SendLifeInTeamParameters {
  std::optional<std::string> LifeRequestId;
  void fields(engine::Fields& f) { f("lifeRequestId", LifeRequestId); }
};

struct RequestBoostersInTeamParameters {
  std::optional<std::int32_t> Amount;
  void fields(engine::Fields& f) { f("amount", Amount); }
};

struct RequestBoostersInTeamResult {
  std::optional<CreatedItemRequestDTO> InventoryItemRequest;
  void fields(engine::Fields& f) { f("inventoryItemRequest", InventoryItemRequest); }
};

struct SendBoosterInTeamParameters {
  std::optional<std::string> InventoryItemRequestId, Type;
  void fields(engine::Fields& f) { f("inventoryItemRequestId", InventoryItemRequestId), f("type", Type); }
};

struct ClaimBoostersInTeamParameters {
  std::optional<std::string> InventoryItemRequestId;
  void fields(engine::Fields& f) { f("inventoryItemRequestId", InventoryItemRequestId); }
};

struct DonorDTO {
  std::optional<ProfileDTO> Sender;
  std::optional<std::string> SendDate, Type;
  void fields(engine::Fields& f) { f("sender", Sender), f("sendDate", SendDate), f("type", Type); }
};

struct InventoryItemDTO {
  std::optional<std::string> Id;
  double Amount = 0;
  std::optional<std::vector<DonorDTO>> ReceivedItems;
  void fields(engine::Fields& f) { f("_id", Id), f("amount", Amount), f("receivedItems", ReceivedItems); }
};

struct ClaimBoostersInTeamResult {
  std::optional<InventoryItemDTO> InventoryItemRequest;
  void fields(engine::Fields& f) { f("inventoryItemRequest", InventoryItemRequest); }
};

struct RequestTierBoostersInTeamParameters {
  std::optional<std::vector<RequestTierBoosterDTO>> Tiers;
  std::optional<std::string> Type;
  std::optional<bool> KeepProfileLivesRequests;
  void fields(engine::Fields& f) {
    f("tiers", Tiers), f("type", Type), f("keepProfileLivesRequests", KeepProfileLivesRequests);
  }
};

struct SendTierBoosterInTeamParameters {
  std::optional<std::string> InventoryItemRequestId;
  void fields(engine::Fields& f) { f("inventoryItemRequestId", InventoryItemRequestId); }
};

struct InventoryTierItemDTO {
  std::optional<std::string> Id, Type;
  std::optional<std::vector<RequestTierBoosterDTO>> Tiers;
  std::int32_t ReceivedHelps = 0;
  void fields(engine::Fields& f) {
    f("_id", Id), f("type", Type), f("tiers", Tiers), f("receivedHelps", ReceivedHelps);
  }
};

struct ClaimTierBoostersInTeamResult {
  std::optional<InventoryTierItemDTO> InventoryItemRequest;
  void fields(engine::Fields& f) { f("inventoryItemRequest", InventoryItemRequest); }
};

struct CreateLevelHelpRequestParameters {
  std::optional<std::string> LevelDatabaseId;
  std::int32_t LevelId = 0, Attempts = 0;
  void fields(engine::Fields& f) {
    f("levelDatabaseId", LevelDatabaseId), f("levelId", LevelId), f("attempts", Attempts);
  }
};

struct CreateLevelHelpRequestResult {
  std::optional<LevelHelpRequestDTO> LevelHelpRequest;
  void fields(engine::Fields& f) { f("levelHelpRequest", LevelHelpRequest); }
};

struct UpdateLevelHelpRequestParameters {
  std::optional<std::string> LevelHelpRequestId;
  bool PassedLevel = false;
  void fields(engine::Fields& f) {
    f("levelHelpRequestId", LevelHelpRequestId), f("passedLevel", PassedLevel);
  }
};

struct UpdateLevelHelpRequestResult {
  std::optional<LevelHelpRequestDTO> LevelHelpRequest;
  void fields(engine::Fields& f) { f("levelHelpRequest", LevelHelpRequest); }
};

struct ClaimLevelHelpParameters {
  std::optional<std::string> LevelHelpRequestId;
  void fields(engine::Fields& f) { f("levelHelpRequestId", LevelHelpRequestId); }
};

struct GetLevelHelpRequestByProfileResult {
  std::optional<LevelHelpRequestDTO> LevelHelpRequest;
  void fields(engine::Fields& f) { f("levelHelpRequest", LevelHelpRequest); }
};

struct ClaimLevelHelpResult {
  void fields(engine::Fields&) {}
};

}  // namespace QuellarModules::QuellarCloud::Api
