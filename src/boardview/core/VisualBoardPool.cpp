/*
 * Hands out board effects, reusing an idle instance of the same template before making a new one.
 * pool_ keeps the instances made from each template, active_ those in use together with their
 * template. Remove ends the use and leaves the instance for the next spawn, while Destroy takes it
 * out of both maps for good.
 */
#include "boardview/core/VisualBoardPool.h"

#include <algorithm>

#include "boardview/core/BoardEffect.h"
#include "engine/particles/ParticleSystem.h"
#include "engine/render/Material.h"

namespace DunmereGameBoard {

namespace {
// What is left behind stays with the board, and falls in cells, whatever the board's size on this screen.
void PrepareParticles(const Object* instance, Place* effectsParent) {
  const float scale = effectsParent->worldScale().x;
  for (auto* p : instance->getAllBelow<engine::ParticleSystem>(true)) {
    p->setSpace(effectsParent);
    p->scalesWithHierarchy = true;
    // Multiplies what is already there, so this may run only once per instance: at scale 0.5 a
    // second run would leave a quarter of the gravity.
    p->gravity.factor *= scale;
  }
  engine::Properties::global().set("_ShadowFXScale", scale);
}
}  // namespace

BoardEffect* VisualBoardPool::SpawnEffectInstance(const BoardEffect* effectTemplate, Vec3 localPos, int layer,
                                                  EffectParameters parameters) {
  if (!effectTemplate || !effectsParent_) return nullptr;
  auto& instances = pool_[effectTemplate];
  BoardEffect* instance = nullptr;
  // Effects can be destroyed from outside, and the loop below dereferences each entry it visits.
  std::erase_if(instances, [](const Ref<BoardEffect>& i) { return !i; });
  // Runs from the newest to the oldest and stops at the first match. An instance that is switched
  // off but still in active_ is not free yet.
  for (std::size_t i = instances.size(); i-- > 0 && !instance;)
    if (!instances[i]->object()->active() && !active_.contains(&*instances[i])) instance = &*instances[i];
  if (!instance) {
    instance = engine::instantiate(effectTemplate, &*effectsParent_);
    instances.push_back(instance);
    PrepareParticles(instance->object(), &*effectsParent_);
  }
  std::erase_if(active_, [](const auto& a) { return !a.second.instance; });
  // Entered before StartEffect, because a short effect may end inside that call and Remove acts
  // only on entries found here.
  active_[instance] = {instance, effectTemplate};
  instance->object()->setActive(true);
  // A reused instance may still hang below a piece, where VisualMergeSpawnBusyState puts it.
  instance->place()->setParent(&*effectsParent_);
  instance->place()->setPosition(localPos);
  instance->object()->setLayer(layer, true);
  instance->StartEffect(this, false, std::move(parameters));
  return instance;
}

// Entries of vanished effects stay until the next spawn sweeps them, so they are left out of the
// count.
std::size_t VisualBoardPool::ActiveInstancesCount() const {
  return static_cast<std::size_t>(
      std::ranges::count_if(active_, [](const auto& a) { return static_cast<bool>(a.second.instance); }));
}

void VisualBoardPool::Remove(BoardEffect* instance) {
  if (active_.erase(instance)) instance->object()->setActive(false);
}

// Does nothing for an instance that is not in use, so an idle one stays in the pool.
void VisualBoardPool::Destroy(BoardEffect* instance) {
  auto found = active_.find(instance);
  if (found == active_.end()) return;
  std::erase_if(pool_[found->second.effectTemplate],
                [instance](const Ref<BoardEffect>& i) { return !i || &*i == instance; });
  active_.erase(found);
  engine::destroy(instance->object());
}

}  // namespace DunmereGameBoard
