/*
 * Declares the pictures of goals, the copies that fly to the goal panel, and the system and pool
 * that run them. A flying kind implements Animate and reports through Done, which is what moves
 * the panel's count. The system reaches the panel only through ICollectGoalPanel, and the pool
 * keeps finished pieces switched off for the next request with the same id.
 */
#pragma once

#include "board/piecevisuals/SkeletalExtensions.h"
#include "board/rules/Goals.h"
#include "board/view/core/Movement.h"
#include "engine/canvas/Image.h"

namespace DunmereGameBoard {

class VisualAnimatingGoalPiece;

// The picture of one kind of goal.
class VisualGoalPiece : public Component {
 public:
  void fields(engine::Fields& f) override { f("pieceReference", pieceReference); }
  const std::string& Id() const { return pieceReference; }
  // A flying piece from the pool gets this again before each flight, so it has to cope with state
  // from the last one.
  virtual void Initialize(MatchColors colors) = 0;
  virtual void InitializedFromVisualPiece(VisualPiece*) {}  // before a flight, with the collected piece
  // The pool switches a reused piece on and a released one off with these two.
  virtual void Enable() { object()->setActive(true); }
  virtual void Disable() { object()->setActive(false); }
  std::string pieceReference;  // the id of the piece it stands for
};

// Handed through the flight to Done; owns neither pointer.
struct VisualGoalInfo {
  IGoalData* GoalData = nullptr;
  VisualAnimatingGoalPiece* VisualPiece = nullptr;
};

// A copy of a collected piece that flies into the goal panel.
class VisualAnimatingGoalPiece : public VisualGoalPiece {
 public:
  using Done = std::function<void(const VisualGoalInfo&)>;
  // An implementation must call onDone once when the flight ends, or the panel never counts the
  // piece. from and to are world positions; delay is the piece's share of the staggering within
  // its frame, and each kind decides what to do with it.
  virtual Step Animate(Vec3 from, Vec3 to, Vec2 goalSize, float delay, VisualGoalInfo info, Done onDone) = 0;
  virtual bool ScaleToCollectGoalArea() const { return true; }
};

// The same id may stand in both lists: one entry for the still picture, one for the flight. Within
// a list the first match wins.
class VisualGoalsPrefabDatabase {
 public:
  void fields(engine::Fields& f) { f("staticGoals", staticGoals), f("animatingGoals", animatingGoals); }
  const VisualGoalPiece* GetStaticGoal(std::string_view id) const;
  const VisualAnimatingGoalPiece* GetAnimatedGoal(std::string_view id) const;
  std::vector<Asset<VisualGoalPiece>> staticGoals;
  std::vector<Asset<VisualAnimatingGoalPiece>> animatingGoals;
};

// Counts collected pieces from the tracker's event; the remaining goals are asked from the tracker
// each time. The tracker must outlive this object, which keeps a reference.
class GameboardGoals final : public IGameboardGoals {
 public:
  explicit GameboardGoals(IGoalsTracker& goalsTracker);
  VisualGoalPiece* CreateVisualGoalPiece(const IGoalData& goalData) override;
  std::vector<IGoalData*> GetRemainingGoals() const override { return goalsTracker_.CollectGoals(); }
  std::int32_t GoalPiecesCollected() const override { return collected_; }

 private:
  IGoalsTracker& goalsTracker_;
  std::int32_t collected_ = 0;
  engine::ScopedToken counting_;
};

// Keeps a reference to the database, so the database must outlive it. A piece is to be released
// once for each time it was acquired, or two users could hold the same one.
class VisualCollectGoalPool {
 public:
  explicit VisualCollectGoalPool(const VisualGoalsPrefabDatabase& database) : database_(database) {}
  VisualGoalPiece* AcquireGoalPiece(std::string_view id);
  VisualAnimatingGoalPiece* AcquireAnimatingGoalPiece(std::string_view id);
  void ReleaseGoalPiece(VisualGoalPiece* piece);
  // Asks the templates, so it can be true with nothing waiting in free_.
  bool HasAnimatingGoalPiece(std::string_view id) const { return database_.GetAnimatedGoal(id) != nullptr; }

