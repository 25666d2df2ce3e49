/*
 * Tests how AttackSystem turns orders into hits: which piece of a cell is hit, how often one scope
 * may hit it, and what holes, disabled cells and busy pieces change. The fixture writes both
 * events into one string, a hit as id and damage, an attacked cell as its coordinates. AttackCell
 * waits for a tick while direct hits land at once, so tests read the string through Tick, which
 * also empties it, or directly.
 */
#include <gtest/gtest.h>

#include "board/kernel/AttackSystem.h"
#include "board/kernel/Health.h"
#include "support/KernelBoard.h"
#include "support/LogCatcher.h"

using namespace BoardEngine;

namespace {

struct Working final : IBusyState {};

class AttackTest : public ::testing::Test {
 protected:
  AttackTest() {
    b.board.AddSystem(&attacks);
    attacks.PieceHit.add([this](const HitInfo& hit) {
      told += hit.piece->Definition().id + std::to_string(hit.damage) + " ";
    });
    attacks.CellAttacked.add([this](const CellAttackInfo& attack) { told += attack.at.ToString() + " "; });
  }
  static std::shared_ptr<Health> health(std::int32_t points, bool whileBusy = false) {
    auto made = std::make_shared<Health>();
    made->hitPoints = points;
    made->allowNonDeadlyDamageWhileBusy = whileBusy;
    return made;
  }
  // Each call is a new action; a test that needs the same one twice must keep the pointer.
  AttackScope* Scope() { return attacks.CreateAttackScope(MatchColors::None); }
  std::string Tick() {
    b.board.Tick();
    return std::exchange(told, "");
  }
  static std::int32_t PointsOf(Piece* piece) { return piece->States.GetState<HealthState>()->GetHitPoints(); }

  // The order matters: the resolver is built on the board, and the attacks on both.
  KernelBoard b;
  CellAttackResolver resolver{b.board};
  AttackSystem attacks{b.board, resolver};
  std::string told;
};

}  // namespace

TEST_F(AttackTest, HitTheTopmostPieceThatAcceptsThem) {
  b.Define("n", BoardLayer::Main, health(9));
  b.Define("cover", BoardLayer::Attachments, health(9)).hitFlags = HitType::Neighbor;
  b.Put("n", {0, 0});
  b.Put("cover", {0, 0});
  Scope()->AttackCell({0, 0}, HitType::Power, nullptr);
  Scope()->AttackCell({0, 0}, HitType::Neighbor, nullptr);
  Scope()->AttackCell({0, 0}, HitType::None, nullptr);  // both accept it
  Scope()->AttackCell({0, 0}, HitType::Click, nullptr);
  EXPECT_EQ(told, "");  // they wait for the next step
  // Power passes the cover, which takes Neighbor, and hits n; Neighbor and None stop at the cover;
  // Click attacks the cell but finds no taker.
  EXPECT_EQ(Tick(), "[0,0] n1 [0,0] cover1 [0,0] cover1 [0,0] ");
}

TEST_F(AttackTest, OneActionHitsAPieceOnce) {
  b.Define("n", BoardLayer::Main, health(9));
  b.Define("often", BoardLayer::Main, health(9)).multipleHitsPerScope = true;
  b.Put("n", {0, 0});
  b.Put("often", {1, 0});
  AttackScope* one = Scope();
  // In its second round the first scope still attacks the cell of n but spares the piece, while
  // often is hit again. The new scope hits both.
  for (AttackScope* scope : {one, one, Scope()})
    for (Coord at : {Coord(0, 0), Coord(1, 0)}) scope->DirectHitCell(at, HitType::Power, nullptr);
  EXPECT_EQ(told, "[0,0] n1 [1,0] often1 [0,0] [1,0] often1 [0,0] n1 [1,0] often1 ");
}

TEST_F(AttackTest, LeaveHolesAndDisabledCells) {
  b.Define("n", BoardLayer::Main, health(9));
  Piece* piece = b.Put("n", {0, 0});
  b.board.Cells.Set(nullptr, {1, 0});
  DisabledCells disabled;
  disabled.cells = {{0, 0}};
  b.board.Cells.RegisterDisabledCellPredicate(&disabled);
  Scope()->AttackCell({0, 0}, HitType::Power, nullptr);
  Scope()->DirectHit(piece);
  Scope()->DirectHit(nullptr);
  Scope()->AttackCell({1, 0}, HitType::Power, nullptr);
  // Only the attack on the hole is told, without a hit; the disabled cell stays silent.
  EXPECT_EQ(Tick(), "[1,0] ");
  disabled.cells.clear();
  piece->SetCell(nullptr);
  Scope()->DirectHit(piece);
  EXPECT_EQ(told, "");
}

TEST_F(AttackTest, OrdersGivenDuringAStepWait) {
  b.Define("n", BoardLayer::Main, health(1));
  b.Put("n", {0, 0});
  b.Put("n", {1, 0});
  // The order is given in the middle of a tick, so the second piece falls in the next one.
  b.board.Pieces.PieceRemoved.add(
      [this](Piece* p) { Scope()->AttackCell(p->GetCell()->coord + Coord::Right, HitType::Power, p); });
  Scope()->AttackCell({0, 0}, HitType::Power, nullptr);
  EXPECT_EQ(Tick(), "[0,0] n1 ");
  EXPECT_EQ(Tick(), "[1,0] n1 ");
  EXPECT_TRUE(b.board.Pieces.PiecesList().empty());
}

TEST_F(AttackTest, ABusyPieceMayBeHurtButNeverKilled) {
  b.Define("weak", BoardLayer::Main, health(3));
  b.Define("strong", BoardLayer::Main, health(3, true));
  Piece *weak = b.Put("weak", {0, 0}), *strong = b.Put("strong", {1, 0});
  Working working;
  for (Piece* p : {weak, strong}) {
    p->Busyness.Set(&working);
    // Five against three points: strong gives up 3 - 1 = 2, then nothing more; weak, without the
    // flag, loses nothing.
    attacks.DirectHit({p, 5});
    attacks.DirectHit({p, 5});
  }
  EXPECT_EQ(std::exchange(told, ""), "strong2 ");
  EXPECT_EQ(PointsOf(weak), 3);
  EXPECT_EQ(PointsOf(strong), 1);

  strong->Busyness.Clear<Working>();
  strong->InstallCustomHitFilter([](const HitInfo& hit) { return hit.damage < 5; });
  attacks.DirectHit({strong, 5});
  EXPECT_EQ(told, "");
  attacks.DirectHit({strong, 1});
  EXPECT_TRUE(strong->IsRemoved());
}
