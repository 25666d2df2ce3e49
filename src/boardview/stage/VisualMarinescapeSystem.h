#pragma once

#include "boardview/stage/Marinescape.h"
#include "engine/render/Material.h"

namespace DunmereGameBoard {

// Shows the sea scene that the level names, from before the board appears until the level is left.
class VisualMarinescapeSystem final : public VisualSystem,
                                      public IVisualBoardAssetLoader,
                                      public Dunmere::Marinescapes::IMarinescapeWidget {
 public:
  void fields(engine::Fields& f) override { f("plainWater", plainWater); }
  void destroyed() override;
  void MarinescapeWidgetInitialized(Dunmere::Marinescapes::IMarinescapeFactory* factory) override {
    marinescapeFactory_ = factory;
  }
  Step LoadAssets(VisualBoard& visualBoard) override;
  Step UnloadAssets(VisualBoard& visualBoard) override;
  void OnGameBoardChange(GameBoard&, VisualBoard&) override {}

  const MarinescapesLevelData* Data() const { return data_; }  // none for a level that names no scene
  Dunmere::Marinescapes::IMarinescape* Marinescape() const {
    return marinescape_.get();
  }  // none when none could load
  // Draws the scene; none where that stands in the board's own space.
  engine::Camera* EnvironmentCamera() const;
  static engine::Camera* EnvironmentCameraOf(VisualBoard& visualBoard);

  Asset<Object> plainWater;  // behind a level whose scene can't be shown

 private:
  Step TryLoad(std::string id);
  Dunmere::Marinescapes::IMarinescapeFactory* marinescapeFactory_ = nullptr;
  const MarinescapesLevelData* data_ = nullptr;
  std::unique_ptr<Dunmere::Marinescapes::IMarinescape> marinescape_;
  Ref<Object> water_;
};

// --- components of sea scenes, told once the scene stands -----------------------------------------------

class VisualMarinescapeBoardBackgroundChanger final : public Component, public IVisualMarinescapeListener {
 public:
  void fields(engine::Fields& f) override { f("boardBackgroundMaterial", boardBackgroundMaterial); }
  void MarinescapeInitialized(VisualBoard& visualBoard) override;
  Asset<engine::Material> boardBackgroundMaterial;
};

// Brings a part of the interface into the board's view. It leaves with the scene.
class VisualMarinescapeParentToVisualBoard final : public Component, public IVisualMarinescapeListener {
 public:
  void fields(engine::Fields& f) override { f("rectTransform", rectTransform); }
  void MarinescapeInitialized(VisualBoard& visualBoard) override;
  void destroyed() override {
    if (rectTransform) engine::destroy(rectTransform->object());
  }
  Ref<RectPlace> rectTransform;
};

class VisualMarinescapeSetLayer final : public Component, public IVisualMarinescapeListener {
 public:
  void fields(engine::Fields& f) override { f("layerIndex", layerIndex); }
  void MarinescapeInitialized(VisualBoard& visualBoard) override;
  std::int32_t layerIndex = 0;
};

// Frees something from the scale of the sea scene and sets it at the origin of the world.
class VisualMarinescapeWorldScaleIdentity final : public Component, public IVisualMarinescapeListener {
 public:
  void fields(engine::Fields& f) override { f("targetTransform", targetTransform); }
  void MarinescapeInitialized(VisualBoard& visualBoard) override;
  Ref<Place> targetTransform;
};

// --- and one of visual pieces ---------------------------------------------------------------------------

enum class EnvironmentCheckType : std::int32_t { Equals = 0, NotEquals = 1 };
ENUM(EnvironmentCheckType, Equals, NotEquals)

// Parts of a piece that belong to some seas only.
class VisualMarinescapeComponent final : public VisualComponent {
 public:
  struct EnvironmentPivot {
    std::string EnvironmentId;
    std::vector<Ref<Object>> Pivots;
    EnvironmentCheckType CheckType = EnvironmentCheckType::Equals;
    void fields(engine::Fields& f) {
      f("environmentId", EnvironmentId), f("pivots", Pivots), f("checkType", CheckType);
    }
  };
  void fields(engine::Fields& f) override { f("pivots", pivots); }
  void OnInitialized() override;
  std::vector<EnvironmentPivot> pivots;
};

}  // namespace DunmereGameBoard
