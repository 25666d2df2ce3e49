/*
 * Declares what the level's view and its widgets may ask of an attempt, and the one class that
 * answers. Most calls go straight to the visual board, while the stage, the boosters and the
 * aftermath are kept beside it. A factory builds the attempt, the constructor announces it to the
 * listeners, and SetStage then gives it a stage and raises StageChanged. Methods that measure the
 * level need that stage.
 */
#pragma once

#include "boardview/core/VisualBoard.h"
#include "play/boosters/BoosterUtility.h"
#include "play/stages/Aftermath.h"

namespace DunmereGameBoard {

class VisualCollectGoalsSystem;
class VisualGoalPiece;

// One attempt at a level on screen: the visual board in its place of the level's view.
class IVisualLevelAttempt : public IGameBoardInputMapping, public engine::Referable {
 public:
  // The return type is written with its namespace because the method's own name hides the type
  // inside this class.
  virtual DunmereGameBoard::VisualBoard& VisualBoard() const = 0;
  virtual engine::Camera* BoardCamera() const = 0;
  virtual IBoosterUtility& BoosterUtility() = 0;
  virtual bool AreGoalsAnimating() const = 0;
  // May be called again with another place; the board moves there and is scaled afresh.
  virtual void AlignToRect(RectPlace* newBoardLocation) = 0;
  // In cells, and only after SetStage, because it reads the stage's board.
  virtual Vec2 GetLevelVisualSize() const = 0;
  // In cells: -1 in x for a board that scrolls to the right, otherwise zero.
  virtual Vec2 GetVisualTileOffset() const = 0;
  virtual Vec2 GetPerTileSize() const = 0;
  virtual void SetStage(play::ILevelStage& newLevelStage) = 0;
  virtual play::ILevelStage* LevelStage() const = 0;
  virtual Step LoadAssets() = 0;
  virtual Step UnloadAssets() = 0;
  virtual void InvokeContinueUsed() = 0;
  virtual play::IAftermathFactory& AftermathFactory() = 0;
  virtual Step RunAftermath(play::IAftermathResponder* responder,
                            play::IAftermathVisualResponder* visualResponder) = 0;
  // Raised at the end of each SetStage, also for the first stage.
  engine::Event<play::ILevelStage&> StageChanged;
  engine::Event<> ContinueUsed;
  // Holds a single function, unlike the events above: assigning another replaces the first.
  // Calling it while it is empty throws, so it has to be tested before.
  std::function<void()> ShuffleEnded;
};

// Widgets of the level's view that want to know the attempt.
class IVisualLevelAttemptListener {
 public:
  // Called from within the attempt's constructor, when the board exists but LevelStage() is still
  // null.
  virtual void VisualAttemptCreated(IVisualLevelAttempt& visualLevelAttempt) = 0;

 protected:
  // Protected and not virtual: nobody can delete a widget through this interface, which does not
  // own it.
  ~IVisualLevelAttemptListener() = default;
};

class VisualLevelAttempt final : public IVisualLevelAttempt {
 public:
  VisualLevelAttempt(RectPlace* rootAnchorTransform, RectPlace* boardAnchorTransform, engine::Camera* camera,
                     std::shared_ptr<const LevelData> levelData,
                     const IPerformanceTierProvider& performanceTierProvider);

