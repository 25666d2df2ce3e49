/*
 * Plays levels whose text was damaged and checks that the game logs the trouble and keeps running.
 * The function play does the work for all tests: it puts a text in place as the level, runs a game
 * with random valid moves and reports what was seen and logged. Two tables pair a hand-made change
 * of level 1 with the message it should cause, and the remaining tests change many levels at
 * random. Every random choice comes from a seed, so a failing case can be run again.
 */
#include <fmt/format.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cstdlib>
#include <fstream>

#include "board/kernel/GameBoard.h"
#include "boardview/core/VisualBoard.h"
#include "engine/resources/Resources.h"
#include "engine/scene/Scene.h"
#include "support/DocumentChanges.h"
#include "support/Game.h"
#include "support/LevelPlay.h"
#include "support/OneLevel.h"

using namespace BoardEngine;

namespace {

// The flag board says that a visual board with a game board behind it was seen at least once, and
// told that the view for an absent level was. Only log lines of type Error are collected.
struct Played {
  bool board = false, told = false;
  std::vector<std::string> errors;
};

// A few seconds with some moves. An exception in the log fails the test.
Played play(const char* json, unsigned seed = 1) {
  ::play::OneLevel level(json);
  engine::App::Options options;
  options.scene = "PlayTest";
  options.seed = 3;
  Game game(options);
  // Picks the moves, apart from the game's own seed, which stays at 3. The same text and seed
  // therefore lead to the same choices.
  std::minstd_rand random(seed);
  Played played;
  // Twelve rounds of 15 steps make 180 steps. The roots are looked up anew in each round, because
  // the views may come and go in between.
  for (int i = 0; i < 12; ++i) {
    game.step(15);
    for (engine::Object* root : engine::Scene::current().roots()) {
      // Joined with or, so a view seen in one round still counts after it has closed.
      played.told |= root->name() == "NoMapCelebrationView";
      auto* visual = root->getBelow<DunmereGameBoard::VisualBoard>();
      if (!visual || !visual->Board()) continue;
      played.board = true;
      auto moves = ::play::validMoves(*visual->Board());
      // A board with no valid move is left alone, as the remainder by a size of 0 is undefined.
      if (!moves.empty()) visual->Board()->Input.HandleInput(moves[random() % moves.size()].info);
    }
  }
  for (const Game::Line& line : game.log)
    if (line.type == engine::LogType::Error) played.errors.push_back(line.text);
  return played;
}

// Reads a level from the built content, so that has to be there before the tests run. The number
// is padded to three digits: 7 gives Level007.
std::string levelText(int number) {
  return engine::resources::readFile(
      fmt::format("build/content/streaming/Levels/leveldatabase.assetbundle/Level{:03}.level.json", number));
}

// Replaces only the first occurrence. If the text isn't found, the test fails but goes on with the
// text unchanged, so a level that was edited shows up here by the words that are no longer in it.
std::string with(std::string text, std::string_view what, std::string_view instead) {
  std::size_t at = text.find(what);
  EXPECT_NE(at, text.npos) << what;
  return at == text.npos ? text : text.replace(at, what.size(), instead);
}

TEST(DamagedLevel, IsToldByFileAndPlaceAndPlayedWithWhatIsLeft) {
  const std::string whole = levelText(1);
  struct Case {
    std::string json, told;
    // Most damage leaves a level that can be played. The three cases with false, the text cut in
    // half, no basic record and no colours, must give no board at all.
    bool plays = true;
  } cases[] = {
      {with(whole, R"("m":12)", R"("m":null)"), "sd.b.m: null"},
      {with(whole, R"("SpawnC":{"_type_":"SpawnC")", R"("SpawnC":{"_type_":"Spawn")"),
       "sd.SpawnC: there is no record \"Spawn\""},
      {with(whole, R"("SpawnC":{)", R"("Spawn":{)"), "sd.Spawn: a record \"SpawnC\""},
      {with(whole, R"({"x":3,"y":6})", R"({"x":3,"y":7})"), "there is no cell at"},
      {with(whole, R"("pid":"n")", R"("pid":"nn")"), "there is no piece \"nn\""},
      {with(whole, R"("id":"n")", R"("id":"nn")"), "there is no piece \"nn\""},
      {with(whole, R"("pg":15,"c":1)", R"("pg":15,"c":32)"), "sd.Goals.gl: there is no colour 32"},
      {with(whole, R"("m":12)", R"("m":"twelve")"), "sd.b.m: \"twelve\" is no int"},
      {with(whole, R"("sd":{)", R"("sd":{"LevelStages":{"_type_":"LevelStages","Stages":[{}]},)"),
       "sd.LevelStages.Stages[0]: the stage has no \"data\""},
      {with(whole, R"("m":12,)", R"("m":12)"), "Damaged.level.json:1:"},
      {whole.substr(0, whole.size() / 2), "Damaged.level.json:", false},
      {with(whole, R"("b":{)", R"("bb":{)"), "no basic record", false},
      {with(whole, R"("CGroupC":{)", R"("C":{)"), "neither colours nor a CGroupC", false},
  };
  // One line has to hold both the file's name and the expected words. Further errors are allowed
  // here, unlike in the next test.
  for (const Case& c : cases) {
    SCOPED_TRACE(c.told);
    Played played = play(c.json.c_str());
    EXPECT_EQ(played.board, c.plays);
    EXPECT_TRUE(std::ranges::any_of(played.errors, [&](const std::string& line) {
      return line.find("assets/Damaged.level.json") != line.npos && line.find(c.told) != line.npos;
    })) << (played.errors.empty() ? "no error line" : played.errors[0]);
  }
  EXPECT_TRUE(play(nullptr).told) << "the player is told that there is no level";
}

// Seas, blockers, rooms and areas that can't be: told in one line, and the rest plays.
TEST(DamagedLevel, WithImpossibleBlockersPlaysOn) {
  const std::string whole = levelText(1);
  // Puts a text in place of the id of a plain "n" piece at the given cell. The text goes in raw,
  // so it brings its own quotes and may close the piece and open another: the case that expects no
  // room for "x" lays a second piece on [0,0] that way.
  auto piece = [](std::string text, int x, int y, std::string_view instead) {
    return with(std::move(text), fmt::format(R"({{"x":{},"y":{},"id":"n"}})", x, y),
                fmt::format(R"({{"x":{},"y":{},"id":{}}})", x, y, instead));
  };
  // Adds a record at the very front of the level's data, leaving what was there behind it.
  auto record = [&](std::string_view text) {
    return with(whole, R"("sd":{)", fmt::format(R"("sd":{{{},)", text));
  };
  // The four cells of a two by two square each get a piece with a direction, so that they lead
  // round to one another without an end. Each pass changes the text that the one before it left.
  std::string ring = whole;
  for (auto [x, y, to] : {std::array{0, 0, 4}, {1, 0, 1}, {1, 1, 3}, {0, 1, 2}})
    ring = piece(ring, x, y, fmt::format(R"("e","sd":[{{"_type_":"RbState","d":{}}}])", to));
  const struct {
    std::string json, told;
  } cases[] = {
      {ring, "point in a ring"},
      {piece(whole, 0, 0, R"("w","sd":[{"_type_":"CrumblingWallState","i":-1}])"), "no wall of index -1"},
      {piece(whole, 0, 0, R"("n"},{"x":0,"y":0,"id":"c","sd":[{"_type_":"HealthState","hp":99}])"),
       "Sand of 99 hit points"},
      {piece(whole, 0, 0, R"("n","sd":[{"_type_":"ColorableState","hp":3}])"),
       "bd.pcs: there is no colour 3"},
      {with(whole, R"("hp":2)", R"("hp":6)"), "there is no colour 6"},
      {piece(whole, 0, 0, R"("n"},{"x":0,"y":0,"id":"x")"), "no room for \"x\" at [0,0]"},
      {piece(whole, 0, 0, R"("n"},{"x":0,"y":0,"id":"y","sd":[{"_type_":"DynamicMultiCellState","i":9}])"),
       "no room for \"y\" at [0,0]"},
      {with(whole, R"("st":0)", R"("st":1)"), "sd.SpawnC.s.s[0].st: the first spawner can't"},
      {piece(whole, 0, 0, R"("i","sd":[{"_type_":"ColoredItemsState","it":[1,4096]}])"), "'i' can't show"},
      {record(R"("LevelRegions":{"_type_":"LevelRegions","rs":[{"l":50,"r":58,"b":-9,"t":-1}]})"),
       "A region of the level holds no cell"},
      {record(R"("UnlockableAreas":{"_type_":"UnlockableAreas","rs":[
          {"l":90,"r":99,"b":0,"t":1,"g":{"id":"n","pg":3}}]})"),
       "A locked area of the level holds no cell"},
      {with(whole, R"("TutorialStepSwap")", R"("TutorialStepJuggle")"),
       "there is no record \"TutorialStepJuggle\""},
      {with(whole, R"("inp":[{"x":4,"y":4})", R"("inp":[{"x":4,"y":40})"), "cells beside the board"},
      {with(whole, R"("env":"arrival")", R"("env":"nowhere")"), "No Marinescape with id nowhere"},
      {record(
           R"("marinescapePieces":{"_type_":"marinescapePieces","p":[{"_type_":"PD","x":1,"y":1,"id":"zz"}]})"),
       "there is no \"zz\""},
  };
  for (const auto& [json, told] : cases) {
    SCOPED_TRACE(told);
    Played played = play(json.c_str());
    EXPECT_TRUE(played.board);
    // Exactly one line is wanted, so one fault must not set off a row of complaints. The ASSERT
    // also guards the access to the first error below.
    ASSERT_EQ(played.errors.size(), 1u) << fmt::format("{}", fmt::join(played.errors, "\n"));
    EXPECT_NE(played.errors[0].find(told), std::string::npos) << played.errors[0];
  }
}

