/*
 * Plays a single level without the rest of the game around it. When the component is created, one
 * fiber builds audio, factories, camera, level data and view in that order, reveals the board and
 * runs the attempt. Nearly everything it builds is a local of that fiber, so the fiber must never
 * finish while the board is on screen.
 */
#include "board/levels/LevelDatabase.h"
#include "board/view/Interface.h"
#include "board/view/Reveal.h"
#include "board/view/Sounds.h"
#include "engine/core/App.h"
#include "engine/resources/Resources.h"
#include "play/PlayLevelView.h"

namespace play {

TYPE(PlayLevelView)
TYPE(PauseMenuButton, engine::attributes::method("InvokeClick", &PauseMenuButton::InvokeClick))

using namespace DunmereGameBoard;

class CollectGoalInGameUIProvider final : public IInGameUIProvider {
 public:
  InGameUIInfo GetUIInfo() override { return {engine::resources::load<RectPlace>("CollectGoals/CollectGoalUI"), false}; }
};

class PlayTest final : public Component {
 public:
  void fields(engine::Fields& f) override { f("level", level); }
  void created() override { flow_.Run(Run()); }
  std::int32_t level = 1;

 private:
  Step Run() {
    // A level given in the app's options wins over the field; 0 or less keeps the field.
    if (engine::App::current().options().level > 0) level = engine::App::current().options().level;
    // Static, so the audio objects outlive this component and are built only once.
    static AudioSettings settings;
    static AudioAssetLoader loader;
    static AudioCore audio = AudioCoreComposer::Build(&settings, &loader);
    CollectGoalGameBoardFactory boards;
    CollectGoalLevelStageAttemptRunnerFactory runnerFactory;
    StageTypeRegistry<ILevelStageAttemptRunnerFactory> runners;
    runners.Register<CollectGoalStageType>(&runnerFactory);
    StageTypeRegistry<IInGameUIProvider> interfaces;
    CollectGoalInGameUIProvider provider;
    interfaces.Register<CollectGoalStageType>(&provider);
    BoardEngine::RuntimeLevelDatabaseLocator levels{BoardEngine::LevelBundleLoader(nullptr)};
    auto* camera = Object::create("Camera")->add<engine::Camera>();
    camera->size = 16, camera->near = 1, camera->far = 60;
    // Levels count from 1 but the database from 0: level 1 loads index 0.
    auto attempt = LevelAttemptFactory().CreateAttempt(levels.GetLevelDatabase().LoadLevelAsset(level - 1)->LevelData());
    auto stage = LevelStageFactory(boards, runners).Create(*attempt, attempt->Data(), {});
    auto* view = engine::instantiate(engine::resources::load<PlayLevelView>("PlayLevel/PlayLevelView"));
    auto* canvas = view->object()->get<engine::Canvas>();
    canvas->setCamera(camera);
    // Must lie between the camera's near and far planes, 1 and 60, or the canvas would be clipped.
    canvas->setPlaneDistance(30);
    for (auto* widget : view->object()->getAllBelow<IInGameUIWidget>()) widget->InjectProviderRegistry(interfaces);
    VisualLevelAttempt visual(view->object()->rect(), &*view->boardLocation, camera, attempt->Data());
    visual.VisualBoard().object()->get<SoundEffectSystem>()->Inject(*audio.effectPlayer);
    visual.SetStage(*stage);
    auto* reveal = visual.VisualBoard().object()->get<VisualBoardRevealSystem>();
    // Hidden first, so the pieces are not seen before the reveal brings them in.
    reveal->HidePieces();
    co_yield reveal->RevelPieces(1, false);
    EnumeratorResult<LevelAttemptState> result;
    co_yield stage->AttemptRunner().RunAttempt(result);
    // Keeps the coroutine alive after the attempt: returning would destroy the stage, the visuals
    // and the registries.
    for (;;) co_yield nullptr;
  }
  FiberRunner flow_{FiberBucket::Update};
};
TYPE(PlayTest)

}  // namespace play
