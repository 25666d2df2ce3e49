/*
 * Runs the app offscreen for a test and stands in for the player's finger, keyboard and clock. The
 * constructor puts its own log handler in place and then starts the app; the destructor undoes
 * both. Press, move, release and focus only report an event, so the caller has to step before a
 * frame runs, while tap, drag, key and type step by themselves. The load hooks keep a copy of the
 * constants and put it back later in the start.
 */
#include "support/Game.h"

#include "engine/canvas/Canvas.h"
#include "engine/device/Facts.h"
#include "engine/input/Input.h"
#include "engine/scene/Scene.h"
#include "foundation/boot/Constants.h"
#include "foundation/fibers/FiberCtrl.h"

using namespace engine;
using Did = input::Happening::Kind;

// Tests read the same on a machine of any language.
[[maybe_unused]] static const bool speaksEnglish = [] {
  device::facts().locale = [] { return device::Locale{}; };
  return true;
}();

// What a checkout's secrets say of real services is none of the tests' business: they never leave the
// machine.
namespace {
std::vector<std::string> constants;
void keepConstants() {
  constants.clear();
  for (const auto& [name, value] : Constants::All()) constants.push_back(*value);
}
void forgetSecrets() {
  // Values are matched by position alone, so Constants::All() must give the same constants in the
  // same order as when keepConstants ran.
  auto kept = constants.begin();
  for (const auto& [name, value] : Constants::All()) *value = *kept++;
}
LOAD_HOOK(Start, -1, keepConstants)
LOAD_HOOK(Start, 1, forgetSecrets)
}  // namespace

Game::Game(App::Options options) : logBefore_(environment_.log) {
  // Set before the app starts, so that a failure during the start is caught too.
  environment_.log = [this](LogType type, std::string_view text, std::string_view) {
    log.push_back({type, std::string(text)});
    const bool failed = type == LogType::Exception || text.starts_with("The level ends early");
    if (failed && !exceptionsExpected) ADD_FAILURE() << text;
  };
  options.offscreen = true;
  app_.start(std::move(options));
}

Game::~Game() {
  // The app goes first, while the handler that holds this object is still in place for whatever it
  // logs on the way out.
  app_.reset();
  environment_.log = logBefore_;
}

void Game::step(int frames) {
  if (!afterFrame) return app_.step(frames);
  for (int i = 0; i < frames; ++i) {
    app_.step();
    afterFrame();
  }
}

testing::AssertionResult Game::runUntil(const std::function<bool()>& condition, int mostFrames) {
  // A condition that already holds costs no frame. It is asked once more after the loop, so it
  // should not change anything itself.
  for (int i = 0; i < mostFrames && !condition(); ++i) step();
  if (condition()) return testing::AssertionSuccess();
  return testing::AssertionFailure() << "not after " << mostFrames
                                     << " frames; running: " << FiberCtrl::instance().ToShortString();
}

Vec2 Game::centreOf(std::string_view path) {
  Object* o = Scene::current().find(path);
  if (!o) throw ArgumentError("There is no object " + std::string(path));
  const Canvas* canvas = o->getAbove<Canvas>();
  const Camera* seenBy = canvas ? canvas->root()->camera() : nullptr;
  // Only reached without a camera from the root canvas; the first camera that sees the object
  // wins.
  for (const Camera* camera : Camera::all())
    if (!seenBy && camera->sees(*o)) seenBy = camera;
  if (!seenBy) throw ArgumentError("No camera sees " + std::string(path));
  Vec3 centre =
      o->rect() ? o->place()->pointToWorld(o->rect()->rect().center()) : o->place()->worldPosition();
  return seenBy->worldToScreen(centre).xy();
}

void Game::press(Vec2 at) {
  input::happen({Did::Press, pointer_ = at, 0, {}});
}
void Game::move(Vec2 to) {
  input::happen({Did::Move, pointer_ = to, 0, {}});
}
void Game::release() {
  // Lets go where the last press or move left the pointer.
  input::happen({Did::Release, pointer_, 0, {}});
}
void Game::tap(Vec2 at) {
  press(at);
  step();
  release();
  step();
}
void Game::drag(Vec2 from, Vec2 to, int frames) {
  press(from);
  step();
  for (int i = 1; i <= frames; ++i) {
    // With 6 frames the third move is halfway and the sixth lands on the target, where the release
    // then happens.
    move(from + (to - from) * (static_cast<float>(i) / static_cast<float>(frames)));
    step();
  }
  release();
  step();
}
void Game::key(const std::string& name) {
  input::happen({Did::KeyDown, {}, 0, name});
  step();
  input::happen({Did::KeyUp, {}, 0, name});
  step();
}
void Game::type(const std::string& text) {
  input::happen({Did::Type, {}, 0, text});
  step();
}
void Game::focus(bool focused) {
  input::happen({Did::Focus, {}, focused, {}});
}

void Game::setUtc(DateTime time) {
  double from = environment_.real;
  environment_.utc = [this, time, from] {
    // The clock runs on from the given time: 2.5 seconds later by the environment's real time it
    // has gained 25,000,000 ticks.
    return DateTime{time.ticks + static_cast<std::int64_t>((environment_.real - from) * 1e7),
                    DateTime::Kind::Utc};
  };
}

Object* Game::object(std::string_view path) const {
  return Scene::current().find(path);
}
void Game::picture(const std::string& file) const {
  app_.takePicture(file, app_.width(), app_.height());
}
