/*
 * Connects the battle's simulation with the arena found in the sea scene. OnGameBoardChange finds
 * the arena, subscribes to the target system and then runs the current stage and targets through
 * the same handlers that later events use. After that, stage changes reparent the targets and
 * start a fiber, new pieces get a visual, and the bullet callbacks keep the list that frame()
 * positions. LeaveArena ends the fiber and subscriptions and clears the arena pointer, both when
 * assets are unloaded and when the board leaves.
 */
#include "boardview/battles/BattleVisualSystem.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/core/Errors.h"
#include "foundation/fibers/FiberHelper.h"

namespace DunmereGameBoard {

TYPE(BattleVisualSystem)

void DefaultVisualBulletPositioner::PositionBullet(VisualPiece& visualBullet,
                                                   const BulletState& bulletState) {
  Place* place = visualBullet.place();
  // Takes x and y from the simulation and keeps the depth the visual already has.
  place->setPosition({bulletState.Position, place->position().z});
}

void BattleVisualSystem::OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) {
  gameBoard_ = &gameBoard;
  visualBoard_ = &visualBoard;
  battleTargetSystem_ = gameBoard.GetSystem<DunmereGameBoard::BattleTargetSystem>();
  // IsEnabled reads battleTargetSystem_, so that must be set first. A board without battle stages
  // gets no arena and no subscriptions.
  if (!IsEnabled()) return;
  // May throw, and so comes before the listener is added and the events are subscribed.
  CreateArena();
  battleTargetSystem_->BulletSimulation().AddListener(this);
  stageChanged_ = battleTargetSystem_->StageChanged.add([this] { OnStageChanged(); });
  // Resets the piece counter, so it has to run before the loop below hands out indexes.
  OnStageChanged();
  // Walks a copy, so the system's own list may change while visuals are made.
  for (Piece* piece : std::vector(battleTargetSystem_->BattleTargetPieces())) OnPieceAdded(piece);
  pieceAdded_ = battleTargetSystem_->PieceAdded.add([this](Piece* piece) { OnPieceAdded(piece); });
}

void BattleVisualSystem::OnGameBoardLeaving(GameBoard&, VisualBoard&) {
  LeaveArena();
  // The same condition as for adding the listener in OnGameBoardChange.
  if (IsEnabled()) battleTargetSystem_->BulletSimulation().RemoveListener(this);
  visualBullets_.clear();
}

void BattleVisualSystem::LeaveArena() {
  fiber_.Terminate();
  stageChanged_.remove();
  pieceAdded_.remove();
  // The PositionChanged callbacks belong to the visuals and aren't removed here. They test this
  // pointer, and clearing it is what stops them.
  arena_ = nullptr;
}

// The board still ticks while the level's view leaves, and the sea scene would take the targets with it.
Step BattleVisualSystem::UnloadAssets(VisualBoard& visualBoard) {
  // This is a plain function and no coroutine: the work is done when the call returns, before
  // anyone runs the step it hands back.
  LeaveArena();
  for (VisualPiece* visual : visualBoard.IterateVisualPieces())
    if (visual->Piece().States.HasState<BattleTargetState>()) {
      visual->object()->setActive(false);
      visual->place()->setParent(visualBoard.BoardRoot());
    }
  return FiberHelper::RunSerial({});
}

// False without a target system, without a battle world, or with no stages. Code that reads
// BattleWorld directly, such as StageIndex, relies on this having been true.
bool BattleVisualSystem::IsEnabled() const {
  const IBattleWorld* world = battleTargetSystem_ ? battleTargetSystem_->BattleWorld() : nullptr;
  return world && !world->Stages.empty();
}

std::string BattleVisualSystem::MarinescapeId() const {
  const auto* data = visualMarinescapeSystem ? visualMarinescapeSystem->Data() : nullptr;
  return data ? data->MarinescapeId : std::string();
}

void BattleVisualSystem::CreateArena() {
  const auto* scene = visualMarinescapeSystem ? visualMarinescapeSystem->Marinescape() : nullptr;
  arena_ = scene ? scene->ComponentRetriever()->GetComponent<IBattleArena>() : nullptr;
  if (!arena_)
    throw engine::Error(
        fmt::format("No IBattleArea implemented in Environment with id '{}', this environment "
                    "cannot be used for battle!",
                    MarinescapeId()));
  const auto stages = static_cast<std::int32_t>(battleTargetSystem_->BattleWorld()->Stages.size());
  // An arena may have stages to spare: a world of 3 stages runs in an arena of 4, but throws in
  // one of 2.
  if (stages > arena_->StageCount())
    throw engine::Error(fmt::format("{} does not have {} Stages", MarinescapeId(), stages));
  arena_->BattleStarted(*this);
}

std::int32_t BattleVisualSystem::StageIndex() const {
  // The difference of two pointers, so CurrentStage must point into the Stages vector. A pointer
  // to its third element gives 2.
  return static_cast<std::int32_t>(battleTargetSystem_->CurrentStage() -
                                   battleTargetSystem_->BattleWorld()->Stages.data());
}

