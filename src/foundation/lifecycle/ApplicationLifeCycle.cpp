/*
 * Records across restarts whether the boot was completed, and raises the events for a finished
 * boot and a return to the foreground. Build loads the saved session, shifts it by one run and
 * writes it to disk before handing out the events object. When the boot reports its end, the first
 * handler marks the current session as complete and saves again. A run that stops before that
 * point leaves its flag false for the next run to find.
 */
#include "foundation/lifecycle/ApplicationLifeCycle.h"

#include "engine/storage/Storage.h"
#include "foundation/composition/Producer.h"
#include "foundation/device/ActivityManager.h"
#include "foundation/prefs/LocalStorage.h"

namespace QuellarModules::Configuration::Recovery {

struct SessionDto {
  bool LastSessionCompletedBoot = false, CurrentSessionCompletedBoot = false;
  // These names are the keys in the saved document; under a new name the old value would no longer
  // be found.
  void fields(Fields& f) {
    f("LastSessionCompletedBoot", LastSessionCompletedBoot);
    f("CurrentSessionCompletedBoot", CurrentSessionCompletedBoot);
  }
};

// Remembers over restarts how far the boot came.
class BootSessionStoreStore {
 public:
  explicit BootSessionStoreStore(std::shared_ptr<ILocalStorageObject<SessionDto>> localStorageObject)
      : localStorageObject_(std::move(localStorageObject)), sessionDto_(localStorageObject_->Load()) {}
  // Call once per run, before the previous session is asked about. A saved {false, true} becomes
  // {true, false}: the last run got through, this one has not yet. If this run dies during boot,
  // the next makes {false, false} of it. A second call in the same run would lose the answer.
  void TransferSession() {
    sessionDto_ = {sessionDto_.CurrentSessionCompletedBoot, false};
    localStorageObject_->Save(sessionDto_);
  }
  void SetBootCompleted() {
    // Leaves the flag of the previous session alone, so the question about it has the same answer
    // before and after the boot.
    sessionDto_.CurrentSessionCompletedBoot = true;
    localStorageObject_->Save(sessionDto_);
  }
  bool DidCompleteBootstrappingPreviousSession() const { return sessionDto_.LastSessionCompletedBoot; }

 private:
  // Must stay declared before the session, whose initialiser loads through this pointer.
  std::shared_ptr<ILocalStorageObject<SessionDto>> localStorageObject_;
  SessionDto sessionDto_;
};

}  // namespace QuellarModules::Configuration::Recovery

namespace QuellarModules::Foundation {

using Configuration::Recovery::BootSessionStoreStore;

class ApplicationLifeCycleEvents final : public IApplicationLifeCycleEvents {
 public:
  explicit ApplicationLifeCycleEvents(std::shared_ptr<BootSessionStoreStore> store)
      : bootSessionStore_(std::move(store)), resumed_(ActivityManager::onResumeEvent().add([this] {
          // Resumes during the boot are dropped and not made up for later.
          if (hasBooted_) ApplicationWillEnterForeground();
        })) {}
  void BootWasCompleted() override {
    // The flag is set before the event goes out, so a second call does nothing, even one made by a
    // handler of BootCompleted.
    if (!std::exchange(hasBooted_, true)) BootCompleted();
  }
  bool DidCompleteBootstrappingPreviousSession() const override {
    return bootSessionStore_->DidCompleteBootstrappingPreviousSession();
  }

 private:
  std::shared_ptr<BootSessionStoreStore> bootSessionStore_;
  bool hasBooted_ = false;
  // Declared after the flag, so the flag is set up before the resume handler that reads it is
  // registered.
  engine::ScopedToken resumed_;
};

}  // namespace QuellarModules::Foundation

namespace QuellarModules::ApplicationLifeCycle {

struct ApplicationLifeCycleSystem {
  std::shared_ptr<Foundation::IApplicationLifeCycleEvents> foundationApplicationLifeCycleEvents;
  // The same object under its base type. It owns nothing and is valid as long as the shared
  // pointer above keeps the object alive.
  IApplicationLifeCycleEvents* applicationLifeCycleEvents;
};

struct ApplicationLifeCycleSystemBuilder {
  static ApplicationLifeCycleSystem Build() {
    using namespace Configuration::Recovery;
    auto store = std::make_shared<BootSessionStoreStore>(
        SignedStorageObject<SessionDto>("ApplicationLifeCycle", "BootSession"));
    auto events = std::make_shared<Foundation::ApplicationLifeCycleEvents>(store);
    // On disk at once: a crash while the rest is composed is just what the next run has to learn of.
    store->TransferSession();
    engine::storage::saveToDisk();
    // Added before the events object is returned, so other modules can subscribe only after it.
    // Saving to disk here means that a crash in a later handler still counts as a completed boot.
    events->BootCompleted.add([store] {  // the first to hear of it
      store->SetBootCompleted();
      engine::storage::saveToDisk();
    });
    return {events, events.get()};
  }
};
BUILDER(ApplicationLifeCycleSystemBuilder)

}  // namespace QuellarModules::ApplicationLifeCycle
