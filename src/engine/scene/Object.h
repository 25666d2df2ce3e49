#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/scene/Component.h"
#include "engine/scene/Place.h"

namespace engine {

// A thing of the scene, or of a template: a name, a place, and components. Templates are inert: no callback
// ever runs on them. The scene owns its objects; hold them through Ref.
class Object final : public Referable {
 public:
  // An empty object at the top of the scene, or below `parent` with its local placement kept.
  static Object* create(std::string name, Place* parent = nullptr);
  static Object* createRect(std::string name, Place* parent = nullptr);

  const std::string& name() const { return name_; }
  void setName(std::string name) { name_ = std::move(name); }
  std::string path() const;          // names from the root, joined by "/"
  const std::string& scene() const;  // the name of the scene it belongs to
  Place* place() const { return place_; }
  RectPlace* rect() const { return dynamic_cast<RectPlace*>(place_); }

  bool active() const { return active_; }                // its own flag
  bool activeInScene() const { return activeInScene_; }  // its own and those above
  void setActive(bool active);
  int layer() const { return layer_; }
  void setLayer(int layer, bool withDescendants = false);
  bool isTemplate() const { return template_; }
  bool survivesSceneChanges = false;

  template <class C>
  C* add() {
    addNeeds(typeid(C));
    return static_cast<C*>(attach([]() -> Component* { return new C; }, types::callbacksOf<C>()));
  }
  Component* add(const TypeEntry& type);
  void remove(Component* component);  // a single one

  // --- queries: T is any class or interface; components in adding order, parent before children ---------
  const std::vector<Component*>& components() const { return components_; }
  template <class T>
  T* get() const {
    if constexpr (std::is_same_v<T, Place>) return place_;
    for (Component* c : components_)
      if (auto* t = dynamic_cast<T*>(c)) return t;
    return nullptr;
  }
  template <class T>
  std::vector<T*> getAll() const {
    std::vector<T*> found;
    for (Component* c : components_)
      if (auto* t = dynamic_cast<T*>(c)) found.push_back(t);
    return found;
  }
  // Below, itself included. Inactive objects count only when asked for.
  template <class T>
  T* getBelow(bool withInactive = false) const {
    T* found = nullptr;
    walkBelow(withInactive, [&](Component* c) { return (found = dynamic_cast<T*>(c)) != nullptr; });
    return found;
  }
  template <class T>
  std::vector<T*> getAllBelow(bool withInactive = false) const {
    std::vector<T*> found;
    walkBelow(withInactive, [&](Component* c) {
      if (auto* t = dynamic_cast<T*>(c)) found.push_back(t);
      return false;
    });
    return found;
  }
  // Above, itself included, nearest first; inactive objects count.
  template <class T>
  T* getAbove() const {
    for (const Place* p = place_; p; p = p->parent())
      if (T* found = p->object()->get<T>()) return found;
    return nullptr;
  }
  template <class T>
  std::vector<T*> getAllAbove() const {
    std::vector<T*> found;
    for (const Place* p = place_; p; p = p->parent())
      for (T* t : p->object()->getAll<T>()) found.push_back(t);
    return found;
  }

  // Calls a registered method on every component that has it; an unknown name is one error line.
  void callMethod(std::string_view name, const Value& argument = {});

 private:
  friend class Scene;
  friend class Place;
  friend class Component;
  Object() = default;
  ~Object() override;
  Component* attach(Component* (*make)(), std::uint32_t callbacks);
  void addNeeds(const std::type_info& type);
  // Stops when `visit` gives true.
  void walkBelow(bool withInactive, const std::function<bool(Component*)>& visit) const;

  std::string name_, scene_;  // the scene is kept at the root
  Place* place_ = nullptr;
  std::vector<Component*> components_;  // owned; the place is the first
  bool active_ = true, activeInScene_ = false, template_ = false;
  std::int8_t layer_ = 0;
};

// A copy of a template or live object; of a component: of its object, and the copy's matching component
// comes back. References inside the copied tree point into the copy; the name is kept.
Object* instantiate(const Object* source, Place* parent = nullptr, const Vec3* worldPosition = nullptr);
Component* instantiateComponent(const Component* source, Place* parent, const Vec3* worldPosition);
template <class C>
C* instantiate(const C* source, Place* parent = nullptr, const Vec3* worldPosition = nullptr)
  requires std::is_base_of_v<Component, C>
{
  return dynamic_cast<C*>(instantiateComponent(source, parent, worldPosition));
}
template <class C>
auto instantiate(const Ref<C>& source, Place* parent = nullptr, const Vec3* worldPosition = nullptr) {
  return instantiate(static_cast<const C*>(&*source), parent, worldPosition);
}

// References to it read as none at once; callbacks and memory follow at the end of the frame.
void destroy(Object* object);
void destroy(Component* component);  // a single component
void destroyNow(Object* object);     // callbacks inside the call
void destroyAfter(Object* object, float seconds);

int layerNumber(std::string_view name);  // of the project's named layers; -1 for an unknown one

inline Place* Component::place() const {
  return object_ ? object_->place() : nullptr;
}

}  // namespace engine

using engine::Object;
using engine::Place;
using engine::RectPlace;
