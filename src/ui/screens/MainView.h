#pragma once

#include "ui/views/ViewStack.h"

namespace Dunmere::MainScreen {

// The home screen.
class MainView final : public engine::Component, public QuellarModules::ViewFramework::IView {
 public:
  engine::Object* gameObject() const override { return object(); }
};

}  // namespace Dunmere::MainScreen
