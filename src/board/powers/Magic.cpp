/*
 * Runs the magic piece: alone it strikes the pieces of one colour, with another power it swaps
 * them for payloads, and two together clear the board ring by ring. Both colour effects share
 * Search, which asks MagicTargets for new pieces and passes them to UpdateTargets or
 * UpdateSwapTargets; these lock the cells and fill the ActivatedMagicState. MagicTargets stops
 * falling pieces at their next cell before it hands them over. The colour comes from
 * MagicColorPickerSystem and must be locked before the search and released after it.
 */
#include "board/powers/Magic.h"

#include <algorithm>
#include <cmath>

#include "board/kernel/BoardTime.h"
#include "board/kernel/CarriedWay.h"
#include "board/rules/Carpets.h"
#include "engine/core/Environment.h"

namespace DunmereGameBoard {

TYPE(Magic)
TYPE(MagicToMagicComboSettings)

namespace {

constexpr std::int32_t attachmentsLayer = 3;

bool Contains(const std::vector<Piece*>& list, const Piece* piece) {
  return std::find(list.begin(), list.end(), piece) != list.end();
}

// An attachment takes the blow in place of its piece; a piece without a cell has none.
Piece* AttachmentOn(const Piece* piece) {
  Cell* cell = piece->GetCell();
  return cell ? cell->GetPiece(attachmentsLayer) : nullptr;
}

// A magic piece without a colour takes the one that most pieces have.
MatchColors ChooseColor(const Piece* piece, const Magic& magic, const MagicColorPickerSystem& picker) {
  auto* state = piece->States.GetState<ColorableState>();
  if (state && state->colors != MatchColors::None) return state->colors;
  MatchColors color = picker.MostFrequentAvailableColor;
  if (color == MatchColors::None) color = magic.fallbackColor;
  // Stored on the piece because AttackAllOfColor and SwapAllOfColor read the colour back from it.
  if (state) state->SetColors(color);
  return color;
}

}  // namespace

// --- targets --------------------------------------------------------------------------------------------

std::vector<Piece*> MagicGravityTargets::GetAllTargets() const {
  std::vector<Piece*> all;
  for (const Followed& f : following_) all.push_back(f.piece);
  return all;
}
const MagicGravityTargets::Followed* MagicGravityTargets::Find(const Piece* piece) const {
  for (const Followed& f : following_)
    if (f.piece == piece) return &f;
  return nullptr;
}

std::vector<Piece*> TargetSelectorOfColor::FindTargets(std::string_view idToTarget,
                                                       MatchColors colors) const {
  std::vector<Piece*> found;
  board_.Cells.Iterate(OnlyEnabledCells, [&](Cell* cell) {
    Piece* piece = cell->GetPiece();
    // A falling piece still counts as a target, but one that is busy in some other way, or has a
    // match blocker in its cell, does not.
    if (!piece || piece->Definition().id != idToTarget || cell->HasComponentInAnyLayer<MatchBlocker>() ||
        piece->Busyness.IsBusyWithOtherThan<GravityBusyState>())
      return;
    auto* state = piece->States.GetState<ColorableState>();
    if (state && state->colors == colors) found.push_back(piece);
  });
  return found;
}

bool MagicTargets::IsStopping(const GravityBusyState* state) const {
  return std::any_of(stopping_.begin(), stopping_.end(),
                     [state](const Stopping& s) { return s.state == state; });
}

// Lets the piece fall to its next cell and no further.
void MagicTargets::Follow(Piece* piece, GravityBusyState* state) {
  state->forceStopAtNextCoord = true;
  stopping_.push_back({state, piece, state->WasForceStopped.add([this](GravityBusyState* s) {
                         GravityPieceWasForceStopped(s);
                       })});
}

void MagicTargets::GravityPieceWasForceStopped(GravityBusyState* state) {
  auto at = std::find_if(stopping_.begin(), stopping_.end(),
                         [state](const Stopping& s) { return s.state == state; });
  if (at == stopping_.end()) return;
  Piece* piece = at->piece;
  stopping_.erase(at);
  // Locked so that it stays put until FindNewTargets takes it over.
  gravityLocks_->LockPiece(piece);
  gravityReadyTargets_.push_back(piece);
}

// What was removed in its fall never stops: nobody waits for it.
bool MagicTargets::IsWaitingForTargets() {
  std::erase_if(stopping_, [](const Stopping& s) { return s.piece->IsRemoved(); });
  return !stopping_.empty() || !gravityReadyTargets_.empty() || !preFoundGravityTargets.empty();
}

void MagicTargets::PreFindNewGravityTargets() {
  // Once the search is closed no falling piece is added, so fresh arrivals cannot put the strike
  // off.
  if (!AllowSearchingForNewTargets) return;
  for (Piece* piece : selector_.FindTargets(idToTarget_, colors_)) {
    auto* falling = piece->Busyness.Get<GravityBusyState>();
    if (falling && !foundTargets_.contains(piece) && !IsStopping(falling) &&
        !Contains(preFoundGravityTargets, piece))
      preFoundGravityTargets.push_back(piece);
  }
}

// Hands over the new targets in batches. Stopped pieces come first; then, while the search is
// open, falling pieces listed earlier are told to stop and idle ones are taken at once.
// `foundTargets_` keeps a piece from coming up again in a later batch.
std::vector<Piece*> MagicTargets::FindNewTargets() {
  std::vector<Piece*> candidates = selector_.FindTargets(idToTarget_, colors_), found;
  if (!gravityReadyTargets_.empty()) {
    found = std::exchange(gravityReadyTargets_, {});
    foundTargets_.insert(found.begin(), found.end());
    gravityLocks_->ReleaseAllLockedPieces();
  }
  if (!AllowSearchingForNewTargets) {
    // After the search has closed, a listed piece that has landed by itself is taken, while one
    // still falling is told to stop and arrives in a later call. This batch is neither shuffled
    // nor sorted.
    for (Piece* piece : std::exchange(preFoundGravityTargets, {})) {
      auto* falling = piece->Busyness.Get<GravityBusyState>();
      if (!falling)
        found.push_back(piece);
      else if (!IsStopping(falling))
        Follow(piece, falling);
    }
    return found;
  }
  for (Piece* piece : candidates) {
    if (foundTargets_.contains(piece)) continue;
    auto* falling = piece->Busyness.Get<GravityBusyState>();
    if (falling && Contains(preFoundGravityTargets, piece) && !IsStopping(falling)) {
      Follow(piece, falling);
    } else if (!piece->IsBusy()) {
      foundTargets_.insert(piece);
      found.push_back(piece);
    }
  }
  preFoundGravityTargets.clear();
  // Shuffle first, then sort: the stable sort keeps the random order within a row.
  if (random_ && !found.empty()) ShuffleUtility::Shuffle(found, *random_);
  SortHits(found, hitOrder_);
  return found;
}

void MagicTargets::SortHits(std::vector<Piece*>& pieces, MagicUtility::HitOrder hitOrder) {
  if (hitOrder == MagicUtility::HitOrder::Unsorted) return;
  // Those without a cell go last: comparing them as equal to all others would be no order at all.
  auto row = [](const Piece* p) { return p->GetCell() ? p->GetCell()->coord.y : -1; };
  // Higher y goes first: rows 2, 5 and no cell come out as 5, 2, no cell.
  std::stable_sort(pieces.begin(), pieces.end(),
                   [row](const Piece* a, const Piece* b) { return row(a) > row(b); });
}

// --- activation -----------------------------------------------------------------------------------------

namespace MagicUtility {
namespace {

// The durations are copied into the state because Search counts them down, while the Magic
// component is const and must keep its values.
ActivatedMagicState* Activate(Piece* piece, Coord coord, const Magic& magic) {
  auto* state = piece->Board().Make<ActivatedMagicState>();
  state->origin = coord;
  state->searchForTargetsDuration = magic.searchForTargetsDuration;
  state->attackTime = magic.attackDuration;
  return piece->Busyness.Set(state);
}

// Searches until the time of the strike; `pass(onlyFalling)` takes in what is new.
Step Search(ActivatedMagicState* state, MagicTargets* targets, const Magic* magic,
            std::function<void()> everyStep, std::function<void(bool)> pass) {
  const float step = BoardTime::DeltaTime();
  // Both timers start at 0, so the first step after the delay lists falling pieces and, if there
  // is any search time, runs a full pass.
  float searchTimer = 0, fallingTimer = 0;
  co_yield BoardTime::Wait(magic->delayBeforeSearchingForTargets);
  while (state->attackTime > 0) {
    state->gravityTargets.Update(step);
    if (everyStep) everyStep();
    // A due search also refreshes the falling list, because FindNewTargets follows only pieces
    // that are on it.
    if (fallingTimer <= 0 || searchTimer <= 0) {
      targets->PreFindNewGravityTargets();
      fallingTimer = magic->searchForGravityTargetsInterval;
    }
    if (state->searchForTargetsDuration > 0 && searchTimer <= 0) {
      pass(false);
      searchTimer = magic->searchForTargetsInterval;
    }
    if (!targets->preFoundGravityTargets.empty()) pass(true);
    searchTimer -= step;
    fallingTimer -= step;
    state->searchForTargetsDuration -= step;
    state->attackTime -= step;
    // The search closes here for good. From now on a full pass runs in each step in which targets
    // are still due, without regard to the interval.
    if (state->searchForTargetsDuration <= 0) {
      targets->AllowSearchingForNewTargets = false;
      if (targets->IsWaitingForTargets()) {
        pass(false);
        // The time was above 0 before this step, so adding the step back makes it positive again:
        // 0.01 less 0.02 is -0.01, then 0.01 once more, enough for another round.
        if (state->attackTime <= 0) state->attackTime += step;  // the strike waits for those still falling
      }
    }
    co_yield nullptr;
  }
}

void UpdateTargets(ActivatedMagicState& state, MagicTargets& targets, const Actions& actions,
                   bool onlyUpdateFallingTargets) {
  // Must come before FindNewTargets, which empties the list.
  state.gravityTargets.AddAll(targets.preFoundGravityTargets);
  if (onlyUpdateFallingTargets) return;
  for (Piece* piece : targets.FindNewTargets()) {
    if (!piece->GetCell()) continue;
    actions.lockTarget(piece->GetCell()->coord);
    state.targets.push_back(piece);
  }
  state.gravityTargets.RemoveAll(state.targets);
}

void UpdateSwapTargets(ActivatedMagicState& state, MagicTargets& targets, const Actions& actions,
                       float maxDelayBetweenTargets, bool onlyUpdateFallingTargets) {
  constexpr float firstSwap = 0.4f;  // after the pass that found the target
  state.gravityTargets.AddAll(targets.preFoundGravityTargets);
  if (onlyUpdateFallingTargets) return;
  std::vector<Piece*> swaps;
  for (Piece* piece : targets.FindNewTargets()) {
    if (!piece->GetCell()) continue;
    actions.lockTarget(piece->GetCell()->coord);
    (AttachmentOn(piece) ? state.attachmentTargets : swaps).push_back(piece);
  }
  state.targets.insert(state.targets.end(), swaps.begin(), swaps.end());
  const float step = BoardTime::DeltaTime();
  float spacing = 0, sum = 0;
  // Spreads the swaps over the time left, but no wider than the maximum. With 2 s left, steps of
  // 0.02 s and four swaps there is room for 0.395 s each; a maximum of 0.1 s gives delays of 0.4,
  // 0.5, 0.6 and 0.7 s. The inner max keeps clamp's upper bound from falling below its lower one,
  // which the standard leaves undefined.
  if (!swaps.empty())
    spacing = std::clamp((state.attackTime - firstSwap - step) / static_cast<float>(swaps.size()), 0.0f,
                         std::max(0.0f, maxDelayBetweenTargets));
  for (Piece* piece : swaps) {
    float delay = firstSwap + sum;
    // The time already spent on following a falling piece counts toward its delay: 0.3 s leaves
    // 0.1 s, and 1 s leaves a single step. Such pieces take no place in the spacing.
    if (state.gravityTargets.Contains(piece))
      delay = std::clamp(firstSwap - state.gravityTargets.GetTimeSinceItTargetedFallingPiece(piece), step,
                         firstSwap);
    else
      sum += spacing;
    state.willSwapTargetsWithDelay.push_back({piece, delay});
  }
  // Only now, since the loop above still asks which pieces were falling.
  state.gravityTargets.RemoveAll(state.targets);
}

// Counts every target's delay down; false once none is left.
bool UpdateTimedDelayedSwaps(const ActivatedMagicState& state, std::vector<float>& countdowns,
                             const std::function<void(Piece*)>& swap) {
  bool pending = false;
  for (std::size_t i = 0; i < state.willSwapTargetsWithDelay.size(); ++i) {
    auto [piece, delay] = state.willSwapTargetsWithDelay[i];
    // `countdowns` runs parallel to the list of swaps, which must only grow at its end; a new
    // entry gets its countdown on the first call that sees it.
    if (i == countdowns.size()) countdowns.push_back(delay);
    if (countdowns[i] <= 0) continue;
    pending = true;
    // A delay of 0.05 s with steps of 0.02 s goes 0.03, 0.01, -0.01: the third call swaps, and the
    // check above keeps it from swapping again.
    if ((countdowns[i] -= BoardTime::DeltaTime()) <= 0) swap(piece);
  }
  return pending;
}

}  // namespace

// Gathers targets through Search and strikes them all in one step at the end. The lambdas and
// `actions` refer to locals here and in the caller, so both must stay alive until this coroutine
// ends.
Step AttackAllOfColor(Piece* piece, Coord coord, const Magic& magic, Actions actions,
                      const ITargetSelector& selector, IRandom* random) {
  MagicTargets targets(piece->Board(), selector, magic.idToTarget, ColorableState::TryGetColour(piece),
                       random, HitOrder::Unsorted);
  ActivatedMagicState* state = Activate(piece, coord, magic);
  co_yield Search(state, &targets, &magic, nullptr,
                  [&](bool onlyFalling) { UpdateTargets(*state, targets, actions, onlyFalling); });
  targets.Release();
  for (Piece* target : std::vector(state->targets))
    if (target->GetCell()) actions.attack(target);
}

// Swaps run during the search, each when its countdown ends, so targets can change one after
// another instead of together as in AttackAllOfColor.
Step SwapAllOfColor(Piece* piece, Coord coord, const Magic& magic, Actions actions,
                    const ITargetSelector& selector, HitOrder hitOrder, IRandom* random) {
  MagicTargets targets(piece->Board(), selector, magic.idToTarget, ColorableState::TryGetColour(piece),
                       random, hitOrder);
  ActivatedMagicState* state = Activate(piece, coord, magic);
  std::vector<float> countdowns;
  co_yield Search(
      state, &targets, &magic, [&] { UpdateTimedDelayedSwaps(*state, countdowns, actions.swap); },
      [&](bool onlyFalling) {
        UpdateSwapTargets(*state, targets, actions, magic.maxDelayBetweenTargets, onlyFalling);
      });
  // The search may end with countdowns still running. They get up to one more second; what is left
  // after that is not swapped.
  for (float safety = 1; safety > 0 && UpdateTimedDelayedSwaps(*state, countdowns, actions.swap);
       safety -= BoardTime::DeltaTime())
    co_yield nullptr;
  targets.Release();
  for (Piece* target : std::vector(state->attachmentTargets)) actions.attack(target);
}

}  // namespace MagicUtility

// --- a magic piece on its own -----------------------------------------------------------------------------

void Magic::PieceInitialized(Piece& piece) const {
  piece.InstallDeathSequence([this](Piece* p) { return DeathSequence(p); });
}

Step Magic::DeathSequence(Piece* piece) const {
  GameBoardBase& board = piece->Board();
  if (piece->IsBusy()) {
    engine::logError("Magic DeathSequence already busy with " + piece->Busyness.GetBusyReason());
    co_return;
  }
  if (!piece->GetCell()) co_return;
  Coord coord = piece->GetCell()->coord;
  auto& picker = *board.GetSystem<MagicColorPickerSystem>();
  MatchColors color = ChooseColor(piece, *this, picker);
  // Locking makes the picker offer another colour, if there is one, to the next magic piece and
  // keeps this colour's pieces out of clusters meanwhile.
  picker.LockColor(color);
  TargetSelectorOfColor selector(board);
  PieceLocks& locks = *board.Make<PieceLocks>();
  AttackScope* scope = board.GetSystem<AttackSystem>()->CreateAttackScope(color);
  std::vector<Coord> struck;
  auto hit = [&](Piece* target) {
    // Returns without entering the cell in `struck`, so a hit on an attachment does not reach the
    // neighbours.
    if (Piece* attachment = AttachmentOn(target))
      return scope->DirectHit(attachment, attachment->GetCell()->coord, HitType::Power, piece);
    Coord at = target->GetCell()->coord;
    struck.push_back(at);
    locks.UnlockPiecesAt(at, board.Cells);
    scope->DirectHit(target, at, HitType::Power, piece);
  };
  MagicUtility::Actions actions{
      [&](Coord at) { locks.LockPiece(board.Pieces.GetMainPieceAt(at, OnlyEnabledCells)); }, nullptr, hit};
  co_yield MagicUtility::AttackAllOfColor(piece, coord, *this, actions, selector,
                                          &board.GetSystem<PowerComboSystem>()->Random);
  // Only now: a leaf that was broken from beside would no longer protect its piece. But still in this step:
  // what falls would feel nothing.
  for (Coord at : struck)
    board.Cells.GetNeighbors(at, OnlyEnabledCells, [&](Cell* neighbour) {
      locks.UnlockPiecesAt(neighbour->coord, board.Cells);
      scope->DirectHitCell(neighbour->coord, HitType::Neighbor, nullptr);
    });
  picker.ReleaseColor(color);
  if (auto* carpets = board.GetSystem<CarpetAttackSystem>()) carpets->TryHitCell(piece->GetCell());
  locks.ReleaseAllLockedPieces();
}

// --- combinations -----------------------------------------------------------------------------------------

void MagicToAny::CreatePayload(Coord at) {
  // Payloads copy the partner unless the combination lists ids of its own, of which one is drawn
  // at random for each cell.
  std::string id = partnerId_;
  if (!payloadIds_.empty())
    id = payloadIds_[static_cast<std::size_t>(
        random_.Range(0, static_cast<std::int32_t>(payloadIds_.size())))];
  Piece* payload = gameBoard_.Pieces.CreatePieceAt(id, at);
  if (!payload) return;
  payload->States.AddState<SpawnedByMagicState>();
  // Keeps the payload busy until Run clears the state, just before its death.
  payload->Busyness.Set(gameBoard_.Make<ControlledByMagicBusyState>());
  piecesToHit_.push_back(payload);
}

void MagicToAny::Swap(Piece* piece) {
  if (!piece || !piece->GetCell()) return;
  // Our own lock goes first, so that it cannot count as busy in the check below. A piece that
  // something else keeps busy is left as it is.
  locks_.UnlockPiece(piece);
  if (piece->IsBusy()) return;
  Coord at = piece->GetCell()->coord;
  piece->States.AddState<RemovedByMagicSwapState>();
  gameBoard_.Pieces.CollectForGoal(piece);
  gameBoard_.Pieces.Remove(piece);
  CreatePayload(at);
}

Step MagicToAny::Run() {
  Pieces& pieces = gameBoard_.Pieces;
  Piece* magicPiece = MagicPiece();
  Piece* partner = magicPiece == input_.PieceFrom ? input_.PieceTo : input_.PieceFrom;
  const Magic& magic = *magicPiece->GetComponent<Magic>();
  partnerId_ = partner->Definition().id;
  partner->States.AddState<RemovedByComboState>();
  pieces.Remove(partner);
  magicPiece->SetCell(gameBoard_.Cells.GetAll(input_.Origin));

  auto& picker = *gameBoard_.GetSystem<MagicColorPickerSystem>();
  MatchColors color = ChooseColor(magicPiece, magic, picker);
  picker.LockColor(color);
  AttackScope* scope = gameBoard_.Attacking()->CreateAttackScope(MatchColors::None);
  MagicUtility::Actions actions{
      [&](Coord at) { locks_.LockPiece(pieces.GetMainPieceAt(at, OnlyEnabledCells)); },
      [this](Piece* target) { Swap(target); },
      [&](Piece* target) {
        if (Piece* attachment = AttachmentOn(target))
          scope->DirectHit(attachment, attachment->GetCell()->coord, HitType::Power, target);
      }};
  co_yield MagicUtility::SwapAllOfColor(magicPiece, input_.Origin, magic, actions, selector_, hitOrder_,
                                        &random_);
  picker.ReleaseColor(color);
  // The board may have carried it on meanwhile.
  const Coord at = magicPiece->GetCell() ? magicPiece->GetCell()->coord : input_.Origin;
  // Holds gravity off the cell while the magic piece gives way to its own payload, which joins
  // `piecesToHit_` last.
  gameBoard_.GetSystem<IGravitySystem>()->BlockCellForSeconds(at, 0.3f);
  pieces.CollectForGoal(magicPiece);
  pieces.Remove(magicPiece);
  CreatePayload(at);
  for (float left = magic.delayBeforeDetonating; left > 0; left -= BoardTime::DeltaTime()) co_yield nullptr;
  for (Piece* payload : piecesToHit_) {
    // Cleared before Die: a death sequence such as Magic's refuses a busy piece.
    if (payload->Busyness.Get<ControlledByMagicBusyState>())
      payload->Busyness.Clear<ControlledByMagicBusyState>();
    payload->Die();
    // Without staggering, all payloads die in the same step, in the order in which they were made.
    if (staggerHits_)
      for (float left = staggerMagicHitDelay; left > 0; left -= BoardTime::DeltaTime()) co_yield nullptr;
  }
  locks_.ReleaseAllLockedPieces();
}

Step MagicToMagic::Run() {
  Pieces& pieces = gameBoard_.Pieces;
  AttackScope* scope = gameBoard_.Attacking()->CreateAttackScope(MatchColors::None);
  std::vector<std::vector<Coord>> rings;  // by distance, diagonals counting one
  gameBoard_.Cells.IterateLocations(OnlyEnabledCells, [&](Coord at) {
    Coord away = at - Input.Origin;
    // From origin (3, 3) the cell (5, 4) lies 2 and 1 away and joins ring 2.
    auto ring = static_cast<std::size_t>(std::max(std::abs(away.x), std::abs(away.y)));
    if (rings.size() <= ring) rings.resize(ring + 1);
    rings[ring].push_back(at);
    locks_.LockPiece(pieces.GetMainPieceAt(at, OnlyEnabledCells));
  });
  const CarriedWay carried(gameBoard_);
  // This piece leaves its cell but is removed only at the end, because each hit names it as the
  // source.
  Input.PieceFrom->SetCell(nullptr);
  pieces.Remove(Input.PieceTo);
  State = MagicToMagicState::Combining;
  co_yield BoardTime::Wait(settings_.magicToMagicSetupDuration);
  auto& spawner = *gameBoard_.GetSystem<ISpawnerSystem>();
  // Stays set until the blast and the extra wait are over, so that no new pieces are spawned in
  // between.
  spawner.SpawningDisabled = true;
  State = MagicToMagicState::Executing;
  for (const auto& ring : rings) {
    for (Coord aim : ring) {
      const Coord at = aim + carried();
      locks_.UnlockPiecesAt(at, gameBoard_.Cells);
      scope->DirectHitCell(at, HitType::Power, Input.PieceFrom);
    }
    for (float left = settings_.magicToMagicAttackInterval; left > 0; left -= BoardTime::DeltaTime())
      co_yield nullptr;
  }
  co_yield BoardTime::Wait(settings_.magicToMagicBlockSpawningDuration);
  spawner.SpawningDisabled = false;
  pieces.Remove(Input.PieceFrom);
  locks_.ReleaseAllLockedPieces();
}

// --- the colour to take -----------------------------------------------------------------------------------

MagicColorPickerSystem::MagicColorPickerSystem(const Cells& cells, const PieceDefinitions& definitions,
                                               MatchingSystem& matching)
    : cells_(cells), matching_(matching) {
  // The first definition with a Magic component supplies the counted piece and the interval; later
  // ones are not looked at.
  for (const auto& definition : definitions.IterateDefinitions())
    if (auto* magic = definition->GetComponent<Magic>()) {
      target_ = definitions.TryGet(magic->idToTarget);
      delayBetweenColorCheck_ = magic->delayBetweenColorCheck;
      break;
    }
  // The list is complete after this loop. LockColor hands out the addresses of `ignore` in these
  // entries, so it must not grow or move afterwards.
  for (MatchColors color : MatchColorsUtility::AllColors())
    if (color != MatchColors::None)
      colors_.push_back({color, 0, false, IgnoreClusterPieceCondition([color](const Piece* p) {
                           return ShouldIgnoreClusterPiece(p, color);
                         })});
}

MagicColorPickerSystem::Counted* MagicColorPickerSystem::Find(MatchColors color) {
  for (Counted& c : colors_)
    if (c.color == color) return &c;
  return nullptr;
}

void MagicColorPickerSystem::Tick() {
  if ((currentTimer_ -= BoardTime::DeltaTime()) > 0) return;
  currentTimer_ = delayBetweenColorCheck_;
  for (Counted& c : colors_) c.count = 0;
  cells_.Iterate(OnlyEnabledCells, [this](const Cell* cell) {
    const Piece* piece = cell->GetPiece();
    if (!piece || &piece->Definition() != target_) return;
    if (Counted* c = Find(ColorableState::TryGetColour(piece))) ++c->count;
  });
  // Strictly greater, so a tie goes to the earlier colour and a count of 0 never wins. With counts
  // of 7 (targeted), 5 and 5, the first 5 is chosen; with no candidate the previous choice stands.
  const Counted* best = nullptr;
  for (const Counted& c : colors_)
    if (!c.targeted && c.count > (best ? best->count : 0)) best = &c;
  if (best) MostFrequentAvailableColor = best->color;
}

void MagicColorPickerSystem::LockColor(MatchColors color) {
  Counted* c = Find(color);
  if (c && !c->targeted) {
    c->targeted = true;
    matching_.AddIgnoreClusterCondition(&c->ignore);
  }
  // Forces Tick to recount now instead of at the next interval, so the next magic piece already
  // sees a choice without this colour, if there is one.
  currentTimer_ = 0;
  Tick();
}

void MagicColorPickerSystem::ReleaseColor(MatchColors color) {
  Counted* c = Find(color);
  if (!c || !c->targeted) return;
  c->targeted = false;
  matching_.RemoveIgnoreClusterCondition(&c->ignore);
}

bool MagicColorPickerSystem::ShouldIgnoreClusterPiece(const Piece* piece, MatchColors colorToIgnore) {
  auto* state = piece->States.GetState<ColorableState>();
  return state && state->colors == colorToIgnore;
}

}  // namespace DunmereGameBoard
