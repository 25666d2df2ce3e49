/*
 * Starts the engine, drives its frames and shuts it down. Other code joins ordered lists for the
 * phases of a frame and the moments of loading; frame() runs the phases around the scene's own
 * calls, from posted messages and input through fixed steps to layout and drawing. Elapsed time
 * comes from the steady clock with a window and from the fixed step without one, so offscreen runs
 * don't depend on the machine's speed. start() must come before run(), and reset() clears the
 * state for another start.
 */
#include "engine/core/App.h"

#include <fmt/format.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdlib>
#include <filesystem>
#include <mutex>
#include <thread>

#include "engine/core/Errors.h"
#include "engine/core/Window.h"
#include "engine/core/Workers.h"
#include "engine/input/Input.h"
#include "engine/resources/Resources.h"
#include "engine/scene/Scene.h"
#include "engine/storage/Storage.h"
#include "engine/web/WebRequest.h"

namespace engine {
namespace {

struct Part {
  int order;
  std::string_view name;
  void (*call)();
};

// A static inside the function, as parts may join before the variables of this file are made.
std::vector<Part>& partsOf(int list) {
  static std::vector<Part> lists[16];
  return lists[list];
}

// Sorted by order and then by name: static initialisers of different files run in no fixed order,
// which would otherwise decide between equal numbers.
bool insert(std::vector<Part>& list, Part part) {
  auto before = [](const Part& a, const Part& b) {
    return std::tie(a.order, a.name) < std::tie(b.order, b.name);
  };
  list.insert(std::upper_bound(list.begin(), list.end(), part, before), part);
  return true;
}

void callAll(const std::vector<Part>& list) {
  for (const Part& p : list) Scene::guarded(nullptr, p.call);
}

// Phases use the lists below 10, load moments those from 10 to 15.
constexpr int momentsFrom = 10;

std::mutex messagesGuard;
std::vector<std::function<void()>> messages;

// Swaps the list out under the lock and lets the caller run it afterwards, so a message may post
// another without a deadlock; that one waits for the next frame.
std::vector<std::function<void()>> takeMessages() {
  std::lock_guard lock(messagesGuard);
  return std::exchange(messages, {});
}

double steadySeconds() {
  return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

}  // namespace

App& App::current() {
  static App* app = new App;
  return *app;
}
App::App() : environment_(Environment::current()) {}
App::~App() = default;

bool App::join(Phase phase, int order, const char* name, void (*part)()) {
  return insert(partsOf(static_cast<int>(phase)), {order, name, part});
}
bool App::onLoad(LoadMoment moment, int order, const char* name, void (*hook)()) {
  return insert(partsOf(momentsFrom + static_cast<int>(moment)), {order, name, hook});
}
void App::runParts(Phase phase) {
  callAll(partsOf(static_cast<int>(phase)));
}
void App::runHooks(LoadMoment moment) {
  callAll(partsOf(momentsFrom + static_cast<int>(moment)));
}

void App::post(std::function<void()> message) {
  std::lock_guard lock(messagesGuard);
  messages.push_back(std::move(message));
}

void App::start(Options options) {
  options_ = std::move(options);
  if (!options_.offscreen) {
    window_ =
        Window::open(options_.width ? options_.width : 540, options_.height ? options_.height : 960, true);
    window_->resized(*this);
  } else {
    resize(options_.width ? options_.width : 1080, options_.height ? options_.height : 1920);
  }
  // Offscreen runs get a constant seed unless one is given, so that they can be repeated.
  std::uint64_t seed = options_.seed        ? options_.seed
                       : options_.offscreen ? 1
                                            : static_cast<std::uint64_t>(environment_.utc().ticks);
  environment_.random.seed(seed);
  environment_.fixedStep = nextFixedStep_ = 1.0f / 60;
  environment_.frameNumber = 0;
  environment_.now = environment_.sinceScene = environment_.real = drift_ = 0;
  // Half a step owed leaves equal room for an early and a late frame; see stepsDue().
  owed_ = environment_.fixedStep / 2;
  inStep_ = true;
  quitting_ = paused_ = false;
  exitCode_ = 0;
  started_ = true;
  if (options_.offscreen) {
    // Virtual time: the wall clock starts where the system's is and then follows the frames.
    DateTime start = environment_.utc();
    environment_.utc = [this, start] {
      // A tick is 100 nanoseconds, so 1.5 seconds add 15,000,000. reset() puts the system's clock
      // back.
      return DateTime{start.ticks + static_cast<std::int64_t>(environment_.real * 1e7), DateTime::Kind::Utc};
    };
  }
  // Content and storage are opened before the hooks run, so that these can already load and read.
  resources::open(options_.content);
  openStorage();
  runHooks(LoadMoment::Start);
  runHooks(LoadMoment::BeforeFirstScene);
  loadScene();
  runHooks(LoadMoment::AfterFirstScene);
}

// Without its first scene there is no game: that ends the start.
void App::loadScene() {
  if (options_.scene.empty()) return;
  try {
    resources::loadScene(options_.scene);
  } catch (...) {
    // A failed start doesn't get to run(), which would otherwise remove the folder at its end.
    dropOwnStorage();
    throw;
  }
}

// Without a window each run starts as a new player's, so that it goes the same way every time. One that sets
// the player to a level must not do that to a game that somebody plays.
void App::openStorage() {
  const bool own = options_.offscreen || options_.level > 0;
  if (!own || !options_.storage.empty()) return storage::open(options_.storage);
  // mkdtemp writes the chosen letters over the X's, so it needs the string's own buffer.
  std::string name = (std::filesystem::temp_directory_path() / "dunmere-XXXXXX").string();
  if (!mkdtemp(name.data())) throw InputOutputError(name + ": can't be made");
  ownStorage_ = name;
  storage::open(name);
}

void App::dropOwnStorage() {
  std::error_code none;
  // The name is emptied as it is used, so a second call does nothing; the error code keeps a
  // failed removal from throwing.
  if (!ownStorage_.empty()) std::filesystem::remove_all(std::exchange(ownStorage_, {}), none);
}

void App::resize(int width, int height) {
  windowWidth_ = width_ = width;
  height_ = height;
  if (options_.widest <= 0) return;
  // At a height of 1000 and widest 1.5, a width of 2000 becomes 1500. 2001 becomes 1501, since an
  // odd pixel can't be shared between the sides.
  const int widest = static_cast<int>(std::lround(static_cast<float>(height) * options_.widest));
  width_ -= std::max(0, (width - widest) / 2) * 2;  // both sides alike, or the picture stands between pixels
}

void App::layOut() {
  runParts(Phase::Layout);
  Scene::current().tellSizes();
}

void App::setFixedStep(float seconds) {
  // Written as a negated range so that NaN is refused too.
  if (!(seconds >= 0.0001f && seconds <= 1))
    return logError(fmt::format("A fixed step of {} seconds makes no sense", seconds));
  nextFixedStep_ = seconds;
}

void App::setPaused(bool paused) {
  if (paused_ == paused) return;
  paused_ = paused;
  Scene::current().tellPaused(paused);
  // Comes before the save, so that what listeners store now still reaches the disk.
  Scene::guarded(nullptr, [&] { pausedChanged(paused); });
  if (paused)
    storage::saveToDisk();
  else
    Scene::guarded(nullptr, [&] { resumed(); });
}

// A frame that comes late is longer, and the next one shorter. At rest half a step is owed, so that neither
// makes a step too many or too few.
int App::stepsDue(double elapsed) {
  // After a change of step the old remainder means nothing, so it begins again at half the new
  // one.
  if (std::exchange(environment_.fixedStep, nextFixedStep_) != nextFixedStep_) owed_ = nextFixedStep_ / 2;
  const double step = nextFixedStep_;
  // The cap keeps a long stall from being made up in full: at 1/60 at most 15 steps follow in one
  // frame.
  owed_ = std::min(owed_ + elapsed, std::max(0.25, step) + step / 2);
  // Half a step owed and a frame of 1.4 steps make 1.9: one step, 0.9 left. A next frame of 0.6
  // makes 1.5: one step again, and half is left.
  const int steps = static_cast<int>(owed_ / step);
  owed_ -= steps * step;

  // A display of 59 or 61 Hz sets the pace: a step left out each second would show.
  drift_ += (std::clamp(elapsed - step, -0.003, 0.003) - drift_) * 0.05;
  // The bound for staying in step is wider than the one for getting there, so that it doesn't
  // flicker between both.
  inStep_ = std::fabs(drift_) < (inStep_ ? 0.0007 : 0.0004);
  // Pulls the debt back towards half a step, by a tenth each frame, so that a small steady
  // difference doesn't add up to a step too many or too few.
  if (inStep_) owed_ += (step / 2 - owed_) * 0.1;
  return steps;
}

void App::frame(double elapsed) {
  Scene& scene = Scene::current();
  Environment& e = environment_;
  const bool isShown = window_ && !options_.offscreen;  // one may be left of an earlier start
  for (auto& message : takeMessages()) Scene::guarded(nullptr, message);
  runParts(Phase::Deliver);

  if (isShown) {
    window_->takeText(input::takesText());
    window_->takeEvents(*this);
  }
  // Real time runs on during a pause. Messages and window events are also handled before the
  // return below, or nothing could end the pause.
  e.real += elapsed;
  if (paused_) return;
  ++e.frameNumber;
  e.now += elapsed;
  e.sinceScene += elapsed;
  runParts(Phase::Sample);

  double frameNow = e.now;
  int steps = stepsDue(elapsed);
  e.delta = e.fixedStep;
  for (int i = steps; i > 0; --i) {
    // Each step sees its own moment: of two, the last lies owed_ before the frame and the first
    // one step earlier. Both now and delta get the frame's values back afterwards.
    e.now = frameNow - owed_ - (i - 1) * static_cast<double>(e.fixedStep);
    runParts(Phase::FixedStep);
    scene.fixedStep();
  }
  e.now = frameNow;
  e.delta = static_cast<float>(elapsed);

  runParts(Phase::Frame);
  scene.frame();
  runParts(Phase::Players);
  scene.late();
  // What late() destroyed is gone before layout and drawing look at the scene.
  scene.removeDestroyed();
  layOut();
  if (isShown) {
    runParts(Phase::Draw);
    window_->show();
  }
}

void App::step(int frames) {
  for (int i = 0; i < frames && !quitting_; ++i) {
    web::waitForNew();
    workers::waitForNew();
    // With half a step owed, a frame of exactly one step makes one fixed step.
    frame(nextFixedStep_);
  }
}

bool App::runUntil(const std::function<bool()>& condition, int mostFrames) {
  for (int i = 0; i < mostFrames; ++i) {
    // Asked before each frame and once after the last, so a condition that already holds costs no
    // frame.
    if (condition()) return true;
    step();
  }
  return condition();
}

int App::run() {
  double last = steadySeconds(), played = 0;
  while (!quitting_ && (options_.seconds <= 0 || played < options_.seconds)) {
    if (options_.offscreen) {
      step();
      played += environment_.delta;
      continue;
    }
    double now = steadySeconds(), elapsed = now - last;
    // Where no display sets the pace, the loop does.
    if (!paused_ && !window_->setsPace(elapsed) && elapsed < 1.0 / 60) {
      std::this_thread::sleep_for(std::chrono::duration<double>(1.0 / 60 - elapsed));
      now = steadySeconds();
      elapsed = now - last;
    }
    last = now;
    frame(elapsed);
    played += elapsed;
    // A paused frame returns before the window is shown, so nothing else would slow the loop down.
    if (paused_) std::this_thread::sleep_for(std::chrono::milliseconds(50));
  }
  int code = exitCode_;
  if (!options_.picture.empty()) {
    try {
      if (!takePicture) throw InputOutputError("There is no drawing to take a picture of");
      // Taken while the scene still stands; a failure changes the exit code but doesn't stop the
      // shutdown.
      takePicture(options_.picture, windowWidth_, height_);
    } catch (const std::exception& e) {
      logError(e.what());
      code = 1;
    }
  }
  // Listeners, quit parts and the cleared scene may still write to storage, so saving follows
  // them, and the temporary folder goes last.
  Scene::guarded(nullptr, [&] { quittingNow(); });
  runParts(Phase::Quit);
  Scene::current().clear();
  if (!storage::saveToDisk()) code = 1;
  dropOwnStorage();
  return code;
}

void App::reset() {
  runHooks(LoadMoment::BeforeReset);
  Scene::current().clear();
  // Taken and thrown away unrun, as they may speak of the scene just cleared.
  takeMessages();
  runHooks(LoadMoment::Reset);
  pausedChanged.clear();
  quittingNow.clear();
  resumed.clear();
  environment_.logged.clear();
  environment_.utc = Environment().utc;
  dropOwnStorage();
  started_ = quitting_ = paused_ = false;
}

bool haveDrawingContext() {
  if (!App::current().options().offscreen) return true;
  // Tried once: a failure is remembered as null, and later calls answer false without another
  // attempt.
  static App::Window* hidden = []() -> App::Window* {
    try {
      return App::Window::open(64, 64, false).release();  // until the process ends
    } catch (const std::exception& e) {
      logError(e.what());
      return nullptr;
    }
  }();
  return hidden != nullptr;
}

}  // namespace engine
