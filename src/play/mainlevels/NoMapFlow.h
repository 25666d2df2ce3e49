/*
 * Declares the flow that leads through the levels without a home screen, and the system that
 * builds it. The system owns the flow through its interface, while the flow merely refers to the
 * services it works with.
 */
#pragma once

#include "foundation/boot/GameStart.h"
#include "play/mainlevels/MainLevels.h"
#include "ui/screens/Flows.h"
#include "ui/screens/MainView.h"

// The game without a home screen: the main levels one after another, then a celebration.
namespace Dunmere::NoMap {

using QuellarModules::ViewFramework::IViewStack;

class INoMapFlow {
 public:
  virtual ~INoMapFlow() = default;
  virtual Step Run() = 0;
};
// Has no methods, so all it offers is a type to know the controller by. The protected destructor
// keeps others from deleting through it.
class INoMapMainViewController {
 protected:
  ~INoMapMainViewController() = default;
};

class NoMapFlow final : public INoMapFlow {
 public:
  NoMapFlow(IViewStack& viewStack, IMainLevelProvider& mainLevelProvider,
            Controllers::IPresentationControllerStack& presentationControllerStack,
            IMainLevelFlowFactory& mainLevelFlowFactory)
      : viewStack_(viewStack),
        mainLevelProvider_(mainLevelProvider),
        presentationControllerStack_(presentationControllerStack),
        mainLevelFlowFactory_(mainLevelFlowFactory) {}
  Step Run() override;

 private:
  // None of these four is owned: they must outlive the flow and a run that is still under way.
  IViewStack& viewStack_;
  IMainLevelProvider& mainLevelProvider_;
  Controllers::IPresentationControllerStack& presentationControllerStack_;
  IMainLevelFlowFactory& mainLevelFlowFactory_;
};

struct NoMapSystem {
  std::unique_ptr<INoMapFlow> noMapFlow;
  // The pointers are dereferenced at once, so none may be null. The last two arguments go on to
  // the flow in swapped order.
  static NoMapSystem Build(IViewStack* viewStack, IMainLevelProvider* mainLevelProvider,
                           IMainLevelFlowFactory* mainLevelFlowFactory,
                           Controllers::IPresentationControllerStack* presentationControllerStack) {
    return {std::make_unique<NoMapFlow>(*viewStack, *mainLevelProvider, *presentationControllerStack,
                                        *mainLevelFlowFactory)};
  }
};

}  // namespace Dunmere::NoMap
