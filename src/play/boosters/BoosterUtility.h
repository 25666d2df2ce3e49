/*
 * Declares the link between the booster interface that the level flow uses and the systems of one
 * board at a time. An instance is built with the input mapping, then needs SetGameBoard for the
 * board and InjectBoosterDefinitions for the lock state.
 */
#pragma once

#include "boardview/core/IGameBoardInputMapping.h"
#include "play/boosters/Boosters.h"

namespace DunmereGameBoard {

class BoosterSystem;
class GameBoard;
class IGoalsTracker;

// Lets the player place boosters with a finger, on the board of the stage that is being played.
class BoosterUtility final : public PlayFlow::IBoosterUtility {
 public:
  // The mapping is kept by reference and has to outlive this object.
  explicit BoosterUtility(const IGameBoardInputMapping& inputMapping) : inputMapping_(inputMapping) {}
  void SetGameBoard(GameBoard& newGameBoard);

  std::vector<std::string> AllBoosterTypes() const override;
  std::vector<std::string> AllBoosterNames() const override;
  Step TryPlaceAndRunBooster(std::string boosterId, PlayFlow::IBoosterResultHandler* handler) override;
  const IBoosterLogic* TryGetBooster(std::string_view type) const override;
  std::vector<BoardEngine::Coord> GetValidLocations(const IBoosterLogic& boosterLogic) const override;
  bool IsBoosterAllowed(std::string_view boosterId) const override;
  bool IsBoosterFree(std::string_view boosterId) const override;
  bool IsBoosterLocked(std::string_view boosterId) const override;
  void TriggerBoosterFlowStarted() override;
  void InjectBoosterDefinitions(const PlayFlow::BoosterDefinitionList& boosterDefinitions) override {
    // Copies the list but shares the definitions in it, so entries added to the caller's list
    // later are not seen.
    boosterDefinitions_ = boosterDefinitions;
  }

 private:
  const IGameBoardInputMapping& inputMapping_;
  // These three stay null until SetGameBoard and are not owned.
  GameBoard* gameBoard_ = nullptr;
  BoosterSystem* boosterSystem_ = nullptr;
  IGoalsTracker* goalsTracker_ = nullptr;
  PlayFlow::BoosterDefinitionList boosterDefinitions_;
  // Declared last and so destroyed first, while the members above still exist.
  engine::ScopedToken availabilityChanged_;
};

}  // namespace DunmereGameBoard
