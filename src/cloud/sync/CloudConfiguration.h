/*
 * Connects live configuration to the cloud synchronizer as one of its sources. The downloader asks
 * the service for something newer than the repository's version; the synchronizable wraps it and
 * passes the table to the update controller. Fetching and applying are separate calls, so the data
 * can be held in between.
 */
#pragma once

#include <memory>

#include "cloud/api/Content.h"
#include "cloud/client/TargetingParameters.h"
#include "cloud/sync/CloudSynchronizer.h"
#include "foundation/configuration/Configuration.h"

namespace QuellarModules::QuellarCloud::Api {
// Declared only, since this header needs no more than references and pointers to it.
class IRequestFactory;
}

// Newer live configuration from the game web service.
namespace QuellarModules::CloudConfiguration {

using Configuration::IConfigurationRepository;
using Configuration::IConfigurationUpdateController;
using QuellarCloud::Api::ConfigurationGetResult;
using QuellarCloud::Api::IRequestFactory;
using QuellarCloud::TargetingParameters::ITargetingParametersHandler;

class IConfigurationDownloader {
 public:
  virtual ~IConfigurationDownloader() = default;
  virtual Step Download(
      EnumeratorResult<std::shared_ptr<ConfigurationGetResult>> result) = 0;  // null: nothing to use
};
class ConfigurationDownloader final : public IConfigurationDownloader {
 public:
  ConfigurationDownloader(IRequestFactory& requests, const IConfigurationRepository& repository,
                          const ITargetingParametersHandler& targeting)
      : requests_(requests), repository_(repository), targeting_(targeting) {}
  Step Download(EnumeratorResult<std::shared_ptr<ConfigurationGetResult>> result) override;

 private:
  IRequestFactory& requests_;
  const IConfigurationRepository& repository_;
  const ITargetingParametersHandler& targeting_;
};

// What Synchronize yields is what OnNewData must be given: an engine::Value that holds a table.
// Anything else makes OnNewData throw.
class ConfigurationSynchronizer final : public CloudSynchronization::ICloudSynchronizable {
 public:
  ConfigurationSynchronizer(IConfigurationUpdateController& updates, IConfigurationDownloader& downloader)
      : updates_(updates), downloader_(downloader) {}
  static bool ShouldUseLocalConfiguration() { return false; }
  // Without device authentication CloudSynchronizer skips this source. As the mode is not None,
  // its data is also stored until Deliver runs, rather than applied at once.
  CloudSynchronization::AuthenticationMode GetAuthenticationMode() const override {
    return CloudSynchronization::AuthenticationMode::Device;
  }
  // Not NewSession, so the source also takes part in synchronizations within a running session.
  CloudSynchronization::SynchronizationFrequency GetSynchronizationFrequency() const override {
    return CloudSynchronization::SynchronizationFrequency::Resume;
  }
  Step Synchronize(EnumeratorResult<std::any> result) override;
  void OnNewData(const std::any& data) override;

 private:
  IConfigurationUpdateController& updates_;
  IConfigurationDownloader& downloader_;
};

struct CloudConfigurationSystem {
  // Owns the downloader and the source behind an untyped pointer; shared_ptr still runs the right
  // destructor. Dropping the last copy destroys both.
  std::shared_ptr<void> parts;
};
struct CloudConfigurationSystemBuilder {
  // The pointers are dereferenced without a check and must not be null. All but the synchronizer
  // are kept as references, so they must outlive the returned parts.
  static CloudConfigurationSystem Build(CloudSynchronization::ICloudSynchronizer* synchronizer,
                                        IRequestFactory* requests, ITargetingParametersHandler* targeting,
                                        IConfigurationRepository* repository,
                                        IConfigurationUpdateController* updates);
};

}  // namespace QuellarModules::CloudConfiguration
