/*
 * Holds the scene references of the home screen view, which is both a component and an IView so
 * that the view stack can take it, and of its tab bar, which gives the places for buttons and
 * content.
 */
#pragma once

#include "ui/views/ViewStack.h"

namespace Dunmere::MainScreen {

class TabBar final : public engine::Component {
 public:
  void fields(engine::Fields& f) override {
    f("contentLocation", contentLocation), f("buttonsLocation", buttonsLocation);
  }
  engine::Ref<engine::RectPlace> contentLocation, buttonsLocation;
};

// The home screen.
class MainView final : public engine::Component, public QuellarModules::ViewFramework::IView {
 public:
  void fields(engine::Fields& f) override { f("tabBar", tabBar), f("tabContentArea", tabContentArea); }
  engine::Object* gameObject() const override { return object(); }

  engine::Ref<TabBar> tabBar;
  engine::Ref<engine::RectPlace> tabContentArea;
};

}  // namespace Dunmere::MainScreen
