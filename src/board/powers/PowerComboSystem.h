#pragma once

#include "board/kernel/GameBoard.h"
#include "board/powers/Rocket.h"
#include "board/powers/Seeker.h"
#include "board/rules/ISpawnerSystem.h"

namespace DunmereGameBoard {

struct ComboLogicInput {
  Piece* PieceFrom = nullptr;  // the one the player moved
  Piece* PieceTo = nullptr;
  Coord Origin;       // where PieceTo stood
  Coord SwappedFrom;  // where PieceFrom stood
};

// What happens when two power pieces are swapped; one object for one combination.
class IComboLogic {
 public:
  virtual ~IComboLogic() = default;
  virtual void Prepare(const ComboLogicInput& input) = 0;  // before anybody is told
  virtual Step Run() = 0;
};
class IComboLogicWithRocketState {
 public:
  virtual ActiveRocketState* RocketState() const = 0;

 protected:
  ~IComboLogicWithRocketState() = default;
};

enum class PowerPieceComboType : std::int32_t {
  Invalid = 0,
  Magic2Rocket = 1,
  Magic2Seeker = 2,
  Magic2Bomb = 3,
  Magic2Magic = 4,
  Bomb2Rocket = 5,
  Bomb2Seeker = 6,
  Bomb2Bomb = 7,
  Seeker2Rocket = 8,
  Seeker2Seeker = 9,
  Rocket2Rocket = 10,
};
PowerPieceComboType PowerPieceComboTypeOf(std::string_view a, std::string_view b);

// Knows every combination and runs them.
class PowerComboSystem final : public ISystem, public IPowerComboSystem {
 public:
  struct ComboEventInfo {
    IComboLogic* Logic;
    const ComboLogicInput& Input;
  };
  explicit PowerComboSystem(GameBoard& gameBoard);
  void DoCombo(Piece* fromPiece, Piece* toPiece) override;
  bool HasLogicRunning() const { return running_ > 0; }

  engine::Event<const ComboEventInfo&> ComboStarted;
  IRandom& Random;  // of the board's seed; the magic piece draws from it

 private:
  struct ComboDefinition {
    std::string_view type0, type1;
    std::function<IComboLogic*()> CreateLogic;
  };
  const ComboDefinition* FindDefinition(const Piece* a, const Piece* b) const;
  Step RunComboLogic(IComboLogic* logic);

  GameBoard& gameBoard_;
  std::vector<ComboDefinition> definitions_;
  int running_ = 0;
};

// --- settings and states of single combinations ------------------------------------------------------------

class BombComboSettings final : public BoardSettings {
 public:
  void fields(engine::Fields& f) override {
    f("buildupTime", buildupTime), f("blastUnitPerSecond", blastUnitPerSecond), f("blastSize", blastSize);
  }
  float buildupTime = 0.8f, blastUnitPerSecond = 14;
  std::int32_t blastSize = 4;
};
class BombToRocketComboSettings final : public BoardSettings {
 public:
  void fields(engine::Fields& f) override { f("buildupTime", buildupTime); }
  float buildupTime = 0.8f;
};
class BombToBombBusyState final : public IBusyState {};

// A cross of four heads.
class RocketToRocket final : public IComboLogic, public IComboLogicWithRocketState {
 public:
  explicit RocketToRocket(GameBoard& gameBoard) : gameBoard_(gameBoard) {}
  void Prepare(const ComboLogicInput& input) override;
  Step Run() override;
  ActiveRocketState* RocketState() const override { return state_; }

 private:
  GameBoard& gameBoard_;
  ComboLogicInput input_;
  ActiveRocketState* state_ = nullptr;
};

// One large blast after a build-up.
class BombToBomb final : public IComboLogic {
 public:
  explicit BombToBomb(GameBoard& gameBoard)
      : gameBoard_(gameBoard), settings_(SettingsOf<BombComboSettings>(gameBoard)) {}
  void Prepare(const ComboLogicInput& input) override;
  Step Run() override;
  Piece* GetActivePiece() const { return activePiece_; }

 private:
  GameBoard& gameBoard_;
  const BombComboSettings& settings_;
  Piece* activePiece_ = nullptr;
  Coord origin_;
};

// Three rows and three columns.
class BombToRocket final : public IComboLogic, public IComboLogicWithRocketState {
 public:
  explicit BombToRocket(GameBoard& gameBoard)
      : gameBoard_(gameBoard), settings_(SettingsOf<BombToRocketComboSettings>(gameBoard)) {}
  void Prepare(const ComboLogicInput& input) override;
  Step Run() override;
  ActiveRocketState* RocketState() const override { return state_; }
  float BuildupTime() const { return settings_.buildupTime; }

 private:
  GameBoard& gameBoard_;
  const BombToRocketComboSettings& settings_;
  ComboLogicInput input_;
  PieceLocks locks_;  // both pieces, from the swap on
  ActiveRocketState* state_ = nullptr;
};

// Four seekers, or six, each to a target of its own.
class SeekerToSeeker final : public IComboLogic {
 public:
  explicit SeekerToSeeker(GameBoard& gameBoard)
      : gameBoard_(gameBoard), settings_(SettingsOf<SeekerSettings>(gameBoard)) {}
  void Prepare(const ComboLogicInput& input) override { input_ = input; }
  Step Run() override;
  engine::Vec2 GetHoverTargetPositionForSeeker(int seeker, int count) const;

 private:
  GameBoard& gameBoard_;
  const SeekerSettings& settings_;
  ComboLogicInput input_;
};

// The seeker carries the other piece to a target and sets it off there.
class SeekerToAny final : public IComboLogic {
 public:
  explicit SeekerToAny(GameBoard& gameBoard)
      : gameBoard_(gameBoard), settings_(SettingsOf<SeekerSettings>(gameBoard)) {}
  void Prepare(const ComboLogicInput& input) override { input_ = input; }
  Step Run() override;
  Piece *SeekerPiece = nullptr, *PayloadPiece = nullptr;
  ActivatedSeekerState* State = nullptr;

 private:
  GameBoard& gameBoard_;
  const SeekerSettings& settings_;
  ComboLogicInput input_;
};

}  // namespace DunmereGameBoard
