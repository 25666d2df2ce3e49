/*
 * Chooses a target for each homing attacker and spreads several attackers over different pieces by
 * counting claims. A search scores cells, filters their pieces into a candidate list, then stores
 * and claims the first. Every change to claims_ made by claiming or releasing is handed to the
 * goal tracker, which lowers the open goal amounts and so changes what the next scoring sees as a
 * goal piece. Removal of a piece feeds back into this: it clears targets that pointed to it and
 * gives up claims.
 */
#include "board/powers/PowerTargets.h"

#include <algorithm>

#include "board/kernel/Health.h"
#include "board/powers/PowerPieces.h"
#include "board/rules/GravityFallLogic.h"
#include "board/rules/HitFilters.h"

namespace DunmereGameBoard {
namespace {

// Callers choose what a piece without health counts as: 1 where one hit is taken to finish it, the
// largest integer where no number of claims should fill it up.
std::int32_t HitPointsOf(const Piece* piece, std::int32_t otherwise) {
  auto* health = piece->States.GetStateImplementing<IHealthState>();
  return health ? health->GetHitPoints() : otherwise;
}

void AddFormation(std::vector<Coord>& to, const Piece* piece) {
  auto* formation = piece ? piece->FindComponentImplementing<IAttackFormation>() : nullptr;
  if (!formation) return;
  for (Coord offset : formation->GetFormation())
    if (std::find(to.begin(), to.end(), offset) == to.end()) to.push_back(offset);
}

}  // namespace

// Follows the piece while its position can be found, and otherwise falls back to the last stored
// coordinate.
Coord PowerTarget::At() const {
  Coord now;
  return target && evaluation && evaluation->TryGetPosition(target, now) ? now : targetCoord;
}

bool PowerTarget::WaitForTargetToIdle() const {
  return target && !target->IsRemoved() && target->Busyness.Get<GravityBusyState>();
}

// --- goals less claims ----------------------------------------------------------------------------------

void PowerTargettedGoalTracker::UpdateTargets(const std::vector<std::pair<Piece*, std::int32_t>>& claims) {
  updated_ = true;
  offsets_.clear();
  for (auto [piece, count] : claims) {
    // A piece with more than one hit point left survives the coming hit and so does not count
    // towards its goal yet. A claimed piece adds 1 however many attackers claim it: one piece can
    // be collected just once.
    if (!goals_.HasActiveGoal(piece) || HitPointsOf(piece, 1) > 1) continue;
    const IGoalData* goal = goals_.FindGoalData(piece);
    auto known =
        std::find_if(offsets_.begin(), offsets_.end(), [goal](const auto& o) { return o.first == goal; });
    if (known == offsets_.end())
      offsets_.emplace_back(goal, 1);
    else
      ++known->second;
  }
}

const std::int32_t* PowerTargettedGoalTracker::OffsetOf(const IGoalData* goal) const {
  for (const auto& o : offsets_)
    if (o.first == goal) return &o.second;
  return nullptr;
}

// Before the first UpdateTargets the plain goal state decides. After it, claims are subtracted:
// with 3 left and 2 claimed, 3 - 2 = 1 and the piece still counts; a third claimed piece brings it
// to 0 and further ones no longer count.
bool PowerTargettedGoalTracker::IsGoalPiece(const Piece* piece) const {
  if (!updated_) return goals_.HasActiveGoal(piece);
  const IGoalData* goal = goals_.FindGoalData(piece);
  if (!goal) return false;
  const std::int32_t* offset = OffsetOf(goal);
  return goal->GoalAmountLeft() - (offset ? *offset : 0) > 0;
}

bool PowerTargettedGoalTracker::IsAlreadyTargettedToCompleteGoal(const Piece* piece) const {
  const IGoalData* goal = updated_ ? goals_.FindGoalData(piece) : nullptr;
  const std::int32_t* offset = goal ? OffsetOf(goal) : nullptr;
  return offset && goal->GoalAmountLeft() - *offset <= 0;
}

// --- targets --------------------------------------------------------------------------------------------

PowerTargetEvaluation::PowerTargetEvaluation(ITargetEvaluation& evaluation, GameBoard& gameBoard,
                                             const IGoalsTracker& goals)
    : evaluation_(evaluation), gameBoard_(gameBoard), random_(*gameBoard.CreateRandom()), goals_(goals) {
  gameBoard.Pieces.PieceRemoved.add([this](Piece* piece) { OnPieceRemoved(piece); });
}

// The reference points into a vector, so it holds only until an attacker is added or erased.
PowerTargetEvaluation::Attacker& PowerTargetEvaluation::AttackerOf(Piece* piece) {
  auto known = std::find_if(attackers_.begin(), attackers_.end(),
                            [piece](const Attacker& a) { return a.piece == piece; });
  if (known != attackers_.end()) return *known;
  Attacker& fresh = attackers_.emplace_back();
  fresh.piece = piece;
  return fresh;
}

std::int32_t* PowerTargetEvaluation::ClaimsOn(const Piece* piece) {
  for (auto& claim : claims_)
    if (claim.first == piece) return &claim.second;
  return nullptr;
}

// Looks at all pieces IteratePieces yields for the cell; a claim on one of them marks the whole
// cell.
bool PowerTargetEvaluation::IsAlreadyTargetted(const Cell* cell) {
  bool claimed = false;
  if (cell) cell->IteratePieces([&](Piece* p) { claimed |= ClaimsOn(p) != nullptr; });
  return claimed;
}

void PowerTargetEvaluation::Claim(Piece* piece) {
  if (std::int32_t* claims = ClaimsOn(piece))
    ++*claims;
  else
    claims_.emplace_back(piece, 1);
  goals_.UpdateTargets(claims_);
}

void PowerTargetEvaluation::ReleaseClaim(Piece* piece) {
  std::int32_t* claims = ClaimsOn(piece);
  if (!claims) return;
  if (--*claims <= 0) std::erase_if(claims_, [piece](const auto& c) { return c.first == piece; });
  goals_.UpdateTargets(claims_);
}

std::vector<TargetValue> PowerTargetEvaluation::GetTargetValues(const std::vector<Coord>& formation,
                                                                Piece* attacker, Piece* payload) {
  auto score = [&] {
    std::vector<TargetValue> values = evaluation_.CalculateTargetValues(goals_, formation, attacker, payload);
    std::stable_sort(values.begin(), values.end(),
                     [](const TargetValue& a, const TargetValue& b) { return a.value > b.value; });
    return values;
  };
  // The stored scores serve repeated questions of an attacker until Tick clears calculated_. Calls
  // with a payload or without an attacker are scored afresh and leave the store alone.
  if (payload || !attacker) return score();
  if (std::find(calculated_.begin(), calculated_.end(), attacker) == calculated_.end()) {
    scored_ = score();
    calculated_.push_back(attacker);
  }
  return scored_;
}

// If the position of the target can't be found, the previous target stays as it was.
void PowerTargetEvaluation::SetTarget(Attacker& attacker, Piece* target) {
  Coord position;
  if (!target)
    attacker.current = {};
  else if (evaluation_.TryGetPosition(target, position))
    attacker.current = {target, position, &evaluation_};
}

// Tries three sources in turn: the current target, the best candidate still standing from the last
// search, and a new search. Reaching the second means that the current target was cleared, for
// instance because its piece was removed.
PowerTarget PowerTargetEvaluation::FindBestTarget(Piece* searcher, Piece* payload) {
  Attacker& attacker = AttackerOf(searcher);
  if (attacker.current.target) return attacker.current;  // a piece once chosen is kept while it is there

  // The best of the last search that still stands may serve again.
  const Candidate* standing = nullptr;
  bool anyPositive = false;
  for (const Candidate& c : attacker.candidates) {
    anyPositive |= c.value > 0;
    if (!standing && c.piece->GetCell() && !c.piece->IsDying()) standing = &c;
  }
  Candidate fallback{nullptr, 0};
  if (standing) {
    fallback = *standing;
    // Without a payload the old candidate must still be worth something now, since goals may have
    // been met since it was scored. With a payload its stored value is enough.
    if (anyPositive && fallback.value > 0 &&
        (payload || evaluation_.CalculateTargetValue(fallback.piece, goals_, searcher, nullptr) > 0)) {
      SetTarget(attacker, fallback.piece);
      return attacker.current;
    }
    // Released before the new search, so that this attacker's own claim does not count against the
    // piece.
    ReleaseClaim(fallback.piece);
  }

  std::vector<Coord> formation{Coord::Zero};
  AddFormation(formation, payload);
  AddFormation(formation, searcher);
  std::vector<TargetValue> values = GetTargetValues(formation, searcher, payload);
  attacker.candidates.clear();
  // Shuffling before a stable sort leaves cells of equal value and equal claim state in random
  // order, while higher values still come first and unclaimed cells precede claimed ones.
  ShuffleUtility::Shuffle(values, random_);
  std::stable_sort(values.begin(), values.end(), [this](const TargetValue& a, const TargetValue& b) {
    if (a.value != b.value) return a.value > b.value;
    return !IsAlreadyTargetted(a.target) && IsAlreadyTargetted(b.target);
  });
  for (const TargetValue& value : values)
    for (std::size_t i = 0; i < value.pieces.size(); ++i) {
      Piece* piece = value.pieces[i];
      const std::int32_t* claims = ClaimsOn(piece);
      // Leaves the whole cell, not just this piece: with 2 hit points and 2 claims, the pieces
      // listed after it are passed over too.
      if (claims && *claims >= HitPointsOf(piece, std::numeric_limits<std::int32_t>::max())) break;
      if (piece->IsDying() || goals_.IsAlreadyTargettedToCompleteGoal(piece) ||
          !Accepts(piece->Definition().hitFlags, HitType::Power))
        continue;
      // What it carries may still break what the attacker itself can't.
      auto* immune = payload ? nullptr : piece->GetComponent<ImmuneToPieceType>();
      if (immune && immune->ignoredPieceType == searcher->Definition().id) continue;
      if (!piece->GetCell() && !evaluation_.CanPieceBeTargetedWithoutCell(piece)) continue;
      attacker.candidates.push_back({piece, value.pieceValues[i]});
    }

  // Nothing can be hit, so the attacker gets the first enabled location as a place without a
  // piece. It is not stored, which makes the next call search again.
  if (attacker.candidates.empty()) {
    attacker.current = {};
    PowerTarget place;
    bool found = false;
    gameBoard_.Cells.IterateLocations(OnlyEnabledCells, [&](Coord at) {
      if (!found && gameBoard_.Cells.HasCell(at, OnlyEnabledCells)) {
        place.targetCoord = at;
        found = true;
      }
    });
    return place;
  }
  // A new search that found nothing of value does not displace the old candidate. It takes the
  // front of the list, so that candidates[0] is still the one aimed at.
  if (fallback.piece && attacker.candidates[0].value <= 0) {
    attacker.candidates[0] = fallback;
    SetTarget(attacker, fallback.piece);
  } else {
    SetTarget(attacker, attacker.candidates[0].piece);
    Claim(attacker.candidates[0].piece);
  }
  return attacker.current;
}

void PowerTargetEvaluation::OnPieceRemoved(Piece* piece) {
  // Cleared whether or not the removed piece was an attacker itself, so the next FindBestTarget of
  // those that aimed at it chooses anew.
  for (Attacker& a : attackers_)
    if (a.current.target == piece) a.current = {};
  auto attacker = std::find_if(attackers_.begin(), attackers_.end(),
                               [piece](const Attacker& a) { return a.piece == piece; });
  if (attacker != attackers_.end()) {
    for (const Candidate& c : attacker->candidates)
      std::erase_if(claims_, [&](const auto& claim) { return claim.first == c.piece; });
    attackers_.erase(attacker);
    goals_.UpdateTargets(claims_);
  } else {
    ReleaseClaim(piece);
  }
}

}  // namespace DunmereGameBoard
