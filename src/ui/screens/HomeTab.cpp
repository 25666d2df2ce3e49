/*
 * Brings the home tab to the main screen, with its button and content loaded from assets. The
 * service owns the tab's controller and registers it on construction. The registry then holds a
 * plain pointer into the service, so the service must outlive the use of its tab.
 */
#include "foundation/assets/AssetModel.h"
#include "foundation/composition/Producer.h"
#include "ui/screens/TabContent.h"

namespace Dunmere::HomeScreen {

class HomeTabContent final : public engine::Component {
 public:
  void fields(engine::Fields& f) override { f("playButton", playButton); }
  ViewButton playButton;
};
TYPE(HomeTabContent)

class IAssetModel {
 public:
  virtual ~IAssetModel() = default;
  virtual ITabButton* CreateHomeTabButton() = 0;
  virtual HomeTabContent* CreateHomeTabContent() = 0;
};
class AssetModel final : public IAssetModel {
 public:
  ITabButton* CreateHomeTabButton() override {
    return AssetModels::Create<ITabButton>("HomeScreen/HomeTabButton");
  }
  HomeTabContent* CreateHomeTabContent() override {
    return AssetModels::Create<HomeTabContent>("HomeScreen/HomeTabContent");
  }
};

class HomeTabContentController final : public MainScreen::TabContentController {
 public:
  explicit HomeTabContentController(std::unique_ptr<IAssetModel> assetModel)
      : assetModel_(std::move(assetModel)) {}
  ITabButton* CreateTabButton() override { return assetModel_->CreateHomeTabButton(); }
  // A sort key, not a position: among tabs with the keys 1 to 5 this one comes to index 2.
  std::int32_t Order() const override { return 3; }

 private:
  engine::Component* CreateContent() override { return assetModel_->CreateHomeTabContent(); }
  std::unique_ptr<IAssetModel> assetModel_;
};

class HomeScreenSystem final {
 public:
  // Members are constructed before this body runs, so the registered address is that of a complete
  // controller.
  explicit HomeScreenSystem(ITabContentControllerRegistry* tabs) { tabs->Register(&controller_); }

 private:
  HomeTabContentController controller_{std::make_unique<AssetModel>()};
};
SERVICE(HomeScreenSystem, ITabContentControllerRegistry)

}  // namespace Dunmere::HomeScreen
