/*
 * Draws batched triangles with OpenGL ES 3, building programs and sending textures when they are
 * first needed. begin chooses and clears the frame, then draw sends a list's vertices and goes
 * through its batches, setting program, uniforms, state and texture for each. Colours are
 * premultiplied with their alpha throughout, which lets one blend function serve both covering and
 * adding. The frame and size set by begin are shared with draw and grab, so begin has to come
 * first.
 */
#include "engine/render/Device.h"

#include <GLES3/gl3.h>
#include <fmt/format.h>

#include <algorithm>
#include <cstddef>

#include "engine/core/Environment.h"

namespace engine {
namespace {

// What lies nearer than the near plane or beyond the far one is drawn as well: depth is order here.
constexpr const char* vertexSource = R"(#version 300 es
layout(location = 0) in vec3 inPosition;
layout(location = 1) in vec2 inUv;
layout(location = 2) in vec4 inColor;
layout(location = 3) in vec4 inEffect;
uniform mat4 viewProjection;
out highp vec2 uv;
out vec4 tint;
out vec2 effect;
out highp vec3 position;
out vec3 normal;
void main() {
  uv = inUv;
  tint = inColor;
  effect = inEffect.xy;
  position = inPosition;
  vec2 n = inEffect.zw == vec2(0.0) ? vec2(0.0) : (inEffect.zw * 255.0 - 128.0) / 127.0;
  normal = vec3(n, -sqrt(max(0.0, 1.0 - dot(n, n))));
  gl_Position = viewProjection * vec4(inPosition, 1.0);
  gl_Position.z = clamp(gl_Position.z, -gl_Position.w, gl_Position.w);
}
)";

// Begins each fragment shader, after the keywords. ordinary() gives a premultiplied colour:
// effect.x moves the texel's colour towards its alpha, so at 1 only the picture's outline remains,
// filled with the tint.
constexpr const char* fragmentHead = R"(
precision mediump float;
uniform sampler2D picture;
uniform highp vec2 screenSize;
in highp vec2 uv;
in vec4 tint;
in vec2 effect;
in highp vec3 position;
in vec3 normal;
out vec4 result;
#define screen (gl_FragCoord.xy / screenSize)
vec4 texel(highp vec2 at) { return texture(picture, at); }
vec4 ordinary() {
  vec4 c = texel(uv);
  c.rgb = mix(c.rgb, vec3(c.a), effect.x) * tint.rgb;
  return c * tint.a;
}
)";

const int grabbed = propertyId("_Grabbed");  // what was drawn before, for shaders that read it

std::uint32_t compile(std::uint32_t kind, const std::string& source, const std::string& name) {
  std::uint32_t shader = glCreateShader(kind);
  const char* text = source.c_str();
  glShaderSource(shader, 1, &text, nullptr);
  glCompileShader(shader);
  int fine = 0;
  glGetShaderiv(shader, GL_COMPILE_STATUS, &fine);
  // A failure is only logged, with the shader's name; the caller gets the shader object either
  // way.
  if (!fine) {
    char reason[1000] = "";
    glGetShaderInfoLog(shader, sizeof reason, nullptr, reason);
    logError(fmt::format("Shader \"{}\": {}", name, reason));
  }
  return shader;
}

}  // namespace

// Made at the first call, which needs a current OpenGL context because the constructor already
// uses it.
Device& Device::current() {
  static Device* device = new Device;
  return *device;
}

Device::Device() {
  glGenVertexArrays(1, &vertexArray_);
  glGenBuffers(1, &vertices_);
  glGenBuffers(1, &indices_);
  // The vertex array remembers the attributes and the index buffer bound from here on, so draw
  // need not set them up again. The vertex buffer has to be bound before the attributes, as each
  // one notes the buffer bound at that moment.
  glBindVertexArray(vertexArray_);
  glBindBuffer(GL_ARRAY_BUFFER, vertices_);
  glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, indices_);
  auto attribute = [](std::uint32_t place, int count, std::uint32_t kind, bool normalized,
                      std::size_t offset) {
    glEnableVertexAttribArray(place);
    glVertexAttribPointer(place, count, kind, normalized, sizeof(Vertex),
                          reinterpret_cast<const void*>(offset));
  };
  attribute(0, 3, GL_FLOAT, false, offsetof(Vertex, position));
  attribute(1, 2, GL_FLOAT, false, offsetof(Vertex, uv));
  // Normalized: the bytes 0 to 255 reach the shader as 0 to 1.
  attribute(2, 4, GL_UNSIGNED_BYTE, true, offsetof(Vertex, color));
  attribute(3, 4, GL_UNSIGNED_BYTE, true, offsetof(Vertex, effect));
  // Rows are packed tightly. The default alignment of 4 would misread one-byte textures whose
  // width is no multiple of 4.
  glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
  glPixelStorei(GL_PACK_ALIGNMENT, 1);
}

