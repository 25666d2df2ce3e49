#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>
#include <typeinfo>
#include <utility>
#include <vector>

#include "engine/types/Value.h"

namespace engine {

class Fields;
class Referable;
class RefBase;
class AssetBase;
struct ValueType;

enum class Kind : std::uint8_t {
  Bool,
  Int32,
  UInt32,
  Int64,
  Float,
  Double,
  Text,
  Enumeration,  // names from ENUM
  Custom,       // has its own text or value form: toValue / fromValue
  Free,         // engine::Value, kept as it is
  Record,       // a class with `fields`
  List,
  Map,
  Optional,
  Owned,     // shared_ptr: a record that may be none or of a derived class
  SceneRef,  // Ref<T>: an object, place or component of the scene
  AssetRef,  // Asset<T>: a shared resource
};

struct EnumNames {
  const char* typeName;
  std::vector<std::pair<std::string, std::int64_t>> members;
  bool flags = false;
  const std::int64_t* find(std::string_view name) const;
  const std::string* find(std::int64_t value) const;
};

// What a visitor of fields may know of a value it meets: its kind, and how to read and change it without
// knowing its C++ type. One constant object for each type: valueType<T>().
struct ValueType {
  Kind kind;
  const std::type_info* info;
  void (*assign)(void* to, const void* from);

