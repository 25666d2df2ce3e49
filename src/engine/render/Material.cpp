/*
 * Keeps the values and keywords that materials give to shaders, the register of shaders, and the
 * loader that builds a material from JSON. Property names become numbers through one table, so a
 * shader's defaults, a material's values and the global ones are found by the same id. `addShader`
 * splits declarations into shader text and default values; `has` and the loader then ask those
 * defaults what a shader reads. A shader must therefore be registered before a material that names
 * it is loaded.
 */
#include "engine/render/Material.h"

#include <algorithm>
#include <map>
#include <sstream>

#include "engine/core/Environment.h"
#include "engine/core/Errors.h"
#include "engine/resources/Authored.h"
#include "engine/resources/Resources.h"
#include "engine/types/JsonText.h"

namespace engine {

void Material::fields(Fields& f) {
  f("shader", shader), f("queue", queue), f("blend", blend), f("depth", depth), f("stencil", stencil),
      f("keywords", keywords);
}

TYPE(Material)

int propertyId(std::string_view name) {
  // Ids count up from 0 in the order in which names are first asked for, so they hold for one run
  // only and must not be saved. Nothing is ever removed, so the size is always a free id. Even a
  // mere lookup by name gives that name an id.
  static std::map<std::string, int, std::less<>> ids;
  auto found = ids.find(name);
  return found != ids.end() ? found->second : ids.emplace(name, static_cast<int>(ids.size())).first->second;
}

// --- values ---------------------------------------------------------------------------------------------

void Properties::set(int id, Value value) {
  // Replaces in place, so an id stands in the list once and keeps its position.
  for (auto& [known, v] : values_)
    if (known == id) {
      v = std::move(value);
      return;
    }
  values_.emplace_back(id, std::move(value));
}
void Properties::remove(int id) {
  std::erase_if(values_, [id](const auto& v) { return v.first == id; });
}
// The pointer leads into the list: adding or removing a value may leave it dangling, so use it at
// once.
const Properties::Value* Properties::find(int id) const {
  for (const auto& [known, v] : values_)
    if (known == id) return &v;
  return nullptr;
}
float Properties::number(std::string_view name, float otherwise) const {
  const Value* v = find(name);
  // An int property is read as a float too; a vector, matrix or texture gives `otherwise`.
  if (auto* whole = v ? std::get_if<std::int32_t>(v) : nullptr) return static_cast<float>(*whole);
  auto* number = v ? std::get_if<float>(v) : nullptr;
  return number ? *number : otherwise;
}
Color Properties::color(std::string_view name, Color otherwise) const {
  const Value* v = find(name);
  auto* c = v ? std::get_if<Vec4>(v) : nullptr;
  return c ? Color{c->x, c->y, c->z, c->w} : otherwise;
}

namespace {
// Compares the contents of two variants. Two different types, such as float 1 and int 1, are
// unequal, and textures are equal when they are the same object.
struct Same {
  bool operator()(const Vec4& x, const Vec4& y) const {
    return x.x == y.x && x.y == y.y && x.z == y.z && x.w == y.w;
  }
  bool operator()(const Mat4& x, const Mat4& y) const {
    return std::equal(x.data(), x.data() + 16, y.data());
  }
  template <class X, class Y>
  bool operator()(const X& x, const Y& y) const {
    if constexpr (std::is_same_v<X, Y>)
      return x == y;
    else
      return false;
  }
};
}  // namespace
bool operator==(const Properties& a, const Properties& b) {
  // Order counts: the same values set in another order compare as different.
  return std::equal(a.values_.begin(), a.values_.end(), b.values_.begin(), b.values_.end(),
                    [](const auto& x, const auto& y) {
                      return x.first == y.first && std::visit(Same(), x.second, y.second);
                    });
}
Properties& Properties::global() {
  static auto* values = new Properties;
  return *values;
}

// --- materials ------------------------------------------------------------------------------------------

bool Material::has(std::string_view property) const {
  // With an unknown shader only the values that the material carries itself count.
  const ShaderSource* source = findShader(shader);
  return properties.find(property) || (source && source->defaults.find(property));
}

namespace {
void setWord(std::vector<std::string>& keywords, std::string_view keyword, bool on) {
  // Needs a sorted list and keeps it sorted and free of doubles: "B" put into "A", "C" finds "C"
  // and goes in before it.
  auto at = std::lower_bound(keywords.begin(), keywords.end(), keyword);
  bool known = at != keywords.end() && *at == keyword;
  if (on && !known) keywords.emplace(at, keyword);
  if (!on && known) keywords.erase(at);
}
std::vector<std::string>& wordsForAll() {
  static auto* words = new std::vector<std::string>;
  return *words;
}
}  // namespace
void Material::setKeyword(std::string_view keyword, bool on) {
  setWord(keywords, keyword, on);
}
void setGlobalKeyword(std::string_view keyword, bool on) {
  setWord(wordsForAll(), keyword, on);
}
const std::vector<std::string>& globalKeywords() {
  return wordsForAll();
}

// --- shaders --------------------------------------------------------------------------------------------

namespace {

std::map<std::string, ShaderSource, std::less<>>& shaders() {
  // Built on the first call, because SHADER registers during static initialization, where the
  // order between source files is not fixed.
  static std::map<std::string, ShaderSource, std::less<>> all;
  return all;
}

// "uniform vec4 _Tint = 1.0 1.0 1.0 1.0;": the shading language knows no such default, so it is taken out.
void readDefault(std::string& line, Properties& defaults) {
  std::istringstream words(line);
  std::string uniform, type, name;
  if (!(words >> uniform >> type) || uniform != "uniform") return;
  // A precision may stand before the type; it is skipped here but stays in the line.
  if (type == "highp" || type == "mediump" || type == "lowp") words >> type;
  words >> name;
  std::size_t equals = line.find('=');
  std::string given = equals == line.npos ? std::string() : line.substr(equals + 1);
  // "uniform float _Shade = 0.55;" becomes "uniform float _Shade ;". Whatever follows the equals
  // sign on that line goes as well.
  if (equals != line.npos) line = line.substr(0, equals) + ";";
  // Without a space the word read still holds more than the name, as in "_Shade=0.55;" or
  // "_Shade;".
  name = name.substr(0, name.find_first_of(";="));
  std::istringstream numbers(given);
  float n[4] = {};
  // Reading stops at the first thing that is no number, and the rest stay 0: "0.55;" gives 0.55,
  // 0, 0, 0.
  for (float& value : n) numbers >> value;
  // A matrix or texture starts with a fixed default, whatever was written. Types not listed here,
  // such as vec2, stay declared but get no default, so `has` does not find them through the
  // shader.
  if (type == "float")
    defaults.set(name, n[0]);
  else if (type == "int")
    defaults.set(name, static_cast<std::int32_t>(n[0]));
  else if (type == "vec4")
    defaults.set(name, Vec4{n[0], n[1], n[2], n[3]});
  else if (type == "mat4")
    defaults.set(name, Mat4());
  else if (type == "sampler2D")
    defaults.set(name, Texture::nothing());
}

}  // namespace

bool addShader(std::string name, std::string declarations, std::string body) {
  ShaderSource source;
  source.name = name;
  source.body = std::move(body);
  std::istringstream lines(declarations);
  for (std::string line; std::getline(lines, line);) {
    // Must come before the line is appended, since it takes the default out of it.
    readDefault(line, source.defaults);
    source.declarations += line + "\n";
  }
  // The first shader of a name stays; a second one is dropped and the result is false.
  return shaders().emplace(std::move(name), std::move(source)).second;
}
// Map entries don't move, so the pointer stays good when more shaders are added.
const ShaderSource* findShader(std::string_view name) {
  auto found = shaders().find(name);
  return found == shaders().end() ? nullptr : &found->second;
}

// --- files ----------------------------------------------------------------------------------------------

namespace {

resources::Loaded loadMaterial(const std::string& bytes, const std::string& file, const std::string&) {
  Value from = readJson(bytes, file);
  auto material = std::make_shared<Material>();
  // "properties" is left out here and read by hand below, as the type of a value depends on its
  // form and on the shader.
  authored::read(*material, from, file, {"properties"});
  // `setWord` searches by halves, which fails on a list in the order of the file.
  std::sort(material->keywords.begin(), material->keywords.end());
  if (!material->shader.empty() && !findShader(material->shader))
    logError(file + ": there is no shader \"" + material->shader + "\"");
  if (const Table* given = from["properties"].asTable())
    for (const auto& [name, value] : *given) {
      Color color;
      if (value.isNumber()) {
        // JSON does not tell int from float, so the shader's default decides: 3 is kept as an int
        // for a "uniform int", otherwise as 3.0.
        const ShaderSource* source = findShader(material->shader);
        const Properties::Value* known = source ? source->defaults.find(name) : nullptr;
        if (known && std::holds_alternative<std::int32_t>(*known))
          material->properties.set(name, static_cast<std::int32_t>(value.number()));
        else
          material->properties.set(name, static_cast<float>(value.number()));
      } else if (value.text().starts_with('@')) {
        // The name of the texture asset follows the "@". The material only points to the texture
        // and does not keep it alive.
        if (auto* texture = resources::load<Texture>(value.text().substr(1)))
          material->properties.set(name, *texture);
        else
          logError(file + ": there is no texture \"" + value.text() + "\"");
      } else if (fromValue(value, color)) {
        material->properties.set(name, color);
      } else {
        // Only this property is lost; the others are still read.
        logError(file + ": property \"" + name + "\" is neither a number nor a colour nor a texture");
      }
    }
  return resources::loaded(material);
}
ASSET_LOADER(material, ".material.json", Material, loadMaterial)

}  // namespace
}  // namespace engine
