#include <algorithm>
#include <cctype>

#include "engine/core/Environment.h"
#include "foundation/composition/Producer.h"
#include "foundation/fibers/Fiber.h"
#include "foundation/prefs/LocalStorage.h"
#include "meta/economy/lives/LivesConfig.h"
#include "meta/economy/lives/LivesSystem.h"

namespace QuellarModules::Lives {
namespace {

using Inventory::ItemChangeInfo;
using ConfigGetter = Configuration::IConfigGetter<LivesConfig>;

constexpr const char* LIFE = InventoryItem::Life;
constexpr const char* UNLIMITED_LIVES = InventoryItem::UnlimitedLives;
constexpr const char* EXTRA_LIVES = "ExtraLives";
constexpr const char* UNLIMITED_LIVES_ANALYTICS_TAG = "unlimited lives";

// --- how many --------------------------------------------------------------------------------------------

class DefaultMaxLivesProvider final : public IMaxLivesProvider {
 public:
  explicit DefaultMaxLivesProvider(ConfigGetter config) : configProvider(config) {}
  std::int32_t GetMaxLives() const override { return configProvider.Get()->NotLoggedInMaxlives; }

 private:
  ConfigGetter configProvider;
};
class LoginMaxLivesProvider final : public IMaxLivesProvider {
 public:
  LoginMaxLivesProvider(IAccount& account, ConfigGetter config) : account(account), configProvider(config) {
    loggedIn_ = account.LoggedIn.add([this] { MaxLivesChanged(); });
    loggedOut_ = account.LoggedOut.add([this] { MaxLivesChanged(); });
  }
  std::int32_t GetMaxLives() const override {
    return account.IsUserLoggedIn() ? configProvider.Get()->LoggedInMaxlives : 0;
  }

 private:
  IAccount& account;
  ConfigGetter configProvider;
  engine::ScopedToken loggedIn_, loggedOut_;
};
class MaxLivesRegistry final : public IMaxLivesRegistry {
 public:
  void RegisterMaxLivesProvider(std::shared_ptr<IMaxLivesProvider> provider) override {
    providers.push_back(std::move(provider));
  }
  const std::vector<std::shared_ptr<IMaxLivesProvider>>& GetMaxLivesProviders() const override {
    return providers;
  }

 private:
  std::vector<std::shared_ptr<IMaxLivesProvider>> providers;
};

class MaxLives final : public IMaxLives {
 public:
  explicit MaxLives(const IMaxLivesRegistry& registry) : registry(registry) {}
  std::int32_t MaxLivesCount() const override { return maxLivesCount_; }
  void Initialize() {
    Update();
    for (const auto& provider : registry.GetMaxLivesProviders())
      provider->MaxLivesChanged.add([this] { Update(); });
  }
  void ChangeMaxLives(std::int32_t count) {
    maxLivesCount_ = count;
    MaxLivesChanged();
  }

 private:
  void Update() {
    std::int32_t most = 1;
    for (const auto& provider : registry.GetMaxLivesProviders())
      most = std::max(most, provider->GetMaxLives());
    ChangeMaxLives(most);
  }
  const IMaxLivesRegistry& registry;
  std::int32_t maxLivesCount_ = 0;
};

// --- without counting --------------------------------------------------------------------------------------

class UnlimitedLives final : public IUnlimitedLives, public IUnlimitedLivesStateController {
 public:
  static constexpr const char* UNLIMITED_LIVES_TIME_TRACKER_IDENTIFIER = "UnlimitedLives_TimeStamp";
  static constexpr const char* OLD_UNLIMITED_LIVES_TIME_TRACKER_IDENTIFIER = "InfiniteLivesTimeStamp";
  UnlimitedLives(ITimeTracker& timeTracker, IUnlimitedItemsService& service)
      : unlimitedItemsService(service) {
    if (auto old = timeTracker.GetTimer(OLD_UNLIMITED_LIVES_TIME_TRACKER_IDENTIFIER)) {
      timeTracker.AddTimer(UNLIMITED_LIVES_TIME_TRACKER_IDENTIFIER, old->GetTimeLeftInSeconds());
      timeTracker.RemoveTimer(old);
    }
    expired_ = timeTracker.TimerExpired.add([this](const std::shared_ptr<ITimer>& timer) {
      if (timer->GetIdentifier() == UNLIMITED_LIVES_TIME_TRACKER_IDENTIFIER) UnlimitedLivesExpired();
    });
  }
  void Enable(const UnlimitedLivesEnableData& data) override {
    unlimitedItemsService.Add(UNLIMITED_LIVES, TimeSpan::fromSeconds(data.durationInSeconds),
                              data.analyticsTag, data.purchaseSessionId, data.purchaseTransactionId);
    UnlimitedLivesActivated();
  }
  bool IsEnabled() const override { return GetTimeLeftInSeconds() > 0; }
  std::int32_t GetTimeLeftInSeconds() const override {
    return std::int32_t(unlimitedItemsService.GetTimeLeft(UNLIMITED_LIVES).wholeSeconds());
  }

