#pragma once

#include "board/rules/HitFilters.h"
#include "boardview/effects/BoardParticleEffect.h"

// Small visuals that templates of blockers combine: each reads one state of its piece at most, and switches
// authored objects or leaves an effect.
namespace DunmereGameBoard {

class DeathCountdownState;
class LauncherState;

// Puffer: one picture for each number of hits left until it fires; the first for one that is disabled.
class VisualLauncher final : public VisualComponent {
 public:
  void fields(engine::Fields& f) override { f("hitStates", hitStates), f("spawnEffect", spawnEffect); }
  void OnInitialized() override;
  static std::int32_t GetActiveIndex(const LauncherState& state);
  std::vector<Ref<Object>> hitStates;
  Asset<BoardEffect> spawnEffect;  // on each piece that it makes

 private:
  void ReflectState();
};

// One picture for each number of hit points.
class VisualMirror final : public VisualComponent {
 public:
  void fields(engine::Fields& f) override { f("hitStates", hitStates); }
  void OnInitialized() override;
  std::vector<Ref<Object>> hitStates;

 private:
  void ReflectState();
};

// Crack: its cracks close one by one, turn after turn.
class VisualCrack final : public VisualComponent {
 public:
  void fields(engine::Fields& f) override {
    f("hitStates", hitStates), f("hitStateRemovalEffects", hitStateRemovalEffects);
  }
  void OnInitialized() override;
  std::vector<Ref<Object>> hitStates;
  std::vector<Asset<BoardEffect>> hitStateRemovalEffects;

 private:
  void OnRemainingTurnsDecreased(std::int32_t remaining);
};

// Urn: one picture for each colour.
class VisualColouredBlocker final : public VisualComponent {
 public:
  struct ColorPivot {
    Ref<Object> pivot;
    MatchColors color = MatchColors::None;
    void fields(engine::Fields& f) { f("pivot", pivot), f("color", color); }
  };
  void fields(engine::Fields& f) override {
    f("particleEffectPrefab", particleEffectPrefab), f("colorPivots", colorPivots);
  }
  void OnInitialized() override;
  Asset<BoardParticleEffect> particleEffectPrefab;
  std::vector<ColorPivot> colorPivots;

 private:
  void ReflectState();
};

// Bottle: leaves an effect when it breaks.
class VisualOneHPBlockerWithGravity final : public VisualComponent {
 public:
  void fields(engine::Fields& f) override { f("destroyEffect", destroyEffect); }
  void OnInitialized() override;
  Asset<BoardEffect> destroyEffect;
};

// Shows something else for a moment after a hit.
class VisualSetActiveForTimeWhenHit final : public VisualComponent {
 public:
  void fields(engine::Fields& f) override {
    f("gameObjectsToActivate", gameObjectsToActivate), f("gameObjectsToDeactivate", gameObjectsToDeactivate),
        f("duration", duration);
  }
  void OnInitialized() override;
  void UpdateVisuals() override {
    if (!fiber_.IsTerminated()) fiber_.Step();
  }
  std::vector<Ref<Object>> gameObjectsToActivate, gameObjectsToDeactivate;
  float duration = 0;

 private:
  Step ActivateGameObjectsForTime();
  Fiber fiber_;
};

// A detail that only some pieces have.
class VisualRandomlyEnabledGameObject final : public VisualComponent {
 public:
  void fields(engine::Fields& f) override {
    f("gameObjectToRandomlyEnable", gameObjectToRandomlyEnable),
        f("probabilityPercentage", probabilityPercentage);
  }
  void OnInitialized() override;
  Ref<Object> gameObjectToRandomlyEnable;
  float probabilityPercentage = 0;
};

// One detail of several, or none.
class VisualEnableRandomGameObjectInList final : public VisualComponent {
 public:
  void fields(engine::Fields& f) override {
    f("probabilityPercentageOfEnablingSomething", probabilityPercentageOfEnablingSomething),
        f("gameObjects", gameObjects);
  }
  void OnInitialized() override;
  float probabilityPercentageOfEnablingSomething = 0;
  std::vector<Ref<Object>> gameObjects;
};

// Shrinks a piece while it waits for its delayed death.
class VisualDelayedDeathScaleDown final : public VisualBusyState<DelayedDeath::BusyState> {
  Step VisualizeBusyState(DelayedDeath::BusyState* state) override;
};

// Sponge: only marks its template.
class VisualLimitedCollector final : public VisualComponent {
  void OnInitialized() override {}
};
// Chest: only marks its template.
class VisualPowerPieceContainer final : public VisualComponent {
  void OnInitialized() override {}
};

}  // namespace DunmereGameBoard
