/*
 * Shows the pause menu and turns the pressed button into Resume or ExitLevel. The factory makes a
 * new flow for each pause; its Run creates the view, hooks up the buttons, pushes the view on the
 * stack and waits a frame at a time for a choice. The two choices take the view down in different
 * ways, and a view destroyed from outside ends the wait without a choice.
 */
#include "foundation/assets/AssetModel.h"
#include "foundation/boot/GameStart.h"
#include "foundation/composition/Producer.h"
#include "play/flow/PauseLevel.h"
#include "ui/screens/ViewButton.h"
#include "ui/views/ViewPresentation.h"

// The pause menu of the main levels.
namespace Dunmere::PauseLevel {

using DunmereGameBoard::PlayLevel::IPauseFlow;
using DunmereGameBoard::PlayLevel::IPauseFlowFactory;
using DunmereGameBoard::PlayLevel::PauseFlowResult;
using QuellarModules::ViewFramework::IView;
using QuellarModules::ViewFramework::IViewPresentation;
using QuellarModules::ViewFramework::IViewStack;

class PauseLevelView final : public engine::Component, public IView {
 public:
  void fields(engine::Fields& f) override {
    f("Resume", Resume), f("Quit", Quit), f("CheatComplete", CheatComplete), f("CheatFailed", CheatFailed),
        f("CheatButtons", CheatButtons);
  }
  engine::Object* gameObject() const override { return object(); }
  void HideQuitButton() { Quit.button->setActive(false); }

  ViewButton Resume, Quit, CheatComplete, CheatFailed;
  engine::Ref<engine::Object> CheatButtons;  // for developers
};
TYPE(PauseLevelView)

class AssetModel final {
 public:
  PauseLevelView* CreatePauseLevelView() const {
    return AssetModels::Create<PauseLevelView>("PauseLevel/PauseLevelView");
  }
};

class PauseLevelFlow final : public IPauseFlow {
 public:
  PauseLevelFlow(const AssetModel& assets, IViewStack& viewStack, IViewPresentation& presentation,
                 const IFirstTimePlayingProvider& firstTimePlaying)
      : assets_(assets),
        viewStack_(viewStack),
        presentation_(presentation),
        firstTimePlaying_(firstTimePlaying) {}
  Step Run(EnumeratorResult<PauseFlowResult> result) override {
    engine::Ref<PauseLevelView> view(assets_.CreatePauseLevelView());
    // Leaves Resume as the way out while the game is played for the first time.
    if (firstTimePlaying_.IsFirstTimePlaying()) view->HideQuitButton();
    EnumeratorResult<bool> closed;
    // Copies of an EnumeratorResult have to share one value here: the lambda changes its copy, and
    // the loop below waits on the original.
    auto choose = [closed, result](PauseFlowResult choice) {
      // The first press counts: Quit right after Resume still resumes.
      if (!std::exchange(closed.value(), true)) result.set(choice);
    };
    view->Quit.Clicked().add([choose] { choose(PauseFlowResult::ExitLevel); });
    view->Resume.Clicked().add([choose] { choose(PauseFlowResult::Resume); });
    view->CheatButtons->setActive(false);
    // The buttons are hooked up by now, so a press during the push is kept and the loop below ends
    // at once.
    co_yield viewStack_.PushView(view.get(), true);
    while (view && !closed) co_yield nullptr;
    if (!view) co_return;
    if (result.value() == PauseFlowResult::ExitLevel) {
      // Not awaited, so the flow ends at once and the level can be left meanwhile; on Resume the
      // pop is awaited and the pause lasts until the menu is gone.
      presentation_.CloseAndDestroyView(view.get(), true);  // the screen falls dark while it goes
      co_return;
    }
    co_yield viewStack_.PopView(view.get(), true);
    // Comes after the pop, which still needs the view.
    engine::destroy(view->object());
  }

 private:
  const AssetModel& assets_;
  IViewStack& viewStack_;
  IViewPresentation& presentation_;
  const IFirstTimePlayingProvider& firstTimePlaying_;
};

class PauseLevelFlowFactory final : public IPauseFlowFactory {
 public:
  PauseLevelFlowFactory(IViewStack& viewStack, IViewPresentation& presentation,
                        const IFirstTimePlayingProvider& firstTimePlaying)
      : viewStack_(viewStack), presentation_(presentation), firstTimePlaying_(firstTimePlaying) {}
  std::unique_ptr<IPauseFlow> Create() override {
    return std::make_unique<PauseLevelFlow>(assets_, viewStack_, presentation_, firstTimePlaying_);
  }

 private:
  // The flows hold a reference to this, so the factory has to outlive them.
  AssetModel assets_;
  IViewStack& viewStack_;
  IViewPresentation& presentation_;
  const IFirstTimePlayingProvider& firstTimePlaying_;
};

struct PauseSystem {
  std::unique_ptr<IPauseFlowFactory> pauseFlowFactory;
  static PauseSystem Build(IViewStack* viewStack, IViewPresentation* presentation,
                           IFirstTimePlayingProvider* firstTimePlaying) {
    return {std::make_unique<PauseLevelFlowFactory>(*viewStack, *presentation, *firstTimePlaying)};
  }
};
BUILDER(PauseSystem)

}  // namespace Dunmere::PauseLevel
