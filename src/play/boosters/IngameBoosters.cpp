/*
 * Turns a tap on the booster panel into a used booster, a refill or nothing. The controller checks
 * the stage, the board and the lock, then starts either BoosterFlow or Refill in its single fiber,
 * so the two cannot overlap. BoosterFlow asks on the overlay, lets the booster utility find the
 * place, and hears back through the result handler, where the payment is made. Exit handlers
 * restore the panel and the input however a step ends.
 */
#include "board/powers/BoosterSystem.h"
#include "foundation/composition/Producer.h"
#include "foundation/fibers/FiberHelper.h"
#include "meta/economy/inventory/Inventory.h"
#include "play/boosters/BoosterPanel.h"
#include "play/boosters/BoosterRefilling.h"
#include "play/stages/LevelStage.h"

// Using boosters during a level, from the tap on the panel to the payment.
namespace PlayFlow {

using DunmereGameBoard::IBoosterLogic;
using DunmereGameBoard::IVisualLevelAttempt;
using Panel = engine::Ref<IInGameBoosterPanelComponent>;

// One booster, from the tap that chose it until the panel can be used again.
class BoosterFlow final : public IFiberRunnable, public IBoosterResultHandler {
 public:
  // Prepares the confirmation overlay at once, so the panel has to exist here; Run shows that
  // overlay later.
  BoosterFlow(InventoryItem id, play::ILevelStage& levelStage, IVisualLevelAttempt& visualLevelAttempt,
              Panel panel, IBoosterModel& boosterModel, std::function<void()> boosterConsumed)
      : id_(std::move(id)),
        levelStage_(levelStage),
        boosterUtility_(visualLevelAttempt.BoosterUtility()),
        panel_(panel),
        boosterConsumed_(std::move(boosterConsumed)) {
    panel->ConfirmationOverlayContainer()->Initialize(boosterModel, levelStage, visualLevelAttempt);
  }
  Step Run() override;
  void BoosterTriggered() override;
  void BoosterCancelled() override;

 private:
  // The result is passed by value and read again in Run, so copies have to share one answer.
  Step AskOnOverlay(EnumeratorResult<bool> confirmed);
  void Finish();

