/*
 * Keeps the player's lives as an inventory item, together with their maximum, their regeneration,
 * the time without counting, purchases and the refill at the first login. Build makes one Parts
 * object whose members refer to each other, and hands out pointers into it. Until the boot has
 * completed the maximum is 0 and filling does nothing; then the maximum is computed, regeneration
 * is registered and follows each later change of the maximum. Changes of the inventory come back
 * through InventoryHandlers, which raises LifeCountChanged and turns the carrier items into their
 * effect.
 */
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
  explicit DefaultMaxLivesProvider(ConfigGetter config) : configProvider_(config) {}
  // Counts for everybody, logged in or not: since the largest provider wins, the login provider
  // can raise this number but not lower it.
  std::int32_t GetMaxLives() const override { return configProvider_.Get()->NotLoggedInMaxlives; }

 private:
  ConfigGetter configProvider_;
};
class LoginMaxLivesProvider final : public IMaxLivesProvider {
 public:
  LoginMaxLivesProvider(IAccount& account, ConfigGetter config) : account_(account), configProvider_(config) {
    // A login or logout changes what GetMaxLives returns, so both are passed on to make MaxLives
    // compute again.
    loggedIn_ = account.LoggedIn.add([this] { MaxLivesChanged(); });
    loggedOut_ = account.LoggedOut.add([this] { MaxLivesChanged(); });
  }
  std::int32_t GetMaxLives() const override {
    // 0 while logged out cannot win against the other providers, so it means "no say" rather than
    // "no lives".
    return account_.IsUserLoggedIn() ? configProvider_.Get()->LoggedInMaxlives : 0;
  }

 private:
  IAccount& account_;
  ConfigGetter configProvider_;
  engine::ScopedToken loggedIn_, loggedOut_;
};
class MaxLivesRegistry final : public IMaxLivesRegistry {
 public:
  explicit MaxLivesRegistry(std::vector<std::shared_ptr<IMaxLivesProvider>> providers)
      : providers_(std::move(providers)) {}
  // Providers should be added before MaxLives::Initialize runs at the end of the boot, because it
  // subscribes only to those present then.
  void RegisterMaxLivesProvider(std::shared_ptr<IMaxLivesProvider> provider) override {
    providers_.push_back(std::move(provider));
  }
  const std::vector<std::shared_ptr<IMaxLivesProvider>>& GetMaxLivesProviders() const override {
    return providers_;
  }

 private:
  std::vector<std::shared_ptr<IMaxLivesProvider>> providers_;
};

class MaxLives final : public IMaxLives {
 public:
  explicit MaxLives(const IMaxLivesRegistry& registry) : registry_(registry) {}
  std::int32_t MaxLivesCount() const override { return maxLivesCount_; }
  // Meant to run once: a second call would subscribe to each provider again.
  void Initialize() {
    Update();
    for (const auto& provider : registry_.GetMaxLivesProviders())
      provider->MaxLivesChanged.add([this] { Update(); });
  }
  void ChangeMaxLives(std::int32_t count) {
    // The number is stored before the event is raised, as listeners read it back through
    // MaxLivesCount. The event comes even when the number stays the same.
    maxLivesCount_ = count;
    MaxLivesChanged();
  }

 private:
  void Update() {
    // Starting at 1 keeps the maximum from being 0 after the boot, even when the configuration has
    // no numbers. With 5 for everybody and 8 for a login, it is 8 while logged in and 5 after a
    // logout.
    std::int32_t most = 1;
    for (const auto& provider : registry_.GetMaxLivesProviders())
      most = std::max(most, provider->GetMaxLives());
    ChangeMaxLives(most);
  }
  const IMaxLivesRegistry& registry_;
  std::int32_t maxLivesCount_ = 0;
};

// --- without counting --------------------------------------------------------------------------------------

