#pragma once

#include "board/engine/LevelData.h"

namespace DunmereGameBoard {

// One step of a lesson; what it does is told by its class.
class TutorialStepData {
 public:
  virtual ~TutorialStepData() = default;
  virtual void fields(engine::Fields&) {}
};
// The lesson that a level begins with.
struct TutorialDefinition final : BoardEngine::LevelFeatureData {
  std::vector<std::shared_ptr<TutorialStepData>> Steps;
  void fields(engine::Fields& f) override { f("steps", Steps); }
};

}  // namespace DunmereGameBoard
