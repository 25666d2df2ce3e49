/*
 * Plays levels to their end without drawing them and reports how that went, including what was
 * wrong on the board. level() takes the stages of a document in turn through playStage, which
 * ticks the board, picks from validMoves when it is at rest, and stops at the first fault. The
 * move counter, the random numbers and the Result are shared by the stages. Each tick is mixed
 * into a fingerprint, by which two runs can be compared. The functions at the end find level
 * documents in the bundle by name or number.
 */
#include "support/LevelPlay.h"

#include <fmt/format.h>

#include <algorithm>
#include <bit>
#include <random>
#include <set>

#include "board/areas/LevelRegions.h"
#include "board/areas/ScrollingBoard.h"
#include "board/areas/UnlockableAreas.h"
#include "board/battles/PvpEnemySystem.h"
#include "board/battles/PvpSides.h"
#include "board/blockers/Collectors.h"
#include "board/blockers/Spreader.h"
#include "board/kernel/Health.h"
#include "board/levels/LevelDatabase.h"
#include "board/levels/LevelRecording.h"
#include "board/powers/BoosterSystem.h"
#include "board/rules/Formations.h"
#include "board/rules/Goals.h"
#include "board/rules/GravitySystem.h"
#include "board/rules/HintSystem.h"
#include "engine/core/App.h"
#include "engine/core/Environment.h"
#include "play/stages/LevelStage.h"
#include "support/StageBoards.h"
#include "support/TextBoard.h"

using namespace DunmereGameBoard;

