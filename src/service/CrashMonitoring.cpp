/*
 * Records how a run ends, so that the next can tell whether it crashed, and offers ways to crash
 * on purpose. StartSdk reads the old state, writes "running" and installs the signal handlers
 * once; a fatal signal then writes "crash", an orderly end "clean". The open file descriptor is
 * shared by all of them.
 */
#include <fcntl.h>
#include <unistd.h>

#include <csignal>
#include <cstring>

#include "diagnostics/crash/CrashMonitoring.h"
#include "engine/core/App.h"
#include "engine/core/Errors.h"
#include "engine/device/Plugins.h"
#include "engine/resources/Resources.h"
#include "engine/storage/Storage.h"
#include "engine/types/JsonText.h"
#include "engine/types/Types.h"
#include "foundation/prefs/QuellarPlayerPrefs.h"
#include "service/OutsideServices.h"

namespace service {
namespace {

// A file tells the next run how this one has ended. One that was killed leaves "running": that is no crash.
int stateFile = -1;

// Overwrites from the start and doesn't shorten the file: "crash\n" over "running\n" leaves
// "crash\ng\n". That is why the reader compares just the beginning. pwrite may be called in a
// signal handler.
void note(const char* state) {
  if (stateFile >= 0 && pwrite(stateFile, state, std::strlen(state), 0) < 0) return;
}

constexpr int fatalSignals[] = {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT};
struct sigaction handlersBefore[NSIG];

// The stack may be at its end and the heap broken: it writes, and leaves the rest to whoever came before.
void onFatalSignal(int signal, siginfo_t* information, void* context) {
  note("crash\n");
  const struct sigaction& before = handlersBefore[signal];
  if (before.sa_flags & SA_SIGINFO) return before.sa_sigaction(signal, information, context);
  if (before.sa_handler != SIG_DFL && before.sa_handler != SIG_IGN) return before.sa_handler(signal);
  // Nobody was there before: the old action is put back and the signal raised again. It is blocked
  // while its handler runs, so it arrives on return and meets the old action.
  sigaction(signal, &before, nullptr);
  raise(signal);
}

void catchFatalSignals() {
  // Static, as the kernel goes on using it after this function. A handler on the normal stack
  // could not run once that is full.
  static char stack[1 << 16];
  stack_t present{};
  // An alternate stack that is already set stays in use.
  if (sigaltstack(nullptr, &present) == 0 && present.ss_flags & SS_DISABLE) {
    const stack_t own{stack, 0, sizeof stack};
    sigaltstack(&own, nullptr);
  }
  struct sigaction action{};
  action.sa_sigaction = onFatalSignal;
  action.sa_flags = SA_SIGINFO | SA_ONSTACK;
  for (int signal : fatalSignals) sigaction(signal, &action, &handlersBefore[signal]);
}

void endInOrder() {
  note("clean\n");
}
FRAME_PART(Quit, 100, endInOrder)
LOAD_HOOK(Reset, 200, endInOrder)

class LocalCrashMonitoring final : public IEmbrace {
 public:
  void StartSdk() override {
    // The old state has to be read before the open below, which empties the file.
    const std::string name = engine::storage::persistentFolder() + "/crash-monitoring";
    try {
      crashed_ = engine::resources::readFile(name).starts_with("crash\n");
    } catch (const engine::Error&) {  // the first run
    }
    // A second start in the same process would otherwise leak the descriptor.
    if (stateFile >= 0) close(stateFile);
    stateFile = open(name.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0600);
    note("running\n");
    // Done once: a second time would save onFatalSignal as its own predecessor, and it would call
    // itself without end.
    static const bool once = (catchFatalSignals(), true);
    (void)once;
  }
  bool DidCrashInLastSession() const override { return crashed_; }
  void SetUserIdentifier(const std::string& userIdentifier) override { keep("user", userIdentifier); }
  void SetBootCompleted() override { keep("boot completed", {}); }
  void SetSessionProperty(const std::string& name, const std::string& value) override { keep(name, value); }
  void LogBreadcrumb(const std::string& message) override { keep("breadcrumb", message); }

 private:
  static void keep(const std::string& name, const std::string& text) {
    if (outsideReports().kept) outsideReports().crashMonitoring.push_back({name, text});
  }
  bool crashed_ = false;
};
TYPE(LocalCrashMonitoring)

// The crashes are real ones.
class CrashReporting final : public engine::device::Plugin {
 public:
  engine::Value call(std::string_view method, const engine::List&) override {
    if (method == "getPreferencesAsJson") return engine::writeJson(QuellarPlayerPrefs::ExportAll());
    if (method == "forceCrashNullPointer") writeToNothing();
    if (method == "forceCrashThrowException") throwPastEverybody();
    if (method == "forceCrashRaiseException") raise(SIGFPE);
    if (method == "forceCrashNative") std::abort();
    throw engine::ArgumentError("There is no method " + std::string(method));
  }

 private:
  // Sanitizers are off here so that the write reaches the hardware and raises a real signal;
  // volatile keeps the compiler from dropping it.
  [[gnu::noinline, clang::no_sanitize("undefined", "address")]] static void writeToNothing() {
    volatile int* volatile nothing = nullptr;
    *nothing = 1;
  }
  static void fail() { throw engine::Error("A developer has asked for a crash"); }
  // An exception that leaves a noexcept function ends in std::terminate, which by default aborts,
  // so SIGABRT reaches the handler.
  static void throwPastEverybody() noexcept { fail(); }
};
[[maybe_unused]] const bool added = (engine::device::addPlugin("com.tillowby.dunmere.CrashReportingPlugin",
                                                               std::make_shared<CrashReporting>()),
                                     true);

}  // namespace
}  // namespace service
