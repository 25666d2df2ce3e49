#include "engine/render/Device.h"

#include <GLES3/gl3.h>
#include <fmt/format.h>

#define STB_IMAGE_WRITE_IMPLEMENTATION
#define STB_IMAGE_WRITE_STATIC
#pragma clang diagnostic push
#pragma clang diagnostic ignored "-Wunused-function"
#include <stb/stb_image_write.h>
#pragma clang diagnostic pop

#include <algorithm>
#include <cstddef>

#include "engine/core/App.h"
#include "engine/core/Errors.h"
#include "engine/core/Window.h"

namespace engine {
namespace {

constexpr const char* vertexSource = R"(#version 300 es
layout(location = 0) in vec3 inPosition;
layout(location = 1) in vec2 inUv;
layout(location = 2) in vec4 inColor;
layout(location = 3) in vec4 inEffect;
uniform mat4 viewProjection;
out vec2 uv;
out vec4 tint;
out float flatness;
out vec2 position;
void main() {
  uv = inUv;
  tint = inColor;
  flatness = inEffect.x;
  position = inPosition.xy;
  gl_Position = viewProjection * vec4(inPosition, 1.0);
  gl_Position.z = clamp(gl_Position.z, -gl_Position.w, gl_Position.w);
}
)";

constexpr const char* fragmentHead = R"(#version 300 es
precision mediump float;
uniform sampler2D picture;
in highp vec2 uv;
in vec4 tint;
in float flatness;
in highp vec2 position;
out vec4 result;
vec4 texel(highp vec2 at) { return texture(picture, at); }
vec4 ordinary() {
  vec4 c = texel(uv);
  c.rgb = mix(c.rgb, vec3(c.a), flatness) * tint.rgb;
  return c * tint.a;
}
)";

std::uint32_t compile(std::uint32_t kind, const std::string& source, const std::string& name) {
  std::uint32_t shader = glCreateShader(kind);
  const char* text = source.c_str();
  glShaderSource(shader, 1, &text, nullptr);
  glCompileShader(shader);
  int fine = 0;
  glGetShaderiv(shader, GL_COMPILE_STATUS, &fine);
  if (!fine) {
    char reason[1000] = "";
    glGetShaderInfoLog(shader, sizeof reason, nullptr, reason);
    logError(fmt::format("Shader \"{}\": {}", name, reason));
  }
  return shader;
}

}  // namespace

Drawing::Counts Drawing::last;

Device& Device::current() {
  static Device* device = new Device;
  return *device;
}

Device::Device() {
  glGenVertexArrays(1, &vertexArray_);
  glGenBuffers(1, &vertices_);
  glGenBuffers(1, &indices_);
  glBindVertexArray(vertexArray_);
  glBindBuffer(GL_ARRAY_BUFFER, vertices_);
  glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, indices_);
  auto attribute = [](std::uint32_t place, int count, std::uint32_t kind, bool normalized, std::size_t offset) {
    glEnableVertexAttribArray(place);
    glVertexAttribPointer(place, count, kind, normalized, sizeof(Vertex), reinterpret_cast<const void*>(offset));
  };
  attribute(0, 3, GL_FLOAT, false, offsetof(Vertex, position));
  attribute(1, 2, GL_FLOAT, false, offsetof(Vertex, uv));
  attribute(2, 4, GL_UNSIGNED_BYTE, true, offsetof(Vertex, color));
  attribute(3, 4, GL_UNSIGNED_BYTE, true, offsetof(Vertex, effect));
  glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
  glPixelStorei(GL_PACK_ALIGNMENT, 1);
}

const Device::Program& Device::program(const std::string& shader) {
  auto known = programs_.find(shader);
  if (known != programs_.end()) return known->second;
  const ShaderSource* source = shader.empty() ? nullptr : findShader(shader);
  if (!source && !shader.empty()) {
    logError("There is no shader \"" + shader + "\"");
    return programs_.emplace(shader, program("")).first->second;
  }
  std::string fragment = fragmentHead;
  if (source) fragment += source->declarations + "\nvec4 shade(vec4 colour) {\n" + source->body + "\n}\n";
  fragment += source ? "void main() { result = shade(ordinary()); }\n" : "void main() { result = ordinary(); }\n";
  Program p;
  p.name = glCreateProgram();
  std::uint32_t parts[] = {compile(GL_VERTEX_SHADER, vertexSource, shader), compile(GL_FRAGMENT_SHADER, fragment, shader)};
  for (std::uint32_t part : parts) glAttachShader(p.name, part);
  glLinkProgram(p.name);
  for (std::uint32_t part : parts) glDeleteShader(part);
  p.viewProjection = glGetUniformLocation(p.name, "viewProjection");
  int count = 0;
  glGetProgramiv(p.name, GL_ACTIVE_UNIFORMS, &count);
  for (int i = 0; i < count; ++i) {
    char name[100];
    int size;
    std::uint32_t kind;
    glGetActiveUniform(p.name, static_cast<std::uint32_t>(i), sizeof name, nullptr, &size, &kind, name);
    if (name[0] == '_') p.uniforms.emplace_back(propertyId(name), glGetUniformLocation(p.name, name));
  }
  return programs_.emplace(shader, std::move(p)).first->second;
}

