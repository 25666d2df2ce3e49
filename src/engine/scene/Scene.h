#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/scene/Object.h"

namespace engine {

// All objects that live, and the order in which their components are called. There is one.
class Scene {
 public:
  static Scene& current();

  // The phases of a frame; App calls them.
  void fixedStep();
  void frame();
  void late();
  void removeDestroyed();
  void tellSizes(const Place* below = nullptr);  // sizeChanged callbacks
  void tellPaused(bool paused);
  void tellGroupChanged(Object* group);  // to everything shown below it

  // Objects at the top, in order; of one named scene when a name is given.
  std::vector<Object*> roots(std::string_view scene = {}) const;
  Object* find(std::string_view path) const;  // "Root/Child"; null when there is none
  std::vector<Component*> all() const;        // every component that lives, in creation order
  // Ends everything; objects that survive scene changes too when `survivors` is given.
  void clear(bool survivors = true);

  // Objects created from now on at the top belong to this scene.
  std::string buildingScene = "main";

  // An empty template object; fill it like any other. Its tree belongs to the caller, for good.
  static Object* createTemplate(std::string name, Place* parent, bool rectangle);
  // A copy of a template as part of another one.
  static Object* copyTemplate(const Object* source, Place* parent);

  // Copies of several templates, whose references lead into each other's copies.
  static std::vector<Object*> instantiateAll(const std::vector<Object*>& sources);

  // Runs game code called by the layer: an exception ends that call alone and is logged.
  template <class F>
  static void guarded(const void* who, F call) {
    try {
      call();
    } catch (...) {
      logFailure(who);
    }
  }

 private:
  friend class Object;
  friend class Place;
  friend class Component;
  friend Object* instantiate(const Object*, Place*, const Vec3*);
  friend Component* instantiateComponent(const Component*, Place*, const Vec3*);
  friend void destroy(Object*);
  friend void destroy(Component*);
  void destroyComponent(Component* component);
  friend void destroyNow(Object*);
  friend void destroyAfter(Object*, float);

  struct CallList {
    std::vector<Component*> components;
    bool holes = false;
    void add(Component* c) { components.push_back(c); }
    void remove(Component* c);
    template <class F>
    void each(F call);
  };

  static void logFailure(const void* who);
  static Object* make(std::string name, Place* parent, bool rectangle, bool isTemplate);
  static Object* copyTree(const Object* source, Place* parent, bool isTemplate,
                          std::vector<std::pair<const Referable*, Referable*>>& pairs);
  static void copyFields(const std::vector<std::pair<const Referable*, Referable*>>& pairs);

  void enter(Component* c);  // into the call lists
  void leave(Component* c);
  void startPending();
  void start(Component* c);
  template <void (Component::*Callback)()>
  void callPhase(CallList& list);
  // Brings flags and callbacks of a subtree in line with what is active now.
  void refreshActive(Object* object);
  void settle(Component* c);  // tells a component whether it is enabled
  void detach(Object* object);
  void endCallbacks(Object* object);
  static void free(Object* object);

  void number() const;  // scene order of all places

  std::vector<Place*> roots_;
  mutable bool numbered_ = false;
  CallList starting_, fixed_, frame_, late_, sized_, paused_;
  std::vector<Object*> destroyed_;
  std::vector<Component*> destroyedComponents_;
  std::vector<Object*> ended_;  // callbacks done, memory waits
  struct Later {
    Ref<Object> object;
    double at;
  };
  std::vector<Later> later_;
};

}  // namespace engine
