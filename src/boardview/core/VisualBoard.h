/*
 * Links the rules' pieces to their pictures: it finds the visual piece for a piece or a cell,
 * converts points between screen, world, board and cell, and hands shared services to the other
 * visual classes. The pool and tier provider getters dereference pointers that start empty, so
 * Initialize has to come before their use. A swap runs as steps in swapAnimFiber_, while the
 * public events let others follow pieces and swaps.
 */
#pragma once

#include <unordered_map>

#include "board/levels/LevelRecording.h"
#include "board/rules/Clusters.h"
#include "boardview/core/IGameBoardInputMapping.h"
#include "boardview/core/PerformanceTier.h"
#include "boardview/core/VisualBoardPool.h"
#include "boardview/core/VisualBoardSettings.h"
#include "boardview/core/VisualPiece.h"
#include "boardview/core/VisualSystem.h"
#include "engine/render/Camera.h"
#include "foundation/fibers/FiberAnimation.h"

namespace DunmereGameBoard {

class IGameBoardSoundPlayer;
class IHapticFeedback;
class SwapDetector;
class VisualMagicRaySystem;

// The board on screen. Keeps one visual piece for every piece, advances the board on every fixed step and
// turns the player's touches into moves. One unit below its root is one cell.
class VisualBoard final : public Component, public IGameBoardInputMapping, public IVisualsInputDataProvider {
 public:
  // Constructor and destructor are only declared here because SwapDetector is still an incomplete
  // type, and a unique_ptr to it can be destroyed only where the full type is known.
  VisualBoard();
  ~VisualBoard() override;
  void fields(engine::Fields& f) override;
  void fixedStep() override;
  void frame() override;

  // The board takes over the pool and shares the level, but holds the tier provider by a bare
  // pointer, so that one must outlive the board.
  void Initialize(std::unique_ptr<IVisualBoardPool> pool, engine::Camera* boardCamera,
                  std::shared_ptr<const LevelData> levelData,
                  const IPerformanceTierProvider& performanceTierProvider);
  void SetGameBoard(GameBoard& newGameBoard);
  Step LoadAssets();
  Step UnloadAssets();

  VisualPiece* CreateVisualPiece(Piece* piece);                 // none without a template
  VisualPiece* CreateVisualPieceInstance(std::string_view id);  // without registering it
  void HandlePieceDestroyed(Piece* piece);
  VisualPiece* GetVisualPiece(const Piece* piece) const;
  VisualPiece* TryGetVisualPiece(Coord coord) const;
  VisualPiece* TryGetTopVisualPieceInCell(Coord coord) const;
  // Handed out by reference: making or removing a visual piece inside a loop over this list can
  // invalidate the loop's iterators.
  const std::vector<VisualPiece*>& IterateVisualPieces() const { return pieces_; }
  void RegisterInput(const SwapInputInfo& info) override;

  Rect GetBoardRectWithModifiers() const;  // around all enabled cells
  Rect GetBoardRect();
  Vec2 GetBoardCenter() { return GetBoardRect().center(); }
  // Smaller is nearer: each layer has a band two units deep, lower rows stand in front.
  float GetDepth(Vec3 position, std::int32_t boardLayer) const {
    // With the default increments, layer 2 at x 5, y 3 gives -2 + 0.3 + 0 = -1.7. At 0.1 a row, 20
    // rows fill a layer's band; a taller board would reach into the band of the layer behind.
    return GetLayerDepth(boardLayer) + position.y * verticalDepthSortIncrement_ +
           position.x * horizontalDepthSortIncrement_;
  }
  static float GetLayerDepth(std::int32_t layer) { return -static_cast<float>(layer - 1) * 2; }

