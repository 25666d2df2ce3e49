/*
 * Runs the visible side of one tutorial for a level attempt. The factory makes a TutorialVisuals,
 * whose Initialize creates the two views on first use and then passes the attempt on; later calls
 * go straight to the tutorial view or to the controller of highlight elements. The calls that use
 * the view don't check for it, so Initialize has to come before them, and again after Clear. The
 * card that introduces a piece is separate: it has its own show and close calls and doesn't depend
 * on Initialize. At the end, the system builder ties the factory to the controllers it refers to.
 */
#include "play/tutorials/TutorialVisuals.h"

#include <algorithm>

#include "engine/core/Environment.h"
#include "engine/input/Input.h"
#include "engine/render/Drawing.h"
#include "foundation/assets/AssetModel.h"
#include "foundation/composition/Producer.h"
#include "ui/localization/L.h"

namespace DunmereGameBoard::Tutorials {

using engine::MaskPass;
using QuellarModules::ViewFramework::IBaseViewCameraCollection;
using QuellarModules::ViewFramework::IViewPresentation;

TYPE(IntroducePieceVisual)
TYPE(IntroduceBoosterPieceVisual)
TYPE(IntroducePieceVisualDatabase)
TYPE(TutorialIntroducePieceView)

IntroducePieceVisualBase* IntroducePieceVisualDatabase::GetPieceVisual(const std::string& pieceId) const {
  // Empty entries are skipped, and if two entries share an id the earlier one wins.
  for (const auto& visual : pieceVisuals)
    if (visual && visual->PieceId() == pieceId) return visual.get();
  return nullptr;
}
void TutorialIntroducePieceView::SetText(const std::string& header, const std::string& subtitle,
                                         const std::string& description) {
  // The arguments are keys for L::Get, not finished words.
  headerLabel->setText(L::Get(header));
  subtitleLabel->setText(L::Get(subtitle));
  descriptionLabel->setText(L::Get(description));
}
void TutorialIntroducePieceView::SetVisualPieceWithId(const std::string& pieceId) {
  // A missing database and an id that isn't listed both end as null here, and so in the same
  // logged error; the card then stays open with its text but without a piece.
  IntroducePieceVisualBase* visual =
      pieceVisualDatabase ? pieceVisualDatabase->GetPieceVisual(pieceId) : nullptr;
  if (!visual)
    return engine::logError("No card shows the piece " + pieceId +
                            ": IntroducePieceVisualDatabase lists none");
  // Makes a copy under the card's parent, so position, scale and layer below are set on the copy
  // and the database entry keeps its own.
  Object* piece = engine::instantiate(visual, visualPieceParent.get())->object();
  piece->place()->setPosition({});
  piece->place()->setScale(localPieceScale);
  // The piece takes the card's layer, or a camera that draws the card by its layer could leave the
  // piece out.
  piece->setLayer(object()->layer(), true);
}

namespace {

class AssetModel final : public IAssetModel {
 public:
  TutorialView* CreateTutorialView() override { return AssetModels::Create<TutorialView>("TutorialView"); }
  TutorialIntroducePieceView* CreateTutorialIntroducePieceView() override {
    return AssetModels::Create<TutorialIntroducePieceView>("TutorialIntroducePieceView");
  }
  TutorialHighlightsView* CreateTutorialHighligtsView() override {
    // The asset goes by this spelling, so it can't be corrected here alone.
    return AssetModels::Create<TutorialHighlightsView>("TutorialHighligtsView");
  }
};

class TutorialVisuals final : public ITutorialVisuals {
 public:
  TutorialVisuals(IAssetModel& assets, IViewPresentation& presentation, IVisualLevelAttempt& attempt,
                  ITutorialHighlightElementController& elements)
      : assets_(assets), viewPresentation_(presentation), visualLevelAttempt_(attempt), elements_(elements) {}
  // Dropping the object closes its views, even if nobody called Clear.
  ~TutorialVisuals() override { Clear(); }

