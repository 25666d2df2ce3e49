#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "engine/types/Types.h"

// What differs between builds of the game: identifiers, service addresses, keys. Secrets stand in the
// untracked file secrets.json beside the game's content (in a checkout at its root), {"CLOUD_URL":
// "https://..."}; without it they are empty and their services stay off.
#define DUNMERE_CONSTANTS(X)                      \
  X(SHARED_GAME_SECRET, "")                       \
  X(FACEBOOK_CANVAS_PAY_PREFIX, "")               \
  X(CLOUD_URL, "")                                \
  X(APS_ENVIRONMENT, "prod")                      \
  X(AUTOMATIC_ASSETBUNDLES_GAME_NAME, "tillowby") \
  X(DASHBOARD_GAME_NAME, "tillowby")              \
  X(AUTOMATIC_ASSETBUNDLES_HOST, "")              \
  X(GAME_ID, "tillowby")                          \
  X(CRASH_ATTACHMENTS_URL, "")                    \
  X(HMAC_SIGNATURE_SECRET, "")                    \
  X(FACEBOOK_APP_ID, "dummy")                     \
  X(FACEBOOK_APP_DISPLAY_NAME, "")                \
  X(FACEBOOK_APP_NAMESPACE, "")                   \
  X(FACEBOOK_LIFE_OBJECT_ID, "")                  \
  X(FACEBOOK_CHALLENGE_HELP_OBJECT_ID, "")        \
  X(FACEBOOK_TOURNAMENT_LIFE_OBJECT_ID, "")       \
  X(FACEBOOK_KEY_OBJECT_ID, "")                   \
  X(FACEBOOK_INVITE_OBJECT_ID, "")                \
  X(FACEBOOK_REDIRECT_URL, "")                    \
  X(FACEBOOK_OPENGRAPH_VERSION, "V11.0")          \
  X(FACEBOOK_URL_SUFFIX, "")                      \
  X(ONESIGNAL_APP_ID, "")                         \
  X(GCM_SENDER_ID, "")                            \
  X(QUELLAR_ANALYTICS_APP_ID, "tillowby")         \
  X(CROSS_PROMOTION_GAME_ID, "")                  \
  X(ITUNES_ID, "<missing>")                       \
  X(ADMOB_APPLICATION_IDENTIFIER, "")             \
  X(IRONSOURCE_APP_KEY, "")                       \
  X(GAME_URL_SCHEME, "tillowby")                  \
  X(ANDROID_MIN_SDK, "21")                        \
  X(ANDROID_TARGET_SDK, "33")                     \
  X(ANDROID_COMPILE_SDK, "33")                    \
  X(ANDROID_BUILD_TOOLS, "30.0.2")                \
  X(ANDROID_PUBLIC_KEY, "")                       \
  X(APP_CENTER_APP_SECRET, "")                    \
  X(GOOGLE_GAMES_ID, "")                          \
  X(APPLOVIN_KEY, "")                             \
  X(EMBRACE_SYMBOL_UPLOAD_TOKEN, "")              \
  X(EMBRACE_APP_ID, "")

class Constants {
 public:
#define DUNMERE_CONSTANT(name, value) inline static std::string name = value;
  DUNMERE_CONSTANTS(DUNMERE_CONSTANT)
#undef DUNMERE_CONSTANT

  using Named = std::vector<std::pair<std::string_view, std::string*>>;
  static Named All();
  // Of this class and every other one with a ConstantsType. A missing file is fine; a fault in it, an unknown
  // name and a value that is no text are one log line each.
  static void ReadSecrets(const std::string& file);
};

namespace QuellarModules::Foundation {

// On a TYPE line: a class of named texts that the provider serves.
struct ConstantsType {
  Constants::Named (*constants)();
};

// Constants by name, for modules that should not know the game's own class.
class IConstantsProvider {
 public:
  virtual ~IConstantsProvider() = default;
  virtual const std::string& GetConstantValue(std::string_view constantName) const = 0;
};

class ConstantsProvider final : public IConstantsProvider {
 public:
  const std::string& GetConstantValue(std::string_view constantName) const override;
  void AddConstantRepository(const ConstantsType& type);

 private:
  std::map<std::string, std::string, std::less<>> constantsDictionary_;
};

}  // namespace QuellarModules::Foundation
