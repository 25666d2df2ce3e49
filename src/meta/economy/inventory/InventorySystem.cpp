/*
 * Builds the whole inventory at once and hands out pointers to its services. All objects live in
 * one Parts record, whose members are created in the order of their declaration and destroyed in
 * reverse, so a member may refer only to those declared before it. The item definitions are loaded
 * and indexed first, because the service needs them. The result shares ownership of the record.
 */
#include "meta/economy/inventory/InventorySystem.h"

#include "engine/resources/Resources.h"
#include "foundation/composition/Producer.h"
#include "meta/economy/inventory/InventoryService.h"

namespace QuellarModules::Inventory {
namespace {

InventoryItemsDefinitions& LoadDefinitions() {
  auto* definitions = engine::resources::load<InventoryItemsDefinitions>("InventoryItemsDefinition");
  // Without definitions Add would ignore every item, so a missing asset stops the construction
  // here.
  if (!definitions) throw engine::Error("The inventory's items are missing: InventoryItemsDefinition");
  definitions->Initialize();
  return *definitions;
}

// In the order in which they hear of each other's changes.
struct Parts {
  Parts(IAnalytics& analytics, ITimeTracker& timeTracker, IUserSettings& userSettings,
        ApplicationLifeCycle::IApplicationLifeCycleEvents& lifeCycle, IExternalAnalytics& externalAnalytics,
        IAnalyticsDataProvider& dataProvider)
      : definitions(LoadDefinitions()),
        reporter(analytics, externalAnalytics, dataProvider),
        syncController(userSettings),
        service(definitions, userSettings, reporter, syncController),
        unlimited(service, timeTracker, reporter),
        unlimitedAdapter(unlimited),
        manager(InventoryManager::CreateInstance(service)),
        regeneration(timeTracker, service, registry, calculator),
        updates(service, userSettings, lifeCycle, regeneration),
        mergeReporter(reporter, service) {
    // Runs after all members are built, so an event decorated from now on finds a complete
    // service.
    analytics.RegisterDecorator(std::make_shared<InventoryServiceBasicEventDecorator>(service));
  }

  InventoryItemsDefinitions& definitions;
  AnalyticsReporter reporter;
  // Stands before service, which subscribes to it and keeps a reference.
  InventorySettingsSyncController syncController;
  InventoryService service;
  UnlimitedItemsService unlimited;
  UnlimitedItems unlimitedAdapter;
  std::shared_ptr<InventoryManager> manager;
  // Calculator and registry are declared ahead of regeneration because its constructor receives
  // both; the order of the initializer list above has no influence on this.
  RegenerationItemCalculator calculator;
  RegenerationItemRegistry registry;
  RegenerationItemService regeneration;
  RegenerationItemUpdateController updates;
  // From here on merges can be measured through this reporter; it is also the first to go, before
  // the service it asks for totals.
  AnalyticsReporterForPersistableState mergeReporter;
};

}  // namespace

BUILDER(InventorySystemBuilder)

InventorySystem InventorySystemBuilder::Build(
    IAnalytics* analytics, ITimeTracker* timeTracker, IUserSettings* userSettings,
    Foundation::IApplicationLifeCycleEvents* applicationLifeCycleEvents,
    IExternalAnalytics* externalAnalytics, IAnalyticsDataProvider* analyticsDataProvider) {
  // Every pointer is dereferenced without a test, so all six must be set.
  auto parts = std::make_shared<Parts>(*analytics, *timeTracker, *userSettings, *applicationLifeCycleEvents,
                                       *externalAnalytics, *analyticsDataProvider);
  return {parts,
          parts->manager.get(),
          &parts->service,
          &parts->unlimited,
          &parts->unlimitedAdapter,
          &parts->regeneration};
}

}  // namespace QuellarModules::Inventory
