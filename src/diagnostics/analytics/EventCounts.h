#pragma once

#include "diagnostics/analytics/Collectors.h"
#include "engine/types/Fields.h"
#include "foundation/fibers/Fiber.h"
#include "foundation/prefs/LocalStorage.h"

// How often each event was logged, by day and version. A collector compares it with the events that it got.
namespace QuellarAnalytics {

// A UTC day as "2026-12-31".
namespace StorageDate {
std::string Today();
std::string FromUnixTimeStamp(double seconds);
}  // namespace StorageDate

// What a count belongs to.
struct EventStorageKeys {
  std::string EventSchemaHash, EventName;
  std::int32_t VersionCode = 0;
  std::string VersionName, Date;

  std::string ToKey() const;
  static std::optional<EventStorageKeys> FromKey(std::string_view key);
};

struct EventCount {
  std::string eventName, eventSchemaHash;
  std::int32_t eventCount = 0;
  void fields(Fields& f) {
    f("eventName", eventName), f("eventSchemaHash", eventSchemaHash), f("eventCount", eventCount);
  }
};

// The counts of one day and version. Its id stays the same however often it is sent.
struct EventCountPackage {
  std::string userId, packageId, eventDate, versionName;
  std::int32_t versionCode = 0;
  std::string platform;
  std::vector<EventCount> eventCounts;
  void fields(Fields& f) {
    f("userId", userId), f("packageId", packageId), f("eventDate", eventDate), f("versionName", versionName);
    f("versionCode", versionCode), f("platform", platform), f("eventCounts", eventCounts);
  }
};

// Whose counts they are.
struct PackageMetaData {
  std::string UserId, Platform;
};

// Both stores forget at the start what is older than thirty days.
class EventCountStore final {
 public:
  explicit EventCountStore(const std::string& storageKey);
  void Add(const EventStorageKeys& keys);
  bool IsEmpty() const { return Events().empty(); }
  std::vector<EventCountPackage> TakePackages(const PackageMetaData& metaData);  // nothing is left

 private:
  struct StoredEvents {
    engine::Value Events = engine::Table();  // key text, count
    void fields(Fields& f) { f("Events", Events); }
  };
  engine::Table& Events() const { return *stored_.Events.asTable(); }

  std::shared_ptr<ILocalStorageObject<StoredEvents>> storage_;
  StoredEvents stored_;
};

class PackageStore final {
 public:
  explicit PackageStore(const std::string& storageKey);
  const std::vector<EventCountPackage>& GetPackages() const { return stored_.Packages; }
  bool IsEmpty() const { return stored_.Packages.empty(); }
  void Add(std::vector<EventCountPackage> packages);
  void Remove(const std::string& packageId);

 private:
  struct StoredPackages {
    std::vector<EventCountPackage> Packages;
    void fields(Fields& f) { f("Packages", Packages); }
  };
  std::shared_ptr<ILocalStorageObject<StoredPackages>> storage_;
  StoredPackages stored_;
};

// Sends packages one after another, until one can't be delivered.
class PackageUploader final {
 public:
  explicit PackageUploader(CollectorClient client) : client_(std::move(client)) {}
  ~PackageUploader() { Fiber::TerminateIfAble(fiber_); }
  engine::Event<const std::string&> PackageUploaded;  // (packageId)
  void UpLoadPackages(const std::vector<EventCountPackage>& packages);
  bool IsUploading() const { return !fiber_->IsTerminated(); }
  CollectorLoadBalancer& Collectors() { return client_.Collectors; }

 private:
  Step UpLoadPackagesInternal();

  CollectorClient client_;
  std::vector<EventCountPackage> packagesToUpload_;
  std::shared_ptr<Fiber> fiber_ = Fiber::Create(FiberBucket::Update);
};

// Counts the events of one environment. While packages wait for their delivery it only counts.
class EventCountLogger final {
 public:
  EventCountLogger(const std::string& environment, PackageMetaData metaData, CollectorClient client);
  void LogEvent(const std::string& schemaHash, const std::string& eventName, double unixTimestamp);
  void ResetCollector() { uploader_.Collectors().ResetActiveCollector(); }

 private:
  void PackageEventsAndStartUpload();

  const PackageMetaData metaData_;
  EventCountStore counts_;
  PackageStore packages_;
  PackageUploader uploader_;
};

}  // namespace QuellarAnalytics
