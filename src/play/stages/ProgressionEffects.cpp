/*
 * Shows effects over the board when the player has come far enough, when a set number of moves is
 * left, or when a stage other than the last is complete. For each stage with effect data a
 * measurer follows what the goals still need, and its changes lead to Evaluate, which spawns what
 * is due. The two spawners at the end hand their effects to the same system, whether or not the
 * stage has such data. Spawn holds an effect back until the attempt has started.
 */
#include "play/stages/ProgressionEffects.h"

#include <algorithm>
#include <cmath>

#include "engine/canvas/Canvas.h"
#include "foundation/assets/AssetModel.h"
#include "ui/localization/L.h"

namespace DunmereGameBoard {

TYPE(ProgressionEffectLevelFeatureData, JsonId{"ProgressionEffects"})
TYPE(ProgressionEffectDatabase)
TYPE(VisualProgressionEffectsSystem)
TYPE(ProgressionEffectMessage)
TYPE(WordsAboveBoard)

const ProgressionEffectInfo* ProgressionEffectDatabase::TryGetEffect(std::string_view id) const {
  // With duplicate ids the first entry wins. The result points into the list itself, or is null
  // for an unknown id.
  auto found = std::ranges::find(effects, id, &ProgressionEffectInfo::id);
  return found == effects.end() ? nullptr : &*found;
}
const IProgressionEffectDatabase* ProgressionEffectDatabaseFactory::Create() {
  return AssetModels::Get<ProgressionEffectDatabase>("GameBoard/ProgressionEffectDatabase");
}

void ProgressionEffectMessage::SetMessage(const std::string& message) {
  // Without a localization runtime the message is shown as it stands, not looked up as a key.
  text->setText(L::Runtime() ? L::Get(message) : message);
}

void WordsAboveBoard::Align(VisualBoard& board) {
  // Of the room that is open, and without the place where enemies stand.
  const float edge = std::min(board.GetBoardRect().max().y, board.GetBoardRectWithModifiers().max().y);
  const Vec3 at = place()->position();
  // Height is counted from the board's centre and capped: an edge at 4, a centre at 1 and a gap of
  // 0.5 give 3.5, but no more than highest.
  place()->setPosition({at.x, std::min(edge - board.GetBoardCenter().y + gap, highest), at.z});
}

// --- how far the player is --------------------------------------------------------------------------------

ProgressionEffectMeasurer::ProgressionEffectMeasurer(IGameboardGoals& goals)
    : goals_(goals), initialHealth_(AmountLeft()), currentHealth_(initialHealth_) {
  // The sum is taken anew at each collected piece instead of being counted down, so it can't drift
  // from the goals.
  for (IGoalData* goal : goals.GetRemainingGoals())
    collected_.emplace_back(goal->PieceCollected.add([this](Piece*) { SetCurrentHealth(AmountLeft()); }));
}
std::int32_t ProgressionEffectMeasurer::AmountLeft() const {
  std::int32_t sum = 0;
  for (const IGoalData* goal : goals_.GetRemainingGoals()) sum += goal->GoalAmountLeft();
  return sum;
}
std::int32_t ProgressionEffectMeasurer::Progression() const {
  // Nothing to collect counts as finished, which also avoids dividing by zero. Otherwise, with 30
  // of 40 left, the share is 0.75 and the result about a quarter of MaxProgression, rounded to a
  // whole number.
  if (initialHealth_ == 0) return MaxProgression;
  const float left = static_cast<float>(currentHealth_) / static_cast<float>(initialHealth_);
  return MaxProgression - static_cast<std::int32_t>(std::nearbyint(left * MaxProgression));
}

// --- what is due ------------------------------------------------------------------------------------------

void VisualProgressionEffectsSystem::VisualAttemptCreated(IVisualLevelAttempt& attempt) {
  database_ = ProgressionEffectDatabaseFactory::Create();
  attempt.StageChanged.add(Ref<Component>(this), [this](play::ILevelStage& stage) { HandleStage(stage); });
}

void VisualProgressionEffectsSystem::HandleStage(play::ILevelStage& stage) {
  // Set even if the stage has no effect data, since Spawn asks it about the attempt for the
  // spawners' effects too.
  currentStage_ = &stage;
  effectMeasurer_.reset();
  levelFeatureData_ = stage.Data()->GetData<ProgressionEffectLevelFeatureData>();
  if (!levelFeatureData_) return;
  effectMeasurer_ = std::make_unique<ProgressionEffectMeasurer>(stage.GameboardGoals());
  effectMeasurer_->ProgressionChanged.add([this] { Evaluate(); });
  // Effects with a threshold of 0 are due before any piece is collected, and no change would
  // announce them.
  Evaluate();
}
void VisualProgressionEffectsSystem::Evaluate() {
  // An effect enters the fired set only once its threshold is reached, because the comparison
  // comes first; the other way round, effects not yet due would be used up. Records are told apart
  // by address, so two with equal content both appear.
  for (const ProgressionEffect& effect : levelFeatureData_->Effects)
    if (effect.Progression <= effectMeasurer_->Progression() && alreadyFiredEffects_.insert(&effect).second)
      SpawnEffect(effect);
}

// It stays where it is when the board leaves, but goes with the level's view.
Step VisualProgressionEffectsSystem::Spawn(ProgressionEffect effect) {
  // The effect is taken by value because this step pauses below, and the caller's own may be gone
  // by then.
  const ProgressionEffectInfo* info = database_ ? database_->TryGetEffect(effect.EffectId) : nullptr;
  if (!info) co_return;
  while (!currentStage_->AttemptStarted()) co_yield nullptr;
  if (effect.Delay > 0) co_yield Fiber::Wait(effect.Delay);
  Vec3 at{effect.IsCentred ? visualBoard_->GetBoardCenter()
                           : Coord(effect.CoordX, effect.CoordY).ToVector2()};
  at.z = visualBoard_->GetDepth(at, 3);
  BoardEffect* shown = visualBoard_->Pool().SpawnEffectInstance(info->Effect(), at, object()->layer());
  if (!shown) co_return;
  shown->place()->setScale(1);
  if (auto* words = shown->object()->getBelow<WordsAboveBoard>()) words->Align(*visualBoard_);
  const engine::Canvas* view = object()->getAbove<engine::Canvas>();
  // Moves it under the nearest canvas, or beside this component if there is none, and keeps its
  // place in the world.
  shown->place()->setParent(view ? view->place() : place()->parent(), Place::Keep::World);
  if (auto* message = shown->object()->get<IProgressionEffectMessage>()) message->SetMessage(effect.Message);
}

// --- those of every level ---------------------------------------------------------------------------------

namespace DefaultEffects {

TYPE(MovesLeftEffectSpawner)
TYPE(StageCompleteEffectSpawner)

void MovesLeftEffectSpawner::OnGameBoardChange(GameBoard& board, VisualBoard&) {
  changed_ = board.MovesTracker.MovesAmountChanged.add(Ref<Component>(this), [this, &board](std::int32_t) {
    // Only the exact number counts: with movesLeft at 5, a change from 6 to 5 shows the effect.
    if (board.MovesTracker.CurrentMoves() != movesLeft) return;
    visualProgressionEffectsSystem->SpawnEffect({.EffectId = effectId, .IsCentred = true});
    // Once per board; the next board subscribes again.
    changed_.remove();
  });
}

void StageCompleteEffectSpawner::VisualAttemptCreated(IVisualLevelAttempt& attempt) {
  attempt.StageChanged.add(Ref<Component>(this), [this](play::ILevelStage& stage) {
    // After the last stage the whole level is over, so there is no stage to announce.
    if (stage.StageInformation().IsLastStage()) return;
    auto& tracker = *stage.GameBoard().GetSystem<IGoalsTracker>();
    for (IGoalData* goal : tracker.CollectGoals())
      goal->GoalStateChanged.add(Ref<Component>(this), [this, &tracker] { Check(tracker); });
    alreadySpawned_ = false;
  });
}
void StageCompleteEffectSpawner::Check(const IGoalsTracker& goals) {
  // Each goal that changes state comes through here, so the flag keeps a later change from showing
  // the effect twice in one stage.
  if (!Enabled || alreadySpawned_ || !goals.CompletedAllGoals()) return;
  visualProgressionEffectsSystem->SpawnEffect({.EffectId = effectId, .IsCentred = true});
  alreadySpawned_ = true;
}

}  // namespace DefaultEffects
}  // namespace DunmereGameBoard
