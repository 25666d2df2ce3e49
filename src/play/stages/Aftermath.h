/*
 * Declares the bonus phase after a win and the interfaces through which other code takes part in
 * it. The factory builds an Aftermath and announces it through AftermathCreated, so that visuals
 * can subscribe to its events and set a placement animation. Whoever holds it then calls Run, and
 * Skip to shorten it. The responder is told of hits directly, while other listeners use the
 * events.
 */
#pragma once

#include "engine/scene/Object.h"
#include "play/stages/LevelStage.h"

namespace DunmereGameBoard {
class IVisualLevelAttempt;
}

// What follows the winning of a level's last stage, before its result is shown.
namespace play {

class IPlacePowerPieceAnimation {
 public:
  virtual Step Animate(Coord endPosition) = 0;  // played before a placed piece shows in its cell

 protected:
  // Protected and not virtual: an implementation can't be deleted through this interface, so its
  // ownership stays elsewhere.
  ~IPlacePowerPieceAnimation() = default;
};

class IAftermathFlyingAnimation {
 public:
  virtual Step Animate(engine::Place* parent, engine::Vec3 localStartPosition,
                       engine::Vec3 localEndPosition) = 0;
  // Played after Animate has finished. AftermathFlyingAnimation destroys its object when this
  // ends, so the pointer isn't to be used afterwards.
  virtual Step Impact() = 0;

 protected:
  ~IAftermathFlyingAnimation() = default;
};
class IAftermathVisualResponder {
 public:
  virtual engine::RectPlace* CreateAftermathReward() = 0;
  // May return null, in which case the reward widget shows no flight for that piece.
  virtual IAftermathFlyingAnimation* CreateAftermathFlyingReward() = 0;

 protected:
  ~IAftermathVisualResponder() = default;
};

class IAftermath {
 public:
  virtual ~IAftermath() = default;
  virtual IAftermathVisualResponder* VisualResponder() const = 0;  // may be none
  virtual Step Run() = 0;
  virtual void Skip() = 0;
  virtual void SetPlacePowerPieceAnimation(IPlacePowerPieceAnimation* animation) = 0;
  engine::Event<std::int32_t> MoveTransformedIntoPowerPiece;  // moves left, this one included
  // Raised right after the responder has been told, also for pieces that a skip left undetonated.
  engine::Event<Piece*> PowerPieceDetonated;
};
class IAftermathResponder {
 public:
  virtual void LevelWon(ILevelStage& lastStage) = 0;  // at once, seconds before its aftermath
  virtual void AftermathStarted(IAftermath& aftermath, ILevelStage& levelStage) = 0;
  virtual void PowerPieceDetonated(Piece* powerPiece) = 0;

 protected:
  ~IAftermathResponder() = default;
};

class Aftermath final : public IAftermath, public IPlacePowerPieceAnimation {
 public:
  Aftermath(ILevelStage& levelStage, IAftermathResponder* responder,
            IAftermathVisualResponder* visualResponder)
      : stage_(levelStage),
        responder_(responder),
        visualResponder_(visualResponder),
        random_(levelStage.Random()) {}
  IAftermathVisualResponder* VisualResponder() const override { return visualResponder_; }
  Step Run() override;
  // Just sets a flag, which the running coroutines see when they next test it; it isn't cleared
  // again.
  void Skip() override { skipRequested_ = true; }
  void SetPlacePowerPieceAnimation(IPlacePowerPieceAnimation* animation) override { animation_ = animation; }
  // The fallback when no animation is set: it finishes at once, so the piece appears without a
  // flight.
  Step Animate(Coord) override { co_return; }

  // The bonus: every move left becomes a power piece, and then all of them go off.
  Step TransformMovesToPowerPieces();
  Step DetonatePowerPieces();

 private:
  Step WaitOrSkip(float delay);
  Step PlaceOne(std::int32_t index, std::int32_t movesLeft);
  Step FlyTo(Coord at);
  void Report(Piece* piece);

  ILevelStage& stage_;
  IAftermathResponder* responder_;
  IAftermathVisualResponder* visualResponder_;
  QuellarModules::Random::IRandom& random_;
  // Not owned; null means that Aftermath itself serves as the animation.
  IPlacePowerPieceAnimation* animation_ = nullptr;
  bool skipRequested_ = false;
};

class IAftermathFactory {
 public:
  virtual ~IAftermathFactory() = default;
  virtual std::unique_ptr<IAftermath> Create(ILevelStage& levelStage, IVisualLevelAttempt& visualLevelAttempt,
                                             IAftermathResponder* responder,
                                             IAftermathVisualResponder* visualResponder) = 0;
  engine::Event<IAftermath&> AftermathCreated;
};
class AftermathFactory final : public IAftermathFactory {
 public:
  std::unique_ptr<IAftermath> Create(ILevelStage& levelStage, IVisualLevelAttempt&,
                                     IAftermathResponder* responder,
                                     IAftermathVisualResponder* visualResponder) override {
    auto aftermath = std::make_unique<Aftermath>(levelStage, responder, visualResponder);
    // Announced before the caller gets it, so listeners are in place before Run is called. The
    // reference stays good afterwards, since moving the unique_ptr doesn't move the object.
    AftermathCreated(*aftermath);
    return aftermath;
  }
};

}  // namespace play
