#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "engine/render/Texture.h"
#include "engine/types/Types.h"

namespace engine {

// An interned name of a shader property.
int propertyId(std::string_view name);

// Values for shaders, by name; few, so they stand in a list.
class Properties {
 public:
  using Value = std::variant<float, std::int32_t, Vec4, Mat4, std::shared_ptr<Texture>>;
  void set(int id, Value value);
  void set(std::string_view name, Value value) { set(propertyId(name), std::move(value)); }
  void set(std::string_view name, Color c) { set(propertyId(name), Vec4{c.r, c.g, c.b, c.a}); }
  void set(std::string_view name, Texture& kept) {
    set(propertyId(name), std::shared_ptr<Texture>(std::shared_ptr<void>(), &kept));
  }
  void remove(int id);
  const Value* find(int id) const;
  const Value* find(std::string_view name) const { return find(propertyId(name)); }
  float number(std::string_view name, float otherwise = 0) const;
  Color color(std::string_view name, Color otherwise = {}) const;
  bool empty() const { return values_.empty(); }
  friend bool operator==(const Properties&, const Properties&);

  static Properties& global();

 private:
  std::vector<std::pair<int, Value>> values_;
};

// How surfaces are drawn: a shader by name and values for it.
class Material {
 public:
  enum class Blend : std::int32_t { Normal = 0, Additive = 1, None = 2 };
  // Of the stencil value in "_Stencil" (1 when there is none): write it where something is drawn, or draw
  // only inside or outside of what holds it.
  enum class Stencil : std::int32_t { None = 0, Write = 1, Inside = 2, Outside = 3 };
  void fields(Fields& f);
  // Does its shader read such a property, or does it carry one?
  bool has(std::string_view property) const;
  // Ignored when it has no such property.
  template <class V>
  void set(std::string_view property, V&& value) {
    if (has(property)) properties.set(property, std::forward<V>(value));
  }
  void setKeyword(std::string_view keyword, bool on);
  bool opaque() const { return queue < transparentQueue; }

  static constexpr std::int32_t transparentQueue = 2500;
  std::string shader;         // empty: the ordinary one
  std::int32_t queue = 3000;  // below 2500: opaque, drawn first and into the depth buffer
  Blend blend = Blend::Normal;
  bool depth = true;  // hidden by opaque things in front of it
  Stencil stencil = Stencil::None;
  std::vector<std::string> keywords;  // in order
  Properties properties;
};
using MaterialBlend = Material::Blend;
using MaterialStencil = Material::Stencil;
ENUM(MaterialBlend, Normal, Additive, None)
ENUM(MaterialStencil, None, Write, Inside, Outside)

// Words that every shader which names them sees as macros, besides those of its material.
void setGlobalKeyword(std::string_view keyword, bool on);
const std::vector<std::string>& globalKeywords();

// A shader of the game. `declarations` may hold functions and the properties it reads, each with the value it
// has when nobody gives one: "uniform float _BlinkStrength = 0.0;". `body` is that of `vec4 shade(vec4
// colour)`: it gets and gives a premultiplied colour and may read texel(uv), uv, tint, position and
// normal (in the world; towards the viewer without one) and screen (0 to 1). Keywords of the material are
// defined as macros.
struct ShaderSource {
  std::string name, declarations, body;
  Properties defaults;
};
bool addShader(std::string name, std::string declarations, std::string body);
const ShaderSource* findShader(std::string_view name);

}  // namespace engine

#define SHADER(name, declarations, body) \
  [[maybe_unused]] static const bool name##Shader = ::engine::addShader(#name, declarations, body);
