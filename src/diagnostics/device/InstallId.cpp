/*
 * Keeps two things about the installation in signed local storage: its id and the time of its
 * first start. InstallId works on a copy in memory, loaded when it is made, and writes each change
 * through. InstallTime settles its moment once and afterwards only counts from it.
 */
#include "diagnostics/device/InstallId.h"

#include <algorithm>

#include "engine/core/TimeSpan.h"
#include "foundation/composition/Producer.h"
#include "foundation/prefs/LocalStorage.h"
#include "foundation/runtime/DateHelper.h"
#include "foundation/runtime/Platform.h"

namespace {

// --- the id ------------------------------------------------------------------------------------------------

struct PersistedInstallId {
  std::optional<std::string> Value;
  void fields(Fields& f) { f("installId", Value); }
};

class InstallId final : public IInstallId {
 public:
  std::optional<std::string> Get() const override { return persisted_.Value; }
  void Set(const std::string& installId) override {
    // Memory and storage are both up to date before ValueSet is raised, so a handler that calls
    // Get sees the new id.
    persisted_.Value = installId;
    storage_->Save(persisted_);
    ValueSet();
  }
  // An empty id counts as not set, although Get would return it.
  bool IsSet() const override { return !persisted_.Value.value_or("").empty(); }
  void Delete() override {
    storage_->Delete();
    // Loading again brings the copy back to what storage gives for a missing entry. ValueSet isn't
    // raised here.
    persisted_ = storage_->Load();
  }

 private:
  std::shared_ptr<ILocalStorageObject<PersistedInstallId>> storage_ =
      SignedStorageObject<PersistedInstallId>("installId", "persistedInstallId");
  PersistedInstallId persisted_ = storage_->Load();
};

// --- the time ----------------------------------------------------------------------------------------------

// The earliest of what older versions noted and the first start of this one.
class InstallTime final : public IInstallTime {
 public:
  InstallTime() {
    // Searched for only while nothing is stored, so the moment stays the same on later starts.
    if (firstInstall_.Load().empty()) firstInstall_.Save(DateHelper::ToSortableText(earliest()));
  }
  std::int32_t GetSecondsSinceFirstInstall() const override {
    auto first = DateHelper::ParseExact(firstInstall_.Load(), DateHelper::sortableFormat);
    // A stored text that can't be parsed gives 0 seconds.
    return first ? static_cast<std::int32_t>((clock_.UtcNow() - *first).wholeSeconds()) : 0;
  }

 private:
  // Starts from now and can only move back; a note that doesn't parse is skipped. On day 300,
  // notes of day 120 and day 80 give day 80.
  engine::DateTime earliest() const {
    engine::DateTime found = clock_.UtcNow();
    for (const char* older : {"FeatureManagerFirstInstallTime", "AdProviderManagerFirstInstallTime"})
      if (auto time =
              DateHelper::ParseExact(PlayerPrefsSignedString("", older).Load(), DateHelper::sortableFormat))
        found = std::min(found, *time);
    return found;
  }

  QuellarDateTime clock_;
  mutable PlayerPrefsSignedString firstInstall_{"", "InstallTimeTrackingFirstInstallTime"};
};

}  // namespace

struct InstallIdSystem {
  std::unique_ptr<IInstallId> installId;
};
struct InstallIdSystemBuilder {
  static InstallIdSystem Build() { return {std::make_unique<InstallId>()}; }
};
BUILDER(InstallIdSystemBuilder)

struct InstallTimeTrackingSystem {
  std::unique_ptr<IInstallTime> installTime;
};
struct InstallTimeTrackingSystemBuilder {
  static InstallTimeTrackingSystem Build() { return {std::make_unique<InstallTime>()}; }
};
BUILDER(InstallTimeTrackingSystemBuilder)
