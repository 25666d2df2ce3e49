/*
 * Shows the overlay that asks the player to confirm a booster, and takes it away again. The
 * container creates an overlay from the booster's configuration, waits for it to appear, then
 * waits for a click or a cancel and starts hiding it. Showing also turns on a mask pass and lights
 * up the cells where the booster may go, except during a tutorial. What Show switches on,
 * StopHighlighting must undo, and a new overlay has to wait until the previous one has finished
 * hiding.
 */
#include "play/boosters/BoosterOverlay.h"

#include <algorithm>

#include "board/powers/BoosterSystem.h"
#include "engine/canvas/Image.h"
#include "engine/core/Errors.h"
#include "engine/render/Drawing.h"
#include "foundation/fibers/FiberAnimation.h"
#include "foundation/fibers/FiberHelper.h"
#include "play/boosters/BoardHighlights.h"
#include "play/stages/LevelStage.h"
#include "play/stages/VisualLevelAttempt.h"
#include "ui/localization/L.h"
#include "ui/views/ViewStack.h"

namespace PlayFlow {

using DunmereGameBoard::IBoardHighlights;
using engine::MaskPass;
using engine::Ref;

TYPE(BoosterOverlayFade, needs<engine::Image>())
TYPE(BoosterConfirmationButton, method("InvokeClick", &BoosterConfirmationButton::InvokeClick),
     method("InvokeCancel", &BoosterConfirmationButton::InvokeCancel))
TYPE(BoosterConfirmationOverlay)
TYPE(BoosterOverlayConfiguration)
TYPE(BoosterOverlayDatabase)
TYPE(BoosterConfirmationOverlayContainer)

// --- parts of an overlay ----------------------------------------------------------------------------------

Step BoosterOverlayFade::Show() {
  // The image is held by reference and tested at each step, as it may be destroyed during the
  // animation. With overlayAlpha at 0.8, a t of 0.5 gives 0.4.
  return FiberAnimation::Animate(overlayFadeInDuration,
                                 [this, image = Ref<engine::Image>(object()->get<engine::Image>())](float t) {
                                   if (image) image->setAlpha(overlayAlpha * t);
                                 });
}
Step BoosterOverlayFade::Hide() {
  return FiberAnimation::Animate(overlayFadeOutDuration,
                                 [this, image = Ref<engine::Image>(object()->get<engine::Image>())](float t) {
                                   // Runs down from the full overlayAlpha: at 0.8, a t of 0.25
                                   // gives 0.6.
                                   if (image) image->setAlpha(overlayAlpha * (1 - t));
                                 });
}

Step BoosterConfirmationButton::WaitForConfirmationButton(EnumeratorResult<bool> doBooster) {
  // Kept apart from doBooster, which ShowOverlay has already set to false, so that a cancel can be
  // told from no answer yet.
  EnumeratorResult<bool> decided;
  // The tokens live in the coroutine, so both subscriptions end with it.
  const engine::ScopedToken clicked = OnClick.add([=] {
    doBooster.set(true);
    decided.set(true);
  });
  const engine::ScopedToken cancelled = OnCancel.add([=] {
    doBooster.set(false);
    decided.set(true);
  });
  while (!decided) co_yield nullptr;
}

// --- the overlay ------------------------------------------------------------------------------------------

void BoosterConfirmationOverlay::Initialize(play::ILevelStage& levelStage,
                                            DunmereGameBoard::IVisualLevelAttempt& visualLevelAttempt,
                                            const DunmereGameBoard::IBoosterLogic* boosterLogic,
                                            const IBoosterDefinition& boosterInfo) {
  levelStage_ = &levelStage;
  boosterUtility_ = &visualLevelAttempt.BoosterUtility();
  boosterLogic_ = boosterLogic;
  // The interface is not a component, so the reference is kept as one to notice when it is
  // destroyed, and is cast back where it is used.
  boardHighlights_ =
      dynamic_cast<engine::Component*>(visualLevelAttempt.VisualBoard().object()->get<IBoardHighlights>());
  boardCamera_ = visualLevelAttempt.BoardCamera();
  if (title) title->setText(L::Get(boosterInfo.MetaData().name));
  if (boosterInfoText) boosterInfoText->setText(L::Get(boosterInfo.MetaData().inGameDescription));
}

// Show and Hide share this and pass the method to call; the steps of all items found run side by
// side.
Step BoosterConfirmationOverlay::Animate(Step (IBoosterOverlayAnimatedItem::*change)()) {
  std::vector<Step> steps;
  for (auto* item : object()->getAllBelow<IBoosterOverlayAnimatedItem>(true))
    steps.push_back((item->*change)());
  return FiberHelper::RunParallel(std::move(steps));
}

Step BoosterConfirmationOverlay::Show() {
  // Turns the layer number into a mask with one bit set: layer 5 would give 32.
  static const std::uint32_t highlights = 1u << engine::layerNumber("TutorialHighlights");
  // A camera that already has a pass keeps it, so showing again does not add a second.
  if (boardCamera_ && !boardCamera_->object()->get<MaskPass>()) {
    auto* pass = boardCamera_->object()->add<MaskPass>();
    pass->layerMask = highlights;
    pass->texture = "_TutorialHighlights";
  }
  // Remembers the earlier value for StopHighlighting; that the optional is filled also marks the
  // highlighting as on.
  prevTutorialHighlightsToggle_ = std::exchange(MaskPass::running, true);
  const bool isLesson = levelStage_->IsPlayingTutorial();
  // In a tutorial the background stays off and no cells are marked here.
  if (background) background->setActive(!isLesson);
  if (auto* cells = dynamic_cast<IBoardHighlights*>(boardHighlights_.get());
      cells && boosterLogic_ && !isLesson) {
    std::vector<DunmereGameBoard::Point> points;
    for (auto at : boosterUtility_->GetValidLocations(*boosterLogic_))
      if (levelStage_->GameBoard().Cells.HasCell(at, BoardEngine::OnlyEnabledCells))  // not the holes
        points.push_back({at.x, at.y});
    cells->Show(points);
  }
  object()->setActive(true);
  co_yield Animate(&IBoosterOverlayAnimatedItem::Show);
}

Step BoosterConfirmationOverlay::Hide() {
  const Ref<BoosterConfirmationOverlay> self(this);
  // Registered ahead of the animation, so that the highlighting is undone even when Hide ends
  // before the animation does.
  co_yield Fiber::OnExit{[self] {
    if (auto* overlay = self.readablePointer()) overlay->StopHighlighting();
  }};
  co_yield Animate(&IBoosterOverlayAnimatedItem::Hide);
  // The overlay may have been destroyed while the animation ran, so it is checked before being
  // touched.
  if (self) object()->setActive(false);
}

void BoosterConfirmationOverlay::StopHighlighting() {
  // Tests whether a value was stored, not whether it is true: an earlier false must be restored
  // too. The exchange below empties it, so a second call does nothing.
  if (!prevTutorialHighlightsToggle_) return;
  MaskPass::running = *std::exchange(prevTutorialHighlightsToggle_, std::nullopt);
  if (boardCamera_)
    if (auto* pass = boardCamera_->object()->get<MaskPass>()) engine::destroy(pass);
  if (auto* cells = dynamic_cast<IBoardHighlights*>(boardHighlights_.get())) cells->Hide();
}

const BoosterOverlayConfiguration* BoosterOverlayDatabase::TryGetBoosterOverlayConfiguration(
    std::string_view boosterID) const {
  // The first entry with this id wins. A missing one is logged and gives null, which CreateOverlay
  // takes as no overlay.
  auto at =
      std::ranges::find(boosterOverlayConfigurations, boosterID, &BoosterOverlayConfiguration::boosterID);
  if (at != boosterOverlayConfigurations.end()) return &*at;
  engine::logError("No booster overlay in database for " + std::string(boosterID));
  return nullptr;
}

// --- the container ----------------------------------------------------------------------------------------

Step BoosterConfirmationOverlayContainer::ShowOverlay(std::string boosterId,
                                                      EnumeratorResult<bool> boosterTriggerdFromOverlay) {
  while (hideOverlayFiber_ && !hideOverlayFiber_->IsTerminated()) co_yield nullptr;
  // Set before any early return, so that each of them reads as not confirmed.
  boosterTriggerdFromOverlay.set(false);
  if (overlay_) {
    engine::logError(
        "BoosterConfirmationOverlayContainer HideOverlay must be used to cleanup before showing another");
    // The old overlay is sent away but the new one is not shown; the caller has to ask again.
    HideOverlay();
    co_return;
  }
  overlay_ = CreateOverlay(boosterId);
  if (!overlay_) co_return;
  co_yield overlay_->Show();
  // Looked up again after the wait, as the overlay may have been destroyed while it was appearing.
  // Without a button it stays up until HideOverlay is called.
  auto* button = overlay_ ? overlay_->object()->getBelow<BoosterConfirmationButton>() : nullptr;
  if (!button) co_return;
  co_yield button->WaitForConfirmationButton(boosterTriggerdFromOverlay);
  // Only starts the hiding, so the caller has the answer without waiting for the overlay to fade.
  HideOverlay();
}

BoosterConfirmationOverlay* BoosterConfirmationOverlayContainer::CreateOverlay(const std::string& boosterId) {
  const auto* configuration =
      assets_.GetBoosterOverlayDatabase()->TryGetBoosterOverlayConfiguration(boosterId);
  // Configuration, template and definition are checked before anything is instantiated, so a
  // failure leaves no object behind.
  if (!configuration || !configuration->overlayTemplate) return nullptr;
  const auto definition = boosterModel_->GetBoosterDefinition(boosterId);
  if (!definition) return nullptr;
  auto* overlay = engine::instantiate(configuration->overlayTemplate.get(), place());
  // Must come before Show, which reads the stage and board tools stored here. The booster logic
  // may be null, and then no cells are marked.
  overlay->Initialize(*levelStage_, *visualLevelAttempt_,
                      visualLevelAttempt_->BoosterUtility().TryGetBooster(boosterId), *definition);
  engine::RectPlace* rect = overlay->object()->rect();
  rect->setPosition({0, 0, 0});
  rect->setScale(1);
  // Inside a view the overlay takes the view's size; otherwise it keeps the size of its template.
  if (auto* view = object()->getAbove<QuellarModules::ViewFramework::IView>())
    rect->setSize(view->gameObject()->rect()->size());
  overlay->object()->setLayer(object()->layer(), true);
  return overlay;
}

void BoosterConfirmationOverlayContainer::HideOverlay() {
  // One hide at a time: a call while the overlay is already going away, or with none up, does
  // nothing.
  if (!overlay_ || (hideOverlayFiber_ && !hideOverlayFiber_->IsTerminated())) return;
  // Runs as a fiber of its own, so it goes on after ShowOverlay has returned.
  hideOverlayFiber_ = Fiber::Create(HideAndDestroy());
}

Step BoosterConfirmationOverlayContainer::HideAndDestroy() {
  co_yield overlay_->Hide();
  // Checked again because the overlay may have vanished during Hide. Clearing the reference lets
  // the next ShowOverlay, which waits for this fiber, create a new one.
  if (overlay_) engine::destroy(overlay_->object());
  overlay_ = nullptr;
}

}  // namespace PlayFlow
