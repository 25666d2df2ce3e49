/*
 * These tests cover where the level database comes from and how its levels are read. A temporary
 * `Folder` plays the installed or downloaded files, `LevelDatabaseSystemBuilder` turns them into a
 * locator, and the locator gives the database whose levels are loaded by index. The order of
 * preference is a custom provider, then a downloaded bundle, then the levels in the game's own
 * resources. The revision helper is tested on both kinds of database and on bare file names.
 */
#include <gtest/gtest.h>

#include "board/levels/LevelDatabase.h"
#include "engine/core/Errors.h"
#include "support/Folder.h"
#include "support/LogCatcher.h"

using namespace BoardEngine;
using DunmereGameBoard::LevelDatabases::LevelDatabaseSystemBuilder;

namespace {

TEST(LevelDatabase, LoadsTheLevelsThatCameWithTheGame) {
  Folder folder;
  LogCatcher log;
  folder.write("resources/x.txt", "");
  engine::resources::open(folder.path());
  Client::Mocks::NormalAssetBundlesMock downloads;
  auto system = LevelDatabaseSystemBuilder::Build(&downloads);
  ILevelDatabaseLocator& locator = *system.LevelDatabaseLocator;
  // There is no bundle yet. The failure must not stick, because the same locator succeeds below
  // once the files are written.
  EXPECT_THROW(locator.GetLevelDatabase(), engine::Error);

  const std::string bundle = "streaming/Levels/leveldatabase.assetbundle/";
  // The index of a level is its place in this list, so B is 0 and A is 1 whatever the order of
  // their names.
  folder.write(
      bundle + "LevelDatabase.asset.json",
      R"({"type":"LevelAssetInfoList","levels":[{"levelAssetId":"B"},{"levelAssetId":"A"},{"levelAssetId":"None"},{"levelAssetId":"Bad"},{"levelAssetId":"Empty"}]})");
  folder.write(bundle + "A.level.json", R"({"_type_":"Lvl","s":1})");
  folder.write(bundle + "B.level.json", R"({"_type_":"Lvl","s":2})");
  folder.write(bundle + "Bad.level.json", R"({"s":1,)");
  folder.write(bundle + "Empty.level.json", "");
  ILevelDatabase& levels = locator.GetLevelDatabase();
  EXPECT_EQ(&locator.GetLevelDatabase(), &levels);
  // All entries count, including those whose file is missing or unreadable; that only comes out
  // when one is loaded.
  ASSERT_EQ(levels.NumAvailable(), 5);
  auto document = levels.LoadLevelAsset(0)->LevelData();
  EXPECT_EQ(document->Seed, 2);
  EXPECT_EQ(levels.LoadLevelAsset(1)->LevelData()->Seed, 1);
  EXPECT_EQ(levels.LoadLevelAsset(1)->Name(), "A");
  // A missing file gives no asset at all, while the broken one below gives an asset without a
  // document.
  EXPECT_EQ(levels.LoadLevelAsset(2), nullptr);
  EXPECT_TRUE(log.has("there is no assets/" + bundle + "None.level.json"));
  EXPECT_EQ(levels.LoadLevelAsset(3)->LevelData(), nullptr);
  // The text {"s":1, has seven characters, so the error is reported at column 8, just past its
  // end.
  EXPECT_TRUE(log.has("assets/" + bundle + "Bad.level.json:1:8: "));
  // An empty file, unlike one that is cut short, still yields a document.
  ASSERT_TRUE(levels.LoadLevelAsset(4)->LevelData());
  EXPECT_THROW(levels.LoadLevelAsset(5), engine::ArgumentError);
  EXPECT_THROW(levels.LoadLevelAsset(-1), engine::ArgumentError);

  std::int32_t revision = 0;
  // The levels that came with the game take the version passed in as their revision, if it is a
  // whole number. On failure the result is set to -1 and does not keep the earlier 57.
  EXPECT_TRUE(LevelDatabaseInfoHelper::TryExtractRevisionFromLevelDatabase(&levels, "57", revision));
  EXPECT_EQ(revision, 57);
  EXPECT_FALSE(LevelDatabaseInfoHelper::TryExtractRevisionFromLevelDatabase(&levels, "5.7", revision));
  EXPECT_EQ(revision, -1);

  // After a reset the files are read again, so the changed seed shows up.
  locator.Reset();
  folder.write(bundle + "B.level.json", R"({"s":3})");
  EXPECT_EQ(locator.GetLevelDatabase().LoadLevelAsset(0)->LevelData()->Seed, 3);
  EXPECT_EQ(document->Seed, 2);  // boards may still use it
  // The resource root is shared by the whole process, so it is set back for the tests that run
  // after this one.
  engine::resources::open("build/content");
}

TEST(LevelDatabase, ADownloadedReleaseAndAToolsLevelsGoFirst) {
  Folder folder;
  LogCatcher log;
  folder.write("main/LevelDatabase.asset.json",
               R"({"type":"LevelAssetInfoList","levels":[{"levelAssetId":"X"}]})");
  // Stands in for the download service: it has one bundle, "Main", opened from the test folder,
  // and no cached information about others.
  struct Downloads final : INormalAssetBundles {
    std::shared_ptr<IAssetBundle> GetAssetBundle(const std::string& id) override {
      if (id != "Main") return nullptr;
      QuellarModules::AssetBundles::AssetBundleInfo info{"https://x/main", "levels-20240501-a", {}, {}};
      return std::make_shared<QuellarModules::ExternalAssets::AssetBundle>(engine::Bundle::openFile(path),
                                                                           info);
    }
    std::optional<QuellarModules::AssetBundles::AssetBundleInfo> GetCachedAssetBundleInfo(
        const std::string&) override {
      return {};
    }
    void RegisterForAutomaticDownload(const std::string&, std::function<void(const std::string&)>) override {}
    void CheckForDownloads() override {}
    std::string path;
  } downloads;
  downloads.path = folder.path() + "/main";
  auto system = LevelDatabaseSystemBuilder::Build(&downloads);
  ILevelDatabase& levels = system.LevelDatabaseLocator->GetLevelDatabase();
  std::int32_t revision = 0;
  EXPECT_TRUE(LevelDatabaseInfoHelper::TryExtractRevisionFromLevelDatabase(&levels, "57", revision));
  // The number in the bundle's file name wins over the "57" that is passed in.
  EXPECT_EQ(revision, 20240501);
  EXPECT_TRUE(log.has("Found cached release level bundle from url:https://x/main"));

  struct Tool final : LevelDatabaseSystemBuilder::ICustomProvider {
    std::shared_ptr<ILevelDatabaseLocator> GetLocator() override { return locator; }
    std::shared_ptr<ILevelDatabaseLocator> locator;
  } tool;
  LevelDatabaseSystemBuilder::InstallCustomProvider(&tool);
  // A provider that has no locator to offer does not leave the system without one; the builder
  // falls back to its usual sources.
  EXPECT_NE(LevelDatabaseSystemBuilder::Build(&downloads).LevelDatabaseLocator, nullptr);
  tool.locator = system.LevelDatabaseLocator;
  EXPECT_EQ(LevelDatabaseSystemBuilder::Build(&downloads).LevelDatabaseLocator, tool.locator);
  // The builder was given the address of a local object, so it has to be removed before `tool`
  // goes out of scope.
  LevelDatabaseSystemBuilder::InstallCustomProvider(nullptr);
}

TEST(LevelDatabase, FindsARevisionInAFileName) {
  struct Case {
    const char* name;
    std::int32_t revision;
  };
  // The first usable part between dashes counts. 123 is not accepted while the four-digit 1234 is;
  // 99999999999 exceeds 2147483647 and is passed over; 12x4 is not all digits.
  for (const Case& c : {Case{"levels-20200101-main", 20200101},
                        {"a-123-b", -1},
                        {"", -1},
                        {"x-99999999999-1234", 1234},
                        {"12x4-5678", 5678}}) {
    // Starts at 0, so the -1 expected on failure must have been written by the helper.
    std::int32_t revision = 0;
    EXPECT_EQ(LevelDatabaseInfoHelper::TryExtractAssetRevisionFromFilename(c.name, revision),
              c.revision != -1)
        << c.name;
    EXPECT_EQ(revision, c.revision) << c.name;
  }
}

}  // namespace
