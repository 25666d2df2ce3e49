#pragma once

namespace engine::input {

// The primary pointer: left button or first touch.
bool primaryHeld();
// True in the frame in which a touch lies on the screen, the primary button went down or space did.
bool anyPressOrSpace();

}  // namespace engine::input
