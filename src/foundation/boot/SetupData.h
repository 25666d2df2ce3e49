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

// The collectors of analytics events. An empty address is no collector; without any nothing is sent.
struct AnalyticsSetupData {
  std::string collector, collectorEurope, collectorStaging, signingSecret;
};

struct EmbraceInitializationData {
  std::string GameId, CrashAttachmentUrl, HmacSignatureSecret;
  std::string LiveOperationsUrl;  // ends with /; below it developers find what was uploaded
};

// Asked for when the alert is shown, so that it speaks the language of that moment.
struct PlatformAlertViewText {
  std::function<std::string()> title, description, confirm;
};

// On a TYPE line: runs before anything else of the game, to catch whatever fails from then on.
struct PreBootBuild {
  void (*build)(const PlatformAlertViewText& text, const std::string& gameId);
};

// Where the services outside are, and what the game shares with each.
struct ServicesSetup {
  LumoCoreSetupData cloud;
  AnalyticsSetupData analytics;
  EmbraceInitializationData crashes;
  AutomaticAssetBundlesParameters bundles;
};

// On a TYPE line: stands in for all of them when the game was given no CLOUD_URL. A build for phones has
// none.
struct LocalServices {
  ServicesSetup (*setup)();
};
