/*
 * Declares four components that each play the visuals for one kind of busy state, the kind being
 * fixed by the template argument of VisualBusyState. Each adds a single tunable field, exposed to
 * the engine through fields(), and overrides VisualizeBusyState, which receives the state and
 * returns a Step for the animation.
 */
#pragma once

#include "board/rules/MatchingSystem.h"
#include "boardview/core/BoardEffect.h"
#include "boardview/core/VisualComponent.h"
#include "foundation/sound/SoundAsset.h"

namespace DunmereGameBoard {

class VisualMerge final : public VisualBusyState<MergeBusyState> {
 public:
  void fields(engine::Fields& f) override { f("mergeSound", mergeSound); }
  Asset<SoundEffectAsset> mergeSound;

 protected:
  // Returns a Step, so the merge can be shown over several frames.
  Step VisualizeBusyState(MergeBusyState* state) override;
};

class VisualSimpleMatchAnim final : public VisualBusyState<SimpleMatchBusyState> {
 public:
  void fields(engine::Fields& f) override { f("scaleCurve", scaleCurve); }
  Curve scaleCurve;

 protected:
  Step VisualizeBusyState(SimpleMatchBusyState* state) override;
};

class VisualSpawnDrop final : public VisualBusyState<SpawnDropAnimationBusyState> {
 public:
  void fields(engine::Fields& f) override { f("animationTransform", animationTransform); }
  // A reference to a place in the scene, not a value: the drop's motion is authored on that
  // object.
  Ref<Place> animationTransform;

 protected:
  Step VisualizeBusyState(SpawnDropAnimationBusyState* state) override;
};

class VisualMergeSpawnBusyState final : public VisualBusyState<MergeSpawnBusyState> {
 public:
  void fields(engine::Fields& f) override { f("spawnEffect", spawnEffect); }
  Asset<BoardEffect> spawnEffect;

 protected:
  Step VisualizeBusyState(MergeSpawnBusyState* state) override;
};

}  // namespace DunmereGameBoard
