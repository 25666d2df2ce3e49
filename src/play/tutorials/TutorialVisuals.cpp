#include "play/tutorials/TutorialVisuals.h"

#include <algorithm>

#include "engine/core/Environment.h"
#include "engine/input/Input.h"
#include "engine/render/Drawing.h"
#include "foundation/assets/AssetModel.h"
#include "foundation/composition/Producer.h"

namespace DunmereGameBoard::Tutorials {

using engine::MaskPass;
using QuellarModules::ViewFramework::IBaseViewCameraCollection;
using QuellarModules::ViewFramework::IViewPresentation;

TYPE(IntroducePieceVisual)
TYPE(IntroduceBoosterPieceVisual)
TYPE(IntroducePieceVisualDatabase)
TYPE(TutorialIntroducePieceView)

IntroducePieceVisualBase* IntroducePieceVisualDatabase::GetPieceVisual(const std::string& pieceId) const {
  for (const auto& visual : pieceVisuals)
    if (visual && visual->PieceId() == pieceId) return visual.get();
  return nullptr;
}
void TutorialIntroducePieceView::SetText(const std::string& header, const std::string& subtitle,
                                         const std::string& description) {
  headerLabel->setText(header), subtitleLabel->setText(subtitle), descriptionLabel->setText(description);
}
void TutorialIntroducePieceView::SetVisualPieceWithId(const std::string& pieceId) {
  IntroducePieceVisualBase* visual =
      pieceVisualDatabase ? pieceVisualDatabase->GetPieceVisual(pieceId) : nullptr;
  if (!visual)
    return engine::logError("No card shows the piece " + pieceId +
                            ": IntroducePieceVisualDatabase lists none");
  Object* piece = engine::instantiate(visual, visualPieceParent.get())->object();
  piece->place()->setPosition({});
  piece->place()->setScale(localPieceScale);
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
    return AssetModels::Create<TutorialHighlightsView>("TutorialHighligtsView");
  }
};

class TutorialVisuals final : public ITutorialVisuals {
 public:
  TutorialVisuals(IAssetModel& assets, IViewPresentation& presentation, IVisualLevelAttempt& attempt,
                  ITutorialHighlightElementController& elements)
      : assets(assets), viewPresentation(presentation), visualLevelAttempt(attempt), elements(elements) {}
  ~TutorialVisuals() override { Clear(); }

  void Initialize(const TutorialStepData&) override {
    EnsureViews();
    view->Initialize(visualLevelAttempt);
  }
  void Clear() override {
    if (!view) return;
    view->RemoveHighlight();  // of a lesson that was cut off
    viewPresentation.CloseAndDestroyView(view.get(), true);
    if (highlightsView) viewPresentation.CloseAndDestroyView(highlightsView.get(), true);
    view = nullptr, highlightsView = nullptr;
    elements.SetVisibleElements({});
    if (maskPass) engine::destroy(maskPass.get());
  }
  Step WaitForClearing() override { return viewPresentation.WaitForAnimatingViews(); }
  void ShowInputAnimation(const Cells& inputMask, TutorialInputAnimation animation) override {
    view->ShowInputAnimation(inputMask, animation);
  }
  void HideInputAnimation() override { view->HideInputAnimation(); }
  Step ShowDialog(std::string text, float position) override {
    return view->SetDialog(std::move(text), position);
  }
  Step HideDialog() override { return view->HideDialog(); }
  Step ShowHighlightOverlay(Cells focusedCells, Elements ids) override {
    elements.SetVisibleElements(ids);
    if (focusedCells.empty() && ids.empty()) co_return;
    view->SetBoardHighlights(focusedCells);
    co_yield view->ShowHighlight();
  }
  Step HideHighlightOverlay() override { return view->HideHighlight(); }
  void ShowArrow(Coord cell, ArrowDirection direction) override { view->ShowArrow(cell, direction); }
  void ShowArrow(const std::string& target, ArrowDirection direction) override {
    if (auto* element = dynamic_cast<TutorialHighlightElement*>(elements.TryGetElement(target)))
      view->ShowArrow(element->object()->place()->worldPosition(), direction);
  }
  void HideArrow() override { view->HideArrow(); }
  void AddRaycaster(const std::string& target) override {
    if (auto* element = RaycasterOf(target)) element->AddRaycaster();
  }
  void RemoveRaycaster(const std::string& target) override {
    if (auto* element = RaycasterOf(target)) element->RemoveRaycaster();
  }
  bool IsTouched() const override { return engine::input::primaryWentDown(); }
  void EnableDismissButton() override { view->dismissButton.button->setActive(true); }
  void SubscribeToDismissButtonPressed(std::function<void()> action) override {
    view->dismissButton.Clicked().add(std::move(action));
  }
  ITutorialIntroducePieceView* ShowIntroducePieceView() override {
    card = assets.CreateTutorialIntroducePieceView();
    viewPresentation.ShowView(card.get());
    return card.get();
  }
  void CloseView(ITutorialIntroducePieceView*) override {  // which may have gone with its scene
    if (card) viewPresentation.CloseAndDestroyView(card.get(), true);
    card = nullptr;
  }

