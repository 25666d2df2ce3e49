#pragma once

#include "board/battles/BattleTargets.h"
#include "boardview/core/VisualBoard.h"
#include "engine/render/MeshRenderer.h"
#include "foundation/geometry/MeshBuilder.h"

namespace DunmereGameBoard {

// Draws the space above the cells of a battle as columns, parted by thin lines. Each has a colour of its own.
class BattleGridVisualSystem final : public VisualSystem {
 public:
  void fields(engine::Fields& f) override {
    f("gridMeshFilter", gridMeshFilter), f("lineColor", lineColor), f("squareColor", squareColor);
    f("gridHeight", gridHeight), f("lineThickness", lineThickness);
  }
  void OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) override;
  void late() override;
  void SetColor(std::int32_t positionX, engine::Color color);  // times `squareColor`

  Ref<engine::MeshRenderer> gridMeshFilter;
  engine::Color lineColor, squareColor;
  float gridHeight = 1;         // above the highest column
  float lineThickness = 0.05f;  // half a line's width

 private:
  struct Column {
    std::int32_t X, TopY;
  };
  struct Rectangle {
    std::int32_t X;
    std::size_t colorIndex;  // of its first corner
  };
  static std::vector<Column> ColumnsOf(const GameBoard& gameBoard);
  void AddRectangles(const std::vector<Column>& columns, float top);
  void AddLines(const std::vector<Column>& columns, float top);

  MeshBuilder combined_;  // all rectangles, then all lines
  std::vector<Rectangle> rectangles_;
  std::shared_ptr<engine::Mesh> mesh_;
  bool isDirty_ = false;
};

// Lights up the columns below the targets: as a stage begins, and where a target is hit.
class BattleGridHighlightSystem final : public VisualSystem {
 public:
  void fields(engine::Fields& f) override {
    f("gridVisualSystem", gridVisualSystem), f("initialCurve", initialCurve), f("fadeOutCurve", fadeOutCurve);
    f("hitCurve", hitCurve), f("minimumHitCooldown", minimumHitCooldown);
  }
  void OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) override;
  void OnGameBoardLeaving(GameBoard& gameBoard, VisualBoard& visualBoard) override;
  void late() override;

  Ref<BattleGridVisualSystem> gridVisualSystem;
  Curve initialCurve, fadeOutCurve, hitCurve;  // glow over time: of a new stage, at its first hit, at others
  float minimumHitCooldown = 0.1f;             // seconds for which a glow lets no other one in

 private:
  class CellState {
   public:
    CellState(BattleGridHighlightSystem& highlightSystem, std::int32_t positionX)
        : highlightSystem_(highlightSystem), positionX_(positionX) {}
    void StartGlow(const Curve& curve);
    void FadeOut(const Curve& curve);
    // The hit that ended a stage doesn't keep the next one's target in the dark.
    void EndCooldown() { hitTime_ = highlightSystem_.minimumHitCooldown; }
    void Step() {
      if (!fiber_.IsTerminated()) fiber_.Step();
    }
    std::int32_t PositionX() const { return positionX_; }

   private:
    void Glow(const Curve& curve);
    void SetGlow(float value);
    BattleGridHighlightSystem& highlightSystem_;
    std::int32_t positionX_;
    Fiber fiber_;
    float glow_ = 0, hitTime_ = 0;
  };
  void OnStageChanged();
  void OnWasHit(const Piece& piece);
  CellState& EnsureCellState(std::int32_t positionX);
  void SetPiece(const Piece& piece, const Curve& curve);

  BattleTargetSystem* battleTargetSystem_ = nullptr;
  std::vector<std::unique_ptr<CellState>> cells_;
  bool newStageFresh_ = false;
  engine::ScopedToken stageChanged_;
};

}  // namespace DunmereGameBoard
