/*
 * Holds the components that show chests and their track, the tables of their pictures, and the
 * interfaces through which controllers drive them. A track widget is given its asset model, then a
 * chest, then a progress, and may then be animated between two progress values. The tables are
 * plain data, searched by an id, with null for no match. An instantiator keeps the present chest,
 * while the aligner on that chest decides where it stands, how visible it is and when a replaced
 * one is destroyed.
 */
#pragma once

#include "engine/animation/Animator.h"
#include "engine/canvas/Text.h"
#include "engine/math/Curve.h"
#include "engine/particles/ParticleSystem.h"
#include "engine/resources/Asset.h"
#include "foundation/fibers/Fiber.h"
#include "foundation/lifecycle/LifecycleBroadcasting.h"
#include "meta/economy/chests/Chests.h"
#include "meta/economy/rewards/LevelRewards.h"
#include "ui/widgets/WidgetProgressBar.h"

// The chest on screen, and the track of levels that leads to it.
namespace Dunmere::Chests {

using engine::Object;
using engine::Place;
using engine::RectPlace;
using engine::Ref;

// --- the track -------------------------------------------------------------------------------------------

class ChestProgressionProgressBar final : public engine::Component {
 public:
  // Ties each member to a string key, as the other fields() methods do. The key is separate from
  // the C++ name and does not change with it.
  void fields(Fields& f) override {
    f("progressBar", progressBar), f("startRewardDotPivot", startRewardDotPivot),
        f("endRewardDotPivot", endRewardDotPivot);
  }
  void SetProgress(float progress) { progressBar->SetProgress(progress); }

  Ref<WidgetProgressBar> progressBar;
  // The start pivot is used on the first bar of a track only; every later bar begins at the end
  // pivot of the one before.
  Ref<RectPlace> startRewardDotPivot, endRewardDotPivot;
};

struct RewardDotInfo {
  // Compared with ChestReward::IconType, so it has to equal a name that the icon provider returns,
  // such as "Crab".
  std::string id;  // what kind of level pays it
  // dotWithKey is for the last reward of a chest once the reward before it has been passed.
  Asset<Object> dot, dotWithKey;
  void fields(Fields& f) { f("id", id), f("dot", dot), f("dotWithKey", dotWithKey); }
};
class IRewardDotDatabase {
 public:
  virtual ~IRewardDotDatabase() = default;
  virtual const std::vector<RewardDotInfo>& RewardDots() const = 0;
  // This look and the next two belong to no kind of reward: one for a reward that has been passed,
  // one for a last reward still behind another, one for a place that a flying picture will reach.
  virtual Object* Completed() const = 0;
  virtual Object* Key() const = 0;
  virtual Object* Empty() const = 0;
  virtual const RewardDotInfo* TryGetRewardDot(const std::string& id) const = 0;  // null for none
};
class RewardDotDatabase final : public IRewardDotDatabase {
 public:
  void fields(Fields& f) {
    f("completed", completed), f("key", key), f("empty", empty), f("rewardDots", rewardDots);
  }
  const std::vector<RewardDotInfo>& RewardDots() const override { return rewardDots; }
  Object* Completed() const override { return completed.get(); }
  Object* Key() const override { return key.get(); }
  Object* Empty() const override { return empty.get(); }
  // The result points into rewardDots and holds only while that vector is unchanged.
  const RewardDotInfo* TryGetRewardDot(const std::string& id) const override;

  Asset<Object> completed, key, empty;
  std::vector<RewardDotInfo> rewardDots;
};
class IRewardDotLevelNumber {
 public:
  virtual void SetLevelNumber(std::int32_t levelNumber) = 0;
  virtual void Hide() = 0;

 protected:
  // Protected and not virtual, so a number cannot be deleted through this interface; it goes with
  // the object it sits on.
  ~IRewardDotLevelNumber() = default;
};
class RewardDotLevelNumber final : public engine::Component, public IRewardDotLevelNumber {
 public:
  void fields(Fields& f) override { f("text", text); }
  void SetLevelNumber(std::int32_t levelNumber) override { text->setText(std::to_string(levelNumber)); }
  void Hide() override { text->object()->setActive(false); }

