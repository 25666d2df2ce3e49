/*
 * Rearranges the board when no hint can be found. A request waits until the board is stable; then
 * power pieces trade places, and up to three remedies are tried in turn: moving coloured pieces
 * into a near-match, recolouring a fitting group, or replacing one piece from the fallback pool.
 * The first two rely on shapes one step short of a formation, which LoadLevelData prepares, so it
 * must run before any shuffle. Pieces take their new cells at once; the glide that Tick advances
 * only catches up with them.
 */
#include "board/rules/ShuffleSystem.h"

#include <algorithm>

#include "board/kernel/BoardTime.h"
#include "board/kernel/Health.h"
#include "board/rules/Goals.h"
#include "engine/core/Environment.h"

namespace DunmereGameBoard {

TYPE(ShuffleSettings)

void ShuffleBusyState::Step(float distance, const engine::Curve& curve) {
  rawInterp = std::min(rawInterp + distance, 1.0f);
  // At the end the curve is not asked, so the glide finishes at exactly 1 whatever the curve gives
  // there.
  animatedPos = IsDone() ? 1 : curve.evaluate(rawInterp);
}

ShuffleSystem::ShuffleSystem(GameBoard& gameBoard, StabilityMonitoringSystem& stability, HintSystem& hints)
    : gameBoard_(gameBoard),
      stability_(stability),
      hints_(hints),
      formations_(SettingsOf<FormationSettings>(gameBoard)) {
  gameBoard.Input.RegisterInputBlockingSystem(this);
}

void ShuffleSystem::LoadLevelData(const LevelData&) {
  // May be null: Tick then falls back on its own speed and curve, and no fallback piece is made.
  settings_ = gameBoard_.Setup.Get<ShuffleSettings>();
  colours_ = gameBoard_.GetSystem<RandomMatchColorsAssignmentSystem>();
  random_ = gameBoard_.CreateRandom();
  BuildInjectionFormations();
  neighbours_ = gameBoard_.Make<NeighborCache>(gameBoard_, OnlyEnabledCells);
  // A failed hint counts only while the player could really move. The count grows with each such
  // failure and goes back to zero with a move.
  hints_.FailedToCreateHint.add([this] {
    if (!gameBoard_.Input.IsBoardInteractable() || gameBoard_.Input.HasInputMaskActive()) return;
    ++timesWithoutMove_;
    DoShuffle();
  });
  gameBoard_.Input.MadeMove.add([this](const SwapInputInfo&) { timesWithoutMove_ = 0; });
}

void ShuffleSystem::DoShuffle() {
  // Raised before the stability check, so on an unstable board the request stays and Tick tries
  // again.
  shuffleRequested_ = true;
  if (!stability_.IsBoardStable()) return;
  shuffleRequested_ = false;
  // Pieces that lie one swap from a match give no move where the swap itself is barred.
  constexpr int mostTries = 3;
  // The first three failures in a row lead to an ordinary shuffle. The fourth makes the count 4,
  // skips moving and recolouring, goes straight to the fallback piece and starts the count again.
  const bool isInVain = timesWithoutMove_ > mostTries;
  if (isInVain) timesWithoutMove_ = 0;
  TryShufflePowers();
  // Moving can fail to lay out a near-match and still leave the pieces in new places; the colour
  // change then works on that new arrangement.
  if ((!isInVain && (TryShuffleMoveColouredPieces() || TryShuffleColourChange())) || TryInjectFallbackPiece())
    OnShuffleMadeChanges();
  else
    engine::logError("Failed to shuffle the pieces. We are stuck!");
}

void ShuffleSystem::Tick() {
  if (shuffleRequested_ && moving_.empty()) DoShuffle();
  if (moving_.empty()) return;
  // Backwards, so that erasing an entry does not shift those still to be visited.
  for (std::size_t i = moving_.size(); i-- > 0;) {
    Piece* piece = moving_[i];
    auto* glide = piece->Busyness.Get<ShuffleBusyState>();
    bool done = !glide;
    if (glide) {
      if (const Cell* cell = piece->GetCell()) {
        // Read anew each tick, so the glide follows a piece whose cell has changed meanwhile.
        glide->destination = cell->coord;
        // At the default speed of 5 the glide is done once the deltas add up to 0.2.
        glide->Step((settings_ ? settings_->shuffleMoveSpeed : 5) * BoardTime::DeltaTime(),
                    settings_ ? settings_->shuffleMoveCurve : engine::Curve("0=0 1=1"));
        done = glide->IsDone();
      } else {
        done = true;
      }
      if (done) piece->Busyness.Clear<ShuffleBusyState>();
    }
    if (done) moving_.erase(moving_.begin() + static_cast<std::ptrdiff_t>(i));
  }
  if (!moving_.empty()) OnShuffleMadeChanges();
}

// False for null, so callers can pass the cell of a piece without checking it.
bool ShuffleSystem::CanShuffleCell(const Cell* cell) {
  return cell && cell->HasPieceInMainLayer() && !cell->HasComponentInAnyLayer<MatchBlocker>() &&
         !cell->HasPieceAboveMainLayer();
}

void ShuffleSystem::Glide(Piece* piece, Coord from) {
  piece->Busyness.Set(gameBoard_.Make<ShuffleBusyState>(from));
  moving_.push_back(piece);
}

// Takes each formation and shifts one of its cells by one step. From (0,0), (1,0), (2,0), shifting
// the last to (2,1) gives a shape that one swap turns into a match. The origin is added by hand,
// as a formation's coords are completed with it.
void ShuffleSystem::BuildInjectionFormations() {
  injection_.clear();
  for (const MergeFormation& formation : formations_.formations) {
    std::vector<Coord> shape = formation.coords;
    shape.push_back(Coord::Zero);
    for (std::size_t i = 0; i < shape.size(); ++i)
      for (Coord side : {Coord::Down, Coord::Left, Coord::Right, Coord::Up}) {
        Coord moved = shape[i] + side;
        if (std::find(shape.begin(), shape.end(), moved) != shape.end()) continue;
        std::vector<Coord> copy = shape;
        copy[i] = moved;
        // A long shape can lose one cell and still hold a shorter formation; it would match at
        // once instead of offering a move.
        if (!FormationChecking::ClusterContainsFormation(copy, formations_.formations))
          injection_.emplace_back("", "", copy, std::vector{CoordAngle::Angle0, CoordAngle::Angle90}, false);
      }
  }
}

void ShuffleSystem::TryShufflePowers() {
  std::vector<Coord> positions;
  gameBoard_.Cells.Iterate(OnlyEnabledCells, [&](Cell* cell) {
    if (CanShuffleCell(cell) &&
        (cell->GetPiece()->GetComponent<Matchable>() || cell->GetPiece()->GetComponent<Power>()))
      positions.push_back(cell->coord);
  });
  for (Piece* piece : gameBoard_.Pieces.IteratePieces(OnlyEnabledCells)) {
    if (piece->IsBusy() || !piece->GetComponent<Power>() || !CanShuffleCell(piece->GetCell())) continue;
    Cell* from = piece->GetCell();
    // Its own cell is struck out so that it draws another one. The cell also stays out for the
    // powers that follow.
    std::erase(positions, from->coord);
    if (positions.empty()) continue;
    Coord target =
        positions[static_cast<std::size_t>(random_->Range(0, static_cast<std::int32_t>(positions.size())))];
    Glide(piece, from->coord);
    piece->Busyness.Get<ShuffleBusyState>()->destination = target;
    FormationChecking::SwapPieces(from, gameBoard_.Cells.GetAll(target));
  }
}

// Lifts all movable coloured pieces off the board, then deals them back colour by colour in three
// passes. There are as many places as pieces, and each placing uses up one of both, so everything
// finds a cell again. Returns whether a near-match was laid out, not whether pieces moved.
bool ShuffleSystem::TryShuffleMoveColouredPieces() {
  std::vector<ColourGroup> groups;
  std::vector<Coord> positions;
  for (Piece* piece : gameBoard_.Pieces.IteratePieces(OnlyEnabledCells)) {
    auto* colour = piece->States.GetState<ColorableState>();
    if (piece->GetComponent<Power>() || !FormationChecking::IsSwappable(piece) || !colour ||
        !piece->GetComponent<Matchable>() || !CanShuffleCell(piece->GetCell()))
      continue;
    auto group = std::find_if(groups.begin(), groups.end(),
                              [&](const ColourGroup& g) { return g.colour == colour->colors; });
    if (group == groups.end()) group = groups.insert(groups.end(), {colour->colors, {}});
    group->pieces.push_back(piece);
    Coord from = piece->GetCell()->coord;
    positions.push_back(from);
    // The glide needs the old place, so it starts before the piece loses its cell.
    Glide(piece, from);
    piece->SetCell(nullptr);
  }
  if (groups.empty()) return false;

  auto place = [this](Piece* piece, Coord at) { piece->SetCell(gameBoard_.Cells.GetAll(at)); };
  auto matches = [this](Piece* piece) {
    return FormationChecking::IsPiecePartOfFormation(piece, formations_.formations, *neighbours_);
  };
  bool laidOut = false;
  for (ColourGroup& group : groups) {
    // Each cell of the shape takes one piece from the group, hence the group's size as a limit.
    for (Coord at :
         FormationChecking::TryFindAnyFormationInCluster(positions, injection_, group.pieces.size())) {
      place(group.pieces.front(), at);
      group.pieces.erase(group.pieces.begin());
      std::erase(positions, at);
      laidOut = true;
    }
    ShuffleUtility::Shuffle(positions, *random_);
    std::vector<Coord> taken;
    // A piece that would complete a formation here is lifted again and tries the next place.
    // Places used are only noted, since erasing them now would upset the loop.
    for (Coord at : positions) {
      if (group.pieces.empty()) break;
      place(group.pieces.front(), at);
      if (matches(group.pieces.front())) {
        group.pieces.front()->SetCell(nullptr);
      } else {
        group.pieces.erase(group.pieces.begin());
        taken.push_back(at);
      }
    }
    for (Coord at : taken) std::erase(positions, at);
  }
  for (ColourGroup& group : groups)
    for (std::size_t i = group.pieces.size(); i-- > 0 && !positions.empty();) {
      place(group.pieces[i], positions.back());
      if (matches(group.pieces[i])) {
        group.pieces[i]->SetCell(nullptr);
      } else {
        group.pieces.erase(group.pieces.begin() + static_cast<std::ptrdiff_t>(i));
        positions.pop_back();
      }
    }
  // What is left is placed even if it makes a match, as no piece may remain without a cell.
  for (ColourGroup& group : groups)
    while (!group.pieces.empty() && !positions.empty()) {
      place(group.pieces.front(), positions.front());
      group.pieces.erase(group.pieces.begin());
      positions.erase(positions.begin());
    }
  return laidOut;
}

std::vector<Coord> ShuffleSystem::TryFindInjectionFormation() const {
  std::vector<const Piece*> cluster;
  for (Piece* piece : gameBoard_.Pieces.IteratePieces(OnlyEnabledCells)) {
    if (!CanShuffleCell(piece->GetCell()) || piece->GetComponent<Power>() ||
        !piece->GetComponent<Colorable>())
      continue;
    // Colour is disregarded, because the cells found will be recoloured anyway. The first cluster
    // with room for a near-match ends the search.
    ClusterUtility::FindColourableClusterAnyColour(piece, *neighbours_, cluster);
    std::vector<Coord> coords;
    for (const Piece* p : cluster)
      if (p->GetCell()) coords.push_back(p->GetCell()->coord);
    std::vector<Coord> shape =
        FormationChecking::TryFindAnyFormationInCluster(coords, injection_, coords.size());
    if (!shape.empty()) return shape;
  }
  return {};
}

// Gives a near-match shape one colour and deals the remaining colours out again from a pool. The
// counts keep the mix close to what it was, as each colour leaves the pool when its count is used
// up.
bool ShuffleSystem::TryShuffleColourChange() {
  std::vector<Coord> shape = TryFindInjectionFormation();
  if (shape.empty()) return false;
  std::vector<std::pair<MatchColors, std::int32_t>> counts;
  auto countOf = [&counts](MatchColors colour) {
    return std::find_if(counts.begin(), counts.end(), [colour](const auto& c) { return c.first == colour; });
  };
  for (Piece* piece : gameBoard_.Pieces.IteratePieces(OnlyEnabledCells)) {
    auto* colour = piece->States.GetState<ColorableState>();
    if (!CanShuffleCell(piece->GetCell()) || piece->GetComponent<Power>() || !colour ||
        !piece->GetComponent<Matchable>())
      continue;
    auto count = countOf(colour->colors);
    if (count == counts.end()) count = counts.insert(counts.end(), {colour->colors, 0});
    ++count->second;
  }
  std::vector<MatchColors> pool;
  MatchColors target = MatchColors::None;
  bool enough = false;
  for (auto [colour, count] : counts) {
    if (count >= 1) pool.push_back(colour);
    // The last colour with enough pieces wins: with counts 5, 2 and 4 and a shape of three cells,
    // it is the third. If none has enough, a random colour is taken.
    if (count >= static_cast<std::int32_t>(shape.size())) {
      target = colour;
      enough = true;
    }
  }
  if (!enough) target = colours_->GetRandomColorFromColorPool();

  std::vector<Piece*> done;
  for (Coord at : shape)
    if (Piece* piece = gameBoard_.Pieces.GetMainPieceAt(at, OnlyEnabledCells)) {
      if (auto* colour = piece->States.GetState<ColorableState>()) colour->SetColors(target);
      done.push_back(piece);
      if (auto count = countOf(target); count != counts.end()) --count->second;
    }
  for (Piece* piece : gameBoard_.Pieces.IteratePieces(OnlyEnabledCells)) {
    auto* colour = piece->States.GetState<ColorableState>();
    if (!colour || std::find(done.begin(), done.end(), piece) != done.end()) continue;
    colour->SetColors(MatchColors::None);
    if (!colours_->ColorAssigner().TryAssignColorFromPool(piece, pool))
      colours_->ColorAssigner().TryAssignRandomColor(piece);
    auto count = countOf(colour->colors);
    if (count == counts.end()) continue;
    if (count->second <= 1) {
      // The pool goes first, as it reads the colour from the entry that the next line destroys.
      std::erase(pool, count->first);
      counts.erase(count);
    } else {
      --count->second;
    }
  }
  return true;
}

bool ShuffleSystem::TryInjectFallbackPiece() {
  if (!settings_ || settings_->fallbackPiecePool.empty()) return false;
  std::vector<Piece*> pieces = gameBoard_.Pieces.IteratePieces(OnlyEnabledCells);
  // What must be brought to the bottom can't be won back.
  std::erase_if(pieces, [](Piece* p) { return p->FindComponentImplementing<IDropCollectible>() != nullptr; });
  // Swappable pieces are preferred. Failing that, a piece with Health will do if it fills a single
  // cell and no other piece holds the main layer there, so that its removal can make room.
  auto victim = std::find_if(pieces.begin(), pieces.end(), FormationChecking::IsSwappable);
  if (victim == pieces.end())
    victim = std::find_if(pieces.begin(), pieces.end(), [](Piece* p) {
      const Piece* main = p->GetCell()->GetPiece();
      return p->GetComponent<Health>() && dynamic_cast<SingleCellOccupancy*>(p->CellOccupancy()) &&
             (!main || main == p);
    });
  if (victim == pieces.end()) return false;
  // The cell and its place are noted before the removal, after which the piece is not asked again.
  const Cell* cell = (*victim)->GetCell();
  const Coord at = cell->coord;
  gameBoard_.Pieces.CollectForGoal(*victim);
  gameBoard_.Pieces.Remove(*victim);
  if (cell->HasPieceInMainLayer()) return true;  // a chest leaves a power piece itself
  const auto& pool = settings_->fallbackPiecePool;
  gameBoard_.Pieces.CreatePieceAt(
      pool[static_cast<std::size_t>(random_->Range(0, static_cast<std::int32_t>(pool.size())))], at);
  return true;
}

}  // namespace DunmereGameBoard
