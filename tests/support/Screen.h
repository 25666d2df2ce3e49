/*
 * Starts the engine offscreen and sets up a bare camera and canvas, so that a test can check the
 * colours of what it adds. The usual path is make() to place a component, look() to take a picture
 * and seen() to read a spot of it. seen() reads the stored picture, so look() must come first, and
 * again after a change. The engine is reset when the test ends.
 */
#pragma once

#include <fmt/format.h>
#include <gtest/gtest.h>

#include <cstdlib>

#include "engine/canvas/Canvas.h"
#include "engine/canvas/Pointer.h"
#include "engine/core/App.h"
#include "engine/render/Drawing.h"
#include "engine/resources/Resources.h"

// A view as the game makes them: a camera and a canvas over the whole screen, with nothing on it.
class Screen : public testing::Test {
 protected:
  using Vec2 = engine::Vec2;
  Screen() {
    engine::App::Options options;
    options.offscreen = true;
    options.content = "build/content";
    app.start(options);
    camera = Object::create("Camera")->add<Camera>();
    camera->size = 16;
    camera->near = 1;
    camera->far = 60;
    view = Object::createRect("View");
    canvas = view->add<engine::Canvas>();
    view->add<engine::CanvasScaler>();
    view->add<engine::PointerRaycaster>();
    canvas->setCamera(camera);
    // 30 lies between the near plane at 1 and the far one at 60; outside them the camera would not
    // show the canvas.
    canvas->setPlaneDistance(30);
  }
  ~Screen() override { app.reset(); }
  template <class T>
  T* make(const char* name, Object* parent, Vec2 at = {}, Vec2 size = {100, 100}) {
    Object* o = Object::createRect(name, parent->place());
    o->rect()->setSize(size);
    o->rect()->setAnchoredPosition(at);
    return o->add<T>();
  }
  // What a small picture shows at a place, 0 to 1 from the lower left.
  void look() {
    // 90 by 160 has the same shape as the 540 by 960 picture below, so a place means the same in
    // both.
    pixels = engine::Drawing::pixels(wide, high);
    // DUNMERE_PICTURES=folder keeps what the tests look at.
    if (const char* folder = std::getenv("DUNMERE_PICTURES"))
      engine::Drawing::picture(
          fmt::format("{}/{}{}.png", folder, testing::UnitTest::GetInstance()->current_test_info()->name(),
                      ++looks_),
          540, 960);
  }
  engine::Color seen(float x, float y) const {
    // Both places must stay below 1: x = 0.5 gives column 45, but x = 1 would give 90, one past
    // the last.
    auto column = static_cast<std::size_t>(x * wide), row = static_cast<std::size_t>(y * high);
    // Four bytes a pixel, row after row: column 45 of row 40 begins at (40 * 90 + 45) * 4 = 14580.
    const std::uint8_t* p = &pixels[(row * wide + column) * 4];
    return {static_cast<float>(p[0]) / 255, static_cast<float>(p[1]) / 255, static_cast<float>(p[2]) / 255,
            1};
  }

  static constexpr int wide = 90, high = 160;
  std::vector<std::uint8_t> pixels;
  engine::App& app = engine::App::current();
  Camera* camera;
  Object* view;
  engine::Canvas* canvas;

 private:
  int looks_ = 0;
};

inline void expectColor(engine::Color seen, engine::Color wanted) {
  // 0.02 allows a channel about five steps of 255. Alpha is not compared, and the first channel
  // that is too far off reports the whole colour once.
  for (auto [a, b] : {std::pair{seen.r, wanted.r}, {seen.g, wanted.g}, {seen.b, wanted.b}})
    if (std::abs(a - b) > 0.02f) {
      ADD_FAILURE() << "seen " << seen.r << " " << seen.g << " " << seen.b << ", wanted " << wanted.r << " "
                    << wanted.g << " " << wanted.b;
      return;
    }
}
