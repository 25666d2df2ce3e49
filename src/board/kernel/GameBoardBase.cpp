/*
 * Runs the life of a board: systems are added, a level is loaded, Start is called, and Tick then
 * advances it step by step. Systems tick in the order they were added, and the logic sequences
 * step after them, so they see that tick's results.
 */
#include "board/kernel/GameBoardBase.h"

#include <limits>

#include "board/kernel/BoardSerializer.h"
#include "board/kernel/BoardTime.h"
#include "engine/core/Environment.h"

namespace BoardEngine {

GameBoardBase::GameBoardBase(const IPieceDefinitionDatabase& definitions,
                             const IGameBoardSetupRepository& setup, std::int32_t seed)
    : Setup(setup), Cells(Region), Pieces(definitions, *this, Cells, Region), seed_(seed) {
  // Any negative seed, such as a level's default of -1, asks for a random one.
  if (seed_ < 0) seed_ = engine::environment().random.range(0, std::numeric_limits<std::int32_t>::max());
}

void GameBoardBase::Add(ISystem* system, ITickableSystem* tickable) {
  systems_.push_back(system);
  if (tickable) tickable_.push_back(tickable);
  // The cache also remembers failed lookups, which a new system may now satisfy.
  found_.clear();
}

void GameBoardBase::LoadBoard(const std::shared_ptr<const LevelData>& levelData) {
  document_ = levelData;
  BoardSerializer::DeserializeIntoBoard(Pieces, levelData->Board);
  for (auto* system : FindSystemsImplementing<ILevelDataLoadingSystem>()) system->LoadLevelData(*levelData);
  OnBoardLoaded(*this);
}

void GameBoardBase::Start() {
  // Indexed so that a system may add others while starting; those are started too.
  for (std::size_t i = 0; i < systems_.size(); ++i) systems_[i]->Start();
  OnStart(*this);
}

void GameBoardBase::Tick() {
  ++frameCount_;
  for (ITickableSystem* system : tickable_) system->Tick();
  logicRunner_.Step();
}

void GameBoardBase::OnDestroy() {
  for (auto* system : FindSystemsImplementing<IDestructorSystem>()) system->OnDestroy();
}

QuellarModules::Random::IRandom* GameBoardBase::CreateRandom() {
  return Make<SeededRandom>(seed_);
}

}  // namespace BoardEngine
