#pragma once

#include "board/powers/PowerComboSystem.h"
#include "board/powers/PowerPieces.h"
#include "board/rules/GravityFallLogic.h"
#include "board/rules/MatchingSystem.h"

namespace DunmereGameBoard {

// Colour wheel: strikes every piece of one colour.
class Magic final : public PieceComponent {
 public:
  void PieceInitialized(Piece& piece) const override;
  void fields(engine::Fields& f) override {
    f("attackDuration", attackDuration), f("searchForTargetsDuration", searchForTargetsDuration);
    f("searchForTargetsInterval", searchForTargetsInterval),
        f("searchForGravityTargetsInterval", searchForGravityTargetsInterval);
    f("maxDelayBetweenTargets", maxDelayBetweenTargets), f("delayBeforeDetonating", delayBeforeDetonating);
    f("delayBetweenColorCheck", delayBetweenColorCheck),
        f("delayBeforeSearchingForTargets", delayBeforeSearchingForTargets);
    f("idToTarget", idToTarget), f("fallbackColor", fallbackColor);
  }
  float attackDuration = 0;            // from the first search to the strike
  float searchForTargetsDuration = 0;  // how long new targets may still join
  float searchForTargetsInterval = 0, searchForGravityTargetsInterval = 0;
  float maxDelayBetweenTargets = 0, delayBeforeDetonating = 0;  // of its combinations
  float delayBetweenColorCheck = 0, delayBeforeSearchingForTargets = 0;
  std::string idToTarget;
  MatchColors fallbackColor = MatchColors::Red;

 private:
  Step DeathSequence(Piece* piece) const;
};

// Pieces still falling that the magic piece already follows, and for how long.
class MagicGravityTargets {
 public:
  bool Contains(const Piece* piece) const { return Find(piece) != nullptr; }
  void Add(Piece* piece) {
    if (!Contains(piece)) following_.push_back({piece, 0});
  }
  void Remove(const Piece* piece) {
    std::erase_if(following_, [piece](const Followed& f) { return f.piece == piece; });
  }
  void AddAll(const std::vector<Piece*>& pieces) {
    for (Piece* p : pieces) Add(p);
  }
  void RemoveAll(const std::vector<Piece*>& pieces) {
    for (const Piece* p : pieces) Remove(p);
  }
  std::vector<Piece*> GetAllTargets() const;
  float GetTimeSinceItTargetedFallingPiece(const Piece* piece) const {
    const Followed* f = Find(piece);
    return f ? f->time : 0;
  }
  void Update(float deltaTime) {
    for (Followed& f : following_) f.time += deltaTime;
  }

 private:
  struct Followed {
    Piece* piece;
    float time;
  };
  const Followed* Find(const Piece* piece) const;
  std::vector<Followed> following_;
};

// The presentation draws rays, outlines and shakes from it.
class ActivatedMagicState final : public IBusyState {
 public:
  struct DelayedSwap {
    Piece* piece;
    float delay;
  };
  Coord origin;
  float searchForTargetsDuration = 0, attackTime = 0;  // left
  std::vector<Piece*> targets;
  std::vector<Piece*> attachmentTargets;              // of a combination: held by something above them
  std::vector<DelayedSwap> willSwapTargetsWithDelay;  // of a combination: delay from the pass that found them
  MagicGravityTargets gravityTargets;
};
// On a power piece that a magic combination made and has not set off yet.
class ControlledByMagicBusyState final : public IBusyState {};

class ITargetSelector {
 public:
  virtual std::vector<Piece*> FindTargets(std::string_view idToTarget, MatchColors colors) const = 0;

 protected:
  ~ITargetSelector() = default;
};
class TargetSelectorOfColor final : public ITargetSelector {
 public:
  explicit TargetSelectorOfColor(const GameBoardBase& board) : board_(board) {}
  std::vector<Piece*> FindTargets(std::string_view idToTarget, MatchColors colors) const override;

 private:
  const GameBoardBase& board_;
};

namespace MagicUtility {
enum class HitOrder : std::int32_t { Unsorted = 0, TopToBottom = 1 };
}

// Which pieces one activation has found, and which falling ones it waits for.
class MagicTargets {
 public:
  MagicTargets(GameBoardBase& board, const ITargetSelector& selector, std::string idToTarget,
               MatchColors colors, IRandom* shuffleRandom, MagicUtility::HitOrder hitOrder)
      : gravityLocks_(board.Make<PieceLocks>()),
        selector_(selector),
        idToTarget_(std::move(idToTarget)),
        colors_(colors),
        random_(shuffleRandom),
        hitOrder_(hitOrder) {}
  MagicTargets(const MagicTargets&) = delete;

  void PreFindNewGravityTargets();
  std::vector<Piece*> FindNewTargets();
  bool IsWaitingForTargets();
  void Release() { gravityLocks_->ReleaseAllLockedPieces(); }
  static void SortHits(std::vector<Piece*>& pieces, MagicUtility::HitOrder hitOrder);

  std::vector<Piece*> preFoundGravityTargets;
  bool AllowSearchingForNewTargets = true;

