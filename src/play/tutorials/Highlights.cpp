#include "play/tutorials/Highlights.h"

#include <algorithm>

#include "board/kernel/Piece.h"
#include "engine/scene/Scene.h"

namespace DunmereGameBoard::Tutorials {

using engine::attributes::needs;
using QuellarModules::ViewFramework::IBaseViewCameraCollection;

TYPE(TutorialHighlightLayerSetter)
TYPE(TutorialHighlightElement, needs<LifecycleBroadcaster>())
TYPE(TutorialHighlightElementVisualPiece, needs<LifecycleBroadcaster>())
TYPE(TutorialHighlightPiecesOverlay, needs<LifecycleBroadcaster>())

void TutorialHighlightLayerSetter::frame() {
  object()->setLayer(engine::layerNumber("TutorialHighlights"), true);
}
void TutorialHighlightElement::AddRaycaster() {
  if (!object()->get<engine::PointerRaycaster>())
    graphicRaycaster = object()->add<engine::PointerRaycaster>();
}
void TutorialHighlightElement::RemoveRaycaster() {
  if (graphicRaycaster) engine::destroy(graphicRaycaster.get());
  graphicRaycaster = nullptr;
}

std::string TutorialHighlightElementVisualPiece::ElementID() const {
  return visualPiece ? visualPiece->Id() : "";
}
void TutorialHighlightElementVisualPiece::SetVisible(bool visible) {
  const int layer = visible ? engine::layerNumber("TutorialHighlightsPieces") : object()->layer();
  for (const Ref<Object>& pivot : pivots)
    if (pivot) pivot->setLayer(layer, true);
  visible_ = visible;
  VisibleChanged();
}

bool TutorialHighlightElementController::IsVisible(const ITutorialHighlightElement& element) const {
  return std::ranges::find(visibleIDs, element.ElementID()) != visibleIDs.end();
}
void TutorialHighlightElementController::InitializeComponent(ITutorialHighlightElement* element) {
  element->SetVisible(IsVisible(*element));
  elements.push_back(element);
}
void TutorialHighlightElementController::SetVisibleElements(std::vector<std::string> ids) {
  visibleIDs = std::move(ids);
  for (ITutorialHighlightElement* element : std::vector(elements)) element->SetVisible(IsVisible(*element));
}
ITutorialHighlightElement* TutorialHighlightElementController::TryGetElement(const std::string& id) const {
  auto found = std::ranges::find(elements, id, &ITutorialHighlightElement::ElementID);
  return found == elements.end() ? nullptr : *found;
}

void TutorialHighlightPiecesOverlay::enabledChanged(bool on) {
  if (!on) {
    if (camera) engine::destroy(camera->object());
    return;
  }
  camera = Object::create("TutorialHighlightPieces")->add<engine::Camera>();
  camera->setEnabled(false);
}
void TutorialHighlightPiecesOverlay::SetEnabled(bool enabled) {
  if (camera) camera->setEnabled(enabled);
}
void TutorialHighlightPiecesOverlay::SetCamera(const engine::Camera& other) {
  if (!camera) return;
  camera->copyFrom(other);
  camera->layerMask = 1u << engine::layerNumber("TutorialHighlightsPieces");
  camera->clear = engine::Camera::Clear::Nothing;
}
std::vector<engine::Camera*> TutorialHighlightPiecesOverlay::GetCustomCameras() {
  return camera ? std::vector{camera.get()} : std::vector<engine::Camera*>();
}

TutorialHighlightElementVisualPieceController::TutorialHighlightElementVisualPieceController(
    IBaseViewCameraCollection& cameras)
    : ComponentLifecycleHandler(InitializationTiming::Creation), baseViewCameraCollection(cameras) {
  topCamera_ = cameras.TopCameraChanged.add([this](auto*, auto*) { Evaluate(); });
}
void TutorialHighlightElementVisualPieceController::InitializeComponent(
    ITutorialHighlightElementVisualPiece* piece) {
  visualPieces[piece] = piece->VisibleChanged.add([this] { Evaluate(); });
  Evaluate();
}
void TutorialHighlightElementVisualPieceController::TeardownComponent(
    ITutorialHighlightElementVisualPiece* piece) {
  visualPieces.erase(piece);
  Evaluate();
}
const engine::Camera* TutorialHighlightElementVisualPieceController::BaseViewCamera() const {
  auto* top = baseViewCameraCollection.TopCamera();
  return top ? top->object()->get<engine::Camera>() : nullptr;
}
void TutorialHighlightElementVisualPieceController::Evaluate() {
  enabled_ = BaseViewCamera() &&
             std::ranges::any_of(visualPieces, [](const auto& entry) { return entry.first->Visible(); });
  EnabledChanged();
  KeepDepth(std::ranges::any_of(visualPieces, [](const auto& entry) {
    return entry.first->Visible() && entry.first->PreserveDepth();
  }));
}
// The cameras over the scene's draw against the depth that it leaves.
void TutorialHighlightElementVisualPieceController::KeepDepth(bool on) {
  auto* top = baseViewCameraCollection.TopCamera();
  if (on == depthEnabled || !top) return;
  depthEnabled = on;
  auto& stack = top->Camera()->stack;
  if (on) previousClearFlags = stack;
  for (engine::Camera::Overlay& over : stack) {
    if (on) {
      over.clearsDepth = false;
      continue;
    }
    for (const engine::Camera::Overlay& before : previousClearFlags)
      if (before.camera.get() == over.camera.get()) over.clearsDepth = before.clearsDepth;
  }
}

TutorialHighlightPiecesOverlayController::TutorialHighlightPiecesOverlayController(
    TutorialHighlightElementVisualPieceController& pieces)
    : ComponentLifecycleHandler(InitializationTiming::Creation), visualPieceController(pieces) {
  changed_ = pieces.EnabledChanged.add([this] {
    for (ITutorialHighlightPiecesOverlay* overlay : overlays) Refresh(*overlay);
  });
}
void TutorialHighlightPiecesOverlayController::InitializeComponent(ITutorialHighlightPiecesOverlay* overlay) {
  overlays.push_back(overlay);
  Refresh(*overlay);
}
void TutorialHighlightPiecesOverlayController::Refresh(ITutorialHighlightPiecesOverlay& overlay) {
  if (visualPieceController.Enabled()) overlay.SetCamera(*visualPieceController.BaseViewCamera());
  overlay.SetEnabled(visualPieceController.Enabled());
}

}  // namespace DunmereGameBoard::Tutorials
