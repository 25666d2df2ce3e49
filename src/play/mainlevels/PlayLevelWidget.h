/*
 * Declares the widget that carries a play button and the controller that supplies it. A widget
 * reports clicks and its own end through events and does not know the controller, while the
 * controller keeps plain pointers to widgets and drops each one on its Destroyed event.
 */
#pragma once

#include <vector>

#include "board/factory/StageTypes.h"
#include "engine/core/Event.h"
#include "foundation/lifecycle/LifecycleBroadcasting.h"
#include "foundation/prefs/UserSettings.h"
#include "play/mainlevels/MainLevels.h"
#include "play/mainlevels/PlayButton.h"
#include "player/progress/MainProgression.h"

namespace Dunmere {

// Where the play button of the next level is put.
class IPlayLevelWidget {
 public:
  engine::Event<> PlayButtonClicked, Destroyed;
  // The widget takes the button over and destroys it when the next is set.
  virtual void SetPlayButton(IPlayButton* playButton, std::int32_t levelNumber) = 0;  // null: none

 protected:
  ~IPlayLevelWidget() = default;
};

class PlayLevelWidget final : public engine::Component, public IPlayLevelWidget {
 public:
  void SetPlayButton(IPlayButton* playButton, std::int32_t levelNumber) override;
  // Passes the engine's callback on as the event by which the controller forgets this widget.
  void destroyed() override { Destroyed(); }

 private:
  IPlayButton* playButton_ = nullptr;  // below this object
};

// Keeps every widget at the player's next level, and starts it.
class PlayLevelWidgetController final : public ComponentLifecycleHandler<IPlayLevelWidget> {
 public:
  using Factories = DunmereGameBoard::StageTypeRegistry<IPlayButtonFactory>;
  PlayLevelWidgetController(IMainLevelStarter* mainLevelStarter, IMainLevelProvider* mainLevelProvider,
                            Factories* playButtonFactoryRegistry, IMainProgressionModel* mainProgressionModel,
                            IUserSettings* userSettings);
  void InitializeComponent(IPlayLevelWidget* widget) override;

 private:
  IPlayButton* CreatePlayButton();  // null after the last level
  std::int32_t LevelNumber() const;
  void OnPlayButtonClicked();
  void OnProgressChanged();

  IMainLevelStarter& mainLevelStarter_;
  IMainLevelProvider& mainLevelProvider_;
  Factories& playButtonFactoryRegistry_;
  std::vector<IPlayLevelWidget*> registeredComponents_;
  // The number last given to the widgets, against which a sync is compared.
  std::int32_t shownNumber_ = 0;
  // Their callbacks use the members above. Declared last, the tokens are released first, while the
  // list and the number still exist.
  engine::ScopedToken progressChanged_, synced_;
};

}  // namespace Dunmere
