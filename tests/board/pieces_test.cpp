/*
 * The kernel's pieces are tested here without the rules of the game, on a small `KernelBoard`
 * whose piece kinds each test defines for itself. The subjects are how a piece comes onto the
 * board, dies and is cloned, how its states are stored, who may keep it busy, and which cells it
 * covers. `Story` writes down the board's events in order, and `messageOf` turns an exception into
 * text, so that both can be compared with plain strings.
 */
#include <gtest/gtest.h>

#include "board/kernel/Health.h"
#include "board/kernel/MultiCell.h"
#include "support/KernelBoard.h"
#include "support/LogCatcher.h"

using namespace BoardEngine;

namespace {

// Tells in which order things happen to pieces.
struct Story {
  // The handlers keep the address of this object, so a Story must stay where it is for as long as
  // the board raises events.
  explicit Story(GameBoardBase& board) {
    board.Pieces.PieceAdded.add([this](Piece* p) { told += "added" + at(p); });
    board.Pieces.PieceCollectedForGoal.add([this](Piece* p) { told += "collected" + at(p); });
    board.Pieces.PieceRemoved.add([this](Piece* p) { told += "removed" + at(p); });
  }
  // A piece that has already left its cell shows as "-", so the text also tells whether an event
  // came before or after that.
  static std::string at(Piece* p) { return (p->GetCell() ? p->GetCell()->coord.ToString() : "-") + " "; }
  std::string told;
};

// A component that refuses to be counted for goals; such a piece is removed without a collected
// event.
struct Uncounted final : PieceComponent, ICustomGoalCollectable {
  bool CanCollect(const Piece*) const override { return false; }
};

// A coroutine that pauses once for each tick. As a death sequence, lastFor(2) is still running
// after the first tick and finished after the second.
Step lastFor(int ticks) {
  while (ticks-- > 0) co_yield nullptr;
}

// Both are empty, because busy states are told apart by their class alone.
struct Working final : IBusyState {};
struct Resting final : IBusyState {};

// Returns a fixed text if nothing is thrown, so a missing exception fails the comparison with a
// readable message.
std::string messageOf(const std::function<void()>& act) {
  try {
    act();
  } catch (const std::exception& error) {
    return error.what();
  }
  return "nothing thrown";
}

}  // namespace

TEST(Pieces, AreMadeOnlyWhereTheyCanStand) {
  KernelBoard b(2, 1);
  b.Define("n", BoardLayer::Main);
  DisabledCells disabled;
  disabled.cells = {{1, 0}};
  b.board.Cells.RegisterDisabledCellPredicate(&disabled);
  // An empty id and a place outside the 2 by 1 board give null, while an unknown id throws.
  EXPECT_EQ(b.Put("", {0, 0}), nullptr);
  EXPECT_EQ(b.Put("n", {5, 0}), nullptr);
  // A disabled cell still takes a piece; it is merely left out when only enabled cells are listed.
  Piece *open = b.Put("n", {0, 0}), *hidden = b.Put("n", {1, 0});
  LogCatcher log;
  EXPECT_EQ(messageOf([&] { b.Put("x", {0, 0}); }), "Cannot InstantiatePiece No piece definition for x");
  EXPECT_TRUE(log.has("Could not find definition for x"));

  EXPECT_EQ(b.board.Pieces.IteratePieces(OnlyEnabledCells), std::vector{open});
  open->SetCell(nullptr);
  // A piece without a cell still belongs to the board. It is listed under AllCells but no longer
  // under OnlyEnabledCells.
  EXPECT_EQ(b.board.Pieces.IteratePieces(AllCells), (std::vector{open, hidden}));
  EXPECT_TRUE(b.board.Pieces.IteratePieces(OnlyEnabledCells).empty());
}

TEST(Pieces, DieOnceWhateverElseHappensToThem) {
  KernelBoard b;
  b.Define("n", BoardLayer::Main);
  b.Define("uncounted", BoardLayer::Main, std::make_shared<Uncounted>());
  Story story(b.board);

  Piece* plain = b.Put("n", {0, 0});
  plain->Die();
  // The exchange empties the story, so each check sees only its own events. Collected comes before
  // removed, and in both the piece still knows its cell.
  EXPECT_EQ(std::exchange(story.told, ""), "added[0,0] collected[0,0] removed[0,0] ");
  EXPECT_FALSE(plain->GetCell());

  b.Put("uncounted", {0, 0})->Die();
  EXPECT_EQ(std::exchange(story.told, ""), "added[0,0] removed[0,0] ");

  Piece* slow = b.Put("n", {1, 0});
  slow->InstallDeathSequence([](Piece*) { return lastFor(2); });
  LogCatcher log;
  slow->Die();
  // The second call changes nothing but the log; the sequence does not start again.
  slow->Die();
  EXPECT_TRUE(log.has("Piece::Die() Called on piece already dying n at [1,0]"));
  b.board.Tick();
  // Nothing is told while the sequence lasts. Collecting and removing wait for its end.
  EXPECT_EQ(std::exchange(story.told, ""), "added[1,0] ");
  b.board.Tick();
  EXPECT_EQ(std::exchange(story.told, ""), "collected[1,0] removed[1,0] ");

  // Taken off by another rule in the middle of its death: it must not count twice.
  Piece* taken = b.Put("n", {2, 0});
  taken->InstallDeathSequence([](Piece*) { return lastFor(2); });
  taken->Die();
  // The first call removes the piece at once and the second has no effect. The sequence that was
  // under way must not report it as collected afterwards, nor keep the board's logic running.
  b.board.Pieces.Remove(taken);
  b.board.Pieces.Remove(taken);
  b.board.Tick();
  b.board.Tick();
  EXPECT_EQ(story.told, "added[2,0] removed[2,0] ");
  EXPECT_FALSE(b.board.IsLogicRunning());
  EXPECT_TRUE(b.board.Pieces.PiecesList().empty());
}

