#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "engine/resources/Asset.h"
#include "foundation/sound/SoundAsset.h"
#include "meta/economy/rewards/GameItemWidget.h"
#include "meta/economy/rewards/RewardTransactionTarget.h"
#include "ui/animations/GameObjectAnimations.h"

namespace QuellarModules::ViewFramework {
class IView;
}

// Things that fly across the screen, from where they were won to where they are counted.
namespace QuellarModules::TransactionEffects {

using engine::RectPlace;
using engine::Ref;
using GameObjectAnimations::GameObjectAnimation;

class ITransactionEffectData {
 public:
  virtual ~ITransactionEffectData() = default;
  virtual GameObjectAnimation* Instantiate() const = 0;  // a copy of its template

  float Delay = 0;  // before it is spawned
  std::function<void()> EffectStarted, EffectEnded;
  Ref<RectPlace> SpawnLocation, TargetLocation;
};
class TransactionEffectBase : public GameObjectAnimation {};
template <class T>
class TransactionEffect : public TransactionEffectBase {
 public:
  std::shared_ptr<const T> Data;
};
template <class T>
class TransactionEffectData : public ITransactionEffectData {
 public:
  GameObjectAnimation* Instantiate() const override {
    TransactionEffect<T>* effect = engine::instantiate(Effect);
    effect->Data = std::make_shared<const T>(static_cast<const T&>(*this));
    return effect;
  }
  TransactionEffect<T>* Effect = nullptr;  // the template
};

struct TransactionEffectRunnerData {
  std::vector<std::shared_ptr<ITransactionEffectData>> Effects;  // in the order in which they are spawned
};
class ITransactionEffectRunner {
 public:
  virtual ~ITransactionEffectRunner() = default;
  virtual Step Run(std::shared_ptr<const TransactionEffectRunnerData> runnerData) = 0;  // ends with the last
};
class ITransactionEffectRunnerFactory {
 public:
  virtual ~ITransactionEffectRunnerFactory() = default;
  virtual std::shared_ptr<ITransactionEffectRunner> CreateRunner() = 0;
};

}  // namespace QuellarModules::TransactionEffects

namespace QuellarModules::VisualRewards {

using TransactionEffects::TransactionEffect;
using TransactionEffects::TransactionEffectData;

// A target that wants to know when a reward for its item begins and ends.
class IRewardTransactionTargetLifetime {
 public:
  virtual void Started(std::int32_t startAmount, std::int32_t endAmount) = 0;
  virtual void Ended() = 0;

 protected:
  ~IRewardTransactionTargetLifetime() = default;
};

// One flying piece of a won item; its target counts from the one value to the other as it lands.
class GameItemTransactionData final : public TransactionEffectData<GameItemTransactionData> {
 public:
  std::vector<GameItemTransactionData> Split(std::int32_t count, float totalSpawnTime) const;
  // Shows an amount on the target, if it is still there.
  void SetAmount(std::int32_t amount) const {
    if (TargetLocation) Target->SetAmount(amount);
  }

  ::GameItemId ItemId;
  IRewardTransactionTarget* Target = nullptr;
  std::int32_t StartValue = 0, EndValue = 0;
  std::int32_t Sorting = 0;        // higher ones are drawn above
  Ref<engine::Object> ParentView;  // whose root it flies below; none: that of where it starts
};
class GameItemTransactionEffect final : public TransactionEffect<GameItemTransactionData> {
 public:
  void fields(Fields& f) override {
    f("widget", widget), f("movementCurve", movementCurve), f("offsetCurve", offsetCurve),
        f("valueCurve", valueCurve), f("arrival", arrival);
  }
  Ref<GameItemWidget> widget;
  engine::Curve movementCurve, offsetCurve, valueCurve;
  Asset<DunmereGameBoard::SoundEffectAsset> arrival;
};
class GameItemTransactionEffectLogic final
    : public GameObjectAnimations::GameObjectAnimationLogicBase<GameItemTransactionEffect> {
 protected:
  Step AnimateLogic(GameObjectAnimations::Context context, GameItemTransactionEffect* animation) override;
};

struct RewardTransactionEffectInfo {
  ::GameItemId gameItemId;
  Asset<GameItemTransactionEffect> effect;
  void fields(Fields& f) { f("gameItemId", gameItemId), f("effect", effect); }
};
class IRewardTransactionEffectDatabase {
 public:
  virtual ~IRewardTransactionEffectDatabase() = default;
  virtual GameItemTransactionEffect* TryGetEffect(const ::GameItemId& gameItemId) const = 0;  // null for none
};
class RewardTransactionEffectDatabase final : public IRewardTransactionEffectDatabase {
 public:
  void fields(Fields& f) { f("defaultEffect", defaultEffect), f("effects", effects); }
  GameItemTransactionEffect* TryGetEffect(const ::GameItemId& gameItemId) const override;

  RewardTransactionEffectInfo defaultEffect;
  std::vector<RewardTransactionEffectInfo> effects;
};

}  // namespace QuellarModules::VisualRewards
