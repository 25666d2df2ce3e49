#pragma once

#include <typeindex>

#include "board/powers/BoosterLogics.h"
#include "boardview/core/BoardEffect.h"
#include "engine/animation/SkeletalRenderer.h"
#include "engine/particles/ParticleSystem.h"

namespace DunmereGameBoard {

// What one kind of booster looks like while it works.
class IVisualBooster : public BoardEffect {
 public:
  virtual std::type_index BoosterType() const = 0;  // of the logic it shows
  virtual Coord GetEffectSpawnPos(Coord target, const VisualBoard& visualBoard) const = 0;
};

// Started with the booster's logic, the visual board and, when there is any, the booster's state data.
template <class T>
class VisualBooster : public IVisualBooster {
 public:
  using StateData = std::shared_ptr<IBoosterStateData>;
  std::type_index BoosterType() const override { return typeid(T); }
  Coord GetEffectSpawnPos(Coord target, const VisualBoard&) const override { return target; }

 protected:
  Step AnimationLogic(EffectParameters parameters) final {
    const auto* logic = dynamic_cast<const T*>(std::any_cast<const IBoosterLogic*>(parameters.at(0)));
    return AnimationLogic(logic, std::any_cast<VisualBoard*>(parameters.at(1)),
                          parameters.size() > 2 ? std::any_cast<StateData>(parameters[2]) : nullptr);
  }
  virtual Step AnimationLogic(const T* definition, VisualBoard* visualBoard, StateData stateData) = 0;
};

// The hammer swings above its piece.
class VisualBoosterHitSingle final : public VisualBooster<BoosterTypes::BoosterHitSingle> {
 public:
  void fields(engine::Fields& f) override {
    f("skeletal", skeletal), f("animationName", animationName), f("hitEffect", hitEffect);
  }
  Ref<engine::SkeletalRenderer> skeletal;
  std::string animationName;     // empty: what the figure plays by itself
  Asset<BoardEffect> hitEffect;  // with the blow

 protected:
  using VisualBooster::AnimationLogic;
  Step AnimationLogic(const BoosterTypes::BoosterHitSingle*, VisualBoard* visualBoard, StateData) override;
};

// The trident strikes, and waves run out from it along row and column.
class VisualBoosterHitCross final : public VisualBooster<BoosterTypes::BoosterHitCross> {
 public:
  void fields(engine::Fields& f) override {
    f("skeletal", skeletal), f("animationName", animationName), f("particles", particles),
        f("cellEffect", cellEffect);
  }
  Ref<engine::SkeletalRenderer> skeletal;
  std::string animationName;
  Ref<engine::ParticleSystem> particles;
  Asset<BoardEffect> cellEffect;  // on every cell, when it is hit

 protected:
  using VisualBooster::AnimationLogic;
  Step AnimationLogic(const BoosterTypes::BoosterHitCross*, VisualBoard* visualBoard,
                      StateData stateData) override;

 private:
  // `start`: where the board's cells were drawn at first, apart from its movement.
  Step HitCells(VisualBoard* visualBoard, std::shared_ptr<const BoosterHitPointsState> state, Vec3 start);
};

class VisualBoosterDoubleSeeker final : public VisualBooster<BoosterTypes::BoosterDoubleSeeker> {
 public:
  Coord GetEffectSpawnPos(Coord, const VisualBoard&) const override { return {0, 0}; }

 protected:
  using VisualBooster::AnimationLogic;
  Step AnimationLogic(const BoosterTypes::BoosterDoubleSeeker*, VisualBoard* visualBoard, StateData) override;
};

// The whirlpool crosses the board from side to side.
class VisualBoosterShuffle final : public VisualBooster<BoosterTypes::BoosterShuffle> {
 public:
  void fields(engine::Fields& f) override { f("flyCurve", flyCurve), f("rotationSpeed", rotationSpeed); }
  void frame() override;
  Coord GetEffectSpawnPos(Coord target, const VisualBoard& visualBoard) const override;
  Curve flyCurve;
  float rotationSpeed = 200;  // degrees a second

 protected:
  using VisualBooster::AnimationLogic;
  Step AnimationLogic(const BoosterTypes::BoosterShuffle*, VisualBoard*, StateData) override;
};

}  // namespace DunmereGameBoard
