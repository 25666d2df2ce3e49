#pragma once

#include <cstdint>
#include <functional>
#include <string>

// What the boot tells modules about this build; they ask for it as they ask for services.

struct AutomaticAssetBundlesParameters {
  std::string Host, GameName;
};

struct LumoCoreSetupData {
  std::string cloudUrl, sharedGameSecret;
  std::int32_t defaultRequestTimeoutInSeconds = 30, interactiveRequestTimeoutInSeconds = 10;
};

struct EmbraceInitializationData {
  std::string GameId, CrashAttachmentUrl, HmacSignatureSecret;
};

// Asked for when the alert is shown, so that it speaks the language of that moment.
struct PlatformAlertViewText {
  std::function<std::string()> title, description, confirm;
};

// On a TYPE line: runs before anything else of the game, to catch whatever fails from then on.
struct PreBootBuild {
  void (*build)(const PlatformAlertViewText& text, const std::string& gameId);
};

// On a TYPE line: stands in for the web services when the game was given no address for them. A build for
// phones has none.
struct LocalServices {
  LumoCoreSetupData (*cloud)();
};
