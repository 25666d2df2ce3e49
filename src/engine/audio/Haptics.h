#pragma once

#include <cstdint>
#include <vector>

#include "engine/types/Types.h"

// Small vibrations of the device in answer to the finger.
namespace engine::haptics {

enum class Type : std::int32_t { Light = 0, Medium = 1, Heavy = 2, Error = 3, Warning = 4, Success = 5 };
ENUM(Type, Light, Medium, Heavy, Error, Warning, Success)

bool supported();
void start(Type type);
// All that was asked for since the start, for tests.
const std::vector<Type>& started();

}  // namespace engine::haptics
