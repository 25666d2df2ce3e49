/*
 * Builds the pause part of the board: one controller on the given factory, which the level knows
 * just as the retriever.
 */
#include "play/flow/PauseLevel.h"

#include "foundation/composition/Producer.h"

namespace DunmereGameBoard::PlayLevel {

TYPE(PauseMenuButton, engine::attributes::method("InvokeClick", &PauseMenuButton::InvokeClick))
BUILDER(PauseLevelSystem)

PauseLevelSystem PauseLevelSystem::Build(IPauseFlowFactory* pauseFlowFactory) {
  return {std::make_unique<PauseMenuController>(*pauseFlowFactory)};
}

}  // namespace DunmereGameBoard::PlayLevel
