/*
 * Adds the rankings tab to the home screen. The system registers its controller when it is
 * constructed; the tab area then asks that controller for its order and a button, and for new
 * content whenever the tab is chosen. Both come from named assets through the asset model, while
 * the base class remembers the content and destroys it when the tab is left.
 */
#include "foundation/assets/AssetModel.h"
#include "foundation/composition/Producer.h"
#include "ui/screens/TabContent.h"

namespace Dunmere::Rankings {

// Has no data or behaviour of its own; it gives the asset a distinct component type by which it
// can be created.
class RankingTabContent final : public engine::Component {};
TYPE(RankingTabContent)

class IAssetModel {
 public:
  virtual ~IAssetModel() = default;
  virtual ITabButton* CreateRankingTabButton() = 0;
  virtual RankingTabContent* CreateRankingTabContent() = 0;
};
class AssetModel final : public IAssetModel {
 public:
  ITabButton* CreateRankingTabButton() override {
    return AssetModels::Create<ITabButton>("Rankings/RankingTabButton");
  }
  RankingTabContent* CreateRankingTabContent() override {
    return AssetModels::Create<RankingTabContent>("Rankings/RankingTabContent");
  }
};

class RankingTabContentController final : public MainScreen::TabContentController {
 public:
  explicit RankingTabContentController(std::unique_ptr<IAssetModel> assetModel)
      : assetModel_(std::move(assetModel)) {}
  ITabButton* CreateTabButton() override { return assetModel_->CreateRankingTabButton(); }
  // Tabs are sorted by rising order, so 2 stands before teams with 4 and settings with 5.
  std::int32_t Order() const override { return 2; }

 private:
  engine::Component* CreateContent() override { return assetModel_->CreateRankingTabContent(); }
  std::unique_ptr<IAssetModel> assetModel_;
};

class RankingsSystem final {
 public:
  // The registry stores the bare address of a member, so this system must live as long as anyone
  // uses the registered tabs.
  explicit RankingsSystem(ITabContentControllerRegistry* tabs) { tabs->Register(&controller_); }

 private:
  RankingTabContentController controller_{std::make_unique<AssetModel>()};
};
SERVICE(RankingsSystem, ITabContentControllerRegistry)

}  // namespace Dunmere::Rankings
