#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "board/kernel/Cells.h"
#include "board/kernel/Piece.h"
#include "board/kernel/Region.h"
#include "foundation/fibers/Fiber.h"
#include "foundation/random/IRandom.h"

namespace BoardEngine {

class LevelData;

// A rule of the board. What else a rule does, it says by deriving from the contracts below.
class ISystem {
 public:
  virtual ~ISystem() = default;
  virtual void Start() {}
};
class ITickableSystem {
 public:
  virtual void Tick() = 0;

 protected:
  ~ITickableSystem() = default;
};
class ILevelDataLoadingSystem {
 public:
  virtual void LoadLevelData(const LevelData& levelData) = 0;

 protected:
  ~ILevelDataLoadingSystem() = default;
};
class IDestructorSystem {
 public:
  virtual void OnDestroy() = 0;

 protected:
  ~IDestructorSystem() = default;
};

// Designers' settings of the board, one object of each class.
class IGameBoardSetupRepository {
 public:
  template <class T>
  const T* Get() const {
    return static_cast<const T*>(Find(typeid(T)));
  }

 protected:
  ~IGameBoardSetupRepository() = default;
  virtual const void* Find(const std::type_info& type) const = 0;
};

// The kernel of one board for one attempt at one stage: grid, pieces, seed, and the systems that make the
// rules, stepped in the order in which they were added. It runs without a screen, on any thread.
class GameBoardBase {
 public:
  GameBoardBase(const IPieceDefinitionDatabase& definitions, const IGameBoardSetupRepository& setup,
                std::int32_t seed);
  virtual ~GameBoardBase() = default;
  GameBoardBase(const GameBoardBase&) = delete;

  template <class T, class... A>
  T* Make(A&&... arguments) {
    return Region.make<T>(std::forward<A>(arguments)...);
  }
  template <class T>
  T* AddSystem(T* system) {
    Add(dynamic_cast<ISystem*>(system), dynamic_cast<ITickableSystem*>(system));
    return system;
  }
  // Makes a rule and adds it.
  template <class T, class... A>
  T& Add(A&&... arguments) {
    return *AddSystem(Make<T>(std::forward<A>(arguments)...));
  }
  // The first added that is a T; none when there is none.
  template <class T>
  T* GetSystem() const {
    std::uint32_t kind = kindOf<ISystem, T>();
    if (found_.size() <= kind) found_.resize(kind + 1);
    if (!found_[kind]) {
      T* found = nullptr;
      for (ISystem* s : systems_)
        if ((found = dynamic_cast<T*>(s))) break;
      found_[kind] = found;
    }
    return static_cast<T*>(*found_[kind]);
  }
  template <class T>
  std::vector<T*> FindSystemsImplementing() const {
    std::vector<T*> found;
    for (ISystem* s : systems_)
      if (auto* t = dynamic_cast<T*>(s)) found.push_back(t);
    return found;
  }

  virtual void LoadBoard(const std::shared_ptr<const LevelData>& levelData);
  void Start();
  void Tick();
  void OnDestroy();

  // Runs a step sequence in pace with the board; its first step happens inside the call.
  void RunLogic(Step code, std::source_location where = std::source_location::current()) {
    logicRunner_.Run(std::move(code), true, where);
  }
  bool IsLogicRunning() const { return !logicRunner_.IsDone(); }

  std::int32_t Seed() const { return seed_; }
  std::int32_t FrameCount() const { return frameCount_; }
  // A source of its own; each one starts the board's sequence afresh.
  QuellarModules::Random::IRandom* CreateRandom();

  BoardRegion Region;  // first: it goes last
  const IGameBoardSetupRepository& Setup;
  BoardEngine::Cells Cells;
  BoardEngine::Pieces Pieces;
  engine::Event<GameBoardBase&> OnStart, OnBoardLoaded;

 protected:
  std::shared_ptr<const LevelData> document_;  // the cells' traits belong to it

 private:
  void Add(ISystem* system, ITickableSystem* tickable);

  std::vector<ISystem*> systems_;
  std::vector<ITickableSystem*> tickable_;
  mutable std::vector<std::optional<void*>> found_;
  std::int32_t seed_, frameCount_ = 0;
  FiberRunner logicRunner_{FiberBucket::Manual};  // last: what is suspended goes first, without its hooks
};

}  // namespace BoardEngine
