#pragma once

#include "boardview/stage/IBoardRootAlignerListener.h"
#include "boardview/stage/VisualMarinescapeSystem.h"

// Pieces that stand in the sea scene, not on the board. They take part in no rule.
namespace DunmereGameBoard {

struct MarinescapePiece {
  const PieceData* Data = nullptr;
  DunmereGameBoard::Piece* Piece = nullptr;
  Ref<DunmereGameBoard::VisualPiece> VisualPiece;
};

// Where the lower edge of the board is seen.
class IMarinescapePiecePositionContext {
 public:
  virtual ~IMarinescapePiecePositionContext() = default;
  virtual Vec3 GameBoardStartViewport() const = 0;
  virtual Vec3 GameBoardEndViewport() const = 0;
  virtual DunmereGameBoard::VisualBoard& VisualBoard() const = 0;
  virtual DunmereGameBoard::GameBoard& GameBoard() const = 0;
};

class IMarinescapePiecePositioner {
 public:
  virtual void OnBoardRealigned(const IMarinescapePiecePositionContext& context) = 0;
  virtual void PositionPiece(const MarinescapePiece& piece) = 0;

 protected:
  ~IMarinescapePiecePositioner() = default;
};

// Sets the pieces into a scene of its own depth, right under the board's lower edge. One unit is a ninth of
// the board.
class MarinescapePiecePositioner final : public Component, public IMarinescapePiecePositioner {
 public:
  void fields(engine::Fields& f) override {
    f("marinescapesCamera", marinescapesCamera), f("parent", parent), f("pivot", pivot);
  }
  void OnBoardRealigned(const IMarinescapePiecePositionContext& context) override;
  void PositionPiece(const MarinescapePiece& piece) override;

  Ref<engine::Camera> marinescapesCamera;
  Ref<Place> parent;  // the pieces stand in its plane z = 0
  Ref<Place> pivot;

 private:
  Vec3 Project(Vec3 viewport) const;
};

class MarinescapePiecePositioner2d final : public Component, public IMarinescapePiecePositioner {
 public:
  void fields(engine::Fields& f) override { f("pivot", pivot); }
  void OnBoardRealigned(const IMarinescapePiecePositionContext& context) override;
  void PositionPiece(const MarinescapePiece& piece) override;
  Ref<Place> pivot;
};

class VisualMarinescapePiecesSystem final : public VisualSystem,
                                            public IBoardRootAlignerListener,
                                            public IBoardRectModifier {
 public:
  void fields(engine::Fields& f) override {
    f("visualMarinescapeSystem", visualMarinescapeSystem), f("extraSpaceOnTop", extraSpaceOnTop);
  }
  void OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) override;
  void OnGameBoardLeaving(GameBoard&, VisualBoard&) override { RemovePieces(); }
  void OnBoardRealigned() override;
  void ModifyBoardRect(GameBoard&, VisualBoard&, Rect& rect) override {
    if (!pieces_.empty()) rect.height += extraSpaceOnTop;
  }
  const std::vector<MarinescapePiece>& Pieces() const { return pieces_; }

  Ref<VisualMarinescapeSystem> visualMarinescapeSystem;
  float extraSpaceOnTop = 0;  // in cells, while there are such pieces

 private:
  void FindPositioner();
  void AddPiece(const PieceData& data);
  void RemovePieces();

  std::vector<MarinescapePiece> pieces_;
  bool aligningEnabled_ = true;
  Ref<Component> positionerComponent_;  // tells whether the positioner still stands
  IMarinescapePiecePositioner* positioner_ = nullptr;
  GameBoard* currentGameBoard_ = nullptr;
  VisualBoard* visualBoard_ = nullptr;
};

}  // namespace DunmereGameBoard
