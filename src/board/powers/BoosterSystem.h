#pragma once

#include <memory>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "board/kernel/GameBoard.h"

namespace DunmereGameBoard {

// What a booster tells its presentation beyond the place where it runs.
class IBoosterStateData {
 public:
  virtual ~IBoosterStateData() = default;
};

// One kind of booster: a one-shot effect on the board. It keeps nothing between two uses.
class IBoosterLogic {
 public:
  virtual ~IBoosterLogic() = default;
  virtual std::string_view Id() const = 0;
  virtual std::string_view Name() const = 0;
  virtual bool ShouldHideBoosterPanelWhenRunning() const { return false; }
  virtual bool CanRunAt(const GameBoard& board, Coord at) const { return true; }
  // `logic` runs in pace with the board; either may stay empty.
  virtual void RunAt(GameBoard& board, Coord at, Step& logic,
                     std::shared_ptr<IBoosterStateData>& stateData) const = 0;
  virtual bool RequiresPosition() const { return false; }
  virtual float CoolDownDelay() const = 0;  // seconds before the panel is used again
};

// Every booster there is, in a fixed order.
namespace BoosterLogicRegistry {
const std::vector<const IBoosterLogic*>& All();
std::vector<std::string> BoosterIds();
std::vector<std::string> BoosterNames();
const IBoosterLogic* TryGetBooster(std::string_view id);  // none for an unknown id
}  // namespace BoosterLogicRegistry

// Sets boosters off on its board, and knows which of them a lesson gives away or insists on.
class BoosterSystem final : public ISystem {
 public:
  explicit BoosterSystem(GameBoard& gameBoard) : gameBoard_(gameBoard) {}

  void TriggerBooster(std::string_view boosterID, Coord target);
  void SetExclusiveBooster(std::string boosterId);  // empty: none
  bool IsBoosterAllowed(std::string_view boosterId) const {
    return exclusiveBooster_.empty() || exclusiveBooster_ == boosterId;
  }
  void MakeBoosterFree(const std::string& boosterId, bool isFree);
  bool IsBoosterFree(std::string_view boosterId) const { return freeBoosters_.contains(boosterId); }
  void InvokeBoosterPlacementFlowStarted(std::string_view boosterID) {
    BoosterPlacementFlowStarted(BoosterLogicRegistry::TryGetBooster(boosterID));
  }
  void InvokeBoosterFlowStarted() { BoosterFlowStarted(); }

  engine::Event<const IBoosterLogic&, Coord, const std::shared_ptr<IBoosterStateData>&> BoosterStarted;
  engine::Event<const IBoosterLogic*> BoosterPlacementFlowStarted;  // none for an unknown booster
  engine::Event<> BoosterFlowStarted;
  engine::Event<> BoosterAvailabilityChanged;

 private:
  GameBoard& gameBoard_;
  std::set<std::string, std::less<>> freeBoosters_;
  std::string exclusiveBooster_;
};

class BoosterSettings final : public BoardSettings {
 public:
  void fields(engine::Fields& f) override {
    f("CrossDelayBeforeHittingTiles", CrossDelayBeforeHittingTiles),
        f("CrossDelayBetweenHittingTiles", CrossDelayBetweenHittingTiles),
        f("BlownPieceGravity", BlownPieceGravity);
  }
  float CrossDelayBeforeHittingTiles = 0.5f, CrossDelayBetweenHittingTiles = 0.2f;
  engine::Vec3 BlownPieceGravity{0, -20, 0};
};

// A piece with it falls off the board when it is broken.
class BoosterFallOffBoardState final : public State<BoosterFallOffBoardState> {
 public:
  bool SameValues(const BoosterFallOffBoardState& o) const {
    engine::Vec2 d = Velocity - o.Velocity;
    return d.x * d.x + d.y * d.y < 9.99999944e-11f;
  }
  engine::Vec2 Velocity{1, 1};
};

}  // namespace DunmereGameBoard
