/*
 * Turns the state of board pieces into pictures and effects. Components that follow a state
 * subscribe to its events at initialization, and their handlers read the current value and switch
 * whole lists of objects by index. Random details are decided once, at initialization. Changes
 * that take time run as fibers or follow a busy state, and effects come from the visual board's
 * pool.
 */
#include "boardview/blockers/SmallBlockerVisuals.h"

#include "board/blockers/DeathCountdown.h"
#include "board/blockers/Launchers.h"
#include "board/kernel/Health.h"
#include "boardview/pieces/InFront.h"

namespace DunmereGameBoard {

TYPE(VisualLauncher)
TYPE(VisualMirror)
TYPE(VisualCrack)
TYPE(VisualColouredBlocker)
TYPE(VisualOneHPBlockerWithGravity)
TYPE(VisualSetActiveForTimeWhenHit)
TYPE(VisualRandomlyEnabledGameObject)
TYPE(VisualEnableRandomGameObjectInList)
TYPE(VisualDelayedDeathScaleDown)
TYPE(VisualLimitedCollector)
TYPE(VisualPowerPieceContainer)

namespace {

// Switches each object by its index.
template <class Condition>
void Switch(const std::vector<Ref<Object>>& objects, Condition isOn) {
  for (std::size_t i = 0; i < objects.size(); ++i)
    if (objects[i]) objects[i]->setActive(isOn(static_cast<std::int32_t>(i)));
}
float Percent() {
  return engine::environment().random.range(0.0f, 100.0f);
}

}  // namespace

void VisualLauncher::OnInitialized() {
  auto* state = Piece().States.GetState<LauncherState>();
  // Nothing is subscribed without a state, which is why ReflectState can use it unchecked.
  if (!state) return;
  state->HitsChanged.add(Ref<Component>(this), [this] { ReflectState(); });
  state->IsDisabledChanged.add(Ref<Component>(this), [this] { ReflectState(); });
  if (auto* launchers = VisualBoard().Board()->GetSystem<LauncherSystem>())
    launchers->PieceSpawned.add(Ref<Component>(this), [this](const BoardEngine::Piece& from, Coord at) {
      // The event belongs to the system and not to this piece, so spawns from other launchers are
      // ignored.
      if (&from == &Piece())
        VisualBoard().Pool().SpawnEffectInstance(spawnEffect.get(), InFront(at.ToVector2()),
                                                 object()->layer());
    });
  ReflectState();
}
std::int32_t VisualLauncher::GetActiveIndex(const LauncherState& state) {
  // With 3 hits needed, 0 hits give index 3 and 2 hits give 1. The list therefore needs one entry
  // more than the hits needed; an index beyond its end leaves no picture on.
  return state.IsDisabled ? 0 : state.HitsNeededToSpawn - state.Hits;
}
void VisualLauncher::ReflectState() {
  const std::int32_t active = GetActiveIndex(*Piece().States.GetState<LauncherState>());
  Switch(hitStates, [=](std::int32_t i) { return i == active; });
}

void VisualMirror::OnInitialized() {
  Piece().WasHit.add(engine::UntilGone<Component>(this), [this](const HitInfo&) { ReflectState(); });
  ReflectState();
}
void VisualMirror::ReflectState() {
  auto* health = Piece().States.GetState<HealthState>();
  // One hit point shows entry 0. With no health state, or at 0 hit points, no entry matches and
  // all go off.
  Switch(hitStates, [=](std::int32_t i) { return health && i + 1 == health->hitPoints; });
}

void VisualCrack::OnInitialized() {
  if (auto* state = Piece().States.GetState<DeathCountdownState>())
    state->RemainingTurnsDecreased.add(Ref<Component>(this),
                                       [this, state] { OnRemainingTurnsDecreased(state->RemainingTurns); });
}
void VisualCrack::OnRemainingTurnsDecreased(std::int32_t remaining) {
  // With 2 turns remaining, entries 0 and 1 stay on and entry 2 goes off. That makes the remaining
  // number also the index of the crack that has just closed, where the effect belongs.
  Switch(hitStates, [=](std::int32_t i) { return i < remaining; });
  const auto closed = static_cast<std::size_t>(std::max(0, remaining));
  // The two lists may differ in length; a crack without an effect of its own closes silently.
  if (remaining < 0 || closed >= hitStateRemovalEffects.size() || closed >= hitStates.size()) return;
  // The position is converted into the space of the piece's parent before the effect is placed.
  const Vec3 at = VisualPiece->place()->parent()->pointFromWorld(hitStates[closed]->place()->worldPosition());
  VisualBoard().Pool().SpawnEffectInstance(hitStateRemovalEffects[closed].get(), at - Vec3{0, 0, 1},
                                           object()->layer());
}

void VisualColouredBlocker::OnInitialized() {
  auto* state = Piece().States.GetState<HitByColourState>();
  if (!state) return;
  state->ColorChanged.add(Ref<Component>(this), [this] { ReflectState(); });
  // Tied to the removal and not to a hit, so hits that the piece survives leave no effect.
  Piece().Removed.add(engine::UntilGone<Component>(this), [this] {
    VisualBoard().Pool().SpawnEffectInstance(particleEffectPrefab.get(), place()->position() - Vec3{0, 0, 1},
                                             object()->layer(),
                                             {Piece().States.GetState<HitByColourState>()});
  });
  ReflectState();
}
void VisualColouredBlocker::ReflectState() {
  const MatchColors colors = Piece().States.GetState<HitByColourState>()->Colors;
  // Compares the whole value, so a pivot is shown only for exactly the colours of the state.
  for (const ColorPivot& p : colorPivots) p.pivot->setActive(p.color == colors);
}

void VisualOneHPBlockerWithGravity::OnInitialized() {
  Piece().WasHit.add(engine::UntilGone<Component>(this), [this](const HitInfo&) {
    // A hit is taken as the break without reading any hit points. An object with a destruction
    // handler gets no effect from here.
    if (!object()->get<IVisualPieceDestructionHandler>())
      VisualBoard().Pool().SpawnEffectInstance(destroyEffect.get(), InFront(place()->position()),
                                               object()->layer());
  });
}

void VisualSetActiveForTimeWhenHit::OnInitialized() {
  Piece().WasHit.add(engine::UntilGone<Component>(this),
                     [this](const HitInfo&) { fiber_.Start(ActivateGameObjectsForTime()); });
}
Step VisualSetActiveForTimeWhenHit::ActivateGameObjectsForTime() {
  auto show = [this](bool hit) {
    Switch(gameObjectsToActivate, [=](std::int32_t) { return hit; });
    Switch(gameObjectsToDeactivate, [=](std::int32_t) { return !hit; });
  };
  show(true);
  co_yield Fiber::Wait(duration);
  // Earlier states are not restored: the first list ends switched off and the second switched on,
  // whatever they were before the hit.
  show(false);
}

void VisualRandomlyEnabledGameObject::OnInitialized() {
  // The roll lies between 0 and 100, so 25 enables the object in about a quarter of the pieces and
  // 100 in all.
  gameObjectToRandomlyEnable->setActive(Percent() <= probabilityPercentage);
}

void VisualEnableRandomGameObjectInList::OnInitialized() {
  // Matches no index, so everything is switched off unless an object is drawn below. At 50 percent
  // with four objects, each one has a chance of 12.5 percent.
  std::int32_t chosen = -1;
  if (Percent() <= probabilityPercentageOfEnablingSomething && !gameObjects.empty())
    chosen = engine::environment().random.range(0, static_cast<std::int32_t>(gameObjects.size()));
  Switch(gameObjects, [=](std::int32_t i) { return i == chosen; });
}

Step VisualDelayedDeathScaleDown::VisualizeBusyState(DelayedDeath::BusyState* state) {
  // The progress is advanced elsewhere and only read here: 0.25 gives a scale of 0.75. Once it
  // reaches 1 the object is switched off, so the last scale need not be exactly 0.
  while (state->progress < 1) {
    place()->setScale(1 - engine::clamp01(state->progress));
    co_yield nullptr;
  }
  object()->setActive(false);
}

}  // namespace DunmereGameBoard
