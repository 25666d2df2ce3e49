/*
 * Plays reward pieces that fly from where an item was won to the counter that shows it.
 * TransactionEffectRunner starts each effect after its delay in one fiber and steps the animation
 * player in another; both share fiberRunner_ and animationPlayer_. GameItemTransactionData::Split
 * cuts one gain into several pieces, and GameItemTransactionEffectLogic animates a piece: travel
 * moves it while count raises the number on the target. The places involved can vanish during a
 * flight, so they are held as Ref, and PlaceAt, travel and SetAmount test them before use.
 */
#include "meta/economy/rewards/TransactionEffects.h"

#include <algorithm>
#include <cmath>

#include "engine/canvas/Canvas.h"
#include "foundation/composition/Producer.h"
#include "foundation/fibers/FiberAnimation.h"
#include "foundation/fibers/FiberHelper.h"
#include "foundation/sound/SoundWhenShown.h"

namespace QuellarModules::TransactionEffects {
namespace {

using GameObjectAnimations::IGameObjectAnimationPlayer;
using GameObjectAnimations::IGameObjectAnimationPlayerFactory;

class TransactionEffectRunner final : public ITransactionEffectRunner,
                                      public std::enable_shared_from_this<TransactionEffectRunner> {
 public:
  explicit TransactionEffectRunner(std::unique_ptr<IGameObjectAnimationPlayer> player)
      : animationPlayer_(std::move(player)) {}
  Step Run(std::shared_ptr<const TransactionEffectRunnerData> data) override {
    // shared_from_this needs a runner that a shared_ptr owns, which CreateRunner provides. The
    // coroutine holds the pointer, so the runner outlives a caller that drops it halfway.
    return RunEffects(shared_from_this(), std::move(data));
  }

 private:
  using Self = std::shared_ptr<TransactionEffectRunner>;
  static Step RunEffects(Self self, std::shared_ptr<const TransactionEffectRunnerData> data) {
    std::vector<Step> both;
    // SpawnAll goes first: PlayAll ends as soon as no animation runs and fiberRunner_ is done, so
    // it must not look before the spawn fibers are in.
    both.push_back(SpawnAll(self, std::move(data)));
    both.push_back(PlayAll(self));
    co_yield FiberHelper::RunParallel(std::move(both));
  }
  static Step SpawnAll(Self self, std::shared_ptr<const TransactionEffectRunnerData> data) {
    self->fiberRunner_.Terminate();
    for (const auto& effect : data->Effects) self->fiberRunner_.Run(Spawn(self.get(), effect));
    while (!self->fiberRunner_.IsDone()) {
      self->fiberRunner_.Step();
      co_yield nullptr;
    }
  }
  // Takes a bare pointer because the fiber is stored in the runner's own fiberRunner_; a shared
  // one would let the runner keep itself alive.
  static Step Spawn(TransactionEffectRunner* self, std::shared_ptr<ITransactionEffectData> effect) {
    co_yield FiberHelper::Wait(effect->Delay);
    if (effect->EffectStarted) effect->EffectStarted();
    GameObjectAnimation* animation = effect->Instantiate();
    self->animationPlayer_->Play(animation->object(), animation);
  }
  static Step PlayAll(Self self) {
    while (self->animationPlayer_->AnyRunning() || !self->fiberRunner_.IsDone()) {
      self->animationPlayer_->Step();
      co_yield nullptr;
    }
  }

  std::unique_ptr<IGameObjectAnimationPlayer> animationPlayer_;
  FiberRunner fiberRunner_{FiberBucket::Manual};
};

class TransactionEffectRunnerFactory final : public ITransactionEffectRunnerFactory {
 public:
  explicit TransactionEffectRunnerFactory(IGameObjectAnimationPlayerFactory& factory)
      : gameObjectAnimationPlayerFactory_(factory) {}
  std::shared_ptr<ITransactionEffectRunner> CreateRunner() override {
    return std::make_shared<TransactionEffectRunner>(gameObjectAnimationPlayerFactory_.CreatePlayer());
  }

