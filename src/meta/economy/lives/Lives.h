#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "engine/core/Event.h"
#include "foundation/fibers/Step.h"

namespace QuellarModules::Inventory {
class IRegenerationItemService;
}
namespace QuellarModules::Purchasing {
struct PurchaseResult;
}

// A life is what an attempt costs that is not won. Lives come back by themselves, can be bought, and for a
// while need not be counted at all.
namespace QuellarModules::Lives {

class ILives {
 public:
  virtual ~ILives() = default;
  engine::Event<> LifeCountChanged;
  virtual std::int32_t GetLivesCount() const = 0;
  virtual void FillAllLives(const std::string& analyticsTag) = 0;  // up to the maximum; never takes any
  virtual void ConsumeOneLife(const std::string& analyticsTag) = 0;
  virtual bool IsOutOfLives() const = 0;
};

class IMaxLives {
 public:
  virtual ~IMaxLives() = default;
  engine::Event<> MaxLivesChanged;
  virtual std::int32_t MaxLivesCount() const = 0;  // 0 until the boot has completed
};
// Somebody who grants a number of lives; the largest counts.
class IMaxLivesProvider {
 public:
  virtual ~IMaxLivesProvider() = default;
  engine::Event<> MaxLivesChanged;
  virtual std::int32_t GetMaxLives() const = 0;
};
class IMaxLivesRegistry {
 public:
  virtual ~IMaxLivesRegistry() = default;
  virtual void RegisterMaxLivesProvider(std::shared_ptr<IMaxLivesProvider> provider) = 0;
  virtual const std::vector<std::shared_ptr<IMaxLivesProvider>>& GetMaxLivesProviders() const = 0;
};

class ILivesRegeneration {
 public:
  virtual ~ILivesRegeneration() = default;
  engine::Event<> LifeRegenerated;
  virtual std::int32_t GetLifeRegenerationDurationInSeconds() const = 0;
  virtual std::int32_t GetLifeRegenerationTimeLeftInSeconds() const = 0;  // 0 while none is on its way
  virtual void AdjustRegenerationTime(std::int32_t durationInSeconds) = 0;
};

struct UnlimitedLivesEnableData {
  std::int32_t durationInSeconds = 0;
  std::string analyticsTag, purchaseSessionId, purchaseTransactionId;
};
class IUnlimitedLives {
 public:
  virtual ~IUnlimitedLives() = default;
  virtual void Enable(const UnlimitedLivesEnableData& data) = 0;  // starts the time, or adds to what is left
  virtual bool IsEnabled() const = 0;
  virtual std::int32_t GetTimeLeftInSeconds() const = 0;
};
class IUnlimitedLivesStateController {
 public:
  virtual ~IUnlimitedLivesStateController() = default;
  engine::Event<> UnlimitedLivesActivated, UnlimitedLivesExpired;
};

// An older face of all of these.
struct LivesChangedInfo {
  std::int32_t currentLives = 0, maxLives = 0, lifeRegenerationTime = 0;
};
class ILivesManager {
 public:
  virtual ~ILivesManager() = default;
  engine::Event<const LivesChangedInfo&> LivesChanged;
  engine::Event<std::int32_t> FilledUpByLoggingIn;
  engine::Event<> LifeWasRegenerated;
  virtual std::int32_t LifeRegenerationMaxCount() const = 0;
  virtual bool HasUnlimitedLives() const = 0;
  virtual bool IsOutOfLives() const = 0;
  virtual void UseLifeIfNotUnlimited(const std::string& analyticsTag) = 0;
  virtual std::int32_t GetTimeLeftForInfiniteLives() const = 0;
  virtual std::int32_t GetRegenerationTimeLeft() const = 0;
  virtual void ChangeMaxLives(std::int32_t newCount) = 0;
};

// Takes a life for an attempt that was not won, unless it lasted as long as a life takes to come back.
class IUncompletedLevelAttemptLivesConsumer {
 public:
  virtual ~IUncompletedLevelAttemptLivesConsumer() = default;
  virtual bool TryConsume(std::int32_t levelAttemptDurationInSeconds) = 0;  // true when one was taken
};

class ILivesPurchaser {
 public:
  virtual ~ILivesPurchaser() = default;
  virtual Step TryBuyLives(EnumeratorResult<Purchasing::PurchaseResult> result) = 0;
};

// The first login to an account fills up the lives, once.
struct LivesRefilledData {
  std::int32_t livesFilledUpByLoggingIn = 0;
};
class IAccountLoginHandler {
 public:
  virtual ~IAccountLoginHandler() = default;
  engine::Event<LivesRefilledData> LivesRefilled;
};

// The pop-up about lives that fits what the player has.
class ILivesViewController {
 public:
  virtual ~ILivesViewController() = default;
  virtual Step ShowView() = 0;  // ends when it was closed
};
class ILivesViewControllerFactory {
 public:
  virtual ~ILivesViewControllerFactory() = default;
  virtual std::shared_ptr<ILivesViewController> CreateLivesViewController() = 0;
};

// Tells of lives that were given, for animations.
class ILivesAddedProvider {
 public:
  virtual ~ILivesAddedProvider() = default;
  engine::Event<const std::string&, std::int32_t, std::int32_t> LivesAdded;  // (item, before, after)
};
class IBuyLivesAnalyticsReporter {
 public:
  virtual ~IBuyLivesAnalyticsReporter() = default;
  virtual void LogBuyLivesButtonClicked(bool wasPopupManuallyExecuted) = 0;
};

}  // namespace QuellarModules::Lives

using QuellarModules::Lives::ILives;
using QuellarModules::Lives::ILivesViewControllerFactory;
using QuellarModules::Lives::IMaxLives;
using QuellarModules::Lives::IUncompletedLevelAttemptLivesConsumer;
using QuellarModules::Lives::IUnlimitedLives;
