#pragma once

#include <gtest/gtest.h>

#include <memory>
#include <string>
#include <vector>

#include "engine/core/App.h"
#include "engine/math/Math.h"
#include "engine/scene/Object.h"

// The whole game without a window, driven like a player would: positions are pixels from the lower left, or
// the centre of an object. An exception in its log fails the test, unless `exceptionsExpected`.
class Game {
 public:
  explicit Game(engine::App::Options options = {});
  ~Game();
  Game(const Game&) = delete;

  void step(int frames = 1);
  // Tells which fibers still run when it gives up.
  testing::AssertionResult runUntil(const std::function<bool()>& condition, int mostFrames = 600);

  static engine::Vec2 centreOf(std::string_view path);
  void press(engine::Vec2 at);
  void move(engine::Vec2 to);
  void release();
  void tap(engine::Vec2 at);
  void tap(std::string_view path) { tap(centreOf(path)); }
  void drag(engine::Vec2 from, engine::Vec2 to, int frames = 6);
  void key(const std::string& name);
  void type(const std::string& text);  // into the text field that is selected
  void focus(bool focused);

  void setUtc(engine::DateTime time);
  engine::Object* object(std::string_view path) const;  // null when there is none
  void picture(const std::string& file) const;

  struct Line {
    engine::LogType type;
    std::string text;
  };
  std::vector<Line> log;
  std::function<void()> afterFrame;  // for who watches every one
  bool exceptionsExpected = false;

 private:
  engine::App& app_ = engine::App::current();
  engine::Environment& environment_ = engine::Environment::current();
  decltype(engine::Environment::log) logBefore_;
  engine::Vec2 pointer_;
};
