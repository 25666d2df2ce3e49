#pragma once

#include <map>

#include "engine/render/Camera.h"

namespace engine {

// The drawing hardware behind one small door.
class Device {
 public:
  static Device& current();
  // Null target: the window. `turned`: the first row drawn is the upper one, as in files.
  void begin(Texture* target, int width, int height, Camera::Clear clear, Color color);
  void draw(const DrawList& list, const Mat4& viewProjection, const Rect& plane);
  std::vector<std::uint8_t> readPixels(int width, int height);  // RGBA, first row at the bottom
  void release(std::uint32_t texture, std::uint32_t frame);

  int drawCalls = 0, triangles = 0;

 private:
  struct Program {
    std::uint32_t name = 0;
    int viewProjection = -1;
    std::vector<std::pair<int, int>> uniforms;  // property, place
  };
  Device();
  const Program& program(const std::string& shader);
  std::uint32_t upload(const Texture& texture);
  void setUniforms(const Program& program, const Properties& properties);

  std::map<std::string, Program, std::less<>> programs_;
  std::uint32_t vertexArray_ = 0, vertices_ = 0, indices_ = 0;
  int width_ = 0, height_ = 0;
};

}  // namespace engine
