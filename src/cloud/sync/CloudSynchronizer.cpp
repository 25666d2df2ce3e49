/*
 * Runs the registered sources one after another and sees that their data reaches them. Synchronize
 * walks them in sorted order and skips those whose authentication is missing. Data of a source
 * that needs no authentication is applied at once; other data waits in the repository until
 * Deliver hands it over and removes it. The decorator wraps a run to record the first success and
 * log an event. Stored data is matched to its source by class, so a class should be registered
 * with one object only.
 */
#include "cloud/sync/CloudSynchronizer.h"

#include <fmt/format.h>

#include <algorithm>

#include "diagnostics/analytics/EventDefinitions.h"
#include "engine/types/TypeName.h"
#include "engine/types/Types.h"
#include "foundation/composition/Producer.h"
#include "foundation/logging/Logger.h"

namespace QuellarModules::CloudSynchronization {
namespace {

constexpr QuellarLogging::LogCategory Category{"CloudSynchronization"};
using QuellarLogging::Log;

// The typeid of a reference to a polymorphic object gives its actual class, so the log names the
// source and not the interface.
std::string nameOf(const ICloudSynchronizable& source) {
  return std::string(engine::shortTypeName(typeid(source)));
}

}  // namespace

BUILDER(CloudSynchronizableSystemBuilder)
TYPE(CloudSynchronizedEvent, QuellarAnalytics::EventAttribute("cloudSynchronized"),
     QuellarAnalytics::EventDescriptionAttribute{"Logged whenever the Cloud Synchronization flow completes."})

std::vector<ICloudSynchronizable*> CloudCloudSynchronizableSorter::GetSortedSynchronizables() {
  // Sorts the registry itself, in place; being stable, it keeps the present order of entries that
  // tie.
  std::stable_sort(registry_.Entries.begin(), registry_.Entries.end(),
                   [](const RegistryKey& a, const RegistryKey& b) {
                     // Modes ascend while priorities descend, because a and b swap places in the
                     // second half of the pairs. Within one mode, priority 10 against 5 compares 5
                     // < 10, so 10 goes first.
                     return std::pair(a.CloudSynchronizable->GetAuthenticationMode(), b.Priority) <
                            std::pair(b.CloudSynchronizable->GetAuthenticationMode(), a.Priority);
                   });
  std::vector<ICloudSynchronizable*> sorted;
  for (const RegistryKey& entry : registry_.Entries) sorted.push_back(entry.CloudSynchronizable);
  return sorted;
}

void SynchronizedDataRepository::Add(const ICloudSynchronizable& synchronizable, std::any data) {
  // Read before data is moved from. Objects of type_info last until the program ends, so keeping
  // pointers to them is fine.
  const std::type_info* type = &data.type();
  container_.StoredData.push_back({type, &typeid(synchronizable), std::move(data)});
}

// Removes everything stored for that class, however many entries there are.
void SynchronizedDataRepository::RemoveDataForSynchronizable(const std::type_info& synchronizableType) {
  std::erase_if(container_.StoredData, [&](const DataContainer::Data& one) {
    return *one.SynchronizableType == synchronizableType;
  });
}

Step CloudSynchronizer::Synchronize(EnumeratorResult<bool> enumeratorResult, bool isNewSession) {
  // Set first, so that a run that is refused or breaks off reports false.
  enumeratorResult.set(false);
  if (synchronizationInProgress_ ||
      application_.GetInternetReachability() == engine::device::Reachability::NotReachable)
    co_return;
  synchronizationInProgress_ = true;
  // Registered right after the flag is set, so that leaving early does not keep later runs locked
  // out.
  co_yield Fiber::OnExit{[this] { synchronizationInProgress_ = false; }};
  SynchronizationStarted();
  // The sorted list is a separate vector: a source registered during the run does not disturb the
  // loop and has its turn in the next one.
  for (ICloudSynchronizable* source : sorter_.GetSortedSynchronizables())
    if (isNewSession || source->GetSynchronizationFrequency() != SynchronizationFrequency::NewSession)
      co_yield SynchronizeEntry(source);
  SynchronizationCompleted();
  // True means that the run went through to its end, not that each source had data; skipped ones
  // count as well.
  enumeratorResult.set(true);
}

bool CloudSynchronizer::CanBeAuthenticated(AuthenticationMode mode) const {
  // None is tested first, so no provider is looked up for it.
  return mode == AuthenticationMode::None || authentication_.GetAuthenticationProvider(mode).IsAvailable();
}

// Asks for its authentication only now: a source before it may have brought that.
Step CloudSynchronizer::SynchronizeEntry(ICloudSynchronizable* entry) {
  const std::string name = nameOf(*entry);
  if (!CanBeAuthenticated(entry->GetAuthenticationMode())) {
    Log::Info(Category, [&] { return "Skipping " + name + " due to missing authentication"; });
    co_return;
  }
  Log::Info(Category, [&] { return "Synchronizing " + name; });
  EnumeratorResult<std::any> result;
  co_yield entry->Synchronize(result);
  // An empty any is the normal sign for nothing new; neither OnNewData nor the repository hears of
  // it.
  if (!result.value().has_value()) {
    Log::Info(Category, [&] { return name + " had no result."; });
    co_return;
  }
  Log::Info(Category, [&] { return name + " had result."; });
  // Applied at once, so that sources later in the same run can already build on it. The rest is
  // stored until Deliver.
  if (entry->GetAuthenticationMode() == AuthenticationMode::None)
    entry->OnNewData(result.value());
  else
    data_.Add(*entry, result.value());
}

Step CloudSynchronizerAnalyticsDecorator::Synchronize(EnumeratorResult<bool> enumeratorResult,
                                                      bool isNewSession) {
  co_yield synchronizer_.Synchronize(enumeratorResult, isNewSession);
  // False when another run was in progress or the network was not reachable; then nothing is
  // recorded.
  if (!enumeratorResult.value()) co_return;
  // Asked before the flag is set on the next line, so the event says true only if no run has
  // succeeded before. A first success outside a new session sets the flag without an event.
  if (isNewSession) analytics_.LogEvent(CloudSynchronizedEvent{!state_.GetHasEverSynced()});
  state_.SetHasEverSynced();
}

void CloudSynchronizableDataDistributor::Deliver() {
  std::vector<const std::type_info*> delivered;
  // Loops over a copy, because OnNewData may lead to changes in the stored data.
  for (const DataContainer::Data& one : std::vector(data_.GetData())) {
    const std::string type = engine::typeName(*one.SynchronizableType);
    // Noted before the check for an empty value, so that such entries are removed too, though not
    // delivered.
    delivered.push_back(one.SynchronizableType);
    if (!one.RawData.has_value()) {
      Log::Warning(Category, [&] {
        return fmt::format("Failed getting data for synchronizable {0}, Deleting data.", type);
      });
      continue;
    }
    Log::Info(Category, [&] { return fmt::format("Delivering data to: {0}", type); });
    auto source = std::find_if(registry_.Entries.begin(), registry_.Entries.end(), [&](const RegistryKey& e) {
      return typeid(*e.CloudSynchronizable) == *one.SynchronizableType;
    });
    // Leaves before the removal below, so the stored data is kept, including what was already
    // handed over in this call.
    if (source == registry_.Entries.end()) throw engine::Error("Data of a source that was never registered");
    source->CloudSynchronizable->OnNewData(one.RawData);
  }
  // Removal waits until the deliveries are through. Data that was added for these classes
  // meanwhile goes as well.
  for (const std::type_info* type : delivered) data_.RemoveDataForSynchronizable(*type);
}

CloudSynchronizableSystem CloudSynchronizableSystemBuilder::Build(
    IAuthenticationProviderRepository* authentication, IAnalytics* analytics,
    RuntimeTools::IEngineApplication* application) {
  // Members are constructed in the order of their declaration: the registry, data, sorter and
  // state come before the objects that are given references to them.
  struct Parts {
    Parts(IAuthenticationProviderRepository& authentication, IAnalytics& analytics,
          RuntimeTools::IEngineApplication& application)
        : synchronizer(registry, data, authentication, sorter, application),
          decorator(synchronizer, analytics, state) {}
    SynchronizedDataRepository data;
    CloudSynchronizableRegistry registry;
    CloudCloudSynchronizableSorter sorter{registry};
    SynchronizationState state{SignedStorageObject<Storage>("CloudSynchronization", "SynchronizationState")};
    CloudSynchronizer synchronizer;
    CloudSynchronizerAnalyticsDecorator decorator;
    CloudSynchronizableDataDistributor distributor{data, registry};
  };
  auto parts = std::make_shared<Parts>(*authentication, *analytics, *application);
  // The three bare pointers lead into parts and are valid only while a copy of it is held. The
  // first runs the synchronizer with analytics around it, the last is that synchronizer itself.
  return {parts, &parts->decorator, &parts->distributor, &parts->synchronizer};
}

}  // namespace QuellarModules::CloudSynchronization