namespace play {

namespace {

bool TakesHitsBeside(const Cell* cell) {
  const Piece* top = cell->GetTopPiece();
  return top && Accepts(top->Definition().hitFlags, HitType::Neighbor);
}

// Blockers of the goals that a match wears off, stands beside or lets down, and cells that it covers with
// moss.
int blockersServed(const GameBoard& board, const std::vector<Coord>& cleared) {
  auto& goals = *board.GetSystem<IGoalsTracker>();
  auto& moss = *board.GetSystem<SpreaderSystem>();
  auto isWanted = [&](const Cell* cell) {
    bool wanted = false;
    // Matchable pieces are left out here, because validMoves already gives a formation of wanted
    // pieces a higher value.
    cell->IteratePieces([&](Piece* p) { wanted |= !p->GetComponent<Matchable>() && goals.HasActiveGoal(p); });
    return wanted;
  };
  // A set, so that a blocker beside two of the cleared cells counts once.
  std::set<const Cell*> served;
  int bare = 0;
  for (Coord at : cleared) {
    const Cell* cell = board.Cells.GetAll(at);
    bare += !moss.HasSpreadInACell(cell);
    if (isWanted(cell)) served.insert(cell);
    board.Cells.GetNeighbors(at, OnlyEnabledCells, [&](Cell* beside) {
      if (TakesHitsBeside(beside) && isWanted(beside)) served.insert(beside);
    });
    // Goes up the column as far as enabled cells reach, since clearing a cell below lets a
    // collectible come down from any height.
    for (Cell* above = cell->GetNeighbor(Coord::Up, OnlyEnabledCells); above;
         above = above->GetNeighbor(Coord::Up, OnlyEnabledCells))
      if (above->HasComponentInAnyLayerImplementing<IDropCollectible>() && isWanted(above))
        served.insert(above);
  }
  // Moss spreads only from a cleared cell that already has it. Of three cells with one mossy, bare
  // is 2 and both count; with all three bare, 3 < 3 fails and nothing is added.
  bool spreads = bare < static_cast<int>(cleared.size()) &&
                 goals.FindGoalData(moss.SpreadingPieceDefinition()->id, MatchColors::None);
  return static_cast<int>(served.size()) + (spreads ? bare : 0);
}

}  // namespace

std::vector<Move> validMoves(GameBoard& board) {
  using namespace FormationChecking;
  const auto& formations = SettingsOf<FormationSettings>(board).formations;
  auto& goals = *board.GetSystem<IGoalsTracker>();
  auto& areas = *board.GetSystem<UnlockableAreasSystem>();
  auto isWanted = [&](const Piece* piece) {
    return piece && (goals.HasActiveGoal(piece) || areas.IsGoalPiece(piece));
  };
  NeighborCache neighbours(board, OnlyEnabledCells);
  std::vector<Move> moves;
  board.Cells.Iterate(OnlyEnabledCells, [&](Cell* cell) {
    // Looking only right and up meets each pair of neighbours once.
    for (Coord side : {Coord::Right, Coord::Up}) {
      Cell *from = cell, *other = cell->GetNeighbor(side, OnlyEnabledCells);
      if (!from->GetPiece() && other) std::swap(from, other);  // into an empty cell
      if (!other) continue;
      const MoveType move = DetectMove({from->coord, other->coord}, board, neighbours);
      if (move == MoveType::None) continue;
      // A combo has a flat value of 20 and a tap one of 8; other swaps are valued by what they
      // clear.
      int value = move == MoveType::Combo ? 20 : 0;
      if (!value) {
        // Either piece may complete a formation where it arrives, so both directions add up. A
        // count of 3 with a wanted piece and one blocker served gives 3 * 3 + 4 = 13, between a
        // tap and a combo.
        for (auto [a, b] : {std::pair(from, other), std::pair(other, from)}) {
          std::vector<Coord> cleared;
          int count =
              FindFormationValueOfSwap(a->coord, b->coord, board.Cells, formations, neighbours, cleared);
          if (count > 0)
            value += count * (isWanted(a->GetPiece()) ? 3 : 1) + 4 * blockersServed(board, cleared);
        }
      }
      moves.push_back({{from->coord, other->coord}, value});
    }
    // A move from a cell to itself stands for a tap.
    if (DetectMove({cell->coord, cell->coord}, board, neighbours) == MoveType::Tap)
      moves.push_back({{cell->coord, cell->coord}, 8});
  });
  return moves;
}

namespace {

void mix(std::uint64_t& hash, std::uint64_t value) {
  // The multiplication wraps around, as unsigned numbers do. The result depends on the order of
  // the values, so callers have to mix them in a fixed order.
  hash = (hash ^ value) * 1099511628211u;
}

// Where every piece is, and how far on its way.
void mixBoard(std::uint64_t& hash, const GameBoard& board) {
  for (const Piece* piece : board.Pieces.PiecesList()) {
    const Cell* cell = piece->GetCell();
    auto* movement = piece->Busyness.Get<IMovementBusyState>();
    // The cell (3,2) becomes 203, which stays distinct as long as a row has fewer than 100 cells.
    // A piece without a cell gives 99.
    mix(hash, cell ? static_cast<std::uint64_t>(cell->coord.x + 100 * cell->coord.y) : 99);
    mix(hash, static_cast<unsigned char>(piece->Definition().id[0]));
    mix(hash, static_cast<std::uint64_t>(ColorableState::TryGetColour(piece)));
    // Takes the exact bits of the float, so that even the smallest difference in a movement
    // changes the fingerprint.
    mix(hash, std::bit_cast<std::uint32_t>(movement ? movement->PositionNormalized() : 0.0f));
  }
}

// Every shot on its way, and how the targets fare.
void mixBattle(std::uint64_t& hash, const BattleTargetSystem& battle) {
  for (const Piece* bullet : battle.BulletSimulation().Bullets()) {
    const engine::Vec2 at = bullet->States.GetState<BulletState>()->Position;
    mix(hash, std::bit_cast<std::uint32_t>(at.x));
    mix(hash, std::bit_cast<std::uint32_t>(at.y));
  }
  for (const Piece* target : battle.BattleTargetPieces()) {
    mix(hash, static_cast<std::uint64_t>(target->States.GetState<BattleTargetState>()->X));
    mix(hash,
        static_cast<std::uint64_t>(target->States.GetStateImplementing<IHealthState>()->GetHitPoints()));
  }
}

// Counts for itself what leaves the board and compares it with the goals, where their pieces count once each.
class GoalCheck {
 public:
  // On a level with regions or unlockable areas this returns before it listens to anything, and
  // Check then has no goals to compare. The listeners hold this object's address, so it must stay
  // where it was made while the board can raise events.
  explicit GoalCheck(GameBoard& board) {
    if (board.GetSystem<LevelRegionSystem>()->NumRegions() > 0 ||
        !board.GetSystem<UnlockableAreasSystem>()->IterateAreas().empty())
      return;
    for (IGoalData* goal : board.GetSystem<IGoalsTracker>()->CollectGoals()) {
      if (!CountsOnce(*board.PieceDefinitionDatabase.Get(goal->PieceId()))) continue;
      goals_.push_back(goal);
      left_.push_back(goal->GoalAmountLeft());
      // The index is taken after the push, so it is that of this goal. An added piece raises what
      // is left, just as a collected one lowers it.
      goal->PieceAdded.add([this, i = left_.size() - 1](Piece*) { ++left_[i]; });
    }
    board.Pieces.PieceCollectedForGoal.add([this](Piece* piece) {
      if (!CountsOnce(piece->Definition())) return;
      if (!collected_.insert(piece).second) faults += "a piece was collected twice; ";
      // One piece pays for one goal only: the first of its id and colour that still wants some.
      for (std::size_t i = 0; i < goals_.size(); ++i)
        if (left_[i] > 0 && goals_[i]->PieceId() == piece->Definition().id &&
            goals_[i]->Colors() == ColorableState::TryGetColour(piece)) {
          --left_[i];
          break;
        }
    });
  }
  void Check() {
    for (std::size_t i = 0; i < goals_.size(); ++i)
      if (goals_[i]->GoalAmountLeft() != left_[i]) faults += "a goal counts wrong; ";
  }
  std::string faults;

