#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "engine/storage/Protection.h"
#include "engine/types/Fields.h"

namespace QuellarModules::QuellarCloud::Api {
struct BasicCloudUserDTO;
struct CloudUserDTO;
}  // namespace QuellarModules::QuellarCloud::Api

namespace QuellarModules::UserSynchronization {

// A player as the web service knows one: the signed-in one or a friend.
struct CloudUser {
  CloudUser() = default;
  explicit CloudUser(const QuellarCloud::Api::CloudUserDTO& user);
  explicit CloudUser(const QuellarCloud::Api::BasicCloudUserDTO& user);  // has no secret
  // The display name up to its first blank, at most so many characters of it.
  std::string GetFirstName(std::size_t maxLength) const;

  std::string CloudId, ExternalId, AccountType, DisplayName;
  engine::ProtectedText AuthSecret;  // signs the user's requests
  bool PushEnabled = false;
  void fields(Fields& f) {
    f("_id", CloudId), f("externalId", ExternalId), f("accountType", AccountType),
        f("displayName", DisplayName), f("authSecret", AuthSecret), f("pushEnabled", PushEnabled);
  }
};

}  // namespace QuellarModules::UserSynchronization

namespace QuellarModules::FriendsSynchronization {

// What a friend shows of their settings.
struct UserSettingsForCloudUser {
  std::string CloudId;
  engine::Value PublicSettings;
  std::int32_t Version = 0;
  void fields(Fields& f) { f("_id", CloudId), f("publicSettings", PublicSettings), f("version", Version); }
};

class IFriendsCache {
 public:
  virtual ~IFriendsCache() = default;
  virtual const std::vector<UserSynchronization::CloudUser>& GetFriendsCloudUser() const = 0;
  virtual const std::vector<UserSettingsForCloudUser>& GetFriendsSettings() const = 0;
};

}  // namespace QuellarModules::FriendsSynchronization

using QuellarModules::FriendsSynchronization::IFriendsCache;
using QuellarModules::UserSynchronization::CloudUser;
