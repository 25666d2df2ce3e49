#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>

#include "engine/core/Environment.h"

namespace engine {

// The parts of a frame, in this order.
enum class Phase : std::uint8_t {
  Deliver,    // posted messages, commands
  Sample,     // window events, input, clocks
  FixedStep,  // before each round of fixedStep callbacks
  Frame,      // before the frame callbacks
  Players,    // clips, animators, skeletons, particles
  Layout,     // after removal: canvas rectangles and meshes
  Draw,
  Quit,
};

// When the layer's modules and the game set themselves up.
// `BeforeReset` still has its scene, `Reset` no longer.
enum class LoadMoment : std::uint8_t { Start, BeforeFirstScene, AfterFirstScene, BeforeReset, Reset };

// The running program: its window, its clock and the order of a frame. Without a window it is the same
// program: every frame then advances exactly one fixed step, and only the drawing is left out.
class App {
 public:
  struct Options {
    bool offscreen = false;
    int width = 0, height = 0;  // pixels; 0: 540 x 960 in a window, 1080 x 1920 without one
    // The game's own picture is never wider than this share of its height; 0: as wide as the window. What is
    // left on both sides shows this sprite.
    float widest = 0;
    std::string beside;
    double seconds = 0;   // of game time, then quit; 0: until closed
    std::string picture;  // written at the end
    std::string scene;    // the start-up scene; empty: the project's
    int level = 0;
    std::uint64_t seed = 0;  // 0: from the clock, or 1 without a window
    std::string content;     // the folder with `resources` and `streaming`; empty: found by itself
    std::string storage;     // where the player's data lie; empty: the user's folder for such data, or a new
                             // one without a window and for a level
  };

  static App& current();

  void start(Options options);
  int run();  // start must have been called; gives the exit code
  void step(int frames = 1);
  void frame(double elapsed);  // one that took so many seconds
  bool runUntil(const std::function<bool()>& condition, int mostFrames);
  // Ends all scenes and process-wide state, so that another game can start in this process.
  void reset();

  const Options& options() const { return options_; }
  bool started() const { return started_; }
  int width() const { return width_; }
  int height() const { return height_; }
  int windowWidth() const { return windowWidth_; }
  int margin() const { return (windowWidth_ - width_) / 2; }  // on each side of the game's picture
  void resize(int width, int height);                         // the window's
  void layOut();                                              // the layout part of a frame, at once
  void quit(int exitCode = 0) {
    quitting_ = true;
    exitCode_ = exitCode;
  }
  bool quitting() const { return quitting_; }
  void setPaused(bool paused);
  // From 0.0001 to 1; others are refused with a log line. A new value holds from the next step.
  void setFixedStep(float seconds);
  // How much of the way of the last fixed step this frame shows: all of it where the display keeps the pace.
  float stepShown() const { return inStep_ ? 1 : static_cast<float>(owed_) / environment_.fixedStep; }

  // Runs on the main thread at the start of a later frame; callable from any thread.
  void post(std::function<void()> message);

  // Draws the present state into a PNG file; the drawing module sets it.
  std::function<void(const std::string& file, int width, int height)> takePicture;

  Event<bool> pausedChanged;
  Event<> quittingNow;
  Event<> resumed;  // back in front after a pause, or after a screen of the device

  // A module of the layer joins the frame: parts of one phase run by order, then name.
  static bool join(Phase phase, int order, const char* name, void (*part)());
  static bool onLoad(LoadMoment moment, int order, const char* name, void (*hook)());
  void runHooks(LoadMoment moment);

  struct Window;

 private:
  App();
  ~App();
  void runParts(Phase phase);
  int stepsDue(double elapsed);
  void loadScene();
  void openStorage();
  void dropOwnStorage();

  Environment& environment_;  // the main thread's
  Options options_;
  std::unique_ptr<Window> window_;
  int width_ = 1080, height_ = 1920, windowWidth_ = 1080;
  double owed_ = 0;         // seconds that no fixed step has covered yet
  double drift_ = 0;        // by which frames are longer than a step, of late
  bool inStep_ = true;      // one step a frame
  std::string ownStorage_;  // gone at the end
  float nextFixedStep_ = 1.0f / 60;
  bool started_ = false, quitting_ = false, paused_ = false;
  int exitCode_ = 0;
};

}  // namespace engine

// FRAME_PART(Players, 10, advanceClips): calls a plain function in that phase of every frame.
#define FRAME_PART(phase, order, function)              \
  [[maybe_unused]] static const bool function##Joined = \
      ::engine::App::join(::engine::Phase::phase, order, #function, function);
#define LOAD_HOOK(moment, order, function)              \
  [[maybe_unused]] static const bool function##Hooked = \
      ::engine::App::onLoad(::engine::LoadMoment::moment, order, #function, function);
