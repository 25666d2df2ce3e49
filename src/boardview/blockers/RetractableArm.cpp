/*
 * Moves the nodes of an arm and lets its materials blink. In each frame CurlEffect lays out its
 * chain from scratch, then passes it to its modifiers in list order, so waves and pushes add to a
 * fresh pose and do not pile up. Hits and taps reach HitOffsetAnimator, which starts a push on the
 * nearest node and advances it when the chain is refreshed. Other components work without the
 * chain and sway, twist or turn nodes by themselves.
 */
#include "boardview/blockers/RetractableArm.h"

#include <algorithm>
#include <cmath>

#include "engine/core/Environment.h"

namespace DunmereGameBoard::Visuals {

TYPE(CurlEffect)
TYPE(CurlOffset)
TYPE(CurlRotation)
TYPE(HitOffsetAnimator)
TYPE(RetractableArmNodeAnimator)
TYPE(RetractableArmNodeRotation)
TYPE(RetractableArmPivotAnimator)
TYPE(RetractableHitBlinkAnimator)
TYPE(RandomZRotation)

namespace {

float Now() {
  return static_cast<float>(engine::environment().now);
}
// From 0 to 1 and back; a bias above 1 rests longer at 0.
float Sway(const Place& place, bool phasePerPos, float frequency, float bias) {
  const Vec3 at = phasePerPos ? place.worldPosition() : Vec3{};
  // The cosine gives 0 at angle 0 and 1 at half a turn; a bias of 2 lowers the middle value 0.5 to
  // 0.25. Adding x and y of the position puts nodes in different places out of step.
  return std::pow(0.5f - std::cos(at.x + at.y + Now() * frequency) * 0.5f, bias);
}

}  // namespace

void CurlEffect::started() {
  for (const auto& modifier : curlRefreshables)
    if (modifier) modifier->Initialize(transforms);
}

void CurlEffect::Refresh() {
  // The spacing is a divisor below, so without a positive one neither the layout nor the modifiers
  // run.
  if (!enabled() || deltaDistance <= 0) return;
  Vec3 at;
  // Makes up for the part of the curl before the first node: a start of -2 with spacing 1 and 10
  // degrees per node begins at 20 degrees.
  float bend = distanceStart < 0 ? -distanceStart / deltaDistance * deltaAngle : 0;
  for (std::size_t i = 0; i < transforms.size(); ++i) {
    const float past = deltaDistance * static_cast<float>(i) - distanceStart;
    // Lets a node enter the curl gradually as the start moves. With a start of 1.5 and spacing 1,
    // nodes 1, 2 and 3 get shares of 0, 0.5 and 1.
    const float share = past > 0 ? std::min(past / deltaDistance, 1.0f) : 0;
    const Quat turned = Quat::euler({-bend, rot.x, rot.y});
    transforms[i]->setRotation(Quat::euler({-bend, 0, 0}));
    // The lift is added to this node only and not to the running position, so it does not carry
    // over to the next.
    transforms[i]->setPosition(at + turned * Vec3{0, bend * share * deltaUp, 0});
    at += turned * Vec3{0, 0, deltaDistance};
    // Added after the node is placed, so it bends only those that follow: in the example above, 10
    // degrees per node give nodes 2, 3 and 4 bends of 0, 5 and 15.
    bend += share * deltaAngle;
  }
  for (const auto& modifier : curlRefreshables)
    if (modifier) modifier->Refresh(transforms);
}

void CurlOffset::started() {
  // A random start keeps arms with equal settings from waving in step.
  startPhase_ = engine::environment().random.value() * 100;
}
void CurlOffset::Refresh(const Chain& transforms) {
  float angle = Now() * speed + phase + startPhase_;
  for (const Ref<Place>& node : transforms) {
    node->setPosition(node->position() + node->rotation() * (offset * std::sin(angle)));
    angle += frequency;
  }
}

void CurlRotation::started() {
  startPhase_ = engine::environment().random.value() * 100;
}
void CurlRotation::Refresh(const Chain& transforms) {
  // At least 1, so that a single node does not divide by 0. Five nodes read the curve at 0, 0.25,
  // 0.5, 0.75 and 1.
  const float last = std::max(1.0f, static_cast<float>(transforms.size()) - 1);
  float angle = Now() * speed + phase + startPhase_;
  for (std::size_t i = 0; i < transforms.size(); ++i, angle += frequency) {
    const Vec3 target = engine::lerpUnclamped(rotationMin, rotationMax, std::sin(angle) * 0.5f + 0.5f);
    transforms[i]->setRotation(engine::slerpUnclamped(transforms[i]->rotation(), Quat::euler(target),
                                                      affectCurve.evaluate(static_cast<float>(i) / last)));
  }
}

void HitOffsetAnimator::SetPiece(RetractableBlockerState& tip, DunmereGameBoard::VisualBoard& visualBoard) {
  HookHits(tip);
  visualBoard_ = &visualBoard;
}
void HitOffsetAnimator::HookHits(RetractableBlockerState& tip) {
  // Begins at the parent, so hits on the tip itself are not subscribed to here.
  for (auto* link = tip.Parent; link; link = link->Parent)
    link->piece->WasHit.add(Ref<Component>(this),
                            [this](const HitInfo& hit) { Push(GetAttackingCoord(hit)); });
}
void HitOffsetAnimator::Tap(Coord coord) {
  Push(coord);
}
void HitOffsetAnimator::Push(Coord coord) {
  // Until SetPiece has given the board, a position cannot be converted, and taps are ignored.
  if (!visualBoard_) return;
  const Vec2 at = visualBoard_->BoardPosToWorldPos(coord.ToVector2());
  Ref<Place> node;
  if (TryFindTargetTransform(at, node)) animationFiber_.Run(AnimateHit(at, node));
}
Coord HitOffsetAnimator::GetAttackingCoord(const HitInfo& hit) {
  const Piece* attacker = hit.attackInfo.attacker;
  const Cell* cell = attacker ? attacker->GetCell() : nullptr;
  return cell ? cell->coord : hit.attackInfo.at;
}
bool HitOffsetAnimator::TryFindTargetTransform(Vec2 world, Ref<Place>& transform) const {
  float nearest = 0;
  bool found = false;
  for (const Ref<Place>& node : transforms_) {
    const Vec2 way = node->worldPosition().xy() - world;
    // Squared distances are enough to compare. On a tie the earlier node stays, and an empty chain
    // returns false with the output untouched.
    const float distance = engine::dot(way, way);
    if (found && distance >= nearest) continue;
    found = true;
    nearest = distance;
    transform = node;
  }
  return found;
}
Step HitOffsetAnimator::AnimateHit(Vec2 hitPosition, Ref<Place> transform) {
  const Vec2 away = transform->worldPosition().xy() - hitPosition;
  const Place* parent = transform->parent();
  // Node positions are relative to the parent, so the world direction is converted first.
  // Normalizing then makes the push as long as maxForce, however far away the hit was.
  const Vec3 local = parent ? parent->fromWorld().direction(away) : Vec3(away);
  const Vec3 push = engine::normalized(local) * maxForce;
  return FiberAnimation::Animate(0, animationCurve, [transform, push](float strength) {
    if (transform) transform->setPosition(transform->position() + push * strength);
  });
}

void RetractableArmNodeAnimator::frame() {
  // Starts from the stored rest position each time, so the node does not drift.
  place()->setPosition(orgPos_ + place()->rotation() * (axis * Sway(*place(), phasePerPos, frequency, bias)));
}
void RetractableArmNodeRotation::frame() {
  place()->setRotation(orgRotation_ *
                       Quat::axis(Sway(*place(), phasePerPos, frequency, bias) * angle, {0, 0, 1}));
}

void RetractableArmPivotAnimator::frame() {
  if (nodesStates_.empty())
    for (const auto& node : nodes) nodesStates_.push_back({node, {}});
  // A twist of 10 with 5 per segment gives 10, 15 and 20 degrees. A missing node still uses up its
  // step, so those behind it keep their angles.
  float angle = twist;
  for (const NodeState& state : nodesStates_) {
    if (state.node) state.node->place()->setRotation(state.initialRotation * Quat::axis(angle, {0, 0, 1}));
    angle += twistPerSegment;
  }
}

void RetractableHitBlinkAnimator::InvokeHit(const HitInfo&) {
  fiber_.Start(FiberAnimation::Animate(0, hitCurve, [this](float strength) {
    for (const auto& renderer : renderers)
      if (renderer) renderer->ownMaterial().set("_BlinkStrength", strength);
  }));
}

void RandomZRotation::started() {
  const float radians = 360 * engine::environment().random.value();
  place()->setRotation(Quat::axis(radians * 180 / engine::pi, {0, 0, 1}));
}

}  // namespace DunmereGameBoard::Visuals
