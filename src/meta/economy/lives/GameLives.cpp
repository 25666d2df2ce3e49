/*
 * Connects lives to the item system. A consumer turns items of the "Lives" domain into a refill or
 * into unlimited time, an info provider names these items, and a text provider writes unlimited
 * time as a duration. Build registers the consumer and the text provider, while the info provider
 * is announced by its TYPE line.
 */
#include "foundation/composition/Producer.h"
#include "meta/economy/lives/Lives.h"
#include "meta/economy/lives/LivesViews.h"
#include "meta/economy/rewards/VisualRewards.h"
#include "ui/widgets/TimeFormattingUtility.h"

// Lives among the things that rewards and purchases hand out: "Lives.ExtraLives" fills them up, and
// "Lives.UnlimitedLives" gives seconds in which none is spent.
namespace Dunmere::Lives {

using QuellarModules::Lives::IBuyLivesAnalyticsReporter;
using QuellarModules::Lives::ILivesAddedProvider;
using QuellarModules::VisualRewards::IRewardIconAmountTextProvider;
using QuellarModules::VisualRewards::IRewardIconAmountTextProviderRegistry;

class LivesGameItemConsumer final : public IGameItemConsumer {
 public:
  static constexpr const char* DOMAIN_ID = "Lives";
  LivesGameItemConsumer(ILives& lives, IUnlimitedLives& unlimitedLives)
      : lives_(lives), unlimitedLives_(unlimitedLives) {}
  std::string DomainId() const override { return DOMAIN_ID; }
  // Only the item name is compared, so the caller must have picked this consumer by its domain.
  // For "ExtraLives" the amount is ignored: 1 and 5 both fill up to the maximum. For
  // "UnlimitedLives" it is seconds, so 3600 gives one hour.
  bool TryConsumeGameItem(const GameItemAmount& itemAmount, const std::string& descriptionOfOrigin) override {
    if (itemAmount.Id.Item() == "ExtraLives")
      lives_.FillAllLives(descriptionOfOrigin);
    else if (itemAmount.Id.Item() == "UnlimitedLives")
      unlimitedLives_.Enable({itemAmount.Amount, descriptionOfOrigin, "", ""});
    else
      return false;
    return true;
  }

 private:
  ILives& lives_;
  IUnlimitedLives& unlimitedLives_;
};

class LivesGameItemInfoProvider final : public IGameItemInfoProvider {
 public:
  std::string DomainId() const override { return LivesGameItemConsumer::DOMAIN_ID; }
  // These names must match the ones TryConsumeGameItem compares, or an item would be listed that
  // the consumer refuses.
  std::vector<GameItemInfo> GetItemInfos() const override {
    return {{"UnlimitedLives", "Unlimited lives"}, {"ExtraLives", "Extra lives (refill lives)"}};
  }
};
TYPE(LivesGameItemInfoProvider)

class LivesIconAmountTextProvider final : public IRewardIconAmountTextProvider {
 public:
  std::optional<std::string> TryGetAmountText(const GameItemAmount& amount) override {
    // Domain and item must both match; "ExtraLives" gets no text here, as its amount is not a
    // time.
    if (amount.Id != GameItemId(LivesGameItemConsumer::DOMAIN_ID, "UnlimitedLives")) return {};
    return TimeFormattingUtility::GetShorthandTimeWithNoZeroValues(amount.Amount);
  }
};

class LivesAddedProvider final : public ILivesAddedProvider {};
class BuyLivesAnalyticsReporter final : public IBuyLivesAnalyticsReporter {
 public:
  void LogBuyLivesButtonClicked(bool) override {}
};
class LivesViewInitializer final : public QuellarModules::Lives::IViewInitializer {
 public:
  void InitializeView(QuellarModules::ViewFramework::IView*) override {}
};
SERVICE(LivesViewInitializer)

struct LivesSystem {
  std::unique_ptr<ILivesAddedProvider> livesAddedProvider;
  std::unique_ptr<IBuyLivesAnalyticsReporter> buyLivesAnalyticsReporter;

  static LivesSystem Build(IGameItemConsumerRegistry* consumers, ILives* lives,
                           IUnlimitedLives* unlimitedLives,
                           IRewardIconAmountTextProviderRegistry* amountTexts) {
    // The consumer keeps references to both services, so they must live as long as it can be
    // asked.
    consumers->Register(std::make_shared<LivesGameItemConsumer>(*lives, *unlimitedLives));
    amountTexts->Register(std::make_shared<LivesIconAmountTextProvider>());
    return {std::make_unique<LivesAddedProvider>(), std::make_unique<BuyLivesAnalyticsReporter>()};
  }
};
BUILDER(LivesSystem)

}  // namespace Dunmere::Lives
