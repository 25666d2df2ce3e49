#pragma once

#include "engine/core/App.h"

union SDL_Event;

namespace engine {

// The system's window with its drawing context; only the layer itself includes this. Without a display it can
// still give a context for pictures.
struct App::Window {
  // An InputOutputError tells the system's reason why there can be none.
  static std::unique_ptr<Window> open(int width, int height, bool visible);
  ~Window();
  void resized(App& app) const;  // tells its size in pixels
  void show();                   // what was drawn
  void takeText(bool on);
  void takeEvents(App& app);  // to the input and to the program itself

  void* window = nullptr;
  void* context = nullptr;

 private:
  void take(const SDL_Event& event, App& app);
};

// The drawing context, made when first asked for; false when there is none to be had.
bool haveDrawingContext();

}  // namespace engine
