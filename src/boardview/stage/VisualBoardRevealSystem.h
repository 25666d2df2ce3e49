#pragma once

#include "boardview/core/VisualSystem.h"

namespace DunmereGameBoard {

class VisualBoardRevealSettings final : public Component {
 public:
  void fields(engine::Fields& f) override {
    f("scalePopAnimation", scalePopAnimation), f("mainLayerSpreadSpeed", mainLayerSpreadSpeed),
        f("speedMofidier", speedMofidier);
    f("delayBetweenSecondaryLayerPieces", delayBetweenSecondaryLayerPieces),
        f("delayBetweenLayers", delayBetweenLayers);
  }
  Curve scalePopAnimation;
  float mainLayerSpreadSpeed = 15;  // cells a second
  float delayBetweenSecondaryLayerPieces = 0.3f, delayBetweenLayers = 0.3f, speedMofidier = 1;
};

class IVisualRevealSystem {
 public:
  virtual void PreReveal() = 0;
  virtual Step AnimateReveal(float speedModifier) = 0;
  virtual void PostReveal() = 0;

 protected:
  ~IVisualRevealSystem() = default;
};

class IVisualPieceRevealAnimator {
 public:
  virtual void HidePiece() = 0;
  virtual void RevealPiece() = 0;

 protected:
  ~IVisualPieceRevealAnimator() = default;
};

class IVisualPieceDontReveal {
 public:
  virtual ~IVisualPieceDontReveal() = default;
};

class LevelRegionSystem;

// Lets the pieces pop up in a wave before play begins. A level of several rooms shows its last one first, all
// at once, and takes the view back to where play begins.
class VisualBoardRevealSystem final : public VisualSystem {
 public:
  static constexpr float DelayBeforeRegionsPan = 1;  // seconds
  void OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) override;
  void HidePieces();
  Step RevelPieces(float speedModifier, bool ignoreCenterOnPoint);
  Step RevelRegionsOnly(float speedModifier);
  void InstantReveal(VisualPiece* piece);
  bool HasAlreadyRevealedBoardOnce() const { return hasRevealed_; }
  engine::Event<> OnRevealStart, OnRevealComplete;
  engine::Event<> PiecesAppear;  // the first of the wave

 private:
  struct PieceToReveal {
    Ref<VisualPiece> piece;
    Coord coord;
  };
  void CentreOnWindow();
  bool HasRegions() const;
  Step PanToActiveRegion();
  Step RevealPieces();
  Step RevealPieceAnimation(Ref<VisualPiece> piece);

  GameBoard* gameBoard_ = nullptr;
  VisualBoard* visualBoard_ = nullptr;
  VisualBoardRevealSettings* settings_ = nullptr;
  LevelRegionSystem* regionSystem_ = nullptr;
  std::vector<PieceToReveal> piecesToReveal_;
  std::int32_t minX_ = 0, maxX_ = 0;
  FiberRunner animationRunner_{FiberBucket::Update};
  bool hasRevealed_ = false;
};

}  // namespace DunmereGameBoard
