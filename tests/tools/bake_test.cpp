/*
 * Runs the built bake program as a child process on a scratch folder and checks its files, its
 * words and its exit code. A test fills in/, calls run(), then looks at `code`, the returned text
 * and what lies under out/. Several tests run the program repeatedly on the same folder, since
 * what an earlier run left there bears on what is made again, kept or dropped. The steps of such a
 * test build on each other and can't be reordered.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <zstd.h>

#include <algorithm>
#include <cstdio>

#include "engine/audio/SoundClip.h"
#include "engine/resources/Resources.h"
#include "engine/types/JsonText.h"
#include "support/Folder.h"

namespace {
using testing::HasSubstr;
namespace fs = std::filesystem;

// The lower half is red at half opacity and the upper half is empty, so a test can tell top from
// bottom and premultiplied from plain colour.
const std::string redSquare =
    R"(<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 50 25"><rect y="12.5" width="50" height="12.5" fill="#f00" fill-opacity=".5"/></svg>)";

class Bake : public testing::Test {
 protected:
  // What the program says; its exit code goes to `code`.
  std::string run(const std::string& sources = {}) {
    // Goes up from the test's own binary, not from the working folder: a test at
    // build/tests/bake_test finds build/tools/bake.
    auto program = fs::read_symlink("/proc/self/exe").parent_path().parent_path() / "tools/bake";
    std::string line = program.string() + " " + folder.path() + "/in " + folder.path() + "/out " + sources;
    // Joins the error output to the normal one, so that complaints end up in `said`, too.
    FILE* out = popen((line + " 2>&1").c_str(), "r");
    std::string said;
    // An int, as EOF must stay distinct from a byte of 0xFF.
    for (int c; (c = fgetc(out)) != EOF;) said += static_cast<char>(c);
    // pclose() waits for the program to end and returns its wait status, from which the exit code
    // is taken.
    code = WEXITSTATUS(pclose(out));
    return said;
  }
  std::string made(const std::string& file) {
    return engine::resources::readFile(folder.path() + "/out/" + file);
  }

  Folder folder;
  int code = -1;
};

TEST_F(Bake, MakesWhatChangedAndDropsWhatIsGone) {
  folder.write("in/resources/Shop/icon.template.json", "{}");
  folder.write("in/streaming/Levels/x.assetbundle/B.level.json", "{}");
  folder.write("in/streaming/Levels/x.assetbundle/A.asset.json", "{}");
  folder.write("in/fonts/round.ttf", "font");
  folder.write("in/art/board/red.svg", redSquare);
  // A drawing with nothing in it is accepted as well; it is removed further down to see its entry
  // go.
  folder.write("in/art/board/also.svg", "<svg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 50 25'/>");
  folder.write("in/sounds/ping.sound.json", R"({"length": 0.1, "layers": [{"notes": "A5", "decay": 0.02}]})");
  run();
  ASSERT_EQ(code, 0);
  EXPECT_EQ(made("resources/Fonts/round.ttf"), "font");
  const std::string ping = made("resources/Sounds/ping.ogg");
  const auto sound = engine::SoundClip::readVorbis(ping, "");
  // 0.1 seconds at 48000 frames a second.
  EXPECT_EQ(sound->frames(), 4800u);
  // The peak should reach nine tenths of the 16-bit range, about 29490. The margin of 1500 is for
  // Vorbis, which does not keep samples exactly.
  EXPECT_NEAR(*std::max_element(sound->data.begin(), sound->data.end()), 0.9 * 32767, 1500);
  auto bundle = engine::readJson(made("streaming/Levels/x.assetbundle/bundle.json"), "");
  // B was written before A, so the list does not follow the order of writing.
  EXPECT_EQ(engine::writeJson(bundle["assets"]),
            R"([{"name":"A","path":"A.asset.json"},{"name":"B","path":"B.level.json"}])");
  EXPECT_EQ(engine::readJson(made("resources/sprites.json"), "")["Art/red"].text(), "Art/board");

  // Nothing has changed since the first run, so there is nothing to make and nothing to say.
  EXPECT_EQ(run(), "");
  // The source is untouched here; the damage must be noticed by the output, and that one file
  // alone is made again.
  fs::resize_file(folder.path() + "/out/resources/Sounds/ping.ogg", 100);
  EXPECT_EQ(run(), "Baked 1 files\n") << "it was cut off";
  EXPECT_EQ(made("resources/Sounds/ping.ogg"), ping) << "the same to the byte";
  // The file lies outside in/ and counts only because it is passed as an argument. Its change must
  // cause a bake, and the same text a second time must not.
  folder.write("program.cpp", "changed");
  EXPECT_THAT(run(folder.path() + "/program.cpp"), HasSubstr("Baked"));
  EXPECT_EQ(run(folder.path() + "/program.cpp"), "");
  // Brings the folder up to date without the extra argument, so that the next "Baked" can only
  // come from the removed drawing.
  run();
  fs::remove(folder.path() + "/in/art/board/also.svg");
  EXPECT_THAT(run(), HasSubstr("Baked"));
  EXPECT_FALSE(engine::readJson(made("resources/sprites.json"), "").asTable()->has("Art/also"));
  fs::remove(folder.path() + "/in/resources/Shop/icon.template.json");
  run();
  EXPECT_FALSE(fs::exists(folder.path() + "/out/resources/Shop/icon.template.json"));
  // This file has no source, and .made is overwritten with foreign text, so the leftover must be
  // dropped without help from those notes.
  folder.write("out/resources/Old.template.json", "{}");
  folder.write("out/.made", "an older bake's own way of noting");
  run();
  EXPECT_FALSE(fs::exists(folder.path() + "/out/resources/Old.template.json"));
}

// What only bundles name would stay in memory for good as a resource.
TEST_F(Bake, PacksPartsAndPicturesIntoTheBundlesThatNameThem) {
  folder.write("in/art/reef/weed.svg", redSquare);
  folder.write("in/art/reef/rock.svg", redSquare);
  folder.write("in/art/board/red.svg", redSquare);
  folder.write("in/resources/Skeletons/Weed.skeleton.json", R"({"sprite": "@Art/weed"})");
  folder.write("in/resources/Skeletons/Red.skeleton.json", R"({"sprite": "@Art/red"})");
  folder.write("in/resources/Piece.template.json", R"({"a": "@Skeletons/Red:SkeletonData"})");
  // The scene reaches the weed drawing through its skeleton, and nothing else does, so both belong
  // in the bundle. Red is also named by a template among the resources and therefore stays there.
  // Nobody names rock.
  folder.write("in/streaming/sea.assetbundle/sea.scene.json",
               R"({"a": "@Skeletons/Weed", "b": "@Skeletons/Red"})");
  run();
  ASSERT_EQ(code, 0);
  auto there = [&](const char* file) { return fs::exists(folder.path() + "/out/" + file); };
  EXPECT_TRUE(there("streaming/sea.assetbundle/Skeletons/Weed.skeleton.json"));
  EXPECT_TRUE(there("streaming/sea.assetbundle/Art/weed.sprite.json"));
  // Sharing a folder with weed is not enough to be taken along.
  EXPECT_FALSE(there("streaming/sea.assetbundle/Art/rock.sprite.json"));
  EXPECT_FALSE(there("streaming/sea.assetbundle/Skeletons/Red.skeleton.json"));
  EXPECT_FALSE(there("resources/Skeletons/Weed.skeleton.json"));
  EXPECT_FALSE(there("resources/Art/reef.texture"));
  EXPECT_TRUE(there("resources/Skeletons/Red.skeleton.json"));
  EXPECT_TRUE(there("resources/Art/board.texture"));
}

TEST_F(Bake, DrawsPremultipliedPicturesFromTheBottomRowUp) {
  folder.write("in/art/board/red.svg", redSquare);
  run();
  ASSERT_EQ(code, 0);
  const std::string texture = made("resources/Art/board.texture");
  // After four letters come the width, 0x80 = 128, and the height, 0x40 = 64, lowest byte first.
  // The length of 12 is given because the literal holds zero bytes, at which the string would
  // otherwise end.
  ASSERT_EQ(texture.substr(0, 12), std::string("DTX2\x80\0\0\0\x40\0\0\0", 12));
  EXPECT_EQ(texture[12], 8);  // levels
  // The buffer only has to be larger than the 43692 bytes expected; resize() then cuts it to what
  // was unpacked. The packed data begins at byte 20.
  std::string rows(50000, '\0');
  rows.resize(ZSTD_decompress(rows.data(), rows.size(), texture.data() + 20, texture.size() - 20));
  // Both sides are halved from level to level, but not below 1, until 1 by 1 is reached: 10923
  // pixels of four bytes.
  EXPECT_EQ(rows.size(), (128 * 64 + 64 * 32 + 32 * 16 + 16 * 8 + 8 * 4 + 4 * 2 + 2 + 1) * 4u);
  auto pixel = [&](int x, int y) { return rows.substr((y * 128 + x) * 4, 4); };
  // Red times half opacity gives 0x80 in the red byte, equal to alpha, where plain colour would
  // have 0xFF. Row 10 shows the lower half of the drawing, as rows begin at the bottom.
  EXPECT_EQ(pixel(10, 10), std::string("\x80\0\0\x80", 4)) << "lower half";
  EXPECT_EQ(pixel(10, 50), std::string(4, '\0')) << "upper half";
}

// What hides what is told by the order of the triangles alone.
TEST_F(Bake, TurnsBellsWithTheirBackFirst) {
  folder.write(
      "in/meshes/bell.profile.json",
      R"({"bell": true, "sides": 8, "droop": 0.5, "softEdges": true, "profile": [[2, 0], [1, 1], [0, 2]]})");
  run();
  ASSERT_EQ(code, 0);
  const engine::Value mesh = engine::readJson(made("resources/Meshes/bell.mesh.json"), "");
  auto part = [&](const char* name) -> const engine::List& { return *mesh[name].asList(); };
  auto at = [&](std::size_t vertex, std::size_t axis) {
    return part("vertices")[vertex].asList()->at(axis).number();
  };
  // Adds up z over the three corners; for a comparison the sum serves as well as the mean.
  auto depth = [&](std::size_t triangle) {
    double sum = 0;
    for (std::size_t corner = 0; corner < 3; ++corner)
      sum += at(static_cast<std::size_t>(part("triangles")[triangle * 3 + corner].number()), 2);
    return sum;
  };
  // Two rings of 9 points, as 8 sides need the first point again to close, and a single point for
  // the tip, where the profile has radius 0.
  ASSERT_EQ(part("vertices").size(), 2 * 9 + 1u);
  // Each side has two triangles between the rings and one up to the tip, with three indices each:
  // 72 in all.
  ASSERT_EQ(part("triangles").size(), 3 * 8 * 3u);
  // Compares the first triangles of sides 2, 4 and 6 with those two sides earlier. The sum of z
  // must fall each time, so the far sides are drawn before the near ones.
  for (std::size_t side = 2; side < 8; side += 2) EXPECT_LT(depth(side * 3), depth((side - 2) * 3));
  // With eight sides, vertex 4 lies half a turn away from vertex 0 on the rim.
  EXPECT_GT(at(0, 1), at(4, 1)) << "the rim hangs lower in front";
  // Soft edges make the rim transparent: vertex 0 has alpha 0, while vertex 9, the first of the
  // second ring, is opaque.
  EXPECT_EQ(part("colors")[0].text(), "#FFFFFF00");
  EXPECT_EQ(part("colors")[9].text(), "#FFFFFF");
}

// The game reads a list of cells and one of pieces. What the drawing can't say keeps its place in them, by
// which the game tells mistakes.
TEST_F(Bake, ReadsDrawnBoards) {
  // Spaces part the cells of a row, and a cell may hold several pieces, each a letter with an
  // optional number: "x12u2" is an x with 12 hit points and a u with colour 2. The top row gets
  // the highest y. "#" is no cell, "." one without a piece, and "*" a piece that pcs describes.
  // Entries listed in cells or pcs come first in the result and are not added twice. The last
  // board has no rows and must come out as it went in.
  const struct {
    std::string drawn, cells, pieces;
  } boards[] = {
      {R"("rows": ["#  n4", "cn ."])", R"([{"x":1,"y":1},{"x":0,"y":0},{"x":1,"y":0}])",
       R"([{"x":1,"y":1,"id":"n","sd":[{"_type_":"ColorableState","hp":4}]},)"
       R"({"x":0,"y":0,"id":"c"},{"x":0,"y":0,"id":"n"}])"},
      {"\"rows\": [\r\n\"x12u2\",\r\n\" e1w0y3\"]\r\n", R"([{"x":0,"y":1},{"x":0,"y":0}])",
       R"([{"x":0,"y":1,"id":"x","sd":[{"_type_":"HealthState","hp":12}]},)"
       R"({"x":0,"y":1,"id":"u","sd":[{"_type_":"HitByColourState","c":2}]},)"
       R"({"x":0,"y":0,"id":"e","sd":[{"_type_":"RbState","d":1}]},)"
       R"({"x":0,"y":0,"id":"w","sd":[{"_type_":"CrumblingWallState","i":0}]},)"
       R"({"x":0,"y":0,"id":"y","sd":[{"_type_":"DynamicMultiCellState","i":3}]}])"},
      {R"("rows": ["n *n"], "cells": [{"x":1,"y":0,"trts":[7]}],
          "pcs": [{"x":1,"y":0,"id":"n","sd":[7]}, {"x":1,"y":0,"id":"stone"}])",
       R"([{"x":1,"y":0,"trts":[7]},{"x":0,"y":0}])",
       R"([{"x":1,"y":0,"id":"n","sd":[7]},{"x":1,"y":0,"id":"stone"},{"x":0,"y":0,"id":"n"}])"},
      {R"("width": 1, "height": 1, "cells": [{}], "pcs": [{"id": "v"}])", "[{}]", R"([{"id":"v"}])"}};
  // All boards become stages of a single level, so one run covers them, and the index of a stage
  // is that of its board.
  std::string stages;
  for (const auto& board : boards)
    stages += (stages.empty() ? "" : ", ") + ("{\"bd\": {" + board.drawn + "}}");
  folder.write("in/streaming/x.assetbundle/A.level.json", "{\"sd\": [" + stages + "]}");
  ASSERT_THAT(run(), HasSubstr("Baked"));
  const engine::Value level = engine::readJson(made("streaming/x.assetbundle/A.level.json"), "");
  for (std::size_t i = 0; i < std::size(boards); i++) {
    const engine::Value& board = (*level["sd"].asList())[i]["bd"];
    EXPECT_EQ(engine::writeJson(board["cells"]), boards[i].cells);
    EXPECT_EQ(engine::writeJson(board["pcs"]), boards[i].pieces);
    // The first three boards state no size, so theirs must come from the drawing: "n *n" is two
    // cells wide and one high.
    EXPECT_EQ(board["width"].number(), i == 0 || i == 2 ? 2 : 1);
    EXPECT_EQ(board["height"].number(), i < 2 ? 2 : 1);
  }
}

// What drops in, and what pieces without a colour draw: the weights and the order count for both.
TEST_F(Bake, MakesRecordsOfColoursUnlessTheLevelHasItsOwn) {
  folder.write("in/streaming/x.assetbundle/A.level.json",
               R"({"sd": {"stage": {"sd": {"SpawnC": 7}, "bd": {"colours": [2], "rows": ["n"]}}},
                   "bd": {"colours": [8, 1], "rows": ["#  .  #", "n  n  #"]}})");
  ASSERT_THAT(run(), HasSubstr("Baked"));
  const engine::Value level = engine::readJson(made("streaming/x.assetbundle/A.level.json"), "");
  const engine::Value &records = level["sd"], &stage = records["stage"]["sd"];
  // Each colour becomes an entry in the order written, 8 before 1. "c" holds the highest cell of
  // each column: column 1 reaches y = 1, column 0 only y = 0, and column 2 has no cell at all.
  EXPECT_EQ(engine::writeJson(records["SpawnC"]),
            R"({"_type_":"SpawnC","s":{"s":[{"st":0,"c":[{"x":1,"y":1},{"x":0,"y":0}],"se":[)"
            R"({"pid":"n","wt":100,"sd":[{"_type_":"ColorableState","hp":8}]},)"
            R"({"pid":"n","wt":100,"sd":[{"_type_":"ColorableState","hp":1}]}]}]}})");
  EXPECT_EQ(engine::writeJson(records["CGroupC"]),
            R"({"_type_":"CGroupC","g":{"c":[{"t":0,"e":[)"
            R"({"wt":100,"sd":[{"_type_":"ColorableState","hp":8}]},)"
            R"({"wt":100,"sd":[{"_type_":"ColorableState","hp":1}]}]}]}})");
  // The stage brings its own SpawnC, which must be kept, but no CGroupC, which must still be made:
  // each record is decided by itself.
  EXPECT_EQ(stage["SpawnC"].number(), 7);
  EXPECT_TRUE(stage["CGroupC"].isTable());
}

TEST_F(Bake, TellsWhereABoardIsDrawnWrong) {
  // Pairs of a board's text and the words expected for it. Rows and columns count from 1, and a
  // column is a cell, not a character: in "n 2cn" the fault lies in column 2.
  const std::pair<std::string, std::string> mistakes[] = {
      {R"("rows": ["n n", "n 2cn"])", R"(row 2, column 2: "2cn" is no cell)"},
      {R"("rows": ["n-4"])", R"(row 1, column 1: "n-4" is no cell)"},
      {R"("rows": ["n0 cx0"])", R"(row 1, column 2: "cx0" has no hit points)"},
      {R"("rows": ["e0 t4 cr"])", R"(row 1, column 3: "cr" needs a number: where the next link lies)"},
      {R"("rows": ["n n", "n"])", "row 2: must be as long as row 1: 2 cells, not 1"},
      {R"("rows": ["#"])", "bd: no cell is drawn"},
      {R"("row": ["n"])", R"(bd: unknown key "row")"},
      {R"("rows": ["n", "*"], "pcs": [{"x":0,"y":1,"id":"stone"}])",
       R"(row 2, column 1: "*" isn't named in pcs)"},
      {R"("colours": [1, 3], "rows": ["n"])", "bd.colours: there is no colour 3"},
      {R"("colours": [1, 2, 1], "rows": ["n"])", "bd.colours: names 1 twice"},
      {R"("colours": [], "rows": ["n"])", "bd.colours: names no colour"},
      {R"("colours": 1, "rows": ["n"])", "bd.colours: must be a list"},
      {R"("colours": [1], "rows": ["n"])", "sd: must be a table"},
      {R"("rows": ["n4"], "pcs": [{"x":0,"y":0,"id":"n"}])", R"({"x":0,"y":0,"id":"n"} isn't drawn)"},
      {R"("rows": ["n #"], "cells": [{"x":1,"y":0}])", R"({"x":1,"y":0} isn't drawn)"}};
  // Each mistake gets a file named after its index, so a single run must report them all, and each
  // complaint can be matched to its file.
  for (std::size_t i = 0; i < std::size(mistakes); i++)
    folder.write("in/streaming/x.assetbundle/" + std::to_string(i) + ".level.json",
                 "{\"bd\": {" + mistakes[i].first + "}}");
  // The board of a stage is told by its path, sd[0], ahead of the row and column.
  folder.write("in/streaming/x.assetbundle/Late.level.json", R"({"sd": [{"bd": {"rows": ["n", "?"]}}]})");
  const std::string said = run();
  EXPECT_EQ(code, 1);
  for (std::size_t i = 0; i < std::size(mistakes); i++)
    EXPECT_THAT(said, HasSubstr("/" + std::to_string(i) + ".level.json: " + mistakes[i].second + "\n"));
  EXPECT_THAT(said, HasSubstr(R"(/Late.level.json: sd[0]: row 2, column 1: "?" is no cell)"));
}

TEST_F(Bake, FaultsNameTheFile) {
  struct Case {
    std::string file, text, complaint;
  };
  // The cases share one folder, one after the other, each with a good drawing beside the broken
  // file. ":1:18" is a line and column: that text breaks off after 17 characters.
  for (auto& [file, text, complaint] : std::vector<Case>{
           {"art/board/cut.svg", redSquare.substr(0, 90), "cannot be drawn"},
           {"art/board/atlas.json", R"({"sprites": {"nobody": {}}})", "nobody"},
           {"art/board/notes.txt", "", "neither a drawing"},
           {"art/reef/red.svg", redSquare, "Art/board"},
           {"resources/shop.asset.json", R"({"type": "Shop", )", ":1:18"},
           {"sounds/ping.sound.json", R"({"length": 1, "layers": [{"notes": "H5"}]})", "H5"},
           {"sounds/pong.sound.json", R"({"length": 1, "layers": [{"volum": 1}]})", "volum"},
           {"meshes/arm.profile.json", R"({"profile": [[1, 1], [0, 1]]})", "profile"},
           {"meshes/bell.profile.json", R"({"bell": true, "profile": [[1, 0], [1, 1]]})", "profile"}}) {
    folder.write("in/art/board/red.svg", redSquare);
    folder.write("in/" + file, text);
    std::string said = run();
    EXPECT_EQ(code, 1) << file;
    EXPECT_THAT(said, testing::AllOf(HasSubstr(file), HasSubstr(complaint)));
    // One mistake makes one line, without further complaints that follow from it.
    EXPECT_EQ(std::count(said.begin(), said.end(), '\n'), 1) << said;
    // The good drawing must be baked in spite of its broken neighbour, and a second "red" in
    // another folder must not take its name.
    EXPECT_EQ(engine::readJson(made("resources/sprites.json"), "")["Art/red"].text(), "Art/board");
    fs::remove(folder.path() + "/in/" + file);
    // Just one case creates this folder; in the others fs::remove() finds nothing and returns
    // false.
    fs::remove(folder.path() + "/in/art/reef");
  }
}

TEST_F(Bake, AMistakeCostsNothingButItsOwnChange) {
  folder.write("in/resources/a.asset.json", "[1]");
  folder.write("in/resources/b.asset.json", "[1]");
  run();
  // The text ends after two characters, so the complaint below points to column 3.
  folder.write("in/resources/a.asset.json", "[2");
  folder.write("in/resources/b.asset.json", "[2]");
  // The second round shows that a file that failed is not taken for done: the complaint and the
  // exit code come again.
  for (int i = 0; i < 2; i++) {
    EXPECT_THAT(run(), HasSubstr("a.asset.json:1:3"));
    EXPECT_EQ(code, 1);
    // The broken file keeps its last good output, [1], while its neighbour already has the new
    // [2].
    EXPECT_EQ(made("resources/a.asset.json") + made("resources/b.asset.json"), "[1][2]");
  }
}

}  // namespace