 private:
  template <class T>
  T* Acquire(const T* goalTemplate);
  const VisualGoalsPrefabDatabase& database_;
  // Refs, because a waiting piece can be destroyed from outside; Acquire drops the dead ones.
  std::vector<Ref<VisualGoalPiece>> free_;
};

struct ColorableSprite {
  MatchColors colors = MatchColors::None;
  Asset<engine::Sprite> sprite;
  void fields(engine::Fields& f) { f("colors", colors), f("sprite", sprite); }
};

class SimpleSpriteGoalPiece final : public VisualGoalPiece {
 public:
  void fields(engine::Fields& f) override { VisualGoalPiece::fields(f), f("icon", icon); }
  void Initialize(MatchColors) override { icon->object()->setActive(true); }
  Ref<engine::Image> icon;
};

// One curve through space whose shape follows from its ends.
class FlyingCubicBezierGoal final : public Component {
 public:
  void fields(engine::Fields& f) override {
    f("animationCurve", curve.animationCurve), f("fromPercentageWeight", fromPercentageWeight),
        f("toPercentageWeight", toPercentageWeight);
    f("directionToFirstIntermediatePoint", directionToFirstIntermediatePoint);
  }
  void SetControlPoints(Vec3 from, Vec3 to);
  // Only animationCurve is a setting; SetControlPoints fills in the points before each flight.
  CubicBezier curve;
  // Fractions of the distance between the ends in x and y; 0 puts a control point on its end.
  float fromPercentageWeight = 0, toPercentageWeight = 0;
  Vec3 directionToFirstIntermediatePoint;
};

class ColorableAnimatingGoalPieceConfiguration {
 public:
  void fields(engine::Fields& f) {
    f("scaleCurve", scaleCurve), f("shadowOffsetCurve", shadowOffsetCurve),
        f("shadowLocalOffsetPosition", shadowLocalOffsetPosition);
    f("moveDuration", moveDuration), f("minDurationMultiplier", minDurationMultiplier),
        f("maxDurationMultiplier", maxDurationMultiplier);
    f("baseDistanceForDurationCalculation", baseDistanceForDurationCalculation);
  }
  Curve scaleCurve, shadowOffsetCurve;
  Vec3 shadowLocalOffsetPosition;
  // moveDuration holds for a way as long as the base distance. With both multipliers at 1, as
  // here, the distance has no effect.
  float moveDuration = 1, minDurationMultiplier = 1, maxDurationMultiplier = 1,
        baseDistanceForDurationCalculation = 1;
};

// The copy of a coloured piece.
class ColorableAnimatingGoalPiece final : public VisualAnimatingGoalPiece {
 public:
  void fields(engine::Fields& f) override {
    VisualGoalPiece::fields(f);
    f("colorSprites", colorSprites), f("scaleContainer", scaleContainer), f("icon", icon),
        f("shadow", shadow), f("bezierData", bezierData);
    f("visualPivot", visualPivot), f("configuration", configuration);
  }
  void Initialize(MatchColors colors) override;
  Step Animate(Vec3 from, Vec3 to, Vec2 goalSize, float delay, VisualGoalInfo info, Done onDone) override;

