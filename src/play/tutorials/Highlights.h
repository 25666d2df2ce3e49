/*
 * Declares what can stay lit during a lesson and the controllers that keep track of it. Interface
 * elements and board pieces share one interface, through which TutorialHighlightElementController
 * shows or hides them by id. Pieces also report their visibility to a second controller, which
 * sums it up as one flag for the overlays in the views. The controllers hold plain pointers that
 * they do not own, so an object has to be taken out through TeardownComponent before it dies.
 */
#pragma once

#include <map>

#include "boardview/core/VisualPiece.h"
#include "engine/canvas/Pointer.h"
#include "foundation/lifecycle/LifecycleBroadcasting.h"
#include "ui/views/ViewCameras.h"

// What stays bright while a lesson darkens the screen.
namespace DunmereGameBoard::Tutorials {

using engine::Object;
using engine::Ref;

// The destructor is protected and not virtual, so nobody can delete an element through this
// interface.
class ITutorialHighlightElement {
 public:
  virtual std::string ElementID() const = 0;
  virtual void SetElementID(const std::string& id) = 0;
  virtual void SetVisible(bool visible) = 0;

 protected:
  ~ITutorialHighlightElement() = default;
};
class ITutorialHighlightElementRaycaster {
 public:
  virtual void AddRaycaster() = 0;  // the element takes presses although the darkness lies above it
  virtual void RemoveRaycaster() = 0;

 protected:
  ~ITutorialHighlightElementRaycaster() = default;
};

// Keeps its object in the mask, whatever layer its view is given meanwhile.
class TutorialHighlightLayerSetter : public engine::Component {
 public:
  void frame() override;
};
// Part of the interface: cut out of the darkness.
class TutorialHighlightElement final : public TutorialHighlightLayerSetter,
                                       public ITutorialHighlightElement,
                                       public ITutorialHighlightElementRaycaster {
 public:
  void fields(engine::Fields& f) override { f("id", id); }
  std::string ElementID() const override { return id; }
  void SetElementID(const std::string& newId) override { id = newId; }
  // Switches the whole object, so an element whose id is not listed disappears and is not merely
  // left dark.
  void SetVisible(bool visible) override { object()->setActive(visible); }
  void AddRaycaster() override;
  void RemoveRaycaster() override;

  std::string id;

 private:
  // Set just while a raycaster added by AddRaycaster exists; one that the object had already is
  // left alone.
  Ref<engine::PointerRaycaster> graphicRaycaster_;
};

class ITutorialHighlightElementVisualPiece {
 public:
  virtual bool Visible() const = 0;
  // Raised after the new value can be read through Visible().
  engine::Event<> VisibleChanged;
  virtual bool PreserveDepth() const = 0;

 protected:
  ~ITutorialHighlightElementVisualPiece() = default;
};
// A piece of the board: drawn once more, above the darkness.
class TutorialHighlightElementVisualPiece final : public engine::Component,
                                                  public ITutorialHighlightElement,
                                                  public ITutorialHighlightElementVisualPiece {
 public:
  void fields(engine::Fields& f) override {
    f("visualPiece", visualPiece), f("pivots", pivots), f("preserveDepth", preserveDepth);
  }
  // Puts the pivots back on the normal layer and tells the listeners, so that a destroyed piece
  // does not count as lit.
  void destroyed() override { SetVisible(false); }
  std::string ElementID() const override;
  // Ignored, because the id comes from the visual piece.
  void SetElementID(const std::string&) override {}
  void SetVisible(bool visible) override;
  bool Visible() const override { return visible_; }
  bool PreserveDepth() const override { return preserveDepth; }

  Ref<VisualPiece> visualPiece;
  // The objects that change layer when the piece is lit; empty references are skipped.
  std::vector<Ref<Object>> pivots;
  // While a lit piece has this set, the overlay cameras stacked on the top camera do not clear the
  // depth.
  bool preserveDepth = false;

 private:
  bool visible_ = false;
};

class ITutorialHighlightElementController {
 public:
  virtual ~ITutorialHighlightElementController() = default;
  virtual void SetVisibleElements(std::vector<std::string> visibleIDs) = 0;  // also those that come later
  virtual ITutorialHighlightElement* TryGetElement(const std::string& id) const = 0;  // null for none
};
class TutorialHighlightElementController final : public ComponentLifecycleHandler<ITutorialHighlightElement>,
                                                 public ITutorialHighlightElementController {
 public:
  TutorialHighlightElementController() : ComponentLifecycleHandler(InitializationTiming::Creation) {}
  void InitializeComponent(ITutorialHighlightElement* element) override;
  void TeardownComponent(ITutorialHighlightElement* element) override { std::erase(elements_, element); }
  void SetVisibleElements(std::vector<std::string> visibleIDs) override;
  ITutorialHighlightElement* TryGetElement(const std::string& id) const override;

 private:
  bool IsVisible(const ITutorialHighlightElement& element) const;
  // In order of registration, which decides between duplicate ids.
  std::vector<ITutorialHighlightElement*> elements_;
  // Kept after the call, so that elements registered later can be compared with it.
  std::vector<std::string> visibleIDs_;
};

// In a view: its camera shows the lit pieces, and nothing while there are none.
class ITutorialHighlightPiecesOverlay {
 public:
  virtual void SetEnabled(bool enabled) = 0;
  // Has no effect while the component is disabled, as there is no camera to copy into then.
  virtual void SetCamera(const engine::Camera& camera) = 0;

