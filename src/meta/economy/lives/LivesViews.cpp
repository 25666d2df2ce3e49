/*
 * Registers the lives components with the engine and turns the plain data given to them into texts
 * and active states. No decision about lives is taken here; the callers work out the numbers and
 * flags.
 */
#include "meta/economy/lives/LivesViews.h"

#include <fmt/format.h>

#include "foundation/lifecycle/LifecycleBroadcasting.h"
#include "ui/localization/L.h"

namespace Dunmere::Lives {

using engine::attributes::method;
using engine::attributes::needs;
using namespace QuellarModules::Lives;

TYPE(HasLivesView)
TYPE(OutOfLivesView)
TYPE(LivesButton, needs<LifecycleBroadcaster>())
TYPE(TimeLeftLabel, needs<LifecycleBroadcaster>())
TYPE(UnlimitedLivesDisplay, needs<LifecycleBroadcaster>(), method("Enable", &UnlimitedLivesDisplay::Enable),
     method("Disable", &UnlimitedLivesDisplay::Disable))

void HasLivesView::Refresh(const HasLivesViewData& data) {
  // Unlimited lives win over a full count. With both flags set, full is false and just the
  // unlimited container is active, so one of the three shows in each case.
  const bool full = !data.hasUnlimitedLives && data.hasMaxLives;
  hasLivesContainer->setActive(!data.hasUnlimitedLives && !full);
  fullLivesContainer->setActive(full);
  unlimitedLivesContainer->setActive(data.hasUnlimitedLives);
  title->setText(L::Get(data.hasUnlimitedLives ? "Unlimited Lives" : full ? "Lives Full" : "Get More Lives"));
}

void TimeLeftLabel::Refresh(const TimeLeftLabelData& data) {
  // The call comes every frame, so equal data stops here and the text is not built anew.
  if (data == lastData_) return;
  lastData_ = data;
  auto show = [this](std::string text) { timeCounterLabel->setText(std::move(text)); };
  // Unlimited time has hours in it even when short: 3725 seconds give 01:02:05. Time until the
  // next life drops them below an hour, so 125 gives 02:05 and 3600 gives 01:00:00.
  if (std::int32_t left = data.secondsLeftOfUnlimitedLives; data.hasUnlimitedLives)
    show(fmt::format("{:02}:{:02}:{:02}", left / 3600, left / 60 % 60, left % 60));
  else if (std::int32_t next = data.secondsLeftForLifeRegeneration; next < 1)
    show(L::Get("Full"));
  else if (next < 3600)
    show(fmt::format("{:02}:{:02}", next / 60, next % 60));
  else
    show(fmt::format("{:02}:{:02}:{:02}", next / 3600, next / 60 % 60, next % 60));
}

void UnlimitedLivesDisplay::Refresh(const UnlimitedLivesDisplayData& data) {
  // While disabled, both pivots keep the state they had.
  if (!isEnabled_) return;
  unlimitedPivot->object()->setActive(data.hasUnlimitedLives);
  normalPivot->object()->setActive(!data.hasUnlimitedLives);
}

}  // namespace Dunmere::Lives