 private:
  IGameObjectAnimationPlayerFactory& gameObjectAnimationPlayerFactory_;
};

}  // namespace

struct TransactionEffectsSystemBuilder {
  std::unique_ptr<ITransactionEffectRunnerFactory> transactionEffectRunnerFactory;
  static TransactionEffectsSystemBuilder Build(IGameObjectAnimationPlayerFactory* playerFactory) {
    return {std::make_unique<TransactionEffectRunnerFactory>(*playerFactory)};
  }
};
BUILDER(TransactionEffectsSystemBuilder)

}  // namespace QuellarModules::TransactionEffects

namespace QuellarModules::VisualRewards {

TYPE(GameItemTransactionEffect)
TYPE(RewardTransactionEffectDatabase)

std::vector<GameItemTransactionData> GameItemTransactionData::Split(std::int32_t count,
                                                                    float totalSpawnTime) const {
  std::vector<GameItemTransactionData> pieces;
  // Taken in 64 bits, since two int32 values can lie further apart than an int32 holds. No more
  // pieces are made than there are units, so equal values give an empty list. From 10 to 20 with a
  // count of 3, total / n is 3 and the pieces run 10 to 13, 13 to 16 and 16 to 20: the last takes
  // the remainder.
  const std::int64_t total = std::int64_t(EndValue) - StartValue;
  const auto n = std::int32_t(std::min<std::int64_t>(count, total));
  for (std::int32_t i = 0; i < n; ++i) {
    GameItemTransactionData piece = *this;
    // Spread over 0.6 seconds, 3 pieces start 0, 0.2 and 0.4 after the original Delay. The first
    // gets the highest Sorting, 3.
    piece.Delay = totalSpawnTime / float(n) * float(i) + Delay;
    piece.StartValue = std::int32_t(StartValue + i * (total / n));
    piece.EndValue = i == n - 1 ? EndValue : std::int32_t(piece.StartValue + total / n);
    piece.Sorting = n - i;
    pieces.push_back(std::move(piece));
  }
  return pieces;
}

GameItemTransactionEffect* RewardTransactionEffectDatabase::TryGetEffect(
    const ::GameItemId& gameItemId) const {
  // The first entry for the item wins, even if its effect is empty; the default serves only items
  // without an entry.
  auto found = std::ranges::find(effects, gameItemId, &RewardTransactionEffectInfo::gameItemId);
  return found == effects.end() ? defaultEffect.effect.get() : found->effect.get();
}

namespace {

// The flight of one piece. Whatever it starts from, flies to or flies in may be gone before it lands.
struct Flight {
  engine::Ref<engine::RectPlace> piece, target;
  engine::Ref<engine::Place> root;
  engine::Vec3 start;
  engine::Vec2 sourceSize, targetSize;
  engine::Curve offsetCurve;

