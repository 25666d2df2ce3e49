#pragma once

#include <any>
#include <unordered_map>
#include <vector>

#include "engine/scene/Place.h"

namespace DunmereGameBoard {

using engine::Place;
using engine::Ref;
using engine::Vec3;
class BoardEffect;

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

}  // namespace DunmereGameBoard
