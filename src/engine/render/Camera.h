#pragma once

#include "engine/render/Texture.h"
#include "engine/scene/Object.h"

namespace engine {

// Looks along +z. What lies in its layers is drawn by depth; an orthographic camera takes what stands around
// its own range, whatever comes nearer than its near plane included.
class Camera final : public Component {
 public:
  enum class Clear : std::int32_t { Nothing = 0, Color = 1, Depth = 2 };

  static Camera* main();                     // the first enabled one that is no overlay
  static const std::vector<Camera*>& all();  // the enabled ones

  float aspect() const;  // width by height
  void setAspect(float aspect) { aspect_ = aspect; }
  Vec2 pixelSize() const;
  Mat4 worldToCamera() const;  // the camera looks along -z there
  Mat4 projection() const;
  Mat4 viewProjection() const { return projection() * worldToCamera(); }
  // Pixels from the lower left; z is the distance along the view.
  Vec3 worldToScreen(Vec3 world) const;
  Vec3 screenToWorld(Vec3 screen) const;
  Vec3 worldToViewport(Vec3 world) const;  // 0 to 1
  Vec3 viewportToWorld(Vec3 viewport) const;
  Ray screenRay(Vec2 screen) const;
  Ray viewportRay(Vec2 viewport) const;
  float depthOf(Vec3 world) const;     // distance along the view
  void copyFrom(const Camera& other);  // its place as well
  bool sees(const Object& object) const;
  // False for what is left out while a mask is drawn.
  bool inPass(const Object& object) const { return !passLayers_ || passLayers_ >> object.layer() & 1; }

  // The cameras drawn over this one, in list order.
  struct Overlay {
    Ref<Camera> camera;
    bool clearsDepth = true;
  };
  std::vector<Overlay> stack;
  bool isOverlay = false;

  void fields(Fields& f) override;
  void enabledChanged(bool on) override;

  bool orthographic = true;
  float size = 5;          // half the height in view, orthographic
  float fieldOfView = 60;  // degrees, vertical, perspective
  float near = 0.3f, far = 1000, depth = 0;
  std::uint32_t layerMask = 0xFFFFFFFF;
  Clear clear = Clear::Nothing;
  Color clearColor{0, 0, 0, 1};
  bool rendersShadows = true;
  std::shared_ptr<Texture> target;

 private:
  friend class Drawing;
  float aspect_ = 0;              // 0: that of what it draws into
  std::uint32_t passLayers_ = 0;  // while it draws a mask: of that, in place of its own
  mutable std::uint32_t seenVersion_ = 0;
  mutable Vec3 position_, forward_;
};
using CameraClear = Camera::Clear;
ENUM(CameraClear, Nothing, Color, Depth)

}  // namespace engine

using engine::Camera;