 private:
  IUnlimitedItemsService& unlimitedItemsService;
  engine::ScopedToken expired_;
};

// --- the count ---------------------------------------------------------------------------------------------

class Lives final : public ILives {
 public:
  Lives(IInventoryService& inventory, const IMaxLives& maxLives, IUnlimitedLivesStateController& unlimited)
      : inventoryService(inventory), maxLives(maxLives) {
    activated_ =
        unlimited.UnlimitedLivesActivated.add([this] { FillAllLives(UNLIMITED_LIVES_ANALYTICS_TAG); });
  }
  std::int32_t GetLivesCount() const override { return inventoryService.GetAmount(LIFE); }
  void FillAllLives(const std::string& analyticsTag) override { Fill(analyticsTag); }
  void Fill(const std::optional<std::string>& analyticsTag) {
    if (GetLivesCount() < maxLives.MaxLivesCount())
      inventoryService.Set(LIFE, maxLives.MaxLivesCount(), analyticsTag);
  }
  void ConsumeOneLife(const std::string& analyticsTag) override {
    inventoryService.Consume(LIFE, 1, analyticsTag);
  }
  bool IsOutOfLives() const override { return GetLivesCount() < 1; }

 private:
  IInventoryService& inventoryService;
  const IMaxLives& maxLives;
  engine::ScopedToken activated_;
};

class LivesRegeneration final : public ILivesRegeneration {
 public:
  explicit LivesRegeneration(ConfigGetter config) : configProvider(config) {}
  void Initialize(IRegenerationItemService& service) {
    regenerationItemService = &service;
    completed_ = service.RegenerationCompleted.add([this](const std::string&) { LifeRegenerated(); });
  }
  std::int32_t GetLifeRegenerationDurationInSeconds() const override {
    return configProvider.Get()->LifeRegenerationTime;
  }
  std::int32_t GetLifeRegenerationTimeLeftInSeconds() const override {
    return regenerationItemService ? std::int32_t(regenerationItemService->GetTimeLeft(LIFE).wholeSeconds())
                                   : 0;
  }
  void AdjustRegenerationTime(std::int32_t durationInSeconds) override {
    if (regenerationItemService) regenerationItemService->OverrideDuration(LIFE, durationInSeconds);
  }

 private:
  ConfigGetter configProvider;
  IRegenerationItemService* regenerationItemService = nullptr;  // while lives come back by themselves
  engine::ScopedToken completed_;
};

// Once the game stands, lives begin to come back.
class BootCompletedHandler final {
 public:
  BootCompletedHandler(Foundation::IApplicationLifeCycleEvents& events, ConfigGetter config,
                       LivesRegeneration& regeneration, MaxLives& maxLives, IRegenerationItemService& service)
      : configProvider(config), livesRegeneration(regeneration), maxLives(maxLives), service(service) {
    booted_ = events.BootCompleted.add([this] { OnBootCompleted(); });
  }

 private:
  void OnBootCompleted() {
    booted_ = {};
    maxLives.Initialize();
    const std::int32_t interval = configProvider.Get()->LifeRegenerationTime;
    if (interval < 1) {
      engine::logError("\"LifeRegenerationTime\" is missing: lives will not come back by themselves");
      return;
    }
    service.Register(LIFE, maxLives.MaxLivesCount(), TimeSpan::fromSeconds(interval));
    livesRegeneration.Initialize(service);
    maxChanged_ =
        maxLives.MaxLivesChanged.add([this] { service.SetMaxItems(LIFE, maxLives.MaxLivesCount()); });
    // Also looks at the lives: whoever has none and no timer would wait for ever.
    service.SetMaxItems(LIFE, maxLives.MaxLivesCount());
  }

  ConfigGetter configProvider;
  LivesRegeneration& livesRegeneration;
  MaxLives& maxLives;
  IRegenerationItemService& service;
  engine::ScopedToken booted_, maxChanged_;
};

// --- what happens to the inventory -----------------------------------------------------------------------

// Two items are carriers: whoever adds them gets their effect, and they are gone again.
class InventoryHandlers final {
 public:
  InventoryHandlers(IInventoryService& inventory, Lives& lives, IUnlimitedLives& unlimitedLives)
      : inventoryService(inventory), lives(lives), unlimitedLives(unlimitedLives) {
    changed_ = inventory.InventoryChanged.add([this](const ItemChangeInfo& info) { OnChanged(info); });
  }

