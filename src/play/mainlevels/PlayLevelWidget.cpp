/*
 * Puts a play button for the current level on each registered widget and starts the level when it
 * is pressed. A click goes from the engine button through the widget's PlayButtonClicked to the
 * controller, which asks the starter. When progress changes, or a sync brings another level number
 * than shownNumber_, the controller replaces the buttons on all registered widgets.
 */
#include "play/mainlevels/PlayLevelWidget.h"

#include "board/levels/LevelDatabase.h"
#include "engine/canvas/Button.h"
#include "engine/core/Environment.h"
#include "foundation/composition/Producer.h"

namespace Dunmere {

TYPE(PlayLevelWidget, needs<LifecycleBroadcaster>())
SERVICE(PlayLevelWidgetController, IMainLevelStarter, IMainLevelProvider,
        PlayLevelWidgetController::Factories, IMainProgressionModel, IUserSettings)

void PlayLevelWidget::SetPlayButton(IPlayButton* playButton, std::int32_t levelNumber) {
  // The old button goes first, also when null is passed, so the widget does not hold two.
  if (playButton_) playButton_->Destroy();
  playButton_ = playButton;
  if (!playButton) return;
  engine::Object* button = playButton->GameObject();
  button->place()->setParent(object()->place());
  // Reset after the parent is set, to put the button at the widget's own origin at scale 1.
  button->place()->setPosition({});
  button->place()->setScale({1, 1, 1});
  button->setLayer(object()->layer(), true);  // the screen may stand already
  playButton->Button()->clicked.add([this] { PlayButtonClicked(); });
  playButton->SetLevelNumber(levelNumber);
}

PlayLevelWidgetController::PlayLevelWidgetController(IMainLevelStarter* mainLevelStarter,
                                                     IMainLevelProvider* mainLevelProvider,
                                                     Factories* playButtonFactoryRegistry,
                                                     IMainProgressionModel* mainProgressionModel,
                                                     IUserSettings* userSettings)
    : ComponentLifecycleHandler(InitializationTiming::Creation),
      mainLevelStarter_(*mainLevelStarter),
      mainLevelProvider_(*mainLevelProvider),
      playButtonFactoryRegistry_(*playButtonFactoryRegistry),
      progressChanged_(mainProgressionModel->ProgressChanged.add([this] { OnProgressChanged(); })),
      synced_(userSettings->SettingsSynced.add([this] {
        if (LevelNumber() != shownNumber_) OnProgressChanged();  // else a finger on the button would miss it
      })) {}

void PlayLevelWidgetController::InitializeComponent(IPlayLevelWidget* widget) {
  IPlayButton* button = CreatePlayButton();
  if (!button) return;
  // The number is remembered as well, so that a sync which brings the same one leaves the button
  // alone.
  widget->SetPlayButton(button, shownNumber_ = LevelNumber());
  widget->PlayButtonClicked.add([this] { OnPlayButtonClicked(); });
  registeredComponents_.push_back(widget);
  // The list holds raw pointers: without this, the next change of progress would call a widget
  // that is gone.
  widget->Destroyed.add([this, widget] { std::erase(registeredComponents_, widget); });
}

// Null comes back when there is no current level, when the level has no data, or when no factory
// is known for its kind of stage.
IPlayButton* PlayLevelWidgetController::CreatePlayButton() {
  BoardEngine::LevelAsset* level = mainLevelProvider_.TryGetCurrentLevel();
  if (!level) return nullptr;
  const std::shared_ptr<BoardEngine::LevelData> data = level->LevelData();
  IPlayButtonFactory* factory = data ? playButtonFactoryRegistry_.TryGetObject(*data) : nullptr;
  return factory ? factory->Create(*data) : nullptr;
}

std::int32_t PlayLevelWidgetController::LevelNumber() const {
  // Stays 0 if the provider writes no number.
  std::int32_t number = 0;
  mainLevelProvider_.TryGetLevelNumber(number);
  return number;
}

void PlayLevelWidgetController::OnPlayButtonClicked() {
  // A refusal, as when a level is already running, is just logged; the button stays for another
  // press.
  if (!mainLevelStarter_.TryStartLevel()) engine::logWarning("Level could not be started");
}

void PlayLevelWidgetController::OnProgressChanged() {
  shownNumber_ = LevelNumber();
  // Each widget gets a button of its own. After the last level it gets null instead, which takes
  // the old button away.
  for (IPlayLevelWidget* widget : registeredComponents_)
    widget->SetPlayButton(CreatePlayButton(), shownNumber_);
}

}  // namespace Dunmere
