/*
 * Keeps a stored list of downloadable bundles in step with the game web service. On construction
 * the handler drops a list left by another version of the game. On each synchronisation it sends
 * the number of the list it has, and a newer answer replaces the list, is saved and is then
 * announced. Handler and state cache share one state object by reference, so a change made in
 * place is what Save writes. The builder ties these to the downloader and registers the handler
 * with the synchroniser.
 */
#include "bundles/AvailableAssetBundles.h"

#include <fmt/format.h>

#include "bundles/AssetBundleAnalytics.h"
#include "cloud/api/RequestFactory.h"
#include "foundation/composition/Producer.h"
#include "foundation/device/SystemInfoHelper.h"
#include "foundation/logging/Logger.h"
#include "foundation/text/Texts.h"

namespace QuellarModules::AssetBundles {

BUILDER(AssetBundleSystemBuilder)

namespace {

constexpr QuellarLogging::LogCategory logCategory{"AssetBundles"};

// Fields that the service leaves out become empty strings, so later code needs no test for missing
// values.
AssetBundleInfo InfoOf(const QuellarCloud::Api::AssetBundleDTO& sent) {
  return {sent.URL.value_or(""), sent.Filename.value_or(""), sent.UpdatedAt.value_or(""),
          sent.ExternalId.value_or("")};
}

}  // namespace

AvailableAssetBundleHandler::AvailableAssetBundleHandler(IPersistableStateHandler& stateHandler,
                                                         IRequestFactory& requests,
                                                         ITargetingParametersHandler& targeting)
    : stateHandler_(stateHandler), requests_(requests), targeting_(targeting), state_(stateHandler.Get()) {
  UpdatePersistedState();
}

void AvailableAssetBundleHandler::UpdatePersistedState() {
  const std::string code = SystemInfoHelper::BundleVersion();
  const auto version = StringExtensions::ParseInt32(code);
  if (!version) throw engine::FormatError(fmt::format("The game's version code \"{}\" is no number", code));
  // Any difference counts, a step back as well. With 41 stored, list 7 and a game now at 42, the
  // list is emptied and the next request carries 0 in place of 7.
  if (*version != state_.LastSeenBundleVersion) {
    state_.AvailableAssetBundlesVersion = 0;
    state_.AvailableAssetBundles.clear();
  }
  state_.LastSeenBundleVersion = *version;
  stateHandler_.Save();
}

Step AvailableAssetBundleHandler::Synchronize(EnumeratorResult<Data> result) {
  using namespace QuellarCloud::RequestManagement;
  const auto request = requests_.CreateAssetBundlesGetRequest(
      {state_.AvailableAssetBundlesVersion, targeting_.GetTargetingParameters()}, RequestPriority::Default);
  co_yield request->Execute();
  // The answer is reached through the request, so a copy of it goes into the result, which has to
  // outlive this coroutine.
  const auto& response = request->GetResponse();
  // A failed request leaves the result unset and the stored list as it was.
  if (!response.WasSuccessful()) co_return;
  const AssetBundlesGetResult& answer = *response.GetResult();
  if (response.GetReturnCode() == ReturnCode::NoErrorAlreadyLatestVersion)
    QuellarLogging::Log::Info(logCategory, [&] {
      return fmt::format("Available asset bundle list already up to date. Version: {}", answer.Version);
    });
  else
    result.set(std::make_shared<AssetBundlesGetResult>(answer));
}

void AvailableAssetBundleHandler::OnNewData(const Data& result) {
  QuellarLogging::Log::Info(logCategory, [&] {
    return fmt::format(
        "[AssetBundleManager](LoadAvailableAssetBundlesInternalCr) PersistedAvailableAssetBundlesVersion={}, "
        "latestVersion={}, latestAvailableAssetBundles.count={}",
        state_.AvailableAssetBundlesVersion, result->Version,
        result->AssetBundles ? result->AssetBundles->size() : 0);
  });
  // Without a list the version stays too, so the next request asks from the same point again.
  if (!result->AssetBundles) return;
  AssetBundleInfos infos;
  for (const auto& [name, sent] : *result->AssetBundles) infos.emplace(name, InfoOf(sent));
  state_.AvailableAssetBundles = std::move(infos);
  state_.AvailableAssetBundlesVersion = result->Version;
  stateHandler_.Save();
  // Comes after the save, so a listener that asks for the list gets the stored one.
  AvailableAssetBundlesUpdated(state_.AvailableAssetBundles);
}

AssetBundleSystem AssetBundleSystemBuilder::Build(IAnalytics* analytics,
                                                  CloudSynchronization::ICloudSynchronizer* synchronizer,
                                                  IRequestFactory* requests,
                                                  ITargetingParametersHandler* targeting) {
  // Members are built in the order of declaration, and later ones take references to earlier ones:
  // reporter needs state and events, filter needs reporter, downloader needs filter.
  struct Parts {
    Parts(IAnalytics& analytics, IRequestFactory& requests, ITargetingParametersHandler& targeting)
        : state(SignedStorageObject<Persistance::PersistableState>("AssetBundleManager", "PersistedState")),
          reporter(analytics, state, events),
          handler(state, requests, targeting) {}
    PersistableStateCache state;
    EventFactory events;
    AnalyticsReporter reporter;
    AnalyticsReporterLocalFileInterceptor filter{reporter};
    AssetBundleDownloader downloader{filter};
    AvailableAssetBundleHandler handler;
  };
  auto parts = std::make_shared<Parts>(*analytics, *requests, *targeting);
  synchronizer->RegisterCloudSynchronizable(&parts->handler, 0);
  return {parts, &parts->downloader, &parts->handler};
}

}  // namespace QuellarModules::AssetBundles