 private:
  void OnChanged(const ItemChangeInfo& told) {
    const ItemChangeInfo info = told;  // the changes made here are told in turn
    if (info.Item == LIFE) lives.LifeCountChanged();
    if (info.ChangeByAmount <= 0) return;
    if (info.Item == EXTRA_LIVES) {
      lives.Fill(std::nullopt);
    } else if (info.Item == UNLIMITED_LIVES) {
      unlimitedLives.Enable({info.ChangeByAmount, info.ProductOrCause.value_or(""),
                             info.PurchaseSessionId.value_or(""), info.TransactionId.value_or("")});
    } else {
      return;
    }
    inventoryService.Consume(info.Item, info.ChangeByAmount, info.ProductOrCause);
  }

  IInventoryService& inventoryService;
  Lives& lives;
  IUnlimitedLives& unlimitedLives;
  engine::ScopedToken changed_;
};

// --- attempts, purchases, accounts -----------------------------------------------------------------------

class UncompletedLevelAttemptLivesConsumer final : public IUncompletedLevelAttemptLivesConsumer {
 public:
  static constexpr const char* UNCOMPLETED_LEVEL_ATTEMPT_ANALYTICS_TAG = "uncompletedLevelAttempt";
  UncompletedLevelAttemptLivesConsumer(const IUnlimitedLives& unlimited, ILives& lives,
                                       ILivesRegeneration& regeneration)
      : unlimitedLives(unlimited), lives(lives), livesRegeneration(regeneration) {}
  bool TryConsume(std::int32_t levelAttemptDurationInSeconds) override {
    const std::int32_t takes = livesRegeneration.GetLifeRegenerationDurationInSeconds();
    if (unlimitedLives.IsEnabled() || levelAttemptDurationInSeconds >= takes) return false;
    lives.ConsumeOneLife(UNCOMPLETED_LEVEL_ATTEMPT_ANALYTICS_TAG);
    // The life comes back as if it had been spent when the attempt began.
    const std::int32_t left = takes - levelAttemptDurationInSeconds;
    if (left < livesRegeneration.GetLifeRegenerationTimeLeftInSeconds())
      livesRegeneration.AdjustRegenerationTime(left);
    return true;
  }

 private:
  const IUnlimitedLives& unlimitedLives;
  ILives& lives;
  ILivesRegeneration& livesRegeneration;
};

class LivesPurchaser final : public ILivesPurchaser {
 public:
  LivesPurchaser(IShop& shop, const IShopCatalog& shopCatalog) : shop(shop), shopCatalog(shopCatalog) {}
  Step TryBuyLives(EnumeratorResult<PurchaseResult> result) override {
    auto item = shopCatalog.GetCatalogItem(CatalogItemIdentifier::ExtraLives);
    if (!item || !item->Purchase || !item->Purchase->HasRewards()) {
      engine::logError("No lives are for sale: the catalogue has no \"ShopItemExtraLives\"");
      result.set({false});
      co_return;
    }
    co_yield shop.Purchase(item->Purchase, "Lives", result);
  }

 private:
  IShop& shop;
  const IShopCatalog& shopCatalog;
};

class AccountLoginStorage final {
 public:
  explicit AccountLoginStorage(std::unique_ptr<ILocalStorageString> storage)
      : previousLoginStorage(std::move(storage)) {
    std::string text = previousLoginStorage->Load();
    std::erase_if(text, [](unsigned char c) { return std::isspace(c); });
    std::ranges::transform(text, text.begin(), [](unsigned char c) { return char(std::tolower(c)); });
    hasConnectedPreviously = text == "true";
  }
  bool HasConnectedPreviously() const { return hasConnectedPreviously; }
  void SetHasConnectedPreviously(bool value) {
    hasConnectedPreviously = value;
    previousLoginStorage->Save(value ? "True" : "False");
  }

 private:
  std::unique_ptr<ILocalStorageString> previousLoginStorage;
  bool hasConnectedPreviously = false;
};
class AccountLoginHandler final : public IAccountLoginHandler {
 public:
  AccountLoginHandler(IAccount& account, std::unique_ptr<ILocalStorageString> storage, Lives& lives)
      : accountLoginStorage(std::move(storage)), lives(lives) {
    loggedIn_ = account.LoggedIn.add([this] { OnLoggedIn(); });
  }

