/*
 * Lists the members of both settings types for the engine under fixed names and registers the
 * types.
 */
#include "boardview/core/VisualBoardSettings.h"

namespace DunmereGameBoard {

void VisualBoardSettings::fields(engine::Fields& f) {
  f("folderAssetPath", folderAssetPath), f("visualPieces", visualPieces);
}
void VisualSwapSettings::fields(engine::Fields& f) {
  f("swapMovement", swapMovement);
}

TYPE(VisualBoardSettings)
TYPE(VisualSwapSettings)

}  // namespace DunmereGameBoard
