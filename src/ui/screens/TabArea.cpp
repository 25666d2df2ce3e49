/*
 * Builds the buttons of a tab bar and swaps the content below it. The constructor sorts the
 * contents and makes one button for each, so an index means the same tab in both lists. A click
 * leads to ChangeTab, which removes the old content, shows the new one and starts the button
 * animations on the fiber runner without waiting for them. The current index is -1 until a tab is
 * first chosen.
 */
#include "ui/screens/TabArea.h"

#include <algorithm>

namespace Dunmere::MainScreen {

TabAreaController::TabAreaController(TabBar& tabBar, std::vector<ITabContentController*> unsorted)
    : tabBar_(tabBar), contents_(std::move(unsorted)) {
  // Stable, so contents with equal order keep the sequence they were given in; orders 5, 2, 4
  // become 2, 4, 5.
  std::ranges::stable_sort(contents_, {}, &ITabContentController::Order);
  for (std::int32_t tab = 0; tab < std::ssize(contents_); ++tab) {
    ITabButton* button = contents_[static_cast<std::size_t>(tab)]->CreateTabButton();
    // The index is captured by value, so each button keeps its own; the controller is captured by
    // address and must outlive the clicks.
    button->Button().Clicked().add([this, tab] { TabBarOnTabButtonClicked(tab); });
    AlignRect(*button->Root(), *tabBar.buttonsLocation);
    button->Root()->markForDrivers();  // the bar lays out its buttons, whatever their anchors were
    tabButtons_.push_back(button);
    button->Initialize(false);
  }
}

void TabAreaController::ChangeTab(std::int32_t tab) {
  if (currentTab_ != -1) {
    const auto left = static_cast<std::size_t>(currentTab_);
    contents_[left]->HideContent();
    fiberRunner_.Run(tabButtons_[left]->Deselected());
  }
  currentTab_ = tab;
  // Has to come before the cast below, which would turn -1 into a huge index.
  if (tab == -1) return;
  const auto chosen = static_cast<std::size_t>(tab);
  AlignRect(*contents_.at(chosen)->ShowContent(), *tabBar_.contentLocation);
  fiberRunner_.Run(tabButtons_[chosen]->Selected());
}

void TabAreaController::DestroyContent() {
  if (currentTab_ != -1) contents_[static_cast<std::size_t>(currentTab_)]->HideContent();
}

void TabAreaController::AlignRect(engine::RectPlace& content, engine::RectPlace& target) {
  content.setParent(&target);
  content.setPosition({});
  content.setScale({1, 1, 1});
  content.setRotation({});
  content.stretch();
  content.object()->setLayer(target.object()->layer(), true);
}

}  // namespace Dunmere::MainScreen
