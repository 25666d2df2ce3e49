#include "board/blockers/Spreader.h"

namespace DunmereGameBoard {

TYPE(SpreaderSystemSetup)
TYPE(SpreadPayload)

}  // namespace DunmereGameBoard