class UnlimitedLives final : public IUnlimitedLives, public IUnlimitedLivesStateController {
 public:
  static constexpr const char* UNLIMITED_LIVES_TIME_TRACKER_IDENTIFIER = "UnlimitedLives_TimeStamp";
  static constexpr const char* OLD_UNLIMITED_LIVES_TIME_TRACKER_IDENTIFIER = "InfiniteLivesTimeStamp";
  UnlimitedLives(ITimeTracker& timeTracker, IUnlimitedItemsService& service)
      : unlimitedItemsService_(service) {
    // Carries time saved under the old identifier over to the new one. The old timer is removed
    // afterwards, so that its time is not carried over a second time.
    if (auto old = timeTracker.GetTimer(OLD_UNLIMITED_LIVES_TIME_TRACKER_IDENTIFIER)) {
      timeTracker.AddTimer(UNLIMITED_LIVES_TIME_TRACKER_IDENTIFIER, old->GetTimeLeftInSeconds());
      timeTracker.RemoveTimer(old);
    }
    expired_ = timeTracker.TimerExpired.add([this](const std::shared_ptr<ITimer>& timer) {
      // The tracker reports other timers as well, so the identifier decides whether unlimited
      // lives are what ended.
      if (timer->GetIdentifier() == UNLIMITED_LIVES_TIME_TRACKER_IDENTIFIER) UnlimitedLivesExpired();
    });
  }
  void Enable(const UnlimitedLivesEnableData& data) override {
    unlimitedItemsService_.Add(UNLIMITED_LIVES, TimeSpan::fromSeconds(data.durationInSeconds),
                               data.analyticsTag, data.purchaseSessionId, data.purchaseTransactionId);
    // Lives answers this event by filling up, so adding to time that is still running refills the
    // lives too.
    UnlimitedLivesActivated();
  }
  // Derived from the time left instead of a stored flag, so the two cannot disagree.
  bool IsEnabled() const override { return GetTimeLeftInSeconds() > 0; }
  std::int32_t GetTimeLeftInSeconds() const override {
    return std::int32_t(unlimitedItemsService_.GetTimeLeft(UNLIMITED_LIVES).wholeSeconds());
  }

 private:
  IUnlimitedItemsService& unlimitedItemsService_;
  engine::ScopedToken expired_;
};

// --- the count ---------------------------------------------------------------------------------------------

class Lives final : public ILives {
 public:
  Lives(IInventoryService& inventory, const IMaxLives& maxLives, IUnlimitedLivesStateController& unlimited)
      : inventoryService_(inventory), maxLives_(maxLives) {
    activated_ =
        unlimited.UnlimitedLivesActivated.add([this] { FillAllLives(UNLIMITED_LIVES_ANALYTICS_TAG); });
  }
  std::int32_t GetLivesCount() const override { return inventoryService_.GetAmount(LIFE); }
  void FillAllLives(const std::string& analyticsTag) override { Fill(analyticsTag); }
  void Fill(const std::optional<std::string>& analyticsTag) {
    // Only ever raises the count: with a maximum of 5, 2 lives become 5, while 7 stay 7. Before
    // the boot has completed the maximum is 0, so nothing is set.
    if (GetLivesCount() < maxLives_.MaxLivesCount())
      inventoryService_.Set(LIFE, maxLives_.MaxLivesCount(), analyticsTag);
  }
  void ConsumeOneLife(const std::string& analyticsTag) override {
    inventoryService_.Consume(LIFE, 1, analyticsTag);
  }
  bool IsOutOfLives() const override { return GetLivesCount() < 1; }

 private:
  IInventoryService& inventoryService_;
  const IMaxLives& maxLives_;
  engine::ScopedToken activated_;
};

class LivesRegeneration final : public ILivesRegeneration {
 public:
  explicit LivesRegeneration(ConfigGetter config) : configProvider_(config) {}
  // BootCompletedHandler calls this after it has registered the life with the service. Until then,
  // and for good when no regeneration time is configured, the time left is 0 and
  // AdjustRegenerationTime does nothing.
  void Initialize(IRegenerationItemService& service) {
    regenerationItemService_ = &service;
    completed_ = service.RegenerationCompleted.add([this](const std::string&) { LifeRegenerated(); });
  }
  std::int32_t GetLifeRegenerationDurationInSeconds() const override {
    return configProvider_.Get()->LifeRegenerationTime;
  }
  std::int32_t GetLifeRegenerationTimeLeftInSeconds() const override {
    return regenerationItemService_ ? std::int32_t(regenerationItemService_->GetTimeLeft(LIFE).wholeSeconds())
                                    : 0;
  }
  void AdjustRegenerationTime(std::int32_t durationInSeconds) override {
    if (regenerationItemService_) regenerationItemService_->OverrideDuration(LIFE, durationInSeconds);
  }

 private:
  ConfigGetter configProvider_;
  IRegenerationItemService* regenerationItemService_ = nullptr;  // while lives come back by themselves
  engine::ScopedToken completed_;
};

