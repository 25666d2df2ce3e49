#pragma once

#include "board/kernel/GameBoard.h"

// Plays whole levels through the board's input, without a screen.
namespace play {

struct Move {
  DunmereGameBoard::SwapInputInfo info;
  int value;  // pieces it clears at once, weighted towards the goals
};
// Every swap that makes a match or combines power pieces, and every tap on one.
std::vector<Move> validMoves(DunmereGameBoard::GameBoard& board);

// The lavish one plays at random, too, but waits for a hint, takes boosters, and makes moves while pieces
// still fall; whenever the board rests he looks whether all is in order.
enum class Player { Random, Greedy, Lavish };
struct Result {
  bool won = false, ended = false;
  int movesLeft = 0, ticks = 0;
  int idle = 0;                   // ticks without any move at the end
  std::string faults;             // of the board or its goals; the level stops at the first
  std::uint64_t fingerprint = 0;  // of every piece after every tick
  std::vector<std::pair<int, DunmereGameBoard::SwapInputInfo>> moves;  // each with the ticks before it
};
// All stages of a level, with the moves of one. Devices differ in how many steps of the board make a frame.
Result level(const std::shared_ptr<const BoardEngine::LevelData>& document, std::int32_t seed, Player player,
             int stepsPerFrame = 1);

// Every log line but a plain one; only that a dying piece is hit again may be told, and that a board that
// rises carried a busy piece along.
bool isComplaint(engine::LogType type, std::string_view text);

// The game's own levels by their name, or the number in it, and their places in the order of play.
std::shared_ptr<const BoardEngine::LevelData> document(const std::string& name);
std::shared_ptr<const BoardEngine::LevelData> document(int number);
std::vector<std::string> names();  // of all, in that order
int place(const std::string& name);
int place(int number);

}  // namespace play
