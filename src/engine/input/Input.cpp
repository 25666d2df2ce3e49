#include "engine/input/Input.h"

namespace engine::input {

bool anyPressOrSpace() { return false; }

}  // namespace engine::input
