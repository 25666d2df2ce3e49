/*
 * Turns the first unhandled script failure into an orderly end of the game, in two stages.
 * PreBootBuild makes the PreBoot object, which starts the crash client, registers two attachments
 * and listens to the log. Build comes later and hangs the user id, the uploader and the crash
 * reporter on that same object. When a failure is logged, PreBoot marks the session as crashed,
 * has the attachments processed and starts a fiber that shows an alert and quits. The console
 * commands at the end provoke crashes for testing.
 */
#include "diagnostics/crash/EmbraceSystem.h"

#include "diagnostics/crash/PlatformAlertView.h"
#include "engine/core/App.h"
#include "engine/core/Errors.h"
#include "engine/storage/Storage.h"
#include "engine/types/Types.h"
#include "foundation/composition/Producer.h"
#include "foundation/console/Console.h"
#include "foundation/device/AndroidPluginManager.h"
#include "foundation/logging/Logger.h"
#include "foundation/prefs/LocalStorage.h"

namespace QuellarModules::Embrace {
namespace {

constexpr QuellarLogging::LogCategory embraceCategory{"Embrace"}, reportingCategory{"CrashReporting"};
using QuellarLogging::Log;

// Remembers over one restart that the game has failed.
class CrashRepository final {
 public:
  CrashRepository() : stored_(storage_->Load()) {
    // The flag of the session that ended moves to "last" and the current one starts clear. After a
    // failure {true, false} is stored, so this start makes it {false, true}, and a start after a
    // session without failure makes it {false, false}.
    stored_ = {false, stored_.DidCrashInCurrentSession};
    // Saved at once, so that one failure is reported by one following start and not by each later
    // one.
    storage_->Save(stored_);
  }
  bool DidCrashInLastSession() const { return stored_.DidCrashInLastSession; }
  void SetDidCrashCurrentSession() {
    stored_.DidCrashInCurrentSession = true;
    storage_->Save(stored_);
    engine::storage::saveToDisk();  // who knows how much longer it runs
  }

 private:
  struct StorageContainer {
    bool DidCrashInCurrentSession = false, DidCrashInLastSession = false;
    void fields(Fields& f) {
      f("DidCrashInCurrentSession", DidCrashInCurrentSession);
      f("DidCrashInLastSession", DidCrashInLastSession);
    }
  };
  // Must stay declared above stored_, because members are initialised in this order and stored_ is
  // loaded through it.
  const std::shared_ptr<ILocalStorageObject<StorageContainer>> storage_ =
      SignedStorageObject<StorageContainer>("Embrace", "CrashRepository");
  StorageContainer stored_;
};

class EmbraceCrashReporter final : public ICrashReporter {
 public:
  EmbraceCrashReporter(std::shared_ptr<IEmbrace> embrace, std::shared_ptr<CrashRepository> repository)
      : embrace_(std::move(embrace)), repository_(std::move(repository)) {}
  bool DidCrashInLastSession() const override {
    // Either source is enough: the client knows of fatal signals, the repository of exceptions and
    // assertions that reached the log.
    return embrace_->DidCrashInLastSession() || repository_->DidCrashInLastSession();
  }

 private:
  const std::shared_ptr<IEmbrace> embrace_;
  const std::shared_ptr<CrashRepository> repository_;
};

// Build hands this out when there was no PreBoot to watch the session.
class NoCrash final : public ICrashReporter {
 public:
  bool DidCrashInLastSession() const override { return false; }
};

// --- attachments ------------------------------------------------------------------------------------------

// The game's own plug-in for crashes.
struct NativeBridgeAndroid {
  std::string GetPreferencesAsJson() const { return Call("getPreferencesAsJson").text(); }
  // Looks the plug-in up on every call and throws when there is none, so
  // PlayerPrefsAttachment::GetData can throw too and its caller has to expect that.
  engine::Value Call(const char* method) const {
    const auto plugin = AndroidPluginManager::GetPlugin("com.tillowby.dunmere.CrashReportingPlugin");
    if (!plugin) throw engine::NullReferenceError("This device has no plug-in for crashes");
    return plugin->call(method);
  }
};

class PlayerPrefsAttachment final : public ICrashAttachmentDataProvider {
 public:
  std::string GetName() const override { return "PlayerPrefs"; }
  std::string GetData() const override { return NativeBridgeAndroid().GetPreferencesAsJson(); }
};

class IsShuttingDownAttachment final : public ICrashAttachmentDataProvider {
 public:
  std::string GetName() const override { return "IsShuttingDown"; }
  std::string GetData() const override { return isQuitting_ ? "True" : "False"; }

