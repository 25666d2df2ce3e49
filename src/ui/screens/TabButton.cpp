/*
 * A tab button that plays one clip when its tab is chosen and another when it is left. Initialize
 * sets the matching still pose at once, without any visible movement.
 */
#include "engine/animation/ClipPlayer.h"
#include "ui/screens/TabContent.h"

namespace Dunmere::MainScreen {

class TabButton final : public engine::Component, public ITabButton {
 public:
  void fields(engine::Fields& f) override {
    f("button", button), f("animation", animation), f("selectedClip", selectedClip),
        f("deselectedClip", deselectedClip);
  }
  engine::RectPlace* Root() const override { return object()->rect(); }
  ViewButton& Button() override { return button; }
  // The pose in which the other animation begins.
  void Initialize(bool selected) override {
    // Playing, sampling and stopping in this order applies the clip's first frame and goes no
    // further. For false that is the start of selectedClip, so a later Selected() continues from
    // the same pose without a jump.
    animation->play((selected ? deselectedClip : selectedClip)->name);
    animation->sample();
    animation->stop();
  }
  Step Selected() override { return Play(animation, selectedClip->name); }
  Step Deselected() override { return Play(animation, deselectedClip->name); }

  ViewButton button;
  engine::Ref<engine::ClipPlayer> animation;
  engine::Asset<engine::AnimationClip> selectedClip, deselectedClip;

 private:
  // Static and with parameters by value, so the coroutine holds its own copies and doesn't touch
  // the button, which may be destroyed before the body runs.
  static Step Play(engine::Ref<engine::ClipPlayer> animation, std::string clip) {
    if (animation) animation->play(clip);  // the screen may have gone meanwhile
    co_return;
  }
};
TYPE(TabButton)

}  // namespace Dunmere::MainScreen
