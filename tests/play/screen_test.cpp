#include <gtest/gtest.h>

#include <cstdlib>

#include "board/levels/LevelRecording.h"
#include "board/view/VisualBoard.h"
#include "engine/core/App.h"
#include "engine/input/Input.h"
#include "engine/scene/Scene.h"

using namespace engine;

TEST(Screen, Pictures) {
  App::Options o;
  o.offscreen = true;
  o.content = "build/content";
  o.scene = "PlayTest";
  o.level = getenv("LEVEL") ? atoi(getenv("LEVEL")) : 1;
  App& app = App::current();
  app.start(o);
  int at = 0;
  auto shot = [&](int frame) {
    app.step(frame - at);
    at = frame;
    app.takePicture("/tmp/shot" + std::to_string(frame) + ".png", 540, 960);
  };
  std::string frames = getenv("FRAMES") ? getenv("FRAMES") : "10 90";
  char* p = frames.data();
  while (*p) shot(static_cast<int>(strtol(p, &p, 10)));
  app.reset();
}
