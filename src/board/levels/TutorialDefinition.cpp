/*
 * Registers the tutorial step and lesson types under explicit JSON ids.
 */
#include "board/levels/TutorialDefinition.h"

namespace DunmereGameBoard {

TYPE(TutorialStepData, JsonId{"TutorialStepData"})
TYPE(TutorialDefinition, JsonId{"TutorialDefinition"})

}  // namespace DunmereGameBoard
