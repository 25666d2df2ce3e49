/*
 * Shows a game board: it keeps visuals for the pieces, drives the board's steps and turns the
 * pointer into moves. Initialize supplies the camera, the pool and the swap detector; SetGameBoard
 * then ties the visuals to the board's events for added and removed pieces. From then on fixedStep
 * advances the board and updates the visuals, while frame draws between steps and looks for a tap
 * or a drag. A tap goes straight to the board; a drag runs as a fiber that slides the pieces, asks
 * whether it is a move, and slides them back if not.
 */
#include "boardview/core/VisualBoard.h"

#include <algorithm>
#include <cmath>

#include "board/rules/Formations.h"
#include "boardview/core/Feedback.h"
#include "boardview/core/SwapDetector.h"
#include "boardview/core/VisualMagicRaySystem.h"
#include "engine/core/App.h"
#include "engine/input/Input.h"
#include "foundation/fibers/FiberHelper.h"

namespace DunmereGameBoard {

void VisualBoard::fields(engine::Fields& f) {
  f("settings", settings_), f("swapSettings", swapSettings_), f("boardRoot", boardRoot_);
}

TYPE(VisualBoard)

VisualBoard::VisualBoard() = default;

VisualBoard::~VisualBoard() = default;

void VisualBoard::Initialize(std::unique_ptr<IVisualBoardPool> pool, engine::Camera* boardCamera,
                             std::shared_ptr<const LevelData> levelData,
                             const IPerformanceTierProvider& performanceTierProvider) {
  // Only the address is kept, so the provider must outlive the board's use of it.
  performanceTierProvider_ = &performanceTierProvider;
  pool_ = std::move(pool);
  boardCamera_ = boardCamera;
  levelData_ = std::move(levelData);
  swapDetector_ = std::make_unique<SwapDetector>(*this);
  // May be null; the conversions between world and board then use no offset.
  offsetSystem_ = object()->get<IVisualPositionOffsetSystem>();
}

void VisualBoard::SetGameBoard(GameBoard& newGameBoard) {
  // The systems hear of the change while the old board and its visuals are still in place. The old
  // subscriptions go next, so that nothing the old board does reaches the visuals being cleared.
  if (gameBoard_)
    for (VisualSystem* system : object()->getAll<VisualSystem>())
      system->OnGameBoardLeaving(*gameBoard_, *this);
  added_.remove();
  removed_.remove();
  for (VisualPiece* piece : std::exchange(pieces_, {})) engine::destroyNow(piece->object());
  byPiece_.clear();
  gameBoard_ = &newGameBoard;
  neighborCache_ = std::make_unique<NeighborCache>(newGameBoard, OnlyEnabledCells);
  neighborCache_->Build();
  auto rows = static_cast<float>(std::max(1, newGameBoard.Cells.Rows())),
       columns = static_cast<float>(std::max(1, newGameBoard.Cells.Columns()));
  // With 10 rows and 8 columns the row step is 0.1 and the column step -0.0125, so the 7 steps
  // across a row add up to 0.0875 in size, less than one row step.
  verticalDepthSortIncrement_ = 1 / rows;
  horizontalDepthSortIncrement_ = -(1 / rows) / columns;
  removed_ = newGameBoard.Pieces.PieceRemoved.add(Ref<VisualBoard>(this),
                                                  [this](Piece* piece) { HandlePieceDestroyed(piece); });
  added_ = newGameBoard.Pieces.PieceAdded.add(Ref<VisualBoard>(this),
                                              [this](Piece* piece) { CreateVisualPiece(piece); });
  // Walks a copy, since the board's list may change while visuals are made; a piece added
  // meanwhile comes in through PieceAdded, subscribed just above.
  for (Piece* piece : std::vector(newGameBoard.Pieces.PiecesList())) CreateVisualPiece(piece);
  for (VisualSystem* system : object()->getAll<VisualSystem>())
    system->OnGameBoardChange(newGameBoard, *this);
  GameBoardChanged();
}

Step VisualBoard::LoadAssets() {
  // Collected first and then run side by side, so that one slow loader doesn't hold up the others.
  std::vector<Step> steps;
  for (auto* loader : object()->getAllBelow<IVisualBoardAssetLoader>(true))
    steps.push_back(loader->LoadAssets(*this));
  co_yield FiberHelper::RunParallel(std::move(steps));
}

Step VisualBoard::UnloadAssets() {
  std::vector<Step> steps;
  for (auto* loader : object()->getAllBelow<IVisualBoardAssetLoader>(true))
    steps.push_back(loader->UnloadAssets(*this));
  co_yield FiberHelper::RunParallel(std::move(steps));
}

// Copies the first template with this id and puts it under the board root, in the board's layer.
// Without a match it logs an error and answers null, and the piece gets no visual.
VisualPiece* VisualBoard::CreateVisualPieceInstance(std::string_view id) {
  for (const auto& candidate : settings_->visualPieces)
    if (candidate && candidate->Id() == id) {
      VisualPiece* piece = engine::instantiate(candidate.get(), &*boardRoot_);
      piece->object()->setName(candidate->object()->name() + "_visual");
      piece->object()->setLayer(object()->layer(), true);
      return piece;
    }
  engine::logError("Visual Piece settings is missing prefab for " + std::string(id));
  return nullptr;
}

VisualPiece* VisualBoard::CreateVisualPiece(Piece* piece) {
  if (GetVisualPiece(piece)) throw engine::ArgumentError("Is shown already: " + piece->Definition().id);
  VisualPiece* visual = CreateVisualPieceInstance(piece->Definition().id);
  if (!visual) return nullptr;
  if (Cell* cell = piece->GetCell())
    visual->place()->setPosition(PieceOffset() + Vec3{cell->coord.ToVector2()});
  // The visual is at its cell before Created runs, but GetVisualPiece finds it only afterwards,
  // once it is entered below.
  visual->Created(*piece, *this);
  // Read again, because Created may have moved it; only the depth is replaced.
  Vec3 at = visual->place()->position();
  visual->place()->setPosition({at.x, at.y, GetDepth(at, piece->Definition().boardLayer)});
  pieces_.push_back(visual);
  byPiece_[piece] = visual;
  VisualPieceCreated(*piece, *visual);
  return visual;
}

void VisualBoard::HandlePieceDestroyed(Piece* piece) {
  VisualPiece* visual = GetVisualPiece(piece);
  if (!visual) return engine::logError("Does not contain key: " + piece->Definition().id);
  // The piece may still be read while it leaves: its object goes at the end of the frame.
  if (auto* handler = visual->object()->get<IVisualPieceDestructionHandler>())
    handler->DoDestroy();
  else
    engine::destroy(visual->object());
  visual->Exit();
  std::erase(pieces_, visual);
  // Both containers let go of the visual before the event, so listeners get it as an argument and
  // can't look it up by piece any more.
  byPiece_.erase(piece);
  VisualPieceRemoved(*piece, *visual);
}

VisualPiece* VisualBoard::GetVisualPiece(const Piece* piece) const {
  auto found = byPiece_.find(piece);
  return found == byPiece_.end() ? nullptr : found->second;
}

VisualPiece* VisualBoard::TryGetVisualPiece(Coord coord) const {
  // Answers the first visual whose piece stands in the cell, enabled or not.
  // TryGetTopVisualPieceInCell takes enabled cells only and asks the cell for its top piece.
  for (VisualPiece* p : pieces_)
    if (p->Piece().GetCell() && p->Piece().GetCell()->coord == coord) return p;
  return nullptr;
}

VisualPiece* VisualBoard::TryGetTopVisualPieceInCell(Coord coord) const {
  Cell* cell = gameBoard_->Cells.Get(coord, OnlyEnabledCells);
  Piece* top = cell ? cell->GetTopPiece() : nullptr;
  return top ? GetVisualPiece(top) : nullptr;
}

void VisualBoard::fixedStep() {
  if (!gameBoard_ || gameBoard_->GameboardPausing.IsPaused()) return;
  gameBoard_->Tick();
  // An index stays usable if the list grows or shrinks during a call, where an iterator would not.
  for (std::size_t i = 0; i < pieces_.size(); ++i) pieces_[i]->UpdateVisuals();
}

// On a display that doesn't keep the pace of the board's steps, pieces under way are drawn between two of
// them.
void VisualBoard::DrawBetweenSteps() {
  const float share = engine::App::current().stepShown();
  // At 1 the step itself is shown and there is nothing to blend.
  if (share == 1) return;
  for (VisualPiece* piece : pieces_) piece->DrawBetweenSteps(share);
}

void VisualBoard::frame() {
  if (!gameBoard_ || !boardCamera_ || gameBoard_->GameboardPausing.IsPaused()) return;
  DrawBetweenSteps();
  SwapInputInfo info;
  // The order matters: Detect moves the gesture on, so it is asked only while no swap runs and the
  // board takes moves, and IsInputAllowed needs the info that Detect fills in.
  if (swapAnimFiber_.IsTerminated() && gameBoard_->Input.IsBoardInteractable() &&
      gameBoard_->MovesTracker.CurrentMoves() > 0 && swapDetector_->Detect(info) &&
      gameBoard_->Input.IsInputAllowed(info))
    RegisterInput(info);
  if (!swapAnimFiber_.IsTerminated()) swapAnimFiber_.Step();
}

// Covers the enabled cells only, and needs at least one; the modifiers come in later, in
// GetBoardRect. Cells are centred on whole numbers, hence the half: columns 0 to 7 give a left
// edge of -0.5 and a width of 8.
Rect VisualBoard::GetBoardRectWithModifiers() const {
  float left = 999, bottom = 999, right = -999, top = -999;
  gameBoard_->Cells.Iterate(OnlyEnabledCells, [&](Cell* cell) {
    Vec2 at = cell->coord.ToVector2();
    left = std::min(left, at.x);
    bottom = std::min(bottom, at.y);
    right = std::max(right, at.x + 1);
    top = std::max(top, at.y + 1);
  });
  return {left - 0.5f, bottom - 0.5f, right - left, top - bottom};
}

Rect VisualBoard::GetBoardRect() {
  Rect rect = GetBoardRectWithModifiers();
  // The modifiers share one rect, so each sees what the ones before it have changed.
  for (auto* modifier : object()->getAll<IBoardRectModifier>())
    modifier->ModifyBoardRect(*gameBoard_, *this, rect);
  return rect;
}

Vec2 VisualBoard::WorldPosToBoardPos(Vec2 worldPos) const {
  Vec2 local = boardRoot_->pointFromWorld({worldPos.x, worldPos.y, boardRoot_->worldPosition().z}).xy();
  // Takes off the same offset that WorldOf adds, so the two directions undo each other. Change
  // them together.
  return offsetSystem_ ? local - offsetSystem_->CameraLookupOffset().xy() : local;
}

Vec2 VisualBoard::ScreenPosToBoardPos(Vec2 screenPos) const {
  return WorldPosToBoardPos(boardCamera_->screenToWorld({screenPos.x, screenPos.y, 0}).xy());
}

// Rounds to the nearest cell centre: 2.4 gives 2 and 2.6 gives 3. In the default rounding mode a
// half goes to the even number, so 2.5 gives 2 and 3.5 gives 4.
Coord VisualBoard::CoordAt(Vec2 boardPos) {
  return {static_cast<std::int32_t>(std::nearbyint(boardPos.x)),
          static_cast<std::int32_t>(std::nearbyint(boardPos.y))};
}

Coord VisualBoard::ScreenPosToCoord(Vec2 screenPos) const {
  return CoordAt(ScreenPosToBoardPos(screenPos));
}

Vec3 VisualBoard::WorldOf(Vec2 boardPos) const {
  return boardRoot_->pointToWorld(Vec3{boardPos} +
                                  (offsetSystem_ ? offsetSystem_->CameraLookupOffset() : Vec3{}));
}

Vec2 VisualBoard::BoardPosToWorldPos(Vec2 boardPos) const {
  return WorldOf(boardPos).xy();
}

Vec2 VisualBoard::BoardPosToScreenPos(Vec2 boardPos) const {
  return boardCamera_->worldToScreen(WorldOf(boardPos)).xy();
}

Vec2 VisualBoard::CoordToViewportPoint(Coord coord) const {
  return boardCamera_->worldToViewport(WorldOf(coord.ToVector2())).xy();
}

Coord VisualBoard::InputToCoord() const {
  return ScreenPosToCoord(engine::input::pointer());
}

IGameBoardSoundPlayer& VisualBoard::SoundPlayer() {
  static NullSoundPlayer silent;
  if (!soundPlayer_) soundPlayer_ = object()->getBelow<IGameBoardSoundPlayer>();
  // The silent player is remembered as well, so the search is made only once. HapticFeedback
  // differs: it goes on searching at each call until it finds one.
  if (!soundPlayer_) soundPlayer_ = &silent;
  return *soundPlayer_;
}

IHapticFeedback& VisualBoard::HapticFeedback() {
  static NullHapticFeedback still;
  if (!hapticFeedback_)
    if (auto* container = object()->getBelow<IHapticFeedbackContainer>())
      hapticFeedback_ = container->GetHapticFeedback();
  return hapticFeedback_ ? *hapticFeedback_ : still;
}

VisualMagicRaySystem* VisualBoard::MagicRaySystem() {
  if (!magicRaySystem_) magicRaySystem_ = object()->getBelow<VisualMagicRaySystem>();
  return magicRaySystem_;
}

void VisualBoard::RegisterInput(const SwapInputInfo& info) {
  if (info.SingleCellClick()) return gameBoard_->Input.HandleInput(info);
  SwapStarts();
  swapAnimFiber_.Start(SwapAnim(info));
}

namespace {

// It is there, and its piece stands in a cell.
bool IsReady(const Ref<VisualPiece>& p) {
  return p && p->Piece().GetCell();
}
// Depth between a sliding piece and the one it passes, so that they don't share a plane.
constexpr float lift = 0.1f;

}  // namespace

// The pieces slide first; only then is the board asked whether it is a move.
Step VisualBoard::SwapAnim(SwapInputInfo info) {
  GameBoard& board = *gameBoard_;  // the next stage may come before the pieces are back
  Cells& cells = board.Cells;
  Cell *cellA = cells.Get(info.From, OnlyEnabledCells), *cellB = cells.Get(info.To, OnlyEnabledCells);
  if (!cellA || !cellB) co_return;
  Piece *pieceA = cellA->GetPiece(), *pieceB = cellB->GetPiece();
  auto type = FormationChecking::DetectSwapType(cellA, cellB);
  if (type == FormationChecking::SwapType::Invalid) co_return;
  // Held as Refs because the objects may go during a slide; IsReady is asked again after the first
  // one.
  Ref<VisualPiece> visualA = pieceA ? GetVisualPiece(pieceA) : nullptr,
                   visualB = pieceB ? GetVisualPiece(pieceB) : nullptr;
  if (!IsReady(visualA)) co_return;
  if (type == FormationChecking::SwapType::Combo) {
    co_yield ComboSwap(visualA, visualB);
    co_return;
  }
  if (IsReady(visualB)) {
    co_yield SwapTwoVisualPieces(visualA, visualB, false);
    if (!IsReady(visualA) || !IsReady(visualB)) co_return;
  } else {
    co_yield SwapSingle(visualA, info.To);
    if (!IsReady(visualA)) co_return;
  }

  // The pieces may have fallen meanwhile: the move is where they are now.
  if (Cell* now = pieceA->GetCell()) {
    // An empty target moves along with the piece. From (2,5) to (3,5), with the piece now at
    // (2,4), the target becomes (3,4). This must come before From is overwritten.
    if (!pieceB) info.To = info.To + now->coord - info.From;
    info.From = now->coord;
  }
  if (pieceB && pieceB->GetCell()) info.To = pieceB->GetCell()->coord;
  using FormationChecking::MoveType;
  // An accepted move leaves the visuals where they slid to and passes to the board. A refused one
  // slides back, and with two pieces InvokeInvalidSwap follows only after that.
  if (pieceA->GetCell() && FormationChecking::DetectMove(info, board, *neighborCache_) != MoveType::None) {
    board.Input.HandleInput(info);
  } else if (IsReady(visualB)) {
    SwapIsRefused();
    co_yield SwapTwoVisualPieces(visualA, visualB, true);
    board.Input.InvokeInvalidSwap(info);
  } else if (pieceA->GetCell()) {
    SwapIsRefused();
    co_yield SwapSingle(visualA, pieceA->GetCell()->coord);
  }
}

// Exchanges the two visuals from wherever they stand, so a second call brings them back. flipOrder
// marks that way back and puts the first piece on the other side in depth.
Step VisualBoard::SwapTwoVisualPieces(Ref<VisualPiece> a, Ref<VisualPiece> b, bool flipOrder) {
  if (!IsReady(a) || !IsReady(b)) co_return;
  const Curve& curve = swapSettings_->swapMovement;
  const Vec3 start = TravelledWay(), aStart = a->place()->position(), bStart = b->place()->position();
  Vec3 aPos = aStart, bPos = bStart;
  for (float elapsed = 0; elapsed <= curve.duration(); elapsed += engine::environment().delta) {
    if (!IsReady(a) || !IsReady(b)) {
      // When one piece is gone, the other goes to its own home: its starting point on the way out,
      // the far end on the way back.
      if (IsReady(a)) a->place()->setPosition(flipOrder ? bPos : aPos);
      if (IsReady(b)) b->place()->setPosition(flipOrder ? aPos : bPos);
      co_return;
    }
    float t = engine::clamp01(curve.evaluate(elapsed));
    // Adds how far the board has travelled since the slide began, so both ends of the path move
    // with it.
    aPos = aStart + TravelledWay() - start;
    bPos = bStart + TravelledWay() - start;
    a->place()->setPosition(aPos + (bPos - aPos) * t - Vec3{0, 0, flipOrder ? -lift : lift});
    b->place()->setPosition(bPos + (aPos - bPos) * t);
    co_yield nullptr;
  }
  // Ends exactly on the exchanged places, without the lift and whatever the curve's last value
  // was.
  if (b) b->place()->setPosition(aPos);
  if (a) a->place()->setPosition(bPos);
}

Step VisualBoard::SwapSingle(Ref<VisualPiece> piece, Coord target) {
  if (!IsReady(piece)) co_return;
  const Curve& curve = swapSettings_->swapMovement;
  Vec3 from = piece->place()->position();
  // The board may carry piece and cell on meanwhile.
  auto goal = [&, to = PieceOffset() + Vec3{target.ToVector2(), from.z} - TravelledWay()] {
    // The way travelled at the start is taken out once and the present one added at each call:
    // begun at 2 and now at 3, the goal has moved by 1.
    return to + TravelledWay();
  };
  // With a curve of length 0 the piece lands at once, while SwapTwoVisualPieces would still wait a
  // frame.
  for (float elapsed = 0; elapsed < curve.duration(); elapsed += engine::environment().delta) {
    if (!IsReady(piece)) co_return;
    piece->place()->setPosition(from + (goal() - from) * engine::clamp01(curve.evaluate(elapsed)) -
                                Vec3{0, 0, lift});
    co_yield nullptr;
  }
  if (piece) piece->place()->setPosition(goal());
}

Step VisualBoard::ComboSwap(Ref<VisualPiece> a, Ref<VisualPiece> b) {
  // Reads both visuals unchecked, so IsReady must be asked before each use.
  auto busy = [&] { return a->Piece().IsBusy() || b->Piece().IsBusy(); };
  if (!IsReady(a) || !IsReady(b) || busy()) co_return;
  // Only the first piece slides; the second stays in its cell. If either has become busy
  // meanwhile, the first goes back to its cell and no combo is reported.
  co_yield SwapSingle(a, b->Piece().GetCell()->coord);
  if (!IsReady(a) || !IsReady(b)) co_return;
  if (busy())
    co_yield SwapSingle(a, a->Piece().GetCell()->coord);
  else  // where they are now: they may have fallen meanwhile
    gameBoard_->Input.HandleCombo({a->Piece().GetCell()->coord, b->Piece().GetCell()->coord});
}

}  // namespace DunmereGameBoard