void BattleVisualSystem::OnStageChanged() {
  stagePieceIndex_ = 0;
  const std::int32_t stage = StageIndex();
  // Moves targets that already have a visual. The others are parented when OnPieceAdded makes
  // theirs.
  for (Piece* piece : battleTargetSystem_->BattleTargetPieces())
    if (VisualPiece* visual = visualBoard_->GetVisualPiece(piece))
      arena_->ParentVisualPiece(*visual, *piece->States.GetState<BattleTargetState>(), stage);
  fiber_.Start(AnimateStage(stage));
  // Stepped at once, so that attacks are disabled within this call instead of at the next frame.
  fiber_.Step();
}

void BattleVisualSystem::OnPieceAdded(Piece* piece) {
  VisualPiece* visual = visualBoard_->CreateVisualPiece(piece);
  if (!visual) return;
  auto* state = piece->States.GetState<BattleTargetState>();
  const std::int32_t stage = StageIndex();
  arena_->ParentVisualPiece(*visual, *state, stage);
  if (auto* indexed = visual->object()->get<IVisualBattleTargetIndex>()) indexed->SetIndex(stagePieceIndex_);
  arena_->MoveVisualPiece(*visual, *state, stage);
  // The subscription is tied to the visual, which can outlast the arena, hence the test inside.
  state->PositionChanged.add(Ref<VisualPiece>(visual), [this, visual, state, stage](Coord) {
    if (arena_) arena_->MoveVisualPiece(*visual, *state, stage);
  });
  // Reached just by pieces with a visual: if the second of three has none, the first and third get
  // 0 and 1. Visuals that don't take an index are counted, too.
  ++stagePieceIndex_;
}

// Bullets that arrive while the arena turns to another stage hit nothing.
Step BattleVisualSystem::AnimateStage(std::int32_t stageIndex) {
  BattleStageEventData& events = battleTargetSystem_->StageEventData();
  events.DisableAttack();
  // Registered right after attacks are disabled, so that they come back even when the fiber is
  // terminated halfway through the turn.
  co_yield Fiber::OnExit{[&events] { events.EnableAttack(); }};
  co_yield arena_->AnimateToStage(stageIndex);
}

void BattleVisualSystem::frame() {
  fiber_.Step();
  if (!BulletPositioner) return;
  for (const ShownBullet& bullet : visualBullets_)
    BulletPositioner->PositionBullet(*bullet.Visual, *bullet.Bullet->States.GetState<BulletState>());
}

void BattleVisualSystem::ModifyBoardRect(GameBoard& gameBoard, VisualBoard& visualBoard, Rect& rect) {
  // An overrider replaces the whole calculation, and is asked even when there is no battle.
  if (BoardRectModifierOverrider)
    return BoardRectModifierOverrider->ModifyBoardRect(gameBoard, visualBoard, rect);
  if (!IsEnabled()) return;
  std::int32_t maxHeight = 0;
  for (const Piece* piece : battleTargetSystem_->BattleTargetPieces()) {
    const auto& state = *piece->States.GetState<BattleTargetState>();
    // The highest top edge counts, not the tallest target: Y 4 with height 2 reaches 6 and beats Y
    // 0 with height 5. With no targets the rect doesn't grow.
    maxHeight = std::max(maxHeight, state.Y + state.Height);
  }
  engine::logInfo(fmt::format("BattleTargetSystem, max height {}", maxHeight));
  rect.height += static_cast<float>(maxHeight);
}

void BattleVisualSystem::OnBoardRealigned() {
  if (!gameBoard_ || !anchor || !boardReferenceFrame) return;
  Place* root = visualBoard_->BoardRoot();
  const float rows = static_cast<float>(gameBoard_->Cells.Rows());
  // The upper edge of the board in its own space: the row count plus the fixed offset, at the
  // anchor's present depth.
  Vec3 edge = root->pointToWorld(
      {0, rows + DunmereGameBoard::BattleTargetSystem::BOARD_HEIGHT_OFFSET, anchor->position().z});
  if (root->parent()) edge = root->parent()->pointFromWorld(edge);
  // The edge, now relative to the root's parent, is read as a point of boardReferenceFrame. That
  // carries the board's layout over to wherever the frame stands.
  anchor->setWorldPosition(boardReferenceFrame->pointToWorld(edge));
  anchor->setScale(root->scale());
  // Raised last, so listeners find the anchor at its new place and scale.
  AnchorMoved();
}

void BattleVisualSystem::BulletCreated(Piece* bullet) {
  VisualPiece* visual = visualBoard_->CreateVisualPiece(bullet);
  if (!visual) return;
  visualBullets_.push_back({bullet, visual});
  VisualBulletCreated(*visual);
}

void BattleVisualSystem::BulletKilled(Piece* bullet) {
  auto shown = std::ranges::find(visualBullets_, bullet, &ShownBullet::Bullet);
  // Told before the board handles the piece's end, while listeners can still use the visual. A
  // bullet that got no visual isn't in the list and is passed over.
  if (shown != visualBullets_.end()) VisualBulletKilled(*shown->Visual);
  visualBoard_->HandlePieceDestroyed(bullet);
  // Compares the pointer without following it, since the piece has been handed over as destroyed.
  std::erase_if(visualBullets_, [bullet](const ShownBullet& b) { return b.Bullet == bullet; });
}

}  // namespace DunmereGameBoard
