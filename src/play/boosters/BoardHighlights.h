#pragma once

#include "boardview/core/VisualSystem.h"
#include "boardview/shapes/TileMesh.h"

namespace DunmereGameBoard {

// Marks cells of the board that stay bright while everything else is darkened.
class IBoardHighlights {
 public:
  virtual engine::Material* Material() const = 0;  // may be none
  virtual void Show(const std::vector<Point>& points) = 0;
  virtual void Hide() = 0;

 protected:
  ~IBoardHighlights() = default;
};

class BoardHighlightSystem final : public VisualSystem, public IBoardHighlights {
 public:
  void fields(engine::Fields& f) override { f("tileMesh", tileMesh); }
  void OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) override;
  void frame() override;
  engine::Material* Material() const override;
  void Show(const std::vector<Point>& points) override;
  void Hide() override;

  Ref<TileMesh> tileMesh;

 private:
  int preserveLayer_ = 0;  // whatever layer the board is given meanwhile
  bool isActive_ = false;
};

}  // namespace DunmereGameBoard
