#pragma once

#include "engine/canvas/Text.h"
#include "engine/render/Camera.h"
#include "foundation/fibers/Fiber.h"
#include "play/boosters/BoosterModel.h"

namespace play {
class ILevelStage;
}

// What is shown over the board while the player decides where, or whether, a booster is used.
namespace PlayFlow {

// A part of an overlay that comes and goes with it.
class IBoosterOverlayAnimatedItem {
 public:
  virtual Step Show() = 0;
  virtual Step Hide() = 0;

 protected:
  ~IBoosterOverlayAnimatedItem() = default;
};
// Darkens what lies behind.
class BoosterOverlayFade final : public engine::Component, public IBoosterOverlayAnimatedItem {
 public:
  void fields(engine::Fields& f) override {
    f("overlayAlpha", overlayAlpha), f("overlayFadeInDuration", overlayFadeInDuration),
        f("overlayFadeOutDuration", overlayFadeOutDuration);
  }
  Step Show() override;
  Step Hide() override;

  float overlayAlpha = 0.5f, overlayFadeInDuration = 0.25f, overlayFadeOutDuration = 0.1f;  // seconds
};

// The question whether to use a booster that needs no cell.
class BoosterConfirmationButton final : public engine::Component {
 public:
  void InvokeClick() { OnClick(); }
  void InvokeCancel() { OnCancel(); }
  Step WaitForConfirmationButton(EnumeratorResult<bool> doBooster);

  engine::Event<> OnClick, OnCancel;
};

class BoosterConfirmationOverlay final : public engine::Component {
 public:
  void fields(engine::Fields& f) override {
    f("boosterInfoText", boosterInfoText), f("title", title), f("background", background);
  }
  void Initialize(play::ILevelStage& levelStage, DunmereGameBoard::IVisualLevelAttempt& visualLevelAttempt,
                  const DunmereGameBoard::IBoosterLogic* boosterLogic, const IBoosterDefinition& boosterInfo);
  Step Show();
  Step Hide();
  void destroyed() override { StopHighlighting(); }

  engine::Ref<engine::Text> boosterInfoText, title;  // may be none
  engine::Ref<engine::Object> background;            // may be none

 private:
  Step Animate(Step (IBoosterOverlayAnimatedItem::*change)());
  void StopHighlighting();

  play::ILevelStage* levelStage_ = nullptr;
  IBoosterUtility* boosterUtility_ = nullptr;
  const DunmereGameBoard::IBoosterLogic* boosterLogic_ = nullptr;
  engine::Ref<engine::Component> boardHighlights_;
  engine::Ref<engine::Camera> boardCamera_;
  std::optional<bool> prevTutorialHighlightsToggle_;
};

struct BoosterOverlayConfiguration {
  std::string boosterID;
  engine::Asset<BoosterConfirmationOverlay> overlayTemplate;
  void fields(engine::Fields& f) { f("boosterID", boosterID), f("overlayTemplate", overlayTemplate); }
};
class BoosterOverlayDatabase final {
 public:
  void fields(engine::Fields& f) { f("boosterOverlayConfigurations", boosterOverlayConfigurations); }
  const BoosterOverlayConfiguration* TryGetBoosterOverlayConfiguration(std::string_view boosterID) const;
  std::vector<BoosterOverlayConfiguration> boosterOverlayConfigurations;
};

// Holds one overlay at a time, over the whole view.
class BoosterConfirmationOverlayContainer final : public engine::Component {
 public:
  void Initialize(IBoosterModel& boosterModel, play::ILevelStage& levelStage,
                  DunmereGameBoard::IVisualLevelAttempt& visualLevelAttempt) {
    boosterModel_ = &boosterModel;
    levelStage_ = &levelStage;
    visualLevelAttempt_ = &visualLevelAttempt;
  }
  // True when the player confirmed. An overlay without a button stays until it is hidden.
  Step ShowOverlay(std::string boosterId, EnumeratorResult<bool> boosterTriggerdFromOverlay);
  void HideOverlay();
  void destroyed() override { Fiber::TerminateIfAble(hideOverlayFiber_); }

 private:
  BoosterConfirmationOverlay* CreateOverlay(const std::string& boosterId);
  Step HideAndDestroy();

  IBoosterModel* boosterModel_ = nullptr;
  play::ILevelStage* levelStage_ = nullptr;
  DunmereGameBoard::IVisualLevelAttempt* visualLevelAttempt_ = nullptr;
  AssetModel assets_;
  engine::Ref<BoosterConfirmationOverlay> overlay_;
  std::shared_ptr<Fiber> hideOverlayFiber_;
};

}  // namespace PlayFlow
