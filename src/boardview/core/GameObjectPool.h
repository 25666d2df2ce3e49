#pragma once

#include <vector>

#include "engine/scene/Object.h"
#include "foundation/fibers/Fiber.h"

// Copies of one template, made in batches and used again and again.
class GameObjectPool {
 public:
  GameObjectPool(const Object* prefab, std::int32_t batchSize);
  Object* Instantiate();
  void Destroy(Object* instance);               // back to the free ones; none is ignored
  void Destroy(Object* instance, float delay);  // frame time
  void DestroyAll();                            // delayed returns happen first
  void SetLayer(std::int32_t layer);            // of the free ones

 private:
  void AllocateBatch();
  static Step ReturnLater(GameObjectPool* self, Ref<Object> instance, float delay);

  const Object* prefab_;
  std::int32_t batchSize_;
  std::vector<Ref<Object>> instances_;
  FiberRunner fiberRunner_;
};

namespace LayerHelper {
// The engine layer of the object and of everything below it.
inline void SetLayerRecursively(Object* gameObject, std::int32_t layer) {
  gameObject->setLayer(layer, true);
}
}  // namespace LayerHelper
