#include "play/flow/PauseLevel.h"

#include "foundation/composition/Producer.h"

namespace DunmereGameBoard::PlayLevel {

TYPE(PauseMenuButton, engine::attributes::method("InvokeClick", &PauseMenuButton::InvokeClick))
BUILDER(PauseLevelSystem)

PauseLevelSystem PauseLevelSystem::Build(IPauseFlowFactory* pauseFlowFactory) {
  return {std::make_unique<PauseMenuController>(*pauseFlowFactory)};
}

// Until there is a pause menu, a pause is over as soon as it begins.
class ResumeAtOnce final : public IPauseFlowFactory {
 public:
  std::unique_ptr<IPauseFlow> Create() override {
    class Flow final : public IPauseFlow {
      Step Run(EnumeratorResult<PauseFlowResult> result) override {
        result.set(PauseFlowResult::Resume);
        co_return;
      }
    };
    return std::make_unique<Flow>();
  }
};
SERVICE(ResumeAtOnce)

}  // namespace DunmereGameBoard::PlayLevel