 private:
  // Pieces with goal logic of their own, and collectors, can count in other ways than one for each
  // piece, so they are neither tracked nor compared.
  static bool CountsOnce(const PieceDefinition& piece) {
    return !piece.HasComponent<PieceSpecificGoalLogic>() && !piece.HasComponent<EndlessCollector>() &&
           !piece.HasComponent<LimitedCollector>() &&
           !piece.FindComponentImplementing<IPieceComponentWithCustomGoalLogic>() &&
           !piece.FindComponentImplementing<IPieceComponentWithClearAllLogic>();
  }
  std::vector<IGoalData*> goals_;
  std::vector<std::int32_t> left_;
  std::set<const Piece*> collected_;
};

// A duel is also lost by the player's own ship.
bool isSunk(const GameBoard& board) {
  // Without an enemy system there is no duel, and nothing to sink.
  if (!board.GetSystem<PvpEnemySystem>()) return false;
  std::int32_t own = 0, enemy = 0;
  PvpBattlePiecesAliveCounter(*board.GetSystem<BattleTargetSystem>()).CountAlive(own, enemy);
  return own == 0;
}

// What nobody should see on a board at rest: three alike in a line, a piece or a cell that something still
// holds, a gap that new pieces could fill, a hint that is no move.
std::string restFaults(GameBoard& board) {
  std::string faults;
  const auto& gravity = *board.GetSystem<GravitySystem>();
  // Disabled cells and busy pieces have no colour here, so a piece still on its way cannot be part
  // of a line.
  auto colourAt = [&](Coord at) {
    const Cell* cell = board.Cells.Get(at, OnlyEnabledCells);
    const Piece* piece = cell ? ClusterUtility::GetPiece(cell) : nullptr;
    return piece && !piece->IsBusy() ? ColorableState::TryGetColour(piece) : MatchColors::None;
  };
  // Offsets from the cell looked at: three along a row, three up a column, and a square of two by
  // two. From (2,1) the first compares (3,1) and (4,1). Four in a row are reported twice, from the
  // first cell and from the second.
  const std::vector<Coord> shapes[] = {{{1, 0}, {2, 0}}, {{0, 1}, {0, 2}}, {{1, 0}, {0, 1}, {1, 1}}};
  board.Cells.Iterate(OnlyEnabledCells, [&](Cell* cell) {
    const Coord at = cell->coord;
    for (const auto& shape : shapes)
      if (const MatchColors colour = colourAt(at);
          colour != MatchColors::None &&
          std::ranges::all_of(shape, [&](Coord offset) { return colourAt(at + offset) == colour; }))
        faults += fmt::format("a line stands at {}; ", at.ToString());
    cell->IteratePieces([&](Piece* piece) {
      if (piece->IsBusy() &&
          !piece->Busyness.BlocksClusters())  // such a one has still to come in with the tide
        faults += fmt::format("{} rests at {} with {}; ", piece->Definition().id, at.ToString(),
                              piece->Busyness.GetBusyReason());
    });
    if (gravity.IsCellGravityBlocked(cell) || gravity.IsCellOccupiedByFall(cell))
      faults += fmt::format("{} is closed; ", at.ToString());
  });

  const auto& spawner = *board.GetSystem<ISpawnerSystem>();
  if (!board.GetSystem<ScrollingBoardSystem>())
    board.Cells.Iterate(OnlyEnabledCells, [&](const Cell* cell) {
      if (!spawner.IsSpawnPoint(cell) || !spawner.GetSpawnerAffectingCoord(cell->coord)) return;
      // Follows gravity from the spawn point and reports the first gap. It stops at whatever would
      // hold new pieces back, such as a piece that doesn't fall, since a gap beyond that may
      // rightly stay empty.
      while (cell && gravity.GravityCellsFilter().CanCellBeUsedForGravity(cell)) {
        const Piece* piece = cell->GetPiece();
        if (!piece) faults += fmt::format("nothing falls into {}; ", cell->coord.ToString());
        if (!piece || !GravityUtility::IsGravitablePiece(piece) || GravityUtility::HasGravityBlocker(cell) ||
            cell->Traits.Has<CellTraitBlockDownwardsGravity>())
          break;
        cell = cell->GetNeighbor(DirectionOf(cell, gravity.GravityDirection()), OnlyEnabledCells);
      }
    });

  // Hints are put to the same DetectMove that validMoves relies on, against the board as it is
  // now.
  const NeighborCache neighbours(board, OnlyEnabledCells);
  for (const Hint& hint : board.GetSystem<HintSystem>()->FoundHints())
    if (FormationChecking::DetectMove({hint.Location(), hint.MoveToTarget}, board, neighbours) ==
        FormationChecking::MoveType::None)
      faults += fmt::format("the hint {} is no move; ", hint.Location().ToString());
  return faults;
}

void useBooster(GameBoard& board, std::mt19937& random) {
  // Each pair of booster and cell is one choice, so a booster that can run in many cells is drawn
  // more often than one that fits few.
  std::vector<std::pair<std::string_view, Coord>> choices;
  for (const IBoosterLogic* booster : BoosterLogicRegistry::All())
    board.Cells.IterateLocations(OnlyEnabledCells, [&](Coord at) {
      if (booster->CoolDownDelay() > 0 && booster->CanRunAt(board, at))
        choices.emplace_back(booster->Id(), at);
    });
  const auto& [booster, at] = choices[random() % choices.size()];
  board.GetSystem<BoosterSystem>()->TriggerBooster(booster, at);
}

// One stage, until it is won, lost or at fault.
void playStage(const std::shared_ptr<const LevelData>& document, std::int32_t seed, Player player,
               int stepsPerFrame, MovesTracker& moves, std::mt19937& random, Result& result) {
  auto board = makeBoard(seed, *document, moves);
  board->LoadBoard(document);
  board->Start();
  // Made after the start, so that it begins from the amounts the goals have by then, and before
  // the first tick, so that it misses no collected piece.
  GoalCheck goalCheck(*board);
  auto* goals = board->GetSystem<IGoalsTracker>();
  const auto* targets = board->GetSystem<BattleTargetSystem>();
  result.ended = false;
  constexpr int pause = 3;  // ticks: a room opens on a board at rest
  // Who never thinks leaves a rising board no time to bring pieces, and sees what bosses hold meanwhile.
  const int thinking = board->GetSystem<ScrollingBoardSystem>() ? 120
                       : targets && player == Player::Lavish    ? 300
                                                                : 0;
  const auto& hints = *board->GetSystem<HintSystem>();
  // still counts unsettled ticks in a row and settled the quiet ones. thought counts quiet ticks
  // beyond the pause, and only a move sets it back, so an unsettled spell in between does not
  // restart the thinking.
  int still = 0, settled = 0, thought = 0;
  std::string seen;
  auto make = [&](const Move& move) {
    thought = 0;
    // The loop counts a tick only at its end, so one more than result.ticks have run by now. The
    // first move of a stage that starts at zero can thus be at tick 1 at the earliest.
    result.moves.emplace_back(result.ticks + 1, move.info);
    // A move has to cost exactly one; one that is taken for free, or costs more, is a fault as
    // well.
    const int before = moves.CurrentMoves();
    if (!TryMakeMove(*board, move.info) || moves.CurrentMoves() != before - 1)
      result.faults = "a valid move was not taken";
  };
  for (; !result.ended && result.faults.empty(); ++result.ticks) {
    // With 2 steps per frame the number rises at ticks 0, 2, 4 and so on. stepsPerFrame must be
    // above zero.
    if (result.ticks % stepsPerFrame == 0) ++engine::environment().frameNumber;
    board->Tick();
    mixBoard(result.fingerprint, *board);
    if (targets) mixBattle(result.fingerprint, *targets);
    if (!board->Stability()->IsBoardStable() || (targets && targets->IsFighting())) {
      if (++still > 3600) result.faults = "the board has not settled for a minute";
      settled = 0;
      // The lavish player also moves while things are still falling, about once in 60 such ticks.
      // The number is drawn before the board is asked, so the sequence does not depend on whether
      // input is open.
      if (player == Player::Lavish && random() % 60 == 0 && board->Input.IsBoardInteractable())
        if (auto choices = validMoves(*board); !choices.empty()) make(choices[random() % choices.size()]);
      continue;
    }
    still = 0;
    goalCheck.Check();
    // Replaced at each quiet tick, while goalCheck keeps adding to its own text.
    result.faults = boardFaults(*board) + goalCheck.faults;
    result.won = goals->CompletedAllGoals();
    // Winning is looked at first, so a last move that completes the goals is a win although no
    // moves are left.
    result.ended = result.won || moves.CurrentMoves() < 1 || isSunk(*board);
    // The counters go up inside the condition, so its order matters: thought does not start until
    // settled has passed the pause, at the fourth quiet tick.
    if (result.ended || ++settled <= pause || ++thought < thinking || !board->Input.IsBoardInteractable())
      continue;
    auto choices = validMoves(*board);
    // The lavish player also waits until hints are found, as restFaults checks them. More than 600
    // idle ticks without a playable move in between are a fault.
    if (choices.empty() || (player == Player::Lavish && hints.FoundHints().empty())) {  // it shuffles
      if (++result.idle > 600) result.faults = "no move, and no shuffle either";
      continue;
    }
    result.idle = 0;
    if (player == Player::Lavish) {
      // A fault counts only when two checks in a row read exactly the same. Until the text is
      // empty the player makes no move, so that the board can put itself right.
      const std::string before = std::exchange(seen, restFaults(*board));
      if (!seen.empty()) {  // what the tide has just completed clears in the next tick
        if (seen == before) result.faults = seen;
        continue;
      }
      // A quarter of these turns go to a booster instead of a move. That does not set thought
      // back.
      if (random() % 4 == 0) {
        useBooster(*board, random);
        continue;
      }
    }
    std::size_t pick = random() % choices.size();
    // Starts from the random pick and leaves it only for something strictly better. With the
    // values 5, 9, 9, 4 a pick of the second 9 stays there, while a pick of the 5 ends at the
    // first 9.
    if (player == Player::Greedy)
      for (std::size_t i = 0; i < choices.size(); ++i)
        if (choices[i].value > choices[pick].value) pick = i;
    make(choices[pick]);
  }
}

}  // namespace

Result level(const std::shared_ptr<const LevelData>& document, std::int32_t seed, Player player,
             int stepsPerFrame) {
  std::vector<std::shared_ptr<const LevelData>> stages{document};
  if (auto* further = document->GetData<LevelStagesData>())
    for (const LevelStageInfo& stage : further->Stages) stages.push_back(stage.Data);
  // One counter for all stages, filled from the first document: moves spent in one stage are
  // missing in the next.
  MovesTracker moves(document->GetData<LevelBasicData>()->Moves);
  std::mt19937 random(static_cast<unsigned>(seed));
  Result result;
  for (const auto& stage : stages) {
    // Each stage's board gets the same seed, but the player's random numbers go on from where the
    // last stage left them.
    playStage(stage, seed, player, stepsPerFrame, moves, random, result);
    // A further stage is reached only by winning the one before it without a fault.
    if (!result.won || !result.faults.empty()) break;
  }
  result.movesLeft = moves.CurrentMoves();
  return result;
}

bool isComplaint(engine::LogType type, std::string_view text) {
  // Plain lines are no complaint, and neither are these two messages, whatever type they are
  // logged with.
  return type != engine::LogType::Plain && !text.starts_with("Piece::Die() Called on piece already dying") &&
         !text.starts_with("Scrolling board Moved busy piece");
}

namespace {

std::string nameOf(int number) {
  // 7 becomes Level007; a number of more than three digits is written in full.
  return fmt::format("Level{:03}", number);
}
// Made before any test uses an environment of its own: the game keeps the one it was made in.
[[maybe_unused]] const engine::App& game = engine::App::current();

BoardEngine::LevelDatabaseFromBundle& levels() {
  // A running game has its own, and still holds what it loaded from there.
  if (!engine::App::current().started()) engine::resources::open("build/content");
  // Made at the first call, after the content has been opened, and then kept for the rest of the
  // run.
  static BoardEngine::RuntimeLevelDatabaseLocator locator{BoardEngine::LevelBundleLoader(nullptr)};
  return static_cast<BoardEngine::LevelDatabaseFromBundle&>(locator.GetLevelDatabase());
}

}  // namespace

std::shared_ptr<const LevelData> document(const std::string& name) {
  return levels().AssetBundle().LoadAsset<BoardEngine::LevelAsset>(name)->LevelData();
}
std::shared_ptr<const LevelData> document(int number) {
  return document(nameOf(number));
}

std::vector<std::string> names() {
  std::vector<std::string> all;
  // Keeps the order of the database, which place() counts in.
  for (std::int32_t i = 0; i < levels().NumAvailable(); ++i)
    all.push_back(levels().LoadLevelAsset(i)->Name());
  return all;
}
int place(const std::string& name) {
  const auto all = names();
  const auto found = std::ranges::find(all, name);
  // Counted from 1, so that 0 can mean that there is no such level.
  return found == all.end() ? 0 : static_cast<int>(found - all.begin()) + 1;
}
int place(int number) {
  return place(nameOf(number));
}

}  // namespace play