  InventoryItem id_;
  play::ILevelStage& levelStage_;
  IBoosterUtility& boosterUtility_;
  Panel panel_;
  // Supplied by the controller and called only from BoosterTriggered, so a cancelled booster costs
  // nothing.
  std::function<void()> boosterConsumed_;
  // Set in Run and cleared once the outcome is known; BoosterTriggered needs it to be set.
  const IBoosterLogic* pendingBooster_ = nullptr;
  bool wasCancelled_ = false;
};

Step BoosterFlow::Run() {
  wasCancelled_ = false;
  panel_->SelectedBooster = id_;
  panel_->UpdateAfterBoosterUsage(id_);
  boosterUtility_.TriggerBoosterFlowStarted();
  // Registered before the first early return, so an id without logic also gets its panel reset.
  co_yield Fiber::OnExit{[this] { Finish(); }};
  const IBoosterLogic* logic = pendingBooster_ = boosterUtility_.TryGetBooster(*id_.value);
  if (!logic) co_return;
  EnumeratorResult<bool> confirmed;
  co_yield AskOnOverlay(confirmed);
  // A booster without a position would run at once, so it needs a yes here. One with a position
  // goes on, and the tap on the board decides.
  if (!logic->RequiresPosition() && !confirmed) co_return;
  // Comes back through BoosterTriggered or BoosterCancelled on this object before the step ends,
  // so wasCancelled_ is settled on the next line.
  co_yield boosterUtility_.TryPlaceAndRunBooster(*id_.value, this);
  // The tap that cancelled it may be one on its own button, which hears of it later in this frame.
  if (wasCancelled_)
    co_yield nullptr;
  else
    co_yield FiberHelper::Wait(logic->CoolDownDelay());
}

// The board reads the pointer by itself: meanwhile it must not take the taps that are meant for the overlay.
// During a lesson its input is the lesson's.
Step BoosterFlow::AskOnOverlay(EnumeratorResult<bool> confirmed) {
  if (!levelStage_.IsPlayingTutorial()) {
    auto& input = levelStage_.GameBoard().Input;
    input.DisableInput();
    // Input comes back when this step ends; TryPlaceAndRunBooster then disables it again for its
    // own part.
    co_yield Fiber::OnExit{[&input] { input.EnableInput(); }};
  }
  co_yield panel_->ConfirmationOverlayContainer()->ShowOverlay(*id_.value, confirmed);
}

// Runs after success, cancellation and early returns alike, so it sets the whole panel state and
// does not rely on what the callbacks did.
void BoosterFlow::Finish() {
  pendingBooster_ = nullptr;
  if (!panel_) return;  // the view went first
  panel_->SelectedBooster = InventoryItem::None;
  panel_->DisableAllBoosters = false;
  panel_->UpdateAfterBoosterUsage(id_);
  panel_->SetHidden(false);
  panel_->ConfirmationOverlayContainer()->HideOverlay();
}

void BoosterFlow::BoosterTriggered() {
  // The logic is asked before pendingBooster_ is cleared at the end of this method.
  panel_->SetHidden(pendingBooster_->ShouldHideBoosterPanelWhenRunning());
  panel_->DisableAllBoosters = true;
  panel_->SelectedBooster = InventoryItem::None;
  panel_->UpdateAfterBoosterUsage(id_);
  boosterConsumed_();
  panel_->ConfirmationOverlayContainer()->HideOverlay();
  pendingBooster_ = nullptr;
}

void BoosterFlow::BoosterCancelled() {
  panel_->SetHidden(false);
  pendingBooster_ = nullptr;
  // Makes Run wait one frame in place of the booster's cool-down.
  wasCancelled_ = true;
}

// Decides what a tap on the panel does.
class IngameBoosterController final : public IIngameBoosterController {
 public:
  IngameBoosterController(IBoosterModel& boosterModel, IBoosterRefillerFactory& refillers,
                          IInventoryService& inventory, IVisualLevelAttempt& visualLevelAttempt,
                          IInGameBoosterPanelComponent& panel)
      : boosterModel_(boosterModel),
        refillers_(refillers),
        inventory_(inventory),
        visualLevelAttempt_(visualLevelAttempt),
        boosterFiber_(Fiber::Create()),
        stageChanged_(visualLevelAttempt.StageChanged.add(
            [this](play::ILevelStage& stage) { currentStage_ = &stage; })) {
    // Held as a reference to the component, so that later steps can test whether the panel still
    // exists. The panel passed in has to be an engine component for the cast to succeed.
    panel_.point(dynamic_cast<engine::Component*>(&panel));
  }
  ~IngameBoosterController() override { CleanUp(); }
  void Initialize() override;
  // During a refill the fiber is left running and the answer is false; otherwise the fiber is
  // ended and the answer is true.
  bool TryEnd() override {
    if (!isRefilling_) CleanUp();
    return !isRefilling_;
  }
  void CleanUp() override { Fiber::TerminateIfAble(boosterFiber_); }

 private:
  void OnInGameBoosterButtonClicked(const InventoryItem& id);
  Step Refill(std::shared_ptr<IBoosterDefinition> definition);

