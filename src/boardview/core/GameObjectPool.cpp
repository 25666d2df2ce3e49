/*
 * Hands out copies of a template and takes them back for reuse, inactive and without a parent.
 * Taking one pops the last free copy, and an empty list is first refilled by a batch. A delayed
 * return is a fiber in the pool's own runner.
 */
#include "boardview/core/GameObjectPool.h"

#include <algorithm>

#include "foundation/fibers/FiberHelper.h"

GameObjectPool::GameObjectPool(const Object* prefab, std::int32_t batchSize)
    : prefab_(prefab), batchSize_(std::max(1, batchSize)) {
  AllocateBatch();
}

void GameObjectPool::AllocateBatch() {
  // Destroy is what puts a new copy among the free ones, already switched off.
  for (std::int32_t i = 0; i < batchSize_; ++i) Destroy(engine::instantiate(prefab_));
}

Object* GameObjectPool::Instantiate() {
  std::erase_if(instances_, [](const auto& i) { return !i; });  // some may have gone with their scene
  if (instances_.empty()) AllocateBatch();
  Object* instance = instances_.back().get();
  instances_.pop_back();
  instance->setActive(true);
  instance->place()->setScale(1);
  return instance;
}

void GameObjectPool::Destroy(Object* instance) {
  // A second return is ignored; otherwise the same object could be handed to two takers.
  if (!instance || std::find(instances_.begin(), instances_.end(), Ref<Object>(instance)) != instances_.end())
    return;
  instance->setActive(false);
  instance->place()->setParent(nullptr);
  instances_.push_back(instance);
}

void GameObjectPool::Destroy(Object* instance, float delay) {
  fiberRunner_.Run(ReturnLater(this, instance, delay));
}

Step GameObjectPool::ReturnLater(GameObjectPool* self, Ref<Object> instance, float delay) {
  // Runs on termination too, so DestroyAll finds these copies in the list.
  co_yield Fiber::OnExit{[self, instance] { self->Destroy(instance.get()); }};
  co_yield FiberHelper::Wait(delay);
}

void GameObjectPool::DestroyAll() {
  fiberRunner_.Terminate();
  for (const auto& instance : instances_) engine::destroy(instance.get());
  instances_.clear();
}

void GameObjectPool::SetLayer(std::int32_t layer) {
  for (const auto& instance : instances_)
    if (instance) LayerHelper::SetLayerRecursively(instance.get(), layer);
}