  // Can be dereferenced at once, since the constructor throws when there is no template for the
  // board.
  DunmereGameBoard::VisualBoard& VisualBoard() const override { return *visualBoard_; }
  engine::Camera* BoardCamera() const override { return visualBoard_->BoardCamera(); }
  IBoosterUtility& BoosterUtility() override { return boosterUtility_; }
  bool AreGoalsAnimating() const override;
  void AlignToRect(RectPlace* newBoardLocation) override;
  Vec2 GetLevelVisualSize() const override;
  Vec2 GetVisualTileOffset() const override;
  Vec2 GetPerTileSize() const override;
  Vec3 GetVisualPieceWorldPosition(const Piece* piece) const;
  Coord InputToCoord() const { return visualBoard_->InputToCoord(); }
  VisualPiece* CreateVisualPieceInstance(std::string_view pieceId) {
    return visualBoard_->CreateVisualPieceInstance(pieceId);
  }
  VisualGoalPiece* CreateVisualGoalPiece(std::string_view pieceId);
  void SetStage(play::ILevelStage& newLevelStage) override;
  // Null until the first SetStage.
  play::ILevelStage* LevelStage() const override { return levelStage_; }
  Step LoadAssets() override;
  Step UnloadAssets() override { return visualBoard_->UnloadAssets(); }
  void InvokeContinueUsed() override { ContinueUsed(); }
  play::IAftermathFactory& AftermathFactory() override { return aftermaths_; }
  Step RunAftermath(play::IAftermathResponder* responder,
                    play::IAftermathVisualResponder* visualResponder) override;

  // This and the conversions below pass through to the board, so that the attempt itself can serve
  // as the input mapping.
  Coord ScreenPosToCoord(Vec2 p) const override { return visualBoard_->ScreenPosToCoord(p); }
  Vec2 CoordToViewportPoint(Coord c) const override { return visualBoard_->CoordToViewportPoint(c); }
  Vec2 ScreenPosToBoardPos(Vec2 p) const override { return visualBoard_->ScreenPosToBoardPos(p); }
  Vec2 BoardPosToScreenPos(Vec2 p) const override { return visualBoard_->BoardPosToScreenPos(p); }
  Vec2 WorldPosToBoardPos(Vec2 p) const override { return visualBoard_->WorldPosToBoardPos(p); }
  Vec2 BoardPosToWorldPos(Vec2 p) const override { return visualBoard_->BoardPosToWorldPos(p); }

 private:
  Ref<RectPlace> root_;
  Ref<DunmereGameBoard::VisualBoard> visualBoard_;
  // May be empty, when the board's template has no such system: then no goals count as animating
  // and no goal pieces are made.
  Ref<VisualCollectGoalsSystem> goals_;
  Rect visualBoardRect_;  // as authored, in cells
  // Not owned: the stage has to live for as long as it is set here.
  play::ILevelStage* levelStage_ = nullptr;
  // Receives the attempt while it is still being constructed. Its own constructor runs before the
  // body that creates the board, so it must not ask for the board yet.
  DunmereGameBoard::BoosterUtility boosterUtility_{*this};
  // Declared before the aftermath it creates, and therefore destroyed after it.
  play::AftermathFactory aftermaths_;
  std::unique_ptr<play::IAftermath> aftermath_;  // its listeners may outlast its run
};

class IVisualLevelAttemptFactory {
 public:
  virtual ~IVisualLevelAttemptFactory() = default;
  // Hands the attempt over to the caller. A missing board template shows as an exception, not as a
  // null result.
  virtual std::unique_ptr<IVisualLevelAttempt> Create(RectPlace* rootAnchorTransform,
                                                      RectPlace* boardAnchorTransform, engine::Camera* camera,
                                                      std::shared_ptr<const LevelData> levelData) = 0;
};
class VisualLevelAttemptFactory final : public IVisualLevelAttemptFactory {
 public:
  explicit VisualLevelAttemptFactory(const IPerformanceTierProvider& performanceTierProvider)
      : performanceTierProvider_(performanceTierProvider) {}
  std::unique_ptr<IVisualLevelAttempt> Create(RectPlace* rootAnchorTransform, RectPlace* boardAnchorTransform,
                                              engine::Camera* camera,
                                              std::shared_ptr<const LevelData> levelData) override {
    return std::make_unique<VisualLevelAttempt>(rootAnchorTransform, boardAnchorTransform, camera,
                                                std::move(levelData), performanceTierProvider_);
  }

 private:
  // Only a reference: the provider must outlive the factory.
  const IPerformanceTierProvider& performanceTierProvider_;
};

}  // namespace DunmereGameBoard