 protected:
  ~ITutorialHighlightPiecesOverlay() = default;
};
class TutorialHighlightPiecesOverlay final : public engine::Component,
                                             public ITutorialHighlightPiecesOverlay,
                                             public QuellarModules::ViewFramework::ICustomCameraRetriever {
 public:
  void enabledChanged(bool on) override;
  void SetEnabled(bool enabled) override;
  void SetCamera(const engine::Camera& camera) override;
  std::vector<engine::Camera*> GetCustomCameras() override;

 private:
  // Created when the component is enabled and destroyed with its object when it is disabled, so
  // settings do not carry over from one time to the next.
  Ref<engine::Camera> camera_;
};

class TutorialHighlightElementVisualPieceController final
    : public ComponentLifecycleHandler<ITutorialHighlightElementVisualPiece> {
 public:
  explicit TutorialHighlightElementVisualPieceController(
      QuellarModules::ViewFramework::IBaseViewCameraCollection& cameras);
  void InitializeComponent(ITutorialHighlightElementVisualPiece* piece) override;
  void TeardownComponent(ITutorialHighlightElementVisualPiece* piece) override;
  bool Enabled() const { return enabled_; }  // is a piece lit?
  // Sets the flag without raising EnabledChanged; the next Evaluate overwrites it.
  void SetEnabled(bool enabled) { enabled_ = enabled; }
  const engine::Camera* BaseViewCamera() const;  // null for none
  // Raised at each evaluation, also without a change, so handlers must bear repeated calls.
  engine::Event<> EnabledChanged;

 private:
  void Evaluate();
  void KeepDepth(bool on);
  QuellarModules::ViewFramework::IBaseViewCameraCollection& baseViewCameraCollection_;
  // Each piece is stored with its subscription, so erasing the entry drops both together.
  std::map<ITutorialHighlightElementVisualPiece*, engine::ScopedToken> visualPieces_;
  bool enabled_ = false, depthEnabled_ = false;
  // The clear flags as they were before depth was kept; they are written back when the last piece
  // that needs depth goes dark.
  std::vector<engine::Camera::Overlay> previousClearFlags_;
  engine::ScopedToken topCamera_;
};
class TutorialHighlightPiecesOverlayController final
    : public ComponentLifecycleHandler<ITutorialHighlightPiecesOverlay> {
 public:
  explicit TutorialHighlightPiecesOverlayController(TutorialHighlightElementVisualPieceController& pieces);
  void InitializeComponent(ITutorialHighlightPiecesOverlay* overlay) override;
  void TeardownComponent(ITutorialHighlightPiecesOverlay* overlay) override {
    std::erase(overlays_, overlay);
  }

 private:
  void Refresh(ITutorialHighlightPiecesOverlay& overlay);
  // Must outlive this controller, which asks it for the flag and the camera at each refresh.
  TutorialHighlightElementVisualPieceController& visualPieceController_;
  std::vector<ITutorialHighlightPiecesOverlay*> overlays_;
  // Declared after overlays_ and so destroyed first, since its callback walks that list.
  engine::ScopedToken changed_;
};

}  // namespace DunmereGameBoard::Tutorials
