#include "boardview/core/GameObjectPool.h"

#include <algorithm>

#include "foundation/fibers/FiberHelper.h"

GameObjectPool::GameObjectPool(const Object* prefab, std::int32_t batchSize)
    : prefab(prefab), batchSize(std::max(1, batchSize)) {
  AllocateBatch();
}

void GameObjectPool::AllocateBatch() {
  for (std::int32_t i = 0; i < batchSize; ++i) Destroy(engine::instantiate(prefab));
}

Object* GameObjectPool::Instantiate() {
  std::erase_if(instances, [](const auto& i) { return !i; });  // some may have gone with their scene
  if (instances.empty()) AllocateBatch();
  Object* instance = instances.back().get();
  instances.pop_back();
  instance->setActive(true);
  instance->place()->setScale(1);
  return instance;
}

void GameObjectPool::Destroy(Object* instance) {
  if (!instance || std::find(instances.begin(), instances.end(), Ref<Object>(instance)) != instances.end())
    return;
  instance->setActive(false);
  instance->place()->setParent(nullptr);
  instances.push_back(instance);
}

void GameObjectPool::Destroy(Object* instance, float delay) {
  fiberRunner.Run(ReturnLater(this, instance, delay));
}

Step GameObjectPool::ReturnLater(GameObjectPool* self, Ref<Object> instance, float delay) {
  co_yield Fiber::OnExit{[self, instance] { self->Destroy(instance.get()); }};
  co_yield FiberHelper::Wait(delay);
}

void GameObjectPool::DestroyAll() {
  fiberRunner.Terminate();
  for (const auto& instance : instances) engine::destroy(instance.get());
  instances.clear();
}

void GameObjectPool::SetLayer(std::int32_t layer) {
  for (const auto& instance : instances)
    if (instance) LayerHelper::SetLayerRecursively(instance.get(), layer);
}
