/*
 * Creates scene objects, attaches and frees their components, and passes activity changes and
 * named calls on to them. The building itself is left to Scene::make. Adding a component first
 * adds what its class needs, then goes through attach, which on an object active in the scene also
 * runs the creation callback before returning.
 */
#include "engine/scene/Object.h"

#include <fmt/format.h>

#include <algorithm>
#include <utility>

#include "engine/core/Environment.h"
#include "engine/core/Errors.h"
#include "engine/scene/Scene.h"
#include "engine/types/TypeName.h"

namespace engine {

Object* Object::create(std::string name, Place* parent) {
  return Scene::make(std::move(name), parent, false, false);
}
Object* Object::createRect(std::string name, Place* parent) {
  return Scene::make(std::move(name), parent, true, false);
}

// Frees from the back, so the place, which is the first component, goes last.
Object::~Object() {
  while (!components_.empty()) {
    delete components_.back();
    components_.pop_back();
  }
}

std::string Object::path() const {
  std::string path = name_;
  for (const Place* p = place_->parent(); p; p = p->parent()) path = p->object()->name() + "/" + path;
  return path;
}

const std::string& Object::scene() const {
  return place_->root()->object()->scene_;
}

void Object::setActive(bool active) {
  if (active_ == active) return;
  active_ = active;
  if (template_) return;
  // The parent is told first, so a layout driver above is already due when refreshActive begins.
  if (Place* parent = place_->parent()) parent->childrenChanged();
  Scene::current().refreshActive(this);
}

// Clamps to 0..31, so the -1 that layerNumber gives for an unknown name becomes layer 0.
void Object::setLayer(int layer, bool withDescendants) {
  layer_ = static_cast<std::int8_t>(std::clamp(layer, 0, 31));
  if (withDescendants)
    for (Place* child : place_->children()) child->object()->setLayer(layer, true);
}

// Runs before the class itself is attached, so its `created` can find what it needs. A derived
// class counts as the needed one.
void Object::addNeeds(const std::type_info& type) {
  const TypeEntry* entry = types::find(type);
  if (!entry) return;
  for (const std::any& attribute : entry->attributes) {
    auto* needs = std::any_cast<attributes::Needs>(&attribute);
    if (!needs) continue;
    bool has = std::any_of(components_.begin(), components_.end(),
                           [&](Component* c) { return types::isKind(typeid(*c), *needs->type); });
    if (has) continue;
    if (const TypeEntry* needed = types::find(*needs->type))
      add(*needed);
    else
      logError(fmt::format("{} needs {}, which no TYPE line names", entry->name(), typeName(*needs->type)));
  }
}

Component* Object::add(const TypeEntry& type) {
  if (!type.makeComponent) throw ArgumentError("Not a component: " + type.name());
  addNeeds(*type.info);
  return attach(type.makeComponent, type.callbacks);
}

Component* Object::attach(Component* (*make)(), std::uint32_t callbacks) {
  Component* c = make();
  c->object_ = this;
  c->make_ = make;
  c->callbacks_ = callbacks;
  components_.push_back(c);
  if (activeInScene_) {
    Scene& scene = Scene::current();
    // Set before the callback, so a setEnabled inside `created` already reaches settle.
    c->created_ = true;
    scene.enter(c);
    Scene::guarded(c, [&] { c->created(); });
    scene.settle(c);
  }
  return c;
}

void Object::remove(Component* component) {
  destroy(component);
}

// Depth first; a true from `visit` ends the walk on all levels. An inactive object hides its whole
// subtree. A template is judged by its own flag, as setActive never refreshes activeInScene_ on
// one.
void Object::walkBelow(bool withInactive, const std::function<bool(Component*)>& visit) const {
  struct Walk {
    bool withInactive;
    const std::function<bool(Component*)>& visit;
    bool go(const Object* o) {
      if (!withInactive && !(o->template_ ? o->active_ : o->activeInScene_)) return false;
      for (std::size_t i = 0; i < o->components_.size(); ++i)
        if (visit(o->components_[i])) return true;
      const Place* place = o->place_;
      for (int i = 0; i < place->childCount(); ++i)
        if (go(place->child(i)->object())) return true;
      return false;
    }
  };
  Walk{withInactive, visit}.go(this);
}

void Object::callMethod(std::string_view name, const Value& argument) {
  bool found = false;
  // A copy, as a called method may add components to this object.
  for (Component* c : std::vector(components_)) {
    const TypeEntry* entry = types::find(typeid(*c));
    const attributes::Method* method = entry ? entry->method(name) : nullptr;
    if (!method) continue;
    found = true;
    // Starts at the most derived object; isKind gets the pointer's address because the owner's
    // part can lie elsewhere under multiple inheritance.
    void* target = dynamic_cast<void*>(c);
    if (types::isKind(*entry->info, *method->owner, &target))
      Scene::guarded(c, [&] { method->call(target, argument); });
  }
  if (!found) logError(fmt::format("{} has no method \"{}\"", path(), name));
}

void Component::setEnabled(bool enabled) {
  if (enabled_ == enabled) return;
  enabled_ = enabled;
  // Before creation only the flag is kept.
  if (created_) Scene::current().settle(this);
}

bool Component::activeAndEnabled() const {
  return enabled_ && object_->activeInScene() && !dying();
}

int layerNumber(std::string_view name) {
  static constexpr std::pair<std::string_view, int> layers[] = {
      {"Default", 0}, {"UI", 5}, {"TutorialHighlights", 8}, {"TutorialHighlightsPieces", 9},
      {"Characters", 10}, {"ShadowBlockers", 11}};
  for (auto [layer, number] : layers)
    if (layer == name) return number;
  return -1;
}

}  // namespace engine