  // In a slight bow, strongest along the axes of the screen.
  void PlaceAt(float t) const {
    if (!piece || !target || !root) return;
    const engine::Vec3 there = target->worldPosition();
    const engine::Vec2 way{there.x - start.x, there.y - start.y};
    const float length = std::hypot(way.x, way.y);
    const engine::Vec2 n = length > 0.00001f ? engine::Vec2{way.x / length, way.y / length} : engine::Vec2{};
    // The bow is added along (-n.y, n.x), at right angles to the way. For a way of (300, 0) and a
    // curve value of 1 it is 0.25 * 300 = 75; on a diagonal of the same length the last factor, 1
    // - 0.71, leaves about 22.
    const float bow = 0.25f * length * offsetCurve.evaluate(t) * (1 - std::min(std::abs(n.x), std::abs(n.y)));
    piece->setWorldPosition(engine::Vec3{start.x + way.x * t - n.y * bow, start.y + way.y * t + n.x * bow,
                                         root->worldPosition().z});
    piece->setSizeDelta(
        {sourceSize.x + (targetSize.x - sourceSize.x) * t, sourceSize.y + (targetSize.y - sourceSize.y) * t});
  }
};

// However much larger the place is shown: the piece leaves it without a jump.
engine::Vec2 seenSize(const engine::RectPlace& place, const engine::Place& root) {
  // The piece has scale 1 below the root, so sizes are needed in the root's units: 100 wide at
  // world scale 2 under a root at 0.5 gives 400.
  const engine::Vec3 own = place.worldScale(), whole = root.worldScale();
  if (whole.x == 0 || whole.y == 0) return place.size();
  return {place.size().x * own.x / whole.x, place.size().y * own.y / whole.y};
}

Step travel(GameObjectAnimations::Context context, Flight flight, engine::Curve movement,
            engine::Asset<DunmereGameBoard::SoundEffectAsset> arrival) {
  co_yield GameObjectAnimations::AnimateCurve(context, 0, movement, [flight](float t) { flight.PlaceAt(t); });
  if (arrival && flight.piece && flight.target) DunmereGameBoard::SoundWhenShown::Appeared(*arrival);
  // Only hidden here: count may still be running, and the exit handler in AnimateLogic destroys
  // the piece after both.
  if (flight.piece) flight.piece->object()->setActive(false);
}

Step count(std::shared_ptr<const GameItemTransactionData> data, float wait, engine::Curve values) {
  co_yield FiberHelper::Wait(wait);
  co_yield FiberAnimation::Animate(0, std::move(values), [data](float v) {
    // Clamped, since a curve may overshoot and would show an amount beyond the end. Doubles hold
    // every int32 exactly; from 10 to 20 a share of 0.55 gives 15.5, shown as 15.
    const double share = std::clamp(double(v), 0.0, 1.0);
    data->SetAmount(std::int32_t(share * (double(data->EndValue) - data->StartValue) + data->StartValue));
  });
}

}  // namespace

Step GameItemTransactionEffectLogic::AnimateLogic(GameObjectAnimations::Context context,
                                                  GameItemTransactionEffect* animation) {
  engine::Ref<engine::Object> piece(context->Target());
  co_yield Fiber::OnExit{[piece] {
    if (piece) engine::destroy(piece.get());
  }};
  const auto data = animation->Data;
  // Without a start or a target there is no flight, but the final amount and the callback are
  // still due.
  if (!data->SpawnLocation || !data->TargetLocation) {
    data->SetAmount(data->EndValue);
    if (data->EffectEnded) data->EffectEnded();
    co_return;
  }
  engine::RectPlace* place = piece->rect();
  engine::Place* root = data->ParentView ? data->ParentView->place() : data->SpawnLocation->root();
  animation->widget->SetItem(data->ItemId);
  // Keeping the world placement may change the local scale, so setScale follows the new parent.
  // Both anchors at one point make the size delta the whole size, as PlaceAt expects.
  place->setParent(root, engine::Place::Keep::World);
  piece->setLayer(root->object()->layer(), true);
  place->setScale(1);
  place->setAnchors({0.5f, 0.5f}, {0.5f, 0.5f});
  place->setSizeDelta({});
  if (auto* canvas = piece->get<engine::Canvas>()) {
    canvas->ownOrder = true;
    // Comes after setParent, so the root canvas is that of the new parent. With order 100 there,
    // three pieces from Split get 103, 102 and 101.
    canvas->order = canvas->root()->order + data->Sorting;
  }
  const Flight flight{place,
                      data->TargetLocation,
                      root,
                      data->SpawnLocation->worldPosition(),
                      seenSize(*data->SpawnLocation, *root),
                      seenSize(*data->TargetLocation, *root),
                      animation->offsetCurve};
  flight.PlaceAt(0);
  std::vector<Step> both;
  both.push_back(travel(context, flight, animation->movementCurve, animation->arrival));
  // The count starts at nine tenths of the flight, so the number begins to move just before the
  // piece lands.
  both.push_back(count(data, animation->movementCurve.duration() * 0.9f, animation->valueCurve));
  co_yield FiberHelper::RunParallel(std::move(both));
  if (data->EffectEnded) data->EffectEnded();
}

}  // namespace QuellarModules::VisualRewards
