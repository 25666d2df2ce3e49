#pragma once

#include "boardview/core/VisualBoard.h"
#include "foundation/composition/Container.h"
#include "play/boosters/BoosterPanel.h"
#include "support/Game.h"

// A level on the screen of the running game.
namespace levelscreen {

DunmereGameBoard::VisualBoard* visuals();  // null between levels
DunmereGameBoard::GameBoard* board();
PlayFlow::InGameBoosterPanel& boosters();
engine::Vec2 boosterButton(const char* booster);
bool idle();  // it waits for any move; a lesson that asks for a certain one is cut off

// All goals are reached, with the last move.
void win();
void sink(std::string_view ship);  // in a duel

// Of a player who knows all that the board could teach him. Before the level begins.
void forgoDynamicLessons();

// Until a level waits for its first move. The play button of the pop-up before it is pressed, and what a
// chest asks for on the way.
testing::AssertionResult enter(Game& game, int mostFrames = 1200);
// Presses only what a chest asks for.
testing::AssertionResult collectUntil(Game& game, const std::function<bool()>& condition,
                                      int mostFrames = 1200);

// The tabs without which there is no home screen, for a game that the test composes by itself.
void addHomeTabs(DIContainer& container);

}  // namespace levelscreen