// Once the game stands, lives begin to come back.
class BootCompletedHandler final {
 public:
  BootCompletedHandler(Foundation::IApplicationLifeCycleEvents& events, ConfigGetter config,
                       LivesRegeneration& regeneration, MaxLives& maxLives, IRegenerationItemService& service)
      : configProvider_(config), livesRegeneration_(regeneration), maxLives_(maxLives), service_(service) {
    booted_ = events.BootCompleted.add([this] { OnBootCompleted(); });
  }

 private:
  void OnBootCompleted() {
    // Giving up the token ends the subscription, so lives are registered and the listeners added
    // only once.
    booted_ = {};
    // Has to come before Register below, which is given the maximum: it is still 0 until this
    // call.
    maxLives_.Initialize();
    const std::int32_t interval = configProvider_.Get()->LifeRegenerationTime;
    // 0 is also what a missing field leaves in LivesConfig. The maximum is already set at this
    // point, so lives can still be filled; only regeneration stays off.
    if (interval < 1) {
      engine::logError("\"LifeRegenerationTime\" is missing: lives will not come back by themselves");
      return;
    }
    service_.Register(LIFE, maxLives_.MaxLivesCount(), TimeSpan::fromSeconds(interval));
    livesRegeneration_.Initialize(service_);
    // Subscribed only now because Initialize above raises this very event, and SetMaxItems would
    // then be called before the life is registered.
    maxChanged_ =
        maxLives_.MaxLivesChanged.add([this] { service_.SetMaxItems(LIFE, maxLives_.MaxLivesCount()); });
    // Also looks at the lives: whoever has none and no timer would wait for ever.
    service_.SetMaxItems(LIFE, maxLives_.MaxLivesCount());
  }

  ConfigGetter configProvider_;
  LivesRegeneration& livesRegeneration_;
  MaxLives& maxLives_;
  IRegenerationItemService& service_;
  engine::ScopedToken booted_, maxChanged_;
};

// --- what happens to the inventory -----------------------------------------------------------------------

// Two items are carriers: whoever adds them gets their effect, and they are gone again.
class InventoryHandlers final {
 public:
  InventoryHandlers(IInventoryService& inventory, Lives& lives, IUnlimitedLives& unlimitedLives)
      : inventoryService_(inventory), lives_(lives), unlimitedLives_(unlimitedLives) {
    changed_ = inventory.InventoryChanged.add([this](const ItemChangeInfo& info) { OnChanged(info); });
  }

 private:
  void OnChanged(const ItemChangeInfo& told) {
    const ItemChangeInfo info = told;  // the changes made here are told in turn
    // Stands before the check of the sign, so that a spent life is told as well as a gained one.
    if (info.Item == LIFE) lives_.LifeCountChanged();
    // Also ends the recursion: consuming a carrier below is reported here again with a negative
    // amount, which must not trigger the effect a second time.
    if (info.ChangeByAmount <= 0) return;
    // One fill is enough however many were added, since it goes up to the maximum at once.
    if (info.Item == EXTRA_LIVES) {
      lives_.Fill(std::nullopt);
    } else if (info.Item == UNLIMITED_LIVES) {
      // The amount of this item is seconds: adding 1800 of it gives half an hour.
      unlimitedLives_.Enable({info.ChangeByAmount, info.ProductOrCause.value_or(""),
                              info.PurchaseSessionId.value_or(""), info.TransactionId.value_or("")});
    } else {
      return;
    }
    // Takes away exactly what was added, so the carrier does not stay in the inventory. This comes
    // after the effect and uses the copy, because the effect may itself change the inventory.
    inventoryService_.Consume(info.Item, info.ChangeByAmount, info.ProductOrCause);
  }

  IInventoryService& inventoryService_;
  Lives& lives_;
  IUnlimitedLives& unlimitedLives_;
  engine::ScopedToken changed_;
};

// --- attempts, purchases, accounts -----------------------------------------------------------------------

