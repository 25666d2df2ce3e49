#pragma once

#include "boardview/blockers/IntRange.h"
#include "boardview/blockers/VisualHoney.h"

namespace DunmereGameBoard {

// Lets leaves grow on the edges between neighbouring honeys. They belong to the lower or left one.
class VisualHoneyLeafCreator final {
 public:
  struct Settings {
    std::vector<Asset<VisualHoneyLeaf>> leafPrefabs;
    IntRange randomRangeOfLeavesPerSide{0, 2};
    Vec2 randomLeafSizeRange{0.7f, 0.8f};
    float startingLeafZPosition = -0.01f;  // each further leaf of a honey lies that much nearer
    Vec2 verticalAdjacencyLeafOffset;      // of those between a honey and the one above it
    Vec2 minMaxRandomLeafRotation;         // degrees
  };
  VisualHoneyLeafCreator(VisualBoard& visualBoard, const Settings& settings);
  void TryAddingLeavesOnEdges(VisualHoney& honey);
  static bool IsCellAboveOrToTheRight(const Cell& honeyCell, const Cell& other);
  VisualHoney* TryGetVisualHoneyFromCell(const Cell& cell) const;
  static Vec3 GetMidPositionBetweenPieces(const VisualPiece& first, const VisualPiece& second,
                                          Vec2 verticalOffset, float& distance, Vec3& normal);
  static std::vector<Vec3> GetPositionsOfLeavesToCreate(std::int32_t count, Vec3 mid, float distance,
                                                        Vec3 normal);

 private:
  void AddLeavesOnEdge(VisualHoney& main, VisualHoney& neighbour);
  void CreateLeavesAtPositions(const std::vector<Vec3>& positions, VisualHoney& parent,
                               VisualHoney& neighbour);
  VisualBoard& visualBoard_;
  const Settings& settings_;
  engine::ScopedToken created_;
};

// Lets the honeys around a hit one rustle.
class VisualHoneyAdjacencyAnimator final {
 public:
  explicit VisualHoneyAdjacencyAnimator(VisualBoard& visualBoard);
  std::vector<VisualHoney*> GetAdjacentHoneys(Coord coord) const;
  std::vector<Cell*> GetCellsAround(Coord coord) const;
  static void AnimateHoneys(const std::vector<VisualHoney*>& honeys);

 private:
  void Add(VisualPiece& piece);
  VisualBoard& visualBoard_;
  engine::ScopedToken created_;
};

// Lets a column of honeys rustle, from the top down, when a piece falls through it.
class VisualHoneyFallingAnimator final {
 public:
  VisualHoneyFallingAnimator(VisualBoard& visualBoard, float fallAnimationDelay);
  void Update();

 private:
  bool IsAnythingFalling(const VisualHoney& honey) const;
  void AnimateColumn(VisualHoney& lowest);
  VisualBoard& visualBoard_;
  const float fallAnimationDelay_;
  std::vector<VisualHoney*> visualHoneys_;
  engine::ScopedToken created_, removed_;
};

class VisualHoneySystem final : public VisualSystem {
 public:
  void fields(engine::Fields& f) override {
    f("leafPrefabs", leaves.leafPrefabs), f("randomRangeOfLeavesPerSide", leaves.randomRangeOfLeavesPerSide);
    f("randomLeafSizeRange", leaves.randomLeafSizeRange),
        f("startingLeafZPosition", leaves.startingLeafZPosition);
    f("verticalAdjacencyLeafOffset", leaves.verticalAdjacencyLeafOffset),
        f("fallAnimationDelay", fallAnimationDelay);
    f("minMaxRandomLeafRotation", leaves.minMaxRandomLeafRotation);
  }
  void OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) override;
  void OnGameBoardLeaving(GameBoard&, VisualBoard&) override;
  void frame() override {
    if (falling_) falling_->Update();
  }
  VisualHoneyLeafCreator::Settings leaves;
  float fallAnimationDelay = 0.07f;  // between a honey and the one below it

 private:
  std::unique_ptr<VisualHoneyFallingAnimator> falling_;
  std::unique_ptr<VisualHoneyAdjacencyAnimator> adjacency_;
  std::unique_ptr<VisualHoneyLeafCreator> leafCreator_;
};

}  // namespace DunmereGameBoard
