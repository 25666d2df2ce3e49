/*
 * Declares the colour groups that a level can define, the rules that turn a group into an ordered
 * list of colours, and the classes that hand those colours out. The system owns a pool and an
 * assigner: the pool collects what the spawners make, and the assigner tries colours on a piece
 * and checks for formations. Both need their Initialize() before use, which the system's Start()
 * calls.
 */
#pragma once

#include "board/rules/Formations.h"
#include "board/rules/ISpawnerSystem.h"

namespace DunmereGameBoard {

// --- colour groups of a level ---------------------------------------------------------------------------

enum class ColorGroupType : std::int32_t { Random = 0, SameRandomColor = 1 };
ENUM(ColorGroupType, Random, SameRandomColor)

struct ColorGroupEntry {
  std::string PieceId;
  std::vector<std::shared_ptr<RuntimeState>> PieceStates;
  std::int32_t Weight = 1;
  // The rules take their colours from the ColorableState among the PieceStates.
  void fields(engine::Fields& f) { f("pid", PieceId), f("sd", PieceStates), f("wt", Weight); }
};
struct ColorGroup {
  std::vector<ColorGroupEntry> Entries;
  // The type is written with its namespace because the member has the same name and would hide it
  // inside the struct.
  DunmereGameBoard::ColorGroupType ColorGroupType = DunmereGameBoard::ColorGroupType::Random;
  void fields(engine::Fields& f) { f("e", Entries), f("t", ColorGroupType); }
};
struct ColorGroupCollection {
  // The position in this list is the group's ID, so reordering it changes which group a
  // ColorGroupState refers to.
  std::vector<ColorGroup> All;
  void fields(engine::Fields& f) { f("c", All); }
};
// From which colours the pieces that a level leaves uncoloured draw theirs. The first group is the default.
struct ColorGroupConfiguration final : LevelFeatureData {
  DunmereGameBoard::ColorGroupCollection ColorGroupCollection;
  void fields(engine::Fields& f) override { f("g", ColorGroupCollection); }
};
class ColorGroupState final : public State<ColorGroupState> {
 public:
  bool SameValues(const ColorGroupState& o) const { return GroupID == o.GroupID; }
  void fields(engine::Fields& f) override { f("group", GroupID); }
  // An index into ColorGroupCollection::All. 0 means the same as having no ColorGroupState.
  std::int32_t GroupID = 0;
};

class IColorGroupRule {
 public:
  virtual ~IColorGroupRule() = default;
  // Colours in the order in which they are to be tried. The list may be empty, and may differ from
  // one call to the next.
  virtual std::vector<MatchColors> GetOrderedPool() = 0;
};
class ColorGroupRuleFactory {
 public:
  ColorGroupRuleFactory(GameBoardBase& board, IRandom& random) : board_(board), random_(random) {}
  IColorGroupRule* CreateRuleForColorGroup(const ColorGroup& group) const;

 private:
  GameBoardBase& board_;
  IRandom& random_;
};

// --- pools ----------------------------------------------------------------------------------------------

// The colours that the level's spawners make.
class RandomMatchColorsPool {
 public:
  explicit RandomMatchColorsPool(ISpawnerSystem& spawner) : spawner_(spawner) {}
  void Initialize();
  // As Initialize() left it: empty before that, and not widened by Validate() when it holds fewer
  // than two colours.
  std::vector<MatchColors> GetPool() const { return pool_; }
  std::vector<MatchColors> GetPool(
      const Piece* piece) const;  // of the spawner above it, where its type says so

 private:
  // Changes the list passed in, not pool_.
  void Validate(std::vector<MatchColors>& pool) const;
  ISpawnerSystem& spawner_;
  std::vector<MatchColors> pool_;
};

// Gives single pieces a colour with which they match nothing, where that can be.
class RandomColorAssigner {
 public:
  RandomColorAssigner(GameBoard& gameBoard, IRandom& random, const RandomMatchColorsPool& pool)
      : gameBoard_(gameBoard),
        random_(random),
        settings_(SettingsOf<FormationSettings>(gameBoard)),
        pool_(pool) {}
  // Until this has run neighbours_ is null, and the formation check dereferences it.
  void Initialize() { neighbours_ = gameBoard_.Make<NeighborCache>(gameBoard_, AllCells); }

  bool TryAssignRandomColor(Piece* piece);
  bool TryAssignColorFromPool(Piece* piece, std::vector<MatchColors> pool);
  bool TryAssignColorFromOrderedPool(Piece* piece, const std::vector<MatchColors>& orderedPool);
  static bool CanPieceTakeRandomColor(const Piece* piece);

 private:
  bool MakesFormation(const Piece* piece) const;
  GameBoard& gameBoard_;
  IRandom& random_;
  const FormationSettings& settings_;
  const RandomMatchColorsPool& pool_;
  NeighborCache* neighbours_ = nullptr;
};

// Colours every piece that the level leaves uncoloured, once, as the board starts.
class RandomMatchColorsAssignmentSystem final : public ISystem, public ILevelDataLoadingSystem {
 public:
  RandomMatchColorsAssignmentSystem(GameBoard& gameBoard, ISpawnerSystem& spawner,
                                    const ColorGroupRuleFactory& rules);
  void LoadLevelData(const LevelData& levelData) override;
  void Start() override;
  RandomColorAssigner& ColorAssigner() { return assigner_; }
  MatchColors GetRandomColorFromColorPool() { return GetRandomColorFromColorPool(random_); }
  // Drawing from a generator of the caller's leaves the sequence of the system's own one
  // undisturbed; the overload above advances it.
  MatchColors GetRandomColorFromColorPool(IRandom& random) const {
    return MatchColorsUtility::RandomColor(pool_.GetPool(), random);
  }

 private:
  void BreakFormation(Piece* piece, const std::function<bool(const Piece*)>& canBeChanged);
  std::size_t GroupOf(const Piece* piece) const;

  GameBoard& gameBoard_;
  const ColorGroupRuleFactory& rules_;
  // Members are initialised in the order they are declared, and assigner_ is built from random_
  // and pool_, so it has to stay below both.
  IRandom& random_;
  RandomMatchColorsPool pool_;
  RandomColorAssigner assigner_;
  // Null until LoadLevelData(), and after it too if the level has no such data; Start() then
  // throws.
  const ColorGroupConfiguration* configuration_ = nullptr;
};

}  // namespace DunmereGameBoard