 private:
  ITutorialHighlightElementRaycaster* RaycasterOf(const std::string& target) const {
    return dynamic_cast<ITutorialHighlightElementRaycaster*>(elements.TryGetElement(target));
  }
  void EnsureViews() {
    if (view) return;
    highlightsView = assets.CreateTutorialHighligtsView();
    viewPresentation.ShowView(highlightsView.get());
    view = assets.CreateTutorialView();
    view->HighlightOverlay = highlightsView->highlightOverlay;
    viewPresentation.ShowView(view.get());
    view->Setup();
    engine::Camera* camera = visualLevelAttempt.BoardCamera();
    if (!camera || camera->object()->get<MaskPass>()) return;
    maskPass = camera->object()->add<MaskPass>();  // and whoever adds it takes it away
    maskPass->layerMask = 1u << engine::layerNumber("TutorialHighlights");
    maskPass->texture = "_TutorialHighlights";
  }

  IAssetModel& assets;
  IViewPresentation& viewPresentation;
  IVisualLevelAttempt& visualLevelAttempt;
  ITutorialHighlightElementController& elements;
  Ref<TutorialHighlightsView> highlightsView;
  Ref<TutorialView> view;
  Ref<TutorialIntroducePieceView> card;
  Ref<MaskPass> maskPass;
};

class TutorialVisualsFactory final : public ITutorialVisualsFactory {
 public:
  TutorialVisualsFactory(IViewPresentation& presentation, ITutorialHighlightElementController& elements)
      : viewPresentation(presentation), elements(elements) {}
  std::unique_ptr<ITutorialVisuals> Create(IVisualLevelAttempt& attempt) override {
    auto made = std::make_unique<TutorialVisuals>(assets, viewPresentation, attempt, elements);
    TutorialVisualsCreated(*made);
    return made;
  }

 private:
  AssetModel assets;
  IViewPresentation& viewPresentation;
  ITutorialHighlightElementController& elements;
};

}  // namespace

struct TutorialVisualsSystemBuilder {
  std::shared_ptr<void> controllers;
  std::unique_ptr<ITutorialVisualsFactory> tutorialVisualsFactory;
  static TutorialVisualsSystemBuilder Build(IViewPresentation* viewPresentation,
                                            IBaseViewCameraCollection* cameras) {
    struct Controllers {
      explicit Controllers(IBaseViewCameraCollection& cameras) : pieces(cameras) {}
      TutorialHighlightElementController elements;
      TutorialHighlightElementVisualPieceController pieces;
      TutorialHighlightPiecesOverlayController overlays{pieces};
    };
    auto controllers = std::make_shared<Controllers>(*cameras);
    auto factory = std::make_unique<TutorialVisualsFactory>(*viewPresentation, controllers->elements);
    return {std::move(controllers), std::move(factory)};
  }
};
BUILDER(TutorialVisualsSystemBuilder)

}  // namespace DunmereGameBoard::Tutorials
