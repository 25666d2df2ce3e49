/*
 * Checks the game's content against the code that reads it, by loading assets, levels and lessons
 * and looking up what they refer to. Two tests rely on the game's log, where complaints from
 * loading and from bare components end up as lines with a type. The others follow references from
 * levels, lessons and sounds to the database, template or source text that should know them. The
 * tests that load assets start a Game first, and those that resolve services wait until the boot
 * container exists.
 */
#include <fmt/format.h>
#include <gmock/gmock.h>

#include <filesystem>
#include <set>

#include "board/levels/LevelDatabase.h"
#include "board/rules/ISpawnerSystem.h"
#include "board/tutorials/TutorialSteps.h"
#include "boardview/core/VisualBoardSettings.h"
#include "boardview/goals/VisualGoalsPrefabDatabase.h"
#include "boardview/stage/VisualMarinescapeSystem.h"
#include "engine/animation/Skeleton.h"
#include "engine/render/SpriteRenderer.h"
#include "engine/resources/Resources.h"
#include "foundation/boot/Boot.h"
#include "foundation/composition/Container.h"
#include "foundation/sound/SoundAsset.h"
#include "meta/world/seascenes/Marinescapes.h"
#include "play/tutorials/TutorialVisuals.h"
#include "support/Game.h"
#include "support/LevelPlay.h"
#include "ui/tutorials/TutorialStepContent.h"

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
  // Without a lower bound the test would pass if nothing were found, since reading nothing
  // complains of nothing.
  EXPECT_GT(read, 70u);
  for (const Game::Line& line : game.log)
    if (line.type != engine::LogType::Plain) ADD_FAILURE() << line.text;
}

// Also those that no template uses. What they lack is told, and breaks nothing.
TEST(Content, EveryKindOfComponentBearsABareObject) {
  Game game;
  // Exceptions in the log would otherwise fail the test by themselves. Here they are let through
  // and sorted by their text at the end.
  game.exceptionsExpected = true;
  const std::set<std::string> composers{"Dunmere.BootStrapping.Boot", "Dunmere.BootStrapping.BootTestKing",
                                        "play.PlayTest", "ui.WidgetsScene"};  // each a game of its own
  int kinds = 0;
  for (const engine::TypeEntry* type : engine::types::all()) {
    // Left out are types that can't be made as components, those of the tests and the composers
    // above.
    if (!type->makeComponent || type->module == "tests" || composers.contains(type->name())) continue;
    // Each component gets an object of its own, named after its type, so that no neighbour
    // supplies what it lacks.
    Object::createRect(type->name())->add(*type);
    ++kinds;
  }
  EXPECT_GT(kinds, 500);
  game.step(3);
  // A component may stumble over a reference that nobody set, which is all that a bare object can
  // be blamed for. An exception of any other kind fails the test.
  for (const Game::Line& line : game.log)
    if (line.type == engine::LogType::Exception)
      EXPECT_NE(line.text.find("NullReference"), line.text.npos) << line.text;
}

TEST(Content, EverySoundIsPlayedSomewhere) {
  // All JSON and C++ text under the two folders is joined into one string and searched. The
  // folders are relative, so the test has to run from the directory that holds them.
  std::string all;
  for (const char* folder : {"assets", "src"})
    for (const auto& file : std::filesystem::recursive_directory_iterator(folder))
      if (const auto kind = file.path().extension(); kind == ".json" || kind == ".cpp")
        all += engine::resources::readFile(file.path());
  for (const auto& sound : std::filesystem::directory_iterator("assets/resources/Sounds")) {
    // Two endings are taken off: a file "hit.a.json" becomes "hit.a" and then "hit".
    const std::string name = sound.path().stem().stem().string();
    // A sound counts as used if an asset refers to it with "@Sounds/" or code passes it as the
    // first argument of a call. The closing quote keeps "hit" from being found in "hit2". A name
    // that code puts together from parts is not found this way.
    EXPECT_TRUE(all.find("\"@Sounds/" + name + '"') != all.npos ||
                all.find("(\"Sounds/" + name + '"') != all.npos)
        << name;
  }
}

