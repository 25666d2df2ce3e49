#pragma once

#include "boardview/core/Feedback.h"
#include "boardview/core/VisualBoard.h"

namespace DunmereGameBoard {

// Something that plays once on the board: a burst, a blast, a trail. Lives in the pool that started it.
class BoardEffect : public Component {
 public:
  void StartEffect(IVisualBoardPool* pool, bool despawnOnExit, EffectParameters parameters);
  Step WaitUntilFinished();
  void Terminate();
  void destroyed() override;

 protected:
  virtual Step AnimationLogic(EffectParameters parameters) = 0;
  virtual void Started(const EffectParameters&) {}
  virtual void Ended() {}

 private:
  Step AnimateAndDespawn(bool despawnOnExit, EffectParameters parameters);
  IVisualBoardPool* pool_ = nullptr;
  std::shared_ptr<Fiber> logic_;
};

template <class T>
const T* FindParameter(const EffectParameters& parameters) {
  for (const std::any& p : parameters)
    if (auto* found = std::any_cast<T>(&p)) return found;
  return nullptr;
}

}  // namespace DunmereGameBoard
