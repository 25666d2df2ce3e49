/*
 * Builds the on-screen board of one attempt at a level, fits it into its place and leads it from
 * stage to stage. The constructor makes the board from a template, aligns it and then tells the
 * listeners below the root. SetStage must follow before sizes or the aftermath are asked for,
 * since those read the current stage. Sizes are counted in cells and turned into a tile size
 * through the board's authored rectangle.
 */
#include "play/stages/VisualLevelAttempt.h"

#include <algorithm>

#include "board/areas/LevelRegions.h"
#include "board/areas/ScrollingBoard.h"
#include "boardview/core/VisualBoard.h"
#include "boardview/core/VisualBoardPool.h"
#include "boardview/core/VisualPiece.h"
#include "boardview/goals/VisualCollectGoalsSystem.h"
#include "boardview/goals/VisualGoalPiece.h"
#include "engine/core/Environment.h"
#include "engine/core/Errors.h"
#include "engine/input/Input.h"
#include "engine/resources/Resources.h"
#include "foundation/boot/BootLoadingScreen.h"

namespace DunmereGameBoard {

VisualLevelAttempt::VisualLevelAttempt(RectPlace* rootAnchorTransform, RectPlace* boardAnchorTransform,
                                       engine::Camera* camera, std::shared_ptr<const LevelData> levelData,
                                       const IPerformanceTierProvider& performanceTierProvider)
    : root_(rootAnchorTransform) {
  // A missing template ends the construction with an exception, so the other methods may use the
  // board without checking it.
  auto* board = engine::resources::load<DunmereGameBoard::VisualBoard>("VisualBoard");
  if (!board) throw engine::Error("Unable to load the template 'VisualBoard'");
  visualBoard_ = engine::instantiate(board);
  visualBoard_->Initialize(std::make_unique<VisualBoardPool>(visualBoard_->BoardRoot()), camera,
                           std::move(levelData), performanceTierProvider);
  goals_ = visualBoard_->object()->get<VisualCollectGoalsSystem>();
  // Must be read before AlignToRect, which gives the board a new size. Every later scale is worked
  // out from this authored rectangle, so aligning again does not build on the result of the last
  // time.
  visualBoardRect_ = visualBoard_->object()->rect()->rect();
  AlignToRect(boardAnchorTransform);
  // Comes last, when the board is ready and aligned. The stage is still null here: a listener that
  // needs it has to wait for StageChanged.
  for (auto* listener : root_->object()->getAllBelow<IVisualLevelAttemptListener>())
    listener->VisualAttemptCreated(*this);
}

bool VisualLevelAttempt::AreGoalsAnimating() const {
  return goals_ && goals_->AnyGoalsAnimating();
}

// Makes one unit of the board as large as a cell should be on this screen.
void VisualLevelAttempt::AlignToRect(RectPlace* anchor) {
  RectPlace* board = visualBoard_->object()->rect();
  board->setParent(anchor);
  board->setPosition({0, 0, 0});
  Rect view = root_->rect();
  float width = root_->pointToWorld(view.max()).x - root_->pointToWorld(view.min()).x;
  // With a root 18 world units wide, an authored width of 9 and a root scale of 1, the scale is 2.
  float scale = width / visualBoardRect_.width / root_->scale().x;
  board->setScale(scale);
  // Divided by the scale because the scale multiplies it again: an anchor 20 wide at scale 2 gives
  // a size of 10, which covers the same 20.
  board->setSize(anchor->size() / scale);
  board->object()->setLayer(anchor->object()->layer(), true);
}

// Of a level of several rooms the largest counts, of a board that scrolls only the window.
Vec2 VisualLevelAttempt::GetLevelVisualSize() const {
  const GameBoard& board = levelStage_->GameBoard();
  auto* regions = board.GetSystem<LevelRegionSystem>();
  // Measured between the middles of its outer cells.
  if (regions && regions->NumRegions() > 0) return regions->GetLargestRegionBounds() + Vec2{1, 1};
  auto* scrolling = board.GetSystem<ScrollingBoardSystem>();
  return scrolling && scrolling->OriginalBoardSize().x > 0 ? scrolling->OriginalBoardSize().ToVector2()
                                                           : Vec2(board.Cells.GetCellBounds());
}
Vec2 VisualLevelAttempt::GetVisualTileOffset() const {
  auto* scrolling = levelStage_->GameBoard().GetSystem<ScrollingBoardSystem>();
  return {scrolling && scrolling->Direction() == ScrollingDirection::Right ? -1.0f : 0.0f, 0};
}
Vec3 VisualLevelAttempt::GetVisualPieceWorldPosition(const Piece* piece) const {
  VisualPiece* visual = visualBoard_->GetVisualPiece(piece);
  // Without a visual the result is the zero vector, which a caller cannot tell from a piece that
  // stands at the origin.
  return visual ? visual->place()->worldPosition() : Vec3{};
}
VisualGoalPiece* VisualLevelAttempt::CreateVisualGoalPiece(std::string_view pieceId) {
  return goals_ ? goals_->CreateGoalPiece(pieceId) : nullptr;
}
Vec2 VisualLevelAttempt::GetPerTileSize() const {
  Vec2 size = GetLevelVisualSize();
  // The tighter direction decides, so that tiles stay square and the whole level fits: 10 by 12
  // for a level of 8 by 12 gives min(1.25, 1) = 1.
  float tile = std::min(visualBoardRect_.width / size.x, visualBoardRect_.height / size.y);
  return {tile, tile};
}

void VisualLevelAttempt::SetStage(play::ILevelStage& stage) {
  levelStage_ = &stage;
  visualBoard_->SetGameBoard(stage.GameBoard());
  boosterUtility_.SetGameBoard(stage.GameBoard());
  // Raised last, so that listeners find the stage, the visual board and the boosters already
  // changed over.
  StageChanged(stage);
}

Step VisualLevelAttempt::LoadAssets() {
  co_yield visualBoard_->LoadAssets();
  BootLoadingScreen::Clear();
}

Step VisualLevelAttempt::RunAftermath(play::IAftermathResponder* responder,
                                      play::IAftermathVisualResponder* visualResponder) {
  aftermath_ = aftermaths_.Create(*levelStage_, *this, responder, visualResponder);
  // A runner of its own, stepped by hand below, lets this loop look for a tap between two steps.
  FiberRunner bonus{FiberBucket::Manual};
  bonus.Run(aftermath_->Run());
  constexpr double longest = 10;  // where few colours fall in, one chain could follow the other for ever
  const double started = engine::environment().now;
  while (bonus.Step(), !bonus.IsDone()) {
    // Skip does not leave the loop: the aftermath still runs until it is done. Once the time is
    // up, it is called again in each further frame.
    if (engine::input::primaryWentDown() || engine::environment().now - started > longest) aftermath_->Skip();
    co_yield nullptr;
  }
}

}  // namespace DunmereGameBoard
