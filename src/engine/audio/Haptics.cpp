#include "engine/audio/Haptics.h"

#include "engine/core/App.h"

namespace engine::haptics {
namespace {

std::vector<Type> calls;

void resetHaptics() {
  calls.clear();
}
LOAD_HOOK(Reset, 10, resetHaptics)

}  // namespace

bool supported() {
  return false;
}  // no desktop machine vibrates
void start(Type type) {
  if (calls.size() >= 400) calls.erase(calls.begin(), calls.begin() + 200);
  calls.push_back(type);
}
const std::vector<Type>& started() {
  return calls;
}

}  // namespace engine::haptics
