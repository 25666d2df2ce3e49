/*
 * Four views that close an attempt or follow it, each giving its caller the game object and the
 * part it needs: a skip button, or for rewards an anchor. Two of them share IAttemptEndedView, so
 * code that pushes, waits for and pops such a view can work without knowing which one it holds.
 * The level complete view carries more: it makes a king simulation when it is created, lends out
 * his camera while he exists and destroys him when it goes.
 */
#pragma once

#include "engine/canvas/Canvas.h"
#include "play/mainlevels/MainLevels.h"
#include "play/stages/King.h"
#include "ui/views/CanvasViews.h"

// The screens that end an attempt.
namespace Dunmere::MainLevels {

// Out of moves.
class AttemptEndedView final : public engine::Component, public IAttemptEndedView {
 public:
  void fields(engine::Fields& f) override { f("skipButton", skipButton); }
  engine::Object* gameObject() const override { return object(); }
  ViewButton& SkipButton() override { return skipButton; }

  ViewButton skipButton;
};

// Covers the whole screen: it is also the way out of the level. The king celebrates in front of it, in a
// scene of his own.
class LevelCompleteView final : public engine::Component,
                                public QuellarModules::ViewFramework::IOverlayView,
                                public IAttemptEndedView,
                                public QuellarModules::ViewFramework::ICustomCameraRetriever {
 public:
  void fields(engine::Fields& f) override {
    f("skipButton", skipButton), f("waitTime", waitTime), f("kingSimulationPrefab", kingSimulationPrefab);
  }
  void created() override {
    // The prefab is optional. Without one instance_ stays empty, which destroyed() and
    // GetCustomCameras() both check for.
    if (kingSimulationPrefab) instance_ = engine::instantiate(kingSimulationPrefab.get());
  }
  void destroyed() override {
    // The simulation is an object of its own, made by created(), so it has to be destroyed here or
    // it would outlive the view.
    if (instance_) engine::destroy(instance_->object());
  }
  void groupChanged() override;  // he leaves with the view
  std::vector<engine::Camera*> GetCustomCameras() override {
    // One camera with a king, an empty list without him; a null camera is not put in the list for
    // a missing king.
    return instance_ ? std::vector{instance_->KingCamera()} : std::vector<engine::Camera*>{};
  }
  engine::Object* gameObject() const override { return object(); }
  ViewButton& SkipButton() override { return skipButton; }
  // MainLevelAttemptFlow::Completed() waits this long after it has pushed the view.
  float WaitTime() const { return waitTime; }

  ViewButton skipButton;
  float waitTime = 2;  // seconds
  engine::Asset<DunmereGameBoard::KingLevelCompleteSimulation> kingSimulationPrefab;

 private:
  engine::Ref<DunmereGameBoard::KingLevelCompleteSimulation> instance_;
};

class MainLevelAftermathView final : public engine::Component, public IMainLevelAftermathView {
 public:
  void fields(engine::Fields& f) override { f("skipButton", skipButton); }
  engine::Object* gameObject() const override { return object(); }
  ViewButton& SkipButton() override { return skipButton; }

  ViewButton skipButton;
};

class MainLevelRewardView final : public engine::Component, public IMainLevelRewardView {
 public:
  void fields(engine::Fields& f) override { f("rewardAnchor", rewardAnchor); }
  engine::Object* gameObject() const override { return object(); }
  engine::RectPlace* RewardAnchor() const override { return rewardAnchor.get(); }
  // This view has no button to wait for, so a caller that asks is told to go on.
  bool WasContinueClicked() const override { return true; }

  engine::Ref<engine::RectPlace> rewardAnchor;
};

}  // namespace Dunmere::MainLevels
