/*
 * Shows rewarded videos, limits how often each context may show one and reports them to analytics.
 * CanShowRewardedVideo combines requirements, cool-down and a ready provider; ShowRewardedVideo
 * plays from the first enabled provider in priority order that has a video for the context. One
 * watched to the end goes through Completed, which logs it, stores its time and the day's count
 * and raises the event. One closed early leaves the cool-down untouched.
 */
#include "store/ads/RewardedVideos.h"

#include <fmt/format.h>

#include <cmath>

#include "diagnostics/analytics/CommonEvents.h"
#include "engine/core/TimeSpan.h"
#include "engine/types/Types.h"
#include "foundation/device/ActivityManager.h"
#include "foundation/fibers/Fiber.h"
#include "foundation/prefs/LocalStorage.h"
#include "foundation/runtime/DateHelper.h"

namespace QuellarModules::Ads {

using QuellarAnalytics::EventAttribute;
using QuellarAnalytics::RequiredParam;

struct RewardedVideoBasicEvent : BasicEvent {
  RequiredParam<std::string> Location, RewardType;
  RequiredParam<std::int32_t> RewardAmount;
  RequiredParam<std::string> AdProvider;
  void fields(Fields& f) {
    BasicEvent::fields(f);
    f("Location", Location), f("RewardType", RewardType);
    f("RewardAmount", RewardAmount), f("AdProvider", AdProvider);
  }
};
// A type of its own without new members, because the event name below is attached to the type.
struct RewardedVideoImpressionEvent : RewardedVideoBasicEvent {};
struct RewardedVideoCompletedEvent : RewardedVideoBasicEvent {
  RequiredParam<std::string> ForceClose;
  void fields(Fields& f) {
    RewardedVideoBasicEvent::fields(f);
    f("ForceClose", ForceClose);
  }
};
struct RewardedVideoPlacementDisplayedEvent : BasicEvent {
  RequiredParam<std::string> Location, RewardType;
  void fields(Fields& f) {
    BasicEvent::fields(f);
    f("Location", Location), f("RewardType", RewardType);
  }
};
TYPE(RewardedVideoImpressionEvent, EventAttribute("rewardedVideoImpression"))
TYPE(RewardedVideoCompletedEvent, EventAttribute("rewardedVideoCompleted"))
TYPE(RewardedVideoPlacementDisplayedEvent, EventAttribute("RewardedVideoPlacementDisplayed"))

void RewardedVideoAnalytics::LogVideoImpression(const RewardedVideoParameters& data,
                                                const std::string& adProvider) {
  analytics_.LogEvent(RewardedVideoImpressionEvent{
      {{}, data.AdGroupContext.text, data.RewardType, data.RewardAmount, adProvider}});
}
void RewardedVideoAnalytics::LogVideoCompleted(const RewardedVideoParameters& data,
                                               const std::string& adProvider,
                                               const std::string& forceCloseReason) {
  analytics_.LogEvent(RewardedVideoCompletedEvent{
      {{}, data.AdGroupContext.text, data.RewardType, data.RewardAmount, adProvider}, forceCloseReason});
}
void RewardedVideoAnalytics::LogVideoPlacementDisplayed(const RewardedVideoParameters& data) {
  analytics_.LogEvent(RewardedVideoPlacementDisplayedEvent{{}, data.AdGroupContext.text, data.RewardType});
}

// --- cool-downs -------------------------------------------------------------------------------------------

namespace {

struct RewardedVideoPersistedData {
  std::string lastPlayedDate;         // UTC; empty: never
  std::int32_t totalPlayedToday = 0;  // on that day
  void fields(Fields& f) { f("lastPlayedDate", lastPlayedDate), f("totalPlayedToday", totalPlayedToday); }