// --- shaders --------------------------------------------------------------------------------------------

Device::Program Device::build(const std::string& shader, const std::vector<std::string>& keywords) {
  // Without a name the plain drawing is used; an unknown name is logged and then drawn the same
  // way.
  const ShaderSource* source = shader.empty() ? nullptr : findShader(shader);
  if (!source && !shader.empty()) logError("There is no shader \"" + shader + "\"");
  // The version has to be the first line of a shader, and the keywords must stand before the code
  // that asks for them.
  std::string fragment = "#version 300 es\n";
  for (const std::string& word : keywords) fragment += "#define " + word + "\n";
  fragment += fragmentHead;
  if (source) fragment += source->declarations + "\nvec4 shade(vec4 colour) {\n" + source->body + "\n}\n";
  // effect.y takes alpha away after shading: at 1 the alpha is 0, and blending then adds the
  // colour to what lies beneath.
  fragment += fmt::format("void main() {{ result = {}; result.a *= 1.0 - effect.y; }}\n",
                          source ? "shade(ordinary())" : "ordinary()");
  Program p;
  p.name = glCreateProgram();
  std::uint32_t parts[] = {compile(GL_VERTEX_SHADER, vertexSource, shader),
                           compile(GL_FRAGMENT_SHADER, fragment, shader)};
  for (std::uint32_t part : parts) glAttachShader(p.name, part);
  glLinkProgram(p.name);
  // They are only marked here; attached shaders live on until their program goes.
  for (std::uint32_t part : parts) glDeleteShader(part);
  p.viewProjection = glGetUniformLocation(p.name, "viewProjection");
  p.screenSize = glGetUniformLocation(p.name, "screenSize");
  int count = 0, unit = 0;
  glGetProgramiv(p.name, GL_ACTIVE_UNIFORMS, &count);
  // The linked program itself tells which uniforms are in use. Those beginning with an underscore
  // are properties to be looked up for each batch; the others are set by draw or keep their
  // default.
  for (int i = 0; i < count; ++i) {
    char name[100];
    int size;
    std::uint32_t kind;
    glGetActiveUniform(p.name, static_cast<std::uint32_t>(i), sizeof name, nullptr, &size, &kind, name);
    if (name[0] != '_') continue;
    p.grabs |= propertyId(name) == grabbed;
    const Properties::Value* otherwise = source ? source->defaults.find(name) : nullptr;
    // Samplers count from unit 1, since unit 0 belongs to the batch's own picture.
    p.uniforms.push_back({propertyId(name), glGetUniformLocation(p.name, name),
                          kind == GL_SAMPLER_2D ? ++unit : 0, kind,
                          otherwise ? *otherwise : Properties::Value()});
  }
  return p;
}

const Device::Program& Device::program(const Material* material) {
  static const ProgramKey ordinary;
  ProgramKey key = material ? ProgramKey{material->shader, material->keywords} : ordinary;
  // A global keyword joins the key only if the shader's text mentions it; otherwise each one would
  // cause another build of the same program.
  if (!globalKeywords().empty())
    if (const ShaderSource* source = findShader(key.first))
      for (const std::string& word : globalKeywords())
        if (source->declarations.find(word) != source->declarations.npos ||
            source->body.find(word) != source->body.npos)
          key.second.push_back(word);
  auto known = programs_.find(key);
  return known != programs_.end() ? known->second
                                  : programs_.emplace(key, build(key.first, key.second)).first->second;
}

