/*
 * Removes from a level, in place, the entries that can't be played on its board: pieces, colour
 * group entries, goals, spawner entries and tutorial steps among them. The constructor collects
 * the known piece ids and the cells that exist; Run then passes the parts of the level through
 * checks that say what has to go and log why. Cells taken by kept pieces pile up during the run,
 * so one object serves one run.
 */
#include "board/levels/LevelMending.h"

#include <fmt/format.h>

#include <algorithm>
#include <map>
#include <set>
#include <tuple>

#include "board/kernel/MultiCell.h"
#include "board/rules/ColorAssignment.h"
#include "board/rules/Goals.h"
#include "board/rules/ISpawnerSystem.h"
#include "board/tutorials/TutorialSteps.h"
#include "engine/core/Environment.h"

namespace DunmereGameBoard {
namespace {

class Mending {
 public:
  // The map's keys and pointers refer into the definitions, which have to outlive this object.
  // Cells outside the board's size don't count: at width 9, X runs from 0 to 8.
  Mending(LevelData& level, const IPieceDefinitionDatabase& pieces) : level_(level) {
    for (const auto& definition : pieces.IterateDefinitions()) known_[definition->id] = definition.get();
    const BoardData& board = level.Board;
    for (const CellData& cell : board.Cells)
      if (cell.X >= 0 && cell.Y >= 0 && cell.X < board.Width && cell.Y < board.Height)
        cells_.emplace(cell.X, cell.Y);
  }
  void Run() {
    for (const auto& [id, record] : level_.LevelSubDatas)
      if (record && JsonTypeId(typeid(*record)) != id)
        Tell(fmt::format("sd.{}: a record \"{}\" is found only under its own name", id,
                         JsonTypeId(typeid(*record))));
    // The order matters. HasRoom() looks the id up with at(), which throws for an unknown one, and
    // it claims cells, so a piece refused for its colour must not get that far. Of two pieces that
    // overlap on one layer, the earlier in the list stays.
    std::erase_if(level_.Board.Pieces, [&](const PieceData& p) {
      return !Known(p.Id, "bd.pcs") || !HasColour(p.States, "bd.pcs") || !HasRoom(p);
    });
    if (auto* colours = Find<ColorGroupConfiguration>())
      for (ColorGroup& group : colours->ColorGroupCollection.All)
        std::erase_if(group.Entries, [&](const ColorGroupEntry& e) {
          return !HasColour(e.PieceStates, "sd.CGroupC.g.c.e");
        });
    if (auto* goals = Find<LevelGoals>())
      std::erase_if(goals->Goals,
                    [&](const LevelGoal& g) { return !Known(g.PieceId, "sd.Goals.gl") || !HasColour(g); });
    if (auto* spawning = Find<SpawningConfiguration>()) MendSpawning(*spawning);
    if (auto* lesson = Find<TutorialDefinition>()) MendLesson(*lesson);
  }

 private:
  // Null when the level has no such record. The const is taken off because records are mended in
  // place.
  template <class T>
  T* Find() {
    return const_cast<T*>(level_.GetData<T>());
  }
  void Tell(const std::string& what) {  // of very many the first will do
    if (++lines_ <= 10) engine::logError(fmt::format("{}: {}", SourceOf(level_), what));
  }
  // An unknown id is told once, at the first place it turns up, but refused everywhere.
  bool Known(const std::string& id, std::string_view place) {
    if (known_.contains(id)) return true;
    if (told_.insert(id).second) Tell(fmt::format("{}: there is no piece \"{}\"", place, id));
    return false;
  }

  // Numbers from 0 to 31 pass, -1 and 32 don't. A goal may thus name a mix such as 3, which is
  // refused for a piece.
  bool HasColour(const LevelGoal& goal) {
    const auto colours = static_cast<std::int32_t>(goal.Colors);
    if (colours >= 0 && colours < 32) return true;
    Tell(fmt::format("sd.Goals.gl: there is no colour {}", colours));
    return false;
  }

  // Nobody could see a piece of two colours at once, such as 3.
  bool HasColour(const std::vector<std::shared_ptr<RuntimeState>>& states, const std::string& place) {
    const auto& all = MatchColorsUtility::AllColors();
    for (const auto& state : states) {
      auto* coloured = dynamic_cast<const IStateWithAssignableColour*>(state.get());
      // States without a colour, and null ones, are passed over; a single bad colour refuses the
      // whole entry.
      if (!coloured || std::ranges::find(all, coloured->GetColors()) != all.end()) continue;
      Tell(fmt::format("{}: there is no colour {}", place, static_cast<std::int32_t>(coloured->GetColors())));
      return false;
    }
    return true;
  }

