#pragma once

#include <map>

#include "engine/render/DrawList.h"

namespace engine {

// The drawing hardware behind one small door.
class Device {
 public:
  static Device& current();
  // Null target: the window.
  void begin(Texture* target, int width, int height, bool clearsColor, bool clearsDepth, Color color);
  // With `mayGrab` shaders get what was drawn before them.
  void draw(const DrawList& list, const Mat4& viewProjection, bool mayGrab = false);
  std::vector<std::uint8_t> readPixels(int width, int height);  // RGBA, first row at the bottom
  void release(Texture& texture);

  int drawCalls = 0, triangles = 0;

 private:
  struct Uniform {
    int property, place, unit;  // unit: of a texture
    std::uint32_t kind;
    Properties::Value otherwise;
  };
  struct Program {
    std::uint32_t name = 0;
    int viewProjection = -1, screenSize = -1;
    bool grabs = false;
    std::vector<Uniform> uniforms;
  };
  using ProgramKey = std::pair<std::string, std::vector<std::string>>;  // shader, keywords
  Device();
  void makeFrame(Texture& target);
  std::shared_ptr<Texture> grab();
  const Program& program(const Material* material);
  Program build(const std::string& shader, const std::vector<std::string>& keywords);
  std::uint32_t upload(const Texture& texture);
  void setUniforms(const Program& program, const DrawList::Batch& batch);
  void setState(const Material* material, const Properties* properties);

  std::map<ProgramKey, Program> programs_;
  std::uint32_t vertexArray_ = 0, vertices_ = 0, indices_ = 0;
  int width_ = 0, height_ = 0;
  std::uint32_t frame_ = 0;  // that is drawn into
  bool depthUsed_ = false;   // something opaque was drawn since the depth was cleared
};

}  // namespace engine
