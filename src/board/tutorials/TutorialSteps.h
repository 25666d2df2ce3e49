/*
 * Holds the data of a lesson: an ordered list of steps, described to the engine through fields. A
 * step carries no playing code; its exact class picks the logic that plays it, which is why
 * several classes add nothing to their base. Steps that light part of the screen share the fields
 * of TutorialStepWithOverlay.
 */
#pragma once

#include "board/kernel/LevelData.h"

// The lesson that a level begins with, as its document tells it.
namespace DunmereGameBoard {

using BoardEngine::Coord;

class TutorialStepData {
 public:
  virtual ~TutorialStepData() = default;
  virtual bool HintsEnabled() const { return false; }  // may the board show hints meanwhile?
  virtual void fields(engine::Fields&) {}
};
// A mark without methods of its own: UsesBoosters looks for it with dynamic_cast, so a new step
// that needs boosters has to derive from it too.
class ITutorialStepUsesBoosters {
 public:
  virtual ~ITutorialStepUsesBoosters() = default;
};

class TutorialStepWithOverlay : public TutorialStepData {
 public:
  void fields(engine::Fields& f) override {
    f("delay", Delay), f("foc", FocusedCells), f("inp", InputMask), f("txt", Text), f("hl", Highlights),
        f("dvp", NormalizedVerticalPosition);
  }
  // Delay and Highlights are not copied and keep the values they had.
  void CopyFrom(const TutorialStepWithOverlay& other) {
    FocusedCells = other.FocusedCells;
    InputMask = other.InputMask;
    Text = other.Text;
    NormalizedVerticalPosition = other.NormalizedVerticalPosition;
  }
  float Delay = 0;                  // seconds before anything is shown
  std::vector<Coord> FocusedCells;  // not darkened
  std::vector<Coord> InputMask;     // that the player may use
  std::string Text;
  std::vector<std::string> Highlights;  // parts of the interface that are not darkened
  float NormalizedVerticalPosition = 0;
};
class TutorialStepDialog final : public TutorialStepWithOverlay {};
class TutorialStepGoals final : public TutorialStepWithOverlay {};
class TutorialStepSwap final : public TutorialStepWithOverlay {};
class TutorialStepTapPiece final : public TutorialStepWithOverlay {};
class TutorialStepBooster final : public TutorialStepWithOverlay, public ITutorialStepUsesBoosters {
 public:
  void fields(engine::Fields& f) override {
    // The base adds its own keys; without this call the step would lose its text, cells and delay.
    TutorialStepWithOverlay::fields(f);
    f("bid", BoosterId), f("rp", RequireBoosterPlacement);
  }
  std::string BoosterId;
  bool RequireBoosterPlacement = false;
};
class TutorialStepBattleAttacker final : public TutorialStepWithOverlay {
 public:
  // The player plays on while this step waits for the strike, so hints stay on.
  bool HintsEnabled() const override { return true; }
  void fields(engine::Fields& f) override {
    TutorialStepWithOverlay::fields(f);
    f("pieceId", PieceId);
  }
  std::string PieceId;
};
// A card that introduces a piece.
class TutorialStepIntroducePiece final : public TutorialStepData {
 public:
  void fields(engine::Fields& f) override {
    f("h", Header), f("st", Subtitle), f("d", Description), f("pid", PieceId);
  }
  std::string Header, Subtitle, Description, PieceId;
};

struct TutorialDefinition final : BoardEngine::LevelFeatureData {
  // Played in order; null entries are skipped.
  std::vector<std::shared_ptr<TutorialStepData>> Steps;
  void fields(engine::Fields& f) override { f("steps", Steps); }
  bool UsesBoosters() const;
};

}  // namespace DunmereGameBoard
