/*
 * Declares the registry that finds a binder for a pressable object, and the canvas binder that
 * reports presses as an event. Callers reach the current registry through Instance, and it can be
 * replaced as a whole. The canvas system hands out the event object under its interface, while the
 * binder holds the same object to raise the event.
 */
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "engine/core/Event.h"

namespace engine {
class Button;
class Object;
}  // namespace engine

// Hooks an action into whatever takes presses on an object.
class IButtonBinder {
 public:
  virtual ~IButtonBinder() = default;
  virtual bool TryBind(engine::Object* button, std::function<void()> action) = 0;  // false: not its kind
};
class IButtonBinderRegistry {
 public:
  virtual ~IButtonBinderRegistry() = default;
  virtual void Register(std::shared_ptr<IButtonBinder> binder) = 0;
  virtual bool TryBind(engine::Object* button, std::function<void()> action) = 0;
};
class ButtonBinderRegistry final : public IButtonBinderRegistry {
 public:
  static IButtonBinderRegistry& Instance() { return *instance(); }
  // Drops every binder registered so far and destroys the old registry, so a reference kept from
  // an earlier Instance call is no longer valid.
  static void StaticReload() { instance() = std::make_unique<ButtonBinderRegistry>(); }
  // Appends without looking for duplicates; an earlier binder gets the first try.
  void Register(std::shared_ptr<IButtonBinder> binder) override { binders_.push_back(std::move(binder)); }
  bool TryBind(engine::Object* button, std::function<void()> action) override;

 private:
  // Returns the pointer by reference so that StaticReload can put a new registry in its place.
  static std::unique_ptr<ButtonBinderRegistry>& instance();
  std::vector<std::shared_ptr<IButtonBinder>> binders_;
};

namespace Dunmere::Buttons {

class ICanvasViewButtonEvents {
 public:
  virtual ~ICanvasViewButtonEvents() = default;
  engine::Event<engine::Button&> ButtonClicked;  // every bound one, after its own action
};
class CanvasViewButtonEvents final : public ICanvasViewButtonEvents {
 public:
  void InvokeButtonClicked(engine::Button& button) { ButtonClicked(button); }
};
class CanvasViewButtonBinder final : public IButtonBinder {
 public:
  explicit CanvasViewButtonBinder(std::shared_ptr<CanvasViewButtonEvents> events)
      : buttonEvents_(std::move(events)) {}
  bool TryBind(engine::Object* button, std::function<void()> action) override;

 private:
  std::shared_ptr<CanvasViewButtonEvents> buttonEvents_;
};
struct CanvasViewButtonBinderSystem {
  std::shared_ptr<ICanvasViewButtonEvents> canvasViewButtonEvents;
  static CanvasViewButtonBinderSystem Build();
};

}  // namespace Dunmere::Buttons