  std::vector<ColorableSprite> colorSprites;
  // Animated from zero to the icon's scale during the flight, while visualPivot takes the size of
  // the goal's icon.
  Ref<Place> scaleContainer;
  Ref<engine::Image> icon, shadow;
  Ref<FlyingCubicBezierGoal> bezierData;
  Ref<RectPlace> visualPivot;
  Asset<ColorableAnimatingGoalPieceConfiguration> configuration;
};

// Rises straight from the board, then bends into the panel.
class BezierAnimatingGoalPiece : public VisualAnimatingGoalPiece {
 public:
  void fields(engine::Fields& f) override {
    VisualGoalPiece::fields(f);
    f("movementCurve", movementCurve), f("fromOffset", fromOffset), f("duration", duration);
  }
  void Initialize(MatchColors) override {}
  Step Animate(Vec3 from, Vec3 to, Vec2 goalSize, float delay, VisualGoalInfo info, Done onDone) override;
  Curve movementCurve;
  Vec3 fromOffset;
  // Fixed, whatever the distance; goal size and delay are not used either.
  float duration = 1;
};

class JellyfishAnimatingGoalPiece final : public BezierAnimatingGoalPiece {
 public:
  void fields(engine::Fields& f) override {
    BezierAnimatingGoalPiece::fields(f), f("skeletal", skeletal), f("collectAnimation", collectAnimation);
  }
  Step Animate(Vec3 from, Vec3 to, Vec2 goalSize, float delay, VisualGoalInfo info, Done onDone) override;
  Ref<engine::SkeletalAnimation> skeletal;
  std::string collectAnimation;
};
// Its pearl shows only once it sets out.
class EndlessCollectorAnimatingGoalPiece final : public BezierAnimatingGoalPiece {
 public:
  void fields(engine::Fields& f) override {
    BezierAnimatingGoalPiece::fields(f), f("initialDelay", initialDelay), f("pearlVisuals", pearlVisuals);
  }
  Step Animate(Vec3 from, Vec3 to, Vec2 goalSize, float delay, VisualGoalInfo info, Done onDone) override;
  // Waited out before the flight: 0.5 here and a duration of 1 make 1.5 in all.
  float initialDelay = 0.5f;
  Ref<Object> pearlVisuals;
};
class EndlessCollectorGoalPiece final : public VisualGoalPiece {
  void Initialize(MatchColors) override {}
};

// Where flying pieces go.
class ICollectGoalPanel {
 public:
  virtual void TransferFlyingPieceToPanelLayer(Place* flyingPiece, IGoalData* goalData, bool scaleToOne) = 0;
  // A world position; its z is replaced by that of the flying piece.
  virtual Vec3 GetFinalPosition(IGoalData* goal) = 0;
  virtual Vec3 GetGoalIconSize(IGoalData* goal) = 0;
  // Gets 1 for a collected piece and -1 for one added to the goal.
  virtual void UpdateGoalNumber(IGoalData* goal, std::int32_t amountCollected) = 0;

 protected:
  ~ICollectGoalPanel() = default;
};

// Looked up on the object of the collected piece and called after Initialize, so its changes win.
class IVisualGoalCustomizer {
 public:
  virtual void Customize(VisualGoalPiece* visualGoalPiece) = 0;

 protected:
  ~IVisualGoalCustomizer() = default;
};

// Sends a copy of every collected piece into the panel; the panel counts down when it arrives.
class VisualCollectGoalsSystem final : public VisualSystem {
 public:
  void fields(engine::Fields& f) override {
    f("startCollect", startCollect), f("endCollect", endCollect), f("database", database),
        f("delayPerClusterPiece", delayPerClusterPiece);
  }
  void OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) override;
  void frame() override { flights_.Step(); }
  // The numbering of flights starts again each frame.
  void late() override {
    flightsOfCluster_.clear();
    nonMatchableGoalsThisFrame_ = 0;
  }
  void InjectCollectGoalPanel(ICollectGoalPanel* newCollectGoalPanel);
  // Null before a board is set. The piece may come from the pool and is not initialized here.
  VisualGoalPiece* CreateGoalPiece(std::string_view pieceId) {
    return pool_ ? pool_->AcquireGoalPiece(pieceId) : nullptr;
  }
  bool HasAnimatingGoalPiece(const Piece* piece) const {
    return piece && pool_ && pool_->HasAnimatingGoalPiece(piece->Definition().id);
  }
  bool AnyGoalsAnimating() const { return !flights_.IsDone(); }
  // Raised after InitializedFromVisualPiece and before Initialize.
  engine::Event<VisualAnimatingGoalPiece&, VisualPiece&> AnimatingGoalPieceInitialized;

  Asset<SoundEffectAsset> startCollect, endCollect;
  Asset<VisualGoalsPrefabDatabase> database;
  float delayPerClusterPiece = 0;

 private:
  void PieceCollected(IGoalData* goalData, Piece* piece);
  Step Fly(VisualAnimatingGoalPiece* flying, Vec3 from, Vec3 to, Vec2 size, float delay, VisualGoalInfo info);

  GameBoard* gameBoard_ = nullptr;
  VisualBoard* visualBoard_ = nullptr;
  std::unique_ptr<VisualCollectGoalPool> pool_;
  ICollectGoalPanel* panel_ = nullptr;
  std::vector<std::pair<std::int32_t, std::int32_t>> flightsOfCluster_;  // in this frame
  std::int32_t nonMatchableGoalsThisFrame_ = 0;
  engine::ScopedToken collected_, added_;
  // Advanced only by frame(), so flights stand still when the system gets no frames.
  FiberRunner flights_{FiberBucket::Manual};
};

}  // namespace DunmereGameBoard