  Ref<engine::Text> text;
};

class IAssetModel {
 public:
  virtual ~IAssetModel() = default;
  virtual MainLevels::IMainLevelRewardView* CreateChestKeyRewardView() = 0;
  virtual ChestProgressionProgressBar* CreateSubProgressBar() = 0;
  virtual MainLevels::IMainLevelRewardView* CreateChestRewardView() = 0;
  // The word class also declares IVisualChestDatabase in this namespace, as its definition comes
  // only further down.
  virtual class IVisualChestDatabase* GetVisualChestDatabase() = 0;
  virtual IRewardDotDatabase* GetRewardDotDatabase() = 0;
};

class IChestProgressionWidget {
 public:
  virtual ~IChestProgressionWidget() = default;
  // Has to be the first call: the bars and the looks of the dots are fetched through this pointer,
  // which the widget keeps but does not own.
  virtual void Initialize(IAssetModel* assetModel) = 0;
  // A null chest hides the track. The pointers are used during the call only, as the rewards are
  // copied into the dots.
  virtual void RefreshChest(const Chest* chest, const Chest* previousChest) = 0;
  virtual void RefreshProgression(const Chest* chest, std::int32_t progress, bool isOpeningLastReward) = 0;
  // Both values are in levels. Only the picture moves; the caller has to bring the model to the
  // same progress.
  virtual Step AnimateFromToProgress(float fromProgress, float toProgress) = 0;
};
class ChestProgressionWidget final : public engine::Component, public IChestProgressionWidget {
 public:
  void fields(Fields& f) override {
    f("anchor", anchor), f("hideablePivots", hideablePivots), f("fadingGroups", fadingGroups),
        f("moveProgressCurve", moveProgressCurve), f("moveDotDuration", moveDotDuration),
        f("moveDotHorizontalCurve", moveDotHorizontalCurve), f("moveDotVerticalCurve", moveDotVerticalCurve);
  }
  void frame() override;
  void Initialize(IAssetModel* assets) override { assetModel_ = assets; }
  void RefreshChest(const Chest* chest, const Chest* previousChest) override;
  void RefreshProgression(const Chest* chest, std::int32_t progress, bool isOpeningLastReward) override;
  Step AnimateFromToProgress(float fromProgress, float toProgress) override;

  Ref<Place> anchor;
  std::vector<Ref<Object>> hideablePivots;             // not seen while the chest is opened
  std::vector<Ref<engine::CanvasGroup>> fadingGroups;  // neither are these, and they come back softly
  // Gives the share of the way: 0 is fromProgress, 1 is toProgress. The bars stay at its final
  // value until the next RefreshProgression().
  engine::Curve moveProgressCurve;
  float moveDotDuration = 0;
  // The horizontal curve gives the share of the way on both axes; the vertical one is a height
  // added to it.
  engine::Curve moveDotHorizontalCurve, moveDotVerticalCurve;

 private:
  struct ProgressBar {
    Ref<ChestProgressionProgressBar> Bar;
    std::int32_t StartLevel = 0, EndLevel = 0;
  };
  // Shared, because a flight holds on to its two dots even if RefreshChest() clears the list
  // meanwhile. Links go backwards only, so no ring of owners can arise.
  struct RewardDot {
    Ref<RectPlace> Parent;
    ChestReward Reward;
    std::shared_ptr<RewardDot> PrevRewardDot;
    Ref<Object> Instance;
  };
  using Dot = std::shared_ptr<RewardDot>;
  void AddDot(RectPlace* parent, const ChestReward& reward);
  Object* LookOf(const RewardDot& dot, float progress) const;
  void Show(RewardDot& dot, Object* look);
  void UpdateProgress(RewardDot& dot, float progress);
  // Static, with every argument by value: a coroutine outlives the call that made it, and the
  // widget may be destroyed between two steps.
  static Step FlyOn(Ref<ChestProgressionWidget> self, Dot dot, Dot next, float from, float to);

