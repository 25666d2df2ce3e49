/*
 * Runs the opening film as one fiber that frame() moves on. MarinescapeInitialized() starts
 * Play(), which waits for the board, loads and prepares the clips of every step at once, and then
 * plays the steps in order. A step shows its clip with the board hidden, then places and reveals
 * the board; it either ends there, behind a screen transition, or waits for a move and hides the
 * board again. SetGameBoardVisible() keeps the board, its input and its tutorials in line with
 * each other, and hidesBoard_ tells frame() when to hold the input off.
 */
#include "play/mainlevels/IntroPlayer.h"

#include "board/rules/ISpawnerSystem.h"
#include "engine/resources/Resources.h"
#include "foundation/boot/BootLoadingScreen.h"
#include "foundation/composition/Producer.h"
#include "foundation/fibers/FiberHelper.h"
#include "play/flow/PlayLevelFlow.h"
#include "play/stages/BoardPlacement.h"
#include "play/stages/Interface.h"
#include "play/stages/ProgressionEffects.h"
#include "ui/screens/FullscreenTransitionController.h"

namespace Dunmere::MainLevels {

using namespace DunmereGameBoard;

TYPE(IntroPlayer, engine::attributes::needs<LifecycleBroadcaster>())
BUILDER(IntroPlayerSystem)

IntroPlayerSystem IntroPlayerSystem::Build() {
  auto events = std::make_unique<IntroPlayerEvents>();
  // Takes a reference to the events before they are moved into the result. Moving the pointer
  // leaves the object where it is, so the reference stays good.
  auto handler = std::make_unique<IntroPlayerEventsInjectableHandler>(*events);
  return {std::move(events), std::move(handler)};
}

namespace {

void show(const Ref<Object>& object, bool on) {
  if (object) object->setActive(on);
}
// The interface of the level's view that shows the board.
InGameUIWidget* interfaceOf(const VisualBoard& board) {
  auto* view = board.object()->getAbove<PlayLevel::PlayLevelView>();
  return view ? view->object()->getBelow<InGameUIWidget>() : nullptr;
}
Step prepared(IntroPlayer::Video video) {
  if (!video) co_return;
  // The coroutine holds its own Ref, and tests it on every turn so that the wait also ends if the
  // player goes away.
  video->prepare();
  while (video && !video->prepared()) co_yield nullptr;
}
void load(const IntroPlayer::Video& video, const std::string& path) {
  if (!video) return;
  // An empty path keeps the clip the player already has.
  if (!path.empty()) video->setClip(engine::resources::load<engine::VideoClip>(path));
  video->setEnabled(true);
}
void end(const IntroPlayer::Video& video) {
  if (video) {
    video->stop();
    video->setEnabled(false);
  }
}

}  // namespace

void IntroPlayer::MarinescapeInitialized(VisualBoard& visualBoard) {
  visualBoard_ = &visualBoard;
  // Only the film gives leave to a lesson again: a stage that comes after it needs none.
  boardChanged_ = visualBoard.GameBoardChanged.add(Ref<Component>(this), [this] {
    if (visualBoard_ && !fiber_.IsTerminated()) visualBoard_->Board()->TutorialEnabled = false;
  });
  aligner_ = visualBoard.BoardRoot()->object()->getAbove<BoardRootAligner>();
  // A second call while the film is running refreshes the board and the aligner but does not start
  // the film over.
  if (fiber_.IsTerminated()) fiber_.Start(Play());
}

void IntroPlayer::SetGameBoardVisible(bool visible) {
  visualBoard_->BoardRoot()->object()->setActive(visible);
  show(battleArena, visible);
  GameBoard& board = *visualBoard_->Board();
  board.TutorialEnabled = visible;
  // Has to follow the visibility: while it is set, frame() turns the input off again each frame,
  // which would undo the EnableInput() below.
  hidesBoard_ = !visible;
  visible ? board.Input.EnableInput() : board.Input.DisableInput();
}
void IntroPlayer::KeepInputOff() {
  if (visualBoard_ && visualBoard_->Board()) visualBoard_->Board()->Input.DisableInput();
}

Step IntroPlayer::Play() {
  if (events_) events_->InvokeIntroPrepareStarted();
  show(background, false);
  show(videoBackground, true);
  while (!visualBoard_->Board()) co_yield nullptr;
  // Switched off for the film, like the interface below, and not switched on again by this class.
  // PlayStep() can still show a part of the interface by its id.
  if (auto* cheers = visualBoard_->object()->get<DefaultEffects::StageCompleteEffectSpawner>())
    cheers->Enabled = false;
  if (auto* ui = interfaceOf(*visualBoard_)) {
    ui->Enabled = false;
    ui->Clear();
  }
  co_yield Prepare();
  if (events_) events_->InvokeIntroPrepareEnded();
  // Comes after Prepare(), so the boot screen stays up until the clips are ready to play.
  BootLoadingScreen::Clear();
  for (std::size_t i = 0; i < steps.size(); ++i) {
    if (events_) events_->InvokeIntroStepStarted(static_cast<std::int32_t>(i));
    co_yield PlayStep(steps[i]);
    if (events_) events_->InvokeIntroStepEnded(static_cast<std::int32_t>(i));
  }
  show(background, true);
  show(videoBackground, false);
}

Step IntroPlayer::Prepare() {
  // Hidden before the first clip is loaded, so that the board can't be seen or played while the
  // clips get ready.
  SetGameBoardVisible(false);
  std::vector<Step> preparing;
  // The steps are prepared side by side, so the wait is about as long as the slowest clip and not
  // the sum of them.
  for (const IntroStep& step : steps) preparing.push_back(PrepareStep(step));
  co_yield FiberHelper::RunParallel(std::move(preparing));
}
Step IntroPlayer::PrepareStep(IntroStep step) {
  load(step.video, step.videoPath);
  load(step.video_looping, step.videoLoopingPath);
  co_yield FiberHelper::RunParallel({prepared(step.video), prepared(step.video_looping)});
}

Step IntroPlayer::PlayStep(IntroStep step) {
  SetGameBoardVisible(false);
  if (step.video) step.video->play();
  // Gives the clip a few frames to get going. If playing() were still false right after play(),
  // the loop below would end at once and the clip would be skipped.
  co_yield FiberHelper::WaitForFrames(3);
  while (step.video && step.video->playing()) co_yield nullptr;

  // The level that follows the film comes like every other.
  std::optional<SimpleTransition> dip;
  // The board is swapped in while the screen is covered. A step that waits for a move has no dip:
  // the board appears straight over the finished clip.
  if (!step.waitForMove) {
    dip.emplace();
    co_yield dip->TransitionOut();
  }
  PlaceBoard(step);
  SetGameBoardVisible(true);
  if (auto* ui = interfaceOf(*visualBoard_); ui && !step.topUI.empty()) ui->ShowUIFromId(step.topUI);
  // Ended after the board is visible, so there is no frame with neither of them.
  end(step.video);
  if (dip) {
    co_yield dip->TransitionIn();
    co_return;
  }

  if (step.video_looping) {
    step.video_looping->setEnabled(true);
    step.video_looping->play();
  }
  co_yield WaitForMove();
  SetGameBoardVisible(false);
  if (!step.video_looping) co_return;
  if (step.waitForLoopPoint) {
    bool reached = false;
    // The token lives in this block, so the callback is gone before `reached`, which it refers to,
    // goes out of scope.
    engine::ScopedToken listening =
        step.video_looping->loopPointReached.add([&reached](engine::VideoPlayer&) { reached = true; });
    while (!reached) co_yield nullptr;
  }
  end(step.video_looping);
}

void IntroPlayer::PlaceBoard(const IntroStep& step) {
  // Without a location the board stays where an earlier step, or the scene, has put it.
  if (!aligner_ || !step.boardLocation) return;
  engine::RectPlace& to = *aligner_->object()->rect();
  const engine::RectPlace& from = *step.boardLocation;
  to.setAnchors(from.anchorMin(), from.anchorMax());
  to.setSizeDelta(from.sizeDelta());
  to.setAnchoredPosition(from.anchoredPosition());
  aligner_->SetMaxScale(step.boardMaxScale);
}

// Nothing falls after it until the player has seen what it did.
Step IntroPlayer::WaitForMove() {
  GameBoard& board = *visualBoard_->Board();
  auto& spawner = *board.GetSystem<ISpawnerSystem>();
  // Set before the move can come, so that its matches are not refilled, and lifted after
  // graceTime. With 0.5 the player has half a second to look before PlayStep() hides the board.
  spawner.SpawningDisabled = true;
  bool moved = false;
  engine::ScopedToken listening = board.Input.MadeMove.add([&moved](const SwapInputInfo&) { moved = true; });
  while (!moved) co_yield nullptr;
  co_yield FiberHelper::Wait(graceTime);
  spawner.SpawningDisabled = false;
}

}  // namespace Dunmere::MainLevels
