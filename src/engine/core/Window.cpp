#include "engine/core/Window.h"

#include <SDL.h>
#include <fmt/format.h>

#include <algorithm>
#include <cstdlib>

#include "engine/core/Errors.h"

namespace engine {

std::unique_ptr<App::Window> App::Window::open(int width, int height, bool visible) {
  SDL_SetMainReady();
  SDL_SetHint(SDL_HINT_TOUCH_MOUSE_EVENTS, "0");
  SDL_SetHint(SDL_HINT_MOUSE_TOUCH_EVENTS, "0");
  SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1");
  if (!visible) SDL_SetHint(SDL_HINT_VIDEODRIVER, "offscreen");
  // Left to itself, SDL would at last take a driver whose windows nobody can see.
  if (visible && !std::getenv("SDL_VIDEODRIVER")) {
    std::string drivers;
    for (int i = 0; i < SDL_GetNumVideoDrivers(); ++i) {
      std::string name = SDL_GetVideoDriver(i);
      if (name != "offscreen" && name != "dummy" && name != "evdev")
        drivers += (drivers.empty() ? "" : ",") + name;
    }
    SDL_SetHint(SDL_HINT_VIDEODRIVER, drivers.c_str());
  }
  if (SDL_InitSubSystem(SDL_INIT_VIDEO) != 0)
    throw InputOutputError(fmt::format("There is no display: {}.{}", SDL_GetError(),
                                       visible ? " Without one, start with --offscreen." : ""));
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_ES);
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 3);
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 0);
  SDL_GL_SetAttribute(SDL_GL_DEPTH_SIZE, 24);
  SDL_GL_SetAttribute(SDL_GL_STENCIL_SIZE, 8);
  SDL_GL_SetAttribute(SDL_GL_DOUBLEBUFFER, 1);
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
  if (SDL_GL_SetSwapInterval(known ? std::max(1, mode.refresh_rate / 60) : 1) != 0) SDL_GL_SetSwapInterval(1);
  return w;
}

App::Window::~Window() {
  if (context) SDL_GL_DeleteContext(context);
  if (window) SDL_DestroyWindow(static_cast<SDL_Window*>(window));
  SDL_QuitSubSystem(SDL_INIT_VIDEO);
}

void App::Window::pixelSize(int& width, int& height) const {
  SDL_GL_GetDrawableSize(static_cast<SDL_Window*>(window), &width, &height);
}
void App::Window::show() {
  SDL_GL_SwapWindow(static_cast<SDL_Window*>(window));
}
void App::Window::takeText(bool on) {
  if (on == (SDL_IsTextInputActive() == SDL_TRUE)) return;
  on ? SDL_StartTextInput() : SDL_StopTextInput();
}
void App::Window::pump(const std::function<void(const SDL_Event&)>& handle) {
  SDL_Event e;
  while (SDL_PollEvent(&e)) handle(e);
}

}  // namespace engine
