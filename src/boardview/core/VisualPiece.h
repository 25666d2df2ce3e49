#pragma once

#include "boardview/core/VisualComponent.h"

namespace DunmereGameBoard {

// Removes a piece's object itself, after whatever it still shows.
class IVisualPieceDestructionHandler {
 public:
  virtual void DoDestroy() = 0;

 protected:
  ~IVisualPieceDestructionHandler() = default;
};

// The scene object of one piece.
class VisualPiece final : public Component {
 public:
  void fields(engine::Fields& f) override;
  void Created(DunmereGameBoard::Piece& piece, VisualBoard& board);
  void UpdateVisuals();
  void DrawBetweenSteps(float share);  // of the way from the last step's place to this one's
  void Exit();
  const std::string& Id() const { return pieceDefinition; }
  DunmereGameBoard::Piece& Piece() const { return *piece_; }
  DunmereGameBoard::VisualBoard& VisualBoard() const { return *board_; }

  engine::Event<> StartedFalling, Landed;
  std::string pieceDefinition;  // the id of the piece it shows

 private:
  void OnBusyStateChanged();
  void SetUpLanding();
  DunmereGameBoard::Piece* piece_ = nullptr;
  DunmereGameBoard::VisualBoard* board_ = nullptr;
  std::vector<VisualComponent*> components_;
  bool isFalling_ = false, glides_ = false, isBetweenSteps_ = false;
  Vec3 lastStep_, thisStep_;
};

}  // namespace DunmereGameBoard
