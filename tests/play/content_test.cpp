#include "board/view/audio/SoundAsset.h"
#include "board/view/core/VisualBoardSettings.h"
#include "board/view/goals/VisualGoalsPrefabDatabase.h"
#include "engine/animation/Skeleton.h"
#include "engine/render/SpriteRenderer.h"
#include "engine/resources/Resources.h"
#include "support/Game.h"

using namespace DunmereGameBoard;

// Every template, asset and picture of the game is read whole: names of types, fields and assets that nobody
// knows any more show here.
TEST(Content, IsReadWithoutAComplaint) {
  Game game;
  std::size_t read = 0;
  for (const std::type_info* kind :
       {&typeid(Object), &typeid(engine::Sprite), &typeid(engine::SkeletonData), &typeid(SoundEffectAsset),
        &typeid(MusicAsset), &typeid(VisualBoardSettings), &typeid(VisualGoalsPrefabDatabase)})
    read += engine::resources::loadAll("", *kind).size();
  EXPECT_GT(read, 70u);
  for (const Game::Line& line : game.log)
    if (line.type != engine::LogType::Plain) ADD_FAILURE() << line.text;
}