  engine::DateTime Last() const {
    return DateHelper::GetDateTimeFromString(lastPlayedDate, DateHelper::sortableFormat);
  }
};

// Each context has its own record, for example WatchVideoCooldown_Shop for SHOP_VIEW. The text is
// part of the key, so a renamed context starts without its history.
auto StorageOf(const AdGroupContext& context) {
  return SignedStorageObject<RewardedVideoPersistedData>("RewardedVideoStore",
                                                         "WatchVideoCooldown_" + context.text);
}

// Whole days since the first instant. The division drops the time of day, so 00:00 and 23:59 of
// one UTC day give the same number.
std::int64_t DayOf(engine::DateTime time) {
  return time.ticks / DateHelper::ticksPerDay;
}

}  // namespace

bool RewardedVideoCoolDowns::IsPlacementEnabled(const AdGroupContext& context) const {
  const auto* rules = configuration_.GetRewardedVideoPlacementConfig(context);
  // A context without rules counts as disabled here, while SecondsLeft reports no wait for it.
  return rules && rules->IsActive;
}

void RewardedVideoCoolDowns::VideoWasCompleted(const AdGroupContext& context) {
  const engine::DateTime now = clock_.UtcNow();
  const auto storage = StorageOf(context);
  const RewardedVideoPersistedData before = storage->Load();
  const bool sameDay = DayOf(before.Last()) == DayOf(now);
  // The count starts again at 1 on a new UTC day: after three videos on Monday, the first on
  // Tuesday stores 1, the next 2. The time is replaced in both cases, so the cool-down runs from
  // the latest video.
  storage->Save({DateHelper::ToSortableText(now), sameDay ? before.totalPlayedToday + 1 : 1});
}

// Zero or less means that there is no wait. Past the daily limit the result is the cool-down minus
// the time since the last video: 300 with 120 passed gives 180, with 400 passed -100. For a
// context without a video yet it is around -64 billion, more than 32 bits hold, hence the clamp
// before the cast.
std::int32_t RewardedVideoCoolDowns::SecondsLeft(const AdGroupContext& context) const {
  const auto* rules = configuration_.GetRewardedVideoPlacementConfig(context);
  if (!rules) return 0;
  const engine::DateTime now = clock_.UtcNow();
  const RewardedVideoPersistedData played = StorageOf(context)->Load();
  // A reached limit blocks until midnight UTC: at 22:30:00 that leaves 5400 seconds. A count from
  // an earlier day is ignored. With DailyLimit 0 the first video is still allowed, as the last one
  // lies on another day; the second is not, as 1 >= 0.
  if (DayOf(played.Last()) == DayOf(now) && played.totalPlayedToday >= rules->DailyLimit)
    return std::int32_t((DateHelper::ticksPerDay - now.ticks % DateHelper::ticksPerDay) /
                        DateHelper::ticksPerSecond);
  // A context that never showed one lies two thousand years back.
  return std::int32_t(
      std::clamp(rules->CoolDownInSeconds - (now - played.Last()).totalSeconds(), -0x1p31, 0x1p31 - 1));
}

std::string RewardedVideoCoolDowns::GetTimeLeftString(const AdGroupContext& context) const {
  const std::int32_t seconds = SecondsLeft(context);
  if (seconds < 1) return {};
  const TimeSpan left = TimeSpan::fromSeconds(seconds);
  const std::string text = fmt::format("{:02}:{:02}", left.minutes(), left.seconds());
  // 125 seconds give 02:05 and 3725 give 01:02:05.
  return left.hours() == 0 ? text : fmt::format("{:02}:{}", left.hours(), text);
}

// --- the presenter ----------------------------------------------------------------------------------------

bool RewardedVideoPresenter::HasVideo(const AdGroupContext& context) const {
  return providers_.Any([&](const auto& provider) {
    return provider.AreVideosEnabled() && provider.IsVideoAvailableForContext(context);
  });
}
bool RewardedVideoPresenter::IsVideoAvailableForProvider(const std::string& providerName,
                                                         const AdGroupContext& context) const {
  const IRewardedVideoProvider* provider = providers_.Find(providerName);
  return provider && provider->AreVideosEnabled() && provider->IsVideoAvailableForContext(context);
}
bool RewardedVideoPresenter::CanShowRewardedVideo(const AdGroupContext& context) const {
  return MeetsRequirements(context) && !IsInCooldown(context) && HasVideo(context);
}
bool RewardedVideoPresenter::MeetsRequirements(const AdGroupContext& context) const {
  return std::ranges::all_of(requirements_, [&](const auto& one) { return one->MeetsRequirement(context); });
}
bool RewardedVideoPresenter::IsRequestingVideoForContext(const AdGroupContext& context) const {
  // False as soon as an enabled provider has a video, even if another is still preparing one.
  return !HasVideo(context) && providers_.Any([&](const auto& provider) {
    return provider.AreVideosEnabled() && provider.IsPreparingVideoForContext(context);
  });
}
void RewardedVideoPresenter::RequestVideo() {
  for (const auto& provider : providers_)
    if (provider->AreVideosEnabled()) provider->RequestVideo();
}

Step RewardedVideoPresenter::ShowRewardedVideo(RewardedVideoParameters data,
                                               std::function<void(bool)> videoCompleted) {
  // The copied pointer keeps the provider alive while the step is suspended. At most one provider
  // is shown, as co_return follows the showing.
  for (std::shared_ptr<IRewardedVideoProvider> provider : providers_) {
    if (!provider->AreVideosEnabled()) continue;
    if (!provider->IsVideoAvailableForContext(data.AdGroupContext)) {
      LogAd("No rewarded video were available for provider ", *provider, ".");
      continue;
    }
    // Handed to the fiber before the flag is set and the music pauses, so neither changes before
    // the code that undoes it is in place.
    co_yield Fiber::OnExit{[this] {
      music_.ResumeMusic();
      isPlayingVideo_ = false;
    }};
    isPlayingVideo_ = true;
    music_.PauseMusic();
    LogAd("Showing rewarded video for provider ", *provider, ".");
    co_yield provider->ShowVideo(
        data.AdGroupContext,
        [this, provider, data] {
          // Pushed when the video starts and popped after the step. The two pair up because a
          // provider calls this before its step ends.
          ActivityManager::PushIgnoreNextOnResumeEventIfNoNewIntent();
          LogAd("Started rewarded video for provider ", *provider, ".");
          analytics_.LogVideoImpression(data, provider->AdProviderDisplayName());
        },
        [this, provider, data, videoCompleted](const VideoCompletedParameters& outcome) {
          LogAd(outcome.didComplete ? "Completed rewarded video with completed:True for provider "
                                    : "Completed rewarded video with completed:False for provider ",
                *provider, ".");
          // The caller hears of both outcomes, and before Completed: during its callback this
          // video is not yet in the cool-down record.
          videoCompleted(outcome.didComplete);
          if (outcome.didComplete) Completed(*provider, data, outcome);
        });
    ActivityManager::PopIgnoreNextOnResumeEventIfNoNewIntent();
    co_return;
  }
  QuellarLogger::Log::Warning(QuellarLogger::Category::Ads, [] {
    return "Failed showing rewarded video, no provider had a rewarded video available.";
  });
  // The caller gets its answer even when no provider had a video.
  videoCompleted(false);
}

void RewardedVideoPresenter::Completed(const IRewardedVideoProvider& provider,
                                       const RewardedVideoParameters& data,
                                       const VideoCompletedParameters& outcome) {
  const std::string name = provider.AdProviderDisplayName();
  analytics_.LogVideoCompleted(data, name, outcome.forceCloseReason);
  // Stored before the event is raised, so listeners already see the new cool-down.
  coolDowns_.VideoWasCompleted(data.AdGroupContext);
  OnVideoRewardCompleted({name});
}

Step RewardedVideoPresenter::FetchAndShowRewardedVideo(RewardedVideoParameters data,
                                                       std::function<void(bool)> videoCompleted,
                                                       float timeoutSeconds) {
  // Refers to this coroutine's own copy of data. That is why data is taken by value: the caller's
  // object may be gone after the first yield.
  const AdGroupContext& context = data.AdGroupContext;
  // The answer is also no during a cool-down, so the wait below covers a cool-down that is about
  // to run out as well as a video still loading.
  if (!CanShowRewardedVideo(context)) RequestVideo();
  WaitingTime waiting(clock_);
  while (!CanShowRewardedVideo(context) && waiting.Passed().totalSeconds() < timeoutSeconds) co_yield nullptr;
  // Asked again because the loop also ends by timeout, and ShowRewardedVideo does not check
  // requirements or cool-downs itself. A timeout of 0 tries once without waiting.
  if (CanShowRewardedVideo(context)) co_yield ShowRewardedVideo(data, videoCompleted);
}

}  // namespace QuellarModules::Ads