// Damages every step-th level up to 60, each times over, and plays the results. An exception fails
// the test through the log; otherwise only the share of damages that were told is checked.
void damage(int step, int each) {
  int told = 0;
  for (int number = 1; number <= 60; number += step) {
    const std::string whole = levelText(number);
    for (int i = 0; i < each; ++i) {
      // Unique for each damage as long as there are fewer than 1000 for a level: the third one of
      // level 4 has 4002. The same seed also picks the moves in play.
      auto seed = static_cast<unsigned>(number * 1000 + i);
      SCOPED_TRACE(fmt::format("level {}, damage {}", number, seed));
      std::minstd_rand random(seed);
      // Seeds that lie close together give close first numbers in this kind of generator, so the
      // first few are dropped.
      random.discard(3);
      mutator::Value document = mutator::decode(whole);
      mutator::change(document, random);
      const std::string text = jsonEncode(document);
      // If DAMAGED names a file, the text is written there before it is played. The stream closes
      // at the end of the statement, so after a crash the file holds the level that caused it.
      if (const char* file = std::getenv("DAMAGED")) std::ofstream(file) << text;
      told += !play(text.c_str(), seed).errors.empty();
    }
  }
  // A random change can be harmless, so only more than a quarter has to be told: more than 5 of 20
  // for damage(3, 1), and more than 150 of 600 for damage(1, 10).
  EXPECT_GT(told, 60 / step * each / 4);
}

TEST(DamagedLevel, OfAnyKindLeavesTheGameRunning) {
  damage(3, 1);
}
TEST(DamagedLevel, OfAnyKindLeavesTheGameRunningLong) {
  damage(1, 10);
}

}  // namespace
