/*
 * Lights elements by id and draws lit board pieces through an extra camera. SetVisibleElements
 * keeps the ids and tells the registered elements; a piece then moves its pivots to another layer
 * and raises VisibleChanged. The piece controller answers by checking for a lit piece and a view
 * camera, and its EnabledChanged makes the overlays copy that camera and switch their own on or
 * off.
 */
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
  // A raycaster that was there before is not recorded, so RemoveRaycaster destroys just the one
  // added here.
  if (!object()->get<engine::PointerRaycaster>())
    graphicRaycaster_ = object()->add<engine::PointerRaycaster>();
}
void TutorialHighlightElement::RemoveRaycaster() {
  if (graphicRaycaster_) engine::destroy(graphicRaycaster_.get());
  graphicRaycaster_ = nullptr;
}

std::string TutorialHighlightElementVisualPiece::ElementID() const {
  return visualPiece ? visualPiece->Id() : "";
}
void TutorialHighlightElementVisualPiece::SetVisible(bool visible) {
  // To go dark, the pivots take the layer of this component's own object. That object must
  // therefore keep its normal layer and not be a pivot itself.
  const int layer = visible ? engine::layerNumber("TutorialHighlightsPieces") : object()->layer();
  for (const Ref<Object>& pivot : pivots)
    if (pivot) pivot->setLayer(layer, true);
  visible_ = visible;
  // Raised after visible_ is set, because listeners read Visible(); raised also when the value
  // stays the same.
  VisibleChanged();
}

bool TutorialHighlightElementController::IsVisible(const ITutorialHighlightElement& element) const {
  return std::ranges::find(visibleIDs_, element.ElementID()) != visibleIDs_.end();
}
void TutorialHighlightElementController::InitializeComponent(ITutorialHighlightElement* element) {
  // An element that registers late gets its state at once. While no ids are set, this hides it.
  element->SetVisible(IsVisible(*element));
  elements_.push_back(element);
}
void TutorialHighlightElementController::SetVisibleElements(std::vector<std::string> ids) {
  visibleIDs_ = std::move(ids);
  // Walks a copy, so an element that registers during SetVisible cannot upset the loop. Such an
  // element already finds the new ids.
  for (ITutorialHighlightElement* element : std::vector(elements_)) element->SetVisible(IsVisible(*element));
}
ITutorialHighlightElement* TutorialHighlightElementController::TryGetElement(const std::string& id) const {
  // With duplicate ids the element registered first wins.
  auto found = std::ranges::find(elements_, id, &ITutorialHighlightElement::ElementID);
  return found == elements_.end() ? nullptr : *found;
}

void TutorialHighlightPiecesOverlay::enabledChanged(bool on) {
  if (!on) {
    if (camera_) engine::destroy(camera_->object());
    return;
  }
  camera_ = Object::create("TutorialHighlightPieces")->add<engine::Camera>();
  // Off until the controller's Refresh has given it a camera to copy and switched it on.
  camera_->setEnabled(false);
}
void TutorialHighlightPiecesOverlay::SetEnabled(bool enabled) {
  if (camera_) camera_->setEnabled(enabled);
}
void TutorialHighlightPiecesOverlay::SetCamera(const engine::Camera& other) {
  if (!camera_) return;
  // The copy comes first, since it would overwrite the two settings below. The mask has a single
  // bit: a layer number of 9 would give 512.
  camera_->copyFrom(other);
  camera_->layerMask = 1u << engine::layerNumber("TutorialHighlightsPieces");
  camera_->clear = engine::Camera::Clear::Nothing;
}
std::vector<engine::Camera*> TutorialHighlightPiecesOverlay::GetCustomCameras() {
  return camera_ ? std::vector{camera_.get()} : std::vector<engine::Camera*>();
}

TutorialHighlightElementVisualPieceController::TutorialHighlightElementVisualPieceController(
    IBaseViewCameraCollection& cameras)
    : ComponentLifecycleHandler(InitializationTiming::Creation), baseViewCameraCollection_(cameras) {
  topCamera_ = cameras.TopCameraChanged.add([this](auto*, auto*) { Evaluate(); });
}
void TutorialHighlightElementVisualPieceController::InitializeComponent(
    ITutorialHighlightElementVisualPiece* piece) {
  visualPieces_[piece] = piece->VisibleChanged.add([this] { Evaluate(); });
  Evaluate();
}
void TutorialHighlightElementVisualPieceController::TeardownComponent(
    ITutorialHighlightElementVisualPiece* piece) {
  visualPieces_.erase(piece);
  Evaluate();
}
const engine::Camera* TutorialHighlightElementVisualPieceController::BaseViewCamera() const {
  auto* top = baseViewCameraCollection_.TopCamera();
  return top ? top->object()->get<engine::Camera>() : nullptr;
}
void TutorialHighlightElementVisualPieceController::Evaluate() {
  // Enabled implies a view camera; Refresh relies on this when it dereferences BaseViewCamera().
  enabled_ = BaseViewCamera() &&
             std::ranges::any_of(visualPieces_, [](const auto& entry) { return entry.first->Visible(); });
  // Raised even if the flag is unchanged, so overlays also pick up a new top camera.
  EnabledChanged();
  KeepDepth(std::ranges::any_of(visualPieces_, [](const auto& entry) {
    return entry.first->Visible() && entry.first->PreserveDepth();
  }));
}
// The cameras over the scene's draw against the depth that it leaves.
void TutorialHighlightElementVisualPieceController::KeepDepth(bool on) {
  auto* top = baseViewCameraCollection_.TopCamera();
  // Without a top camera depthEnabled_ keeps its old value, so the next Evaluate tries again.
  if (on == depthEnabled_ || !top) return;
  depthEnabled_ = on;
  auto& stack = top->Camera()->stack;
  // The flags are saved before the loop overwrites them.
  if (on) previousClearFlags_ = stack;
  for (engine::Camera::Overlay& over : stack) {
    if (on) {
      over.clearsDepth = false;
      continue;
    }
    // Matched by camera and not by index, because the stack may have changed meanwhile. Saved
    // flags of true and false come back to their own cameras; an overlay added since then keeps
    // its flag.
    for (const engine::Camera::Overlay& before : previousClearFlags_)
      if (before.camera.get() == over.camera.get()) over.clearsDepth = before.clearsDepth;
  }
}

TutorialHighlightPiecesOverlayController::TutorialHighlightPiecesOverlayController(
    TutorialHighlightElementVisualPieceController& pieces)
    : ComponentLifecycleHandler(InitializationTiming::Creation), visualPieceController_(pieces) {
  changed_ = pieces.EnabledChanged.add([this] {
    for (ITutorialHighlightPiecesOverlay* overlay : overlays_) Refresh(*overlay);
  });
}
void TutorialHighlightPiecesOverlayController::InitializeComponent(ITutorialHighlightPiecesOverlay* overlay) {
  overlays_.push_back(overlay);
  Refresh(*overlay);
}
void TutorialHighlightPiecesOverlayController::Refresh(ITutorialHighlightPiecesOverlay& overlay) {
  // The camera is copied before it is switched on, so it does not draw with old settings.
  if (visualPieceController_.Enabled()) overlay.SetCamera(*visualPieceController_.BaseViewCamera());
  overlay.SetEnabled(visualPieceController_.Enabled());
}

}  // namespace DunmereGameBoard::Tutorials
