#pragma once

#include <any>
#include <unordered_map>

#include "board/engine/GameBoard.h"
#include "board/levels/LevelRecording.h"
#include "board/rules/Clusters.h"
#include "board/view/core/PerformanceTier.h"
#include "engine/math/Curve.h"
#include "engine/render/Camera.h"
#include "engine/resources/Asset.h"
#include "foundation/fibers/FiberAnimation.h"

namespace DunmereGameBoard {

using engine::Asset;
using engine::Curve;
using engine::Rect;
using engine::Ref;
using engine::Vec2;
using engine::Vec3;

class BoardEffect;
class SwapDetector;
class VisualBoard;
class VisualPiece;
class IGameBoardSoundPlayer;
class IHapticFeedback;
class VisualMagicRaySystem;

// One behaviour of a piece on screen.
class VisualComponent : public Component {
 public:
  virtual void OnInitialized() = 0;  // the piece and the board are known
  virtual void UpdateVisuals() {}    // after each step of the board
  virtual void Exit() {}             // its piece left the board; the object still stands
  void VisualPieceCreated(DunmereGameBoard::VisualPiece* piece) {
    VisualPiece = piece;
    OnInitialized();
  }
  DunmereGameBoard::VisualBoard& VisualBoard() const;
  DunmereGameBoard::Piece& Piece() const;
  DunmereGameBoard::VisualPiece* VisualPiece = nullptr;
};

// Draws one kind of busy state: its steps start when the piece gets such a state and advance with the board.
// They go on drawing the last progress when the state is cleared early.
template <class T>
class VisualBusyState : public VisualComponent {
 public:
  void OnInitialized() override;
  void UpdateVisuals() override {
    if (!fiber.IsTerminated()) fiber.Step();
  }

 protected:
  virtual Step VisualizeBusyState(T* state) = 0;
  Fiber fiber;
};

// A rule of the board on screen; sits on the visual board's own object.
class VisualSystem : public Component {
 public:
  virtual void OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) = 0;
  // One visual board shows all stages of a level: whatever belongs to the last one goes here. Its pieces
  // still stand.
  virtual void OnGameBoardLeaving(GameBoard&, VisualBoard&) {}
};

// Removes a piece's object itself, after whatever it still shows.
class IVisualPieceDestructionHandler {
 public:
  virtual void DoDestroy() = 0;

 protected:
  ~IVisualPieceDestructionHandler() = default;
};
class IVisualPositionOffsetSystem {
 public:
  virtual Vec3 NormalPieceOffset() const = 0;
  virtual Vec3 CameraLookupOffset() const = 0;

 protected:
  ~IVisualPositionOffsetSystem() = default;
};
class IBoardRectModifier {
 public:
  virtual void ModifyBoardRect(GameBoard& gameBoard, VisualBoard& visualBoard, Rect& rect) = 0;

 protected:
  ~IBoardRectModifier() = default;
};
class IVisualBoardAssetLoader {
 public:
  virtual Step LoadAssets(VisualBoard& visualBoard) = 0;
  virtual Step UnloadAssets(VisualBoard& visualBoard) = 0;

 protected:
  ~IVisualBoardAssetLoader() = default;
};

// The scene object of one piece.
class VisualPiece final : public Component {
 public:
  void fields(engine::Fields& f) override { f("pieceDefinition", pieceDefinition); }
  void Created(DunmereGameBoard::Piece& piece, VisualBoard& board);
  void UpdateVisuals();
  void Exit();
  const std::string& Id() const { return pieceDefinition; }
  DunmereGameBoard::Piece& Piece() const { return *piece_; }
  DunmereGameBoard::VisualBoard& VisualBoard() const { return *board_; }

  engine::Event<> StartedFalling, Landed;
  std::string pieceDefinition;  // the id of the piece it shows

 private:
  void OnBusyStateChanged();
  void SetUpLanding();
  DunmereGameBoard::Piece* piece_ = nullptr;
  DunmereGameBoard::VisualBoard* board_ = nullptr;
  std::vector<VisualComponent*> components_;
  bool isFalling_ = false;
};

inline VisualBoard& VisualComponent::VisualBoard() const {
  return VisualPiece->VisualBoard();
}
inline Piece& VisualComponent::Piece() const {
  return VisualPiece->Piece();
}

template <class T>
void VisualBusyState<T>::OnInitialized() {
  Piece().Busyness.BusyStateChanged.add(Ref<Component>(this), [this] {
    T* state = Piece().Busyness.template Get<T>();
    if (!state) return;
    fiber.Start(VisualizeBusyState(state));
    fiber.Step();
  });
}

class VisualBoardSettings {
 public:
  void fields(engine::Fields& f) { f("folderAssetPath", folderAssetPath), f("visualPieces", visualPieces); }
  std::string folderAssetPath;
  std::vector<Asset<VisualPiece>> visualPieces;
};
class VisualSwapSettings final : public Component {
 public:
  void fields(engine::Fields& f) override { f("swapMovement", swapMovement); }
  Curve swapMovement;  // seconds to the share of the way
};

using EffectParameters = std::vector<std::any>;

