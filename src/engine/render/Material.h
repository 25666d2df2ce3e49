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
  using Value = std::variant<float, Vec4, Texture*>;
  void set(int id, Value value);
  void set(std::string_view name, Value value) { set(propertyId(name), value); }
  void set(std::string_view name, Color c) { set(propertyId(name), Vec4{c.r, c.g, c.b, c.a}); }
  const Value* find(int id) const;
  const Value* find(std::string_view name) const { return find(propertyId(name)); }
  float number(std::string_view name, float otherwise = 0) const;
  bool empty() const { return values_.empty(); }
  const std::vector<std::pair<int, Value>>& all() const { return values_; }
  friend bool operator==(const Properties&, const Properties&);

  static Properties& global();

 private:
  std::vector<std::pair<int, Value>> values_;
};

// How surfaces are drawn: a shader by name and values for it.
class Material {
 public:
  enum class Blend : std::int32_t { Normal = 0, Additive = 1, None = 2 };
  void fields(Fields& f);
  bool has(std::string_view property) const { return properties.find(property) != nullptr; }

  std::string shader;  // empty: the ordinary one
  std::int32_t queue = 3000;
  Blend blend = Blend::Normal;
  Properties properties;
};
using MaterialBlend = Material::Blend;
ENUM(MaterialBlend, Normal, Additive, None)

// A shader of the game: the body of `vec4 shade(vec4 colour)`, which may read texel(uv), uv, tint, position,
// and a uniform for each property it names. SHADER(blink, "_BlinkStrength", "...")
struct ShaderSource {
  std::string name, declarations, body;
};
bool addShader(ShaderSource source);
const ShaderSource* findShader(std::string_view name);

}  // namespace engine

#define SHADER(name, declarations, body) \
  [[maybe_unused]] static const bool name##Shader = ::engine::addShader({#name, declarations, body});
