/*
 * Declares how lessons are played and what they need from outside. SwapTutorialSystem owns one
 * TutorialRunner and steps it on its ticks; the runner's fiber takes the steps in order, has the
 * matching ITutorialStepLogic play each through ITutorialVisuals, and reports to a listener that
 * switches hints. The runner keeps references to board and visuals, so both must outlive it,
 * except that boardIsGone tells it to leave a vanished board alone.
 */
#pragma once

#include <map>
#include <typeindex>

#include "board/kernel/GameBoard.h"
#include "board/tutorials/TutorialSteps.h"
#include "foundation/fibers/Fiber.h"

// Plays lessons on the board. What is seen of them is somebody else's.
namespace DunmereGameBoard {

enum class TutorialInputAnimation : std::int32_t { Default = 0, Tap = 1, Swap = 2 };
enum class ArrowDirection : std::int32_t { Up = 0, Down = 1, Left = 2, Right = 3 };

// The protected destructor keeps callers from deleting the view: they hand it back through
// CloseView.
class ITutorialIntroducePieceView {
 public:
  virtual engine::Event<>& Dismissed() = 0;
  virtual void SetText(const std::string& header, const std::string& subtitle,
                       const std::string& description) = 0;
  virtual void SetVisualPieceWithId(const std::string& pieceId) = 0;

 protected:
  ~ITutorialIntroducePieceView() = default;
};

// What one lesson shows.
class ITutorialVisuals {
 public:
  using Cells = std::vector<Coord>;
  using Elements = std::vector<std::string>;
  virtual ~ITutorialVisuals() = default;
  virtual void Initialize(const TutorialStepData& step) = 0;
  virtual void Clear() = 0;
  virtual Step WaitForClearing() = 0;
  virtual void ShowInputAnimation(const Cells& inputMask, TutorialInputAnimation animation) = 0;
  virtual void HideInputAnimation() = 0;
  // Text is passed by value, like the overlay's lists, so the Step can keep it while it runs on
  // after the call.
  virtual Step ShowDialog(std::string text, float normalizedVerticalPosition) = 0;
  virtual Step HideDialog() = 0;
  // Darkens everything but these; with neither, only the lit elements go dark.
  virtual Step ShowHighlightOverlay(Cells focusedCells, Elements highlightedElementIds) = 0;
  virtual Step HideHighlightOverlay() = 0;
  virtual void ShowArrow(Coord cell, ArrowDirection direction) = 0;
  virtual void ShowArrow(const std::string& targetUIElement, ArrowDirection direction) = 0;
  virtual void HideArrow() = 0;
  virtual void AddRaycaster(const std::string& targetUIElement) = 0;
  virtual void RemoveRaycaster(const std::string& targetUIElement) = 0;
  virtual bool IsTouched() const = 0;  // a finger has just gone down
  virtual void EnableDismissButton() = 0;
  virtual void SubscribeToDismissButtonPressed(std::function<void()> action) = 0;
  virtual ITutorialIntroducePieceView* ShowIntroducePieceView() = 0;
  virtual void CloseView(ITutorialIntroducePieceView* view) = 0;
};

// Carries out the steps of one class. A new lesson has new ones.
class ITutorialStepLogic {
 public:
  virtual ~ITutorialStepLogic() = default;
  virtual const std::type_info& StepType() const = 0;
  // The Step may run over many ticks and refers to the arguments meanwhile, so they must outlive
  // it.
  virtual Step Run(const TutorialStepData& step, GameBoard& board, ITutorialVisuals& tutorialVisuals) = 0;
};
class TutorialStepLogicRegistry final {
 public:
  TutorialStepLogicRegistry();
  ITutorialStepLogic* GetLogic(const TutorialStepData& step) const;  // null for none

