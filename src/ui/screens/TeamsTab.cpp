/*
 * Adds the teams tab to the home screen. Constructing the system puts its controller into the tab
 * registry, from which the tab area gets the button and the order. Content is created from an
 * asset each time the tab is shown, and the base class destroys it again on hiding, so nothing in
 * the content lasts from one visit to the next.
 */
#include "foundation/assets/AssetModel.h"
#include "foundation/composition/Producer.h"
#include "ui/screens/TabContent.h"

namespace Dunmere::Teams {

// An empty component, there to give the content asset a type that Create can be asked for.
class TeamsTabContent final : public engine::Component {};
TYPE(TeamsTabContent)

class IAssetModel {
 public:
  virtual ~IAssetModel() = default;
  virtual ITabButton* CreateTeamsTabButton() = 0;
  virtual TeamsTabContent* CreateTeamsTabContent() = 0;
};
class AssetModel final : public IAssetModel {
 public:
  ITabButton* CreateTeamsTabButton() override {
    return AssetModels::Create<ITabButton>("Teams/TeamsTabButton");
  }
  TeamsTabContent* CreateTeamsTabContent() override {
    return AssetModels::Create<TeamsTabContent>("Teams/TeamsTabContent");
  }
};

class TeamsTabContentController final : public MainScreen::TabContentController {
 public:
  explicit TeamsTabContentController(std::unique_ptr<IAssetModel> assetModel)
      : assetModel_(std::move(assetModel)) {}
  ITabButton* CreateTabButton() override { return assetModel_->CreateTeamsTabButton(); }
  // Falls between rankings with 2 and settings with 5, as the tab area sorts upwards.
  std::int32_t Order() const override { return 4; }

 private:
  engine::Component* CreateContent() override { return assetModel_->CreateTeamsTabContent(); }
  std::unique_ptr<IAssetModel> assetModel_;
};

class TeamsSystem final {
 public:
  // Members are built before this body runs, so the controller is complete when registered. The
  // registry doesn't own it, so the system has to stay alive while the tabs are in use.
  explicit TeamsSystem(ITabContentControllerRegistry* tabs) { tabs->Register(&controller_); }

 private:
  TeamsTabContentController controller_{std::make_unique<AssetModel>()};
};
SERVICE(TeamsSystem, ITabContentControllerRegistry)

}  // namespace Dunmere::Teams
