#pragma once

#include <set>

#include "boardview/core/BoardEffect.h"
#include "engine/canvas/Text.h"
#include "play/stages/VisualLevelAttempt.h"

// Words and fireworks over the board when the player has come some way with the stage's goals.
namespace DunmereGameBoard {

struct ProgressionEffect {
  void fields(engine::Fields& f) {
    f("id", EffectId), f("x", CoordX), f("y", CoordY), f("p", Progression), f("delay", Delay),
        f("message", Message);
  }
  std::string EffectId;
  std::int32_t CoordX = 0, CoordY = 0;  // the cell where it shows
  std::int32_t Progression = 0;         // percent of the goals at which it is due
  float Delay = 0;                      // seconds
  std::string Message;                  // for effects that show one
  bool IsCentred = false;  // those of every level: in the middle of the board, at no certain cell
};
struct ProgressionEffectLevelFeatureData final : LevelFeatureData {
  std::vector<ProgressionEffect> Effects;
  void fields(engine::Fields& f) override { f("effects", Effects); }
};

struct ProgressionEffectInfo {
  void fields(engine::Fields& f) { f("id", id), f("effect", effect); }
  const std::string& ID() const { return id; }
  const BoardEffect* Effect() const { return effect.get(); }
  std::string id;
  Asset<BoardEffect> effect;
};
class IProgressionEffectDatabase {
 public:
  virtual const std::vector<ProgressionEffectInfo>& Effects() const = 0;
  virtual const ProgressionEffectInfo* TryGetEffect(std::string_view id) const = 0;  // the first, or none

 protected:
  ~IProgressionEffectDatabase() = default;
};
class ProgressionEffectDatabase final : public IProgressionEffectDatabase {
 public:
  void fields(engine::Fields& f) { f("effects", effects); }
  const std::vector<ProgressionEffectInfo>& Effects() const override { return effects; }
  const ProgressionEffectInfo* TryGetEffect(std::string_view id) const override;
  std::vector<ProgressionEffectInfo> effects;
};
struct ProgressionEffectDatabaseFactory {
  static const IProgressionEffectDatabase* Create();
};

// How far the player is with the goals, in percent.
class ProgressionEffectMeasurer {
 public:
  static constexpr std::int32_t MaxProgression = 100;
  explicit ProgressionEffectMeasurer(IGameboardGoals& goals);
  std::int32_t Progression() const;
  void SetCurrentHealth(std::int32_t health) {
    currentHealth_ = health;
    ProgressionChanged();
  }
  engine::Event<> ProgressionChanged;

 private:
  std::int32_t AmountLeft() const;
  IGameboardGoals& goals_;
  std::int32_t initialHealth_, currentHealth_;
  std::vector<engine::ScopedToken> collected_;
};

// Shows the effects that the level asks for, each once, and those of whoever else has one.
class VisualProgressionEffectsSystem final : public VisualSystem, public IVisualLevelAttemptListener {
 public:
  void OnGameBoardChange(GameBoard&, VisualBoard& visualBoard) override { visualBoard_ = &visualBoard; }
  void VisualAttemptCreated(IVisualLevelAttempt& visualLevelAttempt) override;
  void frame() override { fiberRunner_.Step(); }
  void SpawnEffect(ProgressionEffect effect) { fiberRunner_.Run(Spawn(std::move(effect))); }

 private:
  void HandleStage(play::ILevelStage& stage);
  void Evaluate();
  Step Spawn(ProgressionEffect effect);

  const IProgressionEffectDatabase* database_ = nullptr;
  std::unique_ptr<ProgressionEffectMeasurer> effectMeasurer_;
  const ProgressionEffectLevelFeatureData* levelFeatureData_ = nullptr;
  VisualBoard* visualBoard_ = nullptr;
  play::ILevelStage* currentStage_ = nullptr;
  std::set<const ProgressionEffect*> alreadyFiredEffects_;
  FiberRunner fiberRunner_{FiberBucket::Manual};
};

class IProgressionEffectMessage {
 public:
  virtual void SetMessage(const std::string& message) = 0;

 protected:
  ~IProgressionEffectMessage() = default;
};
class ProgressionEffectMessage final : public Component, public IProgressionEffectMessage {
 public:
  void fields(engine::Fields& f) override { f("text", text); }
  void SetMessage(const std::string& message) override;
  Ref<engine::Text> text;
};

// For words that leave the board free: they stand just above it, but not on the goals over a high one.
class WordsAboveBoard final : public Component {
 public:
  void fields(engine::Fields& f) override { f("gap", gap), f("highest", highest); }
  void Align(VisualBoard& board);
  float gap = 0, highest = 0;  // in cells: from the board's edge, and from its middle
};

namespace DefaultEffects {

// Warns when the moves run out.
class MovesLeftEffectSpawner final : public VisualSystem {
 public:
  void fields(engine::Fields& f) override {
    f("visualProgressionEffectsSystem", visualProgressionEffectsSystem), f("movesLeft", movesLeft),
        f("effectId", effectId);
  }
  void OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) override;
  Ref<VisualProgressionEffectsSystem> visualProgressionEffectsSystem;
  std::int32_t movesLeft = 5;
  std::string effectId;

 private:
  engine::ScopedToken changed_;
};

// Cheers when a stage is done and another one follows.
class StageCompleteEffectSpawner final : public VisualSystem, public IVisualLevelAttemptListener {
 public:
  void fields(engine::Fields& f) override {
    f("visualProgressionEffectsSystem", visualProgressionEffectsSystem), f("effectId", effectId);
  }
  void OnGameBoardChange(GameBoard&, VisualBoard&) override {}
  void VisualAttemptCreated(IVisualLevelAttempt& visualLevelAttempt) override;
  Ref<VisualProgressionEffectsSystem> visualProgressionEffectsSystem;
  std::string effectId;
  bool Enabled = true;

 private:
  void Check(const IGoalsTracker& goals);
  bool alreadySpawned_ = false;
};

}  // namespace DefaultEffects
}  // namespace DunmereGameBoard
