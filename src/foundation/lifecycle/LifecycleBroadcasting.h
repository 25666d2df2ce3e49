#pragma once

#include "engine/core/Event.h"
#include "engine/scene/Object.h"

// Tells long-lived handlers what becomes of authored objects, so that their components get the services that
// only the composed game has.
class LifecycleBroadcasting {
 public:
  static engine::Event<Object*> GameObjectAwakened, GameObjectStarted, GameObjectWillBeDestroyed,
      GameObjectEnabled, GameObjectDisabled;

  static void NotifyGameObjectAwakened(Object* object) { GameObjectAwakened(object); }
  static void NotifyGameObjectStarted(Object* object) { GameObjectStarted(object); }
  static void NotifyGameObjectWillBeDestroyed(Object* object) { GameObjectWillBeDestroyed(object); }
  static void NotifyGameObjectEnabled(Object* object) { GameObjectEnabled(object); }
  static void NotifyGameObjectDisabled(Object* object) { GameObjectDisabled(object); }
  static void ResetEvents();  // at the start, before anything is loaded
};

// On every object whose components are served: reports the moments of its life.
class LifecycleBroadcaster final : public Component {
 public:
  void created() override { LifecycleBroadcasting::NotifyGameObjectAwakened(object()); }
  void started() override { LifecycleBroadcasting::NotifyGameObjectStarted(object()); }
  void destroyed() override { LifecycleBroadcasting::NotifyGameObjectWillBeDestroyed(object()); }
  void enabledChanged(bool on) override {
    on ? LifecycleBroadcasting::NotifyGameObjectEnabled(object())
       : LifecycleBroadcasting::NotifyGameObjectDisabled(object());
  }
};

enum class InitializationTiming : std::int32_t { Creation = 0, Start = 1, EnableDisable = 2 };

// Serves every component that is a T, on objects with a LifecycleBroadcaster. One that is destroyed before
// its start is torn down all the same.
template <class T>
class ComponentLifecycleHandler {
 public:
  using InitializationTiming = ::InitializationTiming;
  explicit ComponentLifecycleHandler(InitializationTiming timing) {
    using B = LifecycleBroadcasting;
    const bool toggled = timing == InitializationTiming::EnableDisable;
    auto& begin = toggled                                 ? B::GameObjectEnabled
                  : timing == InitializationTiming::Start ? B::GameObjectStarted
                                                          : B::GameObjectAwakened;
    auto& end = toggled ? B::GameObjectDisabled : B::GameObjectWillBeDestroyed;
    begin_ = begin.add([this](Object* o) { InitializeGameObject(o); });
    end_ = end.add([this](Object* o) { TeardownGameObject(o); });
  }
  virtual ~ComponentLifecycleHandler() = default;
  ComponentLifecycleHandler(const ComponentLifecycleHandler&) = delete;

  virtual void InitializeComponent(T* component) = 0;
  virtual void TeardownComponent(T*) {}
  void InitializeGameObject(Object* object) {
    if (enabled)
      for (T* component : object->getAll<T>()) InitializeComponent(component);
  }
  void TeardownGameObject(Object* object) {
    if (enabled)
      for (T* component : object->getAll<T>()) TeardownComponent(component);
  }

  bool enabled = true;

 private:
  engine::ScopedToken begin_, end_;
};
