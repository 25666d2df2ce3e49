/*
 * Offers a player five more moves for a configured price and reports whether the offer was taken.
 * The flow picks a view by the kind of level, waits for a button and, if the player wants to go
 * on, runs a resolver that either takes the payment or opens the shop. The two talk through a
 * shared result: left unset, it means that nothing was paid and the offer stands. The system at
 * the end builds the view registry and both factories, which refer to each other's parts.
 */
#include "play/mainlevels/Continue.h"

#include <algorithm>

#include "board/areas/ScrollingBoard.h"
#include "board/factory/StageTypes.h"
#include "foundation/composition/Producer.h"
#include "foundation/configuration/Configuration.h"
#include "meta/economy/shop/Shop.h"
#include "play/mainlevels/Widgets.h"
#include "play/stages/LevelStage.h"
#include "ui/localization/L.h"
#include "ui/views/ViewPresentation.h"

namespace Dunmere::Continue {

using DunmereGameBoard::StageTypeRegistry;
using QuellarModules::Configuration::IConfigGetter;
using QuellarModules::Configuration::IConfigurationGetterFactory;
using QuellarModules::ViewFramework::IViewPresentation;
using QuellarModules::ViewFramework::IViewStack;

struct ContinueConfig {
  GameItemId Currency;
  std::int32_t Cost = 0;
  std::int32_t Moves = 0;  // part of the section; a continue always gives the same
  void fields(engine::Fields& f) { f("currency", Currency), f("cost", Cost), f("moves", Moves); }
};
TYPE(ContinueConfig, ConfigProvider{"Continue"})

constexpr std::int32_t movesOfOneContinue = 5;

// The continue view for levels with goals to collect. Its buttons are handed out by reference, and
// the flow attaches the handlers.
class CollectGoalContinueView final : public engine::Component, public IContinueView {
 public:
  void fields(engine::Fields& f) override {
    f("CloseButton", closeButton), f("ContinueButton", continueButton), f("goalsWidget", goalsWidget),
        f("taskLabel", taskLabel), f("costLabel", costLabel);
  }
  engine::Object* gameObject() const override { return object(); }
  ViewButton& CloseButton() override { return closeButton; }
  ViewButton& ContinueButton() override { return continueButton; }
  void UpdateUI(play::ILevelStage& levelStage) override;
  void ShowCost(std::int32_t cost) override { costLabel->setText(L::FormatNumber(cost)); }

  ViewButton closeButton, continueButton;
  engine::Ref<MainLevels::MainLevelCollectGoalWidget> goalsWidget;
  engine::Ref<engine::Text> taskLabel, costLabel;
};
TYPE(CollectGoalContinueView)

// The goals alone would show nothing but ticks to who has collected all, but stands too high.
void CollectGoalContinueView::UpdateUI(play::ILevelStage& levelStage) {
  // The goals are brought up to date in every case. The label is replaced just when the board
  // scrolls, too little has been cleared and no goal is open; otherwise it keeps the text it has.
  goalsWidget->UpdateGoals(levelStage);
  const DunmereGameBoard::GameBoard& board = levelStage.GameBoard();
  const auto* scrolling = board.GetSystem<DunmereGameBoard::ScrollingBoardSystem>();
  const auto& goals = board.GetSystem<DunmereGameBoard::IGoalsTracker>()->CollectGoals();
  // A board without goals counts as having all of them complete, as all_of is true for an empty
  // list.
  if (scrolling && !scrolling->HasClearedEnoughToWin() &&
      std::ranges::all_of(goals, [](const auto* goal) { return goal->IsGoalComplete(); }))
    taskLabel->setText(L::Get("The rest must go below the floats!"));
}

// Takes the price of one continue. Who can't pay is led to the shop, and may ask again after it.
class IContinueResolverFactory {
 public:
  virtual ~IContinueResolverFactory() = default;
  virtual std::shared_ptr<IFiberRunnable> Create(EnumeratorResult<bool> result) = 0;
};
class ContinueResolverFactory final : public IContinueResolverFactory {
 public:
  ContinueResolverFactory(IConfigGetter<ContinueConfig> config, const IGameItemAmountGetter& amounts,
                          IGameItemsDistributor& distributor, IShopViewFlowFactory& shop)
      : config_(config), amounts_(amounts), distributor_(distributor), shop_(shop) {}
  // The resolver keeps a reference to this factory, which must outlive it.
  std::shared_ptr<IFiberRunnable> Create(EnumeratorResult<bool> result) override {
    return std::make_shared<Resolver>(*this, std::move(result));
  }

