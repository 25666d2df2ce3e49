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
  // Whether the display holds frames back until it can show them; `took` is how long the last one was.
  bool setsPace(double took);
  void takeText(bool on);
  void takeEvents(App& app);  // to the input and to the program itself

  void* window = nullptr;
  void* context = nullptr;

 private:
  void take(const SDL_Event& event, App& app);
  double displayFrame_ = 0;  // the display's shortest, in seconds; 0: it is not waited for
  double usual_ = 0;         // of late
};

// The drawing context, made when first asked for; false when there is none to be had.
bool haveDrawingContext();

}  // namespace engine
