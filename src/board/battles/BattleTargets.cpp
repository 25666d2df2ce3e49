/*
 * Runs the targets of a battle from stage to stage. Loading checks every stage and enters the
 * first, and each target gets a collider in the bullet simulation, paired with its piece so that
 * hits can be traced back. A target leaves the living list and loses its collider as soon as its
 * death starts. Once no target is left, the next tick enters the following stage. Bullets arrive
 * through the simulation's listener call, other attacks through the composite resolver.
 */
#include "board/battles/BattleTargets.h"

#include <fmt/format.h>

#include <algorithm>

#include "board/kernel/BoardSerializer.h"
#include "board/kernel/BoardTime.h"
#include "board/powers/Rocket.h"

namespace DunmereGameBoard {

TYPE(BattleTarget)

BattleTargetSystem::BattleTargetSystem(GameBoard& gameBoard, CompositeAttackResolver& compositeAttackResolver,
                                       IBulletHitLogic& bulletHitLogic,
                                       IBattleWorldFactory& battleWorldFactory,
                                       DunmereGameBoard::BulletSimulation& bulletSimulation)
    : gameBoard_(gameBoard),
      compositeAttackResolver_(compositeAttackResolver),
      bulletHitLogic_(bulletHitLogic),
      battleWorldFactory_(battleWorldFactory),
      bulletSimulation_(bulletSimulation) {}

void BattleTargetSystem::LoadLevelData(const LevelData& levelData) {
  battleWorld_ = battleWorldFactory_.Create(levelData);
  bulletSimulation_.AddListener(this);
  compositeAttackResolver_.AddAttackResolver(this);
  boardHeight_ = levelData.Board.Height;
  if (!battleWorld_ || battleWorld_->Stages.empty()) throw engine::Error("No battle stages set up!");
  // What can't be a target is told now, not in the middle of the battle.
  for (const BattleStage& stage : battleWorld_->Stages)
    for (const PieceData& target : stage.BattleTargetPieces) DefinitionOf(target);
  MoveToStage(battleWorld_->Stages.front());
}

const PieceDefinition& BattleTargetSystem::DefinitionOf(const PieceData& target) const {
  // Both an unknown id and a piece without the BattleTarget component are refused, so callers may
  // rely on the component.
  const PieceDefinition* definition = gameBoard_.PieceDefinitionDatabase.TryGet(target.Id);
  if (!definition || !definition->HasComponent<BattleTarget>())
    throw engine::Error(fmt::format("\"{}\" can't be a target of a battle", target.Id));
  constexpr std::int32_t furthest = BoardSerializer::LargestSide;
  // Widened first, because the absolute value of the lowest 32-bit number does not fit in 32 bits.
  if (std::abs(std::int64_t{target.X}) > furthest || std::abs(std::int64_t{target.Y}) > furthest)
    throw engine::Error(fmt::format("The battle target \"{}\" stands too far away", target.Id));
  return *definition;
}

void BattleTargetSystem::MoveToStage(const BattleStage& stage) {
  // Set before the targets are added, so that listeners of PieceAdded already see the new stage.
  currentStage_ = &stage;
  battleTargetPieces_.clear();
  for (const PieceData& target : stage.BattleTargetPieces) AddPiece(target);
  StageChanged();
}

void BattleTargetSystem::AddPiece(const PieceData& pieceData) {
  Piece* piece = gameBoard_.Make<Piece>(DefinitionOf(pieceData), gameBoard_);
  BoardSerializer::DeserializePieceData(pieceData, *piece);
  auto* state = piece->States.GetState<BattleTargetState>();
  // The fields are written directly, so PositionChanged is not raised for the first placement.
  state->X = pieceData.X;
  state->Y = pieceData.Y;
  battleTargetPieces_.push_back(piece);
  piece->InitializeCellOccupancy();
  PieceAdded(piece);
  // Tied to the start of the death, not its end, so a dying target can't catch further bullets.
  piece->DeathSequenceStarted.add([this, piece] { RemovePiece(piece); });
  auto* collider = gameBoard_.Make<BulletCollider>();
  colliders_.push_back({piece, collider});
  bulletSimulation_.AddCollider(collider);
  // Must follow the entry in colliders_, since the bounds are set on the collider found there.
  UpdateColliderBounds(piece);
}

void BattleTargetSystem::RemovePiece(Piece* piece) {
  BulletCollider* collider = PieceToCollider(piece);
  // A piece without a collider has already been taken out, so a second call changes nothing and
  // raises no event.
  if (!collider) return;
  bulletSimulation_.RemoveCollider(collider);
  std::erase_if(colliders_, [piece](const Collider& c) { return c.piece == piece; });
  std::erase(battleTargetPieces_, piece);
  // Clears out those whose death is over, so the list does not grow through the whole battle.
  std::erase_if(dying_, [](const Piece* p) { return p->IsRemoved(); });
  dying_.push_back(piece);
  PieceRemoved(piece);
}

bool BattleTargetSystem::IsFighting() const {
  return !bulletSimulation_.Bullets().empty() ||
         std::ranges::any_of(dying_, [](const Piece* p) { return !p->IsRemoved(); });
}

float BattleTargetSystem::GetColliderOffset() const {
  // With a height of 9 this is 8.75: counted from 0, the top row is 8 and ends at 8.5, and the gap
  // of 0.25 follows.
  return static_cast<float>(boardHeight_) + BOARD_HEIGHT_OFFSET - 0.5f;
}

void BattleTargetSystem::UpdateColliderBounds(const Piece* piece) {
  BulletCollider* collider = PieceToCollider(piece);
  if (!collider) return;
  const auto& s = *piece->States.GetState<BattleTargetState>();
  // With an offset of 8.75, a target at X 3, Y 1 that is 2 wide and 1 high starts at 2.5 and 9.75.
  // The half cell is taken off because whole numbers are the middles of cells.
  collider->SetBounds({static_cast<float>(s.X) - 0.5f, GetColliderOffset() + static_cast<float>(s.Y),
                       static_cast<float>(s.Width), static_cast<float>(s.Height)});
}

BulletCollider* BattleTargetSystem::PieceToCollider(const Piece* piece) const {
  auto found = std::ranges::find(colliders_, piece, &Collider::piece);
  return found == colliders_.end() ? nullptr : found->collider;
}

Piece* BattleTargetSystem::ColliderToPiece(const BulletCollider* collider) const {
  auto found = std::ranges::find(colliders_, collider, &Collider::collider);
  return found == colliders_.end() ? nullptr : found->piece;
}

void BattleTargetSystem::Tick() {
  bulletSimulation_.Tick(BoardTime::DeltaTime());
  // Bullets move first, so a stage whose last target starts to die in this step is followed by the
  // next one in the same tick.
  if (!battleTargetPieces_.empty() || !battleWorld_) return;
  // The index comes from the address, so currentStage_ must point into Stages and that vector must
  // not be changed during the battle. After the last stage nothing more is entered.
  auto next = static_cast<std::size_t>(currentStage_ - battleWorld_->Stages.data()) + 1;
  if (next < battleWorld_->Stages.size()) MoveToStage(battleWorld_->Stages[next]);
}

void BattleTargetSystem::BulletHit(Piece* bullet, BulletCollider* collider) {
  // Done before the test below, so the bullet is spent whether or not it may do harm.
  bulletSimulation_.ScheduleKillBullet(bullet);
  if (stageEventData_.AttackEnabled())
    bulletHitLogic_.TryResolveBulletAttack(
        bullet, collider, [this](const BulletCollider* hit) { return ColliderToPiece(hit); });
}

bool BattleTargetSystem::TryResolveAttack(const CellAttackInfo& attack, HitInfo& result) {
  // Cleared first, so a caller never reads an old hit after a false return.
  result = {};
  BulletCollider* collider = nullptr;
  if (!bulletSimulation_.TryFindCollider(attack.at, collider)) return false;
  Piece* target = ColliderToPiece(collider);
  HitInfo hit;
  if (!target || !bulletHitLogic_.TryResolveNonBulletAttack(target, attack, hit)) return false;
  if (auto* head = dynamic_cast<RocketHead*>(attack.attacker)) {
    // One that comes from outside ends here; one that starts within the target hits it only there.
    BulletCollider* start = nullptr;
    // For a rocket that starts at (3, 9) in a target two cells wide, the hit at (3, 9) keeps its
    // damage and the one at (4, 9) gets 0.
    if (!bulletSimulation_.TryFindCollider(head->Origin, start) || ColliderToPiece(start) != target)
      head->IsStopped = true;
    else if (attack.at != head->Origin)
      hit.damage = 0;
  }
  // A hit with its damage set to 0 is still reported as resolved.
  result = hit;
  return true;
}

}  // namespace DunmereGameBoard