 private:
  class Resolver final : public IFiberRunnable {
   public:
    Resolver(ContinueResolverFactory& owner, EnumeratorResult<bool> result)
        : owner_(owner), result_(std::move(result)) {}
    Step Run() override {
      const auto price = owner_.config_.Get();
      // An amount that isn't known counts as -1 and so falls short even of a price of 0, while a
      // known amount of 0 would meet it. A player who has exactly the price can pay.
      if (owner_.amounts_.TryGetAmount(price->Currency).value_or(-1) < price->Cost) {
        // The shop is told the price and given an empty package. The result stays unset even if
        // coins are bought there, so the player has to press continue again to pay.
        auto shop = owner_.shop_.CreateFlow(
            std::make_shared<CoinPurchase>(price->Cost, std::make_shared<GameItemsPackage>()));
        co_yield shop->Run();
        co_return;
      }
      auto payment = std::make_shared<GameItemsPackage>();
      // A payment is a distribution with a negative amount: a cost of 100 goes out as -100.
      payment->Items.push_back({price->Currency, -price->Cost});
      owner_.distributor_.Distribute({payment, "Continue"});
      // Set after the price has been taken, because the flow hands out the moves on the strength
      // of it.
      result_.set(true);
    }

   private:
    ContinueResolverFactory& owner_;
    EnumeratorResult<bool> result_;
  };
  IConfigGetter<ContinueConfig> config_;
  const IGameItemAmountGetter& amounts_;
  IGameItemsDistributor& distributor_;
  IShopViewFlowFactory& shop_;
};

class ContinueFlowFactory final : public IContinueFlowFactory {
 public:
  ContinueFlowFactory(IViewStack& viewStack, IViewPresentation& presentation,
                      const StageTypeRegistry<IContinueViewFactory>& views,
                      IConfigGetter<ContinueConfig> config, IContinueResolverFactory& resolvers)
      : viewStack_(viewStack),
        presentation_(presentation),
        views_(views),
        config_(config),
        resolvers_(resolvers) {}
  // The attempt is dereferenced here and must not be null. It is kept as a reference and has to
  // last until the flow ends, whereas the level data is shared.
  std::shared_ptr<IFiberRunnable> Create(std::shared_ptr<BoardEngine::LevelData> levelData,
                                         play::ILevelAttempt* levelAttempt,
                                         EnumeratorResult<ContinueFlowResult> result) override {
    return std::make_shared<Flow>(*this, std::move(levelData), *levelAttempt, std::move(result));
  }

 private:
  class Flow final : public IFiberRunnable {
   public:
    Flow(ContinueFlowFactory& owner, std::shared_ptr<BoardEngine::LevelData> levelData,
         play::ILevelAttempt& attempt, EnumeratorResult<ContinueFlowResult> result)
        : owner_(owner), levelData_(std::move(levelData)), attempt_(attempt), result_(std::move(result)) {}
    Step Run() override;

