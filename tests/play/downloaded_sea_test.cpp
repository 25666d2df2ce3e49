/*
 * Runs the game on a copy of its content that lacks one sea, while a local service offers that sea
 * as a bundle. The constructor prepares the copy and the host's folder, and seaOfTheLevel starts a
 * game on them and returns the name of the sea it shows, leaving complaints in errors. The storage
 * folder lives as long as the fixture, so a bundle fetched in one call is there in the next. The
 * test depends on this order: failed answers, a good one, no service, then damaged files in
 * storage.
 */
#include <gmock/gmock.h>

#include "boardview/stage/VisualMarinescapeSystem.h"
#include "engine/resources/Resources.h"
#include "engine/types/JsonText.h"
#include "service/LocalService.h"
#include "support/Folder.h"
#include "support/LevelPlay.h"
#include "support/LevelScreen.h"
#include "support/LogCatcher.h"
#include "support/Zip.h"

namespace {

namespace fs = std::filesystem;

// The game without one of its seas, which the local service hosts.
class DownloadedSea : public testing::Test {
 protected:
  static constexpr const char *sea = "Scenes/gardens.assetbundle",
                              *path = "/bundles/tillowby/Scenes/gardens.assetbundle";

  DownloadedSea() {
    engine::resources::open("");
    // Made absolute because the target of a relative link would be looked up from the link's own
    // folder.
    const fs::path game = fs::absolute(engine::resources::folder());
    for (const auto& file : fs::recursive_directory_iterator(game)) {
      const fs::path to = package.path() / file.path().lexically_relative(game);
      // Folders are made anew and files only linked, which spares copying the content. A folder is
      // visited before what lies in it, so it exists when its files are linked.
      file.is_directory() ? void(fs::create_directories(to)) : fs::create_symlink(file.path(), to);
    }
    engine::Value list =
        engine::readJson(engine::resources::readFile(game / "resources/LocalBundlesDatabase.json"), "");
    std::erase_if(*list.asTable()->find("filenames")->asList(),
                  [](const engine::Value& file) { return file.text() == sea; });
    const std::string file = package.path() + "/resources/LocalBundlesDatabase.json";
    // The link has to go before the new list is written, or the writing would go through it into
    // the game's own file.
    fs::remove(file);
    fs::remove_all(package.path() + "/streaming/" + sea);
    package.write("resources/LocalBundlesDatabase.json", engine::writeJson(list));
    host.write(sea, zipOf((game / "streaming" / sea).string()));
  }
  // The content folder and the patience belong to the whole process, so they are set back for the
  // tests that follow.
  ~DownloadedSea() override {
    engine::resources::open("");
    engine::web::setPatience(5);
  }

  // The sea behind the level that wants the one that is missing. Each call starts the game anew.
  std::string seaOfTheLevel() {
    engine::App::Options options;
    options.scene = "PlayTest";
    options.level = play::place(12);
    options.seed = 3;
    options.content = package.path();
    options.storage = storage.path();
    Game game(options);
    EXPECT_TRUE(levelscreen::enter(game));
    const auto* seas = levelscreen::visuals()->object()->get<DunmereGameBoard::VisualMarinescapeSystem>();
    errors.clear();
    for (const Game::Line& line : game.log)
      if (line.type != engine::LogType::Plain) errors.push_back(line.text);
    return seas->Marinescape() ? seas->Marinescape()->EngineScene().name() : "";
  }

  // The only clock of the real world here is that of the silent host.
  const bool patient = (engine::web::setPatience(15), true);
  Folder package, storage, host, cloud;
  std::vector<std::string> errors;
};

TEST_F(DownloadedSea, ComesWithTheFirstLevelThatWantsItAndStays) {
  {
    service::LocalService service(cloud.path());
    service.hostBundles(host.path());
    service.keepRequests();
    const std::string bytes = engine::resources::readFile(host.path() + "/" + sea);
    // Three ways to fail: a body that breaks off halfway, a page in place of the bundle, and no
    // answer until the patience runs out.
    const service::Outgoing failures[] = {{.body = bytes.substr(0, bytes.size() / 2), .cut = true},
                                          {.body = "<html>Sign in</html>"},
                                          {.silent = true}};
    for (const auto& failure : failures) {
      service.next(path, failure);
      EXPECT_EQ(seaOfTheLevel(), "harbour") << "the level begins before another sea";
      EXPECT_EQ(errors.size(), 1u) << testing::PrintToString(errors);
    }
    EXPECT_EQ(seaOfTheLevel(), "gardens");
    EXPECT_THAT(errors, testing::IsEmpty());
    // Three failures and one success make four requests, so each start asked just once.
    EXPECT_EQ(service.received(path).size(), 4u);
  }
  // The service ended with the block above, so the sea can only come from the storage folder.
  EXPECT_EQ(seaOfTheLevel(), "gardens") << "without the service";

  // Halving the stored files makes them unusable, and with no service to ask, the level falls back
  // to the other sea.
  for (const auto& file : fs::directory_iterator(storage.path() + "/bundles"))
    fs::resize_file(file.path(), fs::file_size(file) / 2);
  EXPECT_EQ(seaOfTheLevel(), "harbour");
  EXPECT_EQ(errors.size(), 2u) << "it is dropped, and can't be had: " << testing::PrintToString(errors);
}

}  // namespace
