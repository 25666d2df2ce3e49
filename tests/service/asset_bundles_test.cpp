/*
 * Tests how asset bundles are named, looked up, reported, downloaded, remembered and released. The
 * HostedBundles tests run the downloader against a local port that answers with one zipped bundle
 * and counts its requests. They change what Offered has to offer, step the fibers until something
 * is reached, and compare the words gathered in Reports. Generated content is tested without a
 * network, on requests that merely count how many run at once.
 */
#include <fmt/format.h>
#include <gmock/gmock.h>

#include <atomic>
#include <chrono>
#include <thread>

#include "bundles/GeneratedContent.h"
#include "bundles/ManagedAssetBundles.h"
#include "engine/storage/Storage.h"
#include "foundation/fibers/FiberCtrl.h"
#include "service/Port.h"
#include "support/Folder.h"
#include "support/LogCatcher.h"
#include "support/Zip.h"

using namespace QuellarModules;
using namespace QuellarModules::AutomaticAssetBundles::RunTime;
using AssetBundles::AssetBundleInfo;
using testing::ElementsAre;

namespace {

// The labels after the name are a set in effect: their order changes neither the hash nor the file
// name.
TEST(AssetIdentifier, IsKnownByHashAndName) {
  // Written out as numbers because the hash must be the same in each run and on each platform,
  // which std::hash does not promise.
  EXPECT_EQ(AssetIdentifier("").GetHashCode(), 757602046);
  EXPECT_EQ(AssetIdentifier("abc").GetHashCode(), -320589142);
  EXPECT_EQ(AssetIdentifier("x", {"a", "b"}).GetHashCode(), AssetIdentifier("x", {"b", "a"}).GetHashCode());
  // Space and slash both become an underscore, and the labels follow in sorted order, so {"b",
  // "a"} ends in "-a-b".
  EXPECT_EQ(AssetIdentifier("Sea Scene/2", {"b", "a"}).GetFilenameId(), "Sea_Scene_2-a-b");
  // Letters outside ASCII stay as they are, and so does an underscore at the end.
  EXPECT_EQ(AssetIdentifier("Ærø 2_").GetFilenameId(), "Ærø_2_");
  EXPECT_TRUE(AssetIdentifier("x").IsValid());
  // An empty name makes the identifier invalid, and so does an empty label beside a good name.
  EXPECT_FALSE(AssetIdentifier("").IsValid() || AssetIdentifier("x", {""}).IsValid());
}

// Registered databases are asked in the order of their registration, and the packaged one comes
// last. "sea" is in all three and shows the order, while "reef" is only in the packaged one and
// shows the way back to it.
TEST(UrlDatabaseRegistry, AsksTheDatabaseAddedFirst) {
  AssetBundleUrlDatabase packaged, first, second;
  const AssetIdentifier sea("sea"), reef("reef");
  packaged.entries = {{sea, "packaged"}, {reef, "reef"}};
  first.entries = {{sea, "first"}};
  second.entries = {{sea, "second"}};
  packaged.Initialize();
  UrlDatabaseRegistry registry(packaged);
  EXPECT_EQ(registry.GetEntry(sea).Filename, "packaged");
  registry.RegisterDatabase(&first);
  registry.RegisterDatabase(&second);
  EXPECT_EQ(registry.GetEntry(sea).Filename, "first");
  EXPECT_EQ(registry.GetEntry(reef).Filename, "reef");
  // An identifier counts once however many databases have it: three entries for "sea" and one for
  // "reef" make 2.
  EXPECT_EQ(registry.Entries().size(), 2u);
  registry.UnregisterDatabase(&first);
  EXPECT_EQ(registry.GetEntry(sea).Filename, "second");
  EXPECT_THROW(registry.GetEntry(AssetIdentifier("none")), engine::Error);
  // The same identifier twice within one database is an error, unlike the same one in two
  // databases, where the order decides.
  first.entries.push_back(first.entries[0]);
  EXPECT_THROW(first.Initialize(), engine::Error);
}

// Keeps what it is told as words.
struct Reports final : AssetBundles::IAnalyticsReporter {
  using Text = const std::string&;
  void ReportAssetBundleDownloadCompleted(Text, Text, std::uint64_t) override { told += "completed "; }
  void ReportAssetBundleDownloadStarted(Text, Text) override { told += "started "; }
  void ReportAssetBundleDownloadFailed(Text, Text, Text) override { told += "failed "; }
  void ReportAssetBundleLoadFromCacheFailed(Text, Text, Text) override { told += "cache "; }
  void ReportNullAssetBundle(Text, Text) override { told += "null "; }
  // Empties the record as it is read, so each check sees only what was reported since the last
  // take().
  std::string take() { return std::exchange(told, ""); }
  std::string told;
};

// Sends all four kinds of report through the filter for each address. For the device's own files
// the three download reports are dropped, but a failure to load from the cache is always passed
// on.
TEST(BundleReports, LeaveOutTheDevicesOwnFiles) {
  const std::pair<const char*, bool> cases[] = {{"https://example.com/a", true},
                                                {"HTTP://localhost/a", true},
                                                {"jar:file:///game!/assets/a", false},
                                                {"file:///a", false},
                                                {"sea://localhost:80/a", false},
                                                {"sea://me@[::1]/a", false},
                                                {"sea://example.com/a", true},
                                                {"no address", true},
                                                {"", true}};
  for (const auto& [url, isTold] : cases) {
    Reports reports;
    AssetBundles::AnalyticsReporterLocalFileInterceptor filter(reports);
    filter.ReportAssetBundleDownloadStarted(url, "");
    filter.ReportAssetBundleDownloadCompleted(url, "", 1);
    filter.ReportAssetBundleDownloadFailed(url, "", "");
    filter.ReportAssetBundleLoadFromCacheFailed(url, "", "");
    EXPECT_EQ(reports.told, isTold ? "started completed failed cache " : "cache ") << url;
  }
}

struct Offered final : AssetBundles::IAvailableAssetBundleHandler {
  const AssetBundles::AssetBundleInfos& AvailableAssetBundles() const override { return infos; }
  void offer(AssetBundles::AssetBundleInfos newer) {
    infos = std::move(newer);
    // Raised after the list has been replaced, so a listener that asks AvailableAssetBundles()
    // meanwhile gets the new one.
    AvailableAssetBundlesUpdated(infos);
  }
  AssetBundles::AssetBundleInfos infos;
};

// A host that has every bundle but "/lost".
class HostedBundles : public testing::Test {
 protected:
  // Zips a small bundle whose manifest maps the asset "Fish" to fish.txt. The port is already up
  // by then, but its handler reads the bytes when a request comes, and that is not before the test
  // body.
  HostedBundles() {
    engine::storage::open(folder.path() + "/storage");
    folder.write("x/bundle.json", R"({"name":"x","assets":[{"name":"Fish","path":"fish.txt"}]})");
    folder.write("x/fish.txt", "x");
    bytes = zipOf(folder.path() + "/x");
  }
  // The body of a destructor runs before the members go, so no pooled fiber is left that could
  // still use the downloader or the offer.
  ~HostedBundles() override { FiberCtrl::TerminateAll(); }
  // Drives a single step to its end in a fiber of its own, for calls that need nothing from the
  // pool.
  void run(Step step) {
    Fiber fiber;
    fiber.Start(std::move(step));
    fiber.StepUntilTerminated();
  }
  // Steps the pool up to 5000 times with a pause of at least a millisecond, so it gives up after
  // five seconds or a little more. The condition is evaluated once more at the end and therefore
  // must not change anything.
  void waitUntil(const std::function<bool()>& condition) {
    for (int i = 0; i < 5000 && !condition(); ++i) {
      FiberCtrl::ForceUpdate();
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    EXPECT_TRUE(condition());
  }
  // The name is both the end of the address and the Filename, by which the tests tell one version
  // from the next.
  AssetBundleInfo info(const std::string& name) { return {host.address() + "/" + name, name, "", ""}; }

  Folder folder;
  LogCatcher log;
  std::string bytes;
  // Counts the requests that reach the host, failed ones too. Atomic, because the handler may run
  // in another thread than the test that reads it.
  std::atomic<int> asked = 0;
  service::Port host{[this](const service::Incoming& incoming) {
    ++asked;
    return incoming.path == "/lost" ? service::Outgoing{.status = 404} : service::Outgoing{.body = bytes};
  }};
  Reports reports;
  AssetBundles::AssetBundleDownloader downloader{reports};
  Offered offered;
};

// Follows one bundle from "not cached" to cached and one that the host does not have, and checks
// after each call which reports it made.
TEST_F(HostedBundles, AreReportedWhenTheyComeOverTheNetwork) {
  const std::string url = host.address() + "/sea", lost = host.address() + "/lost";
  // Loading never asks the host: it looks in the cache, reports the miss and returns an error, and
  // the count of requests stays 0.
  EXPECT_EQ(downloader.LoadAssetBundle(url, "").error,
            "AssetBundle '" + url + "' failed to load, because it was not cached.");
  EXPECT_EQ(reports.take(), "cache ");
  EXPECT_EQ(asked, 0);
  EnumeratorResult<AssetBundles::DownloadResult> result;
  float progress = 0;
  run(downloader.DownloadAssetBundle(url, result, [&](float now) { progress = now; }));
  EXPECT_TRUE(result.value().Success() && progress == 1);
  EXPECT_EQ(reports.take(), "started completed ");
  // The second download finds the bundle in the cache. It succeeds without a report, and so do the
  // two loads after it, hence the empty text below.
  run(downloader.DownloadAssetBundle(url, result, nullptr));
  EXPECT_TRUE(result.value().Success() && downloader.LoadAssetBundle(url, "").Success());
  EXPECT_TRUE(downloader.LoadAssetBundleFromCache(url, ""));
  EXPECT_EQ(reports.take(), "");
  run(downloader.DownloadAssetBundle(lost, result, nullptr));
  EXPECT_TRUE(
      result.value().error.starts_with("Failed to download asset bundle. Url: " + lost + ". Error: "));
  EXPECT_EQ(reports.take(), "started failed ");
  // For a bundle that isn't there this call throws, where LoadAssetBundle returns an error. Both
  // report the miss.
  EXPECT_THROW(downloader.LoadAssetBundleFromCache(lost, ""), engine::Error);
  EXPECT_EQ(reports.take(), "cache ");
  EnumeratorResult<bool> success;
  run(downloader.DownloadAssetBundleIntoCache(url, "", success));
  EXPECT_TRUE(success);
  EXPECT_EQ(reports.take(), "started completed ") << "also of one that was there";
}

// A bundle that was downloaded stays in use while a newer one is fetched, also when that fails,
// and goes once its id is no longer offered.
TEST_F(HostedBundles, TheVersionBeforeServesUntilTheNextIsHere) {
  using namespace ExternalAssets;
  auto storage = std::make_shared<LocalStorageJSONObject<RememberedAssetBundlesState>>(
      std::make_shared<PlayerPrefsUnsignedString>("test", "remembered"));
  // The word class makes the name mean the type, even where a function or variable of the same
  // name hides it.
  class RememberedAssetBundles remembered(storage);
  // Stored before NormalAssetBundles is made, which then drops it because the offer is still
  // empty.
  remembered.StoreAssetBundleInfo("old", info("old"));
  FiberCtrlWrapper pool;
  NormalAssetBundles bundles(offered, downloader, remembered, pool);
  EXPECT_THAT(remembered.GetRememberedAssetBundleIds(), ElementsAre()) << "nothing is offered";
  std::string ready;
  bundles.RegisterForAutomaticDownload("Main", [&](const std::string& id) { ready += id; });
  offered.offer({{"Main", info("one")}});
  // The same offer again must not start a second download, and the count of 1 below shows that it
  // didn't.
  offered.offer({{"Main", info("one")}});
  waitUntil([&] { return ready == "Main"; });
  EXPECT_EQ(asked, 1);
  offered.offer({{"Main", info("lost")}});
  // The count rises when the request reaches the host, but the failure is reported later. Waiting
  // for the count alone would look too early.
  waitUntil([&] { return asked == 2 && reports.told.ends_with("failed "); });
  EXPECT_EQ(bundles.GetCachedAssetBundleInfo("Main")->Filename, "one");
  EXPECT_TRUE(bundles.GetAssetBundle("Main")->Bundle().contains("Fish"));
  offered.offer({});
  // No fiber is stepped between the empty offer and this check, so the callback runs within the
  // offer itself. It tells of the loss just as it told of the arrival.
  EXPECT_EQ(ready, "MainMain") << "it is no longer offered";
  EXPECT_FALSE(bundles.GetAssetBundle("Main"));
}

// A record whose JSON breaks off is read as an empty one, with a single line in the log for each.
TEST_F(HostedBundles, RecordsThatWereCutShortCountAsNone) {
  PlayerPrefsUnsignedString plain("test", "plain");
  PlayerPrefsSignedString sealed("test", "signed");
  plain.Save(R"({"bundles":{"Main":{"URL":"htt)");
  // Saved through the signed type, so it is the text that can't be read and not the signature that
  // is wrong.
  sealed.Save(R"({"AvailableAssetBundlesVersion":7,"Ava)");
  class ExternalAssets::RememberedAssetBundles remembered(
      std::make_shared<LocalStorageJSONObject<ExternalAssets::RememberedAssetBundlesState>>(
          std::make_shared<PlayerPrefsUnsignedString>(plain)));
  EXPECT_TRUE(remembered.GetRememberedAssetBundleIds().empty());
  EXPECT_EQ(log.lines.size(), 1u);
  AssetBundles::PersistableStateCache list(
      SignedStorageObject<AssetBundles::Persistance::PersistableState>("test", "signed"));
  // The 7 is complete in the text before the cut, yet nothing of a broken record is used.
  EXPECT_EQ(list.Get().AvailableAssetBundlesVersion, 0);
  EXPECT_EQ(log.lines.size(), 2u);
}

// Two handlers for one id share one bundle. It is downloaded once, and released when both have
// consumed it.
TEST_F(HostedBundles, ManagedOnesAreSharedAndGoWhenAllAreDone) {
  using namespace ManagedAssetBundles;
  using State = ManagedAssetbundle::State;
  struct Handler final : IManagedAssetBundleHandler {
    void OnStateChanged(ManagedAssetbundle&, State state) override { states.push_back(state); }
    std::vector<State> states;
  } first, second;
  bool paused = true;
  // The function in the first argument is asked while the manager runs, so changing the variable
  // later is enough to let the download start.
  ManagedAssetBundleManager manager({[&] { return paused; }}, downloader, offered);
  auto a = manager.RegisterManagedAssetBundleHandler("Texts", first);
  // One step with nothing on offer is enough for the first state, UNAVAILABLE, which also opens
  // the list compared below.
  FiberCtrl::ForceUpdate();
  EXPECT_EQ(a->CurrentState(), State::UNAVAILABLE);
  auto b = manager.RegisterManagedAssetBundleHandler("Texts", second);
  offered.offer({{"Texts", info("texts")}});
  for (int i = 0; i < 5; ++i) FiberCtrl::ForceUpdate();
  EXPECT_EQ(asked, 0) << "it is held back";
  paused = false;
  waitUntil([&] { return a->CurrentState() == State::AWAITING_CONSUMPTION; });
  EXPECT_EQ(asked, 1);
  EXPECT_TRUE(a->AssetBundle() && a->AssetBundle() == b->AssetBundle());
  // One of two has consumed, so the bundle has to stay for the other. After the second call both
  // handles are empty.
  a->ConsumeChanges(true);
  EXPECT_TRUE(b->AssetBundle());
  b->ConsumeChanges(true);
  EXPECT_FALSE(a->AssetBundle() || b->AssetBundle());
  // UNLOADED comes twice: once when the offered bundle is not loaded yet, and again after it has
  // been released.
  EXPECT_THAT(first.states,
              ElementsAre(State::UNAVAILABLE, State::AVAILABLE, State::UNLOADED, State::LOADING,
                          State::AWAITING_CONSUMPTION, State::CONSUMED, State::UNLOAD, State::UNLOADED));
  // Brings a bundle back that was consumed and released, without a new offer.
  manager.FoceReloadAllManagedAssetBundles();
  waitUntil([&] { return a->CurrentState() == State::AWAITING_CONSUMPTION; });
}

// --- generated content ----------------------------------------------------------------------------------

// Every bundle takes two steps; the content bundle is there at once.
struct SlowRequests final : IDownloadRequestFactory, IExistenceQuerier {
  struct Request final : IDownloadRequest {
    Request(SlowRequests& all, std::string id) : all(all), id(std::move(id)) {}
    Step Download(EnumeratorResult<DownloadResult> result, std::function<void(float)>) override {
      if (id == "generated") {
        // The content bundle is opened from the test's folder, where the manifest lies, and isn't
        // counted among the downloads.
        result.set({engine::Bundle::openFile(all.content), ""});
        co_return;
      }
      // The request counts itself before the comparison, so the peak includes it.
      all.most = std::max(all.most, ++all.running);
      // Without this pause each request would end before the next began, and the peak would never
      // rise above 1.
      co_yield nullptr;
      --all.running;
      ++all.done;
      // Every counted download ends in an error, so the test can tell apart "has been tried" and
      // "is there".
      result.set({nullptr, id + " is lost"});
    }
    SlowRequests& all;
    std::string id;
  };
  std::unique_ptr<IDownloadRequest> CreateRequest(const AssetIdentifier& id) override {
    return std::make_unique<Request>(*this, id.Id());
  }
  bool DoesAssetBundleExist(const AssetIdentifier&) const override { return true; }
  bool IsAssetBundleCached(const AssetIdentifier& id) const override { return id.Id() == "cached"; }
  std::string content;
  int running = 0, most = 0, done = 0;
};

// Of all the entries in the manifest, 25 fit the context "sea" and the normal tier and are fetched
// at most ten at a time, as 10, 10 and 5.
TEST(GeneratedContent, IsDownloadedAheadInBatchesOfTen) {
  using namespace Autogeneration;
  const Folder folder;
  const LogCatcher log;
  std::string infos;
  auto add = [&](const std::string& id, const char* rest) {
    // Doubled braces come out as single ones, and a comma goes before each entry but the first,
    // which keeps the list valid JSON.
    infos += fmt::format(R"({}{{"assetIdentifier":{{"Id":"{}"}}{}}})", infos.empty() ? "" : ",", id, rest);
  };
  for (int i = 0; i < 25; ++i) add(std::to_string(i), R"(,"usageContexts":["town","sea"])");
  // From here on each entry has one reason to be left out: an id that is there already, no
  // context, cached, local, or meant for the low tier only.
  add("0", R"(,"usageContexts":["sea"])");
  add("unused", "");
  add("cached", R"(,"usageContexts":["sea"])");
  add("local", R"(,"usageContexts":["sea"],"isLocal":true)");
  add("low", R"(,"usageContexts":["sea"],"forTiers":["Low"])");
  folder.write("Map.asset.json",
               R"({"type":"AutogeneratedContentManifest","typeId":"Map","bundleInfos":[)" + infos + "]}");
  SlowRequests requests;
  requests.content = folder.path();
  const AutogeneratedContentBundleInfo info{AssetIdentifier("generated")};
  AssetBundleAutogeneratedAssetLoader loader(info, requests, requests);
  DownloadAllAssetsContext context({"sea"}, Tier::TierType::Normal);
  // Before the first download the loader can't answer this and throws. After it, the same call
  // returns a plain false.
  EXPECT_THROW(loader.HasAllAssetsBeenDownloaded(context), engine::Error);

  struct Control final : IAutogeneratedAssetLoaderControl {
    bool IsPaused() const override { return paused; }
    bool ShouldCancel() const override { return cancelled; }
    bool paused = true, cancelled = false;
  } control;
  AutoGeneratedAssetsDownloadProgress last;
  context.Control = &control;
  context.OnProgress = [&](const auto& progress) { last = progress; };
  EnumeratorResult<DownloadAllAssetsResult> result;
  Fiber fiber;
  fiber.Start(loader.DownloadAllAssets(context, result));
  // While paused, the steps pass without a single request being started.
  for (int i = 0; i < 5; ++i) fiber.Step();
  EXPECT_EQ(requests.running + requests.done, 0) << "it is held back";
  control.paused = false;
  fiber.StepUntilTerminated();
  EXPECT_EQ(requests.most, 10);
  EXPECT_EQ(requests.done, 25);
  // Failures don't stop the rest: all 25 are tried, each leaves its error, and the progress still
  // reaches 1, which means the whole.
  EXPECT_EQ(result.value().Errors.size(), 25u);
  EXPECT_EQ(last.NumDownloads, 25);
  EXPECT_EQ(last.TotalProgressPercent(), 1);
  EXPECT_FALSE(loader.HasAllAssetsBeenDownloaded(context));
  // No bundle is meant for "reef", so there is nothing to fetch and the answer is true, although
  // every download failed.
  EXPECT_TRUE(loader.HasAllAssetsBeenDownloaded(DownloadAllAssetsContext({"reef"})));
  // A cancelled run starts no request and still sets its result. The list of errors is then empty
  // instead of keeping the 25 from before.
  control.cancelled = true;
  fiber.Start(loader.DownloadAllAssets(context, result));
  fiber.StepUntilTerminated();
  EXPECT_EQ(requests.done, 25);
  EXPECT_TRUE(result.value().Errors.empty());
}

}  // namespace