TEST(Pieces, ACloneGoesOnWithTheStatesOfItsSource) {
  KernelBoard b;
  auto health = std::make_shared<Health>();
  health->hitPoints = 3;
  b.Define("n", BoardLayer::Main, health);
  Piece* source = b.Put("n", {0, 0});
  // Lowered from 3 to 2, so a clone with a fresh state would be noticed.
  source->States.GetState<HealthState>()->SetHitPoints(2);
  Piece* clone = b.board.Pieces.ClonePieceAt(source, {1, 0});
  // The state object is shared and not copied, and its `piece` now points to the clone. The source
  // should therefore be seen as handing over its states.
  EXPECT_EQ(clone->States.GetState<HealthState>(), source->States.GetState<HealthState>());
  EXPECT_EQ(clone->States.GetState<HealthState>()->piece, clone);
  EXPECT_EQ(clone->States.GetState<HealthState>()->GetHitPoints(), 2);
  EXPECT_EQ(b.board.Pieces.ClonePieceAt(nullptr, {1, 1}), nullptr);
}

TEST(States, AreFoundByTheirExactClass) {
  KernelBoard b;
  b.Define("n", BoardLayer::Main);
  PieceStateCollection& states = b.Put("n", {0, 0})->States;
  auto* first = states.AddState<HealthState>();
  // Adding a class that is already there gives back the existing state.
  EXPECT_EQ(states.AddState<HealthState>(), first);
  auto* layout = states.AddState<StaticMultiCellState>();
  auto* second = b.board.Make<HealthState>();
  states.AddState(second);  // a second one of the class, hidden by the first
  EXPECT_EQ(states.GetState<HealthState>(), first);
  // Lookup by interface is the exception to the exact class: it finds the first state that
  // implements it.
  EXPECT_EQ(states.GetStateImplementing<ICellOccupancy>(), layout);

  int changes = 0;
  second->HitPointsChanged.add([&](int, int) { ++changes; });
  second->SetHitPoints(4);
  auto* copy = static_cast<HealthState*>(second->CreateCopy(b.board.Region));
  EXPECT_TRUE(copy->CompareValues(*second));
  // The copy has the 4 hit points of `second`, which `first` was never given.
  EXPECT_FALSE(copy->CompareValues(*first));
  EXPECT_EQ(copy->piece, nullptr);
  copy->SetHitPoints(5);
  EXPECT_EQ(changes, 1);  // the copy's changes are its own

  // The copy takes the place of the first state of its class, so the order stays and `second` is
  // untouched.
  states.OverwriteState(copy);
  EXPECT_EQ(states.IterateStates(), (std::vector<RuntimeState*>{copy, layout, second}));
  // Each call removes only the first state of the class, which brings the hidden one to light.
  states.RemoveState<HealthState>();
  EXPECT_EQ(states.GetState<HealthState>(), second);
  states.RemoveState<HealthState>();
  EXPECT_FALSE(states.HasState<HealthState>());
}

TEST(Busyness, IsAStateOrALockNeverBoth) {
  KernelBoard b;
  b.Define("n", BoardLayer::Main);
  PieceBusyness& busy = b.Put("n", {0, 0})->Busyness;
  PieceLocks mine, theirs;
  EXPECT_EQ(busy.GetBusyReason(), "");
  // Clearing without a busy state is an error, so every Set needs exactly one Clear.
  EXPECT_EQ(messageOf([&] { busy.Clear<Working>(); }), "Busy state already cleared");

  Working working;
  busy.Set(&working);
  // A lock that can't be had is refused with false, whereas setting a state on a busy piece
  // throws.
  EXPECT_FALSE(busy.TryAcquireLock(&mine));
  EXPECT_TRUE(busy.IsBusyWithOtherThan<Resting>());
  EXPECT_EQ(messageOf([&] { busy.Set(&working); }), "Already busy with BusyState:Working");
  EXPECT_TRUE(messageOf([&] { busy.Clear<Resting>(); }).ends_with("Resting with current busy state Working"));
  // The base class matches whichever state is set.
  busy.Clear<IBusyState>();

  EXPECT_TRUE(busy.TryAcquireLock(&mine));
  // Locks don't nest: even the holder can't take one twice, and nobody else can release it.
  EXPECT_FALSE(busy.TryAcquireLock(&mine));
  EXPECT_FALSE(busy.TryReleaseLock(&theirs));
  // This question concerns states only, so a lock does not count although the piece is busy.
  EXPECT_FALSE(busy.IsBusyWithOtherThan<Resting>());
  EXPECT_EQ(messageOf([&] { busy.Set(&working); }), "Already busy with Lock:PieceLocks");
  EXPECT_TRUE(busy.TryReleaseLock(&mine));
  EXPECT_FALSE(busy.IsBusy());
}

