/*
 * Binds the battle data to its JSON name and keeps the numbers of a battle within bounds.
 */
#include "board/battles/BattleData.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/core/Environment.h"

namespace DunmereGameBoard {

TYPE(BattleData, JsonId{"Battle"})

std::int32_t WithinReason(std::int32_t number, std::string_view what) {
  constexpr std::int32_t most = 1000;
  // 5000 becomes 1000 and -5000 becomes -1000, while 1000 itself passes without a warning.
  const std::int32_t trimmed = std::clamp(number, -most, most);
  if (trimmed != number)
    engine::logWarning(fmt::format("The {} of a battle is {}: it counts as {}", what, number, trimmed));
  return trimmed;
}

}  // namespace DunmereGameBoard