// The lessons of levels: on cells that there are, with a card for each new piece where it first appears.
TEST(Content, LevelsTeachWhatTheyBring) {
  Game game({.scene = "Boot"});
  auto* cards = engine::resources::load<Tutorials::IntroducePieceVisualDatabase>(
      "TutorialPieces/IntroducePieceVisualDatabase");
  BoardEngine::RuntimeLevelDatabaseLocator locator{BoardEngine::LevelBundleLoader(nullptr)};
  BoardEngine::ILevelDatabase& levels = locator.GetLevelDatabase();
  // Both sets grow over all levels, so a card shown in an early level also counts for later ones.
  // The loop must therefore take the levels in ascending order.
  std::set<std::string> met, introduced;
  for (std::int32_t i = 0; i < levels.NumAvailable(); ++i) {
    BoardEngine::LevelAsset& asset = *levels.LoadLevelAsset(i);
    SCOPED_TRACE(asset.Name());
    const BoardEngine::LevelData& level = *asset.LevelData();
    std::set<std::pair<int, int>> cells;
    for (const auto& cell : level.Board.Cells) cells.emplace(cell.X, cell.Y);
    auto* lesson = level.GetData<TutorialDefinition>();
    // A level without a lesson gives an empty list, so the loop body is skipped. The pointer
    // inside decltype is never followed.
    for (const auto& step : lesson ? lesson->Steps : decltype(lesson->Steps)()) {
      ASSERT_TRUE(step);
      if (auto* card = dynamic_cast<const TutorialStepIntroducePiece*>(step.get())) {
        introduced.insert(card->PieceId);
        EXPECT_TRUE(cards->GetPieceVisual(card->PieceId)) << card->PieceId << " has no picture";
      }
      // Asked apart from the card above, not as its alternative, so a step that is of both kinds
      // has its cells checked too.
      if (auto* shown = dynamic_cast<const TutorialStepWithOverlay*>(step.get()))
        for (const auto& list : {shown->FocusedCells, shown->InputMask})
          for (Coord at : list) EXPECT_TRUE(cells.contains({at.x, at.y})) << at.ToString();
    }
    // Gathers what lies on the board at the start and what its spawners can bring later, since the
    // player may meet a piece either way.
    std::set<std::string> pieces;
    for (const auto& piece : level.Board.Pieces) pieces.insert(piece.Id);
    if (auto* spawning = level.GetData<SpawningConfiguration>())
      for (const auto& spawner : spawning->SpawnerCollection.All)
        for (const auto& entry : spawner.Entries) pieces.insert(entry.PieceId);
    // The insertion succeeds only in the first level that has the piece, so it is judged there and
    // not again. The level's own steps were read before this, which lets a card in the same level
    // count. A piece without a picture in the database needs no card.
    for (const std::string& piece : pieces)
      if (met.insert(piece).second && cards->GetPieceVisual(piece))
        EXPECT_TRUE(introduced.contains(piece)) << piece << " comes without a card";
  }
  // The other direction: a card in the database that no level shows is reported as well.
  for (const auto& card : cards->pieceVisuals)
    EXPECT_TRUE(introduced.contains(card->PieceId())) << card->PieceId() << " is never introduced";
}

TEST(Content, LessonsOnScreensFindTheirViews) {
  using namespace QuellarModules::ViewTutorials;
  Game game({.scene = "Boot"});
  ASSERT_TRUE(game.runUntil([] { return Dunmere::BootStrapping::Boot::Container() != nullptr; }));
  DIContainer* container = Dunmere::BootStrapping::Boot::Container();
  const auto templates = engine::resources::loadAll<Object>("");
  for (const auto& lesson : TutorialDatabase().RegisteredTutorials()) {
    ASSERT_TRUE(lesson);
    SCOPED_TRACE(lesson->Name());
    EXPECT_FALSE(lesson->persistId.empty());
    EXPECT_TRUE(container->Resolve<ITutorialModelRegistry>()->GetModelById(lesson->tutorialModelId));
    const std::string& condition = lesson->tutorialConditionId;
    // A lesson may go without a condition, but a condition that is named has to be registered. The
    // model above is always required.
    EXPECT_TRUE(condition.empty() ||
                container->Resolve<ITutorialConditionRegistry>()->GetConditionById(condition));
    for (const TutorialStep& step : lesson->steps) {
      SCOPED_TRACE(step.StepName());
      std::vector<Object*> views;
      // The step's view name is compared as a beginning, so several templates can match, and the
      // element has to be found in each of them.
      for (Object* one : templates)
        if (one->get<IView>() && one->name().starts_with(step.viewName)) views.push_back(one);
      EXPECT_FALSE(views.empty());
      auto* content = engine::resources::load<TutorialStepContent>(step.tutorialStepContentName);
      ASSERT_TRUE(content);
      for (auto* element : content->object()->getAllBelow<ITutorialElementViewPath>(true)) {
        const TutorialViewElementPath& path = element->ViewElementPath();
        EXPECT_FALSE(path.elementPath.empty());
        // A path marked as dynamic is exempt from the lookup, as the template need not hold its
        // element.
        for (Object* view : views)
          EXPECT_TRUE(path.isDynamicPath || view->place()->find(path.elementPath)) << path.elementPath;
      }
    }
  }
}

// Every level has its sea, and every sea the camera that draws it, unless it joins the board's own space.
TEST(Content, LevelsFindTheirSeas) {
  Game game({.scene = "Boot"});
  ASSERT_TRUE(game.runUntil([] { return Dunmere::BootStrapping::Boot::Container() != nullptr; }));
  auto* seas = engine::resources::load<Dunmere::Marinescapes::MarinescapeDatabase>(
      "Marinescapes/MarinescapesDatabase");
  auto* factory =
      Dunmere::BootStrapping::Boot::Container()->Resolve<Dunmere::Marinescapes::IMarinescapeFactory>();
  for (const auto& info : seas->IterateMarinescapes()) {
    auto sea = factory->CreateMarinescape(info.ID);
    Fiber fiber;
    fiber.Start(sea->Load());
    // The sea loads as a fiber that is stepped once for each check of the condition, while
    // runUntil keeps the game going. Step returns false when the loading has ended.
    ASSERT_TRUE(game.runUntil([&] { return !fiber.Step(); }));
    auto& parts = *sea->ComponentRetriever();
    auto* camera = parts.GetComponent<Dunmere::Marinescapes::IMarinescapeCamera>();
    EXPECT_TRUE(camera ? camera->EnvironmentCamera() != nullptr
                       : parts.GetComponent<VisualMarinescapeParentToVisualBoard>() != nullptr)
        << info.ID;
  }
  // The second half goes from the levels to the database: each level must carry sea data, and its
  // id must be known there.
  for (const std::string& name : play::names()) {
    auto* sea = play::document(name)->GetData<MarinescapesLevelData>();
    ASSERT_TRUE(sea) << name;
    EXPECT_TRUE(seas->TryGetMarinescapeInfo(sea->MarinescapeId)) << name;
  }
}
