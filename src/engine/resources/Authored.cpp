#include "engine/resources/Authored.h"

#include <fmt/format.h>

#include <cmath>

#include "engine/core/Environment.h"
#include "engine/core/Errors.h"
#include "engine/resources/Asset.h"
#include "engine/resources/Loaders.h"
#include "engine/resources/Resources.h"
#include "engine/scene/Scene.h"
#include "engine/types/JsonText.h"
#include "engine/types/TypeName.h"

namespace engine::authored {
namespace {

// A reference inside a tree can only be resolved when the whole tree stands.
struct Pending {
  void* value;
  const ValueType* type;
  std::string text, where;
  Object* own;
};

struct Context {
  std::string file;
  std::vector<Pending> pending;
  std::vector<Object*> roots;  // one, or those of a scene
  Object* own = nullptr;

  void complain(const std::string& where, std::string_view what) const {
    logError(fmt::format("{}: {}{}{}", file, where, where.empty() ? "" : ": ", what));
  }
};

void set(void* value, const ValueType& type, const Value& from, Context& context, const std::string& where);

// Points a reference to an object or one of its components, whichever fits; ":Type" chooses among several.
bool point(void* value, const ValueType& type, Object* object, std::string_view component) {
  if (!object) return false;
  if (component.empty() && type.point(value, object)) return true;
  for (Component* c : object->components()) {
    if (!component.empty() && shortTypeName(typeid(*c)) != component && typeName(typeid(*c)) != component) {
      const TypeEntry* named = types::find(component);
      if (!named || !types::isKind(typeid(*c), *named->info)) continue;
    }
    if (type.point(value, c)) return true;
  }
  return false;
}

void resolve(const Pending& p, Context& context) {
  std::string_view text = p.text;
  std::size_t colon = text.find(':');
  std::string_view component = colon == text.npos ? std::string_view() : text.substr(colon + 1);
  std::string_view path = text.substr(1, colon == text.npos ? colon : colon - 1);
  Object* target = nullptr;
  if (text[0] == '@') {
    target = resources::load<Object>(path);
  } else {
    Place* own = p.own->place();
    Place* found = path == "."              ? own
                   : path.starts_with("./") ? own->find(path.substr(2))
                                            : own->root()->find(path);
    for (std::size_t i = 0; !found && i < context.roots.size(); ++i) {
      std::size_t slash = std::min(path.find('/'), path.size());
      if (context.roots[i]->name() == path.substr(0, slash))
        found = context.roots[i]->place()->find(path.substr(slash));
    }
    target = found ? found->object() : nullptr;
  }
  if (point(p.value, *p.type, target, component)) return;
  std::string what = typeName(*p.type->info);  // Ref<what>
  what = what.substr(what.find('<') + 1, what.rfind('>') - what.find('<') - 1);
  context.complain(p.where, fmt::format("\"{}\" leads to no {}", p.text, what));
}

class Reader final : public Fields {
 public:
  Reader(const Value& from, Context& context, std::string where)
      : from_(from), context_(context), where_(std::move(where)) {}

  void field(std::string_view name, void* value, const ValueType& type, NullOmissionOption) override {
    std::string where = where_.empty() ? std::string(name) : fmt::format("{}.{}", where_, name);
    if (const List* list = from_.asList()) {  // a small record written as a list, in the order of its fields
      if (next_ < list->size()) set(value, type, (*list)[next_++], context_, where);
      return;
    }
    const Table* table = from_.asTable();
    const Value* found = table ? table->find(name) : nullptr;
    known_.push_back(name);
    if (found) set(value, type, *found, context_, where);
  }

  void checkUnknown(std::initializer_list<std::string_view> ignored) const {
    const Table* table = from_.asTable();
    if (!table) return;
    for (const auto& [key, value] : *table) {
      auto is = [&key = key](std::string_view k) { return k == key; };
      if (std::none_of(known_.begin(), known_.end(), is) && std::none_of(ignored.begin(), ignored.end(), is))
        logWarning(fmt::format("{}: {}{}there is no field \"{}\"", context_.file, where_,
                               where_.empty() ? "" : ": ", key));
    }
  }

