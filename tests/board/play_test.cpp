#include <fmt/format.h>
#include <gtest/gtest.h>

#include <atomic>
#include <cstdlib>
#include <map>
#include <random>
#include <thread>

#include "board/rules/ISpawnerSystem.h"
#include "board/rules/PortalSystem.h"
#include "engine/core/Environment.h"
#include "engine/core/Errors.h"
#include "support/LevelPlay.h"
#include "support/TextBoard.h"

using namespace DunmereGameBoard;

// Whole levels of the game, without a screen. With DUNMERE_LONG set there are thousands.
namespace {

bool isLong() {
  return std::getenv("DUNMERE_LONG") != nullptr;
}

struct Game {
  std::string level;
  int seed;
  play::Player player;
  play::Result result;
};
using Document = std::shared_ptr<const BoardEngine::LevelData>;

// A level that no designer would draw: holes, ledges that hold pieces up, columns fed through portals only.
Document oddDocument(const std::string& name) {
  const int seed = std::stoi(name);
  std::mt19937 random(static_cast<unsigned>(seed));
  constexpr int size = 8;
  std::string drawing;
  for (int i = 0; i < size * size; ++i) {
    drawing += i % size == 3 ? '#' : "#RGBYPRGBYP"[random() % 11];
    if (i % size == size - 1) drawing += '\n';
  }
  auto document =
      TextBoard::Document(drawing, {.moves = 12, .goals = R"({"id":"n","pg":999,"c":1})", .spawner = true});
  auto& cells = document->Board.Cells;
  for (auto& cell : cells)
    if (random() % 12 == 0) cell.Traits.push_back(std::make_shared<CellTraitBlockDownwardsGravity>());
  for (int x = 0; x < 3 && seed % 2; ++x) {  // from the foot of one half to the head of the other
    auto portal = [&](int column, int row, PortalType type) {
      for (auto& cell : cells)
        if (cell.X == column && cell.Y == row) {
          auto trait = std::make_shared<CellTraitPortal>();
          trait->Type = type;
          trait->PortalId = x / 2;
          cell.Traits = {trait};
        }
    };
    portal(x, 0, PortalType::Source);
    portal(size - 1 - x, size - 1, PortalType::Destination);
  }
  auto& spawner =
      static_cast<SpawningConfiguration&>(*document->LevelSubDatas["SpawnC"]).SpawnerCollection.All[0];
  spawner.SpawnCoords.clear();  // wherever a column begins
  for (auto& cell : cells) spawner.SpawnCoords.push_back(cell.Pos());
  if (seed % 5 == 0) {
    auto gravity = std::make_shared<GravityFeatureData>();
    gravity->Direction = GravityDirectionOptions::Up;
    document->SetData(gravity);
  }
  return document;
}

// A level of the game with three times its moves.
Document longerDocument(const std::string& name) {
  auto document = std::make_shared<LevelData>(*play::document(name));
  auto basics = std::make_shared<LevelBasicData>(*document->GetData<LevelBasicData>());
  basics->Moves *= 3;
  document->SetData(basics);
  return document;
}

// One level on the calling thread.
void playOne(Game& game, const Document& document) {
  engine::Environment own;
  std::string errors;
  own.log = [&errors](engine::LogType type, std::string_view text, std::string_view) {
    if (play::isComplaint(type, text)) errors += fmt::format("{}; ", text);
  };
  engine::Environment::Use use(own);
  try {
    game.result = play::level(document, game.seed, game.player);
  } catch (const std::exception& error) {
    game.result.faults = error.what();
  }
  game.result.faults += errors;
}

// Plays them all on several threads and expects each to end without a fault.
void playAll(std::vector<Game>& games, Document (*document)(const std::string&) = play::document) {
  engine::resources::open("build/content");
  std::map<std::string, Document> documents;  // loading is for one thread
  for (const Game& game : games)
    if (auto& known = documents[game.level]; !known) known = document(game.level);
  auto playAt = [&](std::size_t i) { playOne(games[i], documents.at(games[i].level)); };
  playAt(0);  // loads the rest of what boards share
  std::atomic<std::size_t> next = 1;
  auto work = [&] {
    for (std::size_t i; (i = next++) < games.size();) playAt(i);
  };
  std::vector<std::thread> threads;
  for (unsigned i = 1; i < std::min(std::thread::hardware_concurrency(), 4u); ++i) threads.emplace_back(work);
  work();
  for (auto& thread : threads) thread.join();
  for (const Game& g : games)
    EXPECT_TRUE(g.result.ended && g.result.faults.empty())
        << g.level << " seed " << g.seed << ": " << g.result.faults;
}

}  // namespace

