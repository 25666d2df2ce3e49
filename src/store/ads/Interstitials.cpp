/*
 * Chooses, shows and records interstitials. ShowInterstitial asks the requirements, then takes the
 * first provider in priority order that is enabled and has one ready. The provider's callbacks log
 * the start and, through Completed, store when it was closed and how many there were.
 * InterstitialTimeRequirement reads that stored data at the next attempt, so each completed
 * showing delays the following one. The steps are coroutines that use the presenter and must not
 * outlive it.
 */
#include "store/ads/Interstitials.h"

#include "diagnostics/analytics/CommonEvents.h"
#include "engine/core/TimeSpan.h"
#include "engine/types/Types.h"
#include "foundation/device/ActivityManager.h"
#include "foundation/fibers/Fiber.h"

namespace QuellarModules::Ads {

struct InterstitialBasicEvent : BasicEvent {
  QuellarAnalytics::RequiredParam<std::string> AdProvider;
  void fields(Fields& f) {
    BasicEvent::fields(f);
    f("AdProvider", AdProvider);
  }
};
struct InterstitialImpressionEvent : InterstitialBasicEvent {};
struct InterstitialCompletedEvent : InterstitialBasicEvent {
  QuellarAnalytics::RequiredParam<bool> DidForceClose;
  void fields(Fields& f) {
    InterstitialBasicEvent::fields(f);
    f("DidForceClose", DidForceClose);
  }
};
TYPE(InterstitialImpressionEvent, QuellarAnalytics::EventAttribute("interstitialImpression"))
TYPE(InterstitialCompletedEvent, QuellarAnalytics::EventAttribute("interstitialCompleted"))

namespace {

void Warn(const char* text) {
  QuellarLogger::Log::Warning(QuellarLogger::Category::Ads, [text] { return std::string(text); });
}

}  // namespace

bool InterstitialTimeRequirement::RequirementIsMet(const InterstitialProviderManagerData& data) const {
  const InterstitialConfiguration& rules = configuration_.ActiveConfiguration().InterstitialConfiguration;
  // Both limits are inclusive: with 180 seconds between two, one closed at 12:00:00 bars the next
  // until 12:03:00. With none shown yet, the time is counted from the first instant and is far
  // longer than that.
  return installTime_.GetSecondsSinceFirstInstall() >= rules.MinimumSecondsBeforeFirstAd &&
         (clock_.UtcNow() - data.LastInterstitialShown).totalSeconds() >=
             rules.MinimumSecondsBetweenInterstitials;
}

InterstitialPresenter::InterstitialPresenter(const IQuellarDateTime& clock, IAnalytics& analytics)
    : clock_(clock),
      analytics_(analytics),
      storage_(SignedStorageObject<InterstitialProviderManagerData>("Interstitial", "ProviderManagerData")) {
  // The defaults are written first, so that Load finds a record on the first run.
  if (!storage_->Exists()) storage_->Save(data_);
  data_ = storage_->Load();
}

bool InterstitialPresenter::IsInterstitialAvailable() const {
  return providers_.Any([](const auto& provider) { return provider.IsInterstitialAvailable(); });
}
bool InterstitialPresenter::IsInterstitialAvailableForProvider(const std::string& providerName) const {
  const IInterstitialProvider* provider = providers_.Find(providerName);
  return provider && provider->AreInterstitialsEnabled() && provider->IsInterstitialAvailable();
}
void InterstitialPresenter::RequestInterstitial() {
  for (const auto& provider : providers_)
    if (provider->AreInterstitialsEnabled()) provider->RequestInterstitial();
}
bool InterstitialPresenter::InterstitialRequirementsAreMet() const {
  return std::ranges::all_of(requirements_, [&](const auto& one) { return one->RequirementIsMet(data_); });
}

Step InterstitialPresenter::ShowInterstitial() {
  if (!InterstitialRequirementsAreMet()) {
    Warn("Could not show interstitials as requirements are not met.");
    co_return;
  }
  // A copy of the pointer keeps the provider alive while the step is suspended. After a showing
  // comes co_return, so the list, which a Register may have changed meanwhile, is not walked
  // further.
  for (std::shared_ptr<IInterstitialProvider> provider : providers_) {
    if (!provider->AreInterstitialsEnabled()) continue;
    if (!provider->IsInterstitialAvailable()) {
      LogAd("No interstitials were available for provider ", *provider, ".");
      continue;
    }
    ActivityManager::PushIgnoreNextOnResumeEventIfNoNewIntent();
    LogAd("Showing interstitial for ", *provider);
    co_yield provider->ShowInterstitial(
        [this, provider] {
          LogAd("Started interstitial for ", *provider);
          // Filled by position: the middle braces are the InterstitialBasicEvent, the empty ones
          // its BasicEvent.
          analytics_.LogEvent(InterstitialImpressionEvent{{{}, provider->AdProviderDisplayName()}});
        },
        [this, provider](InterstitialCompletedParameters p) { Completed(*provider, p.didForceClose); });
    ActivityManager::PopIgnoreNextOnResumeEventIfNoNewIntent();
    co_return;
  }
  Warn("Failed showing interstitial, no provider had an interstitial available.");
}

void InterstitialPresenter::Completed(const IInterstitialProvider& provider, bool didForceClose) {
  LogAd("Completed interstitial for ", provider);
  const std::string name = provider.AdProviderDisplayName();
  analytics_.LogEvent(InterstitialCompletedEvent{{{}, name}, didForceClose});
  // The pause counts from the closing, not from the start. Time and total are saved before
  // listeners are told, so they already see the new total.
  data_.LastInterstitialShown = clock_.UtcNow();
  ++data_.TotalInterstitialsShown;
  storage_->Save(data_);
  OnInterstitialCompleted(name);
}

Step InterstitialPresenter::FetchAndShowInterstitial(float timeoutSeconds) {
  if (!IsInterstitialAvailable()) RequestInterstitial();
  WaitingTime waiting(clock_);
  while (!IsInterstitialAvailable() && waiting.Passed().totalSeconds() < timeoutSeconds) co_yield nullptr;
  // Runs after a timeout too; ShowInterstitial then logs that nothing could be shown. The
  // requirements are asked only there, so the wait takes place even if they fail.
  co_yield ShowInterstitial();
}

}  // namespace QuellarModules::Ads
