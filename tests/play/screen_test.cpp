/*
 * Plays a script of words from SCRIPT on the level named by LEVEL and saves pictures of it. A
 * number lets that many frames pass, and the other words act on the board that is on screen at
 * that moment.
 */
#include <gtest/gtest.h>

#include <cstdlib>
#include <sstream>

#include "board/levels/LevelRecording.h"
#include "board/view/VisualBoard.h"
#include "engine/core/App.h"
#include "engine/input/Input.h"
#include "engine/scene/Scene.h"

using namespace engine;
using namespace DunmereGameBoard;

// SCRIPT="60 shot a; 60 swap 2 3 2 4; 10 shot b; put 3 3 b"
TEST(Screen, Pictures) {
  App::Options o;
  o.offscreen = true;
  o.content = "build/content";
  o.scene = "PlayTest";
  o.seed = 5;
  o.level = getenv("LEVEL") ? atoi(getenv("LEVEL")) : 1;
  App& app = App::current();
  app.start(o);
  std::istringstream script(getenv("SCRIPT") ? getenv("SCRIPT") : "10 shot a");
  std::string word;
  auto board = [&]() -> VisualBoard* {
    for (Object* r : Scene::current().roots())
      if (auto* b = r->getBelow<VisualBoard>()) return b;
    return nullptr;
  };
  using H = input::Happening;
  while (script >> word) {
    if (isdigit(word[0])) {
      app.step(atoi(word.c_str()));
    } else if (word == "shot") {
      std::string name;
      script >> name;
      app.takePicture("/tmp/shot_" + name + ".png", 540, 960);
    } else if (word == "swap" || word == "tap") {
      // A tap is a swap that ends where it began. Press, move and release get a frame each, so the
      // game sees them one after the other.
      int a, b, c, d;
      script >> a >> b;
      c = a, d = b;
      if (word == "swap") script >> c >> d;
      auto* v = board();
      Vec2 from = v->BoardPosToScreenPos({float(a), float(b)}), to = v->BoardPosToScreenPos({float(c), float(d)});
      input::happen({H::Kind::Press, from});
      app.step(1);
      if (word == "swap") input::happen({H::Kind::Move, to}), app.step(1);
      input::happen({H::Kind::Release, to});
      app.step(1);
    } else if (word == "put") {
      int x, y;
      std::string id;
      script >> x >> y >> id;
      auto& pieces = board()->Board()->Pieces;
      // The cell is cleared first, so the new piece takes the place of the old one instead of
      // joining it.
      if (auto* p = pieces.GetMainPieceAt({x, y}, OnlyEnabledCells)) pieces.Remove(p);
      pieces.CreatePieceAt(id, {x, y});
    }
  }
  app.reset();
}