  std::vector<ProgressBar> progressBars_;
  std::vector<Dot> rewardDots_;
  IAssetModel* assetModel_ = nullptr;
  float currentProgress_ = 0;  // in levels
  bool opening_ = false;
};

// --- the chest -------------------------------------------------------------------------------------------

// The moments of the chest flow, told to every chest on screen.
class IChestAnimationController {
 public:
  virtual ~IChestAnimationController() = default;
  // A flow that opens a chest raises KeySpawned, then ChestOpened, and FalledDown only after the
  // model has gone on to the next chest.
  engine::Event<> ChestOpened, FalledDown, KeySpawned;
};

class IVisualChest {
 public:
  virtual ~IVisualChest() = default;
  virtual void Open() = 0;
  virtual void FallDown() = 0;
  virtual void SpawnKey() = 0;
};
class VisualChest final : public engine::Component, public IVisualChest {
 public:
  void fields(Fields& f) override {
    f("animator", animator), f("effectAnimator", effectAnimator), f("openAnimation", openAnimation),
        f("fallDownAnimation", fallDownAnimation), f("spawnKeyAnimation", spawnKeyAnimation),
        f("effectOpenAnimation", effectOpenAnimation);
  }
  void Open() override {
    animator->play(openAnimation);
    effectAnimator->play(effectOpenAnimation);
  }
  void FallDown() override {
    // A replaced chest is still told of the moments while it fades. The fall is meant for the one
    // that took its place.
    if (!leaves) animator->play(fallDownAnimation);
  }
  void SpawnKey() override { animator->play(spawnKeyAnimation); }

  Ref<engine::Animator> animator, effectAnimator;
  std::string openAnimation, fallDownAnimation, spawnKeyAnimation, effectOpenAnimation;
  bool leaves = false;  // another one has come in its place
};
struct VisualChestInfo {
  std::string id, resourcePath;
  void fields(Fields& f) { f("id", id), f("resourcePath", resourcePath); }
};
class IVisualChestDatabase {
 public:
  virtual ~IVisualChestDatabase() = default;
  virtual const std::vector<VisualChestInfo>& Chests() const = 0;
  // Used when there is no chest to work towards or its id is unknown, so its path must lead to a
  // prefab.
  virtual const VisualChestInfo& DefaultChest() const = 0;
  virtual const VisualChestInfo* TryGetChestInfo(const std::string& id) const = 0;  // null for none
};
class VisualChestDatabase final : public IVisualChestDatabase {
 public:
  void fields(Fields& f) { f("defaultChest", defaultChest), f("chests", chests); }
  const std::vector<VisualChestInfo>& Chests() const override { return chests; }
  const VisualChestInfo& DefaultChest() const override { return defaultChest; }
  const VisualChestInfo* TryGetChestInfo(const std::string& id) const override;

  VisualChestInfo defaultChest;
  std::vector<VisualChestInfo> chests;
};

// A place where the present chest stands.
class IVisualChestInstantiator {
 public:
  virtual ~IVisualChestInstantiator() = default;
  virtual void CreateChest(Object* prefab) = 0;
  virtual void RemoveChest() = 0;
};
class VisualChestInstantiator final : public engine::Component, public IVisualChestInstantiator {
 public:
  void CreateChest(Object* prefab) override;
  void RemoveChest() override {
    // Goes at once, without a fade. A chest that is already leaving is no longer instance_ and
    // ends by itself.
    if (instance_) engine::destroy(instance_.get());
  }

 private:
  Ref<Object> instance_;
};
// A chest stands at the top of the scene, and is seen where its target lies.
class ChestPivotAligner final : public engine::Component {
 public:
  void fields(Fields& f) override { f("targetTransform", targetTransform); }
  void late() override;
  void Leave() { leaves_ = true; }  // fades, and is gone

  Ref<Place> targetTransform;

 private:
  // alpha_ is what the figures were last given, left_ what remains of a leaving chest. As alpha_
  // starts at 1, a chest that is fully visible from the start keeps the alpha of its prefab.
  float alpha_ = 1, left_ = 1;
  bool leaves_ = false;
};
class ChestPlayParticleEffect final : public engine::Component {
 public:
  void fields(Fields& f) override { f("particleSystem", particleSystem); }
  void PlayParticleEffect() { particleSystem->play(); }

  Ref<engine::ParticleSystem> particleSystem;
};

// Both the view of the key and that of a chest's content.
class ChestKeyRewardView final : public engine::Component, public MainLevels::IMainLevelRewardView {
 public:
  void fields(Fields& f) override { f("rewardAnchor", rewardAnchor); }
  Object* gameObject() const override { return object(); }
  RectPlace* RewardAnchor() const override { return rewardAnchor.get(); }
  bool WasContinueClicked() const override { return wasContinueClicked_; }
  void ContinueClicked() { wasContinueClicked_ = true; }

  Ref<RectPlace> rewardAnchor;

 private:
  // Set once and not taken back, so a view serves for one showing.
  bool wasContinueClicked_ = false;
};

}  // namespace Dunmere::Chests
