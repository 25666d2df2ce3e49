#include "engine/input/Input.h"

namespace engine::input {

bool primaryHeld() { return false; }
bool anyPressOrSpace() { return false; }

}  // namespace engine::input