// The renderer's own value comes first, then the material's, the global one, the shader's.
void Device::setUniforms(const Program& program, const DrawList::Batch& batch) {
  for (const Uniform& u : program.uniforms) {
    const Properties::Value* value = batch.properties ? batch.properties->find(u.property) : nullptr;
    if (!value && batch.material) value = batch.material->properties.find(u.property);
    if (!value) value = Properties::global().find(u.property);
    if (!value) value = &u.otherwise;
    if (u.kind == GL_SAMPLER_2D) {
      auto* texture = std::get_if<std::shared_ptr<Texture>>(value);
      // The unit is chosen before upload, which may itself bind textures to the active one. Going
      // back to unit 0 afterwards matters to draw, which binds the picture there without choosing
      // a unit.
      glActiveTexture(GL_TEXTURE0 + static_cast<std::uint32_t>(u.unit));
      glBindTexture(GL_TEXTURE_2D, upload(texture && *texture ? **texture : *Texture::nothing()));
      glActiveTexture(GL_TEXTURE0);
      glUniform1i(u.place, u.unit);
      continue;
    }
    // Whole numbers and floats stand in for each other: a whole 2 reaches a float uniform as 2.0,
    // a 2.7 reaches an int as 2.
    auto* number = std::get_if<float>(value);
    auto* whole = std::get_if<std::int32_t>(value);
    float n = number ? *number : whole ? static_cast<float>(*whole) : 0;
    if (u.kind == GL_FLOAT)
      glUniform1f(u.place, n);
    else if (u.kind == GL_INT)
      glUniform1i(u.place, whole ? *whole : static_cast<int>(n));
    else if (auto* v = std::get_if<Vec4>(value); v && u.kind == GL_FLOAT_VEC4)
      glUniform4f(u.place, v->x, v->y, v->z, v->w);
    else if (auto* m = std::get_if<Mat4>(value); m && u.kind == GL_FLOAT_MAT4)
      glUniformMatrix4fv(u.place, 1, false, m->data());
  }
}

// --- textures -------------------------------------------------------------------------------------------

std::uint32_t Device::upload(const Texture& constant) {
  // Sending is put off until a texture is first used, so even one that is constant to its user has
  // to take up its GPU name here.
  auto& t = const_cast<Texture&>(constant);
  std::uint32_t layout = t.format_ == Texture::Format::Color ? GL_RGBA : GL_RED;
  if (!t.gpu_) {
    glGenTextures(1, &t.gpu_);
    glBindTexture(GL_TEXTURE_2D, t.gpu_);
    const auto unpacked = t.unpack();
    // The pixels move into a local and are freed once sent. With neither unpacked nor given ones,
    // the texture gets storage without content, as a drawing target needs.
    const auto given = std::move(t.pixels_);
    const std::uint8_t* pixels = unpacked ? unpacked.get() : given.empty() ? nullptr : given.data();
    std::uint32_t kept = t.format_ == Texture::Format::Color ? GL_RGBA8 : GL_R8;
    std::size_t bytes = t.format_ == Texture::Format::Color ? 4 : 1;
    // Levels lie one after another in the same data, each side halved but at least 1: 8 by 2, 4 by
    // 1, 2 by 1. A count of 0 means that one level is given and the rest are generated.
    for (int level = 0, w = t.width_, h = t.height_; level < std::max(1, t.levels_);
         ++level, w = std::max(1, w / 2), h = std::max(1, h / 2)) {
      glTexImage2D(GL_TEXTURE_2D, level, static_cast<int>(kept), w, h, 0, layout, GL_UNSIGNED_BYTE, pixels);
      if (pixels) pixels += static_cast<std::size_t>(w) * static_cast<std::size_t>(h) * bytes;
    }
    if (t.levels_ == 0)
      glGenerateMipmap(GL_TEXTURE_2D);
    else
      glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAX_LEVEL, t.levels_ - 1);
    // The single channel is read as all four, so coverage looks to the shaders like premultiplied
    // white.
    if (t.format_ == Texture::Format::Coverage)
      for (std::uint32_t channel : {GL_TEXTURE_SWIZZLE_G, GL_TEXTURE_SWIZZLE_B, GL_TEXTURE_SWIZZLE_A})
        glTexParameteri(GL_TEXTURE_2D, channel, GL_RED);
    int plain = t.smooth ? GL_LINEAR : GL_NEAREST;
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER,
                    t.levels_ == 1 || !t.smooth ? plain : GL_LINEAR_MIPMAP_LINEAR);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, plain);
    for (std::uint32_t side : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T})
      glTexParameteri(GL_TEXTURE_2D, side, t.repeat ? GL_REPEAT : GL_CLAMP_TO_EDGE);
    t.count();
  }
  // Changes noted since the last use go in order over the existing pixels, also right after the
  // first sending.
  if (!t.changes_.empty()) {
    glBindTexture(GL_TEXTURE_2D, t.gpu_);
    for (const Texture::Change& c : t.changes_)
      glTexSubImage2D(GL_TEXTURE_2D, 0, c.x, c.y, c.width, c.height, layout, GL_UNSIGNED_BYTE,
                      c.pixels.data());
    t.changes_.clear();
  }
  return t.gpu_;
}

