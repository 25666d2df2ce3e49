#include "support/LevelScreen.h"

#include "engine/scene/Scene.h"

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

bool idle() {
  return board() && board()->Stability()->IsBoardStable() && board()->Input.IsBoardInteractable() &&
         !visuals()->IsBusyHandingInput();
}

testing::AssertionResult enter(Game& game, int mostFrames) {
  for (int frames = 0; frames < mostFrames; frames += 10) {
    if (game.runUntil(idle, 10)) return testing::AssertionSuccess();
    for (engine::Object* root : engine::Scene::current().roots())
      if (std::string play = root->name() + "/Board/Play";
          root->name().starts_with("PreAttemptView") && game.object(play)) {
        game.tap(play);
        break;
      }
  }
  return game.runUntil(idle, 1);
}

void addHomeTabs(DIContainer& container) {
  for (const char* tab : {"StandIns.ShopTab", "Rankings.RankingsSystem", "HomeScreen.HomeScreenSystem"})
    container.Resolve(*container.FindType(std::string("Dunmere.") + tab));
}

}  // namespace levelscreen
