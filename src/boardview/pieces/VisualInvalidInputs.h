/*
 * Lets pieces react to taps that are no move. VisualInvalidInputs listens to the board and calls
 * one of the two interfaces on the tapped piece. The two components here answer with a shake about
 * z, a fiber that each of them steps in its own frame().
 */
#pragma once

#include <optional>

#include "boardview/core/VisualSystem.h"

namespace DunmereGameBoard {

// The members bear the names of their types, which is why the types are written with their
// namespaces.
struct InvalidTapVisualsInfo {
  BoardEngine::Coord Coord;
  DunmereGameBoard::VisualBoard* VisualBoard = nullptr;
};

// How a piece shows that a tap on it was no move.
class ICustomInvalidTapVisuals {
 public:
  virtual void VisualizeInvalidTap() = 0;

 protected:
  ~ICustomInvalidTapVisuals() = default;
};

// For reactions that need the tapped cell or the board; it takes precedence over the plain
// interface.
class ICustomInvalidTapVisualsWithInfo {
 public:
  virtual void VisualizeInvalidTap(const InvalidTapVisualsInfo& info) = 0;

 protected:
  ~ICustomInvalidTapVisualsWithInfo() = default;
};

class VisualInvalidInputs final : public VisualSystem {
 public:
  void OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) override;
};

// Turns a place along the curve, then puts it back.
Step ShakeAboutZ(Ref<Place> pivot, Vec3 rest, Curve zEuler, float duration);

// Shakes its own place; the curve spans the whole duration, with its input running from 0 to 1.
class InvalidInputShake final : public Component, public ICustomInvalidTapVisuals {
 public:
  void fields(engine::Fields& f) override { f("zEulerCurve", zEulerCurve), f("duration", duration); }
  void frame() override {
    if (!fiber_.IsTerminated()) fiber_.Step();
  }
  void VisualizeInvalidTap() override {
    fiber_.Start(ShakeAboutZ(place(), place()->euler(), zEulerCurve, duration));
  }
  Curve zEulerCurve;
  float duration = 0;

 private:
  Fiber fiber_;
};

// Shakes a chosen pivot instead of its own place. shakePivot must be set before the first tap,
// which reads its angles.
class MultiCellInvalidInputVisuals final : public Component, public ICustomInvalidTapVisuals {
 public:
  void fields(engine::Fields& f) override {
    f("shakePivot", shakePivot), f("eulerShakeZCurve", eulerShakeZCurve),
        f("eulerShakeZDuration", eulerShakeZDuration);
  }
  void frame() override {
    if (!fiber_.IsTerminated()) fiber_.Step();
  }
  void VisualizeInvalidTap() override {
    // Remembered at the first tap, before anything has turned: a tap in mid-shake then still ends
    // at the resting angle and not at a tilted one.
    if (!initialEuler_) initialEuler_ = shakePivot->euler();
    fiber_.Start(ShakeAboutZ(shakePivot, *initialEuler_, eulerShakeZCurve, eulerShakeZDuration));
  }
  Ref<Place> shakePivot;
  Curve eulerShakeZCurve;
  float eulerShakeZDuration = 0;

 private:
  std::optional<Vec3> initialEuler_;
  Fiber fiber_;
};

}  // namespace DunmereGameBoard