  // Nobody could see or clear a piece that finds no place.
  bool HasRoom(const PieceData& piece) {
    const PieceDefinition& definition = *known_.at(piece.Id);
    // One cell unless a layout says otherwise. A dynamic layout has the last word: its state picks
    // the size, the first one if there is no state.
    std::vector<Coord> block{Coord::Zero};
    if (auto* layout = definition.FindComponentImplementing<ICellLayout>()) block = layout->IterateCoords();
    if (auto* layout = definition.GetComponent<DynamicMultiCellLayout>()) {
      auto* chosen = FindState<DynamicMultiCellState>(piece.States);
      auto index = static_cast<std::size_t>(chosen ? chosen->SizeDataIndex : 0);
      const auto& sizes = layout->multiCellSizeDatas;
      // An index beyond the sizes leaves the block empty, which refuses the piece; a negative one
      // becomes huge in the cast and ends the same way. A size of 2 by 3 asks for the square from
      // 0,0 to 1,2.
      block.clear();
      if (index < sizes.size())
        block = CoordTransformation::GetSquare({0, 0}, {sizes[index].width - 1, sizes[index].height - 1});
    }
    const std::int32_t layer = definition.boardLayer;
    auto isFree = [&](Coord offset) {
      const Coord at = piece.Pos() + offset;
      return cells_.contains({at.x, at.y}) && !taken_.contains({layer, at.x, at.y});
    };
    const bool room =
        cells_.contains({piece.X, piece.Y}) && !block.empty() && std::ranges::all_of(block, isFree);
    // Cells are claimed only once the whole block fits, so a refused piece blocks no other. Pieces
    // on different layers can share a cell.
    if (room)
      for (Coord offset : block) taken_.emplace(layer, piece.X + offset.x, piece.Y + offset.y);
    else
      Tell(fmt::format("bd.pcs: there is no room for \"{}\" at {}", piece.Id, piece.Pos().ToString()));
    return room;
  }

  void MendSpawning(SpawningConfiguration& spawning) {
    std::erase_if(spawning.PreDeterminedPieces,
                  [&](const PieceData& p) { return !Known(p.Id, "sd.SpawnC.pdsp"); });
    // Spawners stay in the list even when emptied, so the index in a message matches the level's
    // own.
    for (std::size_t i = 0; i < spawning.SpawnerCollection.All.size(); ++i) {
      Spawner& spawner = spawning.SpawnerCollection.All[i];
      const std::string place = fmt::format("sd.SpawnC.s.s[{}]", i);
      std::erase_if(spawner.Entries, [&](const SpawnerEntry& e) {
        return !Known(e.PieceId, place + ".se") || !HasColour(e.PieceStates, place + ".se");
      });
      std::erase_if(spawner.SpawnCoords, [&](Coord at) {
        if (cells_.contains({at.x, at.y})) return false;
        Tell(fmt::format("{}.c: there is no cell at {}: nothing falls in there", place, at.ToString()));
        return true;
      });
      if (spawner.Entries.empty()) Tell(place + ".se: there is nothing to spawn");
      // It follows every spawner that has come to its end.
      if (i == 0 && spawner.SpawnerType == SpawnerType::Once)
        Tell(place + ".st: the first spawner can't be one that spawns once");
    }
  }

  // A step can't ask for a move beside the board; what it lights there is left out.
  void MendLesson(TutorialDefinition& lesson) {
    std::erase_if(lesson.Steps, [&](const auto& any) {
      auto* step = dynamic_cast<TutorialStepWithOverlay*>(any.get());
      auto outside = [&](Coord at) { return !cells_.contains({at.x, at.y}); };
      // Null steps go, steps of other kinds stay.
      if (!step) return !any;
      const bool impossible = std::ranges::any_of(step->InputMask, outside);
      // The erase stands left of the || because it must run even when the step is impossible. A
      // missing cell in InputMask costs the step, one in FocusedCells only itself.
      if (std::erase_if(step->FocusedCells, outside) > 0 || impossible)
        Tell("sd.TutorialDefinition.steps: a step names cells beside the board");
      return impossible;
    });
  }

  LevelData& level_;
  std::map<std::string_view, const PieceDefinition*> known_;
  std::set<std::string> told_;
  int lines_ = 0;
  std::set<std::pair<int, int>> cells_;
  std::set<std::tuple<int, int, int>> taken_;  // layer, column, row
};

}  // namespace

void MendLevel(LevelData& level, const IPieceDefinitionDatabase& pieces) {
  Mending(level, pieces).Run();
}

}  // namespace DunmereGameBoard