  static Coord CoordAt(Vec2 boardPos);
  Coord ScreenPosToCoord(Vec2 screenPos) const override;
  Vec2 CoordToViewportPoint(Coord coord) const override;
  Vec2 ScreenPosToBoardPos(Vec2 screenPos) const override;
  Vec2 BoardPosToScreenPos(Vec2 boardPos) const override;
  Vec2 WorldPosToBoardPos(Vec2 worldPos) const override;
  Vec2 BoardPosToWorldPos(Vec2 boardPos) const override;
  Coord InputToCoord() const;

  IGameBoardSoundPlayer& SoundPlayer();
  IHapticFeedback& HapticFeedback();
  VisualMagicRaySystem* MagicRaySystem();
  bool CanAcceptInput() const override { return !gameBoard_->Input.IsBoardInteractable(); }
  bool IsBusyHandingInput() const { return !swapAnimFiber_.IsTerminated(); }

  GameBoard* Board() const { return gameBoard_; }
  // Null when the camera is not set or has gone, whereas BoardRoot, Settings and Pool expect
  // theirs to be there.
  engine::Camera* BoardCamera() const { return boardCamera_ ? &*boardCamera_ : nullptr; }
  Place* BoardRoot() const { return &*boardRoot_; }
  const VisualBoardSettings& Settings() const { return *settings_; }
  IVisualBoardPool& Pool() const { return *pool_; }
  const IPerformanceTierProvider& PerformanceTierProvider() const { return *performanceTierProvider_; }
  const std::shared_ptr<const LevelData>& Level() const { return levelData_; }
  // Zero without an offset system, so that callers such as VisualMerge can add it without a test.
  Vec3 PieceOffset() const { return offsetSystem_ ? offsetSystem_->NormalPieceOffset() : Vec3{}; }
  Vec3 TravelledWay() const { return offsetSystem_ ? offsetSystem_->TravelledWay() : Vec3{}; }

  engine::Event<Piece&, VisualPiece&> VisualPieceCreated, VisualPieceRemoved;
  engine::Event<> GameBoardChanged;
  engine::Event<> SwapStarts;     // before its pieces move
  engine::Event<> SwapIsRefused;  // its pieces turn back

 private:
  friend class VisualPiece;
  Vec3 WorldOf(Vec2 boardPos) const;
  void DrawBetweenSteps();
  // Arguments come by value because a step function goes on after its caller has returned; the
  // Refs below let it notice a visual piece destroyed in the meantime.
  Step SwapAnim(SwapInputInfo info);
  Step SwapTwoVisualPieces(Ref<VisualPiece> a, Ref<VisualPiece> b, bool flipOrder);
  Step SwapSingle(Ref<VisualPiece> piece, Coord target);
  Step ComboSwap(Ref<VisualPiece> a, Ref<VisualPiece> b);

  Asset<VisualBoardSettings> settings_;
  Ref<VisualSwapSettings> swapSettings_;
  Ref<Place> boardRoot_;
  GameBoard* gameBoard_ = nullptr;
  // Bare pointers here and in byPiece_: a visual piece that goes has to leave both, or a lookup
  // returns a dead object.
  std::vector<VisualPiece*> pieces_;  // in order of their making
  std::unordered_map<const Piece*, VisualPiece*> byPiece_;
  std::unique_ptr<IVisualBoardPool> pool_;
  const IPerformanceTierProvider* performanceTierProvider_ = nullptr;
  Ref<engine::Camera> boardCamera_;
  std::shared_ptr<const LevelData> levelData_;
  std::unique_ptr<SwapDetector> swapDetector_;
  std::unique_ptr<NeighborCache> neighborCache_;
  Fiber swapAnimFiber_;
  IVisualPositionOffsetSystem* offsetSystem_ = nullptr;
  IGameBoardSoundPlayer* soundPlayer_ = nullptr;
  IHapticFeedback* hapticFeedback_ = nullptr;
  VisualMagicRaySystem* magicRaySystem_ = nullptr;
  float verticalDepthSortIncrement_ = 0.1f, horizontalDepthSortIncrement_ = 0;
  engine::ScopedToken added_, removed_;
};

}  // namespace DunmereGameBoard
