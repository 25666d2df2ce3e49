#pragma once

#include "board/kernel/GameBoard.h"
#include "board/rules/Clusters.h"

namespace DunmereGameBoard {

// A shape of cells that a cluster is cleared for, and the power piece it makes.
struct MergeFormation {
  MergeFormation() = default;
  MergeFormation(std::string description, std::string rewardedPieceId, std::vector<Coord> offsets,
                 std::vector<CoordAngle> angles, bool secondary);

  std::string description, rewardedPieceId;  // empty: a plain clear
  std::vector<Coord> coords;                 // offsets from the anchor, which is not listed
  bool canBeRemovedAsSecondaryFormation = false;
  bool holdsSmallerOne = false;               // where it fits, another formation does too
  std::vector<std::vector<Coord>> rotations;  // the offsets in each direction in which the shape counts
};

class FormationSettings final : public BoardSettings {
 public:
  FormationSettings();
  void fields(engine::Fields& f) override {
    f("mergeDuration", mergeDuration), f("simpleMatchDuration", simpleMatchDuration),
        f("gravityBlockTime", gravityBlockTime);
  }
  float mergeDuration = 0.24f, simpleMatchDuration = 0.16f;
  float gravityBlockTime = 0.1f;           // how long a cleared cell keeps pieces from falling in
  std::vector<MergeFormation> formations;  // best first; the same on every board
};

namespace FormationChecking {

enum class SwapType { Invalid = 0, Normal = 1, Combo = 2 };
enum class MoveType { None, Tap, Swap, Combo };

// Which move a gesture makes on the board as it stands: a tap that a piece takes, a swap that makes a match
// or moves a power piece, or a combination of two.
MoveType DetectMove(const SwapInputInfo& gesture, GameBoard& board, const NeighborCache& neighbours);

// The best formation in a cluster and the cells it clears; null when there is none.
const MergeFormation* FindBestFormationInCluster(const std::vector<Coord>& cluster,
                                                 const std::vector<MergeFormation>& formations,
                                                 std::vector<Coord>& selectedCoords);
bool ClusterContainsFormation(const std::vector<Coord>& cluster,
                              const std::vector<MergeFormation>& formations);
// The offsets of the first that fits, in place; empty when none does.
std::vector<Coord> TryFindAnyFormationInCluster(const std::vector<Coord>& cluster,
                                                const std::vector<MergeFormation>& formations,
                                                std::size_t maxSize);

SwapType DetectSwapType(const Cell* a, const Cell* b);  // may they change places?
bool IsSwappable(const Piece* piece);
bool WillSwapMakeMatch(Coord a, Coord b, Cells& cells, const std::vector<MergeFormation>& formations,
                       const NeighborCache& neighbours);
void SwapPieces(Cell* a, Cell* b);
// How many cells the piece moved from a to b would clear at once; busy pieces don't match yet.
std::int32_t FindFormationValueOfSwap(Coord a, Coord b, Cells& cells,
                                      const std::vector<MergeFormation>& formations,
                                      const NeighborCache& neighbours, std::vector<Coord>& selectedCoords);
bool IsPiecePartOfFormation(const Piece* piece, const std::vector<MergeFormation>& formations,
                            const NeighborCache& neighbours);

}  // namespace FormationChecking
}  // namespace DunmereGameBoard
