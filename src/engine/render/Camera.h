#pragma once

#include "engine/render/DrawList.h"
#include "engine/scene/Object.h"

namespace engine {

// Looks along +z. What lies in its layers is drawn by depth; an orthographic camera takes what stands around
// its own range, whatever comes nearer than its near plane included.
class Camera final : public Component {
 public:
  enum class Clear : std::int32_t { Nothing = 0, Color = 1, Depth = 2 };

  static Camera* main();  // the first enabled one of the scene
  static const std::vector<Camera*>& all();

  float aspect() const;  // width by height
  void setAspect(float aspect) { aspect_ = aspect; }
  Vec2 pixelSize() const;
  Mat4 worldToCamera() const;
  Mat4 projection() const;
  Mat4 viewProjection() const { return projection() * worldToCamera(); }
  // Pixels from the lower left; z is the distance along the view.
  Vec3 worldToScreen(Vec3 world) const;
  Vec3 screenToWorld(Vec3 screen) const;
  Vec3 worldToViewport(Vec3 world) const;  // 0 to 1
  Vec3 viewportToWorld(Vec3 viewport) const;
  Ray screenRay(Vec2 screen) const;
  Ray viewportRay(Vec2 viewport) const;
  void copyFrom(const Camera& other);
  bool sees(const Object& object) const;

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
  std::shared_ptr<Texture> target;

 private:
  float aspect_ = 0;  // 0: that of what it draws into
};
using CameraClear = Camera::Clear;
ENUM(CameraClear, Nothing, Color, Depth)

// Anything drawn: renderers, canvas graphics, particles. Called once for each camera and frame.
class Drawable {
 public:
  virtual void draw(DrawList& list, const Camera& camera) = 0;

 protected:
  Drawable() = default;
  ~Drawable() { setDrawn(false); }
  void setDrawn(bool drawn);

 private:
  friend class Drawing;
  int index_ = -1;
};

// The drawing of the whole scene.
class Drawing {
 public:
  // In order: cameras with a target texture, then each base camera with its stack.
  static std::vector<const Camera*> order();
  static void gather(const Camera& camera, DrawList& list);
  static void picture(const std::string& file, int width, int height);
  struct Counts {
    int drawCalls = 0, triangles = 0;
  };
  static Counts last;  // of the last frame drawn
};

}  // namespace engine

using engine::Camera;
