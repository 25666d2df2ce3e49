#pragma once

#include "board/blockers/RetractableBlocker.h"
#include "boardview/core/VisualBoard.h"
#include "boardview/shapes/TransformSpline.h"
#include "engine/render/Renderer.h"

// What bends a squid's arm: a chain of nodes that is laid out anew in every frame, and what adds to it.
namespace DunmereGameBoard::Visuals {

using engine::Quat;
using Chain = std::vector<Ref<Place>>;  // from the root to the tip

// Changes the chain after each layout.
class ICurlRefreshable : public Component {
 public:
  virtual void Initialize(const Chain&) {}
  virtual void Refresh(const Chain&) {}
};

// Lays the chain straight along +z up to `distanceStart`, from where it rolls up.
class CurlEffect final : public Component {
 public:
  void fields(engine::Fields& f) override {
    f("transforms", transforms), f("rot", rot), f("deltaDistance", deltaDistance),
        f("deltaAngle", deltaAngle);
    f("deltaUp", deltaUp), f("distanceStart", distanceStart), f("curlRefreshables", curlRefreshables);
  }
  void started() override;
  void frame() override { Refresh(); }
  void fieldsWritten() override { Refresh(); }
  void Refresh();

  Chain transforms;
  Vec3 rot;                 // degrees: x turns the chain about y, y about z
  float deltaDistance = 1;  // between two nodes
  float deltaAngle = 0;     // degrees more with every node of the curl
  float deltaUp = 0;        // lift for each degree
  float distanceStart = 0;  // negative: the curl began before the first node
  std::vector<Ref<ICurlRefreshable>> curlRefreshables;
};

// A wave that shifts the nodes.
class CurlOffset final : public ICurlRefreshable {
 public:
  void fields(engine::Fields& f) override {
    f("offset", offset), f("frequency", frequency), f("phase", phase), f("speed", speed);
  }
  void started() override;
  void Refresh(const Chain& transforms) override;
  Vec3 offset;
  float frequency = 0, phase = 0, speed = 0;

 private:
  float startPhase_ = 0;
};

// A wave that turns the nodes between two rotations.
class CurlRotation final : public ICurlRefreshable {
 public:
  void fields(engine::Fields& f) override {
    f("rotationMin", rotationMin), f("rotationMax", rotationMax), f("frequency", frequency),
        f("phase", phase);
    f("speed", speed), f("affectCurve", affectCurve);
  }
  void started() override;
  void Refresh(const Chain& transforms) override;
  Vec3 rotationMin, rotationMax;
  float frequency = 0, phase = 0, speed = 0;
  Curve affectCurve;  // from the root, 0, to the tip, 1

 private:
  float startPhase_ = 0;
};

// Pushes the node next to a hit or a tap away from it.
class HitOffsetAnimator final : public ICurlRefreshable {
 public:
  void fields(engine::Fields& f) override { f("maxForce", maxForce), f("animationCurve", animationCurve); }
  void Initialize(const Chain& transforms) override { transforms_ = transforms; }
  void Refresh(const Chain&) override { animationFiber_.Step(); }

  void SetPiece(RetractableBlockerState& tip, VisualBoard& visualBoard);
  void HookHits(RetractableBlockerState& tip);  // of every link above it
  void Tap(Coord coord);
  static Coord GetAttackingCoord(const HitInfo& hit);
  bool TryFindTargetTransform(Vec2 world, Ref<Place>& transform) const;
  float maxForce = 0;
  Curve animationCurve;

 private:
  void Push(Coord from);
  Step AnimateHit(Vec2 hitPosition, Ref<Place> transform);
  Chain transforms_;
  Ref<VisualBoard> visualBoard_;
  FiberRunner animationFiber_{FiberBucket::Manual};
};

// A single node that bobs along an axis of its own.
class RetractableArmNodeAnimator final : public Component {
 public:
  void fields(engine::Fields& f) override {
    f("phasePerPos", phasePerPos), f("axis", axis), f("frequency", frequency), f("bias", bias);
  }
  void started() override { orgPos_ = place()->position(); }
  void frame() override;
  bool phasePerPos = false;
  Vec3 axis{0, 1, 0};
  float frequency = 1, bias = 1;

 private:
  Vec3 orgPos_;
};

// A single node that rocks.
class RetractableArmNodeRotation final : public Component {
 public:
  void fields(engine::Fields& f) override {
    f("phasePerPos", phasePerPos), f("frequency", frequency), f("bias", bias), f("angle", angle);
  }
  void started() override { orgRotation_ = place()->rotation(); }
  void frame() override;
  bool phasePerPos = false;
  float frequency = 1, bias = 1, angle = 1;

 private:
  Quat orgRotation_;
};

// Twists the nodes of a spline, each a little more than the one before.
class RetractableArmPivotAnimator final : public Component {
 public:
  using TransformSplineNode = ExposedGameBoard::TransformSplines::TransformSplineNode;
  void fields(engine::Fields& f) override {
    f("nodes", nodes), f("twistPerSegment", twistPerSegment), f("twist", twist);
  }
  void frame() override;
  std::vector<Ref<TransformSplineNode>> nodes;
  float twistPerSegment = 0, twist = 0;  // degrees

 private:
  struct NodeState {
    Ref<TransformSplineNode> node;
    Quat initialRotation;
  };
  std::vector<NodeState> nodesStates_;
};

// Lets the arm's materials flash.
class RetractableHitBlinkAnimator final : public Component {
 public:
  void fields(engine::Fields& f) override { f("renderers", renderers), f("hitCurve", hitCurve); }
  void frame() override {
    if (!fiber_.IsTerminated()) fiber_.Step();
  }
  void InvokeHit(const HitInfo& hit);
  std::vector<Ref<engine::Renderer>> renderers;
  Curve hitCurve;

 private:
  Fiber fiber_;
};

class RandomZRotation final : public Component {
 public:
  void started() override;
};

}  // namespace DunmereGameBoard::Visuals