void Device::release(Texture& t) {
  if (t.gpu_) glDeleteTextures(1, &t.gpu_);
  if (t.frame_) glDeleteFramebuffers(1, &t.frame_);
  if (t.depth_) glDeleteRenderbuffers(1, &t.depth_);
  // With the names at zero, upload and makeFrame make new objects if the texture is used again.
  t.gpu_ = t.frame_ = t.depth_ = 0;
  t.count();
}

// --- drawing --------------------------------------------------------------------------------------------

void Device::makeFrame(Texture& target) {
  // Made once for each texture. Otherwise it leaves the new frame bound, so callers bind the one
  // they want afterwards.
  if (target.frame_) return;
  upload(target);
  glGenFramebuffers(1, &target.frame_);
  glBindFramebuffer(GL_FRAMEBUFFER, target.frame_);
  glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, target.gpu_, 0);
  if (!target.withDepth_) return;
  glGenRenderbuffers(1, &target.depth_);
  glBindRenderbuffer(GL_RENDERBUFFER, target.depth_);
  glRenderbufferStorage(GL_RENDERBUFFER, GL_DEPTH24_STENCIL8, target.width_, target.height_);
  glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_DEPTH_STENCIL_ATTACHMENT, GL_RENDERBUFFER, target.depth_);
  target.count();
}

std::shared_ptr<Texture> Device::grab() {
  // Copies what the current frame shows so far into a texture of its own, as a shader cannot
  // dependably read the texture it is drawing into. The current frame is bound again at the end,
  // so drawing can go on.
  auto copy = Texture::temporary(width_, height_, false);
  makeFrame(*copy);
  glBindFramebuffer(GL_READ_FRAMEBUFFER, frame_);
  glBindFramebuffer(GL_DRAW_FRAMEBUFFER, copy->frame_);
  glBlitFramebuffer(0, 0, width_, height_, 0, 0, width_, height_, GL_COLOR_BUFFER_BIT, GL_NEAREST);
  glBindFramebuffer(GL_FRAMEBUFFER, frame_);
  return copy;
}

void Device::begin(Texture* target, int width, int height, bool clearsColor, bool clearsDepth, Color color) {
  if (target) makeFrame(*target);
  // Frame 0 is the default one, used when there is no target.
  frame_ = target ? target->frame_ : 0;
  glBindFramebuffer(GL_FRAMEBUFFER, frame_);
  width_ = width;
  height_ = height;
  glViewport(0, 0, width, height);
  std::uint32_t cleared = 0;
  if (clearsColor) {
    // Premultiplied like all else: red at half opacity clears to 0.5, 0, 0, 0.5.
    glClearColor(color.r * color.a, color.g * color.a, color.b * color.a, color.a);
    cleared |= GL_COLOR_BUFFER_BIT;
  }
  if (clearsDepth) {
    // Clearing obeys the write masks, and a transparent batch leaves depth writing off; without
    // these lines old depth could remain.
    glDepthMask(true);
    glStencilMask(0xFF);
    cleared |= GL_DEPTH_BUFFER_BIT | GL_STENCIL_BUFFER_BIT;
    depthUsed_ = false;
  }
  if (cleared) glClear(cleared);
}