std::uint32_t Device::upload(const Texture& constant) {
  auto& t = const_cast<Texture&>(constant);
  if (!t.gpu_) {
    glGenTextures(1, &t.gpu_);
    glBindTexture(GL_TEXTURE_2D, t.gpu_);
    const std::uint8_t* pixels = t.pixels_.empty() ? nullptr : t.pixels_.data();
    for (int level = 0, w = t.width_, h = t.height_; level < t.levels_; ++level, w = std::max(1, w / 2), h = std::max(1, h / 2)) {
      glTexImage2D(GL_TEXTURE_2D, level, GL_RGBA8, w, h, 0, GL_RGBA, GL_UNSIGNED_BYTE, pixels);
      if (pixels) pixels += static_cast<std::size_t>(w) * static_cast<std::size_t>(h) * 4;
    }
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAX_LEVEL, t.levels_ - 1);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, t.levels_ > 1 ? GL_LINEAR_MIPMAP_LINEAR : GL_LINEAR);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
    for (std::uint32_t side : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T}) glTexParameteri(GL_TEXTURE_2D, side, t.repeat ? GL_REPEAT : GL_CLAMP_TO_EDGE);
    t.pixels_ = {};
  }
  if (!t.changes_.empty()) {
    glBindTexture(GL_TEXTURE_2D, t.gpu_);
    for (const Texture::Change& c : t.changes_)
      glTexSubImage2D(GL_TEXTURE_2D, 0, c.x, c.y, c.width, c.height, GL_RGBA, GL_UNSIGNED_BYTE, c.pixels.data());
    t.changes_.clear();
  }
  return t.gpu_;
}

void Device::release(std::uint32_t texture, std::uint32_t frame) {
  if (texture) glDeleteTextures(1, &texture);
  if (frame) glDeleteFramebuffers(1, &frame);
}

void Device::begin(Texture* target, int width, int height, Camera::Clear clear, Color color) {
  if (target && !target->frame_) {
    upload(*target);
    glGenFramebuffers(1, &target->frame_);
    glBindFramebuffer(GL_FRAMEBUFFER, target->frame_);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, target->gpu_, 0);
  }
  glBindFramebuffer(GL_FRAMEBUFFER, target ? target->frame_ : 0);
  width_ = width, height_ = height;
  glViewport(0, 0, width, height);
  glDisable(GL_SCISSOR_TEST);
  glDisable(GL_DEPTH_TEST);
  glDisable(GL_CULL_FACE);
  if (clear == Camera::Clear::Color) {
    glClearColor(color.r * color.a, color.g * color.a, color.b * color.a, color.a);
    glClear(GL_COLOR_BUFFER_BIT);
  }
}

void Device::setUniforms(const Program& program, const Properties& properties) {
  for (const auto& [id, value] : properties.all())
    for (std::size_t i = 0; i < program.uniforms.size(); ++i) {
      auto [property, place] = program.uniforms[i];
      if (property != id) continue;
      if (auto* number = std::get_if<float>(&value)) glUniform1f(place, *number);
      else if (auto* v = std::get_if<Vec4>(&value)) glUniform4f(place, v->x, v->y, v->z, v->w);
      else if (Texture* t = std::get<Texture*>(value)) {
        int unit = 1 + static_cast<int>(i);
        glActiveTexture(GL_TEXTURE0 + static_cast<std::uint32_t>(unit));
        glBindTexture(GL_TEXTURE_2D, upload(*t));
        glActiveTexture(GL_TEXTURE0);
        glUniform1i(place, unit);
      }
    }
}

