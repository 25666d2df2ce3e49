#pragma once

#include "engine/canvas/Graphic.h"

// Designers put these beside an image or a text; they rework what it draws.
namespace QuellarModules::CanvasViews {

using engine::CanvasMesh;
using engine::Color;
using engine::Fields;
using engine::Vec2;

// Letters take the colours in turn.
class MultiColorText final : public engine::MeshEffect {
 public:
  void fields(Fields& f) override { f("colors", colors); }
  void ModifyMesh(CanvasMesh& mesh) override;
  std::vector<Color> colors;
};

// Eight copies all around, below the graphic itself.
class OutlineWidget final : public engine::MeshEffect {
 public:
  void fields(Fields& f) override {
    f("amount", amount), f("color", color), f("alphaMultiplier", alphaMultiplier);
  }
  void ModifyMesh(CanvasMesh& mesh) override;
  Vec2 amount;
  Color color{0, 0, 0, 1};
  float alphaMultiplier = 1;
};

// A texture repeats with the graphic's size instead of stretching over it. Acts even when disabled.
class UVRectMeshEffect final : public engine::MeshEffect {
 public:
  void fields(Fields& f) override { f("scaleMultiplier", scaleMultiplier); }
  void ModifyMesh(CanvasMesh& mesh) override;
  Vec2 scaleMultiplier{1, 1};
};

// Two colours, over the first unit of the graphic's own space.
class WidgetGradientBase : public engine::MeshEffect {
 public:
  void fields(Fields& f) override { f("topColor", topColor_), f("bottomColor", bottomColor_); }
  void ModifyMesh(CanvasMesh& mesh) override;
  // Shows when the graphic builds its mesh the next time.
  void SetColors(Color top, Color bottom) {
    topColor_ = top;
    bottomColor_ = bottom;
  }
  virtual std::uint32_t GetColor(engine::Vec3 vertexPosition, std::uint32_t topColor,
                                 std::uint32_t bottomColor) const = 0;

 protected:
  static std::uint32_t Between(std::uint32_t top, std::uint32_t bottom, float share);

 private:
  Color topColor_, bottomColor_{0, 0, 0, 1};
};
class WidgetGradientHorizontal final : public WidgetGradientBase {
 public:
  std::uint32_t GetColor(engine::Vec3 at, std::uint32_t top, std::uint32_t bottom) const override {
    return Between(top, bottom, engine::clamp01(at.x));
  }
};
class WidgetGradientVertical final : public WidgetGradientBase {
 public:
  std::uint32_t GetColor(engine::Vec3 at, std::uint32_t top, std::uint32_t bottom) const override {
    return Between(top, bottom, engine::clamp01(1 - at.y));
  }
};

}  // namespace QuellarModules::CanvasViews

namespace Dunmere::UI {

class UIBaseWidget : public engine::MeshEffect {
 public:
  // Without vertices both stay as they are.
  static void GetMinMax(const std::vector<engine::Vertex>& verts, engine::Vec2& min, engine::Vec2& max);
};

// Bends the graphic round a circle whose centre lies `bendAmount` below its middle.
class UIBendWidget final : public UIBaseWidget {
 public:
  void fields(engine::Fields& f) override { f("bendAmount", bendAmount); }
  void ModifyMesh(engine::CanvasMesh& mesh) override;
  float bendAmount = 0;
};

}  // namespace Dunmere::UI
