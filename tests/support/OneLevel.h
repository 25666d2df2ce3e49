/*
 * Stands in for the level database with a single asset made from a text. The constructor installs
 * the object as the custom provider, and the destructor clears the provider instead of restoring
 * an earlier one, so two of these must not overlap.
 */
#pragma once

#include "board/levels/LevelDatabase.h"

namespace play {

using BoardEngine::ILevelDatabaseLocator;
using BoardEngine::LevelAsset;
using DunmereGameBoard::LevelDatabases::LevelDatabaseSystemBuilder;

// The game with this text as its only level; null: the level's file is missing.
class OneLevel final : public BoardEngine::ILevelDatabase,
                       public LevelDatabaseSystemBuilder::ICustomProvider {
 public:
  explicit OneLevel(const char* json) : missing_(!json) {
    if (json) asset_.levelDataJSON = json;
    asset_.file = "assets/Damaged.level.json";
    LevelDatabaseSystemBuilder::InstallCustomProvider(this);
  }
  ~OneLevel() override { LevelDatabaseSystemBuilder::InstallCustomProvider(nullptr); }
  std::int32_t NumAvailable() const override { return 1; }
  std::int32_t LoopingIndex() const override { return 0; }
  // The index is ignored: each number yields the same asset, which stays owned by this object.
  LevelAsset* LoadLevelAsset(std::int32_t) override { return missing_ ? nullptr : &asset_; }
  std::shared_ptr<ILevelDatabaseLocator> GetLocator() override {
    struct Locator final : ILevelDatabaseLocator {
      explicit Locator(BoardEngine::ILevelDatabase& l) : levels(l) {}
      BoardEngine::ILevelDatabase& GetLevelDatabase() override { return levels; }
      void Reset() override {}
      // A plain reference, so a locator must not be used after the database is gone.
      BoardEngine::ILevelDatabase& levels;
    };
    return std::make_shared<Locator>(*this);
  }

 private:
  LevelAsset asset_;
  bool missing_;
};

}  // namespace play