TEST(PieceLocks, ReleaseOnlyWhatTheyHold) {
  KernelBoard b;
  b.Define("n", BoardLayer::Main);
  Piece *one = b.Put("n", {0, 0}), *two = b.Put("n", {1, 0}), *others = b.Put("n", {2, 0});
  PieceLocks locks, theirs;
  theirs.LockPiece(others);
  // `others` is already held by `theirs` and is asked for twice. It is listed once all the same,
  // so the list shows what was asked for and not what is really held.
  for (Piece* p : {one, two, others, others}) locks.LockPiece(p);
  locks.LockPiece(nullptr);
  EXPECT_EQ(locks.IterateLockedPieces(), (std::vector{one, two, others}));

  DisabledCells disabled;
  disabled.cells = {{0, 0}};
  b.board.Cells.RegisterDisabledCellPredicate(&disabled);
  // Unlocking by place skips disabled cells, so the piece at (0,0) stays locked until everything
  // is released.
  locks.UnlockPiecesAt({0, 0}, b.board.Cells);
  locks.UnlockPiecesAt({1, 0}, b.board.Cells);
  EXPECT_TRUE(one->IsBusy());
  EXPECT_FALSE(two->IsBusy());
  // Releases `one`, but leaves `others` busy, since its lock belongs to `theirs`.
  locks.ReleaseAllLockedPieces();
  EXPECT_FALSE(one->IsBusy());
  EXPECT_TRUE(others->IsBusy());
}

TEST(MultiCell, CoversItsWholeBlockOrNothing) {
  KernelBoard b(5, 5);
  auto sizes = std::make_shared<DynamicMultiCellLayout>();
  sizes->multiCellSizeDatas = {{"small", 2, 2}, {"wide", 3, 1}};
  b.Define("big", BoardLayer::Main, sizes);
  // The first size is the default. A 2 by 2 block at (3,3) reaches (4,4), the last cell of the 5
  // by 5 board, so it just fits.
  Piece* piece = b.Put("big", {3, 3});
  Cells& cells = b.board.Cells;
  for (Coord at : {Coord(3, 3), {3, 4}, {4, 3}, {4, 4}})
    EXPECT_EQ(cells.GetAll(at)->GetPiece(), piece) << at.ToString();
  EXPECT_EQ(piece->GetCell(), cells.GetAll({3, 3}));
  EXPECT_EQ(piece->CellOccupancy()->CalculateSize(), Coord(2, 2));

  piece->States.GetState<DynamicMultiCellState>()->SizeDataIndex = 1;
  // Three cells from x=3 would reach x=5, outside the board. The piece then gets no cell at all,
  // and its old ones are freed as well.
  piece->SetCell(cells.GetAll({3, 3}));  // too wide now
  EXPECT_EQ(piece->GetCell(), nullptr);
  EXPECT_FALSE(cells.GetAll({4, 4})->HasPieceInMainLayer());
  // From x=1 the same width ends at x=3 and fits.
  piece->SetCell(cells.GetAll({1, 3}));
  EXPECT_EQ(cells.GetAll({3, 3})->GetPiece(), piece);
  // There are only two sizes, so index 2 is out of range; this shows when the piece is next
  // placed.
  piece->States.GetState<DynamicMultiCellState>()->SizeDataIndex = 2;
  EXPECT_THROW(piece->SetCell(cells.GetAll({1, 3})), engine::IndexError);

  auto shape = std::make_shared<StaticMultiCellLayout>();
  shape->coords = {{0, 0}, {2, 1}};
  b.Define("shape", BoardLayer::Bottom, shape);
  auto* state = b.Put("shape", {0, 0})->States.GetState<StaticMultiCellState>();
  // The size spans all the offsets, gaps included: x from 0 to 2 and y from 0 to 1 give 3 by 2.
  // The centroid lies halfway between the two cells, at (1, 0.5).
  EXPECT_EQ(state->CalculateSize(), Coord(3, 2));
  EXPECT_EQ(state->CalculateCentroid(), engine::Vec2(1, 0.5f));
}
