/*
 * Plays the steps of a lesson as coroutines that darken the screen, show a dialog, wait for the
 * player and put things back. Run prepares the visuals at once and hands back the Step of Play;
 * the overlay family shares one fixed Play and leaves just the waiting to WaitForPlayer. Exit
 * actions restore input and listeners when a step finishes or is cut off. Event handlers and
 * coroutines talk through flags in shared pointers, polled between yields. Step data, board and
 * visuals are held by reference, so they must outlive the Step.
 */
#include <algorithm>

#include "board/battles/BattleTargets.h"
#include "board/battles/ClearPowerPieceAbility.h"
#include "board/powers/BoosterSystem.h"
#include "board/rules/Formations.h"
#include "board/rules/Goals.h"
#include "board/rules/HintSystem.h"
#include "board/tutorials/Tutorials.h"
#include "engine/core/Environment.h"
#include "engine/core/Errors.h"
#include "foundation/fibers/FiberHelper.h"

namespace DunmereGameBoard {
namespace {

using Visuals = ITutorialVisuals;

// Input is off until the step ends, unless the step itself turns it on. A step has one such end: what else it
// has to put back goes with it.
Fiber::OnExit withoutInput(GameBoard& board, std::function<void()> also = {}) {
  // Input goes off as this is called, before the caller's co_yield; what is yielded is the way
  // back. Yield it before the first wait, or a lesson cut off there would leave input off.
  board.Input.DisableInput();
  return {[&board, also = std::move(also)] {
    board.Input.EnableInput();
    if (also) also();
  }};
}
Step together(Step first, Step second) {
  std::vector<Step> both;
  both.push_back(std::move(first));
  both.push_back(std::move(second));
  return FiberHelper::RunParallel(std::move(both));
}
Step nothing() {
  co_return;
}
Step dialogOf(const TutorialStepWithOverlay& step, Visuals& visuals) {
  return step.Text.empty() ? nothing() : visuals.ShowDialog(step.Text, step.NormalizedVerticalPosition);
}
Step waitForDismissal(Visuals& visuals) {
  // The callback shares ownership of the flag, so a press that comes after this coroutine is gone
  // still writes to live memory.
  auto dismissed = std::make_shared<bool>(false);
  visuals.EnableDismissButton();
  visuals.SubscribeToDismissButtonPressed([dismissed] { *dismissed = true; });
  while (!*dismissed) co_yield nullptr;
}

// Joins the untyped interface to a step class T: StepType gives the registry its key, and Run
// casts to T. The reference cast throws std::bad_cast for another class, which the registry's
// exact type lookup rules out.
template <class T>
class TutorialStepLogic : public ITutorialStepLogic {
 public:
  Step Run(const TutorialStepData& step, GameBoard& board, Visuals& visuals) override {
    InitializeVisuals(step, visuals);
    return Play(dynamic_cast<const T&>(step), board, visuals);
  }
  const std::type_info& StepType() const override { return typeid(T); }
  virtual void InitializeVisuals(const TutorialStepData& step, Visuals& visuals) { visuals.Initialize(step); }

