/*
 * Declares the card that introduces a piece, and the interfaces through which a tutorial's visuals
 * are made. A card finds its picture by id: the database holds visuals that each name the piece
 * they stand for, and the card places a copy of the match under its own parent. IAssetModel hides
 * how views are created, and the factory turns a level attempt into the visuals for it and tells
 * its listeners.
 */
#pragma once

#include "board/tutorials/Tutorials.h"
#include "play/tutorials/Highlights.h"
#include "play/tutorials/TutorialView.h"
#include "ui/views/ViewPresentation.h"

namespace DunmereGameBoard::Tutorials {

// --- a card for a piece ----------------------------------------------------------------------------------

class IntroducePieceVisualBase : public engine::Component {
 public:
  // The id that GetPieceVisual compares exactly. The two kinds below differ just in the field it's
  // read from.
  virtual std::string PieceId() const = 0;
};
class IntroducePieceVisual final : public IntroducePieceVisualBase {
 public:
  void fields(engine::Fields& f) override { f("pieceDefinition", pieceDefinition); }
  std::string PieceId() const override { return pieceDefinition; }
  std::string pieceDefinition;
};
class IntroduceBoosterPieceVisual final : public IntroducePieceVisualBase {
 public:
  void fields(engine::Fields& f) override { f("boosterPieceId", boosterPieceId); }
  std::string PieceId() const override { return boosterPieceId; }
  std::string boosterPieceId;
};
class IntroducePieceVisualDatabase final {
 public:
  void fields(engine::Fields& f) { f("pieceVisuals", pieceVisuals), f("FolderAssetPath", FolderAssetPath); }
  IntroducePieceVisualBase* GetPieceVisual(const std::string& pieceId) const;  // null for none
  // Searched from the front, so order matters if ids repeat.
  std::vector<Asset<IntroducePieceVisualBase>> pieceVisuals;
  std::string FolderAssetPath;  // for tools
};
class TutorialIntroducePieceView final : public engine::Component,
                                         public IView,
                                         public ITutorialIntroducePieceView {
 public:
  void fields(engine::Fields& f) override {
    f("pieceVisualsDatabase", pieceVisualDatabase);  // its former name
    // Binds the same member as the line above, so data under either key can fill it.
    f("pieceVisualDatabase", pieceVisualDatabase), f("dismissButton", dismissButton),
        f("visualPieceParent", visualPieceParent), f("headerLabel", headerLabel),
        f("subtitleLabel", subtitleLabel), f("descriptionLabel", descriptionLabel),
        f("localPieceScale", localPieceScale);
  }
  Object* gameObject() const override { return object(); }
  // This is the button's own event, so the card has nothing to forward and subscribers hang
  // directly on the button.
  engine::Event<>& Dismissed() override { return dismissButton.Clicked(); }
  void SetText(const std::string& header, const std::string& subtitle,
               const std::string& description) override;
  void SetVisualPieceWithId(const std::string& pieceId) override;

  Asset<IntroducePieceVisualDatabase> pieceVisualDatabase;
  ViewButton dismissButton;
  Ref<engine::Place> visualPieceParent;
  Ref<engine::Text> headerLabel, subtitleLabel, descriptionLabel;
  // Used for the copied piece in SetVisualPieceWithId, in place of whatever scale the visual was
  // saved with.
  float localPieceScale = 100;
};

// --- one lesson ------------------------------------------------------------------------------------------

class IAssetModel {
 public:
  virtual ~IAssetModel() = default;
  virtual TutorialView* CreateTutorialView() = 0;
  virtual TutorialIntroducePieceView* CreateTutorialIntroducePieceView() = 0;
  // Gives the layer that TutorialVisuals creates before the tutorial view, whose overlay image
  // comes from it.
  virtual TutorialHighlightsView* CreateTutorialHighligtsView() = 0;
};
class ITutorialVisualsFactory {
 public:
  virtual ~ITutorialVisualsFactory() = default;
  // Raised inside Create, before the caller has the object; a listener that keeps the reference
  // must drop it before the owner destroys the visuals.
  engine::Event<ITutorialVisuals&> TutorialVisualsCreated;
  virtual std::unique_ptr<ITutorialVisuals> Create(IVisualLevelAttempt& visualLevelAttempt) = 0;
};

}  // namespace DunmereGameBoard::Tutorials
