/*
 * Describes how piece definitions are read and finds them by id. Once the list is loaded, unusable
 * entries are dropped, so later look-ups meet only definitions with a unique id and a valid layer.
 */
#include "board/kernel/PieceDefinition.h"

#include <fmt/format.h>

#include <set>

#include "engine/core/Environment.h"
#include "engine/types/Types.h"

namespace BoardEngine {

void PieceDefinition::fields(engine::Fields& f) {
  f("id", id), f("name", name), f("boardLayer", boardLayer), f("hitFlags", hitFlags);
  f("multipleHitsPerScope", multipleHitsPerScope), f("readableName", readableName),
      f("components", components);
}
void PieceDefinitions::fields(engine::Fields& f) {
  f("definitions", definitions), f("folderAssetPath", folderAssetPath);
}

TYPE(PieceDefinition)
TYPE(PieceDefinitions)

bool PieceDefinition::OwnsState(const RuntimeState& state) const {
  // A component without a state answers -1, which no unsigned stateClass equals.
  for (const auto& c : components)
    if (c->RuntimeDataType() == state.stateClass) return true;
  return false;
}

const PieceDefinition* PieceDefinitions::TryGet(std::string_view id) const {
  for (const auto& d : definitions)
    if (d->id == id) return d.get();
  return nullptr;
}

const PieceDefinition* PieceDefinitions::Get(std::string_view id) const {
  const PieceDefinition* found = TryGet(id);
  if (!found) engine::logError(fmt::format("Could not find definition for {}", id));
  return found;
}

// What can't work on a board is told as the game loads, not in the middle of a level.
void PieceDefinitions::loaded(const std::string& file) {
  std::set<std::string_view> ids;
  std::erase_if(definitions, [&](const auto& d) {
    // The id is claimed last, so a rejected entry does not reserve it: of two entries "a" with
    // layers 7 and 2, the second stays. With two valid ones the first stays.
    bool fits = d && !d->id.empty() && d->boardLayer >= 0 && d->boardLayer < 5 && ids.insert(d->id).second;
    if (!fits)
      engine::logError(
          fmt::format("{}: the piece definition \"{}\" has no id of its own, or no layer of the board", file,
                      d ? d->id : ""));
    return !fits;
  });
  // Piece's constructor and the component look-ups use each entry without a null check.
  for (const auto& d : definitions) std::erase(d->components, nullptr);
}

}  // namespace BoardEngine