  // Enumeration
  const EnumNames* (*names)() = nullptr;
  std::int64_t (*getEnum)(const void*) = nullptr;
  void (*setEnum)(void*, std::int64_t) = nullptr;
  // Custom
  Value (*toValue)(const void*) = nullptr;
  bool (*fromValue)(const Value&, void*) = nullptr;  // false: not understood, the old value stays
  // Record
  void (*fields)(void*, Fields&) = nullptr;
  void (*beforeWrite)(void*) = nullptr;  // its PreSerialize and PostDeserialize, if it has them
  void (*afterRead)(void*) = nullptr;
  std::shared_ptr<void> (*make)() = nullptr;  // none for abstract classes
  // List, Map, Optional: their elements. `add` appends (List), finds or makes `key` (Map), sets (Optional).
  const ValueType& (*element)() = nullptr;
  void (*clear)(void*) = nullptr;
  void* (*add)(void*, std::string_view key) = nullptr;
  void (*each)(void*, const std::function<void(std::string_view key, void* element)>&) = nullptr;
  // Owned: the declared class, described by `element` when it is a record; the object (none or most derived);
  // and taking over an object already cast to the declared class.
  const std::type_info* (*declared)() = nullptr;
  void* (*get)(const void*, const std::type_info*& runtimeType) = nullptr;
  void (*take)(void*, std::shared_ptr<void>) = nullptr;
  // SceneRef, AssetRef: false when `target` is not of the declared class.
  RefBase* (*ref)(void*) = nullptr;
  bool (*point)(void*, Referable* target) = nullptr;
  AssetBase* (*asset)(void*) = nullptr;
};

template <class T>
const ValueType& valueType();

// --- how the kinds are told apart ---------------------------------------------------------------------

template <class T>
concept HasFields = requires(T& t, Fields& f) { t.fields(f); };
template <class T>
concept HasValueForm = requires(T& t, const T& c, const Value& v) {
  { toValue(c) } -> std::same_as<Value>;
  { fromValue(v, t) } -> std::same_as<bool>;
};

namespace detail {

template <class T>
struct Is : std::false_type {};
template <class T>
struct ListOf : std::false_type {};
template <class T>
struct ListOf<std::vector<T>> : std::true_type {
  static_assert(!std::is_same_v<T, bool>, "a list of bool has no addressable elements");
  using Element = T;
};
template <class T>
struct MapOf : std::false_type {};
template <class T, class C>
struct MapOf<std::map<std::string, T, C>> : std::true_type {
  using Element = T;
};
template <class T>
struct OptionalOf : std::false_type {};
template <class T>
struct OptionalOf<std::optional<T>> : std::true_type {
  using Element = T;
};
template <class T>
struct OwnedOf : std::false_type {};
template <class T>
struct OwnedOf<std::shared_ptr<T>> : std::true_type {
  using Element = T;
};

template <class T>
constexpr Kind kindOf() {
  if constexpr (std::is_same_v<T, bool>)
    return Kind::Bool;
  else if constexpr (std::is_same_v<T, std::int32_t>)
    return Kind::Int32;
  else if constexpr (std::is_same_v<T, std::uint32_t>)
    return Kind::UInt32;
  else if constexpr (std::is_same_v<T, std::int64_t>)
    return Kind::Int64;
  else if constexpr (std::is_same_v<T, float>)
    return Kind::Float;
  else if constexpr (std::is_same_v<T, double>)
    return Kind::Double;
  else if constexpr (std::is_same_v<T, std::string>)
    return Kind::Text;
  else if constexpr (std::is_same_v<T, Value>)
    return Kind::Free;
  else if constexpr (std::is_enum_v<T>)
    return Kind::Enumeration;
  else if constexpr (std::is_base_of_v<RefBase, T>)
    return Kind::SceneRef;
  else if constexpr (std::is_base_of_v<AssetBase, T>)
    return Kind::AssetRef;
  else if constexpr (HasValueForm<T>)
    return Kind::Custom;
  else if constexpr (ListOf<T>::value)
    return Kind::List;
  else if constexpr (MapOf<T>::value)
    return Kind::Map;
  else if constexpr (OptionalOf<T>::value)
    return Kind::Optional;
  else if constexpr (OwnedOf<T>::value)
    return Kind::Owned;
  else {
    static_assert(HasFields<T>, "give the type a `fields` function or toValue and fromValue");
    return Kind::Record;
  }
}

template <class T>
ValueType describe() {
  ValueType t{kindOf<T>(), &typeid(T), nullptr};
  if constexpr (std::is_copy_assignable_v<T>)
    t.assign = [](void* to, const void* from) { *static_cast<T*>(to) = *static_cast<const T*>(from); };
  if constexpr (kindOf<T>() == Kind::Enumeration) {
    t.names = [] { return enumNames(T{}); };
    t.getEnum = [](const void* v) { return static_cast<std::int64_t>(*static_cast<const T*>(v)); };
    t.setEnum = [](void* v, std::int64_t n) { *static_cast<T*>(v) = static_cast<T>(n); };
  } else if constexpr (kindOf<T>() == Kind::Custom) {
    t.toValue = [](const void* v) { return toValue(*static_cast<const T*>(v)); };
    t.fromValue = [](const Value& in, void* v) { return fromValue(in, *static_cast<T*>(v)); };
  } else if constexpr (kindOf<T>() == Kind::Record) {
    t.fields = [](void* v, Fields& f) { static_cast<T*>(v)->fields(f); };
    if constexpr (requires(T& r) { r.PreSerialize(); })
      t.beforeWrite = [](void* v) { static_cast<T*>(v)->PreSerialize(); };
    if constexpr (requires(T& r) { r.PostDeserialize(); })
      t.afterRead = [](void* v) { static_cast<T*>(v)->PostDeserialize(); };
    if constexpr (std::is_default_constructible_v<T>)
      t.make = []() -> std::shared_ptr<void> { return std::make_shared<T>(); };
  } else if constexpr (kindOf<T>() == Kind::List) {
    using E = typename ListOf<T>::Element;
    t.element = valueType<E>;
    t.clear = [](void* v) { static_cast<T*>(v)->clear(); };
    t.add = [](void* v, std::string_view) -> void* { return &static_cast<T*>(v)->emplace_back(); };
    t.each = [](void* v, const std::function<void(std::string_view, void*)>& f) {
      for (E& e : *static_cast<T*>(v)) f({}, &e);
    };
  } else if constexpr (kindOf<T>() == Kind::Map) {
    t.element = valueType<typename MapOf<T>::Element>;
    t.clear = [](void* v) { static_cast<T*>(v)->clear(); };
    t.add = [](void* v, std::string_view key) -> void* { return &(*static_cast<T*>(v))[std::string(key)]; };
    t.each = [](void* v, const std::function<void(std::string_view, void*)>& f) {
      for (auto& [key, e] : *static_cast<T*>(v)) f(key, &e);
    };
  } else if constexpr (kindOf<T>() == Kind::Optional) {
    t.element = valueType<typename OptionalOf<T>::Element>;
    t.clear = [](void* v) { static_cast<T*>(v)->reset(); };
    t.add = [](void* v, std::string_view) -> void* { return &static_cast<T*>(v)->emplace(); };
    t.each = [](void* v, const std::function<void(std::string_view, void*)>& f) {
      if (auto& o = *static_cast<T*>(v)) f({}, &*o);
    };
  } else if constexpr (kindOf<T>() == Kind::Owned) {
    using E = typename OwnedOf<T>::Element;
    t.declared = []() -> const std::type_info* { return &typeid(E); };
    if constexpr (HasFields<E>) t.element = valueType<E>;
    t.get = [](const void* v, const std::type_info*& runtime) -> void* {
      auto* e = const_cast<std::remove_const_t<E>*>(static_cast<const T*>(v)->get());
      if (!e) return nullptr;
      if constexpr (std::is_polymorphic_v<E>) {
        runtime = &typeid(*e);
        return dynamic_cast<void*>(e);
      } else {
        runtime = &typeid(E);
        return e;
      }
    };
    t.take = [](void* v, std::shared_ptr<void> o) { *static_cast<T*>(v) = std::static_pointer_cast<E>(o); };
  } else if constexpr (kindOf<T>() == Kind::SceneRef) {
    t.ref = [](void* v) -> RefBase* { return static_cast<T*>(v); };
    t.point = [](void* v, Referable* target) { return static_cast<T*>(v)->point(target); };
  } else if constexpr (kindOf<T>() == Kind::AssetRef) {
    t.asset = [](void* v) -> AssetBase* { return static_cast<T*>(v); };
  }
  return t;
}

}  // namespace detail

template <class T>
const ValueType& valueType() {
  static const ValueType type = detail::describe<T>();
  return type;
}

}  // namespace engine
