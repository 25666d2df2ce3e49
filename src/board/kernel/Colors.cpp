/*
 * Registers the colour types and draws random colours, from the full set or from a given list.
 */
#include "board/kernel/Colors.h"

#include "engine/types/Types.h"

namespace DunmereGameBoard {

void ColorableState::fields(engine::Fields& f) {
  f("hp", colors);
}
void Colorable::fields(engine::Fields& f) {
  f("canTakeRandomColour", canTakeRandomColour),
      f("isRandomColorAffectedBySpawners", isRandomColorAffectedBySpawners);
}

TYPE(ColorableState, JsonId{"ColorableState"})
TYPE(Colorable)
TYPE(Power)
TYPE(MatchBlocker)
TYPE(TakeOthersColourOnSwap)

namespace MatchColorsUtility {

using enum MatchColors;

const std::vector<MatchColors>& AllColors() {
  // Includes None, which RandomColor without a list never draws.
  static const std::vector<MatchColors> all{None, Red, Green, Blue, Yellow, Pink};
  return all;
}

MatchColors RandomColor(IRandom& random) {
  // The order decides which colour a draw gives, so changing it changes replays: 1 gives Green, 5
  // gives Red.
  static constexpr MatchColors drawn[] = {Green, Blue, Yellow, Pink, Red};
  return drawn[random.Range(1, 6) - 1];
}

MatchColors RandomColor(const std::vector<MatchColors>& availableColors, IRandom& random) {
  // An empty list means no restriction, not no colour.
  if (availableColors.empty()) return RandomColor(random);
  return availableColors[static_cast<std::size_t>(
      random.Range(0, static_cast<std::int32_t>(availableColors.size())))];
}

}  // namespace MatchColorsUtility
}  // namespace DunmereGameBoard
