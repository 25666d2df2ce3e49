/*
 * Feeds the small views that show the present main level. The name and reward controllers keep a
 * list of living widgets and push the new value to them when the model's event fires, while the
 * goal and praise controllers fill a widget once, when it is initialized. The reward widget
 * doesn't show a new amount at once but counts towards it over several frames. The purse has no
 * controller: it places itself when it is created.
 */
#include "play/mainlevels/Widgets.h"

#include <algorithm>
#include <cmath>

#include "board/levels/LevelDatabase.h"
#include "engine/core/Environment.h"
#include "engine/scene/Scene.h"
#include "foundation/fibers/FiberHelper.h"
#include "foundation/random/Random.h"
#include "play/flow/PlayLevelFlow.h"
#include "ui/localization/L.h"

namespace Dunmere::MainLevels {

TYPE(MainLevelNameWidget, needs<LifecycleBroadcaster>())
TYPE(MainLevelRewardWidget)
TYPE(MainLevelCollectGoalWidget)
TYPE(LevelCompleteTextWidget)
TYPE(LevelCompleteTextDatabase)
TYPE(PopUpPurse)

// --- the name ---------------------------------------------------------------------------------------------

MainLevelNameWidgetController::MainLevelNameWidgetController(IMainLevelProvider& levels,
                                                             IMainProgressionModel& mainProgression)
    : ComponentLifecycleHandler(InitializationTiming::Creation), levels_(levels) {
  // The handler captures this and walks widgets_, so a widget must leave the list before it dies.
  progressChanged_ = mainProgression.ProgressChanged.add([this] {
    for (IMainLevelNameWidget* widget : widgets_) widget->SetName(Name());
  });
}
void MainLevelNameWidgetController::InitializeComponent(IMainLevelNameWidget* widget) {
  // The event tells only of later changes, so a new widget gets its first text here.
  widget->SetName(Name());
  widgets_.push_back(widget);
}
std::string MainLevelNameWidgetController::Name() const {
  std::int32_t number = 0;
  // Without a level number the label is left empty; number 12 turns an untranslated template into
  // "Level 12".
  if (!levels_.TryGetLevelNumber(number)) return {};
  return QuellarModules::Localization::Fill(L::Get("Level {0}"), {std::to_string(number)});
}

// --- the coins --------------------------------------------------------------------------------------------

void MainLevelRewardWidget::SetAmount(std::int32_t amount) {
  // It changes several times in a frame: one count follows them all.
  start_ = prevAmount_;
  end_ = amount;
  time_ = 0;
  // A running count reads start_, end_ and time_ anew at each step, so it turns to the new amount
  // by itself. From a shown 0, calls with 50 and then 80 in one frame make a single count from 0
  // to 80.
  if (counting_.IsDone()) counting_.Run(CountUp());
}
Step MainLevelRewardWidget::CountUp() {
  co_yield FiberHelper::Wait(delay);
  const engine::Curve curve = amountCurve.empty() ? engine::Curve::linear(0, 0, 0.25f, 1) : amountCurve;
  for (;; time_ += engine::environment().delta) {
    // Time is held at the curve's end, so the count finishes on its last point. From 20 to 100, a
    // share of 0.5 shows 60.
    const float share = curve.evaluate(std::min(time_, curve.duration()));
    const float amount = static_cast<float>(start_) + static_cast<float>(end_ - start_) * share;
    prevAmount_ = static_cast<std::int32_t>(std::nearbyint(amount));
    amountLabel->setText(std::to_string(prevAmount_));
    // Checked after the label is written, so that the final amount is shown before the count ends.
    if (time_ >= curve.duration()) co_return;
    co_yield nullptr;
  }
}

MainLevelRewardWidgetController::MainLevelRewardWidgetController(IMainLevelRewardModel& rewardModel)
    : ComponentLifecycleHandler(InitializationTiming::Creation), rewardModel_(rewardModel) {
  amountChanged_ = rewardModel.AmountChanged.add([this] {
    for (IMainLevelRewardWidget* widget : widgets_) widget->SetAmount(rewardModel_.Amount());
  });
}
void MainLevelRewardWidgetController::InitializeComponent(IMainLevelRewardWidget* widget) {
  widgets_.push_back(widget);
  widget->SetAmount(rewardModel_.Amount());
}

// --- the goals --------------------------------------------------------------------------------------------

void MainLevelCollectGoalWidget::UpdateGoals(play::ILevelStage& stage) {
  for (DunmereGameBoard::IGoalData* goal : stage.GameboardGoals().GetRemainingGoals()) {
    const auto* picture = visualGoalsDatabase->GetStaticGoal(goal->PieceId());
    if (!picture) {
      engine::logError("No static goal set up VisualGoalsDatabase for id " + goal->PieceId());
      continue;
    }
    auto* piece = engine::instantiate(picture);
    piece->Initialize(goal->Colors());
    auto* slot = engine::instantiate(goalSlotPrefab.get(), grid.get());
    slot->object()->setLayer(grid->object()->layer(), true);
    slot->Initialize(goal, piece);
  }
}

// A board of its own tells what the level asks for; nobody plays it.
void MainLevelCollectGoalWidgetController::InitializeComponent(MainLevelCollectGoalWidget* widget) {
  BoardEngine::LevelAsset* level = levels_.TryGetCurrentLevel();
  if (!level) return;
  try {
    auto attempt = attempts_.CreateAttempt(level->LevelData());
    auto stage = stages_.Create(*attempt, level->LevelData(), {});
    widget->UpdateGoals(*stage);
  } catch (const engine::Error&) {
    // It can't be played. That is told, once, to whoever tries.
  }
}

// --- the praise -------------------------------------------------------------------------------------------

const std::string& LevelCompleteTextDatabase::GetRandomText() const {
  const auto count = static_cast<std::int32_t>(Messages.size());
  // On an empty list at() throws, whatever number was drawn.
  return Messages.at(static_cast<std::size_t>(QuellarModules::Random::EngineRandom().Range(0, count)));
}
void LevelCompleteTextWidgetController::InitializeComponent(ILevelCompleteTextWidget* widget) {
  widget->SetText(L::Get(texts_.GetRandomText()));
}

// --- the purse --------------------------------------------------------------------------------------------

void PopUpPurse::created() {
  using DunmereGameBoard::PlayLevel::PlayLevelView;
  const auto isLevel = [](const engine::Object* root) { return root->getBelow<PlayLevelView>() != nullptr; };
  if (std::ranges::none_of(engine::Scene::current().roots(), isLevel)) return;
  engine::RectPlace& purse = *object()->rect();
  purse.setAnchors({0.5f, 0.5f}, {0.5f, 0.5f});
  purse.setPivot({0.5f, 1});
  // The pivot is on the purse's top edge, so this places that edge: a panel height of 600 and a
  // distance of 38 give -338.
  purse.setAnchoredPosition({0, -panel->sizeDelta().y / 2 - distance});
}

}  // namespace Dunmere::MainLevels