 private:
  struct Stopping {
    GravityBusyState* state;
    Piece* piece;
    engine::ScopedToken stopped;
  };
  bool IsStopping(const GravityBusyState* state) const;
  void Follow(Piece* piece, GravityBusyState* state);
  void GravityPieceWasForceStopped(GravityBusyState* state);

  PieceLocks* gravityLocks_;
  const ITargetSelector& selector_;
  std::string idToTarget_;
  MatchColors colors_;
  IRandom* random_;
  MagicUtility::HitOrder hitOrder_;
  std::set<const Piece*> foundTargets_;
  std::vector<Stopping> stopping_;
  std::vector<Piece*> gravityReadyTargets_;
};

namespace MagicUtility {

struct Actions {
  std::function<void(Coord)> lockTarget;
  std::function<void(Piece*)> swap;    // of a combination, when a target's delay has passed
  std::function<void(Piece*)> attack;  // at the strike
};

// The magic piece searches for a while, then strikes all it has found at once.
Step AttackAllOfColor(Piece* piece, Coord coord, const Magic& magic, Actions actions,
                      const ITargetSelector& selector, IRandom* random);
// The same for a combination: swaps its targets one by one.
Step SwapAllOfColor(Piece* piece, Coord coord, const Magic& magic, Actions actions,
                    const ITargetSelector& selector, HitOrder hitOrder, IRandom* random);

}  // namespace MagicUtility

class MagicToMagicComboSettings final : public BoardSettings {
 public:
  void fields(engine::Fields& f) override {
    f("magicToMagicAttackInterval", magicToMagicAttackInterval),
        f("magicToMagicSetupDuration", magicToMagicSetupDuration);
    f("magicToMagicBlockSpawningDuration", magicToMagicBlockSpawningDuration);
  }
  float magicToMagicAttackInterval = 0;  // between two rings
  float magicToMagicSetupDuration = 3, magicToMagicBlockSpawningDuration = 0.2f;
};

// Every piece of a colour becomes a power piece of the partner's kind; then all go off.
class MagicToAny final : public IComboLogic {
 public:
  static constexpr float staggerMagicHitDelay = 0.03f;
  MagicToAny(GameBoard& gameBoard, bool staggerHits, MagicUtility::HitOrder hitOrder,
             std::vector<std::string> randomPayloadIDPool)
      : gameBoard_(gameBoard),
        random_(*gameBoard.CreateRandom()),
        staggerHits_(staggerHits),
        hitOrder_(hitOrder),
        payloadIds_(std::move(randomPayloadIDPool)),
        selector_(gameBoard) {}
  void Prepare(const ComboLogicInput& input) override { input_ = input; }
  Step Run() override;
  Piece* MagicPiece() const {
    return input_.PieceFrom->GetComponent<Magic>() ? input_.PieceFrom : input_.PieceTo;
  }

 private:
  void CreatePayload(Coord at);
  void Swap(Piece* piece);

  GameBoard& gameBoard_;
  IRandom& random_;
  bool staggerHits_;
  MagicUtility::HitOrder hitOrder_;
  std::vector<std::string> payloadIds_;  // one at random; else the partner's own
  TargetSelectorOfColor selector_;
  ComboLogicInput input_;
  std::string partnerId_;
  PieceLocks locks_;
  std::vector<Piece*> piecesToHit_;
};

enum class MagicToMagicState : std::int32_t { Starting = 0, Combining = 1, Executing = 2 };

// Hits the whole board, ring by ring.
class MagicToMagic final : public IComboLogic {
 public:
  explicit MagicToMagic(GameBoard& gameBoard)
      : gameBoard_(gameBoard), settings_(SettingsOf<MagicToMagicComboSettings>(gameBoard)) {}
  void Prepare(const ComboLogicInput& input) override { Input = input; }
  Step Run() override;
  MagicToMagicState State = MagicToMagicState::Starting;
  ComboLogicInput Input;

 private:
  GameBoard& gameBoard_;
  const MagicToMagicComboSettings& settings_;
  PieceLocks locks_;
};

// Picks the colour for magic pieces that have none, and keeps a colour whole while one works on it.
class MagicColorPickerSystem final : public ISystem, public ITickableSystem {
 public:
  MagicColorPickerSystem(const Cells& cells, const PieceDefinitions& definitions, MatchingSystem& matching);
  void Tick() override;
  void LockColor(MatchColors color);
  void ReleaseColor(MatchColors color);
  static bool ShouldIgnoreClusterPiece(const Piece* piece, MatchColors colorToIgnore);

  MatchColors MostFrequentAvailableColor = MatchColors::None;

 private:
  struct Counted {
    MatchColors color;
    std::int32_t count = 0;
    bool targeted = false;
    IgnoreClusterPieceCondition ignore;
  };
  Counted* Find(MatchColors color);

  const Cells& cells_;
  MatchingSystem& matching_;
  const PieceDefinition* target_ = nullptr;  // what it counts
  std::vector<Counted> colors_;              // one for each single colour, never resized
  float delayBetweenColorCheck_ = 1, currentTimer_ = 0;
};

}  // namespace DunmereGameBoard