 private:
  const Value& from_;
  Context& context_;
  std::string where_;
  std::vector<std::string_view> known_;
  std::size_t next_ = 0;
};

void readRecord(void* record, void (*fields)(void*, Fields&), const Value& from, Context& context,
                const std::string& where, std::initializer_list<std::string_view> ignored = {}) {
  Reader reader(from, context, where);
  fields(record, reader);
  reader.checkUnknown(ignored);
}

bool readInteger(const Value& from, double least, double most, double& to) {
  if (!from.isNumber()) return false;
  to = std::nearbyint(from.number());
  return to >= least && to <= most;
}

bool readEnum(const EnumNames& names, const Value& from, std::int64_t& to) {
  if (from.isNumber()) {
    double n = 0;
    if (!readInteger(from, -2147483648.0, 4294967295.0, n)) return false;
    to = static_cast<std::int64_t>(n);
    return names.flags || names.find(to);
  }
  if (const List* list = from.asList(); list && names.flags) {
    to = 0;
    for (const Value& v : *list) {
      std::int64_t one = 0;
      if (!readEnum(names, v, one)) return false;
      to |= one;
    }
    return true;
  }
  const std::int64_t* found = from.asText() ? names.find(*from.asText()) : nullptr;
  if (found) to = *found;
  return found;
}

// A record of its own, of the class that "type" names.
void setOwned(void* value, const ValueType& type, const Value& from, Context& context,
              const std::string& where) {
  const Value& name = from["type"];
  const TypeEntry* entry = name.asText() ? types::find(*name.asText()) : types::find(*type.declared());
  std::shared_ptr<void> made = entry ? types::createShared(*entry, *type.declared()) : nullptr;
  if (!made || !entry->record)
    return context.complain(where,
                            fmt::format("there is no {} \"{}\"", typeName(*type.declared()), name.text("?")));
  type.take(value, made);
  const std::type_info* runtime = nullptr;
  readRecord(type.get(value, runtime), entry->record().fields, from, context, where, {"type"});
}

void setAsset(AssetBase& asset, const std::string& text, Context& context, const std::string& where) {
  const std::string path = text.substr(1);
  void* found = resources::load(path, asset.wanted());
  if (!found) context.complain(where, fmt::format("\"{}\" is no {}", text, typeName(asset.wanted())));
  asset.set(path, found);
}

void set(void* value, const ValueType& type, const Value& from, Context& context, const std::string& where) {
  auto wrong = [&] {
    context.complain(where, fmt::format("{} can't be read as {}", writeJson(from), typeName(*type.info)));
  };
  double n = 0;
  switch (type.kind) {
    case Kind::Bool:
      if (!from.asBool()) return wrong();
      *static_cast<bool*>(value) = *from.asBool();
      break;
    case Kind::Int32:
      if (!readInteger(from, -2147483648.0, 2147483647.0, n)) return wrong();
      *static_cast<std::int32_t*>(value) = static_cast<std::int32_t>(n);
      break;
    case Kind::UInt32:
      if (!readInteger(from, 0, 4294967295.0, n)) return wrong();
      *static_cast<std::uint32_t*>(value) = static_cast<std::uint32_t>(n);
      break;
    case Kind::Int64:
      if (from.asInteger())
        *static_cast<std::int64_t*>(value) = *from.asInteger();
      else if (readInteger(from, -9e18, 9e18, n))
        *static_cast<std::int64_t*>(value) = static_cast<std::int64_t>(n);
      else
        return wrong();
      break;
    case Kind::Float:
      if (!from.isNumber()) return wrong();
      *static_cast<float*>(value) = static_cast<float>(from.number());
      break;
    case Kind::Double:
      if (!from.isNumber()) return wrong();
      *static_cast<double*>(value) = from.number();
      break;
    case Kind::Text:
      if (!from.asText()) return wrong();
      *static_cast<std::string*>(value) = *from.asText();
      break;
    case Kind::Enumeration: {
      std::int64_t number = 0;
      if (!readEnum(*type.names(), from, number)) return wrong();
      type.setEnum(value, number);
      break;
    }
    case Kind::Custom:
      if (!type.fromValue(from, value)) return wrong();
      break;
    case Kind::Free:
      *static_cast<Value*>(value) = from;
      break;
    case Kind::Record:
      if (!from.isTable() && !from.isList()) return wrong();
      readRecord(value, type.fields, from, context, where);
      break;
    case Kind::List: {
      const List* list = from.asList();
      if (!list) return wrong();
      type.clear(value);
      for (std::size_t i = 0; i < list->size(); ++i) type.add(value, {});
      std::size_t i = 0;  // only now do the elements keep their places
      type.each(value, [&](std::string_view, void* element) {
        set(element, type.element(), (*list)[i], context, fmt::format("{}[{}]", where, i));
        ++i;
      });
      break;
    }
    case Kind::Map: {
      const Table* table = from.asTable();
      if (!table) return wrong();
      type.clear(value);
      for (const auto& [key, v] : *table)
        set(type.add(value, key), type.element(), v, context, where + "." + key);
      break;
    }
    case Kind::Optional:
      type.clear(value);
      if (!from.isNull()) set(type.add(value, {}), type.element(), from, context, where);
      break;
    case Kind::Owned:
      if (!from.isNull()) setOwned(value, type, from, context, where);
      break;
    case Kind::SceneRef: {
      if (from.isNull()) break;
      const std::string* text = from.asText();
      if (!text || text->empty() || ((*text)[0] != '@' && (*text)[0] != '#')) return wrong();
      context.pending.push_back({value, &type, *text, where, context.own});
      break;
    }
    case Kind::AssetRef:
      if (from.isNull()) break;
      if (!from.asText() || !from.asText()->starts_with('@')) return wrong();
      setAsset(*type.asset(value), *from.asText(), context, where);
      break;
  }
}

// --- object trees ---------------------------------------------------------------------------------------

Vec2 vector(const Value& v, Vec2 otherwise, Context& context, const char* where) {
  if (!v.isNull() && !fromValue(v, otherwise)) context.complain(where, "two numbers are wanted");
  return otherwise;
}

void readPlace(Object* object, const Value& tree, Context& context) {
  Place* place = object->place();
  if (const Value& at = tree["place"]; !at.isNull()) {
    Vec3 p = place->position(), s = place->scale();
    Quat r = place->rotation();
    if (!at["p"].isNull() && !fromValue(at["p"], p)) context.complain("place.p", "three numbers are wanted");
    if (!at["r"].isNull() && at["r"].isNumber())
      r = Quat::euler({0, 0, static_cast<float>(at["r"].number())});
    else if (!at["r"].isNull() && !fromValue(at["r"], r))
      context.complain("place.r", "angles are wanted");
    if (at["s"].isNumber()) {
      auto all = static_cast<float>(at["s"].number());
      s = {all, all, all};
    } else if (!at["s"].isNull() && !fromValue(at["s"], s)) {
      context.complain("place.s", "three numbers are wanted");
    }
    place->setPosition(p);
    place->setRotation(r);
    place->setScale(s);
  }
  const Value& at = tree["rect"];
  RectPlace* rect = object->rect();
  if (at.isNull() || !rect) return;
  rect->setPivot(vector(at["pivot"], rect->pivot(), context, "rect.pivot"));
  if (const List* insets = at["fill"].asList()) {  // left, bottom, right, top
    float inset[4] = {};
    for (std::size_t i = 0; i < insets->size() && i < 4; ++i)
      inset[i] = static_cast<float>((*insets)[i].number());
    rect->stretch(inset[0], inset[1], inset[2], inset[3]);
  } else {
    Vec2 min = vector(at["min"], rect->anchorMin(), context, "rect.min");
    Vec2 max = vector(at["max"], at["min"].isNull() ? rect->anchorMax() : min, context, "rect.max");
    rect->setAnchors(min, max);
    rect->setSizeDelta(vector(at["size"], rect->sizeDelta(), context, "rect.size"));
    rect->setAnchoredPosition(vector(at["pos"], rect->anchoredPosition(), context, "rect.pos"));
  }
  if (at["z"].isNumber()) {
    Vec3 p = rect->position();
    rect->setPosition({p.x, p.y, static_cast<float>(at["z"].number())});
  }
}

void readObject(Object* object, const Value& tree, Context& context);

Object* makeObject(const Value& tree, Place* parent, Context& context) {
  const std::string* other = tree["template"].asText();
  if (other) {
    Object* source = other->starts_with('@') ? resources::load<Object>(other->substr(1)) : nullptr;
    if (source) return Scene::copyTemplate(source, parent);
    context.complain("template", fmt::format("there is no template \"{}\"", *other));
  }
  return Scene::createTemplate(tree["name"].text("Object"), parent, !tree["rect"].isNull());
}

void readComponents(Object* object, const Value& list, Context& context) {
  if (!list.asList()) return;
  std::vector<std::pair<Component*, const Value*>> made;
  for (const Value& c : *list.asList()) {
    std::string name = c["type"].text();
    const TypeEntry* entry = types::find(name);
    if (!entry || !entry->makeComponent) {
      context.complain(object->path(), fmt::format("there is no component \"{}\"", name));
      continue;
    }
    // A component that a template gave already is changed, unless it was named in this list before.
    Component* target = nullptr;
    for (Component* has : object->components())
      if (typeid(*has) == *entry->info &&
          std::none_of(made.begin(), made.end(), [&](const auto& m) { return m.first == has; })) {
        target = has;
        break;
      }
    if (!target && types::isKind(*entry->info, typeid(Place))) {
      context.complain(object->path(), "an object has one place: write it as \"place\" or \"rect\"");
      continue;
    }
    made.emplace_back(target ? target : object->add(*entry), &c);
  }
  for (auto [component, from] : made) {
    if (const bool* enabled = (*from)["enabled"].asBool()) component->setEnabled(*enabled);
    Component* c = component;
    Reader reader(*from, context, fmt::format("{} {}", object->path(), shortTypeName(typeid(*c))));
    c->fields(reader);
    reader.checkUnknown({"type", "enabled"});
  }
}

void readObject(Object* object, const Value& tree, Context& context) {
  Object* before = std::exchange(context.own, object);
  if (const std::string* name = tree["name"].asText()) object->setName(*name);
  if (const bool* active = tree["active"].asBool()) object->setActive(*active);
  if (const Value& layer = tree["layer"]; !layer.isNull()) {
    double number = 0;
    if (readInteger(layer.isNumber() ? layer : Value(layerNumber(layer.text())), 0, 31, number))
      object->setLayer(static_cast<int>(number));
    else
      context.complain(object->path(), "there is no such layer");
  }
  readPlace(object, tree, context);
  readComponents(object, tree["components"], context);
  if (const List* children = tree["children"].asList())
    for (const Value& child : *children) {
      // A child that a template gave already is changed.
      Place* known = child["name"].asText() ? object->place()->find(*child["name"].asText()) : nullptr;
      bool given = known && known->parent() == object->place() && tree["template"].asText();
      readObject(given ? known->object() : makeObject(child, object->place(), context), child, context);
    }
  if (const Table* table = tree.asTable())
    for (const auto& [key, value] : *table) {
      static constexpr std::string_view known[] = {"name", "active",     "layer",    "place",
                                                   "rect", "components", "children", "template"};
      if (std::find(std::begin(known), std::end(known), key) == std::end(known))
        logWarning(fmt::format("{}: {}: there is no field \"{}\"", context.file, object->path(), key));
    }
  context.own = before;
}

}  // namespace

void read(void* record, void (*fields)(void*, Fields&), const Value& from, const std::string& file,
          std::initializer_list<std::string_view> ignored) {
  Context context{resources::asAuthored(file), {}, {}, nullptr};
  if (!from.isTable()) return context.complain("", "a table is wanted");
  readRecord(record, fields, from, context, "", ignored);
  for (const Pending& p : context.pending)
    if (p.text[0] == '@')
      resolve(p, context);
    else
      context.complain(p.where, "only a template has objects to refer to");
}

void write(void* value, const ValueType& type, const Value& from, const std::string& where) {
  Context context{where, {}, {}, nullptr};
  set(value, type, from, context, "");
  for (const Pending& p : context.pending)
    context.complain("", fmt::format("\"{}\" can't be looked up here", p.text));
}

std::vector<Object*> readScene(const List& trees, const std::string& file) {
  Context context{resources::asAuthored(file), {}, {}, nullptr};
  for (const Value& tree : trees) {
    if (!tree.isTable()) throw FormatError(file + ": an object is wanted");
    context.roots.push_back(makeObject(tree, nullptr, context));
    readObject(context.roots.back(), tree, context);
  }
  for (const Pending& p : context.pending) resolve(p, context);
  for (Object* root : context.roots)
    for (Component* c : root->getAllBelow<Component>(true)) Scene::guarded(c, [&] { c->loaded(); });
  return context.roots;
}

Object* readTemplate(const Value& tree, const std::string& file) {
  return readScene({tree}, file)[0];
}

}  // namespace engine::authored
