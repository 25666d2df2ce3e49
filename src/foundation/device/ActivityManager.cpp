/*
 * Turns messages from the device into typed events for the game. The first request for an event,
 * or the first push, creates a receiver object that lives across scenes; it reads the message
 * texts and fires the events in the shared variable events. A counter there silences the ordinary
 * resume event: a push raises it, a delayed pop lowers it, and a resume or a new intent sets it to
 * 0. When the receiver is destroyed, handlers and counter are cleared together.
 */
#include "foundation/device/ActivityManager.h"

#include <algorithm>
#include <regex>

#include "engine/core/App.h"
#include "engine/input/Input.h"
#include "engine/scene/Object.h"
#include "foundation/fibers/FiberCtrl.h"
#include "foundation/text/Texts.h"

namespace {

struct Events {
  engine::Event<> resume, resumeNeverIgnored, newIntent;
  engine::Event<const std::string&> openUrl;
  engine::Event<bool> windowFocusChanged, requestPermissionsResult;
  engine::Event<std::int32_t> trimMemory;
  // Pushes that are still open. Above 0 the resume event stays silent, while resumeNeverIgnored
  // fires regardless.
  std::int32_t ignoreNextResume = 0;

  // Drops the handlers of every event, so whoever still wants to listen must subscribe again
  // afterwards.
  void forget() {
    resume.clear();
    resumeNeverIgnored.clear();
    newIntent.clear();
    openUrl.clear();
    windowFocusChanged.clear();
    requestPermissionsResult.clear();
    trimMemory.clear();
    ignoreNextResume = 0;
  }
} events;

// From the end of this scope on a return to the game is heard again, also when a handler has failed.
struct Heard {
  ~Heard() { events.ignoreNextResume = 0; }
};

// Takes the device's messages, which come by the names of this object and its methods.
class ActivityManagerReceiver final : public Component {
 public:
  void created() override {
    resumed_ = engine::App::current().resumed.add<&ActivityManagerReceiver::onResume>(this);
  }
  void frame() override {
    // Compares with the last known state, so the event fires on a change and not on every frame.
    // Since focused_ starts as true, a game that starts without focus reports false on its first
    // frame.
    if (focused_ == engine::input::focused()) return;
    focused_ = !focused_;
    events.windowFocusChanged(focused_);
  }
  void destroyed() override {
    resumed_.remove();
    events.forget();
  }

  void onResume() {
    // Declared first so that its destructor runs last: handlers of both events still see the old
    // count. With two pushes open, one return skips resume and sets the count to 0, and the return
    // after it is heard.
    Heard next;
    if (events.ignoreNextResume == 0) events.resume();
    events.resumeNeverIgnored();
  }
  void onOpenUrl(const std::string& url) { events.openUrl(url); }
  // Clears the count even though no resume has come yet. If the intent arrives before the resume,
  // that resume is heard despite an open push.
  void onNewIntent(const std::string&) {
    Heard next;
    events.newIntent();
  }
  void onWindowFocusChanged(const std::string& text) { events.windowFocusChanged(text == "1"); }
  void onRequestPermissionsResult(const std::string& text) {
    // regex_match needs the whole text to fit, so " True " counts as granted while "true!" is
    // refused with an error line and fires no event.
    static const std::regex granted(R"(\s*true\s*)", std::regex::icase),
        refused(R"(\s*false\s*)", std::regex::icase);
    bool yes = std::regex_match(text, granted);
    if (!yes && !std::regex_match(text, refused)) return refuse("onRequestPermissionsResult", text);
    events.requestPermissionsResult(yes);
  }
  void onTrimMemory(const std::string& text) {
    // A text that is no number fires nothing, so handlers can't mistake it for a real level.
    auto level = StringExtensions::ParseInt32(text);
    if (!level) return refuse("onTrimMemory", text);
    events.trimMemory(*level);
  }

 private:
  static void refuse(const char* message, const std::string& text) {
    engine::logError("ActivityManager: " + std::string(message) + " can't be \"" + text + "\"");
  }
  engine::ScopedToken resumed_;
  bool focused_ = true;
};
#define RECEIVES(name) method(#name, &ActivityManagerReceiver::name)
TYPE(ActivityManagerReceiver, RECEIVES(onResume), RECEIVES(onOpenUrl), RECEIVES(onNewIntent),
     RECEIVES(onWindowFocusChanged), RECEIVES(onRequestPermissionsResult), RECEIVES(onTrimMemory))
#undef RECEIVES

// The first question for an event makes sure that somebody hears the device.
Events& heard() {
  static engine::Ref<Object> receiver;
  if (!receiver) {
    receiver = Object::create("ActivityManager");
    receiver->survivesSceneChanges = true;
    receiver->add<ActivityManagerReceiver>();
  }
  return events;
}

Step popLater() {
  // Waits a step before it counts down, so a resume that arrives just after the pop is still
  // ignored.
  co_yield nullptr;
  // The return may already have set the count to 0. Push gives 1, the return gives 0, and the late
  // pop would give -1 without the max; the next push would then silence nothing.
  events.ignoreNextResume = std::max(0, events.ignoreNextResume - 1);
}

}  // namespace

engine::Event<>& ActivityManager::onResumeEvent() {
  return heard().resume;
}
engine::Event<>& ActivityManager::onResumeNeverIgnoredEvent() {
  return heard().resumeNeverIgnored;
}
engine::Event<const std::string&>& ActivityManager::onOpenUrlEvent() {
  return heard().openUrl;
}
engine::Event<>& ActivityManager::onNewIntentEvent() {
  return heard().newIntent;
}
engine::Event<bool>& ActivityManager::onWindowFocusChangedEvent() {
  return heard().windowFocusChanged;
}
engine::Event<bool>& ActivityManager::onRequestPermissionsResultEvent() {
  return heard().requestPermissionsResult;
}
engine::Event<std::int32_t>& ActivityManager::onTrimMemoryEvent() {
  return heard().trimMemory;
}

void ActivityManager::PushIgnoreNextOnResumeEventIfNoNewIntent() {
  // Goes through heard() so that a receiver exists to take the coming resume and reset the count,
  // even if nobody has asked for an event yet.
  ++heard().ignoreNextResume;
}
void ActivityManager::PopIgnoreNextOnResumeEventIfNoNewIntent() {
  FiberCtrl::Pool().Run(popLater(), false);
}
// Reads the count directly, so asking does not create the receiver.
bool ActivityManager::IgnoreNextOnResumeEventIfNoNewIntent() {
  return events.ignoreNextResume > 0;
}