 protected:
  virtual Step Play(const T& step, GameBoard& board, Visuals& visuals) = 0;
};

// Everything is dark but what matters; then the player acts.
template <class T>
class TutorialStepWithOverlayLogic : public TutorialStepLogic<T> {
 protected:
  Step Play(const T& step, GameBoard& board, Visuals& visuals) final {
    // Registered before the delay, so a lesson stopped at a later point gives input back and drops
    // its white list.
    co_yield withoutInput(board, [&board] { board.Input.SetInputWhiteList({}); });
    if (step.Delay > 0) co_yield FiberHelper::Wait(step.Delay);
    Step overlay = visuals.ShowHighlightOverlay(step.FocusedCells, step.Highlights);
    if (!step.InputMask.empty()) visuals.ShowInputAnimation(step.InputMask, TutorialInputAnimation::Default);
    co_yield together(std::move(overlay), dialogOf(step, visuals));
    board.Input.EnableInput();
    board.Input.SetInputWhiteList(step.InputMask);
    co_yield WaitForPlayer(step, board, visuals);
    // WaitForPlayer has to return with input on. It goes off here while the visuals leave, and the
    // exit action turns it on again.
    board.Input.DisableInput();
    visuals.HideInputAnimation();
    std::vector<Step> leaving;
    leaving.push_back(visuals.ShowHighlightOverlay({}, {}));
    leaving.push_back(visuals.HideDialog());
    leaving.push_back(visuals.HideHighlightOverlay());
    co_yield FiberHelper::RunParallel(std::move(leaving));
  }
  virtual Step WaitForPlayer(const T& step, GameBoard& board, Visuals& visuals) = 0;
};

class TutorialStepDialogLogic final : public TutorialStepWithOverlayLogic<TutorialStepDialog> {
  Step WaitForPlayer(const TutorialStepDialog&, GameBoard& board, Visuals& visuals) override {
    // A dialog asks for no move, so the board stays shut and the dismiss button alone ends the
    // wait.
    board.Input.DisableInput();
    co_yield FiberHelper::Wait(0.1f);
    co_yield waitForDismissal(visuals);
    board.Input.EnableInput();
  }
};
TYPE(TutorialStepDialogLogic)

// Can anything be done with these cells?
bool allowsMove(GameBoard& board, const std::vector<Coord>& cells) {
  const NeighborCache neighbours(board, OnlyEnabledCells);
  auto isMove = [&](Coord from, Coord to) {
    return FormationChecking::DetectMove({from, to}, board, neighbours) != FormationChecking::MoveType::None;
  };
  auto isThere = [&](Coord at) { return board.Cells.HasCell(at, OnlyEnabledCells); };
  // No cells count as allowed, and a single cell is tested as a move onto itself, which is a tap.
  if (cells.size() < 2) return cells.empty() || isMove(cells[0], cells[0]);
  // Pairs of neighbours are tried in both orders: (2, 3) and (3, 3) differ by 1 and are tested,
  // (2, 3) and (3, 4) differ by 2 and are not. A cell paired with itself differs by 0, so taps are
  // left out here.
  for (Coord a : cells)
    for (Coord b : cells)
      if (isThere(a) && isThere(b) && std::abs(a.x - b.x) + std::abs(a.y - b.y) == 1 && isMove(a, b))
        return true;
  return false;
}

template <class T>
class TutorialStepMoveLogic : public TutorialStepWithOverlayLogic<T> {
  Step WaitForPlayer(const T& step, GameBoard& board, Visuals&) override {
    // Without this test the loop below could wait for ever, as the white list leaves the player no
    // move to make.
    if (!allowsMove(board, step.InputMask)) {
      engine::logError(SourceOf(board.LevelData()) +
                       ": a lesson's cells allow no move: it goes on without one");
      co_return;
    }
    auto moved = std::make_shared<bool>(false);
    // Held by shared pointer so that the exit action can own the token and stop the listening,
    // also when the lesson is cut off.
    auto listening = std::make_shared<engine::ScopedToken>(
        board.Input.MadeMove.add([moved](const SwapInputInfo&) { *moved = true; }));
    co_yield Fiber::OnExit{[listening] { listening->remove(); }};
    while (!*moved) co_yield nullptr;
  }
};
class TutorialStepSwapLogic final : public TutorialStepMoveLogic<TutorialStepSwap> {};
class TutorialStepTapPieceLogic final : public TutorialStepMoveLogic<TutorialStepTapPiece> {};
TYPE(TutorialStepSwapLogic)
TYPE(TutorialStepTapPieceLogic)

class TutorialStepGoalsLogic final : public TutorialStepLogic<TutorialStepGoals> {
  Step Play(const TutorialStepGoals& step, GameBoard& board, Visuals& visuals) override {
    co_yield withoutInput(board);
    std::vector<std::string> elements;
    // For goals on pieces a and b the list becomes Goala, GoalsArea, Goalb, GoalsArea. Without
    // goals it stays empty, so the area is not lit either.
    for (const IGoalData* goal : board.GetSystem<IGoalsTracker>()->CollectGoals()) {
      elements.push_back("Goal" + goal->PieceId());
      elements.push_back("GoalsArea");
    }
    co_yield together(visuals.ShowHighlightOverlay(step.FocusedCells, elements), dialogOf(step, visuals));
    co_yield FiberHelper::Wait(0.1f);
    while (!visuals.IsTouched()) co_yield nullptr;
    co_yield together(visuals.HideDialog(), visuals.HideHighlightOverlay());
  }
};
TYPE(TutorialStepGoalsLogic)

class TutorialStepIntroducePieceLogic final : public TutorialStepLogic<TutorialStepIntroducePiece> {
  // Replaces the usual Initialize: the card is opened here, during Run, and Play relies on view_
  // being set.
  void InitializeVisuals(const TutorialStepData&, Visuals& visuals) override {
    view_ = visuals.ShowIntroducePieceView();
  }
  Step Play(const TutorialStepIntroducePiece& step, GameBoard& board, Visuals& visuals) override {
    // The pointer is copied into the exit action, because the registry keeps this logic for later
    // steps of the class, and view_ would then hold another card.
    co_yield withoutInput(board, [view = view_, &visuals] { visuals.CloseView(view); });
    view_->SetText(step.Header, step.Subtitle, step.Description);
    view_->SetVisualPieceWithId(step.PieceId);
    co_yield FiberHelper::Wait(0.1f);
    auto dismissed = std::make_shared<bool>(false);
    view_->Dismissed().add([dismissed] { *dismissed = true; });
    while (!*dismissed) co_yield nullptr;
  }
  ITutorialIntroducePieceView* view_ = nullptr;
};
TYPE(TutorialStepIntroducePieceLogic)

class TutorialStepBoosterLogic final : public TutorialStepLogic<TutorialStepBooster> {
  Step Play(const TutorialStepBooster& step, GameBoard& board, Visuals& visuals) override {
    const IBoosterLogic* booster = BoosterLogicRegistry::TryGetBooster(step.BoosterId);
    auto* boosters = board.GetSystem<BoosterSystem>();
    if (!booster || !boosters) {
      engine::logError("TutorialStepBooster requires a booster be selected");
      co_return;
    }
    // forOverlay falls when the booster's flow starts. forPlacement falls when its placement flow
    // starts or the booster itself does, so a booster that needs no cell also gets past the second
    // loop.
    auto waiting = std::make_shared<Waiting>();
    auto listening = std::make_shared<std::vector<engine::ScopedToken>>();
    listening->push_back(boosters->BoosterStarted.add(
        [waiting](const IBoosterLogic&, Coord, const std::shared_ptr<IBoosterStateData>&) {
          waiting->forPlacement = false;
        }));
    listening->push_back(boosters->BoosterPlacementFlowStarted.add(
        [waiting](const IBoosterLogic*) { waiting->forPlacement = false; }));
    listening->push_back(boosters->BoosterFlowStarted.add([waiting] { waiting->forOverlay = false; }));
    boosters->SetExclusiveBooster(step.BoosterId);
    boosters->MakeBoosterFree(step.BoosterId, true);
    // Undoes the booster settings made just above, along with the listeners, white list and
    // raycaster. It is yielded before the first wait, so a lesson cut off does not leave the
    // booster exclusive or free.
    co_yield withoutInput(board, [listening, boosters, &board, &visuals, id = step.BoosterId] {
      listening->clear();
      board.Input.SetInputWhiteList({});
      boosters->SetExclusiveBooster({});
      visuals.RemoveRaycaster(id);
      boosters->MakeBoosterFree(id, false);
    });
    board.Input.SetInputWhiteList(step.InputMask);
    co_yield together(visuals.ShowHighlightOverlay({}, {step.BoosterId}), dialogOf(step, visuals));
    visuals.ShowArrow(step.BoosterId, ArrowDirection::Right);
    visuals.AddRaycaster(step.BoosterId);
    while (waiting->forOverlay) co_yield nullptr;
    if (booster->RequiresPosition()) {
      co_yield visuals.HideHighlightOverlay();
    } else {
      co_yield visuals.HideDialog();
      visuals.HideArrow();
      co_yield visuals.HideHighlightOverlay();
    }
    while (waiting->forPlacement) co_yield nullptr;
    co_yield visuals.HideDialog();
    visuals.HideArrow();
    if (step.RequireBoosterPlacement && booster->RequiresPosition()) {
      board.Input.EnableInput();
      if (!step.InputMask.empty()) visuals.ShowInputAnimation(step.InputMask, TutorialInputAnimation::Tap);
      std::vector<std::string> lit = step.Highlights;
      lit.push_back(step.BoosterId);
      // The flag fell when the placement flow started, so it is raised again to wait for the
      // booster itself. This comes before the overlay is shown, because the player can already
      // place the booster while it appears.
      waiting->forPlacement = true;
      co_yield visuals.ShowHighlightOverlay(step.FocusedCells, std::move(lit));
      while (waiting->forPlacement) co_yield nullptr;
    }
    co_yield visuals.HideHighlightOverlay();
  }
  struct Waiting {
    bool forPlacement = true, forOverlay = true;
  };
};
TYPE(TutorialStepBoosterLogic)

class TutorialStepBattleAttackerLogic final : public TutorialStepLogic<TutorialStepBattleAttacker> {
  // Left empty because the strike may be many moves away: StrikeIsNear prepares the visuals when
  // the lesson is really shown.
  void InitializeVisuals(const TutorialStepData&, Visuals&) override {}
  Step Play(const TutorialStepBattleAttacker& step, GameBoard& board, Visuals& visuals) override {
    auto* battle = board.GetSystem<BattleTargetSystem>();
    // Both throws are caught by the runner's RunAndCatch, which logs them and drops the remaining
    // steps.
    if (!battle) throw engine::Error("TutorialStepBattleAttacker needs BattleTargetSystem");
    auto found = std::ranges::find_if(battle->BattleTargetPieces(), [&](const Piece* piece) {
      return piece->Definition().id == step.PieceId;
    });
    if (found == battle->BattleTargetPieces().end())
      throw engine::Error("TutorialStepBattleAttacker cannot find piece with id: " + step.PieceId);
    visuals.Clear();
    auto removed = std::make_shared<bool>(false);
    auto listening =
        std::make_shared<engine::ScopedToken>((*found)->Removed.add([removed] { *removed = true; }));
    // Input stays on while the lesson waits, so the piece may be removed first; then the step ends
    // without being shown. A piece without the ability state goes straight on to StrikeIsNear.
    co_yield Fiber::OnExit{[listening] { listening->remove(); }};
    // Its lesson comes one move before its first strike.
    if (auto* turns = (*found)->States.GetState<ClearPowerPieceAbilityState>())
      for (; !turns->WillAttackNextTurn(); co_yield nullptr)
        if (*removed) co_return;
    co_yield StrikeIsNear(step, board, visuals);
  }
  static Step StrikeIsNear(const TutorialStepBattleAttacker& step, GameBoard& board, Visuals& visuals) {
    // Input goes off before the wait, so no new move unsettles the board while it comes to rest.
    co_yield withoutInput(board);
    while (!board.Stability()->IsBoardStable()) co_yield nullptr;
    visuals.Initialize(step);
    co_yield together(visuals.ShowHighlightOverlay(step.FocusedCells, {step.PieceId}),
                      visuals.ShowDialog(step.Text, step.NormalizedVerticalPosition));
    co_yield waitForDismissal(visuals);
    visuals.Clear();
    co_yield visuals.ShowHighlightOverlay({}, {});
    co_yield visuals.WaitForClearing();
  }
};
TYPE(TutorialStepBattleAttackerLogic)

}  // namespace
}  // namespace DunmereGameBoard
