#pragma once

#include "engine/canvas/Text.h"
#include "engine/storage/Storage.h"
#include "foundation/boot/Boot.h"
#include "foundation/composition/Container.h"
#include "play/mainlevels/MainProgression.h"
#include "support/Folder.h"
#include "support/LevelScreen.h"
#include "ui/tutorials/TutorialRegistries.h"
#include "ui/views/CanvasViews.h"

// The real game from its boot on, with a store of its own that outlives restarts.
class HomeScreen : public testing::Test {
 protected:
  void start() {
    engine::App::Options options;
    options.scene = "Boot", options.storage = folder.path();
    game = std::make_unique<Game>(options);
  }
  // Of a player who has won levels before, and has had the lessons about the screens on the way.
  void startAt(std::int32_t progress, bool knowsTheScreens = true) {
    start();
    ASSERT_TRUE(game->runUntil([] { return Dunmere::BootStrapping::Boot::Container() != nullptr; }));
    get<IMainProgressionModelWriter>()->SetProgress(progress);
    if (knowsTheScreens) {
      auto& record = *get<QuellarModules::ViewTutorials::ITutorialPersistence>();
      for (const auto& lesson : QuellarModules::ViewTutorials::TutorialDatabase().RegisteredTutorials())
        record.AddCompletedTutorial(lesson->persistId);
    }
    restart();
  }
  void restart() {
    engine::storage::saveToDisk();
    game.reset();
    start();
  }
  template <class T>
  T* get() {
    return Dunmere::BootStrapping::Boot::Container()->Resolve<T>();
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
  std::unique_ptr<Game> game;
};
