#pragma once

#include <any>

#include "board/factory/StageTypes.h"
#include "board/kernel/GameBoard.h"

namespace DunmereGameBoard {

class IGravityDirection;
class IGravitySystem;
class ISpawnerSystem;

// What the rules of a stage type share with the common ones while a board is put together.
class GameBoardFactoryDependencyRegistry {
 public:
  template <class T>
  void Register(T& dependency) {
    dependencies_.push_back(&dependency);
  }
  // The first registered T.
  template <class T>
  T& Get() const {
    for (const std::any& d : dependencies_)
      if (auto* found = std::any_cast<T*>(&d)) return **found;
    throw engine::Error("Dependency of type T not found");
  }

 private:
  std::vector<std::any> dependencies_;
};

class IGameBoardFactory {
 public:
  virtual ~IGameBoardFactory() = default;
  // The board is neither loaded nor started yet.
  virtual std::unique_ptr<GameBoard> CreateGameBoard(std::int32_t seed, const LevelData& levelData,
                                                     IMovesTracker& movesTracker) = 0;
};

// Gives every board the common rules in their one order, in which they also tick.
class GameBoardFactoryBase : public IGameBoardFactory {
 public:
  std::unique_ptr<GameBoard> CreateGameBoard(std::int32_t seed, const LevelData& levelData,
                                             IMovesTracker& movesTracker) override;

 protected:
  virtual IGravitySystem* CreateGravitySystem(GameBoard& gameBoard, const IGravityDirection& direction);
  virtual ISpawnerSystem* CreateSpawnerSystem(GameBoard& gameBoard, const IGravityDirection& direction);
  // The rules of the stage type, after all others.
  virtual void CreateSystems(GameBoard& gameBoard, GameBoardFactoryDependencyRegistry& dependencies) = 0;
};

// Boards whose goals are collected; those that scroll have a fall and new pieces of their own.
class CollectGoalGameBoardFactory final : public GameBoardFactoryBase {
 public:
  std::unique_ptr<GameBoard> CreateGameBoard(std::int32_t seed, const LevelData& levelData,
                                             IMovesTracker& movesTracker) override;

 private:
  void CreateSystems(GameBoard&, GameBoardFactoryDependencyRegistry&) override {}
};

// Leaves the work to the factory of the document's stage type.
class RegistryGameBoardFactory final : public IGameBoardFactory {
 public:
  explicit RegistryGameBoardFactory(const StageTypeRegistry<IGameBoardFactory>& registry)
      : registry_(registry) {}
  std::unique_ptr<GameBoard> CreateGameBoard(std::int32_t seed, const LevelData& levelData,
                                             IMovesTracker& movesTracker) override;

 private:
  const StageTypeRegistry<IGameBoardFactory>& registry_;
};

struct GameBoardFactorySystem {
  std::unique_ptr<StageTypeRegistry<IGameBoardFactory>> gameBoardFactoryRegistry;
  std::unique_ptr<IGameBoardFactory> gameBoardFactory;
  static GameBoardFactorySystem Build();
};

// Counts the moves with which a level opens.
class LevelUnboxingSystem final : public ISystem, public ILevelDataLoadingSystem {
 public:
  explicit LevelUnboxingSystem(GameBoard& gameBoard);
  void LoadLevelData(const LevelData& levelData) override;
  bool IsUnboxingComplete() const { return movesLeft_ <= 0; }

 private:
  std::int32_t movesLeft_ = 0;
};

// Keeps track of power pieces at work.
class ActivePowerPiecesSystem final : public ISystem, public ITickableSystem {
 public:
  void AddActivePowerPiece(Piece* piece);
  void RemoveActivePowerPiece(Piece* piece) { std::erase(active_, piece); }
  bool HasActivePowerPieces() const { return hasActive_; }  // as of the last tick
  void Start() override { hasActive_ = false; }
  void Tick() override { hasActive_ = !active_.empty(); }

 private:
  std::vector<Piece*> active_;
  bool hasActive_ = false;
};

}  // namespace DunmereGameBoard