// `plane`: what the camera sees of its plane; clip rectangles are given in it.
void Device::draw(const DrawList& list, const Mat4& viewProjection, const Rect& plane) {
  if (list.batches().empty()) return;
  glBindVertexArray(vertexArray_);
  glBindBuffer(GL_ARRAY_BUFFER, vertices_);
  glBufferData(GL_ARRAY_BUFFER, static_cast<std::ptrdiff_t>(list.vertices().size() * sizeof(Vertex)), list.vertices().data(), GL_STREAM_DRAW);
  glBufferData(GL_ELEMENT_ARRAY_BUFFER, static_cast<std::ptrdiff_t>(list.indices().size() * 4), list.indices().data(), GL_STREAM_DRAW);
  for (const DrawList::Batch& b : list.batches()) {
    const Program& p = program(b.material ? b.material->shader : std::string());
    glUseProgram(p.name);
    glUniformMatrix4fv(p.viewProjection, 1, false, viewProjection.data());
    if (!p.uniforms.empty()) {
      setUniforms(p, Properties::global());
      if (b.material) setUniforms(p, b.material->properties);
      if (b.properties) setUniforms(p, *b.properties);
    }
    glActiveTexture(GL_TEXTURE0);
    glBindTexture(GL_TEXTURE_2D, upload(b.texture ? *b.texture : Texture::white()));
    Material::Blend blend = b.material ? b.material->blend : Material::Blend::Normal;
    if (blend == Material::Blend::None) {
      glDisable(GL_BLEND);
    } else {
      glEnable(GL_BLEND);
      glBlendFunc(GL_ONE, blend == Material::Blend::Additive ? GL_ONE : GL_ONE_MINUS_SRC_ALPHA);
    }
    if (b.clipped) {
      auto x = [&](float v) { return static_cast<int>(std::lround((v - plane.x) / plane.width * static_cast<float>(width_))); };
      auto y = [&](float v) { return static_cast<int>(std::lround((v - plane.y) / plane.height * static_cast<float>(height_))); };
      int left = x(b.clip.x), bottom = y(b.clip.y);
      glEnable(GL_SCISSOR_TEST);
      glScissor(left, bottom, std::max(0, x(b.clip.x + b.clip.width) - left), std::max(0, y(b.clip.y + b.clip.height) - bottom));
    } else {
      glDisable(GL_SCISSOR_TEST);
    }
    glDrawElements(GL_TRIANGLES, static_cast<int>(b.count), GL_UNSIGNED_INT, reinterpret_cast<const void*>(static_cast<std::uintptr_t>(b.first) * 4));
    ++drawCalls;
    triangles += static_cast<int>(b.count / 3);
  }
}

std::vector<std::uint8_t> Device::readPixels(int width, int height) {
  std::vector<std::uint8_t> pixels(static_cast<std::size_t>(width) * static_cast<std::size_t>(height) * 4);
  glReadPixels(0, 0, width, height, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
  return pixels;
}

// --- textures -------------------------------------------------------------------------------------------

Texture::Texture(int width, int height, std::vector<std::uint8_t> pixels, int levels)
    : width_(width), height_(height), levels_(levels), pixels_(std::move(pixels)) {}
Texture::~Texture() {
  if (gpu_ || frame_) Device::current().release(gpu_, frame_);
}
std::shared_ptr<Texture> Texture::target(int width, int height) {
  auto texture = std::make_shared<Texture>(width, height, std::vector<std::uint8_t>());
  texture->target_ = true;
  return texture;
}
Texture& Texture::white() {
  static Texture* white = new Texture(1, 1, {255, 255, 255, 255});
  return *white;
}
void Texture::update(int x, int y, int width, int height, std::vector<std::uint8_t> pixels) {
  if (!gpu_ && !pixels_.empty()) {  // not there yet: into what will go there
    for (int row = 0; row < height; ++row)
      std::copy_n(&pixels[static_cast<std::size_t>(row * width) * 4], static_cast<std::size_t>(width) * 4,
                  &pixels_[static_cast<std::size_t>((y + row) * width_ + x) * 4]);
    return;
  }
  changes_.push_back({x, y, width, height, std::move(pixels)});
}

// --- frames ---------------------------------------------------------------------------------------------

namespace {

void drawCameras(Texture* screen, int width, int height) {
  Device& device = Device::current();
  device.drawCalls = device.triangles = 0;
  static DrawList list;
  device.begin(screen, width, height, Camera::Clear::Color, {0, 0, 0, 1});
  for (const Camera* c : Drawing::order()) {
    Texture* target = c->target ? c->target.get() : screen;
    int w = target ? target->width() : width, h = target ? target->height() : height;
    device.begin(target, w, h, c->clear, c->clearColor);
    Drawing::gather(*c, list);
    Vec3 low = c->viewportToWorld({0, 0, c->near}), high = c->viewportToWorld({1, 1, c->near});
    device.draw(list, c->viewProjection(), {low.x, low.y, high.x - low.x, high.y - low.y});
  }
  Drawing::last = {device.drawCalls, device.triangles};
}

void drawFrame() { drawCameras(nullptr, App::current().width(), App::current().height()); }
FRAME_PART(Draw, 0, drawFrame)

void allowPictures() { App::current().takePicture = Drawing::picture; }
LOAD_HOOK(Start, 0, allowPictures)

}  // namespace

void Drawing::picture(const std::string& file, int width, int height) {
  if (!haveDrawingContext()) throw InputOutputError(file + ": there is nothing to draw with");
  auto target = Texture::target(width, height);
  drawCameras(target.get(), width, height);
  Device::current().begin(target.get(), width, height, Camera::Clear::Nothing, {});
  std::vector<std::uint8_t> pixels = Device::current().readPixels(width, height);
  for (std::size_t i = 3; i < pixels.size(); i += 4) pixels[i] = 255;
  stbi_flip_vertically_on_write(1);
  if (!stbi_write_png(file.c_str(), width, height, 4, pixels.data(), width * 4)) throw InputOutputError(file + ": can't be written");
}

}  // namespace engine