// Board effects, reused by template.
class IVisualBoardPool {
 public:
  virtual ~IVisualBoardPool() = default;
  // The effect's first step runs inside; a short one may be over, and back in the pool, when this returns.
  virtual BoardEffect* SpawnEffectInstance(const BoardEffect* effectTemplate, Vec3 localPos, int layer,
                                           EffectParameters parameters = {}) = 0;
  virtual void Remove(BoardEffect* instance) = 0;
  virtual void Destroy(BoardEffect* instance) = 0;
  virtual std::size_t ActiveInstancesCount() const = 0;
  virtual Place* EffectsParent() const = 0;
};
class VisualBoardPool final : public IVisualBoardPool {
 public:
  explicit VisualBoardPool(Place* effectsParent) : effectsParent_(effectsParent) {}
  BoardEffect* SpawnEffectInstance(const BoardEffect* effectTemplate, Vec3 localPos, int layer,
                                   EffectParameters parameters) override;
  void Remove(BoardEffect* instance) override;
  void Destroy(BoardEffect* instance) override;
  std::size_t ActiveInstancesCount() const override;
  Place* EffectsParent() const override { return effectsParent_ ? &*effectsParent_ : nullptr; }

 private:
  std::unordered_map<const BoardEffect*, std::vector<Ref<BoardEffect>>> pool_;
  struct Active {
    Ref<BoardEffect> instance;  // may go early, with a piece it was given to
    const BoardEffect* effectTemplate = nullptr;
  };
  std::unordered_map<const BoardEffect*, Active> active_;
  Ref<Place> effectsParent_;
};

class IGameBoardInputMapping {
 public:
  virtual Coord ScreenPosToCoord(Vec2 screenPos) const = 0;
  virtual Vec2 CoordToViewportPoint(Coord coord) const = 0;
  virtual Vec2 ScreenPosToBoardPos(Vec2 screenPos) const = 0;
  virtual Vec2 BoardPosToScreenPos(Vec2 boardPos) const = 0;
  virtual Vec2 WorldPosToBoardPos(Vec2 worldPos) const = 0;
  virtual Vec2 BoardPosToWorldPos(Vec2 boardPos) const = 0;

 protected:
  ~IGameBoardInputMapping() = default;
};

// The board on screen. Keeps one visual piece for every piece, advances the board on every fixed step and
// turns the player's touches into moves. One unit below its root is one cell.
class VisualBoard final : public Component, public IGameBoardInputMapping, public IVisualsInputDataProvider {
 public:
  VisualBoard();
  ~VisualBoard() override;
  void fields(engine::Fields& f) override {
    f("settings", settings_), f("swapSettings", swapSettings_), f("boardRoot", boardRoot_);
  }
  void fixedStep() override;
  void frame() override;

  void Initialize(std::unique_ptr<IVisualBoardPool> pool, engine::Camera* boardCamera,
                  std::shared_ptr<const LevelData> levelData,
                  const IPerformanceTierProvider& performanceTierProvider);
  void SetGameBoard(GameBoard& newGameBoard);
  Step LoadAssets();
  Step UnloadAssets();

  void CreateVisualPiece(Piece* piece);
  VisualPiece* CreateVisualPieceInstance(std::string_view id);  // without registering it
  void HandlePieceDestroyed(Piece* piece);
  VisualPiece* GetVisualPiece(const Piece* piece) const;
  VisualPiece* TryGetVisualPiece(Coord coord) const;
  VisualPiece* TryGetTopVisualPieceInCell(Coord coord) const;
  const std::vector<VisualPiece*>& IterateVisualPieces() const { return pieces_; }
  void RegisterInput(const SwapInputInfo& info) override;

  Rect GetBoardRectWithModifiers() const;  // around all enabled cells
  Rect GetBoardRect();
  Vec2 GetBoardCenter() { return GetBoardRect().center(); }
  // Smaller is nearer: each layer has a band two units deep, lower rows stand in front.
  float GetDepth(Vec3 position, std::int32_t boardLayer) const {
    return GetLayerDepth(boardLayer) + position.y * verticalDepthSortIncrement_ +
           position.x * horizontalDepthSortIncrement_;
  }
  static float GetLayerDepth(std::int32_t layer) { return -static_cast<float>(layer - 1) * 2; }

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
  engine::Camera* BoardCamera() const { return boardCamera_ ? &*boardCamera_ : nullptr; }
  Place* BoardRoot() const { return &*boardRoot_; }
  const VisualBoardSettings& Settings() const { return *settings_; }
  IVisualBoardPool& Pool() const { return *pool_; }
  const IPerformanceTierProvider& PerformanceTierProvider() const { return *performanceTierProvider_; }
  const std::shared_ptr<const LevelData>& Level() const { return levelData_; }
  Vec3 PieceOffset() const { return offsetSystem_ ? offsetSystem_->NormalPieceOffset() : Vec3{}; }

  engine::Event<Piece&, VisualPiece&> VisualPieceCreated, VisualPieceRemoved;
  engine::Event<> GameBoardChanged;

 private:
  friend class VisualPiece;
  Vec3 WorldOf(Vec2 boardPos) const;
  Step SwapAnim(SwapInputInfo info);
  Step SwapTwoVisualPieces(Ref<VisualPiece> a, Ref<VisualPiece> b, bool flipOrder);
  Step SwapSingle(Ref<VisualPiece> piece, Coord target);
  Step ComboSwap(Ref<VisualPiece> a, Ref<VisualPiece> b, SwapInputInfo info);

  Asset<VisualBoardSettings> settings_;
  Ref<VisualSwapSettings> swapSettings_;
  Ref<Place> boardRoot_;
  GameBoard* gameBoard_ = nullptr;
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

// Watches the pointer for one gesture: a tap on a cell, or a drag into a neighbour.
class SwapDetector final {
 public:
  explicit SwapDetector(const VisualBoard& visualBoard) : visualBoard_(visualBoard) {}
  bool Detect(SwapInputInfo& info);

 private:
  Step DetectOnce();
  const VisualBoard& visualBoard_;
  Fiber fiber_;
  std::optional<SwapInputInfo> detected_;
};

}  // namespace DunmereGameBoard
