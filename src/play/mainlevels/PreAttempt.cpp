/*
 * Runs what comes before an attempt: one flow looks at the lives and shows the lives view if there
 * are none, the other shows the level's pop-up until it is closed or play is pressed. Both answer
 * through an EnumeratorResult<bool> from the caller, which gets a first value at the start and, if
 * the player is asked, a final one afterwards. The pop-up's view comes from a factory chosen by
 * the stage that is played first. One factory makes both flows and holds the services they work
 * with.
 */
#include "play/mainlevels/PreAttempt.h"

#include "board/factory/StageTypes.h"
#include "engine/animation/ClipPlayer.h"
#include "engine/canvas/Text.h"
#include "engine/core/Environment.h"
#include "foundation/boot/GameStart.h"
#include "foundation/composition/Producer.h"
#include "foundation/sound/SoundWhenShown.h"
#include "meta/economy/lives/Lives.h"
#include "play/boosters/Boosters.h"
#include "play/stages/LevelStage.h"
#include "ui/views/ViewPresentation.h"

namespace Dunmere::PreAttempts {

using BoardEngine::LevelData;
using DunmereGameBoard::StageTypeRegistry;
using PlayFlow::IPreGameBoostersViewControllerFactory;
using QuellarModules::ViewFramework::IViewPresentation;
using QuellarModules::ViewFramework::IViewStack;

SERVICE(StageTypeRegistry<IPreAttemptViewFactory>)

class PreAttemptView final : public engine::Component, public IPreAttemptView {
 public:
  void fields(engine::Fields& f) override { f("closedButton", closedButton), f("playButton", playButton); }
  engine::Object* gameObject() const override { return object(); }
  ViewButton& ClosedButton() override { return closedButton; }
  ViewButton& PlayButton() override { return playButton; }

  ViewButton closedButton, playButton;
};
TYPE(PreAttemptView)

// The heart on a level's pop-up that shows what the attempt before it has cost. Else it is not to be seen.
class LostLifeWidget final : public engine::Component {
 public:
  void fields(Fields& f) override {
    f("pivot", pivot), f("label", label), f("animation", animation), f("sound", sound), f("delay", delay);
  }
  void Show(std::int32_t livesLeft) {
    livesLeft_ = livesLeft;
    // Starts with the count from before the loss: with 3 lives left the label reads 4 until the
    // delay is over.
    label->setText(std::to_string(livesLeft + 1));
    pivot->setActive(true);
  }
  void frame() override {
    // Below zero there is nothing to do, and the delay does not run before Show is called. After
    // that each frame takes its time off: a delay of 0.5 seconds with frames of 0.2 is over at the
    // third.
    if (livesLeft_ < 0 || (delay -= engine::environment().delta) > 0) return;
    // Writes the real count and puts -1 back in one go, so the next frame stops at the first check
    // and the animation is played once.
    label->setText(std::to_string(std::exchange(livesLeft_, -1)));
    animation->play();
    if (sound) DunmereGameBoard::SoundWhenShown::Appeared(*sound);
  }

  engine::Ref<engine::Object> pivot;
  engine::Ref<engine::Text> label;
  engine::Ref<engine::ClipPlayer> animation;
  engine::Asset<DunmereGameBoard::SoundEffectAsset> sound;
  float delay = 0;  // seconds until the life goes

 private:
  // Negative means nothing is waiting to be shown. Zero is a real count: the last life has just
  // gone.
  std::int32_t livesLeft_ = -1;
};
TYPE(LostLifeWidget)

// Without a life there is no attempt. Lives may come while the player is asked.
class PreAttemptLivesFlow final : public IFiberRunnable {
 public:
  PreAttemptLivesFlow(const ILives& lives, ILivesViewControllerFactory& views,
                      EnumeratorResult<bool> hasLives)
      : lives_(lives), views_(views), hasLives_(std::move(hasLives)) {}
  Step Run() override {
    hasLives_.set(!lives_.IsOutOfLives());
    // Reads back the value just set: whoever has a life goes on without seeing the view.
    if (hasLives_) co_return;
    auto view = views_.CreateLivesViewController();
    co_yield view->ShowView();
    // The count decides and not the view: a player who comes back without a life still gets false.
    hasLives_.set(!lives_.IsOutOfLives());
  }

 private:
  const ILives& lives_;
  ILivesViewControllerFactory& views_;
  EnumeratorResult<bool> hasLives_;
};

// Holds references and owns nothing, so a copy leads to the same services, all of which must
// outlive it.
struct PreAttemptServices {
  IViewStack& viewStack;
  IViewPresentation& presentation;
  const StageTypeRegistry<IPreAttemptViewFactory>& views;
  IPreGameBoostersViewControllerFactory& boosters;
  const IFirstTimePlayingProvider& firstTimePlaying;
  const ILives& lives;
};

// The level's pop-up. Somebody new goes on without it.
class PreAttemptFlow final : public IFiberRunnable {
 public:
  PreAttemptFlow(const PreAttemptServices& services, std::shared_ptr<LevelData> level,
                 EnumeratorResult<bool> wasAbandoned, bool hasLostLife)
      : services_(services),
        level_(std::move(level)),
        wasAbandoned_(std::move(wasAbandoned)),
        hasLostLife_(hasLostLife) {}
  Step Run() override;

