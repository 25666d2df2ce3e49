#pragma once

#include <cstdint>
#include <vector>

#include "engine/scene/Object.h"
#include "foundation/fibers/Step.h"
#include "ui/screens/ViewButton.h"

// The home screen is a bar of tabs. A module adds its own:
//
//   explicit TeamsSystem(ITabContentControllerRegistry* tabs) { tabs->Register(&controller_); }
//
namespace Dunmere::MainScreen {

class ITabButton {
 public:
  virtual engine::RectPlace* Root() const = 0;
  virtual ViewButton& Button() = 0;
  virtual void Initialize(bool selected) = 0;  // takes a pose at once
  virtual Step Selected() = 0;                 // these only start the animation
  virtual Step Deselected() = 0;

 protected:
  ~ITabButton() = default;
};

class ITabContentController {
 public:
  virtual ~ITabContentController() = default;
  virtual engine::RectPlace* ShowContent() = 0;  // a new one each time
  virtual void HideContent() = 0;
  virtual ITabButton* CreateTabButton() = 0;
  virtual std::int32_t Order() const = 0;  // from the start of the bar
};

class ITabContentControllerRegistry {
 public:
  virtual ~ITabContentControllerRegistry() = default;
  virtual void Register(ITabContentController* tabContentController) = 0;  // kept by its module
  virtual const std::vector<ITabContentController*>& Iterate() const = 0;
};

// What the tabs have in common: the content ends with its tab.
class TabContentController : public ITabContentController {
 public:
  engine::RectPlace* ShowContent() override {
    content_ = CreateContent()->object();
    return content_->rect();
  }
  void HideContent() override {
    if (content_) engine::destroy(content_.get());
  }

 protected:
  virtual engine::Component* CreateContent() = 0;

 private:
  engine::Ref<engine::Object> content_;
};

}  // namespace Dunmere::MainScreen

using Dunmere::MainScreen::ITabButton;
using Dunmere::MainScreen::ITabContentController;
using Dunmere::MainScreen::ITabContentControllerRegistry;
