/*
 * A button that shows the level's number in the player's language, hands out its engine button for
 * others to listen to, and destroys its whole object on request. The system builds the registry in
 * which button factories are found by kind of stage.
 */
#include "play/mainlevels/PlayButton.h"

#include "board/factory/StageTypes.h"
#include "engine/canvas/Button.h"
#include "engine/canvas/Text.h"
#include "foundation/composition/Producer.h"
#include "ui/localization/L.h"

namespace Dunmere {

class PlayButton final : public engine::Component, public IPlayButton {
 public:
  void fields(engine::Fields& f) override { f("button", button), f("textLabel", textLabel); }
  engine::Object* GameObject() const override { return object(); }
  engine::Button* Button() const override { return button.get(); }
  void SetLevelNumber(std::int32_t levelNumber) override {
    // The pattern is translated first and filled in afterwards, so a translation may put the
    // number where it needs it. Left as it is, 12 gives "Level 12".
    textLabel->setText(
        QuellarModules::Localization::Fill(L::Get("Level {0}"), {std::to_string(levelNumber)}));
  }
  void Destroy() override { engine::destroy(object()); }

  engine::Ref<engine::Button> button;
  engine::Ref<engine::Text> textLabel;
};
TYPE(PlayButton)

struct PlayButtonSystem {
  std::unique_ptr<DunmereGameBoard::StageTypeRegistry<IPlayButtonFactory>> playButtonFactoryRegistry;
  static PlayButtonSystem Build() {
    return {std::make_unique<DunmereGameBoard::StageTypeRegistry<IPlayButtonFactory>>()};
  }
};
BUILDER(PlayButtonSystem)

}  // namespace Dunmere
