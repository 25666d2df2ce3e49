#pragma once

#include "boardview/stage/IBoardRootAlignerListener.h"
#include "boardview/stage/Marinescape.h"
#include "play/stages/VisualLevelAttempt.h"

// Where the board stands in the level's view, and how large.
namespace DunmereGameBoard {

// Fits the board into its rectangle.
class BoardRootAligner final : public Component, public IVisualLevelAttemptListener {
 public:
  void fields(engine::Fields& f) override {
    f("boardRoot", boardRoot), f("margin", margin), f("maxScale", maxScale_);
  }
  void sizeChanged() override { Refresh(); }
  void VisualAttemptCreated(IVisualLevelAttempt& attempt) override;
  void SetMaxScale(float scale) {
    maxScale_ = scale;
    Refresh();
  }
  void Refresh();

  Ref<Place> boardRoot;
  Vec2 margin;

 private:
  float maxScale_ = 1;
  Ref<VisualBoard> visualBoard_;
};

// Gives the board its place again when the view changes its size.
class VisualBoardFitter final : public Component, public IVisualLevelAttemptListener {
 public:
  void sizeChanged() override { Fit(); }
  void VisualAttemptCreated(IVisualLevelAttempt& attempt) override;

 private:
  void Fit();
  Ref<IVisualLevelAttempt> attempt_;
};

// Stands in a sea scene: the board takes the place of this rectangle in the view.
class VisualMarinescapeGameBoardPositioner final : public Component, public IVisualMarinescapeListener {
 public:
  void fields(engine::Fields& f) override { f("rectTransform", rectTransform); }
  void MarinescapeInitialized(VisualBoard& visualBoard) override;
  Ref<RectPlace> rectTransform;
};

// Follows the size of a rectangle.
class ScaleTransformFromRect final : public Component {
 public:
  void fields(engine::Fields& f) override { f("rectTransform", rectTransform); }
  void late() override {
    if (rectTransform) place()->setScale({rectTransform->size(), 1});
  }
  Ref<RectPlace> rectTransform;
};

}  // namespace DunmereGameBoard