 private:
  bool isQuitting_ = false;
  // The handler writes through `this`, so the object must stay where it was made. The token stands
  // after the flag and is therefore destroyed before it.
  engine::ScopedToken quitting_ = engine::App::current().quittingNow.add([this] { isQuitting_ = true; });
};

// --- the end ----------------------------------------------------------------------------------------------

struct DisplayText {
  std::string Title, Description, Confirm;
};

// If one of the three texts can't be had, all three are replaced by the English ones, so the alert
// never mixes languages and the way to quit stays open.
DisplayText GetDisplayTexts(const PlatformAlertViewText& text) {
  try {
    return {text.title(), text.description(), text.confirm()};
  } catch (const std::exception&) {
    return {"Unexpected Error",
            "Unfortunately an unexpected error occurred. The developers have been notified of the error. The "
            "game will now quit.",
            "OK"};
  }
}

// Takes the text by value, because the coroutine goes on after its caller has returned and needs a
// copy of its own. The game quits only when the alert's steps have ended, with exit code 1.
Step NotifyUserAndQuit(PlatformAlertViewText text) {
  const DisplayText texts = GetDisplayTexts(text);
  co_yield PlatformAlertView::Show(texts.Title, texts.Description, texts.Confirm);
  engine::App::current().quit(1);
}

// All that stands before the container does.
struct PreBoot {
  PreBoot(const PlatformAlertViewText& text, const std::string& gameId)
      : embrace(FindEmbrace()), text(text), attachments(gameId, embrace) {
    // The log handler is added last in this constructor, when all that OnScriptException uses is
    // in place.
    embrace->StartSdk();
    attachments.registry->Register(std::make_shared<IsShuttingDownAttachment>());
    attachments.registry->Register(std::make_shared<PlayerPrefsAttachment>());
    logged_ = engine::environment().logged.add(
        [this](engine::LogType type, const std::string&, const std::string&) {
          if (type == engine::LogType::Exception || type == engine::LogType::Assertion) OnScriptException();
        });
  }
  ~PreBoot() { Fiber::TerminateIfAble(quitFiber); }

  // Takes the first class found that derives from IEmbrace. With none, the base class itself
  // serves, whose methods do nothing, so callers need no null check.
  static std::shared_ptr<IEmbrace> FindEmbrace() {
    const auto found = engine::types::derivedFrom<IEmbrace>();
    if (found.empty()) return std::make_shared<IEmbrace>();
    return engine::types::create<IEmbrace>(*found.front());
  }

  // At most once: what fails after the first failure tells nothing new.
  void OnScriptException() {
    // Goes first, so that an exception logged by the steps below can't start the procedure a
    // second time.
    logged_.remove();
    Log::Info(reportingCategory, [] { return "ScriptExceptionObserver/OnScriptException"; });
    // The flag reaches the disk before the attachments are handled, so the next start knows of the
    // crash even if that work doesn't finish.
    repository->SetDidCrashCurrentSession();
    Log::Debug(embraceCategory, [] { return "Unhandled exception detected. Starting crash procedure."; });
    attachments.ProcessAndUploadAttachments();
    // The alert waits for the player over many frames, so it runs in a fiber and this handler
    // returns at once.
    quitFiber->Start(NotifyUserAndQuit(text));
  }