class UncompletedLevelAttemptLivesConsumer final : public IUncompletedLevelAttemptLivesConsumer {
 public:
  static constexpr const char* UNCOMPLETED_LEVEL_ATTEMPT_ANALYTICS_TAG = "uncompletedLevelAttempt";
  UncompletedLevelAttemptLivesConsumer(const IUnlimitedLives& unlimited, ILives& lives,
                                       ILivesRegeneration& regeneration)
      : unlimitedLives_(unlimited), lives_(lives), livesRegeneration_(regeneration) {}
  // With 1800 seconds for a life to come back, an attempt of 600 seconds costs a life and leaves
  // 1200 to wait, while one of 1800 or more costs nothing. If the regeneration time is 0, no
  // attempt costs a life, as each lasts at least 0 seconds.
  bool TryConsume(std::int32_t levelAttemptDurationInSeconds) override {
    const std::int32_t takes = livesRegeneration_.GetLifeRegenerationDurationInSeconds();
    if (unlimitedLives_.IsEnabled() || levelAttemptDurationInSeconds >= takes) return false;
    lives_.ConsumeOneLife(UNCOMPLETED_LEVEL_ATTEMPT_ANALYTICS_TAG);
    // The life comes back as if it had been spent when the attempt began.
    const std::int32_t left = takes - levelAttemptDurationInSeconds;
    // Only ever shortens the wait: with 1200 left for this life, a timer at 1500 is set to 1200,
    // but one at 900 stays, as it already runs for a life spent earlier. With no timer running the
    // time left is 0 and nothing is adjusted. The life is consumed first so that the timer is read
    // as it stands after the loss.
    if (left < livesRegeneration_.GetLifeRegenerationTimeLeftInSeconds())
      livesRegeneration_.AdjustRegenerationTime(left);
    return true;
  }

 private:
  const IUnlimitedLives& unlimitedLives_;
  ILives& lives_;
  ILivesRegeneration& livesRegeneration_;
};

class LivesPurchaser final : public ILivesPurchaser {
 public:
  LivesPurchaser(IShop& shop, const IShopCatalog& shopCatalog) : shop_(shop), shopCatalog_(shopCatalog) {}
  Step TryBuyLives(EnumeratorResult<PurchaseResult> result) override {
    auto item = shopCatalog_.GetCatalogItem(CatalogItemIdentifier::ExtraLives);
    // The checks depend on their order, each guarding the dereference in the next. The result is
    // set before leaving, so that whoever waits for this step finds a failed purchase instead of
    // no answer.
    if (!item || !item->Purchase || !item->Purchase->HasRewards()) {
      engine::logError("No lives are for sale: the catalogue sells no \"ShopItemExtraLives\"");
      result.set({false});
      co_return;
    }
    // The result is handed on to the shop's step, which this one waits for; nothing is written to
    // it here.
    co_yield shop_.Purchase(item->Purchase, "Lives", result);
  }

 private:
  IShop& shop_;
  const IShopCatalog& shopCatalog_;
};

class AccountLoginStorage final {
 public:
  explicit AccountLoginStorage(std::unique_ptr<ILocalStorageString> storage)
      : previousLoginStorage_(std::move(storage)) {
    // Reads the stored flag regardless of spaces and case, so "True", "true" and " TRUE " all
    // count. Any other text, an empty one included, means that there was no login before.
    std::string text = previousLoginStorage_->Load();
    std::erase_if(text, [](unsigned char c) { return std::isspace(c); });
    std::ranges::transform(text, text.begin(), [](unsigned char c) { return char(std::tolower(c)); });
    hasConnectedPreviously_ = text == "true";
  }
  bool HasConnectedPreviously() const { return hasConnectedPreviously_; }
  void SetHasConnectedPreviously(bool value) {
    hasConnectedPreviously_ = value;
    previousLoginStorage_->Save(value ? "True" : "False");
  }

 private:
  std::unique_ptr<ILocalStorageString> previousLoginStorage_;
  bool hasConnectedPreviously_ = false;
};
class AccountLoginHandler final : public IAccountLoginHandler {
 public:
  AccountLoginHandler(IAccount& account, std::unique_ptr<ILocalStorageString> storage, Lives& lives)
      : accountLoginStorage_(std::move(storage)), lives_(lives) {
    loggedIn_ = account.LoggedIn.add([this] { OnLoggedIn(); });
  }

