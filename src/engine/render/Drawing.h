#pragma once

#include <optional>

#include "engine/core/Event.h"
#include "engine/render/Camera.h"
#include "engine/render/DrawList.h"

namespace engine {

// Anything drawn: renderers, canvas graphics, particles. While it is shown, `draw` is called once for each
// camera and frame; it asks the camera whether it sees the object and adds triangles to the list.
class Drawable {
 public:
  virtual void draw(DrawList& list, const Camera& camera) = 0;

 protected:
  Drawable() = default;
  ~Drawable() { setDrawn(false); }
  void setDrawn(bool drawn);

 private:
  friend class Drawing;
  static void closeGaps();
  int index_ = -1;
};

// The drawing of the whole scene: cameras with a target texture first, then each base camera with its stack.
class Drawing {
 public:
  static std::vector<const Camera*> order();
  static void gather(const Camera& camera, DrawList& list);
  // The present state at a size of its own: RGBA, first row at the bottom; or as a PNG file.
  static std::vector<std::uint8_t> pixels(int width, int height);
  static void picture(const std::string& file, int width, int height);
  static void frame();

  // What `eyes` see on these layers goes into a texture, cleared to a colour if one is given; all with one
  // material in place of their own, unless there is none. False: nothing is to be seen, and nothing was done.
  static bool layers(DrawList& list, const Camera& eyes, std::uint32_t layers, Texture& into,
                     const Material* material = nullptr, const Color* clear = nullptr);
  // A whole texture through a material into another.
  static void copy(DrawList& list, const Texture& from, Texture& into, const Material& through);

  static std::optional<Color> fill;  // over everything, for full-screen fades
  static Event<> frameBegins;        // before anything of a frame is drawn
  struct Counts {
    int drawCalls = 0, triangles = 0;
  };
  static Counts last;  // of the last frame drawn

 private:
  static void drawMasks(const Camera& camera, DrawList& list);
  static void drawWindow(Texture* into);
  static void drawCameras(Texture* screen, int width, int height);
};

// On a camera: before it draws, all that it sees on these layers goes into a texture of the screen's size,
// which shaders read under a global name. Canvas elements count by their own layer here.
class MaskPass : public Component {
 public:
  static inline bool running = true;  // off: shaders read a clear texture
  void fields(Fields& f) override;
  std::uint32_t layerMask = 0;
  std::string texture;
};

// On a camera: once something that shows through asks for it, all that was drawn before it is there for its
// shader, under the name "_Grabbed".
class GrabPass final : public Component {};

}  // namespace engine
