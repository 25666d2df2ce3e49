/*
 * Holds the records that the content requests send and receive. Each one names its members and
 * their JSON keys in a fields function: a parameters record becomes a table when its request is
 * made, and a result record is filled from the parsed answer. The key strings are what the service
 * sees, so a member can be renamed without harm while its key cannot. Members of type
 * engine::Value have no fixed shape here, and an empty optional differs from an empty string or
 * list.
 */
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "engine/types/Fields.h"

// What the service decides about the game: configuration, bundles, tests and features.
namespace QuellarModules::QuellarCloud::Api {

struct ConfigurationGetParameters {
  // A plain number has no empty state: a caller that leaves it alone has version 0 here, not an
  // absent version.
  std::int32_t Version = 0;
  engine::Value TargetingParameters;
  void fields(engine::Fields& f) { f("version", Version), f("targetingParameters", TargetingParameters); }
};

struct MetaDataAbTests {
  std::optional<std::string> PublishId, TestId, GroupId;
  void fields(engine::Fields& f) { f("publishId", PublishId), f("testId", TestId), f("groupId", GroupId); }
};

struct MetaData {
  std::optional<std::vector<MetaDataAbTests>> AbTests;
  void fields(engine::Fields& f) { f("abTests", AbTests); }
};

struct ConfigurationGetResult {
  engine::Value Configuration;
  // The type is written as Api::MetaData because the member of the same name hides it inside this
  // struct.
  std::optional<Api::MetaData> MetaData;
  void fields(engine::Fields& f) { f("configuration", Configuration), f("metaData", MetaData); }
};

// Has the members of ConfigurationGetParameters but must stay a struct with its own name:
// RequestFactory.h forward-declares the records with struct, and an alias would clash with that.
struct AssetBundlesGetParameters {
  std::int32_t Version = 0;
  engine::Value TargetingParameters;
  void fields(engine::Fields& f) { f("version", Version), f("targetingParameters", TargetingParameters); }
};

struct AssetBundleDTO {
  std::optional<std::string> URL, Filename, UpdatedAt, ExternalId;
  void fields(engine::Fields& f) {
    // These keys begin with capitals, unlike the others in this header; the spelling is part of
    // the format.
    f("URL", URL), f("Filename", Filename), f("UpdatedAt", UpdatedAt), f("ExternalId", ExternalId);
  }
};

struct AssetBundlesGetResult {
  std::int32_t Version = 0;
  std::optional<std::map<std::string, AssetBundleDTO>> AssetBundles;
  std::optional<Api::MetaData> MetaData;
  void fields(engine::Fields& f) {
    f("version", Version), f("assetBundles", AssetBundles), f("metaData", MetaData);
  }
};

struct AbTestsGetParameters {
  std::optional<std::vector<std::string>> Running, SupportedHashes;
  engine::Value TargetingParameters;
  void fields(engine::Fields& f) {
    f("running", Running), f("supportedHashes", SupportedHashes),
        f("targetingParameters", TargetingParameters);
  }
};

// Serves both test records: AbTestDTO holds one group, AbTestInfoDTO a list of them.
struct AbTestGroupDTO {
  std::optional<std::string> Id;
  bool Control = false;
  engine::Value Config;
  std::optional<std::string> Name;
  void fields(engine::Fields& f) {
    f("_id", Id), f("control", Control), f("config", Config), f("name", Name);
  }
};

struct AbTestDTO {
  std::optional<std::string> Id, PublishId;
  std::int32_t DefinitionVersion = 0;
  std::optional<std::string> DefinitionHash, DefinitionName;
  std::optional<AbTestGroupDTO> Group;
  void fields(engine::Fields& f) {
    f("_id", Id), f("publishId", PublishId), f("definitionVersion", DefinitionVersion),
        f("definitionHash", DefinitionHash), f("definitionName", DefinitionName), f("group", Group);
  }
};

struct AbTestsGetResult {
  std::optional<std::vector<AbTestDTO>> Tests;
  void fields(engine::Fields& f) { f("tests", Tests); }
};

struct AbTestsGetInfoParameters {
  std::optional<std::vector<std::string>> Ids, Fields;
  void fields(engine::Fields& f) { f("ids", Ids), f("fields", Fields); }
};

struct AbTestInfoDTO {
  std::optional<std::string> Id, PublishId;
  // Optional here but a plain number in AbTestDTO, where a missing version and version 0 look
  // alike.
  std::optional<std::int32_t> DefinitionVersion;
  std::optional<std::string> DefinitionHash, DefinitionName;
  std::optional<std::vector<AbTestGroupDTO>> Groups;
  void fields(engine::Fields& f) {
    f("_id", Id), f("publishId", PublishId), f("definitionVersion", DefinitionVersion),
        f("definitionHash", DefinitionHash), f("definitionName", DefinitionName), f("groups", Groups);
  }
};

struct AbTestsInfoResult {
  std::optional<std::vector<AbTestInfoDTO>> Tests;
  void fields(engine::Fields& f) { f("tests", Tests); }
};

struct FeaturesGetParameters {
  std::optional<std::map<std::string, std::int32_t>> AcceptedVersions;
  engine::Value TargetingParameters;
  std::optional<std::vector<std::string>> Running;
  void fields(engine::Fields& f) {
    f("acceptedVersions", AcceptedVersions), f("targetingParameters", TargetingParameters),
        f("running", Running);
  }
};

// Repeats FeaturesGetParameters member for member, so a key added to one does not reach the other.
struct ScheduledFeaturesGetParameters {
  std::optional<std::map<std::string, std::int32_t>> AcceptedVersions;
  engine::Value TargetingParameters;
  std::optional<std::vector<std::string>> Running;
  void fields(engine::Fields& f) {
    f("acceptedVersions", AcceptedVersions), f("targetingParameters", TargetingParameters),
        f("running", Running);
  }
};

struct FeatureDTO {
  std::optional<std::string> Id, Type, Name;
  // Times and durations start at 0, so a 0 can also mean that nothing was read.
  std::int64_t StartAt = 0, EndAt = 0;
  std::int32_t MaxDuration = 0, MinDuration = 0;
  engine::Value Meta;
  std::int32_t MetaVersion = 0;
  void fields(engine::Fields& f) {
    f("id", Id), f("type", Type), f("name", Name), f("startAt", StartAt), f("endAt", EndAt),
        f("maxDuration", MaxDuration), f("minDuration", MinDuration), f("meta", Meta),
        f("metaVersion", MetaVersion);
  }
};

struct FeaturesGetResult {
  // FeatureDTO has no member for its state: it shows only in which of these four lists the feature
  // stands.
  std::optional<std::vector<FeatureDTO>> Upcoming, Available, Unavailable, Unsupported;
  std::optional<Api::MetaData> MetaData;
  void fields(engine::Fields& f) {
    f("upcoming", Upcoming), f("available", Available), f("unavailable", Unavailable),
        f("unsupported", Unsupported), f("metaData", MetaData);
  }
};

// Adds only a type name. The fields function is inherited, so a key added to FeatureDTO is read
// for scheduled features too.
struct ScheduledFeatureDTO : FeatureDTO {};

struct ScheduledFeaturesGetResult {
  std::optional<std::vector<ScheduledFeatureDTO>> Upcoming, Available, Unavailable, Unsupported;
  std::optional<Api::MetaData> MetaData;
  void fields(engine::Fields& f) {
    f("upcoming", Upcoming), f("available", Available), f("unavailable", Unavailable),
        f("unsupported", Unsupported), f("metaData", MetaData);
  }
};

}  // namespace QuellarModules::QuellarCloud::Api
