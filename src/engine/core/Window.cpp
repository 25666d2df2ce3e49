/*
 * Opens the SDL window with its OpenGL ES 3 context, shows finished frames and turns SDL events
 * into calls on App and input::happen. open() comes first, as the other methods work with the
 * window it made. takeEvents() empties the SDL queue through take(), which converts positions to
 * pixels of the game's own picture, counted from its lower left corner. setsPace() judges by
 * recent frame times whether the display really makes the program wait; open() and an exposed
 * window reset the average it keeps.
 */
#include "engine/core/Window.h"

#include <SDL.h>
#include <fmt/format.h>

#include <algorithm>
#include <cstdlib>

#include "engine/core/Errors.h"
#include "engine/input/Input.h"

namespace engine {

std::unique_ptr<App::Window> App::Window::open(int width, int height, bool visible) {
  SDL_SetMainReady();
  // Without these two hints SDL would also report a finger as a mouse and a mouse as a finger, and
  // one press would arrive twice.
  SDL_SetHint(SDL_HINT_TOUCH_MOUSE_EVENTS, "0");
  SDL_SetHint(SDL_HINT_MOUSE_TOUCH_EVENTS, "0");
  if (!visible) SDL_SetHint(SDL_HINT_VIDEODRIVER, "offscreen");
  // Ctrl-C closes a window in good order, and ends at once what runs unseen.
  SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, visible ? "0" : "1");
  // Left to itself, SDL would at last take a driver whose windows nobody can see.
  if (visible && !std::getenv("SDL_VIDEODRIVER")) {
    std::string drivers;
    for (int i = 0; i < SDL_GetNumVideoDrivers(); ++i) {
      std::string name = SDL_GetVideoDriver(i);
      if (name != "offscreen" && name != "dummy" && name != "evdev")
        drivers += (drivers.empty() ? "" : ",") + name;
    }
    // SDL tries the names of this comma-separated list in order, so its own preference among the
    // remaining drivers is kept.
    SDL_SetHint(SDL_HINT_VIDEODRIVER, drivers.c_str());
  }
  if (SDL_InitSubSystem(SDL_INIT_VIDEO) != 0)
    throw InputOutputError(fmt::format("There is no display: {}.{}", SDL_GetError(),
                                       visible ? " Without one, start with --offscreen." : ""));
  // The attributes count only for windows and contexts created after them.
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_ES);
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 3);
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 0);
  SDL_GL_SetAttribute(SDL_GL_DEPTH_SIZE, 24);
  SDL_GL_SetAttribute(SDL_GL_STENCIL_SIZE, 8);
  SDL_GL_SetAttribute(SDL_GL_DOUBLEBUFFER, 1);
  // Made before the window, so that its destructor cleans up window, context and video subsystem
  // when the throw below is reached.
  auto w = std::make_unique<Window>();
  std::uint32_t flags =
      SDL_WINDOW_OPENGL | (visible ? SDL_WINDOW_RESIZABLE | SDL_WINDOW_ALLOW_HIGHDPI : SDL_WINDOW_HIDDEN);
  SDL_Window* window =
      SDL_CreateWindow("Dunmere", SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, width, height, flags);
  w->window = window;
  w->context = window ? SDL_GL_CreateContext(window) : nullptr;
  if (!w->context)
    throw InputOutputError(fmt::format("No window with OpenGL ES 3 can be opened: {}", SDL_GetError()));
  // Sixty frames a second, or the next rate above that the display can keep evenly.
  SDL_DisplayMode mode{};
  bool known = SDL_GetWindowDisplayMode(window, &mode) == 0;
  // An unknown rate counts as 60. The interval is in refreshes: 120 Hz gives 2 and thus 60 frames
  // a second, 144 Hz gives 2 and 72, 75 Hz gives 1 and 75.
  const int rate = known && mode.refresh_rate > 0 ? mode.refresh_rate : 60;
  if (SDL_GL_SetSwapInterval(std::max(1, rate / 60)) == 0 || SDL_GL_SetSwapInterval(1) == 0)
    w->usual_ = w->displayFrame_ = 1.0 / rate;
  return w;
}

// A display that says it can be waited for may not do it: when the window is covered, or nobody draws its
// picture.
bool App::Window::setsPace(double took) {
  // A moving average in which each frame weighs 5 percent. The cap keeps one long frame from
  // hiding many short ones. From a full display frame, frames that take no time bring it below 0.7
  // after 7 calls; from 0, full frames need 24 to bring it back above.
  usual_ += (std::min(took, displayFrame_) - usual_) * 0.05;
  return displayFrame_ > 0 && usual_ > 0.7 * displayFrame_;
}

App::Window::~Window() {
  // The context goes before its window, and both before the video subsystem they depend on.
  if (context) SDL_GL_DeleteContext(context);
  if (window) SDL_DestroyWindow(static_cast<SDL_Window*>(window));
  SDL_QuitSubSystem(SDL_INIT_VIDEO);
}

