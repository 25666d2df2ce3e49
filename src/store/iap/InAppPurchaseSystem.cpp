/*
 * Builds the purchase module as one object and connects its members by references and events. The
 * billing client feeds the request factory, whose requests report purchases to the notifier and
 * fill the consumable queue; the purchaser, scheduler and store work on top of these. The builder
 * hands out raw pointers into this object together with the shared pointer that owns it.
 */
#include "foundation/boot/Constants.h"
#include "foundation/composition/Producer.h"
#include "foundation/fibers/FiberCtrl.h"
#include "store/iap/PlayStore.h"
#include "store/iap/PurchaseFlow.h"

namespace QuellarModules::InAppPurchase {

namespace {

// In the order in which each needs those before it. Of those who hear of the end of a session, or of the
// boot, the first comes first.
struct Parts {
  // Members are initialized in the order of their declaration below, whatever order is written
  // here. A member moved above one that it uses would get a reference to something not yet built.
  Parts(IConfigurationManager& configuration, IUserSettings& userSettings, IAnalytics& analytics,
        ViewFramework::IViewPresentation& viewPresentation, IApplicationLifeCycleEvents& lifeCycle,
        IExternalAnalytics& externalAnalytics, ISystemInfo& systemInfo)
      : user(userSettings),
        reporter(platform.AnalyticsId, analytics, products, externalAnalytics, systemInfo),
        purchaser(platform.StoreRequestFactory, reporter),
        scheduler(purchaser, platform.StoreEventListener, reporter, lifeCycle, activePurchases,
                  completedNotifier),
        deferredNotifier(scheduler, activePurchases, reporter, lifeCycle),
        store(platform.StoreInitializer, purchaser, productUpdater, user, reporter, activePurchases,
              completedNotifier, activeSessionId),
        flows(store, viewPresentation) {
    // The products must be filled before the store is asked: the listener drops a purchase whose
    // product it does not find in them.
    products.UpdateFromConfig(*configuration.GetConfig<IAPConfig>());
    configProductUpdater.emplace(configuration, store, products, Timeout(clock));
    initializer.Initialize();
    AskStore();
  }
  // Hands the query to the fiber pool; the caller does not wait for the store's answer.
  void AskStore() { FiberCtrl::Pool().Run(store.UpdateStoreProducts({}), false); }

  const IQuellarDateTime clock;
  ActivePurchases activePurchases;
  Products products;
  IUser user;
  UnhandledPurchasesNotifier unhandledPurchases{activePurchases};
  ActivePurchaseCompletedNotifier completedNotifier;
  ConsumableQueue queue{activePurchases};
  ConsumableQueueProcessor processor{queue};
  ConsumeOnPurchaseCompleted consumeOnCompletion{queue, processor};
  // Stands before the subscription named failed, so a completed purchase reaches the consuming
  // side before the store is asked again.
  const engine::ScopedToken consume{
      completedNotifier.ActivePurchaseCompleted.add<&ConsumeOnPurchaseCompleted::OnActivePurchaseCompleted>(
          &consumeOnCompletion)};
  IActiveSessionId activeSessionId;

  // The initializer, the listener and the requests hold references to the client. Members are
  // destroyed in reverse order, so it outlives them as long as it is declared first.
  const std::shared_ptr<IGoogleIABWrapper> billing = CreateGoogleIABWrapper();
  PlayStoreInitializer initializer{Constants::ANDROID_PUBLIC_KEY, *billing, Timeout(clock)};
  // Subscribes here, for as long as it lives, while a purchase request subscribes only during its
  // Execute.
  PlayStoreEventListener listener{*billing, products};
  PlayStoreRequestFactory requests{*billing, queue, processor, unhandledPurchases, consumeOnCompletion};
  const IPlatformSpecifics platform{"google", requests, listener, initializer};

  IAnalyticsReporter reporter;
  IPurchaser purchaser;
  ProductUpdater productUpdater{requests, products, Timeout(clock)};
  DeferredPurchaseScheduler scheduler;
  DeferredPurchaseNotifier deferredNotifier;
  const engine::ScopedToken unhandled{
      unhandledPurchases.UnhandledPurchase.add<&DeferredPurchaseScheduler::PurchaseSucceeded>(&scheduler)};
  Store store;
  // What came late is consumed once the store has listed it; else it could not be bought again in this run.
  const engine::ScopedToken late{
      scheduler.DeferredPurchaseReady.add([this](const PurchaseEventData& purchase) {
        // For the Play Store this id is the purchase token. A purchase not yet paid out asks
        // nothing here.
        if (activePurchases.WasPaidOut(purchase.TransactionData->Id())) AskStore();
      })};
  // The store may have sold all the same, or refuse what the player already owns.
  const engine::ScopedToken failed{
      completedNotifier.ActivePurchaseCompleted.add([this](const PurchaseEventData& purchase) {
        // A cancelled purchase does not ask the store again.
        if (purchase.Status == PurchaseStatus::Failed) AskStore();
      })};
  PurchaseFlowFactory flows;
  // Empty until the constructor's body has filled the products.
  std::optional<ConfigProductUpdater> configProductUpdater;
};

}  // namespace

struct InAppPurchaseSystem {
  // The pointers below point into this object: they hold only while some copy of this one lives.
  std::shared_ptr<void> parts;  // owns the rest
  IStore* Store;
  IDeferredPurchaseNotifier* DeferredPurchaseNotifier;
  IProducts* Products;
  IPurchaseFlowFactory* PurchaseFlowFactory;
  IUser* User;
};
struct InAppPurchaseSystemBuilder {
  static InAppPurchaseSystem Build(IConfigurationManager* configurationManager, IUserSettings* userSettings,
                                   IAnalytics* analytics, ViewFramework::IViewPresentation* viewPresentation,
                                   IApplicationLifeCycleEvents* lifeCycle,
                                   IExternalAnalytics* externalAnalytics, ISystemInfo* systemInfo) {
    // Each argument is dereferenced unchecked, so none may be null, and the objects behind them
    // must outlive the parts that refer to them.
    auto parts = std::make_shared<Parts>(*configurationManager, *userSettings, *analytics, *viewPresentation,
                                         *lifeCycle, *externalAnalytics, *systemInfo);
    return {parts, &parts->store, &parts->deferredNotifier, &parts->products, &parts->flows, &parts->user};
  }
};
BUILDER(InAppPurchaseSystemBuilder)

}  // namespace QuellarModules::InAppPurchase
