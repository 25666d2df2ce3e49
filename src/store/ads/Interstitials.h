/*
 * Defines providers that load and show an interstitial, requirements that may forbid it, and the
 * presenter that combines them. Providers and requirements are registered first; then
 * ShowInterstitial or FetchAndShowInterstitial runs as a step. A showing goes ahead only when
 * every requirement agrees. Its time and the running total go into
 * InterstitialProviderManagerData, which is kept in local storage and handed to the requirements.
 */
#pragma once

#include <functional>

#include "diagnostics/analytics/Analytics.h"
#include "diagnostics/device/InstallId.h"
#include "engine/core/Environment.h"
#include "foundation/fibers/Step.h"
#include "foundation/prefs/LocalStorage.h"
#include "foundation/runtime/Platform.h"
#include "store/ads/AdConfig.h"
#include "store/ads/AdProviders.h"

// Advertisements between two parts of the game, which nobody asked for.
namespace QuellarModules::Ads {

struct InterstitialCompletedParameters {
  bool didForceClose = false;  // it did not close by itself
};

// The presenter asks AreInterstitialsEnabled and IsInterstitialAvailable before it calls
// ShowInterstitial. The display name goes into events and serves for lookups; if two providers
// share one, the lookup gives the one that stands first by priority.
class IInterstitialProvider {
 public:
  virtual ~IInterstitialProvider() = default;
  virtual bool IsInterstitialAvailable() const = 0;
  virtual bool IsRequestingInterstitial() const = 0;
  virtual void RequestInterstitial() = 0;  // loads one; returns at once
  virtual std::int32_t Priority() const = 0;
  virtual std::string AdProviderDisplayName() const = 0;
  virtual bool AreInterstitialsEnabled() const = 0;
  // Calls both before its step ends: the second once, when the advertisement is closed.
  virtual Step ShowInterstitial(
      std::function<void()> interstitialStarted,
      std::function<void(InterstitialCompletedParameters)> interstitialCompleted) = 0;
};

// One record for all providers, so the pause between two interstitials holds whichever provider
// shows the next.
struct InterstitialProviderManagerData {
  engine::DateTime LastInterstitialShown;  // UTC; the first instant: none was
  std::int32_t TotalInterstitialsShown = 0;
  void fields(Fields& f) {
    f("LastInterstitialShown", LastInterstitialShown), f("TotalInterstitialsShown", TotalInterstitialsShown);
  }
};

class IInterstitialRequirement {
 public:
  virtual ~IInterstitialRequirement() = default;
  // Gets the presenter's current data. The answer is not remembered but asked for anew at each
  // check.
  virtual bool RequirementIsMet(const InterstitialProviderManagerData& data) const = 0;
};

// Not too soon after the installation, nor after the last one.
class InterstitialTimeRequirement final : public IInterstitialRequirement {
 public:
  // Keeps references, so all three must outlive it. AdsSystemBuilder places the configuration and
  // the clock in the same block as the presenter that owns this requirement.
  InterstitialTimeRequirement(const IAdConfigurationProvider& configuration, const IInstallTime& installTime,
                              const IQuellarDateTime& clock)
      : configuration_(configuration), installTime_(installTime), clock_(clock) {}
  bool RequirementIsMet(const InterstitialProviderManagerData& data) const override;

 private:
  const IAdConfigurationProvider& configuration_;
  const IInstallTime& installTime_;
  const IQuellarDateTime& clock_;
};

class IPayingUserProvider {
 public:
  virtual ~IPayingUserProvider() = default;
  virtual bool IsPayingUser() const = 0;
};
class InterstitialNotPayingUserRequirement final : public IInterstitialRequirement {
 public:
  explicit InterstitialNotPayingUserRequirement(const IPayingUserProvider& user) : user_(user) {}
  // Needs nothing from the stored data. A change of IsPayingUser counts from the next check.
  bool RequirementIsMet(const InterstitialProviderManagerData&) const override {
    return !user_.IsPayingUser();
  }

 private:
  const IPayingUserProvider& user_;
};

class InterstitialPresenter final {
 public:
  InterstitialPresenter(const IQuellarDateTime& clock, IAnalytics& analytics);
  engine::Event<const std::string&> OnInterstitialCompleted;  // the provider's display name
  void Register(std::shared_ptr<IInterstitialProvider> provider) { providers_.Add(std::move(provider)); }
  bool IsInterstitialAvailable() const;
  bool IsInterstitialAvailableForProvider(const std::string& providerName) const;
  // Takes ownership. Requirements are asked in order of registration up to the first refusal; with
  // none registered, a showing is allowed.
  void RegisterRequirement(std::unique_ptr<IInterstitialRequirement> requirement) {
    requirements_.push_back(std::move(requirement));
  }
  void RequestInterstitial();
  Step ShowInterstitial();
  bool InterstitialRequirementsAreMet() const;
  Step FetchAndShowInterstitial(float timeoutSeconds);
  std::int32_t TotalInterstitialsShown() const { return data_.TotalInterstitialsShown; }

 private:
  void Completed(const IInterstitialProvider& provider, bool didForceClose);

  const IQuellarDateTime& clock_;
  IAnalytics& analytics_;
  const std::shared_ptr<ILocalStorageObject<InterstitialProviderManagerData>> storage_;
  // The working copy of what storage_ holds; Completed changes it and saves it at once.
  InterstitialProviderManagerData data_;
  AdProviders<IInterstitialProvider> providers_;
  std::vector<std::unique_ptr<IInterstitialRequirement>> requirements_;
};
using IInterstitialPresenter = InterstitialPresenter;

}  // namespace QuellarModules::Ads
