/*
 * Hands out goal pieces by id and reuses released ones before it copies a template. Both public
 * acquire methods look the template up in the database and leave the rest to Acquire.
 */
#include "boardview/goals/VisualCollectGoalPool.h"

namespace DunmereGameBoard {

template <class T>
T* VisualCollectGoalPool::Acquire(const T* goalTemplate) {
  if (!goalTemplate) return nullptr;
  constexpr bool flies = std::is_same_v<T, VisualAnimatingGoalPiece>;
  std::erase_if(free_, [](const auto& p) { return !p; });
  for (auto at = free_.begin(); at != free_.end(); ++at) {
    auto* free = dynamic_cast<T*>(&**at);
    // The cast lets flying pieces through for a plain request, so the kind is compared too: a
    // still and a flying piece may share one id.
    if (!free || free->Id() != goalTemplate->Id() ||
        flies != (dynamic_cast<VisualAnimatingGoalPiece*>(&**at) != nullptr))
      continue;
    free_.erase(at);
    free->Enable();
    return free;
  }
  return engine::instantiate(goalTemplate);
}

VisualGoalPiece* VisualCollectGoalPool::AcquireGoalPiece(std::string_view id) {
  return Acquire(database_.GetStaticGoal(id));
}

VisualAnimatingGoalPiece* VisualCollectGoalPool::AcquireAnimatingGoalPiece(std::string_view id) {
  return Acquire(database_.GetAnimatedGoal(id));
}

// Needs a non-null piece, handed back once per acquire: listed twice, it could go to two callers.
void VisualCollectGoalPool::ReleaseGoalPiece(VisualGoalPiece* piece) {
  piece->Disable();
  free_.push_back(piece);
}

}  // namespace DunmereGameBoard
