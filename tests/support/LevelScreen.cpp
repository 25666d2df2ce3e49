/*
 * Finds the board of the running game by searching the scene's root objects anew on each call, so
 * no pointer is kept across a change of scene. The waiting functions run the game in slices of ten
 * frames and press buttons between them. enter() takes idle() as the sign that a level is ready
 * for a move. That question has an effect of its own: it ends an active lesson while it looks.
 */
#include "support/LevelScreen.h"

#include "board/battles/BattleTargets.h"
#include "board/rules/Goals.h"
#include "board/tutorials/Tutorials.h"
#include "engine/scene/Scene.h"
#include "meta/economy/shop/PendingPurchases.h"
#include "play/tutorials/DynamicTutorials.h"

namespace levelscreen {

using namespace DunmereGameBoard;

VisualBoard* visuals() {
  for (engine::Object* root : engine::Scene::current().roots())
    if (auto* found = root->getBelow<VisualBoard>()) return found;
  return nullptr;
}

GameBoard* board() {
  return visuals() ? visuals()->Board() : nullptr;
}

PlayFlow::InGameBoosterPanel& boosters() {
  for (engine::Object* root : engine::Scene::current().roots())
    if (auto* found = root->getBelow<PlayFlow::InGameBoosterPanel>(true)) return *found;
  throw engine::Error("There is no panel");
}
engine::Vec2 boosterButton(const char* booster) {
  return visuals()->BoardCamera()->worldToScreen(boosters().GetButton(booster)->worldPosition()).xy();
}

// True means that a lesson was active and has just been told to end; idle() then answers no and
// leaves the board to a later call.
static bool skippedLesson() {
  auto* lessons = board()->GetSystem<SwapTutorialSystem>();
  if (!lessons || !lessons->HasActiveTutorial()) return false;
  lessons->End();
  return true;
}

bool idle() {
  if (!board() || skippedLesson() || engine::Scene::current().find("TutorialView")) return false;
  return board() && board()->Stability()->IsBoardStable() && board()->Input.IsBoardInteractable() &&
         !visuals()->IsBusyHandingInput();
}

void win() {
  // Adding the negated count takes away what is left: with 12 moves it adds -12. This comes before
  // the goals are forced, so that they complete without moves to spare.
  board()->MovesTracker.AddMoves(-board()->MovesTracker.CurrentMoves());
  board()->GetSystem<DunmereGameBoard::IGoalsTracker>()->ForceGoalsComplete();
}

void sink(std::string_view ship) {
  // The loop runs over a copy, so it stays valid even if Die() changes the system's own list.
  for (auto* piece : std::vector(board()->GetSystem<BattleTargetSystem>()->BattleTargetPieces()))
    if (piece->Definition().id == ship) piece->Die();
}

void forgoDynamicLessons() {
  DynamicTutorialsPersistence seen;
  for (const char* lesson : {"combo", "rocket-v", "rocket-h", "bomb", "propeller"}) seen.MarkAsSeen(lesson);
}

static bool tapIn(Game& game, std::string_view view, const std::string& button) {
  // The root's name need only begin with `view`; its full name then leads the path of the button.
  for (engine::Object* root : engine::Scene::current().roots())
    if (root->name().starts_with(view) && root->active() && game.object(root->name() + button)) {
      game.tap(root->name() + button);
      return true;
    }
  return false;
}

testing::AssertionResult enter(Game& game, int mostFrames) {
  // 1200 frames make up to 120 rounds, and a button is tried only after a round that ended without
  // idle().
  for (int frames = 0; frames < mostFrames; frames += 10) {
    if (game.runUntil(idle, 10)) return testing::AssertionSuccess();
    // The || stops at the first press, so a chest is tried only when no play button could be
    // pressed.
    tapIn(game, "PreAttemptView", "/Board/Play") || tapIn(game, "Chest", "/Continue");
  }
  return game.runUntil(idle, 1);
}

testing::AssertionResult collectUntil(Game& game, const std::function<bool()>& condition, int mostFrames) {
  for (int frames = 0; frames < mostFrames; frames += 10) {
    if (game.runUntil(condition, 10)) return testing::AssertionSuccess();
    tapIn(game, "Chest", "/Continue");
  }
  return game.runUntil(condition, 1);
}

void addHomeTabs(DIContainer& container) {
  for (const char* tab : {"Shop.ClientShopSystem", "Rankings.RankingsSystem", "HomeScreen.HomeScreenSystem"})
    container.Resolve(*container.FindType(std::string("Dunmere.") + tab));
  // A shop needs somebody who pays out late purchases.
  container.Resolve<QuellarModules::IAPPurchasing::ICompletedDeferredPurchases>();
}

}  // namespace levelscreen