 private:
  // Of the stage that is played first.
  const LevelData& DecidingStage() const {
    // Falls back to the level itself when it has no stage data, when the list is empty, or when
    // the first stage has no data of its own.
    auto* stages = level_->GetData<play::LevelStagesData>();
    return stages && !stages->Stages.empty() && stages->Stages[0].Data ? *stages->Stages[0].Data : *level_;
  }
  // Refers to the factory's copy of the services, so the factory must outlive the flows it has
  // made.
  const PreAttemptServices& services_;
  std::shared_ptr<LevelData> level_;
  EnumeratorResult<bool> wasAbandoned_;
  const bool hasLostLife_;
};

Step PreAttemptFlow::Run() {
  // Set before the first way out, so somebody new counts as not having abandoned the level.
  wasAbandoned_.set(false);
  if (services_.firstTimePlaying.IsFirstTimePlaying()) co_return;
  IPreAttemptViewFactory* views = services_.views.TryGetObject(DecidingStage());
  // A kind of stage without a factory is an error and not a reason to skip the pop-up.
  if (!views) throw engine::Error("No pre-attempt view factory found for level");
  // The first stage chooses the factory, but the view is made from the whole level.
  IPreAttemptView* view = views->Create(*level_);
  // The view itself is a raw pointer. This reference tells at the end whether its object still
  // exists and may be closed.
  engine::Ref<engine::Object> object(view->gameObject());
  std::shared_ptr<PlayFlow::IPreGameBoostersViewController> boosters;
  // Boosters are optional: without a view for them the pointer stays empty, and resetting it later
  // does nothing.
  if (auto* boostersView = object->get<PlayFlow::IPreGameBoostersView>()) {
    boosters = services_.boosters.Create(boostersView);
    boosters->Initialize();
  }
  // Looked for after a lost life alone, and started before the view is pushed. The heart takes the
  // count as it stands after the loss and adds the one life itself.
  if (auto* heart = hasLostLife_ ? object->getBelow<LostLifeWidget>() : nullptr)
    heart->Show(services_.lives.GetLivesCount());
  EnumeratorResult<bool> closed, play;
  // The handlers hold copies that share their value with the two results here, which is how the
  // loop below sees a press.
  view->ClosedButton().Clicked().add([closed] { closed.set(true); });
  view->PlayButton().Clicked().add([play] { play.set(true); });
  // A press that comes while the view is still being pushed is not lost: the loop then ends at its
  // first check.
  co_yield services_.viewStack.PushView(view, true);
  while (!closed && !play) co_yield nullptr;
  // Closing wins: if both buttons were pressed before the loop looked again, the attempt counts as
  // abandoned.
  wasAbandoned_.set(closed);
  boosters.reset();  // a purchase that begins now would be cut off
  // The screen may fall dark while the pop-up goes: what lies behind does not flash up between them.
  if (object) services_.presentation.CloseAndDestroyView(view, true);
}

class PreAttemptFlowFactory final : public IPreAttemptFlowFactory {
 public:
  PreAttemptFlowFactory(const PreAttemptServices& services, ILivesViewControllerFactory& livesViews)
      : services_(services), livesViews_(livesViews) {}
  std::shared_ptr<IFiberRunnable> CreatePreAttemptFlow(std::shared_ptr<LevelData> currentLevelData,
                                                       EnumeratorResult<bool> wasAbandonedResult,
                                                       bool hasLostLife) override {
    return std::make_shared<PreAttemptFlow>(services_, std::move(currentLevelData),
                                            std::move(wasAbandonedResult), hasLostLife);
  }
  std::shared_ptr<IFiberRunnable> CreatePreAttemptLivesFlow(EnumeratorResult<bool> hasLivesResult) override {
    // Takes the lives and the view factory directly, so unlike the pop-up's flow it does not refer
    // to the struct held here.
    return std::make_shared<PreAttemptLivesFlow>(services_.lives, livesViews_, std::move(hasLivesResult));
  }

 private:
  PreAttemptServices services_;
  ILivesViewControllerFactory& livesViews_;
};

struct PreAttemptsSystem {
  std::unique_ptr<IPreAttemptFlowFactory> preAttemptFlowFactory;

  // All pointers are dereferenced at once, so none may be null. The struct built here is a
  // temporary, of which the factory keeps a copy.
  static PreAttemptsSystem Build(IViewStack* viewStack, IViewPresentation* presentation, ILives* lives,
                                 ILivesViewControllerFactory* livesViews,
                                 IPreGameBoostersViewControllerFactory* boosters,
                                 IFirstTimePlayingProvider* firstTimePlaying,
                                 StageTypeRegistry<IPreAttemptViewFactory>* views) {
    return {std::make_unique<PreAttemptFlowFactory>(
        PreAttemptServices{*viewStack, *presentation, *views, *boosters, *firstTimePlaying, *lives},
        *livesViews)};
  }
};
BUILDER(PreAttemptsSystem)

}  // namespace Dunmere::PreAttempts
