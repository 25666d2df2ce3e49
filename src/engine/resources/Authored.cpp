/*
 * Builds objects, components and plain records from authored tables. readScene() makes and fills
 * all trees first, while references collect in the reader's pending list, as their targets may
 * come later in the file; then it resolves them, and last it calls loaded(). One AuthoredReader
 * serves one call and carries what the steps share: the roots, the object being read and the
 * waiting references. A wrong value is logged with its file and place and reading goes on, but a
 * tree that is no table throws.
 */
#include "engine/resources/Authored.h"

#include <fmt/format.h>

#include "engine/core/Environment.h"
#include "engine/core/Errors.h"
#include "engine/resources/Asset.h"
#include "engine/resources/Loaders.h"
#include "engine/resources/Resources.h"
#include "engine/scene/Scene.h"
#include "engine/types/RecordReader.h"
#include "engine/types/TypeName.h"

namespace engine::authored {
namespace {

// A reference inside a tree can only be resolved when the whole tree stands.
struct Pending {
  // The field itself, written to later, so it must not move until the reference is resolved.
  void* value;
  const ValueType* type;
  // `text` still has its leading '@' or '#', which resolve() goes by; `where` is kept because the
  // reader's place has moved on by the time of a complaint.
  std::string text, where;
  // Where paths with '#' start. Null when a plain record is read, as no object is set then.
  Object* own;
};

class AuthoredReader final : public RecordReader {
 public:
  explicit AuthoredReader(std::string file)
      : RecordReader(AtFault::TellAndGoOn, {"type"}), file_(std::move(file)) {}

  // Takes the place from outside, for callers that run when the reader's own place says nothing
  // about the fault.
  void complain(const std::string& where, std::string_view what) const { logError(told(where, what)); }
  void warn(const std::string& where, std::string_view what) const { logWarning(told(where, what)); }
  void readComponent(Component* component, const Value& from) {
    const std::string where =
        fmt::format("{} {}", component->object()->path(), shortTypeName(typeid(*component)));
    place_.push_back({where});
    // The function turns the void pointer back into a Component*, so exactly that type has to be
    // passed in, not a pointer to a derived class. "enabled" is left out as readComponents() deals
    // with it.
    readFields(component, [](void* c, Fields& f) { static_cast<Component*>(c)->fields(f); }, from,
               {"enabled"});
    place_.pop_back();
  }

  std::vector<Pending> pending;
  std::vector<Object*> roots;  // one, or those of a scene
  Object* own = nullptr;

 private:
  void tell(std::string_view fault) override { complain(place(), fault); }
  void tellUnknown(std::string_view fault) override { warn(place(), fault); }

  const ValueType* recordNamed(const std::string& name, const std::type_info& declared) override {
    // A named type is taken only if it is a record and of the declared kind; otherwise the field
    // could get an object of a foreign class.
    const TypeEntry* entry = types::find(name);
    return entry && entry->record && types::isKind(*entry->info, declared) ? &entry->record() : nullptr;
  }
  void readOther(void* value, const ValueType& type, const Value& from) override {
    // References to objects wait, even those with '@', while assets are loaded at once because
    // they don't depend on this tree.
    const std::string* text = from.asText();
    if (type.kind == Kind::Record && from.isList())  // a small one, in the order of its fields
      readFields(value, type.fields, from);
    else if (type.kind == Kind::SceneRef && text && (text->starts_with('@') || text->starts_with('#')))
      pending.push_back({value, &type, *text, place(), own});
    else if (type.kind == Kind::AssetRef && text && text->starts_with('@'))
      setAsset(*type.asset(value), text->substr(1));
    else
      refuse(from, *type.info);
  }
  void setAsset(AssetBase& asset, const std::string& path) {
    void* found = resources::load(path, asset.wanted());
    if (!found) tell(fmt::format("\"@{}\" is no {}", path, typeName(asset.wanted())));
    // The path is kept even when nothing was found: the field then tests as empty but still tells
    // what it named.
    asset.set(path, found);
  }
  std::string told(const std::string& where, std::string_view what) const {
    return fmt::format("{}: {}{}{}", file_, where, where.empty() ? "" : ": ", what);
  }