 private:
  void OnLoggedIn() {
    if (accountLoginStorage.HasConnectedPreviously()) return;
    const std::int32_t before = lives.GetLivesCount();
    lives.Fill(std::nullopt);
    LivesRefilled({lives.GetLivesCount() - before});
    accountLoginStorage.SetHasConnectedPreviously(true);
  }
  AccountLoginStorage accountLoginStorage;
  Lives& lives;
  engine::ScopedToken loggedIn_;
};

class LivesHub final : public ILivesManager {
 public:
  LivesHub(const IUnlimitedLives& unlimited, ILives& lives, const IMaxLives& maxLives,
           ILivesRegeneration& regeneration)
      : unlimitedLives(unlimited), lives(lives), maxLives(maxLives), livesRegeneration(regeneration) {
    changed_ = lives.LifeCountChanged.add([this] {
      LivesChanged({this->lives.GetLivesCount(), this->maxLives.MaxLivesCount(),
                    livesRegeneration.GetLifeRegenerationDurationInSeconds()});
    });
    regenerated_ = regeneration.LifeRegenerated.add([this] { LifeWasRegenerated(); });
  }
  std::int32_t LifeRegenerationMaxCount() const override { return maxLives.MaxLivesCount(); }
  bool HasUnlimitedLives() const override { return unlimitedLives.IsEnabled(); }
  bool IsOutOfLives() const override { return lives.IsOutOfLives(); }
  void UseLifeIfNotUnlimited(const std::string& analyticsTag) override {
    if (!unlimitedLives.IsEnabled()) lives.ConsumeOneLife(analyticsTag);
  }
  std::int32_t GetTimeLeftForInfiniteLives() const override { return unlimitedLives.GetTimeLeftInSeconds(); }
  std::int32_t GetRegenerationTimeLeft() const override {
    return livesRegeneration.GetLifeRegenerationTimeLeftInSeconds();
  }
  void ChangeMaxLives(std::int32_t) override {}

 private:
  const IUnlimitedLives& unlimitedLives;
  ILives& lives;
  const IMaxLives& maxLives;
  ILivesRegeneration& livesRegeneration;
  engine::ScopedToken changed_, regenerated_;
};

// In the order in which they hear of logins and of changes of the inventory.
struct Parts {
  Parts(ITimeTracker& timeTracker, ConfigGetter config, IInventoryService& inventory, IAccount& account,
        Foundation::IApplicationLifeCycleEvents& lifeCycle, IUnlimitedItemsService& unlimitedItems,
        IRegenerationItemService& regenerationItems, IShop& shop, IShopCatalog& catalog)
      : unlimitedLives(timeTracker, unlimitedItems),
        providers(Providers(registry, account, config)),
        maxLives(registry),
        lives(inventory, maxLives, unlimitedLives),
        regeneration(config),
        bootCompleted(lifeCycle, config, regeneration, maxLives, regenerationItems),
        login(account,
              std::make_unique<PlayerPrefsSignedString>(
                  "", LivesSystemBuilder::PLAYER_PREFS_ACCOUNT_LOGIN_STORAGE_KEY),
              lives),
        consumer(unlimitedLives, lives, regeneration),
        inventoryHandlers(inventory, lives, unlimitedLives),
        hub(unlimitedLives, lives, maxLives, regeneration),
        purchaser(shop, catalog) {}

  static bool Providers(MaxLivesRegistry& registry, IAccount& account, ConfigGetter config) {
    registry.RegisterMaxLivesProvider(std::make_shared<DefaultMaxLivesProvider>(config));
    registry.RegisterMaxLivesProvider(std::make_shared<LoginMaxLivesProvider>(account, config));
    return true;
  }

  UnlimitedLives unlimitedLives;
  MaxLivesRegistry registry;
  bool providers;
  MaxLives maxLives;
  Lives lives;
  LivesRegeneration regeneration;
  BootCompletedHandler bootCompleted;
  AccountLoginHandler login;
  UncompletedLevelAttemptLivesConsumer consumer;
  InventoryHandlers inventoryHandlers;
  LivesHub hub;
  LivesPurchaser purchaser;
};

}  // namespace

BUILDER(LivesSystemBuilder)

LivesSystem LivesSystemBuilder::Build(ITimeTracker* timeTracker,
                                      Configuration::IConfigurationGetterFactory* configurationGetterFactory,
                                      IInventoryService* inventoryService, IAccount* account,
                                      Foundation::IApplicationLifeCycleEvents* applicationLifeCycleEvents,
                                      IUnlimitedItemsService* unlimitedItemsService,
                                      IRegenerationItemService* regenerationItemService, IShop* shop,
                                      IShopCatalog* shopCatalog) {
  auto parts = std::make_shared<Parts>(
      *timeTracker, configurationGetterFactory->GetConfiguration<LivesConfig>(), *inventoryService, *account,
      *applicationLifeCycleEvents, *unlimitedItemsService, *regenerationItemService, *shop, *shopCatalog);
  return {parts,
          &parts->hub,
          &parts->unlimitedLives,
          &parts->consumer,
          &parts->unlimitedLives,
          &parts->lives,
          &parts->maxLives,
          &parts->regeneration,
          &parts->login,
          &parts->registry,
          &parts->purchaser};
}

}  // namespace QuellarModules::Lives