  void Initialize(const TutorialStepData&) override {
    // The step data isn't needed here. Calling this again for a further step keeps the views that
    // exist and just passes the attempt to the view again.
    EnsureViews();
    view_->Initialize(visualLevelAttempt_);
  }
  void Clear() override {
    // view_ tells whether there is something to clear, so the destructor does nothing after an
    // explicit Clear.
    if (!view_) return;
    view_->RemoveHighlight();  // of a lesson that was cut off
    viewPresentation_.CloseAndDestroyView(view_.get(), true);
    if (highlightsView_) viewPresentation_.CloseAndDestroyView(highlightsView_.get(), true);
    view_ = nullptr;
    highlightsView_ = nullptr;
    elements_.SetVisibleElements({});
    // Empty when the camera already had a pass or there was no camera, and then nothing is taken
    // away.
    if (maskPass_) engine::destroy(maskPass_.get());
  }
  Step WaitForClearing() override { return viewPresentation_.WaitForAnimatingViews(); }
  void ShowInputAnimation(const Cells& inputMask, TutorialInputAnimation animation) override {
    view_->ShowInputAnimation(inputMask, animation);
  }
  void HideInputAnimation() override { view_->HideInputAnimation(); }
  Step ShowDialog(std::string text, float position) override {
    return view_->SetDialog(std::move(text), position);
  }
  Step HideDialog() override { return view_->HideDialog(); }
  Step ShowHighlightOverlay(Cells focusedCells, Elements ids) override {
    // This comes before the early return, so an empty list also hides what an earlier step showed.
    // With no cells and no ids the elements are cleared and nothing darkens; with no cells but one
    // id the overlay still fades in.
    elements_.SetVisibleElements(ids);
    if (focusedCells.empty() && ids.empty()) co_return;
    view_->SetBoardHighlights(focusedCells);
    co_yield view_->ShowHighlight();
  }
  Step HideHighlightOverlay() override { return view_->HideHighlight(); }
  void ShowArrow(Coord cell, ArrowDirection direction) override { view_->ShowArrow(cell, direction); }
  void ShowArrow(const std::string& target, ArrowDirection direction) override {
    // An unknown target, or an element of another class, makes the cast null, and the arrow stays
    // as it was.
    if (auto* element = dynamic_cast<TutorialHighlightElement*>(elements_.TryGetElement(target)))
      view_->ShowArrow(element->object()->place()->worldPosition(), direction);
  }
  void HideArrow() override { view_->HideArrow(); }
  void AddRaycaster(const std::string& target) override {
    if (auto* element = RaycasterOf(target)) element->AddRaycaster();
  }
  void RemoveRaycaster(const std::string& target) override {
    if (auto* element = RaycasterOf(target)) element->RemoveRaycaster();
  }
  bool IsTouched() const override { return engine::input::primaryWentDown(); }
  void EnableDismissButton() override { view_->dismissButton.button->setActive(true); }
  void SubscribeToDismissButtonPressed(std::function<void()> action) override {
    view_->dismissButton.Clicked().add(std::move(action));
  }
  ITutorialIntroducePieceView* ShowIntroducePieceView() override {
    // Kept as a reference besides being returned, since CloseView goes by card_ and not by its
    // argument. The card is shown before the caller fills in text and piece.
    card_ = assets_.CreateTutorialIntroducePieceView();
    viewPresentation_.ShowView(card_.get());
    return card_.get();
  }
  void CloseView(ITutorialIntroducePieceView*) override {  // which may have gone with its scene
    if (card_) viewPresentation_.CloseAndDestroyView(card_.get(), true);
    card_ = nullptr;
  }

 private:
  ITutorialHighlightElementRaycaster* RaycasterOf(const std::string& target) const {
    // Not every element can take a raycaster; for one that can't, adding and removing do nothing.
    return dynamic_cast<ITutorialHighlightElementRaycaster*>(elements_.TryGetElement(target));
  }
  void EnsureViews() {
    if (view_) return;
    // The highlights view comes first because its image has to exist before it's handed to the
    // tutorial view, and it's shown first so that it lies below.
    highlightsView_ = assets_.CreateTutorialHighligtsView();
    viewPresentation_.ShowView(highlightsView_.get());
    view_ = assets_.CreateTutorialView();
    view_->HighlightOverlay = highlightsView_->highlightOverlay;
    viewPresentation_.ShowView(view_.get());
    view_->Setup();
    engine::Camera* camera = visualLevelAttempt_.BoardCamera();
    // The views are ready by now, so without a camera the tutorial goes on without a mask. A pass
    // already on the camera is left as it is, and maskPass_ stays empty.
    if (!camera || camera->object()->get<MaskPass>()) return;
    maskPass_ = camera->object()->add<MaskPass>();  // and whoever adds it takes it away
    // Turns the layer's number into a mask with one bit: layer 8 would give 1 << 8, which is 256.
    maskPass_->layerMask = 1u << engine::layerNumber("TutorialHighlights");
    maskPass_->texture = "_TutorialHighlights";
  }

  IAssetModel& assets_;
  IViewPresentation& viewPresentation_;
  IVisualLevelAttempt& visualLevelAttempt_;
  ITutorialHighlightElementController& elements_;
  Ref<TutorialHighlightsView> highlightsView_;
  Ref<TutorialView> view_;
  Ref<TutorialIntroducePieceView> card_;
  Ref<MaskPass> maskPass_;
};

class TutorialVisualsFactory final : public ITutorialVisualsFactory {
 public:
  TutorialVisualsFactory(IViewPresentation& presentation, ITutorialHighlightElementController& elements)
      : viewPresentation_(presentation), elements_(elements) {}
  std::unique_ptr<ITutorialVisuals> Create(IVisualLevelAttempt& attempt) override {
    auto made = std::make_unique<TutorialVisuals>(assets_, viewPresentation_, attempt, elements_);
    // Listeners run before Create returns. They get a reference, while ownership goes to the
    // caller.
    TutorialVisualsCreated(*made);
    return made;
  }

 private:
  // Each TutorialVisuals keeps a reference to this member, so the factory has to outlive what it
  // makes.
  AssetModel assets_;
  IViewPresentation& viewPresentation_;
  ITutorialHighlightElementController& elements_;
};

}  // namespace

struct TutorialVisualsSystemBuilder {
  // Declared before the factory and therefore destroyed after it, since the factory refers to the
  // elements inside. The void pointer still deletes the real type.
  std::shared_ptr<void> controllers;
  std::unique_ptr<ITutorialVisualsFactory> tutorialVisualsFactory;
  // Both pointers are dereferenced unchecked and must not be null.
  static TutorialVisualsSystemBuilder Build(IViewPresentation* viewPresentation,
                                            IBaseViewCameraCollection* cameras) {
    struct Controllers {
      explicit Controllers(IBaseViewCameraCollection& cameras) : pieces(cameras) {}
      TutorialHighlightElementController elements;
      TutorialHighlightElementVisualPieceController pieces;
      // Built from pieces, so it has to stay declared after it.
      TutorialHighlightPiecesOverlayController overlays{pieces};
    };
    auto controllers = std::make_shared<Controllers>(*cameras);
    auto factory = std::make_unique<TutorialVisualsFactory>(*viewPresentation, controllers->elements);
    return {std::move(controllers), std::move(factory)};
  }
};
BUILDER(TutorialVisualsSystemBuilder)

}  // namespace DunmereGameBoard::Tutorials