 private:
  // One logic object per step class serves the whole lesson, so what a logic stores in itself is
  // seen by later steps of that class.
  std::map<std::type_index, std::shared_ptr<ITutorialStepLogic>> logics_;
};

// The runner calls TutorialStarted first, TutorialStepStarted before a step is played and
// TutorialLogicEnded after it has run through. TutorialEnded comes from an exit action, so it also
// follows a failure or a cut.
class ITutorialRunnerListener {
 public:
  virtual ~ITutorialRunnerListener() = default;
  virtual void TutorialStarted() = 0;
  virtual void TutorialStepStarted(const TutorialStepData& step) = 0;
  virtual void TutorialEnded() = 0;
  virtual bool IsTutorialRunning() const = 0;
  virtual bool IsTutorialLogicRunning() const = 0;
  virtual void TutorialLogicEnded() = 0;
};
// Hints stay away during a lesson.
class TutorialRunnerListener final : public ITutorialRunnerListener {
 public:
  explicit TutorialRunnerListener(GameBoard& gameBoard) : gameBoard_(gameBoard) {}
  void TutorialStarted() override { isRunning_ = isLogicRunning_ = true; }
  void TutorialStepStarted(const TutorialStepData& step) override { EnableHints(step.HintsEnabled()); }
  void TutorialEnded() override {
    EnableHints(true);
    isRunning_ = false;
  }
  bool IsTutorialRunning() const override { return isRunning_; }
  bool IsTutorialLogicRunning() const override { return isLogicRunning_; }
  void TutorialLogicEnded() override { isLogicRunning_ = false; }

 private:
  void EnableHints(bool on);
  GameBoard& gameBoard_;
  bool isRunning_ = false, isLogicRunning_ = false;
};

class ITutorialRunner {
 public:
  using Steps = std::vector<std::shared_ptr<TutorialStepData>>;
  virtual ~ITutorialRunner() = default;
  virtual bool IsRunning() const = 0;
  virtual void Start(Steps steps) = 0;
  virtual void Step() = 0;
};
class TutorialRunner final : public ITutorialRunner {
 public:
  TutorialRunner(GameBoard& gameBoard, ITutorialVisuals& tutorialVisuals,
                 std::shared_ptr<ITutorialRunnerListener> listener)
      : tutorialVisuals_(tutorialVisuals), listener_(std::move(listener)), gameBoard_(gameBoard) {}
  // Terminate runs the exit actions, which turn input and hints on again, so it must happen while
  // the board is alive.
  ~TutorialRunner() override {
    if (!boardIsGone) schedulerFiber_.Terminate();
  }
  bool IsRunning() const override { return isRunning_; }
  void Start(Steps steps) override;
  void Step() override;

  bool boardIsGone = false;  // nothing is to be put back there

 private:
  // Fibers::Step is spelled out because the method Step hides the type's name inside this class.
  Fibers::Step Schedule();
  Fibers::Step WaitForStableBoard();
  ITutorialVisuals& tutorialVisuals_;
  std::shared_ptr<ITutorialRunnerListener> listener_;
  GameBoard& gameBoard_;
  Steps steps_;
  std::unique_ptr<TutorialStepLogicRegistry> logicRegistry_;
  // Moved on by hand, from Step. It is declared after steps_ and logicRegistry_ and so is
  // destroyed before them, as its coroutine still refers to both.
  Fiber schedulerFiber_{FiberBucket::Manual};
  // True from construction on, before Start is called; Step alone clears it.
  bool isRunning_ = true;
};

// The lesson of the level's document goes on with the board's steps.
class SwapTutorialSystem final : public ISystem, public ITickableSystem {
 public:
  explicit SwapTutorialSystem(GameBoard& gameBoard) : gameBoard_(gameBoard) {}
  ~SwapTutorialSystem() override {
    // This body runs before runner_ is destroyed, so the runner's destructor already sees the
    // flag.
    if (runner_) runner_->boardIsGone = true;
  }
  void SetTutorial(const TutorialDefinition* tutorialDefinition, ITutorialVisuals& tutorialVisuals);
  bool HasActiveTutorial() const { return runner_ && runner_->IsRunning(); }
  void Tick() override {
    // Turning Enabled off freezes the lesson where it is; input that it had switched off stays
    // off.
    if (Enabled && runner_) runner_->Step();
  }
  void End() { runner_.reset(); }  // cut off; the board is as it was

  bool Enabled = true;

 private:
  GameBoard& gameBoard_;
  std::unique_ptr<TutorialRunner> runner_;
};

}  // namespace DunmereGameBoard
