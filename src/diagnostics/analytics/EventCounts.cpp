/*
 * Counts logged events by schema, name, version and day, and delivers the counts to a collector in
 * packages. LogEvent adds to the count store; when nothing is being sent and no package waits, the
 * counts are moved into packages, saved, and given to the uploader's fiber. A package leaves its
 * store only when the uploader reports it as done, so an undelivered one is offered again at a
 * later LogEvent. Both stores write their state to local storage whenever they change.
 */
#include "diagnostics/analytics/EventCounts.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/storage/Codecs.h"
#include "foundation/device/SystemInfoHelper.h"
#include "foundation/runtime/DateHelper.h"
#include "foundation/text/Texts.h"

namespace QuellarAnalytics {
namespace {

constexpr std::int64_t maxAgeInDays = 30;
constexpr const char* storageDomain = "ECVS_";

// A day that can't be read counts as expired. The limit itself is still kept: on 2026-01-31 an
// entry of 2026-01-01 is 30 days old and stays, one of 2025-12-31 is 31 days old and goes.
bool IsExpired(std::string_view day) {
  auto read = [](std::string_view text) { return DateHelper::ParseExact(text, "yyyy-MM-dd"); };
  const std::optional<engine::DateTime> stored = read(day);
  return !stored ||
         (read(StorageDate::Today())->ticks - stored->ticks) / DateHelper::ticksPerDay > maxAgeInDays;
}

std::int32_t ToNumber(std::string_view text) {
  return StringExtensions::ParseInt32(text).value_or(0);
}

}  // namespace

std::string StorageDate::Today() {
  return DateHelper::ToSortableText(engine::environment().utc()).substr(0, 10);
}

// The clamp keeps the year within four digits, so that the first ten characters are the whole
// date. A negative time becomes 1970-01-01.
std::string StorageDate::FromUnixTimeStamp(double seconds) {
  constexpr double endOf9999 = 253402300799;
  const auto whole = std::int64_t(std::clamp(seconds, 0.0, endOf9999));
  return DateHelper::ToSortableText(DateTimeExtensions::ToDateTimeFromEpoch(whole)).substr(0, 10);
}

// FromKey splits at every bar, so the text parts must not contain one.
std::string EventStorageKeys::ToKey() const {
  return fmt::format("{}|{}|{}|{}|{}", EventSchemaHash, EventName, VersionCode, VersionName, Date);
}

std::optional<EventStorageKeys> EventStorageKeys::FromKey(std::string_view key) {
  std::string_view parts[5];
  for (std::string_view& part : parts) {
    part = key.substr(0, key.find('|'));
    // The last part has no bar after it; std::min keeps the step from going past the end. With
    // fewer than five parts the rest stay empty, and the missing date makes the key invalid.
    key.remove_prefix(std::min(key.size(), part.size() + 1));
  }
  if (parts[4].empty()) return {};
  return EventStorageKeys{std::string(parts[0]), std::string(parts[1]), ToNumber(parts[2]),
                          std::string(parts[3]), std::string(parts[4])};
}

EventCountStore::EventCountStore(const std::string& storageKey)
    : storage_(SignedStorageObject<StoredEvents>(storageDomain, storageKey)) {
  const engine::Value loaded = storage_->Load().Events;
  if (!loaded.isTable()) return;
  for (const auto& [key, count] : *loaded.asTable())
    if (const auto keys = EventStorageKeys::FromKey(key); keys && !IsExpired(keys->Date))
      Events().set(key, count);
  // Fewer entries than were loaded means that some were expired or unreadable, and only then is
  // the storage rewritten.
  if (Events().size() != loaded.asTable()->size()) storage_->Save(stored_);
}

void EventCountStore::Add(const EventStorageKeys& keys) {
  const std::string key = keys.ToKey();
  const engine::Value* before = Events().find(key);
  Events().set(key, std::int64_t(before ? before->number() : 0) + 1);
  storage_->Save(stored_);
}

std::vector<EventCountPackage> EventCountStore::TakePackages(const PackageMetaData& metaData) {
  std::vector<EventCountPackage> packages;
  for (const auto& [key, count] : Events()) {
    // Loaded keys have passed FromKey and newly counted ones carry a date, hence the dereference
    // without a check.
    const EventStorageKeys keys = *EventStorageKeys::FromKey(key);
    auto package = std::find_if(packages.begin(), packages.end(), [&](const EventCountPackage& p) {
      return p.eventDate == keys.Date && p.versionName == keys.VersionName &&
             p.versionCode == keys.VersionCode;
    });
    // One package for each day and version: two events of one day and a third of the next, all of
    // one version, make two packages with two counts and one.
    if (package == packages.end()) {
      packages.push_back({metaData.UserId,
                          engine::codecs::randomGuid(),
                          keys.Date,
                          keys.VersionName,
                          keys.VersionCode,
                          metaData.Platform,
                          {}});
      package = packages.end() - 1;
    }
    package->eventCounts.push_back({keys.EventName, keys.EventSchemaHash, std::int32_t(count.number())});
  }
  // The counts are now gone from memory and storage, so the caller has to keep the returned
  // packages.
  Events().clear();
  storage_->Delete();
  return packages;
}

// stored_ is loaded through storage_, which must therefore stay declared before it.
PackageStore::PackageStore(const std::string& storageKey)
    : storage_(SignedStorageObject<StoredPackages>(storageDomain, storageKey)), stored_(storage_->Load()) {
  if (std::erase_if(stored_.Packages, [](const EventCountPackage& p) { return IsExpired(p.eventDate); }))
    storage_->Save(stored_);
}

void PackageStore::Add(std::vector<EventCountPackage> packages) {
  std::move(packages.begin(), packages.end(), std::back_inserter(stored_.Packages));
  storage_->Save(stored_);
}

void PackageStore::Remove(const std::string& packageId) {
  std::erase_if(stored_.Packages, [&](const EventCountPackage& p) { return p.packageId == packageId; });
  storage_->Save(stored_);
}

void PackageUploader::UpLoadPackages(const std::vector<EventCountPackage>& packages) {
  // Only waiting packages are compared. The one being sent has already left the queue, which is
  // why LogEvent doesn't call this during an upload.
  for (const EventCountPackage& package : packages)
    if (std::none_of(
            packagesToUpload_.begin(), packagesToUpload_.end(),
            [&](const EventCountPackage& waiting) { return waiting.packageId == package.packageId; }))
      packagesToUpload_.push_back(package);
  // The running fiber looks at the queue again after each package and so picks up what was just
  // added.
  if (IsUploading()) return;
  fiber_->Start(UpLoadPackagesInternal());
}

Step PackageUploader::UpLoadPackagesInternal() {
  while (!packagesToUpload_.empty()) {
    const EventCountPackage package = std::move(packagesToUpload_.front());
    packagesToUpload_.erase(packagesToUpload_.begin());
    EnumeratorResult<CollectorClient::Answer> answer;
    co_yield client_.Post(jsonEncode(JsonSerializer::ObjectToHashtable(package)), answer);
    // No answer came, so the upload ends. The package is out of the queue but still in the
    // PackageStore, from where LogEvent hands it over again.
    if (!answer.value().error.empty()) co_return;
    if (answer.value().code <= ReturnCode::RetryLater) {
      client_.Collectors.FailoverToNextCollector();
      co_return;
    }
    PackageUploaded(package.packageId);  // a refused one too: it won't get any better
  }
}

EventCountLogger::EventCountLogger(const std::string& environment, PackageMetaData metaData,
                                   CollectorClient client)
    : metaData_(std::move(metaData)),
      counts_("CountsStore" + environment),
      packages_("PackagesStore" + environment),
      uploader_(std::move(client)) {
  // Runs inside the upload fiber. The package must be removed first, or the store would never look
  // empty here; counts gathered during the upload then go out in the same run. The handler holds
  // this, so the logger must stay at its address.
  uploader_.PackageUploaded.add([this](const std::string& packageId) {
    packages_.Remove(packageId);
    if (packages_.IsEmpty() && !counts_.IsEmpty()) PackageEventsAndStartUpload();
  });
}

void EventCountLogger::LogEvent(const std::string& schemaHash, const std::string& eventName,
                                double unixTimestamp) {
  // Without a collector nothing is counted at all, so the store doesn't grow for nobody.
  if (!uploader_.Collectors().HasCollectors()) return;
  counts_.Add({schemaHash, eventName, ToNumber(SystemInfoHelper::BundleVersion()),
               SystemInfoHelper::BundleShortVersion(), StorageDate::FromUnixTimeStamp(unixTimestamp)});
  if (uploader_.IsUploading()) return;
  // Waiting packages go first; new counts stay in the count store until those are delivered.
  if (packages_.IsEmpty())
    PackageEventsAndStartUpload();
  else
    uploader_.UpLoadPackages(packages_.GetPackages());
}

void EventCountLogger::PackageEventsAndStartUpload() {
  packages_.Add(counts_.TakePackages(metaData_));
  uploader_.UpLoadPackages(packages_.GetPackages());
}

}  // namespace QuellarAnalytics
