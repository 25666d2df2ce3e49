#pragma once

#include <cstdio>
#include <cstdlib>

#include "engine/canvas/Text.h"
#include "engine/device/Facts.h"
#include "engine/storage/Storage.h"
#include "foundation/boot/Boot.h"
#include "foundation/composition/Container.h"
#include "player/progress/MainProgression.h"
#include "support/Folder.h"
#include "support/LevelScreen.h"
#include "ui/tutorials/TutorialRegistries.h"
#include "ui/views/CanvasViews.h"

// The real game from its boot on, with a store of its own that outlives restarts. PICTURES=folder keeps what
// its tests look at, SIZE=1536x2048 and LANGUAGE=de show it on another phone.
class HomeScreen : public testing::Test {
 protected:
  void start() {
    engine::App::Options options;
    options.scene = "Boot";
    options.storage = folder.path();
    options.content = content;
    if (const char *size = std::getenv("SIZE"), *pictures = std::getenv("PICTURES"); size && pictures)
      std::sscanf(size, "%dx%d", &options.width, &options.height);
    if (const char *language = std::getenv("LANGUAGE"), *pictures = std::getenv("PICTURES");
        language && pictures)
      engine::device::facts().locale = [language] { return engine::device::Locale{language, ""}; };
    game = std::make_unique<Game>(options);
  }
  void picture(const std::string& name) {
    if (const char* to = std::getenv("PICTURES")) game->picture(std::string(to) + "/" + name + ".png");
  }
  // Of a player who has won levels before, and has had the lessons about the screens on the way.
  void startAt(std::int32_t progress, bool knowsTheScreens = true) {
    start();
    ASSERT_TRUE(game->runUntil([] { return Dunmere::BootStrapping::Boot::Container() != nullptr; }));
    get<IMainProgressionModelWriter>()->SetProgress(progress);
    if (knowsTheScreens) forgoScreenLessons();
    restart();
  }
  void forgoScreenLessons() {
    for (const auto& lesson : QuellarModules::ViewTutorials::TutorialDatabase().RegisteredTutorials())
      get<QuellarModules::ViewTutorials::ITutorialPersistence>()->AddCompletedTutorial(lesson->persistId);
  }
  void restart() {
    engine::storage::saveToDisk();
    game.reset();
    start();
  }
  void reinstall() {
    game.reset();
    Folder::copy(Folder().path(), folder.path());
  }
  template <class T>
  T* get() {
    return Dunmere::BootStrapping::Boot::Container()->Resolve<T>();
  }
  engine::Object* shown(std::string_view path) {  // null when it can't be seen
    engine::Object* found = game->object(path);
    return found && found->activeInScene() ? found : nullptr;
  }
  static engine::Vec2 at(BoardEngine::Coord cell) {
    return levelscreen::visuals()->BoardPosToScreenPos(cell.ToVector2());
  }
  testing::AssertionResult isHome() {
    return game->runUntil(
        [this] {
          return game->object("MainView") &&
                 get<QuellarModules::CanvasViews::IInputController>()->InputEnabled();
        },
        1200);
  }

  Folder folder;
  std::string content;  // the game's own, unless it is set
  std::unique_ptr<Game> game;
};
