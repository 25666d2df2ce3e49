/*
 * Builds one mesh above a battle's cells, with a rectangle and side lines for the columns, and
 * lights the rectangles by rewriting their corner colours. The highlight system listens for new
 * stages and hits, turns a target's X and Width into columns, and runs a glow for each as a fiber
 * that it steps in its late(). A glow ends in SetColor, which changes the stored colours and sets
 * a flag. The grid's own late() then uploads them in one go, however many columns have changed.
 */
#include "boardview/battles/BattleGrid.h"

#include <algorithm>

#include "board/battles/PvpEnemySystem.h"
#include "engine/core/Environment.h"

namespace DunmereGameBoard {

TYPE(BattleGridVisualSystem)
TYPE(BattleGridHighlightSystem)

namespace {

// Its texture shows a rectangle in the left half and a line in the right one, twice over its height a cell.
void AddQuad(MeshBuilder& mesh, Vec2 center, Vec2 halfSize, float textureLeft, engine::Color color) {
  mesh.AddQuad(engine::Mat4::place({center, 0}, {}, {halfSize, 1}), {1, 1},
               {textureLeft, halfSize.y, 0.5f, -halfSize.y}, color);
}

}  // namespace

// The cells may come in any order, so the highest y of an x is gathered by search. AddLines needs
// the result sorted by x, since it takes neighbours in the vector for neighbours on the board.
std::vector<BattleGridVisualSystem::Column> BattleGridVisualSystem::ColumnsOf(const GameBoard& gameBoard) {
  std::vector<Column> columns;
  gameBoard.Cells.Iterate(AllCells, [&](Cell* cell) {
    auto found = std::ranges::find(columns, cell->coord.x, &Column::X);
    if (found == columns.end())
      columns.push_back({cell->coord.x, cell->coord.y});
    else
      found->TopY = std::max(found->TopY, cell->coord.y);
  });
  std::ranges::sort(columns, {}, &Column::X);
  return columns;
}

void BattleGridVisualSystem::OnGameBoardChange(GameBoard& gameBoard, VisualBoard&) {
  combined_.Clear();
  rectangles_.clear();
  // It would lie over the ships of a duel.
  const bool isBattle = gameBoard.GetSystem<BattleTargetSystem>() && !gameBoard.GetSystem<PvpEnemySystem>();
  gridMeshFilter->object()->setActive(isBattle);
  if (!isBattle) return;
  const std::vector<Column> columns = ColumnsOf(gameBoard);
  if (columns.empty()) return;
  // One height for the whole grid: with column tops of 3 and 5 and a gridHeight of 4, it is 9 for
  // both.
  const float top = static_cast<float>(std::ranges::max(columns, {}, &Column::TopY).TopY) + gridHeight;
  AddRectangles(columns, top);
  AddLines(columns, top);
  mesh_ = std::make_shared<engine::Mesh>();
  combined_.ApplyToMesh(*mesh_);
  gridMeshFilter->setMesh(mesh_);
}

void BattleGridVisualSystem::AddRectangles(const std::vector<Column>& columns, float top) {
  for (const Column& column : columns) {
    // Taken before the quad is added, so that the index is that of its first corner. The quad
    // starts with alpha 0, which agrees with the glow of 0 in a new CellState.
    rectangles_.push_back({column.X, combined_.colors.size()});
    // With top 9 and TopY 3, half is 3 and the centre lies at 6.5, so the quad runs from 3.5, the
    // upper edge of the highest cell, to 9.5.
    const float half = (top - static_cast<float>(column.TopY)) / 2;
    AddQuad(combined_, {static_cast<float>(column.X), top + 0.5f - half}, {0.5f, half}, 0, {1, 1, 1, 0});
  }
}

// Each column brings its own sides: they reach down to the higher of the two columns they part.
void BattleGridVisualSystem::AddLines(const std::vector<Column>& columns, float top) {
  auto add = [&](float x, std::int32_t bottom) {
    const float half = (top - static_cast<float>(bottom)) / 2;
    AddQuad(combined_, {x, top + 0.5f - half}, {lineThickness, half}, 0.5f, lineColor);
  };
  for (std::size_t i = 0; i < columns.size(); ++i) {
    const auto x = static_cast<float>(columns[i].X);
    const std::int32_t own = columns[i].TopY;
    if (i == 0) {
      add(x - 0.5f, own);
    } else if (i == columns.size() - 1) {
      add(x + 0.5f, own);
    } else {
      // With tops of 3, 5 and 4, both sides of the middle column end at 5, so no line runs down
      // over a cell.
      add(x - 0.5f, std::max(own, columns[i - 1].TopY));
      add(x + 0.5f, std::max(own, columns[i + 1].TopY));
    }
  }
}

// A position without a rectangle is ignored, so a target may reach beyond the grid.
void BattleGridVisualSystem::SetColor(std::int32_t positionX, engine::Color color) {
  const auto found = std::ranges::find(rectangles_, positionX, &Rectangle::X);
  if (found == rectangles_.end()) return;
  std::fill_n(combined_.colors.begin() + static_cast<std::ptrdiff_t>(found->colorIndex), 4,
              color * squareColor);
  isDirty_ = true;
}

void BattleGridVisualSystem::late() {
  if (std::exchange(isDirty_, false)) mesh_->setColors(combined_.colors);
}

void BattleGridHighlightSystem::OnGameBoardChange(GameBoard& gameBoard, VisualBoard&) {
  battleTargetSystem_ = gameBoard.GetSystem<BattleTargetSystem>();
  if (!battleTargetSystem_) return;
  stageChanged_ = battleTargetSystem_->StageChanged.add([this] { OnStageChanged(); });
  // The stage at hand began before the subscription, so it is lit by a direct call.
  OnStageChanged();
}

// Cell states know their column only by its x. A glow left running would colour the column of the
// same x on the next board.
void BattleGridHighlightSystem::OnGameBoardLeaving(GameBoard&, VisualBoard&) {
  stageChanged_.remove();
  cells_.clear();
}

void BattleGridHighlightSystem::late() {
  for (const auto& cell : cells_) cell->Step();
}

void BattleGridHighlightSystem::OnStageChanged() {
  newStageFresh_ = true;
  for (const auto& cell : cells_) cell->EndCooldown();
  for (Piece* piece : battleTargetSystem_->BattleTargetPieces()) {
    piece->WasHit.add(Ref<Component>(this), [this, piece](const HitInfo&) { OnWasHit(*piece); });
    SetPiece(*piece, initialCurve);
  }
}

void BattleGridHighlightSystem::OnWasHit(const Piece& piece) {
  // Fading restarts a lit column's cool-down, so SetPiece below is normally turned away there and
  // the fade-out curve plays on. A hit column that was dark takes the hit curve at once.
  if (std::exchange(newStageFresh_, false))
    for (const auto& cell : cells_) cell->FadeOut(fadeOutCurve);
  SetPiece(piece, hitCurve);
}

BattleGridHighlightSystem::CellState& BattleGridHighlightSystem::EnsureCellState(std::int32_t positionX) {
  for (const auto& cell : cells_)
    if (cell->PositionX() == positionX) return *cell;
  // Held by pointer because a running fiber keeps the address of its CellState, which must not
  // move when the vector grows.
  return *cells_.emplace_back(std::make_unique<CellState>(*this, positionX));
}

void BattleGridHighlightSystem::SetPiece(const Piece& piece, const Curve& curve) {
  const auto& state = *piece.States.GetState<BattleTargetState>();
  // X 4 and Width 3 light the columns 4, 5 and 6. The piece must have a BattleTargetState, as it
  // is used unchecked.
  for (std::int32_t x = state.X; x < state.X + state.Width; ++x) EnsureCellState(x).StartGlow(curve);
}

void BattleGridHighlightSystem::CellState::StartGlow(const Curve& curve) {
  // A finished glow never blocks a new one, even if its curve was shorter than the cool-down.
  if (fiber_.IsTerminated() || hitTime_ >= highlightSystem_.minimumHitCooldown) Glow(curve);
}

// Even right after the stage began; a column that is dark stays so.
void BattleGridHighlightSystem::CellState::FadeOut(const Curve& curve) {
  if (glow_ > 0 || !fiber_.IsTerminated()) Glow(curve);
}

void BattleGridHighlightSystem::CellState::Glow(const Curve& curve) {
  // Time is counted inside the animation, so the cool-down advances only while the glow is being
  // stepped.
  hitTime_ = 0;
  fiber_.Start(FiberAnimation::Animate(0, curve, [this](float glow) {
    SetGlow(glow);
    hitTime_ += engine::environment().delta;
  }));
}

void BattleGridHighlightSystem::CellState::SetGlow(float value) {
  // An unchanged value must not mark the mesh as dirty, or a flat stretch of the curve would cause
  // an upload every frame.
  if (value == glow_) return;
  glow_ = value;
  highlightSystem_.gridVisualSystem->SetColor(positionX_, {1, 1, 1, value});
}

}  // namespace DunmereGameBoard
