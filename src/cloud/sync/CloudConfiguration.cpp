/*
 * Fetches a newer configuration and hands it to the update controller. Download sends the present
 * version with the targeting parameters, and Synchronize passes the configuration on only if the
 * answer holds a table. OnNewData later receives that same value and applies it. Build creates
 * both parts and registers the source with the synchronizer.
 */
#include "cloud/sync/CloudConfiguration.h"

#include "cloud/api/RequestFactory.h"
#include "foundation/composition/Producer.h"
#include "foundation/logging/Logger.h"

namespace QuellarModules::CloudConfiguration {

constexpr QuellarLogging::LogCategory LogCategory{"CloudConfiguration"};

BUILDER(CloudConfigurationSystemBuilder)

Step ConfigurationDownloader::Download(EnumeratorResult<std::shared_ptr<ConfigurationGetResult>> result) {
  using namespace QuellarCloud::RequestManagement;
  auto request = requests_.CreateConfigurationGetRequest(
      {repository_.GetVersion(), targeting_.GetTargetingParameters()}, RequestPriority::Default);
  co_yield request->Execute();
  const auto& response = request->GetResponse();
  // The result stays unset, which Synchronize takes as nothing to use.
  if (!response.WasSuccessful()) co_return;
  // An answer of NoErrorAlreadyLatestVersion may lack a table: it passes here, and Synchronize
  // then sets no result. With another code, a missing table is logged and the answer dropped.
  if (response.GetReturnCode() != ReturnCode::NoErrorAlreadyLatestVersion &&
      !response.GetResult()->Configuration.isTable()) {
    QuellarLogging::Log::Error(LogCategory,
                               [] { return "Was expecting newer configuration but it was null"; });
    co_return;
  }
  // A copy, so that it does not depend on the request, which is local to this fiber.
  result.set(std::make_shared<ConfigurationGetResult>(*response.GetResult()));
}

Step ConfigurationSynchronizer::Synchronize(EnumeratorResult<std::any> result) {
  EnumeratorResult<std::shared_ptr<ConfigurationGetResult>> downloaded;
  co_yield downloader_.Download(downloaded);
  if (downloaded.value() && downloaded.value()->Configuration.isTable())
    result.set(downloaded.value()->Configuration);
}

void ConfigurationSynchronizer::OnNewData(const std::any& data) {
  // The pointer form of any_cast gives null for another type instead of throwing, so a wrong type
  // and a value that is no table end in the same error.
  const engine::Value* configuration = std::any_cast<engine::Value>(&data);
  if (!configuration || !configuration->isTable())
    throw engine::InvalidCastError("A configuration is a table");
  updates_.UpdateRepository(*configuration);
}

CloudConfigurationSystem CloudConfigurationSystemBuilder::Build(
    CloudSynchronization::ICloudSynchronizer* synchronizer, IRequestFactory* requests,
    ITargetingParametersHandler* targeting, IConfigurationRepository* repository,
    IConfigurationUpdateController* updates) {
  struct Parts {
    Parts(IRequestFactory& requests, const IConfigurationRepository& repository,
          const ITargetingParametersHandler& targeting, IConfigurationUpdateController& updates)
        : downloader(requests, repository, targeting), source(updates, downloader) {}
    // Declared before source, which is constructed with a reference to it.
    ConfigurationDownloader downloader;
    ConfigurationSynchronizer source;
  };
  auto parts = std::make_shared<Parts>(*requests, *repository, *targeting, *updates);
  // The synchronizer gets a bare pointer into parts, so the returned system must be kept while the
  // source can still be run.
  synchronizer->RegisterCloudSynchronizable(&parts->source, 10);
  return {parts};
}

}  // namespace QuellarModules::CloudConfiguration
