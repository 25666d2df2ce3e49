/*
 * Turns a swap of two power pieces into a running combination. PowerComboSystem looks up the pair
 * of piece ids in a table, builds a new logic object for it, prepares it, announces it through
 * ComboStarted and only then hands its coroutine to the board. The rocket, bomb and seeker
 * combinations are implemented below, and the magic ones are only created here. Prepare sets up
 * what must be in place when listeners are told, while Run does the timed work. Pieces are held
 * with locks or busy states until the logic removes them or lets them go.
 */
#include "board/powers/PowerComboSystem.h"

#include <cmath>

#include "board/kernel/BoardTime.h"
#include "board/powers/Bomb.h"
#include "board/powers/Magic.h"
#include "board/powers/PowerPieces.h"
#include "board/rules/Carpets.h"
#include "engine/core/Environment.h"
#include "foundation/fibers/FiberHelper.h"

namespace DunmereGameBoard {

TYPE(BombComboSettings)
TYPE(BombToRocketComboSettings)

PowerPieceComboType PowerPieceComboTypeOf(std::string_view a, std::string_view b) {
  using P = PowerPieceType;
  using C = PowerPieceComboType;
  // Ten rows cover each unordered pair of the four types once, so a new type needs a row with
  // every existing type and one with itself.
  static constexpr struct {
    P a, b;
    C combo;
  } pairs[] = {{P::Magic, P::Rocket, C::Magic2Rocket},   {P::Magic, P::Seeker, C::Magic2Seeker},
               {P::Magic, P::Bomb, C::Magic2Bomb},       {P::Magic, P::Magic, C::Magic2Magic},
               {P::Bomb, P::Rocket, C::Bomb2Rocket},     {P::Bomb, P::Seeker, C::Bomb2Seeker},
               {P::Bomb, P::Bomb, C::Bomb2Bomb},         {P::Seeker, P::Rocket, C::Seeker2Rocket},
               {P::Seeker, P::Seeker, C::Seeker2Seeker}, {P::Rocket, P::Rocket, C::Rocket2Rocket}};
  P first = PowerPieceTypeOf(a), second = PowerPieceTypeOf(b);
  // Both orders are tried, so a bomb with a magic piece matches the row Magic, Bomb and gives
  // Magic2Bomb. An id of another type falls through to Invalid.
  for (const auto& p : pairs)
    if ((p.a == first && p.b == second) || (p.a == second && p.b == first)) return p.combo;
  return C::Invalid;
}

PowerComboSystem::PowerComboSystem(GameBoard& gameBoard)
    : Random(*gameBoard.CreateRandom()), gameBoard_(gameBoard) {
  // The table holds factories, not logic objects, because each object keeps the input, locks and
  // state of a single run. Two combinations running at once must not share one.
  auto rockets = [this] { return gameBoard_.Make<RocketToRocket>(gameBoard_); };
  auto carry = [this] { return gameBoard_.Make<SeekerToAny>(gameBoard_); };
  auto bombRocket = [this] { return gameBoard_.Make<BombToRocket>(gameBoard_); };
  auto magic = [this](bool stagger, MagicUtility::HitOrder order, std::vector<std::string> payloads) {
    // The arguments are captured by copy because the factory is called long after this lambda has
    // returned. An empty payload list means that the targets take the partner's own kind.
    return [=, this] { return gameBoard_.Make<MagicToAny>(gameBoard_, stagger, order, payloads); };
  };
  using enum MagicUtility::HitOrder;
  // The order of the two ids within a row does not matter, since FindDefinition compares both
  // ways. With either line rocket, a magic piece draws from both "h" and "v", so its targets can
  // become a mix of the two.
  definitions_ = {
      {"v", "h", rockets},
      {"v", "v", rockets},
      {"h", "h", rockets},
      {"s", "h", carry},
      {"s", "b", carry},
      {"s", "v", carry},
      {"m", "v", magic(true, TopToBottom, {"h", "v"})},
      {"m", "b", magic(false, Unsorted, {})},
      {"m", "h", magic(true, TopToBottom, {"h", "v"})},
      {"m", "s", magic(true, Unsorted, {})},
      {"m", "m", [this] { return gameBoard_.Make<MagicToMagic>(gameBoard_); }},
      {"s", "s", [this] { return gameBoard_.Make<SeekerToSeeker>(gameBoard_); }},
      {"b", "b", [this] { return gameBoard_.Make<BombToBomb>(gameBoard_); }},
      {"b", "v", bombRocket},
      {"b", "h", bombRocket},
  };
}

// Returns null for a pair without a row. The pointer leads into definitions_, so it stays valid
// only while that vector is left unchanged after construction.
const PowerComboSystem::ComboDefinition* PowerComboSystem::FindDefinition(const Piece* a,
                                                                          const Piece* b) const {
  std::string_view first = a->Definition().id, second = b->Definition().id;
  for (const ComboDefinition& d : definitions_)
    if ((d.type0 == first && d.type1 == second) || (d.type0 == second && d.type1 == first)) return &d;
  return nullptr;
}

// Each failed check logs and returns before anything on the board has changed. PieceFrom and
// PieceTo keep the order of the arguments, and the logic classes sort out for themselves which
// piece plays which part.
void PowerComboSystem::DoCombo(Piece* fromPiece, Piece* toPiece) {
  if (!fromPiece || !toPiece) return engine::logError("Attempting to use a null  piece a power combo");
  // Both cells are dereferenced below for the two coordinates, so a detached piece has to be
  // turned away here.
  if (!fromPiece->GetCell() || !toPiece->GetCell())
    return engine::logError("Attempting to use detached piece a power combo");
  const ComboDefinition* definition = FindDefinition(fromPiece, toPiece);
  if (!definition) return engine::logError("Null combo definition");
  auto* input = gameBoard_.Make<ComboLogicInput>(fromPiece, toPiece, toPiece->GetCell()->coord,
                                                 fromPiece->GetCell()->coord);
  IComboLogic* logic = definition->CreateLogic();
  // Prepare must come before ComboStarted, because listeners may ask the logic for what it builds,
  // such as RocketState(). It may also already have taken a piece off the board, as BombToBomb
  // does with PieceFrom.
  logic->Prepare(*input);
  ComboStarted({logic, *input});
  gameBoard_.RunLogic(RunComboLogic(logic));
}

Step PowerComboSystem::RunComboLogic(IComboLogic* logic) {
  // A counter and not a flag, since combinations can overlap: with two running, the end of the
  // first leaves 1 and HasLogicRunning() stays true.
  ++running_;
  co_yield logic->Run();
  --running_;
}

// --- rockets and bombs ----------------------------------------------------------------------------------

namespace {

// Two heads from a cell, one each way.
void AddTwoHeadsForLine(ActiveRocketState& state, Coord dir, Coord origin, AttackScope* scope,
                        GameBoardBase& board, const CustomBattleAttackDamage* damage) {
  for (Coord d : {dir, -dir}) state.heads.push_back(board.Make<RocketHead>(d, origin, board, scope, damage));
}

// Expects at least one of the two to be a rocket. PieceTo is returned unchecked when PieceFrom is
// not one.
const Piece* RocketOf(const ComboLogicInput& input) {
  return input.PieceFrom->GetComponent<Rocket>() ? input.PieceFrom : input.PieceTo;
}

}  // namespace

void RocketToRocket::Prepare(const ComboLogicInput& input) {
  input_ = input;
  AttackScope* scope = gameBoard_.Attacking()->CreateAttackScope(MatchColors::None);
  auto* damage = input.PieceFrom->GetComponent<CustomBattleAttackDamage>();
  state_ = gameBoard_.Make<ActiveRocketState>(input.PieceFrom->GetComponent<Rocket>());
  AddTwoHeadsForLine(*state_, Coord::Left, input.Origin, scope, gameBoard_, damage);
  AddTwoHeadsForLine(*state_, Coord::Up, input.Origin, scope, gameBoard_, damage);
  // Both pieces share one state, which holds all four heads.
  input.PieceFrom->Busyness.Set(state_);
  input.PieceTo->Busyness.Set(state_);
}

Step RocketToRocket::Run() {
  // The heads still pass where one of the two came from.
  gameBoard_.GetSystem<IGravitySystem>()->BlockCellForSeconds(input_.SwappedFrom, 0.3f);
  for (Piece* piece : {input_.PieceFrom, input_.PieceTo}) {
    gameBoard_.Pieces.CollectForGoal(piece);
    gameBoard_.Pieces.Remove(piece);
  }
  // The pieces are gone by now, so the movement curve is read through the state.
  co_yield RocketHeadUtility::RunRocketHeads(state_, state_->definition->movementCurve, &gameBoard_);
}

void BombToBomb::Prepare(const ComboLogicInput& input) {
  activePiece_ = input.PieceTo;
  origin_ = input.Origin;
  // Marked before the removal, so that whatever reacts to Remove can already see the state on the
  // piece.
  input.PieceFrom->States.AddState<RemovedByComboState>();
  gameBoard_.Pieces.Remove(input.PieceFrom);
  constexpr float untilTheCorners = 0.1f;  // are hit, too: they lie farther away than the sides
  // Gravity is held from the preparation on, so the block has to span the build-up as well as the
  // blast. With the default build-up of 0.8 the call gets 0.9 seconds.
  BombUtility::BlockGravityAtCellsForSeconds(
      origin_, settings_.blastSize, settings_.buildupTime + untilTheCorners, settings_.blastUnitPerSecond,
      *gameBoard_.GetSystem<IGravitySystem>());
  input.PieceTo->Busyness.Set(gameBoard_.Make<BombToBombBusyState>());
}

Step BombToBomb::Run() {
  // The active piece stays on the board at first; BombUtility::Run decides through the callback
  // when it is removed.
  co_yield BombUtility::Run(
      activePiece_, origin_, settings_.buildupTime, settings_.blastUnitPerSecond,
      [this](Piece* piece) { gameBoard_.Pieces.Remove(piece); }, settings_.blastSize);
}

void BombToRocket::Prepare(const ComboLogicInput& input) {
  input_ = input;
  for (Piece* piece : {input.PieceFrom, input.PieceTo}) locks_.LockPiece(piece);
  const Piece* rocket = RocketOf(input);
  auto* damage = rocket->GetComponent<CustomBattleAttackDamage>();
  AttackSystem& attack = *gameBoard_.Attacking();
  AttackScope *rows = attack.CreateAttackScope(MatchColors::None),
              *columns = attack.CreateAttackScope(MatchColors::None);
  state_ = gameBoard_.Make<ActiveRocketState>(rocket->GetComponent<Rocket>());
  // For an origin of (5, 5) the row heads start at (5, 4), (5, 5) and (5, 6), and the column heads
  // at (4, 5), (5, 5) and (6, 5). With two heads per line that makes twelve. Rows and columns each
  // have an attack scope of their own.
  for (std::int32_t i = -1; i <= 1; ++i)
    AddTwoHeadsForLine(*state_, Coord::Left, input.Origin + Coord(0, i), rows, gameBoard_, damage);
  for (std::int32_t i = -1; i <= 1; ++i)
    AddTwoHeadsForLine(*state_, Coord::Up, input.Origin + Coord(i, 0), columns, gameBoard_, damage);
}

Step BombToRocket::Run() {
  co_yield BoardTime::Wait(settings_.buildupTime);
  // The locks taken in Prepare last through the build-up and are given up just before both pieces
  // are removed.
  locks_.ReleaseAllLockedPieces();
  gameBoard_.Pieces.Remove(input_.PieceFrom);
  gameBoard_.Pieces.Remove(input_.PieceTo);
  co_yield RocketHeadUtility::RunRocketHeads(state_, state_->definition->movementCurve, &gameBoard_);
}

// --- seekers --------------------------------------------------------------------------------------------

engine::Vec2 SeekerToSeeker::GetHoverTargetPositionForSeeker(int seeker, int count) const {
  // Spreads the seekers evenly on a circle around the origin. With a count of 4, seeker 1 gets 90
  // degrees and hovers straight along the y axis; with 6 the step is 60 degrees. The count must
  // not be 0.
  float angle = engine::radians(360.0f / static_cast<float>(count) * static_cast<float>(seeker));
  return input_.Origin.ToVector2() +
         engine::Vec2{std::cos(angle), std::sin(angle)} * settings_.hoverDistanceFromOrigin;
}

Step SeekerToSeeker::Run() {
  Pieces& pieces = gameBoard_.Pieces;
  IGravitySystem& gravity = *gameBoard_.GetSystem<IGravitySystem>();
  auto* targets = gameBoard_.GetSystem<PowerTargetEvaluation>();
  // One frame's worth of blocking keeps the cell from being refilled while the steps below are
  // still working on the surroundings.
  gravity.BlockCellForSeconds(input_.SwappedFrom, BoardTime::DeltaTime());
  if (auto* carpets = gameBoard_.GetSystem<CarpetAttackSystem>()) carpets->TryHitCoord(input_.Origin);
  input_.PieceFrom->SetCell(nullptr);
  input_.PieceTo->SetCell(nullptr);
  gravity.BlockCellForSeconds(input_.Origin, BoardTime::DeltaTime());
  SeekerUtility::DoNeighbourDamage(input_.Origin, gameBoard_, input_.PieceFrom);
  auto* locks = gameBoard_.Make<PieceLocks>();

  std::vector<Piece*> seekers{input_.PieceFrom, input_.PieceTo};
  for (Piece* piece : seekers) piece->Busyness.Set(gameBoard_.Make<ActivatedSeekerState>(input_.Origin));
  // Together with the two swapped pieces this makes four or six seekers. The count for the hover
  // circle is taken later from the list, so a seeker that could not be created leaves no gap.
  int extra = gameBoard_.GetSystem<SeekerSystem>()->DoubleSeekersEnabled ? 4 : 2;
  for (int i = 0; i < extra; ++i)
    if (Piece* piece = SeekerUtility::CreateFlyingSeeker(input_.PieceFrom, input_.Origin))
      seekers.push_back(piece);

  SeekerUtility::Callbacks callbacks{
      [targets](ActivatedSeekerState* s, Piece* p) { s->target = targets->FindBestTarget(p, nullptr); },
      [locks, &pieces](Coord at) { locks->LockPiece(pieces.GetMainPieceAt(at, OnlyEnabledCells)); },
      [locks, &pieces](Coord at, Piece* p) {
        // The target is unlocked before it is hit, and the seeker is removed last because
        // HitTarget still needs it.
        locks->UnlockPiecesAt(at, pieces.Cells);
        SeekerUtility::HitTarget(at, p);
        pieces.Remove(p);
      }};
  std::vector<Step> flights;
  int count = static_cast<int>(seekers.size());
  for (int i = 0; i < count; ++i) {
    Piece* seeker = seekers[static_cast<std::size_t>(i)];
    flights.push_back(SeekerUtility::RunSeeker(seeker->Busyness.Get<ActivatedSeekerState>(), seeker,
                                               &settings_, GetHoverTargetPositionForSeeker(i, count),
                                               callbacks));
  }
  co_yield FiberHelper::RunParallel(std::move(flights));
  // Frees whatever the flights locked and did not unlock by a hit. All of them share this one set
  // of locks.
  locks->ReleaseAllLockedPieces();
}

// SeekerPiece, PayloadPiece and State are filled in here and not in Prepare, so they are still
// null while ComboStarted is being raised.
Step SeekerToAny::Run() {
  Pieces& pieces = gameBoard_.Pieces;
  auto* targets = gameBoard_.GetSystem<PowerTargetEvaluation>();
  bool fromIsSeeker = input_.PieceFrom->GetComponent<Seeker>() != nullptr;
  SeekerPiece = fromIsSeeker ? input_.PieceFrom : input_.PieceTo;
  PayloadPiece = fromIsSeeker ? input_.PieceTo : input_.PieceFrom;
  // Until what stands around has been hit, nothing falls into the cells that the two leave.
  for (Coord at : {input_.SwappedFrom, input_.Origin})
    gameBoard_.GetSystem<IGravitySystem>()->BlockCellForSeconds(at, BoardTime::DeltaTime());
  PayloadPiece->SetCell(nullptr);
  auto* payloadInfo = PayloadPiece->States.AddState<SeekerPayload>();
  // Needs the seeker's cell, so the seeker is detached only further down, after the neighbours
  // have been damaged. The payload has already left its cell.
  if (auto* carpets = gameBoard_.GetSystem<CarpetAttackSystem>()) carpets->TryHitCell(SeekerPiece->GetCell());
  State = SeekerPiece->Busyness.Set(gameBoard_.Make<ActivatedSeekerState>(input_.Origin));
  SeekerUtility::DoNeighbourDamage(input_.Origin, gameBoard_, SeekerPiece);
  AttackScope* scope = gameBoard_.Attacking()->CreateAttackScope(MatchColors::None);
  auto* locks = gameBoard_.Make<PieceLocks>();
  SeekerPiece->SetCell(nullptr);

  SeekerUtility::Callbacks callbacks{
      [targets, payload = PayloadPiece](ActivatedSeekerState* s, Piece* p) {
        // The payload is passed along so that the choice of target can depend on what is being
        // carried.
        s->target = targets->FindBestTarget(p, payload);
      },
      [locks, &pieces](Coord at) { locks->LockPiece(pieces.GetMainPieceAt(at, OnlyEnabledCells)); },
      [locks, &pieces, scope, payloadInfo, payload = PayloadPiece, carrier = SeekerPiece](Coord at,
                                                                                          Piece* p) {
        // Set before the hit, so the payload's state already names the cell when DirectHit runs.
        // With two seekers each arrival overwrites it with its own cell.
        payloadInfo->Target = at;
        locks->UnlockPiecesAt(at, pieces.Cells);
        scope->DirectHit(payload, at, HitType::Power, carrier);
        pieces.Remove(p);
      }};
  engine::Vec2 hover = SeekerUtility::HoverPointTowardsCentre(gameBoard_.Cells, input_.Origin,
                                                              settings_.hoverDistanceFromOrigin);
  std::vector<Step> flights{SeekerUtility::RunSeeker(State, SeekerPiece, &settings_, hover, callbacks)};
  // The second seeker uses the same callbacks and hover point, so it delivers the same payload
  // piece to the target it reaches.
  if (gameBoard_.GetSystem<SeekerSystem>()->DoubleSeekersEnabled)
    if (Piece* second = SeekerUtility::CreateFlyingSeeker(SeekerPiece, input_.Origin))
      flights.push_back(SeekerUtility::RunSeeker(second->Busyness.Get<ActivatedSeekerState>(), second,
                                                 &settings_, hover, callbacks));
  co_yield FiberHelper::RunParallel(std::move(flights));
  locks->ReleaseAllLockedPieces();
}

}  // namespace DunmereGameBoard
