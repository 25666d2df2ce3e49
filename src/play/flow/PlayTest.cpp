#include <fmt/format.h>

#include <algorithm>

#include "board/levels/LevelDatabase.h"
#include "board/view/audio/SoundEffectSystem.h"
#include "engine/canvas/Text.h"
#include "engine/core/App.h"
#include "engine/resources/Resources.h"
#include "foundation/boot/Boot.h"
#include "foundation/composition/Container.h"
#include "play/flow/PlayLevelFlow.h"
#include "play/stages/LevelAttempts.h"
#include "ui/animations/AnimationLogics.h"
#include "ui/localization/LocalizationRuntime.h"
#include "ui/views/ViewFramework.h"

namespace play {

using namespace DunmereGameBoard;

// Tells how a level ended.
class ResultView final : public Component, public QuellarModules::ViewFramework::IView {
 public:
  void fields(engine::Fields& f) override { f("label", label); }
  Object* gameObject() const override { return object(); }
  Ref<engine::Text> label;
};
TYPE(ResultView)

// Plays level after level, without the screens around them: the next one after a win, else the same again.
class PlayTest final : public Component {
 public:
  void fields(engine::Fields& f) override {
    f("level", level), f("music", music), f("resultView", resultView), f("wonSound", wonSound),
        f("lostSound", lostSound);
  }
  void created() override { flow_.Run(Run()); }
  std::int32_t level = 1;
  Asset<MusicAsset> music;
  Asset<ResultView> resultView;
  Asset<SoundEffectAsset> wonSound, lostSound;

 private:
  Step Run() {
    Compose();
    if (int asked = engine::App::current().options().level; asked > 0) level = asked;
    if (music) container_.Resolve<IManagedMusicPlayer>()->Play(music.get(), 1);
    auto& flows = *container_.Resolve<PlayLevel::IPlayLevelFlowFactory>();
    BoardEngine::ILevelDatabase& levels =
        container_.Resolve<BoardEngine::ILevelDatabaseLocator>()->GetLevelDatabase();
    for (;;) {
      level = std::clamp(level, 1, levels.NumAvailable());
      EnumeratorResult<LevelAttemptState> result;
      BoardEngine::LevelAsset* asset = levels.LoadLevelAsset(level - 1);
      auto document = asset ? asset->LevelData() : nullptr;
      std::unique_ptr<PlayLevel::IPlayLevelFlow> flow;
      if (document) {
        flow = flows.Create({.Level = document}, result);
        co_yield flow->Run();
      }
      const bool won = result.value() == LevelAttemptState::CompletedGoals;
      const bool unplayable = !flow || !flow->Attempt() || !flow->Attempt()->CurrentStage();
      if (!unplayable)
        container_.Resolve<IManagedSoundEffectPlayer>()->Play((won ? wonSound : lostSound).get());
      co_yield ShowResult(unplayable ? fmt::format("Level {} is broken", level)
                          : won      ? "Won"
                                     : "Out of moves");
      if (flow) co_yield flow->CleanUp();
      if (won || unplayable) level = level < levels.NumAvailable() ? level + 1 : 1;
    }
  }
  void Compose() {
    Dunmere::BootStrapping::Boot::Configure(container_);
    container_.Resolve<QuellarModules::Localization::ILocalizationRuntime>();
    container_.Resolve<QuellarModules::CanvasViews::IInputController>();  // from now on views are shown
    container_.Resolve<Dunmere::GameObjectAnimations::ClientGameObjectAnimationsSystem>();
    container_.Resolve<CollectGoals::CollectGoalSystem>();
    container_.Resolve<SoundEffectSystemLifeCycleHandler>();
    container_.Resolve<IHapticFeedbackDecorator>();
  }
  Step ShowResult(std::string text) {
    auto& stack = *container_.Resolve<QuellarModules::ViewFramework::IViewStack>();
    Ref<ResultView> view(engine::instantiate(resultView.get()));
    view->label->setText(std::move(text));
    co_yield stack.PushView(view.get(), true);
    co_yield Fiber::Wait(1.5f);
    co_yield stack.PopView(view.get(), true);
    engine::destroy(view->object());
  }

  DIContainer container_;
  FiberRunner flow_{FiberBucket::Update};
};
TYPE(PlayTest)

}  // namespace play
