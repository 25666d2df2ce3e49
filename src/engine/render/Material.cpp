#include "engine/render/Material.h"

#include <algorithm>
#include <map>

#include "engine/resources/Resources.h"

namespace engine {

TYPE(Material)

int propertyId(std::string_view name) {
  static std::map<std::string, int, std::less<>> ids;
  auto found = ids.find(name);
  return found != ids.end() ? found->second : ids.emplace(name, static_cast<int>(ids.size())).first->second;
}

void Properties::set(int id, Value value) {
  for (auto& [known, v] : values_)
    if (known == id) {
      v = value;
      return;
    }
  values_.emplace_back(id, value);
}
const Properties::Value* Properties::find(int id) const {
  for (const auto& [known, v] : values_)
    if (known == id) return &v;
  return nullptr;
}
float Properties::number(std::string_view name, float otherwise) const {
  const Value* v = find(name);
  auto* number = v ? std::get_if<float>(v) : nullptr;
  return number ? *number : otherwise;
}
bool operator==(const Properties& a, const Properties& b) {
  return std::equal(a.values_.begin(), a.values_.end(), b.values_.begin(), b.values_.end(), [](const auto& x, const auto& y) {
    if (x.first != y.first || x.second.index() != y.second.index()) return false;
    if (auto* v = std::get_if<Vec4>(&x.second)) {
      const Vec4& w = std::get<Vec4>(y.second);
      return v->x == w.x && v->y == w.y && v->z == w.z && v->w == w.w;
    }
    if (auto* n = std::get_if<float>(&x.second)) return *n == std::get<float>(y.second);
    return std::get<Texture*>(x.second) == std::get<Texture*>(y.second);
  });
}
Properties& Properties::global() {
  static Properties values;
  return values;
}

void Material::fields(Fields& f) { f("shader", shader), f("queue", queue), f("blend", blend); }

namespace {
std::vector<ShaderSource>& shaders() {
  static std::vector<ShaderSource> all;
  return all;
}
}  // namespace

bool addShader(ShaderSource source) {
  shaders().push_back(std::move(source));
  return true;
}
const ShaderSource* findShader(std::string_view name) {
  for (const ShaderSource& s : shaders())
    if (s.name == name) return &s;
  return nullptr;
}

}  // namespace engine