  IBoosterModel& boosterModel_;
  IBoosterRefillerFactory& refillers_;
  IInventoryService& inventory_;
  IVisualLevelAttempt& visualLevelAttempt_;
  Panel panel_;
  std::shared_ptr<Fiber> boosterFiber_;
  // Null until the first StageChanged, and taps are ignored until then.
  play::ILevelStage* currentStage_ = nullptr;
  bool isRefilling_ = false;
  engine::ScopedToken stageChanged_, buttonClicked_;
};

// Boosters chosen before the level are left out of the panel. Taps are heard only after this call.
void IngameBoosterController::Initialize() {
  BoosterDefinitionList used;
  for (const auto& definition : boosterModel_.Boosters())
    if (!definition->MetaData().preGame) used.push_back(definition);
  panel_->SetupBoosterButtons(std::move(used), visualLevelAttempt_.BoosterUtility());
  buttonClicked_ =
      panel_->BoosterButtonClicked.add([this](const InventoryItem& id) { OnInGameBoosterButtonClicked(id); });
}

void IngameBoosterController::OnInGameBoosterButtonClicked(const InventoryItem& id) {
  // A fiber that is still running means another booster or a refill is under way, so the tap is
  // dropped, not queued.
  if (!boosterFiber_->IsTerminated() || !currentStage_ || !currentStage_->IsBoardStable()) return;
  // During a tutorial the board may be closed to input while the panel still has to answer.
  if (!currentStage_->GameBoard().Input.IsBoardInteractable() && !currentStage_->IsPlayingTutorial()) return;
  const auto definition = boosterModel_.GetBoosterDefinition(id);
  const IBoosterUtility& board = visualLevelAttempt_.BoosterUtility();
  if (!definition || board.IsBoosterLocked(*id.value)) return;
  // Read once at the tap and used for both the stock check and the payment, so the two agree even
  // if the free state changes in between.
  const bool isFree = board.IsBoosterFree(*id.value);
  // With 0 in stock and no free use, the tap opens the refill; the booster itself is not started
  // afterwards.
  if (!isFree && inventory_.GetAmount(id) < 1) return boosterFiber_->Start(Refill(definition));
  // Captures by value because it runs much later, from BoosterTriggered. A free booster takes
  // nothing; otherwise a stock of 2 becomes 1.
  auto pay = [this, id, isFree] {
    if (!isFree) inventory_.Consume(id, 1, BoosterAnalyticsTags::InGameBooster);
  };
  boosterFiber_->Start(std::make_shared<BoosterFlow>(id, *currentStage_, visualLevelAttempt_, panel_,
                                                     boosterModel_, std::move(pay)));
}

Step IngameBoosterController::Refill(std::shared_ptr<IBoosterDefinition> definition) {
  // Keeps the input of the stage that was tapped, so the same one is enabled again even if
  // currentStage_ has changed.
  auto& input = currentStage_->GameBoard().Input;
  input.DisableInput();
  // Makes TryEnd refuse until the exit handler below clears it.
  isRefilling_ = true;
  co_yield Fiber::OnExit{[this, &input] {
    input.EnableInput();
    isRefilling_ = false;
  }};
  auto refiller = refillers_.Create();
  // The panel may be gone when the refill reports back, so it is tested before its button is
  // updated.
  co_yield refiller->TryAndRefill(definition, [this](const BoosterRefill::RefillData& data) {
    if (panel_) panel_->UpdateAfterBoosterUsage(data.BoosterDefinition->MetaData().id);
  });
}

class IngameBoosterControllerFactory final : public IIngameBoosterControllerFactory {
 public:
  // The pointers are dereferenced at once, so none may be null, and the services have to outlive
  // the factory and its controllers.
  IngameBoosterControllerFactory(IBoosterModel* boosterModel, IBoosterRefillerFactory* refillers,
                                 IInventoryService* inventory)
      : boosterModel_(*boosterModel), refillers_(*refillers), inventory_(*inventory) {}
  std::shared_ptr<IIngameBoosterController> Create(
      IVisualLevelAttempt* visualLevelAttempt, IInGameBoosterPanelComponent* inGameBoosterPanel) override {
    return std::make_shared<IngameBoosterController>(boosterModel_, refillers_, inventory_,
                                                     *visualLevelAttempt, *inGameBoosterPanel);
  }

 private:
  IBoosterModel& boosterModel_;
  IBoosterRefillerFactory& refillers_;
  IInventoryService& inventory_;
};
SERVICE(IngameBoosterControllerFactory, IBoosterModel, IBoosterRefillerFactory, IInventoryService)

}  // namespace PlayFlow