TEST(Play, RandomMovesBringEveryLevelToItsEnd) {
  const auto names = play::names();
  std::vector<Game> games;
  for (int i = 0; i < (isLong() ? 10000 : 200); ++i)
    games.push_back({names[static_cast<std::size_t>(i) % names.size()], i + 1, play::Player::Random, {}});
  playAll(games);
}

TEST(Play, EveryBoardIsInOrderWheneverItRests) {
  std::vector<Game> games;
  for (const std::string& name : play::names())
    for (int seed = 1; seed <= (isLong() ? 100 : 1); ++seed)
      games.push_back({name, seed, play::Player::Lavish, {}});
  playAll(games);
}

TEST(Play, OddBoardsStaySoundToo) {
  std::vector<Game> games;
  for (int i = 1; i <= (isLong() ? 3000 : 60); ++i)
    games.push_back({std::to_string(i), i, play::Player::Random, {}});
  playAll(games, oddDocument);
}

TEST(Play, SameSeedAndMovesGiveTheSameBoardTickForTick) {
  std::vector<Game> games;
  for (const char* level : {"Level003", "Level010", "Battle001", "Duel001", "Jellyfish001", "Crab001"})
    for (int time = 0; time < 2; ++time) games.push_back({level, 7, play::Player::Random, {}});
  playAll(games);
  for (std::size_t i = 0; i < games.size(); i += 2)
    EXPECT_EQ(games[i].result.fingerprint, games[i + 1].result.fingerprint);
  EXPECT_NE(games[0].result.fingerprint, games[2].result.fingerprint);
}

// All are there to be won, the hard ones not at once by everybody. The long test prints them in order of
// play.
TEST(Play, EveryLevelCanBeWon) {
  const int seeds = isLong() ? 200 : 2;
  const auto names = play::names();
  std::vector<Game> games;
  for (const std::string& name : names)
    for (int seed = 1; seed <= seeds; ++seed) games.push_back({name, 1000 + seed, play::Player::Greedy, {}});
  playAll(games);
  std::map<std::string, int> won;
  for (const Game& g : games) won[g.level] += g.result.won;
  EXPECT_EQ(won[names.front()], seeds);
  if (!isLong()) {  // who lost both times wins with more moves; but in a duel his ship may sink
    std::vector<Game> again;
    for (const std::string& name : names)
      if (!won[name] && !name.starts_with("Duel")) again.push_back({name, 1, play::Player::Greedy, {}});
    if (!again.empty()) playAll(again, longerDocument);
    for (const Game& g : again) EXPECT_TRUE(g.result.won) << g.level;
    return;
  }
  for (std::size_t i = 0; i < names.size(); ++i) {
    const int wins = won[names[i]] * 100 / seeds;
    fmt::print("| place {:2} | {:12} | {:3} of 100 won |\n", i + 1, names[i], wins);
    bool hard = play::document(names[i])->GetData<LevelBasicData>()->Difficulty != LevelDifficulty::Normal;
    EXPECT_GE(wins, hard ? 20 : 50) << names[i];  // people see more than this player
    EXPECT_LE(wins, hard ? 80 : 100) << names[i];
  }
}