   private:
    ContinueFlowFactory& owner_;
    std::shared_ptr<BoardEngine::LevelData> levelData_;
    play::ILevelAttempt& attempt_;
    EnumeratorResult<ContinueFlowResult> result_;
  };
  IViewStack& viewStack_;
  IViewPresentation& presentation_;
  const StageTypeRegistry<IContinueViewFactory>& views_;
  IConfigGetter<ContinueConfig> config_;
  IContinueResolverFactory& resolvers_;
};

// One offer. It stands until the player pays or turns it down.
Step ContinueFlowFactory::Flow::Run() {
  // Written first so that the caller finds an answer however the flow ends, even by the error
  // below.
  result_.set(ContinueFlowResult::Cancelled);
  IContinueViewFactory* views = owner_.views_.TryGetObject(*levelData_);
  if (!views) throw engine::Error("No continue view factory found for level");
  IContinueView* view = views->Create(*levelData_);
  // Lets the flow find out after its waits whether the view's object still exists.
  engine::Ref<engine::Object> object(view->gameObject());
  view->UpdateUI(*attempt_.CurrentStage());
  view->ShowCost(owner_.config_.Get()->Cost);
  // The handlers capture copies of these that share their values, so a press is seen by the loop
  // below.
  EnumeratorResult<bool> closed, continueClicked;
  view->CloseButton().Clicked().add([closed] { closed.set(true); });
  // Both buttons set closed, which is what the loop waits for; continueClicked tells them apart.
  view->ContinueButton().Clicked().add([closed, continueClicked] {
    closed.set(true);
    continueClicked.set(true);
  });
  co_yield owner_.viewStack_.PushView(view, true);
  for (;;) {
    while (!closed) co_yield nullptr;
    // Closed without a wish to continue: the result stays Cancelled.
    if (!continueClicked) break;
    // New in each round, so a payment can't be carried over from an earlier one.
    EnumeratorResult<bool> paid;
    auto payment = owner_.resolvers_.Create(paid);
    co_yield payment->Run();
    if (paid) {
      result_.set(ContinueFlowResult::Continued);
      // The moves are added while the view is still up, before the pop is waited for.
      attempt_.Moves().AddMoves(movesOfOneContinue);
      break;
    }
    // Back from the shop without having paid: both flags are cleared, or the loop would take the
    // old press for a new one and run the resolver again at once.
    closed.set(false);
    continueClicked.set(false);
  }
  // If the object went during the waits there is nothing left to take down, and the result is
  // already set.
  if (!object) co_return;
  if (result_.value() != ContinueFlowResult::Continued) {
    // What comes next may come while it goes: the level doesn't flash up between them.
    owner_.presentation_.CloseAndDestroyView(view, true);
    co_return;
  }
  // Here the pop is waited for, so the flow ends, and play can go on, after the view has gone. The
  // object is destroyed last, as the pop still needs it.
  co_yield owner_.viewStack_.PopView(view, true);
  engine::destroy(object.get());
}

// The flow factory refers to the other two, so it is declared last and destroyed first.
struct ContinueSystem {
  std::unique_ptr<StageTypeRegistry<IContinueViewFactory>> continueViewFactoryRegistry;
  std::unique_ptr<IContinueResolverFactory> continueResolverFactory;
  std::unique_ptr<IContinueFlowFactory> continueFlowFactory;

  static ContinueSystem Build(IViewStack* viewStack, IViewPresentation* presentation,
                              IConfigurationGetterFactory* configuration, IGameItemAmountGetter* amounts,
                              IGameItemsDistributor* distributor, IShopViewFlowFactory* shop) {
    ContinueSystem system;
    // Starts out empty. A view factory has to be registered for each kind of level that may be
    // offered a continue, or the flow throws.
    system.continueViewFactoryRegistry = std::make_unique<StageTypeRegistry<IContinueViewFactory>>();
    system.continueResolverFactory = std::make_unique<ContinueResolverFactory>(
        configuration->GetConfiguration<ContinueConfig>(), *amounts, *distributor, *shop);
    // Takes references to the objects, not to the pointers that own them, so they hold when the
    // system is returned.
    system.continueFlowFactory = std::make_unique<ContinueFlowFactory>(
        *viewStack, *presentation, *system.continueViewFactoryRegistry,
        configuration->GetConfiguration<ContinueConfig>(), *system.continueResolverFactory);
    return system;
  }
};
BUILDER(ContinueSystem)

}  // namespace Dunmere::Continue
