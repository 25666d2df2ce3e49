#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "engine/types/Fields.h"

// Rewards of campaigns, ratings, subscriptions and the conversation with the support.
namespace QuellarModules::QuellarCloud::Api {

struct EmailSubscriptionsSubscribeParameters {
  std::optional<std::string> ListName, ContactEmail;
  void fields(engine::Fields& f) { f("listName", ListName), f("contactEmail", ContactEmail); }
};

struct EngagementRewardGetParameters {
  std::optional<std::string> RewardId;
  void fields(engine::Fields& f) { f("rewardId", RewardId); }
};

struct EngagementRewardPrizeDTO {
  std::int32_t Amount = 0;
  std::optional<std::string> Name, GameEnum;
  void fields(engine::Fields& f) { f("amount", Amount), f("name", Name), f("gameEnum", GameEnum); }
};

struct EngagementRewardDTO {
  std::optional<std::string> CampaignId, RewardId, Network;
  std::optional<std::vector<EngagementRewardPrizeDTO>> Prizes;
  std::optional<std::string> ClaimedByDeviceId, ClaimedAt;
  std::optional<bool> Rejected, CanClaim;
  void fields(engine::Fields& f) {
    f("campaignId", CampaignId), f("rewardId", RewardId), f("network", Network), f("prizes", Prizes),
        f("claimedByDeviceId", ClaimedByDeviceId), f("claimedAt", ClaimedAt), f("rejected", Rejected),
        f("canClaim", CanClaim);
  }
};

struct EngagementRewardGetResult {
  std::optional<EngagementRewardDTO> Reward;
  void fields(engine::Fields& f) { f("reward", Reward); }
};

struct EngagementRewardClaimParameters {
  std::optional<std::string> RewardId;
  void fields(engine::Fields& f) { f("rewardId", RewardId); }
};

struct EngagementRewardClaimResult {
  bool Claimed = false;
  void fields(engine::Fields& f) { f("claimed", Claimed); }
};

struct LevelRatingGetParameters {
  std::optional<std::vector<std::string>> Levels;
  void fields(engine::Fields& f) { f("levels", Levels); }
};

struct LevelRatingEmotionDTO {
  std::optional<std::string> Emotion;
  std::int32_t Count = 0;
  void fields(engine::Fields& f) { f("emotion", Emotion), f("count", Count); }
};

struct LevelRatingDTO {
  std::optional<std::string> LevelHash;
  std::optional<std::vector<LevelRatingEmotionDTO>> Emotions;
  void fields(engine::Fields& f) { f("levelHash", LevelHash), f("emotions", Emotions); }
};

struct LevelRatingGetResult {
  std::optional<std::vector<LevelRatingDTO>> Ratings;
  void fields(engine::Fields& f) { f("ratings", Ratings); }
};

struct UserSupportAttachmentDTO {
  std::optional<std::string> Name;
  std::int32_t Amount = 0;
  bool Claimed = false;
  void fields(engine::Fields& f) { f("name", Name), f("amount", Amount), f("claimed", Claimed); }
};

struct UserSupportFileAttachmentDTO {
  std::optional<std::string> Url, FileType, FileName;
  void fields(engine::Fields& f) { f("url", Url), f("fileType", FileType), f("fileName", FileName); }
};

struct UserSupportBackupDTO {
  std::optional<std::string> State, Data, LastModified;
  void fields(engine::Fields& f) { f("state", State), f("data", Data), f("lastModified", LastModified); }
};

struct UserSupportMessageDTO {
  std::optional<std::string> Id, CreatedAt, UpdatedAt, BodyLanguage, Context;
  bool Read = false;
  std::optional<std::string> Body, Sender, SenderEmail, SenderName, ConversationId;
  std::optional<std::vector<UserSupportAttachmentDTO>> Attachments;
  std::optional<std::string> Device;
  std::optional<std::vector<UserSupportFileAttachmentDTO>> FileAttachments;
  std::optional<UserSupportBackupDTO> Backup;
  void fields(engine::Fields& f) {
    f("_id", Id), f("createdAt", CreatedAt), f("updatedAt", UpdatedAt), f("bodyLanguage", BodyLanguage),
        f("context", Context), f("read", Read), f("body", Body), f("sender", Sender),
        f("senderEmail", SenderEmail), f("senderName", SenderName), f("conversationId", ConversationId),
        f("attachments", Attachments), f("device", Device), f("fileAttachments", FileAttachments),
        f("backup", Backup);
  }
};

struct UserSupportMessagesResult {
  std::optional<std::vector<UserSupportMessageDTO>> Messages;
  void fields(engine::Fields& f) { f("messages", Messages); }
};

struct UserSupportQuellarMessageDTO : UserSupportMessageDTO {
  std::optional<bool> BulkMessage;
  void fields(engine::Fields& f) {
    UserSupportMessageDTO::fields(f);
    f("bulkMessage", BulkMessage);
  }
};

struct UserSupportConversationCheckUnreadResult {
  std::optional<std::vector<UserSupportQuellarMessageDTO>> Messages;
  std::int32_t Unread = 0;
  void fields(engine::Fields& f) { f("messages", Messages), f("unread", Unread); }
};

struct UserSupportMessageCreateDTO {
  std::optional<std::string> Body, SenderEmail, SenderName, Context;
  std::optional<std::vector<UserSupportFileAttachmentDTO>> FileAttachments;
  engine::Value Meta;
  void fields(engine::Fields& f) {
    f("body", Body), f("senderEmail", SenderEmail), f("senderName", SenderName), f("context", Context),
        f("fileAttachments", FileAttachments), f("meta", Meta);
  }
};

struct UserSupportConversationsSubmitParameters {
  std::optional<UserSupportMessageCreateDTO> Message;
  void fields(engine::Fields& f) { f("message", Message); }
};

struct UserSupportConversationsSubmitResult {
  std::optional<std::string> Id, ConversationId;
  void fields(engine::Fields& f) { f("_id", Id), f("conversationId", ConversationId); }
};

struct UserSupportConversationsSetConversationsReadParameters {
  bool Read = false;
  void fields(engine::Fields& f) { f("read", Read); }
};

struct UserSupportConversationsClaimAttachmentsParameters {
  std::optional<std::string> MessageId;
  std::optional<std::vector<std::string>> AttachmentNames;
  void fields(engine::Fields& f) { f("messageId", MessageId), f("attachmentNames", AttachmentNames); }
};

struct UserSupportConversationsClaimAttachmentsResult {
  std::optional<std::vector<UserSupportAttachmentDTO>> ClaimedAttachments;
  void fields(engine::Fields& f) { f("claimedAttachments", ClaimedAttachments); }
};

struct UserSupportConversationsClaimAllAttachmentsResult {
  std::optional<std::vector<UserSupportAttachmentDTO>> ClaimedAttachments;
  void fields(engine::Fields& f) { f("claimedAttachments", ClaimedAttachments); }
};

struct UserSupportBackupParameters {
  std::optional<std::string> MessageId;
  void fields(engine::Fields& f) { f("messageId", MessageId); }
};

struct PartialRequestDTO {
  std::optional<std::string> AWSAccessKeyId, Policy, Signature, Acl, CacheControl, Key;
  void fields(engine::Fields& f) {
    f("AWSAccessKeyId", AWSAccessKeyId), f("policy", Policy), f("signature", Signature), f("acl", Acl),
        f("Cache-Control", CacheControl), f("key", Key);
  }
};

struct ImageUploadParameters {
  std::optional<PartialRequestDTO> PartialRequest;
  std::optional<std::string> PostUrl;
  void fields(engine::Fields& f) { f("partialRequest", PartialRequest), f("postUrl", PostUrl); }
};

struct UserSupportConversationsGeneratePartialUploadRequestResult {
  std::optional<ImageUploadParameters> Result;
  void fields(engine::Fields& f) { f("result", Result); }
};

}  // namespace QuellarModules::QuellarCloud::Api
