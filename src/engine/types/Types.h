#pragma once

#include <any>
#include <functional>
#include <string>
#include <string_view>
#include <typeinfo>
#include <vector>

#include "engine/types/Fields.h"

namespace engine {

class Component;

// --- attributes of a TYPE line ------------------------------------------------------------------------
namespace attributes {

// Adding a component of this class adds a missing C first.
struct Needs {
  const std::type_info* type;
};
template <class C>
Needs needs() {
  return {&typeid(C)};
}

// Callable by name from clips, authored bindings and device messages, with no argument or one.
struct Method {
  std::string name;
  const std::type_info* owner;  // `call` takes the object as one of this class
  std::function<void(void* object, const Value& argument)> call;
  int parameters = 1;
};
template <class T>
Method method(const char* name, void (T::*f)()) {
  return {name, &typeid(T), [f](void* o, const Value&) { (static_cast<T*>(o)->*f)(); }, 0};
}
template <class T>
Method method(const char* name, void (T::*f)(const Value&)) {
  return {name, &typeid(T), [f](void* o, const Value& v) { (static_cast<T*>(o)->*f)(v); }};
}
template <class T>
Method method(const char* name, void (T::*f)(const std::string&)) {
  return {name, &typeid(T), [f](void* o, const Value& v) { (static_cast<T*>(o)->*f)(v.text()); }};
}

// The short name under which a polymorphic record stands in documents ("_type_").
struct JsonId {
  std::string id;
};

}  // namespace attributes
using attributes::JsonId;

// One registered type.
struct TypeEntry {
  std::string module;
  const std::type_info* info = nullptr;
  void* (*create)() = nullptr;  // none for abstract types and those without a plain constructor
  void (*destroy)(void*) = nullptr;
  const ValueType& (*record)() = nullptr;   // none when it lists no fields
  Component* (*makeComponent)() = nullptr;  // none when it is no component
  std::uint32_t callbacks = 0;              // which callbacks a component overrides (scene/Component.h)
  std::vector<std::any> attributes;

  const std::string& name() const;
  template <class A>
  const A* attribute() const {
    for (const std::any& a : attributes)
      if (auto* found = std::any_cast<A>(&a)) return found;
    return nullptr;
  }
  const attributes::Method* method(std::string_view name) const;
};

// The table of all types that have a TYPE line: ordered by module, then full name, whatever the link order.
namespace types {

const std::vector<const TypeEntry*>& all();
const TypeEntry* find(const std::type_info& type);
// By full name (namespaces joined by dots), or by short name when only one type has it.
const TypeEntry* find(std::string_view name);

// Is `type` a kind of `base`, interfaces included? Then `object`, if given, is moved to that base.
bool isKind(const std::type_info& type, const std::type_info& base, void** object = nullptr);
template <class Base>
Base* castTo(const std::type_info& type, void* object) {
  return isKind(type, typeid(Base), &object) ? static_cast<Base*>(object) : nullptr;
}

// Non-abstract types that are a `base`, in table order.
std::vector<const TypeEntry*> derivedFrom(const std::type_info& base);
template <class Base>
std::vector<const TypeEntry*> derivedFrom() {
  return derivedFrom(typeid(Base));
}
template <class A>
std::vector<const TypeEntry*> withAttribute() {
  std::vector<const TypeEntry*> found;
  for (const TypeEntry* t : all())
    if (t->attribute<A>()) found.push_back(t);
  return found;
}

// A new object of a registered type as a shared Base; none when it is no Base or can't be made.
std::shared_ptr<void> createShared(const TypeEntry& type, const std::type_info& base);
template <class Base>
std::shared_ptr<Base> create(const TypeEntry& type) {
  return std::static_pointer_cast<Base>(createShared(type, typeid(Base)));
}

bool add(TypeEntry entry);

template <class T>
std::uint32_t callbacksOf();  // scene/Component.h

template <class T, class... A>
bool add(const char* module, A&&... attributes) {
  TypeEntry entry;
  entry.module = module;
  entry.info = &typeid(T);
  if constexpr (std::is_default_constructible_v<T>) {
    entry.create = []() -> void* { return new T; };
    entry.destroy = [](void* o) { delete static_cast<T*>(o); };
  }
  if constexpr (HasFields<T>) entry.record = valueType<T>;
  if constexpr (std::is_base_of_v<Component, T>) {
    if constexpr (std::is_default_constructible_v<T>)
      entry.makeComponent = []() -> Component* { return new T; };
    entry.callbacks = callbacksOf<T>();
  }
  (entry.attributes.emplace_back(std::forward<A>(attributes)), ...);
  return add(std::move(entry));
}

}  // namespace types
}  // namespace engine

#define ENGINE_JOIN2(a, b) a##b
#define ENGINE_JOIN(a, b) ENGINE_JOIN2(a, b)

// TYPE(VisualRock, needs<LifecycleBroadcaster>(), method("Shake", &VisualRock::shake)): makes a type known by
// name. Stands in the .cpp file beside the type.
#define TYPE(T, ...)                                                                  \
  [[maybe_unused]] static const bool ENGINE_JOIN(typeRegistered_, __COUNTER__) = [] { \
    using namespace ::engine::attributes;                                             \
    return ::engine::types::add<T>(MODULE_NAME __VA_OPT__(, ) __VA_ARGS__);           \
  }();

#define ENGINE_PARENS ()
#define ENGINE_EXPAND(...) ENGINE_EXPAND3(ENGINE_EXPAND3(ENGINE_EXPAND3(__VA_ARGS__)))
#define ENGINE_EXPAND3(...) ENGINE_EXPAND2(ENGINE_EXPAND2(ENGINE_EXPAND2(__VA_ARGS__)))
#define ENGINE_EXPAND2(...) ENGINE_EXPAND1(ENGINE_EXPAND1(ENGINE_EXPAND1(__VA_ARGS__)))
#define ENGINE_EXPAND1(...) __VA_ARGS__
#define ENGINE_MEMBER(E, a, ...) \
  {#a, static_cast<std::int64_t>(E::a)}, __VA_OPT__(ENGINE_MEMBER_AGAIN ENGINE_PARENS(E, __VA_ARGS__))
#define ENGINE_MEMBER_AGAIN() ENGINE_MEMBER
#define ENGINE_ENUM(E, isFlags, ...)                                                                     \
  inline const ::engine::EnumNames* enumNames(E) {                                                       \
    static const ::engine::EnumNames names{#E, {ENGINE_EXPAND(ENGINE_MEMBER(E, __VA_ARGS__))}, isFlags}; \
    return &names;                                                                                       \
  }

// ENUM(Mode, Single, Layered): the names of an enumeration for authored data and documents. Stands behind the
// enumeration, in its namespace; ENUM_FLAGS for values that combine.
#define ENUM(E, ...) ENGINE_ENUM(E, false, __VA_ARGS__)
#define ENUM_FLAGS(E, ...) ENGINE_ENUM(E, true, __VA_ARGS__)
