#pragma once

namespace engine::input {

// True in the frame in which a touch lies on the screen, the primary button went down or space did.
bool anyPressOrSpace();

}  // namespace engine::input