void Device::setState(const Material* m, const Properties* properties) {
  auto enable = [](std::uint32_t what, bool on) { on ? glEnable(what) : glDisable(what); };
  bool opaque = m && m->opaque();
  // Until something opaque has been drawn since the last clearing there is no depth to compare
  // with, and the test stays off. The first opaque batch switches it on for itself too, because
  // depth is written only while the test is enabled.
  depthUsed_ |= opaque;
  enable(GL_DEPTH_TEST, depthUsed_ && (!m || m->depth));
  glDepthFunc(GL_LEQUAL);
  // Transparent batches are tested against depth but leave none, so they do not hide each other.
  glDepthMask(opaque);
  enable(GL_BLEND, !m || m->blend != Material::Blend::None);
  glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);  // what adds gives an alpha of 0
  Material::Stencil stencil = m ? m->stencil : Material::Stencil::None;
  enable(GL_STENCIL_TEST, stencil != Material::Stencil::None);
  if (stencil == Material::Stencil::None) return;
  static const int name = propertyId("_Stencil");
  // The renderer's mark comes before the material's; without either it is 1. A material is certain
  // here, since without one the stencil is None.
  const Properties::Value* value = properties ? properties->find(name) : nullptr;
  if (!value) value = m->properties.find(name);
  auto* whole = value ? std::get_if<std::int32_t>(value) : nullptr;
  auto* number = value ? std::get_if<float>(value) : nullptr;
  int mark = whole ? *whole : number ? static_cast<int>(*number) : 1;
  glStencilMask(0xFF);
  bool writes = stencil == Material::Stencil::Write;
  glStencilFunc(writes                                 ? GL_ALWAYS
                : stencil == Material::Stencil::Inside ? GL_EQUAL
                                                       : GL_NOTEQUAL,
                mark, 0xFF);
  // The mark is written only where the depth test passes as well.
  glStencilOp(GL_KEEP, GL_KEEP, writes ? GL_REPLACE : GL_KEEP);
}

// Draws the batches in list order into the frame chosen by begin. The buffers are filled anew for
// each list, so nothing of the former one is kept.
void Device::draw(const DrawList& list, const Mat4& viewProjection, bool mayGrab) {
  if (list.batches().empty()) return;
  glBindVertexArray(vertexArray_);
  glBindBuffer(GL_ARRAY_BUFFER, vertices_);
  glBufferData(GL_ARRAY_BUFFER, static_cast<std::ptrdiff_t>(list.vertices().size() * sizeof(Vertex)),
               list.vertices().data(), GL_STREAM_DRAW);
  glBufferData(GL_ELEMENT_ARRAY_BUFFER, static_cast<std::ptrdiff_t>(list.indices().size() * 4),
               list.indices().data(), GL_STREAM_DRAW);
  for (const DrawList::Batch& b : list.batches()) {
    const Program& p = program(b.material);
    // The copy is taken once, just before the first batch that reads it, so it holds all that was
    // drawn up to there. Later batches of the list share it.
    if (p.grabs && mayGrab) {
      Properties::global().set(grabbed, grab());
      mayGrab = false;
    }
    glUseProgram(p.name);
    glUniformMatrix4fv(p.viewProjection, 1, false, viewProjection.data());
    glUniform2f(p.screenSize, static_cast<float>(width_), static_cast<float>(height_));
    setUniforms(p, b);
    setState(b.material, b.properties);
    // Bound after the uniforms, whose textures have passed through the other units.
    glBindTexture(GL_TEXTURE_2D, upload(b.texture ? *b.texture : Texture::white()));
    // `first` counts indices of four bytes: index 6 starts at byte 24.
    glDrawElements(GL_TRIANGLES, static_cast<int>(b.count), GL_UNSIGNED_INT,
                   reinterpret_cast<const void*>(static_cast<std::uintptr_t>(b.first) * 4));
    ++drawCalls;
    triangles += static_cast<int>(b.count / 3);
  }
  // The copy belongs to this list alone; left in place, later lists could read an outdated
  // picture.
  Properties::global().remove(grabbed);
}

// Reads from the frame bound at the moment, four bytes a pixel, with the lowest row first.
std::vector<std::uint8_t> Device::readPixels(int width, int height) {
  std::vector<std::uint8_t> pixels(static_cast<std::size_t>(width) * static_cast<std::size_t>(height) * 4);
  glReadPixels(0, 0, width, height, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
  return pixels;
}

}  // namespace engine
