/*
 * Holds the records of the profile requests: what is sent to create or update a profile or to use
 * an inbox item, and what comes back. AvatarDTO goes both ways, so a change to its keys affects
 * sending and reading at once.
 */
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/types/Fields.h"

// Public profiles and their inbox.
namespace QuellarModules::QuellarCloud::Api {

struct AvatarDTO {
  std::optional<std::string> Type, Value;
  engine::Value Features;
  void fields(engine::Fields& f) { f("type", Type), f("value", Value), f("features", Features); }
};

struct ProfileDTO {
  std::optional<std::string> Id, UserName, Country;
  // Has no fixed shape here; the same key is sent by CreateOrUpdateProfileParameters.
  engine::Value PublicData;
  std::optional<std::string> UserId, DeviceId;
  std::optional<AvatarDTO> Avatar;
  void fields(engine::Fields& f) {
    f("_id", Id), f("userName", UserName), f("country", Country), f("publicData", PublicData),
        f("userId", UserId), f("deviceId", DeviceId), f("avatar", Avatar);
  }
};

// Covers only part of ProfileDTO: a caller has no field for the ids or the country.
struct CreateOrUpdateProfileParameters {
  std::optional<std::string> UserName;
  std::optional<AvatarDTO> Avatar;
  engine::Value PublicData;
  void fields(engine::Fields& f) {
    f("userName", UserName), f("avatar", Avatar), f("publicData", PublicData);
  }
};

struct ProfileResult {
  // Can be empty even in an answer that was read, so test it before use.
  std::optional<ProfileDTO> Profile;
  void fields(engine::Fields& f) { f("profile", Profile); }
};

struct InboxGetResultSender {
  std::optional<AvatarDTO> Avatar;
  std::optional<std::string> UserName;
  void fields(engine::Fields& f) { f("avatar", Avatar), f("userName", UserName); }
};

struct InboxGetResultProfileInbox {
  std::optional<std::string> Id, Type;
  std::optional<InboxGetResultSender> Sender;
  void fields(engine::Fields& f) { f("_id", Id), f("type", Type), f("sender", Sender); }
};

struct InboxGetResult {
  std::optional<std::vector<InboxGetResultProfileInbox>> ProfileInbox;
  void fields(engine::Fields& f) { f("profileInbox", ProfileInbox); }
};

struct InboxUseItemParameters {
  std::optional<std::string> InboxItemId;
  void fields(engine::Fields& f) { f("inboxItemId", InboxItemId); }
};

}  // namespace QuellarModules::QuellarCloud::Api
