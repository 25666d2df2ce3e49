#pragma once

#include "board/kernel/Piece.h"
#include "foundation/random/IRandom.h"

namespace DunmereGameBoard {

using QuellarModules::Random::IRandom;

// A state through which a piece is given its colour.
class IStateWithAssignableColour {
 public:
  virtual MatchColors GetColors() const = 0;
  virtual void SetColors(MatchColors colors) = 0;

 protected:
  ~IStateWithAssignableColour() = default;
};

class ColorableState final : public State<ColorableState>, public IStateWithAssignableColour {
 public:
  ColorableState() = default;
  explicit ColorableState(MatchColors c) : colors(c) {}
  MatchColors GetColors() const override { return colors; }
  void SetColors(MatchColors value) override {
    if (value == colors) return;
    colors = value;
    ColorChanged();
  }
  static MatchColors TryGetColour(const Piece* piece) {
    auto* state = piece ? piece->States.GetState<ColorableState>() : nullptr;
    return state ? state->colors : MatchColors::None;
  }
  bool SameValues(const ColorableState& o) const { return colors == o.colors; }
  void fields(engine::Fields& f) override;

  MatchColors colors = MatchColors::None;
  engine::Event<> ColorChanged;
};

class Colorable final : public PieceComponentWith<ColorableState> {
 public:
  void fields(engine::Fields& f) override;
  bool canTakeRandomColour = true;
  bool isRandomColorAffectedBySpawners = false;  // draws from the colours of the spawner above it
};

// Marks power pieces.
class Power final : public PieceComponent {};
// Kelp: nothing in its cell matches or moves.
class MatchBlocker final : public PieceComponent {};
// Takes the colour of whatever it is swapped with.
class TakeOthersColourOnSwap final : public PieceComponent {};

namespace MatchColorsUtility {
const std::vector<MatchColors>& AllColors();
MatchColors RandomColor(IRandom& random);
MatchColors RandomColor(const std::vector<MatchColors>& availableColors, IRandom& random);
}  // namespace MatchColorsUtility

namespace ShuffleUtility {
// Every position draws over the whole list: replays depend on this sequence of draws.
template <class T>
void Shuffle(std::vector<T>& list, IRandom& random) {
  auto count = static_cast<std::int32_t>(list.size());
  for (std::int32_t i = 0; i < count; ++i) {
    std::int32_t j = random.Range(0, count);
    std::swap(list[static_cast<std::size_t>(i)], list[static_cast<std::size_t>(j)]);
  }
}
}  // namespace ShuffleUtility

}  // namespace DunmereGameBoard
