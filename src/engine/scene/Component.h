#pragma once

#include <cstdint>
#include <type_traits>
#include <vector>

#include "engine/scene/Ref.h"
#include "engine/types/Types.h"

namespace engine {

class Object;
class Place;

// Part of a scene object. The scene calls it at its creation, on every fixed step and frame and at its end;
// it is told only of what its class overrides (overrides are public). An exception that leaves a callback
// ends that callback alone.
class Component : public Referable {
 public:
  Object* object() const { return object_; }
  Place* place() const;

  // Disabled: no fixed, frame and late calls; still found by queries.
  bool enabled() const { return enabled_; }
  void setEnabled(bool enabled);
  bool activeAndEnabled() const;

  virtual void fields(Fields&) {}
  // The fields are set, by a file or from the original of a copy.
  virtual void loaded() {}

  virtual void created() {}             // once, when first active; runs inside instantiate and add
  virtual void enabledChanged(bool) {}  // each change of "active and enabled"
  virtual void started() {}             // once, before its first step or frame
  virtual void fixedStep() {}
  virtual void frame() {}
  virtual void late() {}           // after animations have moved things
  virtual void fieldsWritten() {}  // an animation wrote fields of this component
  virtual void sizeChanged() {}    // its rectangle changed size
  virtual void parentChanged() {}
  virtual void groupChanged() {}  // a canvas group above changed
  virtual void paused(bool) {}
  virtual void destroyed() {}  // once, only if `created` ran; fields and children still readable

 private:
  friend class Object;
  friend class Scene;
  friend class Place;
  Object* object_ = nullptr;
  Component* (*make_)() = nullptr;  // a new one of the same class
  std::uint32_t callbacks_ = 0;
  bool enabled_ = true;
  bool created_ = false, started_ = false, enabledTold_ = false;
};

// Bits of TypeEntry::callbacks.
namespace callback {
enum : std::uint32_t {
  Started = 1,
  FixedStep = 2,
  Frame = 4,
  Late = 8,
  FieldsWritten = 16,
  SizeChanged = 32,
  ParentChanged = 64,
  GroupChanged = 128,
  Paused = 256,
  EnabledChanged = 512,
};
}

template <class T>
std::uint32_t types::callbacksOf() {
  std::uint32_t mask = 0;
#define ENGINE_OVERRIDES(Bit, name) \
  if constexpr (!std::is_same_v<decltype(&T::name), decltype(&Component::name)>) mask |= callback::Bit;
  ENGINE_OVERRIDES(Started, started)
  ENGINE_OVERRIDES(FixedStep, fixedStep)
  ENGINE_OVERRIDES(Frame, frame)
  ENGINE_OVERRIDES(Late, late)
  ENGINE_OVERRIDES(FieldsWritten, fieldsWritten)
  ENGINE_OVERRIDES(SizeChanged, sizeChanged)
  ENGINE_OVERRIDES(ParentChanged, parentChanged)
  ENGINE_OVERRIDES(GroupChanged, groupChanged)
  ENGINE_OVERRIDES(Paused, paused)
  ENGINE_OVERRIDES(EnabledChanged, enabledChanged)
#undef ENGINE_OVERRIDES
  return mask;
}

}  // namespace engine

using engine::Component;