void App::Window::resized(App& app) const {
  int width = 0, height = 0;
  // The size in pixels, which on a high-density display is larger than the window size that SDL
  // uses for mouse positions.
  SDL_GL_GetDrawableSize(static_cast<SDL_Window*>(window), &width, &height);
  app.resize(width, height);
}
void App::Window::show() {
  SDL_GL_SwapWindow(static_cast<SDL_Window*>(window));
}
void App::Window::takeText(bool on) {
  // Does nothing when the state is already right, so callers may repeat the same request.
  if (on == (SDL_IsTextInputActive() == SDL_TRUE)) return;
  on ? SDL_StartTextInput() : SDL_StopTextInput();
}
void App::Window::takeEvents(App& app) {
  for (SDL_Event event; SDL_PollEvent(&event);) take(event, app);
}

void App::Window::take(const SDL_Event& event, App& app) {
  using K = input::Happening::Kind;
  int wide = 1, high = 1;
  SDL_GetWindowSize(static_cast<SDL_Window*>(window), &wide, &high);
  // Mouse positions come in window units, the game counts pixels: a window 540 units wide with
  // 1080 pixels gives 2. The lower bound of 1 prevents a division by zero.
  float scale = static_cast<float>(app.windowWidth_) / static_cast<float>(std::max(1, wide));
  // With scale 2 and a margin of 60, x = 100 becomes 140. SDL counts y downwards, so y = 0 becomes
  // the full height. Points in the left margin get a negative x.
  auto at = [&](int x, int y) {
    return Vec2{static_cast<float>(x) * scale - static_cast<float>(app.margin()),
                static_cast<float>(app.height_) - static_cast<float>(y) * scale};
  };
  switch (event.type) {
    case SDL_QUIT:
      app.quit();
      break;
    case SDL_MOUSEBUTTONDOWN:
    case SDL_MOUSEBUTTONUP: {
      int button = event.button.button == SDL_BUTTON_LEFT    ? 0
                   : event.button.button == SDL_BUTTON_RIGHT ? 1
                                                             : 2;
      input::happen({event.type == SDL_MOUSEBUTTONDOWN ? K::Press : K::Release,
                     at(event.button.x, event.button.y),
                     button,
                     {}});
      break;
    }
    case SDL_MOUSEMOTION:
      input::happen({K::Move, at(event.motion.x, event.motion.y), 0, {}});
      break;
    case SDL_MOUSEWHEEL:
      // The place of the position holds the scroll amounts here, so neither scale nor margin
      // applies.
      input::happen({K::Scroll, {event.wheel.preciseX, event.wheel.preciseY}, 0, {}});
      break;
    case SDL_FINGERDOWN:
    case SDL_FINGERMOTION:
    case SDL_FINGERUP: {
      if (SDL_GetTouchDeviceType(event.tfinger.touchId) == SDL_TOUCH_DEVICE_INDIRECT_ABSOLUTE ||
          SDL_GetTouchDeviceType(event.tfinger.touchId) == SDL_TOUCH_DEVICE_INDIRECT_RELATIVE)
        break;  // a touch pad: it moves the mouse
      // Finger positions are shares of the window from 0 to 1, so they are multiplied by the pixel
      // size and need no scale.
      Vec2 p{event.tfinger.x * static_cast<float>(app.windowWidth_) - static_cast<float>(app.margin()),
             (1 - event.tfinger.y) * static_cast<float>(app.height_)};
      K kind = event.type == SDL_FINGERDOWN ? K::FingerDown
               : event.type == SDL_FINGERUP ? K::FingerUp
                                            : K::FingerMove;
      // The finger's id travels in the field that holds the button for a mouse.
      input::happen({kind, p, event.tfinger.fingerId, {}});
      break;
    }
    case SDL_KEYDOWN:
    case SDL_KEYUP:
      // Repeat is tested first, because a repeated key also arrives as SDL_KEYDOWN.
      input::happen({event.key.repeat            ? K::KeyRepeat
                     : event.type == SDL_KEYDOWN ? K::KeyDown
                                                 : K::KeyUp,
                     {},
                     0,
                     SDL_GetKeyName(event.key.keysym.sym)});
      break;
    case SDL_TEXTINPUT:
      input::happen({K::Type, {}, 0, event.text.text});
      break;
    case SDL_TEXTEDITING:
      input::happen({K::Compose, {}, 0, event.edit.text});
      break;
    case SDL_WINDOWEVENT:
      switch (event.window.event) {
        case SDL_WINDOWEVENT_SIZE_CHANGED:
          resized(app);
          break;
        case SDL_WINDOWEVENT_MINIMIZED:
        case SDL_WINDOWEVENT_HIDDEN:
          app.setPaused(true);
          break;
        case SDL_WINDOWEVENT_RESTORED:
        case SDL_WINDOWEVENT_SHOWN:
          app.setPaused(false);
          break;
        case SDL_WINDOWEVENT_EXPOSED:
          // While the window was covered, swaps may not have waited and the average may have sunk.
          // Starting again from a full display frame trusts the display at once.
          usual_ = displayFrame_;
          break;
        case SDL_WINDOWEVENT_FOCUS_GAINED:
          // The number tells the direction: 1 for focus gained, 0 for lost.
          input::happen({K::Focus, {}, 1, {}});
          break;
        case SDL_WINDOWEVENT_FOCUS_LOST:
          input::happen({K::Focus, {}, 0, {}});
          break;
        default:
          break;
      }
      break;
    default:
      break;
  }
}

}  // namespace engine
