/*
 * Tests how bundles are downloaded, kept on disk and dropped again. A small server inside the test
 * gives the same answer to each request and counts them, so `asked` tells a download from a hit in
 * the cache. Tests change `answer` to play a faulty host, or spoil the cached file itself. The
 * store lies in the folder of the fixture, so each test begins with an empty cache.
 */
#include "engine/resources/BundleCache.h"

#include <gmock/gmock.h>

#include <chrono>

#include "engine/storage/Storage.h"
#include "service/Port.h"
#include "support/Folder.h"
#include "support/LogCatcher.h"
#include "support/Zip.h"

namespace {

using namespace engine;
using testing::HasSubstr;

// A host that answers every path with `answer`.
class BundleCacheTest : public testing::Test {
 protected:
  BundleCacheTest() {
    storage::open(folder.path() + "/storage");
    folder.write("sea/bundle.json", R"({"name":"sea","assets":[{"name":"Fish","path":"fish.txt"}]})");
    folder.write("sea/fish.txt", std::string(1000, 'x'));
    answer.body = zipOf(folder.path() + "/sea");
  }
  // The room is a setting of the whole process, so the 500 MiB are put back for the tests that
  // follow.
  ~BundleCacheTest() override { bundles::setRoom(std::uint64_t{500} << 20); }

  // No app runs here, so the request has to finish while nothing but done() is called.
  std::shared_ptr<bundles::Request> load(const std::string& path) {
    auto request = bundles::load(host.address() + path);
    while (!request->done()) {
    }
    return request;
  }
  std::string cachedFile() const {
    for (const auto& file : std::filesystem::directory_iterator(storage::persistentFolder() + "/bundles"))
      return file.path().string();
    return "";
  }

  Folder folder;
  LogCatcher log;
  service::Outgoing answer;
  int asked = 0;
  // Declared last and so destroyed first: its handler uses `asked` and `answer`, which must still
  // be there.
  service::Port host{[this](const service::Incoming&) {
    ++asked;
    return answer;
  }};
};

TEST_F(BundleCacheTest, ABundleIsDownloadedOnce) {
  const std::string address = host.address() + "/game/sea.assetbundle";
  EXPECT_FALSE(bundles::isCached(address));
  auto first = load("/game/sea.assetbundle");
  EXPECT_EQ(first->error(), "");
  ASSERT_TRUE(first->bundle());
  EXPECT_EQ(first->bytesDownloaded(), answer.body.size());
  EXPECT_EQ(first->bundle()->load<resources::TextAsset>("Fish")->text.size(), 1000u);
  EXPECT_TRUE(bundles::isCached(address));
  EXPECT_TRUE(bundles::isCached("sea.assetbundle")) << "it is known by its name";

  // A second load makes a bundle object of its own from the file on disk, with no bytes fetched
  // and no new request.
  auto second = bundles::load(address);
  EXPECT_TRUE(second->done()) << "no frame passes";
  EXPECT_TRUE(second->bundle() && second->bundle() != first->bundle());
  EXPECT_EQ(second->bytesDownloaded(), 0u);
  EXPECT_EQ(asked, 1);
}

TEST_F(BundleCacheTest, OnlyBundlesAreKept) {
  const std::string whole = answer.body;
  // Being sent is not enough: a page, half a bundle, nothing, and a connection cut short all fail.
  // So does the redirect, as /login only answers with the same redirect, and the 404, although its
  // body is a whole bundle.
  const service::Outgoing cases[] = {{.body = "<html>Welcome</html>"},
                                     {.body = whole.substr(0, whole.size() / 2)},
                                     {.body = ""},
                                     {.body = whole, .cut = true},
                                     {.status = 302, .headers = {{"Location", "/login"}}},
                                     {.status = 404, .body = whole}};
  for (const auto& one : cases) {
    answer = one;
    auto request = load("/sea");
    EXPECT_FALSE(request->bundle());
    EXPECT_NE(request->error(), "");
    EXPECT_FALSE(bundles::isCached(host.address() + "/sea"));
  }
  for (const char* none : {"", "/tillowby/sea", "sea", "jar:file:///other!/assets/sea"}) {
    auto request = bundles::load(none);
    while (!request->done()) {
    }
    EXPECT_NE(request->error(), "") << none;
  }
  answer = {.body = whole};
  EXPECT_TRUE(load("/sea")->bundle()) << "it is asked for again";
  // Failures are told by the request alone; the log stays empty.
  EXPECT_TRUE(log.lines.empty());
}

TEST_F(BundleCacheTest, ADamagedFileComesAnew) {
  load("/sea");
  const std::string bytes = resources::readFile(cachedFile());
  // A zip file ends with the record that leads to its contents, at least 22 bytes long, so without
  // the last 30 it cannot be opened. The stream closes at the end of this statement, before the
  // next load reads the file.
  std::ofstream(cachedFile(), std::ios::binary) << bytes.substr(0, bytes.size() - 30);
  EXPECT_TRUE(load("/sea")->bundle());
  EXPECT_EQ(asked, 2);
  ASSERT_EQ(log.lines.size(), 1u);
  EXPECT_THAT(log.lines[0].second, HasSubstr("/sea is dropped"));
}

TEST_F(BundleCacheTest, WhatWasUnusedLongestMakesRoom) {
  // Room for two bundles and not for a third. The second use of a makes b the one that was unused
  // longest, so b goes when c arrives.
  bundles::setRoom(answer.body.size() * 2 + 10);
  load("/a");
  load("/b");
  bundles::load(host.address() + "/a");
  load("/c");
  EXPECT_TRUE(bundles::isCached("a") && bundles::isCached("c"));
  EXPECT_FALSE(bundles::isCached("b"));
}

TEST_F(BundleCacheTest, TheGamesOwnAreOpenedWhereTheyLie) {
  folder.write("resources/a.txt", "");
  folder.write("streaming/Scenes/bay.assetbundle/fish.txt", "x");
  resources::open(folder.path());
  // Such an address leads to the streaming folder of the content, where a bundle may be a plain
  // folder. It is read in place and never copied to the cache.
  const std::string package = "jar:file://" + folder.path() + "!/assets/";
  EXPECT_TRUE(bundles::isCached(package + "Scenes/bay.assetbundle"));
  auto request = bundles::load(package + "Scenes/bay.assetbundle");
  EXPECT_TRUE(request->done() && request->bundle());
  EXPECT_FALSE(std::filesystem::exists(storage::persistentFolder() + "/bundles"));
  // The first does not exist. The second leads out of the streaming folder to the store opened by
  // the constructor and must be refused.
  for (const char* none : {"Scenes/reef.assetbundle", "../storage"}) {
    EXPECT_FALSE(bundles::isCached(package + none));
    EXPECT_NE(bundles::load(package + none)->error(), "") << none;
  }
}

}  // namespace
