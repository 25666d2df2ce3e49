#pragma once

#include "foundation/fibers/Fiber.h"
#include "ui/screens/MainView.h"
#include "ui/screens/TabContent.h"

namespace Dunmere::MainScreen {

class TabContentControllerRegistry final : public ITabContentControllerRegistry {
 public:
  void Register(ITabContentController* controller) override { tabContentControllers_.push_back(controller); }
  const std::vector<ITabContentController*>& Iterate() const override { return tabContentControllers_; }

 private:
  std::vector<ITabContentController*> tabContentControllers_;
};

// The tabs of one view. Contents are made when their tab is chosen, and destroyed with it.
class TabAreaController final {
 public:
  TabAreaController(TabBar& tabBar, std::vector<ITabContentController*> contents);
  void ChangeTab(std::int32_t tab);  // -1: to none
  void TabBarOnTabButtonClicked(std::int32_t tab) {
    if (tab != currentTab_) ChangeTab(tab);
  }
  void DestroyContent();
  // Fills the target.
  static void AlignRect(engine::RectPlace& content, engine::RectPlace& target);

 private:
  TabBar& tabBar_;
  std::vector<ITabContentController*> contents_;  // by their order
  std::vector<ITabButton*> tabButtons_;           // of each content
  std::int32_t currentTab_ = -1;
  FiberRunner fiberRunner_{FiberBucket::Update};
};

}  // namespace Dunmere::MainScreen
