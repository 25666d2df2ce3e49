#pragma once

#include "engine/scene/Object.h"

// Parts of the running game that developers switch on and off by name.
namespace DunmereGameBoard {

class IGameObjectToggler {
 public:
  virtual const std::string& Id() const = 0;
  virtual bool Enabled() const = 0;
  virtual void SetEnabled(bool enabled) = 0;

 protected:
  ~IGameObjectToggler() = default;
};

// Switches its own object.
class GameObjectToggler final : public Component, public IGameObjectToggler {
 public:
  void fields(engine::Fields& f) override { f("id", id); }
  void created() override;
  void destroyed() override;
  const std::string& Id() const override { return id; }
  bool Enabled() const override { return object()->active(); }
  void SetEnabled(bool enabled) override { object()->setActive(enabled); }
  std::string id;
};

// Switches another component.
class ComponentToggler final : public Component, public IGameObjectToggler {
 public:
  void fields(engine::Fields& f) override { f("id", id), f("target", Target); }
  void created() override;
  void destroyed() override;
  const std::string& Id() const override { return id; }
  bool Enabled() const override { return Target && Target->enabled(); }
  void SetEnabled(bool enabled) override {
    if (Target) Target->setEnabled(enabled);
  }
  std::string id;
  Ref<Component> Target;
};

// All of them, in the order in which they came.
class GameObjectTogglerRegistry {
 public:
  static GameObjectTogglerRegistry& Instance();
  static void ResetInstance() { Instance().togglers_.clear(); }
  void Register(IGameObjectToggler* toggler) { togglers_.push_back(toggler); }
  void Unregister(IGameObjectToggler* toggler);
  const std::vector<IGameObjectToggler*>& AllTogglers() const { return togglers_; }
  IGameObjectToggler* TryGetToggler(std::string_view id) const;  // the first of that id, or none

 private:
  std::vector<IGameObjectToggler*> togglers_;
};

}  // namespace DunmereGameBoard