 private:
  void OnLoggedIn() {
    // The flag is stored, so neither logging out and in again nor a restart of the game brings a
    // second refill.
    if (accountLoginStorage_.HasConnectedPreviously()) return;
    // LoginMaxLivesProvider subscribed to the login earlier, so after the boot the maximum has
    // already been raised when this runs. With 3 lives and a maximum going from 5 to 8, the fill
    // gives 8 and the event reports 5. It is raised with 0 when the lives were already full.
    const std::int32_t before = lives_.GetLivesCount();
    lives_.Fill(std::nullopt);
    LivesRefilled({lives_.GetLivesCount() - before});
    accountLoginStorage_.SetHasConnectedPreviously(true);
  }
  AccountLoginStorage accountLoginStorage_;
  Lives& lives_;
  engine::ScopedToken loggedIn_;
};

class LivesHub final : public ILivesManager {
 public:
  LivesHub(const IUnlimitedLives& unlimited, ILives& lives, const IMaxLives& maxLives,
           ILivesRegeneration& regeneration)
      : unlimitedLives_(unlimited), lives_(lives), maxLives_(maxLives), livesRegeneration_(regeneration) {
    changed_ = lives.LifeCountChanged.add([this] {
      // The last number is the full time a life takes to come back, not what is left of it;
      // GetRegenerationTimeLeft has that.
      LivesChanged({this->lives_.GetLivesCount(), this->maxLives_.MaxLivesCount(),
                    livesRegeneration_.GetLifeRegenerationDurationInSeconds()});
    });
    regenerated_ = regeneration.LifeRegenerated.add([this] { LifeWasRegenerated(); });
  }
  std::int32_t LifeRegenerationMaxCount() const override { return maxLives_.MaxLivesCount(); }
  bool HasUnlimitedLives() const override { return unlimitedLives_.IsEnabled(); }
  bool IsOutOfLives() const override { return lives_.IsOutOfLives(); }
  void UseLifeIfNotUnlimited(const std::string& analyticsTag) override {
    if (!unlimitedLives_.IsEnabled()) lives_.ConsumeOneLife(analyticsTag);
  }
  std::int32_t GetTimeLeftForInfiniteLives() const override { return unlimitedLives_.GetTimeLeftInSeconds(); }
  std::int32_t GetRegenerationTimeLeft() const override {
    return livesRegeneration_.GetLifeRegenerationTimeLeftInSeconds();
  }
  void ChangeMaxLives(std::int32_t) override {}

 private:
  const IUnlimitedLives& unlimitedLives_;
  ILives& lives_;
  const IMaxLives& maxLives_;
  ILivesRegeneration& livesRegeneration_;
  engine::ScopedToken changed_, regenerated_;
};

// In the order in which they hear of logins and of changes of the inventory.
struct Parts {
  // The needs are dereferenced without a check, so none of those used here may be null, and they
  // must outlive the parts, which keep references to them.
  Parts(const LivesNeeds& needs, ConfigGetter config)
      : unlimitedLives(*needs.timeTracker, *needs.unlimitedItemsService),
        registry({std::make_shared<DefaultMaxLivesProvider>(config),
                  std::make_shared<LoginMaxLivesProvider>(*needs.account, config)}),
        maxLives(registry),
        lives(*needs.inventoryService, maxLives, unlimitedLives),
        regeneration(config),
        bootCompleted(*needs.applicationLifeCycleEvents, config, regeneration, maxLives,
                      *needs.regenerationItemService),
        login(*needs.account,
              std::make_unique<PlayerPrefsSignedString>(
                  "", LivesSystemBuilder::PLAYER_PREFS_ACCOUNT_LOGIN_STORAGE_KEY),
              lives),
        consumer(unlimitedLives, lives, regeneration),
        inventoryHandlers(*needs.inventoryService, lives, unlimitedLives),
        hub(unlimitedLives, lives, maxLives, regeneration),
        purchaser(*needs.shop, *needs.shopCatalog) {}

  // Members are constructed in the order of these declarations, whatever the initializer list
  // says, and destroyed in reverse. Each may refer only to those above it. Moving login above
  // registry would also let the refill run before the login has raised the maximum.
  UnlimitedLives unlimitedLives;
  MaxLivesRegistry registry;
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

LivesSystem LivesSystemBuilder::Build(LivesNeeds needs) {
  // Made in place on the heap and never moved: the parts hold references to each other, and their
  // callbacks hold their addresses.
  auto parts =
      std::make_shared<Parts>(needs, needs.configurationGetterFactory->GetConfiguration<LivesConfig>());
  // The pointers lead into parts, so the shared pointer goes along to keep them valid. The order
  // must follow the fields of LivesSystem; unlimitedLives appears twice because it implements two
  // interfaces.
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
