#pragma once
// What nearly every file includes: the compiler reads it once for all of them. It only saves time; every file
// still includes what it names.

#include <algorithm>
#include <any>
#include <array>
#include <atomic>
#include <charconv>
#include <chrono>
#include <cmath>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <functional>
#include <limits>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <source_location>
#include <string>
#include <string_view>
#include <typeindex>
#include <typeinfo>
#include <unordered_map>
#include <utility>
#include <variant>
#include <vector>

#include <fmt/format.h>

#include "engine/core/Errors.h"
#include "engine/types/Types.h"
#include "foundation/fibers/Fiber.h"
