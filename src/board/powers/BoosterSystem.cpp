/*
 * Keeps the list of boosters and starts them by id. TriggerBooster finds the logic in the
 * registry, lets it act or fill in a coroutine, gives that coroutine to the board and then tells
 * listeners through BoosterStarted. The free and exclusive settings only answer queries; setting
 * either raises BoosterAvailabilityChanged.
 */
#include "board/powers/BoosterSystem.h"

#include <algorithm>

#include "board/powers/BoosterLogics.h"

namespace DunmereGameBoard {

TYPE(BoosterSettings)

namespace BoosterLogicRegistry {

const std::vector<const IBoosterLogic*>& All() {
  // Built once, on the first call. Of two boosters with one id the first stays: A, B, A gives A, B
  // and one logged error.
  static const std::vector<const IBoosterLogic*> all = [] {
    std::vector<const IBoosterLogic*> boosters;
    for (const IBoosterLogic* logic : BoosterTypes::InOrder()) {
      auto same = [&](const IBoosterLogic* other) { return other->Id() == logic->Id(); };
      if (std::any_of(boosters.begin(), boosters.end(), same))
        engine::logError("Multiple boosters implementing type " + std::string(logic->Id()));
      else
        boosters.push_back(logic);
    }
    return boosters;
  }();
  return all;
}

std::vector<std::string> BoosterIds() {
  std::vector<std::string> ids;
  for (const IBoosterLogic* logic : All()) ids.emplace_back(logic->Id());
  return ids;
}

std::vector<std::string> BoosterNames() {
  std::vector<std::string> names;
  for (const IBoosterLogic* logic : All()) names.emplace_back(logic->Name());
  return names;
}

const IBoosterLogic* TryGetBooster(std::string_view id) {
  for (const IBoosterLogic* logic : All())
    if (logic->Id() == id) return logic;
  return nullptr;
}

}  // namespace BoosterLogicRegistry

void BoosterSystem::TriggerBooster(std::string_view boosterID, Coord target) {
  const IBoosterLogic* booster = BoosterLogicRegistry::TryGetBooster(boosterID);
  // An unknown id does nothing and raises no event. It is for the caller to ask CanRunAt and
  // IsBoosterAllowed first.
  if (!booster) return;
  Step logic;
  std::shared_ptr<IBoosterStateData> stateData;
  booster->RunAt(gameBoard_, target, logic, stateData);
  if (logic) gameBoard_.RunLogic(std::move(logic));
  BoosterStarted(*booster, target, stateData);
}

void BoosterSystem::SetExclusiveBooster(std::string boosterId) {
  exclusiveBooster_ = std::move(boosterId);
  BoosterAvailabilityChanged();
}

void BoosterSystem::MakeBoosterFree(const std::string& boosterId, bool isFree) {
  if (isFree)
    freeBoosters_.insert(boosterId);
  else
    freeBoosters_.erase(boosterId);
  BoosterAvailabilityChanged();
}

}  // namespace DunmereGameBoard
