/*
 * Declares the widgets that show the present main level and the controllers that fill them.
 * Widgets know nothing of the models: a controller gets each one through InitializeComponent,
 * hands it a value and, for the name and the reward, keeps a borrowed pointer until
 * TeardownComponent. Those two controllers also hold an event token, through which later changes
 * reach the widgets in their lists. The goals and the praise are set once and not refreshed.
 */
#pragma once

#include "boardview/goals/VisualGoalsPrefabDatabase.h"
#include "play/mainlevels/MainLevels.h"
#include "play/stages/Interface.h"
#include "player/progress/MainProgression.h"

// Small parts of any view that tell of the present main level, and what feeds them.
namespace Dunmere::MainLevels {

// The protected destructor keeps whoever holds this interface from deleting the widget through it;
// its controller only borrows it.
class IMainLevelNameWidget {
 public:
  virtual void SetName(const std::string& text) = 0;

 protected:
  ~IMainLevelNameWidget() = default;
};
class MainLevelNameWidget final : public engine::Component, public IMainLevelNameWidget {
 public:
  void fields(engine::Fields& f) override { f("label", label); }
  void SetName(const std::string& text) override { label->setText(text); }
  engine::Ref<engine::Text> label;
};

class IMainLevelRewardWidget {
 public:
  virtual void SetAmount(std::int32_t amount) = 0;

 protected:
  ~IMainLevelRewardWidget() = default;
};
// Counts up to the coins that the level pays.
class MainLevelRewardWidget final : public engine::Component, public IMainLevelRewardWidget {
 public:
  void fields(engine::Fields& f) override {
    f("amountLabel", amountLabel), f("delay", delay), f("amountCurve", amountCurve);
  }
  // Can be called while a count is running: the count then goes on from the amount shown towards
  // the new one.
  void SetAmount(std::int32_t amount) override;
  // The runner is in the manual bucket, so the count moves on by this call.
  void frame() override { counting_.Step(); }

  engine::Ref<engine::Text> amountLabel;
  float delay = 0;  // seconds
  // Gives the share of the way covered at a given time. If empty, a straight line over 0.25 is
  // used instead. Its last point should be 1, or the count ends on another amount than the one
  // set.
  engine::Curve amountCurve;

 private:
  Step CountUp();
  FiberRunner counting_{FiberBucket::Manual};
  std::int32_t prevAmount_ = 0;  // as it is shown
  std::int32_t start_ = 0, end_ = 0;
  // Time within the curve, without the delay; SetAmount puts it back to 0.
  float time_ = 0;
};

// What a level asks for, in a row of slots.
class MainLevelCollectGoalWidget final : public engine::Component {
 public:
  void fields(engine::Fields& f) override {
    f("visualGoalsDatabase", visualGoalsDatabase), f("grid", grid), f("goalSlotPrefab", goalSlotPrefab);
  }
  void UpdateGoals(play::ILevelStage& stage);  // adds a slot for each goal

  engine::Asset<DunmereGameBoard::VisualGoalsPrefabDatabase> visualGoalsDatabase;
  // Parent of the new slots, which also take over its layer.
  engine::Ref<engine::RectPlace> grid;
  engine::Asset<DunmereGameBoard::VisualGoalSlot> goalSlotPrefab;
};

class ILevelCompleteTextWidget {
 public:
  virtual void SetText(const std::string& text) = 0;

 protected:
  ~ILevelCompleteTextWidget() = default;
};
class LevelCompleteTextWidget final : public engine::Component, public ILevelCompleteTextWidget {
 public:
  void fields(engine::Fields& f) override { f("label", label); }
  void SetText(const std::string& text) override { label->setText(text); }
  engine::Ref<engine::Text> label;
};
class LevelCompleteTextDatabase final : public ILevelCompleteTextDatabase {
 public:
  void fields(engine::Fields& f) { f("Messages", Messages); }
  const std::string& GetRandomText() const override;
  // Put through the localization before they are shown. At least one is needed, since a draw from
  // an empty list throws.
  std::vector<std::string> Messages;
};

// The purse of a pop-up covers that of the home screen. In a level the goals stand there: it goes below the
// pop-up's panel.
class PopUpPurse final : public engine::Component {
 public:
  void fields(engine::Fields& f) override { f("panel", panel), f("distance", distance); }
  void created() override;
  engine::Ref<engine::RectPlace> panel;
  float distance = 38;
};

// --- what feeds them, as long as the game runs ------------------------------------------------------------

class MainLevelNameWidgetController final : public ComponentLifecycleHandler<IMainLevelNameWidget> {
 public:
  MainLevelNameWidgetController(IMainLevelProvider& levels, IMainProgressionModel& mainProgression);
  void InitializeComponent(IMainLevelNameWidget* widget) override;
  // Without this, the next change of progress would call a widget that is gone.
  void TeardownComponent(IMainLevelNameWidget* widget) override { std::erase(widgets_, widget); }

 private:
  std::string Name() const;
  IMainLevelProvider& levels_;
  std::vector<IMainLevelNameWidget*> widgets_;
  // Declared after widgets_ and so destroyed before it, as the handler walks that list.
  engine::ScopedToken progressChanged_;
};

class MainLevelRewardWidgetController final : public ComponentLifecycleHandler<IMainLevelRewardWidget> {
 public:
  explicit MainLevelRewardWidgetController(IMainLevelRewardModel& rewardModel);
  void InitializeComponent(IMainLevelRewardWidget* widget) override;
  void TeardownComponent(IMainLevelRewardWidget* widget) override { std::erase(widgets_, widget); }

 private:
  IMainLevelRewardModel& rewardModel_;
  std::vector<IMainLevelRewardWidget*> widgets_;
  // Like the token for the name, it has to go before the list that its handler walks.
  engine::ScopedToken amountChanged_;
};

// Keeps no list of widgets: each is filled once, from the level that is current when it is
// initialized.
class MainLevelCollectGoalWidgetController final
    : public ComponentLifecycleHandler<MainLevelCollectGoalWidget> {
 public:
  MainLevelCollectGoalWidgetController(const play::LevelAttemptFactory& attempts,
                                       const play::LevelStageFactory& stages, IMainLevelProvider& levels)
      : ComponentLifecycleHandler(InitializationTiming::Creation),
        attempts_(attempts),
        stages_(stages),
        levels_(levels) {}
  void InitializeComponent(MainLevelCollectGoalWidget* widget) override;

 private:
  // Borrowed, like the two below, so all three must outlive the controller.
  const play::LevelAttemptFactory& attempts_;
  const play::LevelStageFactory& stages_;
  IMainLevelProvider& levels_;
};

class LevelCompleteTextWidgetController final : public ComponentLifecycleHandler<ILevelCompleteTextWidget> {
 public:
  explicit LevelCompleteTextWidgetController(const ILevelCompleteTextDatabase& texts)
      : ComponentLifecycleHandler(InitializationTiming::Creation), texts_(texts) {}
  void InitializeComponent(ILevelCompleteTextWidget* widget) override;

 private:
  const ILevelCompleteTextDatabase& texts_;
};

}  // namespace Dunmere::MainLevels
