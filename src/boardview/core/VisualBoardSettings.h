#pragma once

#include "boardview/core/VisualPiece.h"

namespace DunmereGameBoard {

class VisualBoardSettings {
 public:
  void fields(engine::Fields& f);
  std::string folderAssetPath;
  std::vector<Asset<VisualPiece>> visualPieces;
};

class VisualSwapSettings final : public Component {
 public:
  void fields(engine::Fields& f) override;
  Curve swapMovement;  // seconds to the share of the way
};

}  // namespace DunmereGameBoard