  // Shared, because the crash reporter and the BootCompleted handler keep it too and may outlive
  // PreBoot. It is declared above `attachments`, whose constructor receives it.
  const std::shared_ptr<IEmbrace> embrace;
  const std::shared_ptr<CrashRepository> repository = std::make_shared<CrashRepository>();
  const PlatformAlertViewText text;
  CrashAttachmentsService attachments;
  std::shared_ptr<Fiber> quitFiber = Fiber::Create(FiberBucket::Update);
  engine::ScopedToken logged_;
};

// Empty until PreBootBuild and again after the Reset hook; Build checks for that.
std::unique_ptr<PreBoot> preBoot;

void forget() {
  preBoot.reset();
}
LOAD_HOOK(Reset, 90, forget)

// --- commands ---------------------------------------------------------------------------------------------

void ForceCrashNullPointer() {
  NativeBridgeAndroid().Call("forceCrashNullPointer");
}
void ForceCrashThrowException() {
  NativeBridgeAndroid().Call("forceCrashThrowException");
}
void ForceCrashRaiseException() {
  NativeBridgeAndroid().Call("forceCrashRaiseException");
}
void ForceCrashNative() {
  NativeBridgeAndroid().Call("forceCrashNative");
}
void ForceCrashScriptNullReference() {  // outside of the console, which would handle it
  engine::App::current().post([] { throw engine::NullReferenceError("A developer has asked for a crash"); });
}
std::string GetPreferencesAsJson() {
  const std::string preferences = NativeBridgeAndroid().GetPreferencesAsJson();
  Log::Info(reportingCategory, [&] { return preferences; });
  return preferences;  // for whoever typed the command
}
CONSOLE_COMMAND("CrashReporting.[Native_Crash]ForceCrashNullPointer",
                "Forces a crash by causing a null pointer", ForceCrashNullPointer)
CONSOLE_COMMAND("CrashReporting.[Native_Crash]ForceCrashThrowException",
                "Forces a crash by throwing an exception", ForceCrashThrowException)
CONSOLE_COMMAND("CrashReporting.[Native_Crash]ForceCrashRaiseException",
                "Forces a crash by raising an exception", ForceCrashRaiseException)
CONSOLE_COMMAND("CrashReporting.[Native_Crash]ForceCrashNative", "Forces a crash by calling a native method",
                ForceCrashNative)
CONSOLE_COMMAND("CrashReporting.[Engine_Script_Crash]ForceCrashScriptNullReference",
                "Forces an engine script crash", ForceCrashScriptNullReference)
CONSOLE_COMMAND("CrashReporting.GetPreferencesAsJson", "Gets preferences as json", GetPreferencesAsJson)

}  // namespace

void EmbraceSystemBuilder::PreBootBuild(const PlatformAlertViewText& text, const std::string& gameId) {
  // Assignment alone would build the new object while the old one still listened to the log.
  // Resetting first keeps it to one listener.
  preBoot.reset();
  preBoot = std::make_unique<PreBoot>(text, gameId);
}
TYPE(EmbraceSystemBuilder, ::PreBootBuild{&EmbraceSystemBuilder::PreBootBuild})

EmbraceSystemBuilder::System EmbraceSystemBuilder::Build(ISystemInfo* systemInfo,
                                                         Foundation::IApplicationLifeCycleEvents* lifeCycle,
                                                         EmbraceInitializationData* setup,
                                                         IInstallId* installId) {
  // Without PreBoot the caller still gets a usable system: a reporter that says no, a registry of
  // its own that no crash procedure reads, and an empty uploader and token.
  if (!preBoot)
    return {std::make_shared<NoCrash>(), std::make_shared<CrashAttachmentDataProviderRegistry>(), {}, {}};
  preBoot->embrace->SetUserIdentifier(systemInfo->GetDeviceId());
  CrashAttachmentsService& attachments = preBoot->attachments;
  // Reads from the same storage that the service writes to. The setup is copied, but systemInfo
  // and installId are kept by reference and must outlive the uploader.
  const auto uploading =
      std::make_shared<CrashAttachmentsUploading>(attachments.storage, *setup, *systemInfo, *installId);
  // The service holds the uploader weakly. The returned System owns it, so once that is gone the
  // service no longer reaches it.
  attachments.SetCrashAttachmentsUploader(uploading, setup->LiveOperationsUrl);
  uploading->UploadAttachments();
  return {std::make_shared<EmbraceCrashReporter>(preBoot->embrace, preBoot->repository), attachments.registry,
          uploading,
          lifeCycle->BootCompleted.add([embrace = preBoot->embrace] { embrace->SetBootCompleted(); })};
}
BUILDER(EmbraceSystemBuilder)

}  // namespace QuellarModules::Embrace