  std::string file_;
};

// Points a reference to an object or one of its components, whichever fits; ":Type" chooses among several.
bool point(void* value, const ValueType& type, Object* object, std::string_view component) {
  if (!object) return false;
  // Without a component name the object itself is tried first, then its components in their order;
  // the first that fits wins.
  if (component.empty() && type.point(value, object)) return true;
  for (Component* c : object->components()) {
    // Short and full names are compared first. Failing that, a registered type also matches what
    // derives from it, so naming a base class finds a derived component.
    if (!component.empty() && shortTypeName(typeid(*c)) != component && typeName(typeid(*c)) != component) {
      const TypeEntry* named = types::find(component);
      if (!named || !types::isKind(typeid(*c), *named->info)) continue;
    }
    if (type.point(value, c)) return true;
  }
  return false;
}

void resolve(const Pending& p, AuthoredReader& reader) {
  std::string_view text = p.text;
  std::size_t colon = text.find(':');
  std::string_view component = colon == text.npos ? std::string_view() : text.substr(colon + 1);
  // "#Panel/Icon:Image" has its colon at 11, so the path is the 10 characters "Panel/Icon" and the
  // component is "Image". Without a colon the path runs to the end.
  std::string_view path = text.substr(1, colon == text.npos ? colon : colon - 1);
  Object* target = nullptr;
  if (text[0] == '@') {
    target = resources::load<Object>(path);
  } else {
    Place* own = p.own->place();
    // "." is the object itself, "./" starts below it, and anything else starts at the root of its
    // tree.
    Place* found = path == "."              ? own
                   : path.starts_with("./") ? own->find(path.substr(2))
                                            : own->root()->find(path);
    // Not in its own tree: the first part may name another root of the scene. For "Hud/Bar" that
    // is the root "Hud", and the rest is looked up from there. The search goes on if a root of
    // that name doesn't have it.
    for (std::size_t i = 0; !found && i < reader.roots.size(); ++i) {
      std::size_t slash = std::min(path.find('/'), path.size());
      if (reader.roots[i]->name() == path.substr(0, slash))
        found = reader.roots[i]->place()->find(path.substr(slash));
    }
    target = found ? found->object() : nullptr;
  }
  // A missing target and one without a fitting component end in the same complaint, since point()
  // refuses null.
  if (point(p.value, *p.type, target, component)) return;
  std::string what = typeName(*p.type->info);  // Ref<what>
  // Takes what stands between the brackets: "Ref<Place>" gives "Place".
  what = what.substr(what.find('<') + 1, what.rfind('>') - what.find('<') - 1);
  reader.complain(p.where, fmt::format("\"{}\" leads to no {}", p.text, what));
}

// --- object trees ---------------------------------------------------------------------------------------

Vec2 vector(const Value& v, Vec2 otherwise, AuthoredReader& reader, const char* where) {
  // `otherwise` is both the default and the result, so a missing value leaves the old one in
  // force.
  if (!v.isNull() && !fromValue(v, otherwise)) reader.complain(where, "two numbers are wanted");
  return otherwise;
}

void readPlace(Object* object, const Value& tree, AuthoredReader& reader) {
  Place* place = object->place();
  if (const Value& at = tree["place"]; !at.isNull()) {
    // Starts from what the place has now, so that keys left out keep the values of a template.
    Vec3 p = place->position(), s = place->scale();
    Quat r = place->rotation();
    if (!at["p"].isNull() && !fromValue(at["p"], p)) reader.complain("place.p", "three numbers are wanted");
    // A single number is a turn about z, as flat scenes need it.
    if (!at["r"].isNull() && at["r"].isNumber())
      r = Quat::euler({0, 0, static_cast<float>(at["r"].number())});
    else if (!at["r"].isNull() && !fromValue(at["r"], r))
      reader.complain("place.r", "angles are wanted");
    // One number scales all three axes: 2 becomes 2, 2, 2.
    if (at["s"].isNumber()) {
      auto all = static_cast<float>(at["s"].number());
      s = {all, all, all};
    } else if (!at["s"].isNull() && !fromValue(at["s"], s)) {
      reader.complain("place.s", "three numbers are wanted");
    }
    place->setPosition(p);
    place->setRotation(r);
    place->setScale(s);
  }
  const Value& at = tree["rect"];
  RectPlace* rect = object->rect();
  if (at.isNull() || !rect) return;
  rect->setPivot(vector(at["pivot"], rect->pivot(), reader, "rect.pivot"));
  // "fill" goes before "min", "max", "size" and "pos", which are not read beside it. Missing
  // insets are 0: with two numbers only left and bottom are set.
  if (const List* insets = at["fill"].asList()) {  // left, bottom, right, top
    float inset[4] = {};
    for (std::size_t i = 0; i < insets->size() && i < 4; ++i)
      inset[i] = static_cast<float>((*insets)[i].number());
    rect->stretch(inset[0], inset[1], inset[2], inset[3]);
  } else {
    Vec2 min = vector(at["min"], rect->anchorMin(), reader, "rect.min");
    // With "min" alone both anchors fall on that point; with neither given, both stay as they
    // were.
    Vec2 max = vector(at["max"], at["min"].isNull() ? rect->anchorMax() : min, reader, "rect.max");
    rect->setAnchors(min, max);
    rect->setSizeDelta(vector(at["size"], rect->sizeDelta(), reader, "rect.size"));
    rect->setAnchoredPosition(vector(at["pos"], rect->anchoredPosition(), reader, "rect.pos"));
  }
  if (at["z"].isNumber()) {
    // Read back only now, so that x and y are those that the anchors and the position above have
    // led to.
    Vec3 p = rect->position();
    rect->setPosition({p.x, p.y, static_cast<float>(at["z"].number())});
  }
}

void readObject(Object* object, const Value& tree, AuthoredReader& reader);

Object* makeObject(const Value& tree, Place* parent, AuthoredReader& reader) {
  const std::string* other = tree["template"].asText();
  if (other) {
    Object* source = other->starts_with('@') ? resources::load<Object>(other->substr(1)) : nullptr;
    // The copy comes with all that the template has; readObject() then lays the rest of this tree
    // over it.
    if (source) return Scene::copyTemplate(source, parent);
    reader.complain("template", fmt::format("there is no template \"{}\"", *other));
  }
  // Also the way on after a missing template, so the rest of the tree still has an object to go
  // into. Whether there is a "rect" decides here which sort of place it gets.
  return Scene::createTemplate(tree["name"].text("Object"), parent, !tree["rect"].isNull());
}

void readComponents(Object* object, const Value& list, AuthoredReader& reader) {
  if (!list.asList()) return;
  // Filled completely before any fields are read, and it also marks which components this list has
  // already taken.
  std::vector<std::pair<Component*, const Value*>> made;
  for (const Value& c : *list.asList()) {
    std::string name = c["type"].text();
    const TypeEntry* entry = types::find(name);
    if (!entry || !entry->makeComponent) {
      reader.complain(object->path(), fmt::format("there is no component \"{}\"", name));
      continue;
    }
    // A component that a template gave already is changed, unless it was named in this list before.
    Component* target = nullptr;
    // If a template gave one component of a type and the list names that type twice, the first
    // entry changes it and the second adds another. The type must be the very same; a derived one
    // is not taken.
    for (Component* has : object->components())
      if (typeid(*has) == *entry->info &&
          std::none_of(made.begin(), made.end(), [&](const auto& m) { return m.first == has; })) {
        target = has;
        break;
      }
    // A place that exists can be changed through the list, but a second one can't be added.
    if (!target && types::isKind(*entry->info, typeid(Place))) {
      reader.complain(object->path(), "an object has one place: write it as \"place\" or \"rect\"");
      continue;
    }
    made.emplace_back(target ? target : object->add(*entry), &c);
  }
  for (auto [component, from] : made) {
    if (const bool* enabled = (*from)["enabled"].asBool()) component->setEnabled(*enabled);
    reader.readComponent(component, *from);
  }
}

void readObject(Object* object, const Value& tree, AuthoredReader& reader) {
  // References read from here on belong to this object. Children set their own in turn, so each
  // call puts the former one back at its end.
  Object* before = std::exchange(reader.own, object);
  // The name comes first because later complaints give the object's path.
  if (const std::string* name = tree["name"].asText()) object->setName(*name);
  if (const bool* active = tree["active"].asBool()) object->setActive(*active);
  if (const Value& layer = tree["layer"]; !layer.isNull()) {
    // A number is taken as it is, and otherwise the text is looked up as a name. The range is
    // tested before the cast to int.
    const double number = layer.number(layerNumber(layer.text()));
    if (number >= 0 && number <= 31)
      object->setLayer(static_cast<int>(number));
    else
      reader.complain(object->path(), "there is no such layer");
  }
  readPlace(object, tree, reader);
  readComponents(object, tree["components"], reader);
  if (const List* children = tree["children"].asList())
    for (const Value& child : *children) {
      // A child that a template gave already is changed.
      Place* known = child["name"].asText() ? object->place()->find(*child["name"].asText()) : nullptr;
      bool given = known && known->parent() == object->place() && tree["template"].asText();
      readObject(given ? known->object() : makeObject(child, object->place(), reader), child, reader);
    }
  // Unknown keys only bring a warning, so a misspelt one shows up in the log without stopping
  // anything.
  if (const Table* table = tree.asTable())
    for (const auto& [key, value] : *table) {
      static constexpr std::string_view known[] = {"name", "active",     "layer",    "place",
                                                   "rect", "components", "children", "template"};
      if (std::find(std::begin(known), std::end(known), key) == std::end(known))
        reader.warn(object->path(), fmt::format("there is no field \"{}\"", key));
    }
  reader.own = before;
}

}  // namespace

void read(void* record, void (*fields)(void*, Fields&), const Value& from, const std::string& file,
          std::initializer_list<std::string_view> ignored) {
  AuthoredReader reader(resources::asAuthored(file));
  if (!from.isTable()) return reader.complain("", "a table is wanted");
  reader.readFields(record, fields, from, ignored);
  // References with '@' load a template and need no tree around them. Those with '#' would start
  // from an object, and here there is none.
  for (const Pending& p : reader.pending)
    if (p.text[0] == '@')
      resolve(p, reader);
    else
      reader.complain(p.where, "only a template has objects to refer to");
}

void write(void* value, const ValueType& type, const Value& from, const std::string& where) {
  // `where` takes the place of the file name in complaints. The value stands alone, so references
  // to objects are reported and left unset.
  AuthoredReader reader(where);
  reader.read(value, type, from);
  for (const Pending& p : reader.pending)
    reader.complain("", fmt::format("\"{}\" can't be looked up here", p.text));
}

std::vector<Object*> readScene(const List& trees, const std::string& file) {
  AuthoredReader reader(resources::asAuthored(file));
  for (const Value& tree : trees) {
    if (!tree.isTable()) throw FormatError(file + ": an object is wanted");
    reader.roots.push_back(makeObject(tree, nullptr, reader));
    readObject(reader.roots.back(), tree, reader);
  }
  // Only now do all trees stand, so a reference may lead forward in the file or into another root.
  for (const Pending& p : reader.pending) resolve(p, reader);
  // Comes last, so that each component finds its references filled in when loaded() runs.
  for (Object* root : reader.roots)
    for (Component* c : root->getAllBelow<Component>(true)) Scene::guarded(c, [&] { c->loaded(); });
  return reader.roots;
}

Object* readTemplate(const Value& tree, const std::string& file) {
  // One tree gives exactly one root, so the first always exists, and paths with '#' stay within
  // the template.
  return readScene({tree}, file)[0];
}

}  // namespace engine::authored
