/*
 * Adds the settings tab and drives the switches in it. The system registers the tab controller,
 * which creates the button and the content from assets, and also holds a handler for the switch
 * rows. When a row is initialised, the handler shows its current state and subscribes to its
 * button. A click then flips the value in the audio or vibration settings and redraws the row from
 * them. The rows keep no on or off state of their own: the settings are the one source of it.
 */
#include "boardview/core/Feedback.h"
#include "foundation/assets/AssetModel.h"
#include "foundation/composition/Producer.h"
#include "foundation/lifecycle/LifecycleBroadcasting.h"
#include "ui/screens/TabContent.h"

namespace Dunmere::Settings {

using DunmereGameBoard::AudioSettings;
using DunmereGameBoard::IHapticFeedbackSettings;

class SettingsTabContent final : public engine::Component {};
TYPE(SettingsTabContent)

class IAssetModel {
 public:
  virtual ~IAssetModel() = default;
  virtual ITabButton* CreateSettingsTabButton() = 0;
  virtual SettingsTabContent* CreateSettingsTabContent() = 0;
};
class AssetModel final : public IAssetModel {
 public:
  ITabButton* CreateSettingsTabButton() override {
    return AssetModels::Create<ITabButton>("Settings/SettingsTabButton");
  }
  SettingsTabContent* CreateSettingsTabContent() override {
    return AssetModels::Create<SettingsTabContent>("Settings/SettingsTabContent");
  }
};

class SettingsTabContentController final : public MainScreen::TabContentController {
 public:
  explicit SettingsTabContentController(std::unique_ptr<IAssetModel> assetModel)
      : assetModel_(std::move(assetModel)) {}
  ITabButton* CreateTabButton() override { return assetModel_->CreateSettingsTabButton(); }
  // The highest order among the rankings (2), teams (4) and settings tabs, which puts this one
  // after the other two.
  std::int32_t Order() const override { return 5; }

 private:
  engine::Component* CreateContent() override { return assetModel_->CreateSettingsTabContent(); }
  std::unique_ptr<IAssetModel> assetModel_;
};

// What the player can turn off.
enum class Setting : std::int32_t { Sound = 0, Music = 1, Vibration = 2 };
ENUM(Setting, Sound, Music, Vibration)

// A row of the settings; it shows one of two pictures.
class SettingSwitch final : public engine::Component {
 public:
  // The authored data chooses by "setting" what a row controls, so one component serves sound,
  // music and vibration alike.
  void fields(engine::Fields& f) override {
    f("setting", setting), f("button", button), f("on", on), f("off", off);
  }
  void Show(bool isOn) {
    // Both objects are set on each call, so exactly one picture is active whatever the row was
    // authored with. Both references must be filled in.
    on->setActive(isOn);
    off->setActive(!isOn);
  }

  Setting setting = Setting::Sound;
  ViewButton button;
  engine::Ref<engine::Object> on, off;
};
TYPE(SettingSwitch, needs<LifecycleBroadcaster>())

class SettingSwitchController final : public ComponentLifecycleHandler<SettingSwitch> {
 public:
  SettingSwitchController(AudioSettings& audio, IHapticFeedbackSettings& vibration)
      : ComponentLifecycleHandler(InitializationTiming::Creation), audio_(audio), vibration_(vibration) {}
  // Shows the stored state first, since the authored pictures know nothing of it. The closure
  // keeps bare pointers to the row and to this handler: it lives in the event of the row's own
  // button and so goes away with the row, but the handler must outlive the rows.
  void InitializeComponent(SettingSwitch* row) override {
    row->Show(IsOn(row->setting));
    row->button.Clicked().add([this, row] {
      // The value is read at the moment of the click, not remembered from the last one, so a
      // change made elsewhere is respected. With sound on, IsOn gives true, Turn gets false, and
      // the next line reads the setting again, so the picture follows what was really stored.
      Turn(row->setting, !IsOn(row->setting));
      row->Show(IsOn(row->setting));
    });
  }

 private:
  bool IsOn(Setting setting) const {
    switch (setting) {
      case Setting::Sound:
        return audio_.IsAllowedToPlaySoundEffects();
      case Setting::Music:
        return audio_.IsAllowedToPlayMusic();
      case Setting::Vibration:
        return vibration_.IsEnabled();
    }
    // Reached just by a number outside the enum, for example from bad authored data; such a row
    // shows as off.
    return false;
  }
  // Must cover the same cases as IsOn, or a row would show one setting and change another. A
  // number outside the enum changes nothing.
  void Turn(Setting setting, bool on) {
    switch (setting) {
      case Setting::Sound:
        return audio_.AllowSoundEffects(on);
      case Setting::Music:
        return audio_.AllowMusic(on);
      case Setting::Vibration:
        // Vibration has two calls in place of a flag, so the flag is turned into a choice here.
        return on ? vibration_.Enable() : vibration_.Disable();
    }
  }

  AudioSettings& audio_;
  IHapticFeedbackSettings& vibration_;
};

class SettingsSystem final {
 public:
  // The audio and vibration pointers are dereferenced for the switch handler before the body runs,
  // so they must not be null. The tab controller is registered by address and stays owned by this
  // system.
  SettingsSystem(ITabContentControllerRegistry* tabs, AudioSettings* audio,
                 IHapticFeedbackSettings* vibration)
      : switches_(*audio, *vibration) {
    tabs->Register(&controller_);
  }

 private:
  SettingSwitchController switches_;
  SettingsTabContentController controller_{std::make_unique<AssetModel>()};
};
SERVICE(SettingsSystem, ITabContentControllerRegistry, AudioSettings, IHapticFeedbackSettings)

}  // namespace Dunmere::Settings
